#pragma once

#include <vector>

#include "figures/monster_picture.h"
#include "panels/books/codex_entries.h"
#include "play/panel.h"
#include "ui/click_areas.h"

namespace qm {

// A book of all monsters, a few cards to a page. A card shows a shadow until the player has beaten a hundred of the
// kind.
class MonsterCodex final : public Panel {
public:
    explicit MonsterCodex(Play& play);

    // Opens at the page at which the codex was closed.
    void open();

    Grip grip() const override { return open_ ? Grip::modal : Grip::closed; }
    bool handle(const Event& event, const Pointer& pointer) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    void back() override;

private:
    enum class Spot { panel, close, previous, next };

    int per_page() const;
    int total_pages() const;
    // Turns pages, over either cover to the other one.
    void turn(int pages);
    void draw_page_buttons(Canvas& canvas, const Rect& close, const Pointer& pointer);
    void draw_card(Canvas& canvas, const CodexEntry& entry, const Rect& card);
    void draw_drops(Canvas& canvas, const CodexEntry& entry, const Rect& room) const;

    bool open_ = false;
    std::vector<CodexEntry> entries_;
    int page_ = 0;
    MonsterPictures pictures_;
    ClickAreas<Spot> spots_;
};

} // namespace qm
