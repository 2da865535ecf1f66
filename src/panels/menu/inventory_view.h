#pragma once

#include <array>
#include <optional>
#include <vector>

#include "panels/menu/view.h"
#include "ui/click_areas.h"
#include "ui/named_cursor.h"
#include "ui/yes_no.h"

namespace qm {

struct StackedItem;

// The bag on four tabs, each with its own cursor, and the question whether to use what is chosen.
class InventoryView final : public MenuView {
public:
    using MenuView::MenuView;

    void closed() override;
    bool handle(const Event& event, const Pointer& pointer) override;
    bool back() override;
    void update(Tick now, const Rect& room) override;
    // What the cursor is on can be listed at the auction house, also when the bag was never opened.
    void listen(Tick now) override;
    void draw(Canvas& canvas, const Rect& room, const Pointer& pointer) override;

private:
    static constexpr int TABS = 4;
    struct Button {
        enum class Kind { tab, sort, auction, row } kind;
        int number = 0;
    };
    // What the question is about. The `place` of the stack counts only among those of one name.
    struct Asked {
        std::string name;
        std::size_t place;
    };
    // A row that is held down: let go, it was clicked; drawn up or down, it scrolls the list.
    struct Grabbed {
        int row, first;
        Point at;
        bool scrolls = false;
    };

    NamedCursor& cursor() { return cursors_[static_cast<std::size_t>(tab_)]; }
    const StackedItem& stack_in(int row) const;
    void follow_bag();
    void list_tab();

    bool handle_key(const Event& event);
    bool pull(const Event& event, const Pointer& pointer);
    bool handle_question(const Event& event, const Pointer& pointer);
    void click(const Button& button);
    void show_tab(int tab);
    void sort();
    void ask();
    void list_at_auction();
    void use(std::size_t place);

    void draw_tabs(Canvas& canvas, const Rect& room);
    // Returns what the pointer is on.
    const StackedItem* draw_rows(Canvas& canvas, const Rect& room, const Pointer& pointer);
    void draw_question(Canvas& canvas, const Rect& room, const Pointer& pointer);
    void draw_track(Canvas& canvas, const Rect& room);

    int tab_ = 0, rows_ = 1;
    std::array<NamedCursor, TABS> cursors_;
    std::vector<std::string> bag_;    // the names of all stacks, to notice when they have changed
    std::vector<std::size_t> listed_; // the places in the bag of those on the open tab
    std::optional<Asked> asked_;
    std::optional<Grabbed> grabbed_;
    YesNo answer_;
    ClickAreas<Button> buttons_;
};

} // namespace qm
