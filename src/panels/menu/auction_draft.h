#pragma once

#include <cstdint>
#include <string>

#include "ui/slider.h"

namespace qm {

// A listing that is being prepared: how many of an item, and at which prices, each on a slider.
class AuctionDraft {
public:
    static constexpr int ROW = 52, HEIGHT = 3 * ROW;

    explicit AuctionDraft(std::string item_name);

    const std::string& item_id() const { return item_id_; }
    std::int64_t quantity() const { return quantity_.value(); }
    std::int64_t starting_bid() const { return bid_.value(); }
    std::int64_t buyout() const { return bid_.value() * factor_.value(); }
    json::object to_packet() const;

    // So many lie in the bag now.
    void limit_to(std::int64_t owned) { quantity_.set_range(1, owned); }
    // Says whether a value has changed.
    bool handle(const Event& event, const Pointer& pointer);
    void let_go();
    void draw(Canvas& canvas, const Font& font, Point at, int width);

private:
    std::string item_id_;
    Slider quantity_, bid_, factor_;
};

} // namespace qm
