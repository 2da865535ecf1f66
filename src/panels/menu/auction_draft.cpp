/*
 * Keeps quantity, first bid and buyout factor on three sliders and turns them into the packet that
 * lists the item. The buyout is the bid times the factor, so it follows when the bid moves. Mouse
 * and keys share one chosen row: a slider that takes a mouse event becomes the chosen one, and the
 * arrows go on from there.
 */
#include "panels/menu/auction_draft.h"

#include <fmt/format.h>

#include "panels/menu/rows.h"
#include "play/play.h"
#include "ui/presses.h"

namespace qm {
namespace {

constexpr int FIRST_BID = 100, HIGHEST_BID = 99'999, FIRST_FACTOR = 2, HIGHEST_FACTOR = 10, DURATION_S = 600;
constexpr Size TRACK{500, 10};

} // namespace

AuctionDraft::AuctionDraft(std::string item_name) : item_id_(std::move(item_name)) {
    // A single piece until `limit_to` is told how many there are. The draft opens with a bid of
    // 100 and, at a factor of 2, a buyout of 200.
    limit_to(1);
    sliders_[BID].set_range(1, HIGHEST_BID);
    sliders_[BID].set_value(FIRST_BID);
    sliders_[FACTOR].set_range(1, HIGHEST_FACTOR);
    sliders_[FACTOR].set_value(FIRST_FACTOR);
}

// The server sells what lies in the bag, and needs no description of it.
json::object AuctionDraft::to_packet() const {
    return {{"type", "auction_list"},         {"item_id", item_id_}, {"quantity", quantity()},
            {"starting_bid", starting_bid()}, {"buyout", buyout()},  {"duration_sec", DURATION_S},
            {"item_payload", nullptr},        {"rarity", nullptr}};
}

bool AuctionDraft::handle(const Event& event, const Pointer& pointer) {
    if (pressed(event) != Key::none) return handle_key(arrow_key(event.key));
    for (std::size_t i = 0; i < sliders_.size(); ++i) {
        const std::int64_t before = sliders_[i].value();
        if (!sliders_[i].handle(event, pointer)) continue;
        chosen_ = i;
        return sliders_[i].value() != before;
    }
    return false;
}

bool AuctionDraft::handle_key(Key key) {
    const std::size_t chosen = chosen_;
    const std::int64_t value = sliders_[chosen].value();
    if (key == Key::up && chosen_ > 0) --chosen_;
    if (key == Key::down && chosen_ + 1 < sliders_.size()) ++chosen_;
    if (key == Key::left || key == Key::right) sliders_[chosen].step(key == Key::left ? -1 : 1);
    // Compared with the state before the key, so an arrow that runs into the first or last row
    // reports no change.
    return chosen_ != chosen || sliders_[chosen].value() != value;
}

void AuctionDraft::draw(Canvas& canvas, Play& play, Point at, int width) {
    // In the order of QUANTITY, BID and FACTOR, since one index picks both the label and its
    // slider.
    const struct {
        std::string label;
        Rgb colour;
    } rows[] = {{fmt::format("QTY: {}", quantity()), {255, 220, 120}},
                {fmt::format("BID: {}", starting_bid()), {180, 220, 255}},
                {fmt::format("BUYOUT: {} (x{})", buyout(), sliders_[FACTOR].value()), {255, 180, 120}}};
    const Font& font = play.type.menu_small;
    for (std::size_t i = 0; i < sliders_.size(); ++i, at.y += ROW) {
        const auto& [label, colour] = rows[i];
        const Point text{at.x + menu::ROOM_FOR_HAND, at.y + 4};
        if (i == chosen_) {
            const Rect pill{text.x - 6, text.y - 3, font.width(label) + 28, font.height() + 6};
            // Goes before the label, which has to lie on top of the pill.
            menu::mark_chosen(canvas, play, font, pill, {pill.x, text.y + font.height() / 2});
        }
        menu::write(canvas, font, label, text, colour);
        sliders_[i].draw(canvas, {at.x, at.y + 24, std::min(TRACK.w, width), TRACK.h}, colour);
    }
}

} // namespace qm
