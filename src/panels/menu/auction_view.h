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

    void opened() override;
    void closed() override { draft_.reset(); }
    void refused() override;
    bool handle(const Event& event, const Pointer& pointer) override;
    // Steps from a draft to the listings.
    bool back() override;
    // A draft is a page of its own, since the same keys begin it, post it, and bid.
    std::string page() const override { return draft_ ? "draft" : ""; }
    void update(Tick now, const Rect& room) override;
    void draw(Canvas& canvas, const Rect& room, const Pointer& pointer) override;

private:
    // What one can do here. Each has a key and a button.
    enum class Deed { bid, buy_out, draft, choose_item, refresh, post, cancel };
    struct Button {
        Deed deed;
        Key key;
        std::string_view label;
    };
    static const std::vector<Button> AMONG_LISTINGS, WITH_A_DRAFT;
    const std::vector<Button>& buttons() const { return draft_ ? WITH_A_DRAFT : AMONG_LISTINGS; }

    // One of the texts below the listings. A press on one that names a deed does it.
    struct Note {
        std::string text;
        Rgb colour;
        int step;
        std::optional<Deed> deed{};
    };

    const std::vector<AuctionRow>& listings() const;
    void follow_bag();

    bool handle_press(const Event& event, const Pointer& pointer);
    bool handle_key(const Event& event);
    void carry_out(Deed deed);
    void offer(bool buys_out);
    void begin_draft();
    void post_draft();

    std::vector<Note> notes_above_sliders() const;
    std::vector<Note> notes_below_sliders() const;
    std::vector<Note> fitted(const std::vector<Note>& notes, int width, bool may_break) const;
    // The buttons stand beside each other, in as many lines as the width demands.
    std::vector<Rect> places_of_buttons(const Rect& room) const;
    void draw_buttons(Canvas& canvas, const std::vector<Rect>& places, const Pointer& pointer);
    // These return the y below what they have drawn.
    int draw_listings(Canvas& canvas, const Rect& place);
    int draw_notes(Canvas& canvas, const std::vector<Note>& notes, Point at);

    NamedCursor cursor_; // by auction id
    ClickAreas<std::size_t> rows_;
    ClickAreas<Deed> deeds_;
    std::size_t chosen_ = 0; // the button that Return presses
    std::optional<AuctionDraft> draft_;
};

} // namespace qm
