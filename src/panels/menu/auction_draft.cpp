#include "panels/menu/auction_draft.h"

#include <fmt/format.h>

#include "panels/menu/rows.h"

namespace qm {
namespace {

constexpr int FIRST_BID = 100, HIGHEST_BID = 99'999, FIRST_FACTOR = 2, HIGHEST_FACTOR = 10, DURATION_S = 600;
constexpr Size TRACK{500, 10};
constexpr int GIL_A_NOTCH = 10; // a pixel of the track is 200, more than most things are worth

} // namespace

AuctionDraft::AuctionDraft(std::string item_name) : item_id_(std::move(item_name)) {
    limit_to(1);
    bid_.set_range(1, HIGHEST_BID);
    bid_.set_value(FIRST_BID);
    factor_.set_range(1, HIGHEST_FACTOR);
    factor_.set_value(FIRST_FACTOR);
}

// The server sells what lies in the bag, and needs no description of it.
json::object AuctionDraft::to_packet() const {
    return {{"type", "auction_list"},         {"item_id", item_id_}, {"quantity", quantity()},
            {"starting_bid", starting_bid()}, {"buyout", buyout()},  {"duration_sec", DURATION_S},
            {"item_payload", nullptr},        {"rarity", nullptr}};
}

bool AuctionDraft::handle(const Event& event, const Pointer& pointer) {
    for (Slider* slider : {&quantity_, &bid_, &factor_}) {
        const std::int64_t before = slider->value();
        const int step = slider == &bid_ ? GIL_A_NOTCH : 1;
        if (slider->handle(event, pointer) || slider->handle_wheel(event, pointer, step)) {
            return slider->value() != before;
        }
    }
    return false;
}

void AuctionDraft::let_go() {
    for (Slider* slider : {&quantity_, &bid_, &factor_}) slider->let_go();
}

void AuctionDraft::draw(Canvas& canvas, const Font& font, Point at, int width) {
    const auto draw_slider = [&](Slider& slider, const std::string& label, Rgb colour) {
        menu::write(canvas, font, label, {at.x, at.y + 4}, colour);
        slider.draw(canvas, {at.x, at.y + 22, std::min(TRACK.w, width), TRACK.h}, colour);
        at.y += ROW;
    };
    draw_slider(quantity_, fmt::format("QTY: {}", quantity()), {255, 220, 120});
    draw_slider(bid_, fmt::format("BID: {}", starting_bid()), {180, 220, 255});
    draw_slider(factor_, fmt::format("BUYOUT: {} (x{})", buyout(), factor_.value()), {255, 180, 120});
}

} // namespace qm
