#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/clock.h"
#include "battle/battle_events.h"
#include "engine/canvas.h"

namespace qm::battle_view {

// How a number or a word is written: harm red and the larger the worse, healing green, mana blue.
struct PopupStyle {
    std::string text;
    Rgb colour;
    double scale;
};
PopupStyle style_of(const Popup& popup);

// The numbers and words that rise from the fighters and fade. Each is put together once, and its picture goes with it.
class Popups {
public:
    struct Rising {
        std::string over_id, text;
        Image picture;
        Point start;
        Tick began;
        std::chrono::milliseconds lifetime;
        int speed; // pixels in a second

        Point middle{};
        std::uint8_t alpha = 255;
    };

    // `centre` is the middle of whom the popup is about.
    void add(const Popup& popup, Point centre, const Font& font, Tick now);
    void update(Tick now);
    void draw(Canvas& canvas) const;

    const std::vector<Rising>& all() const { return rising_; }

private:
    std::vector<Rising> rising_;
};

} // namespace qm::battle_view
