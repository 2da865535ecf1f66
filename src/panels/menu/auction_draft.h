#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "ui/slider.h"

namespace qm {

class Play;

// A listing that is being prepared: how many of an item, and at which prices, each on a slider. Keys move the chosen
// one.
class AuctionDraft {
public:
    static constexpr int ROW = 52, HEIGHT = 3 * ROW;

    explicit AuctionDraft(std::string item_name);

    const std::string& item_id() const { return item_id_; }
    std::int64_t quantity() const { return sliders_[QUANTITY].value(); }
    std::int64_t starting_bid() const { return sliders_[BID].value(); }
    std::int64_t buyout() const { return starting_bid() * sliders_[FACTOR].value(); }
    json::object to_packet() const;

    // So many of the item lie in the bag now.
    void limit_to(std::int64_t owned) { sliders_[QUANTITY].set_range(1, owned); }
    // Says whether anything has changed.
    bool handle(const Event& event, const Pointer& pointer);
    void draw(Canvas& canvas, Play& play, Point at, int width);

private:
    enum : std::size_t { QUANTITY, BID, FACTOR };

    bool handle_key(Key key);

    std::string item_id_;
    std::array<Slider, 3> sliders_{Slider(), Slider(Slider::Scale::prices), Slider()};
    std::size_t chosen_ = BID;
};

} // namespace qm
