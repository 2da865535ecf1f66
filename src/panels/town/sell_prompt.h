#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "app/typefaces.h"
#include "ui/click_areas.h"
#include "ui/slider.h"

namespace qm {

// The shop's question of how many pieces of a stack to sell. It knows the item by name, since an auction or the staff
// can change the bag while it is open.
class SellPrompt {
public:
    // The prompt opens on all pieces.
    SellPrompt(std::string item_name, std::int64_t held);

    const std::string& item_name() const { return item_name_; }
    std::int64_t quantity() const { return slider_.value(); }
    // For when the player has fewer pieces than he had.
    void limit_to(std::int64_t held);

    // Whether to sell, once the event is an answer.
    std::optional<bool> handle(const Event& event, const Pointer& pointer);
    void draw(Canvas& canvas, const Typefaces& type, const Pointer& pointer);

private:
    std::string item_name_;
    std::int64_t most_;
    Slider slider_;
    ClickAreas<bool> answers_;
};

} // namespace qm
