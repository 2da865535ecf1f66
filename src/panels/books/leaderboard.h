#pragma once

#include <cstdint>
#include <vector>

#include "net/picture/leaderboard.h"
#include "play/panel.h"
#include "ui/click_areas.h"
#include "ui/list_cursor.h"

namespace qm {

// The server's top lists, one on each tab, kept fresh while they are open. As long as the server names nobody, it ranks
// the players whom this client knows.
class Leaderboards final : public Panel {
public:
    explicit Leaderboards(Play& play) : Panel(play, "LEADERBOARD") {}

    void open();

    Grip grip() const override { return open_ ? Grip::modal : Grip::closed; }
    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    void back() override;

private:
    struct Spot {
        enum Kind { panel, close, tab, scroll } kind;
        int number = 0; // of the tab, or of the rows to scroll by
    };

    void ask_server();
    void take_rankings();
    void show_tab(int tab);
    bool handle_pointer(const Event& event, const Pointer& pointer);
    bool handle_key(const Event& event);
    void click(const Event& event, const Pointer& pointer);
    // Returns the arrow's place.
    Rect draw_arrow(Canvas& canvas, std::string_view label, Point centre, Spot spot, const Pointer& pointer);
    void draw_rows(Canvas& canvas, const Rect& room, const Pointer& pointer);

    bool open_ = false;
    Tick asked_;
    std::uint32_t revision_ = 0;    // of the answer that was taken last
    std::vector<Ranking> rankings_; // at least four, once it was opened
    int tab_ = 0;
    ListCursor rows_;
    ClickAreas<Spot> spots_;
};

} // namespace qm
