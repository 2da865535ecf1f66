#pragma once

#include <optional>
#include <string>
#include <vector>

#include "panels/menu/auction_draft.h"
#include "panels/menu/view.h"
#include "ui/click_areas.h"
#include "ui/named_cursor.h"

namespace qm {

struct AuctionRow;

// The auction house: its listings to bid on, and the draft of an own one. It only asks; gil and items move when the
// server says so.
class AuctionView final : public MenuView {
public:
    static constexpr int LEVEL = 10;

    using MenuView::MenuView;

    void opened() override { refresh(); }
    void closed() override;
    void refused() override;
    bool handle(const Event& event, const Pointer& pointer) override;
    // A posted draft leaves the same key to the bids.
    std::string page() const override { return draft_ ? "draft" : "bids"; }
    void update(Tick now, const Rect& room) override;
    void draw(Canvas& canvas, const Rect& room, const Pointer& pointer) override;

private:
    // One of the texts below the listings.
    struct Note {
        std::string text;
        Rgb colour;
        int step;
    };

    const std::vector<AuctionRow>& listings() const;
    void follow_bag();

    bool handle_draft_key(Key key);
    bool handle_listing_key(Key key);
    void refresh();
    void drop_draft();

    std::vector<Note> notes_above_sliders() const;
    std::vector<Note> notes_below_sliders() const;
    std::vector<Note> fitted(const std::vector<Note>& notes, int width, bool may_break) const;
    // These return the y below what they have drawn.
    int draw_listings(Canvas& canvas, const Rect& place);
    int draw_notes(Canvas& canvas, const std::vector<Note>& notes, Point at) const;

    NamedCursor cursor_; // by auction id
    ClickAreas<std::size_t> rows_;
    std::optional<AuctionDraft> draft_;
};

} // namespace qm
