#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/canvas.h"
#include "figures/pose.h"
#include "figures/wardrobe.h"

namespace qm {

struct FigureOptions {
    bool tinted = true;       // see shows_tint
    Rgba stand_in{0, 200, 0}; // the square in place of a figure without any sheet
    DrawOptions layers{};     // for each layer. What is half-transparent as a whole needs the figure's `picture`
};

// What one character looks like: body, clothes, hair and whatever shows on him. Kept by player id by whoever shows
// players; the character himself knows nothing of it.
//
// Drawing puts the layers one above the other on the spot, in their colours, and makes no picture. So characters who
// wear the same share everything, and a new hair colour costs nothing.
class ActorLook {
public:
    explicit ActorLook(Wardrobe& wardrobe) : wardrobe_(&wardrobe) {}

    // Does nothing while the player looks as he did, so it may be called in every update.
    void refresh(const Player& player);
    // For who is choosing a tint: this one stands in for his own until it is taken away.
    void try_tint(const std::optional<Appearance::Overlay>& tint) { tried_tint_ = tint; }

    // `ground` is the point between his feet: on a map the middle of his tile, 3 pixels lower.
    void draw(Canvas& canvas, Point ground, const Pose& pose, const FigureOptions& options = {}) const;
    // Draws him in a square of any size, as fights and portraits have it.
    void draw(Canvas& canvas, const Rect& square, const Pose& pose, const FigureOptions& options = {}) const;
    // Where in his square the point between his feet lies.
    Point feet(const Pose& pose) const;
    bool has_body() const { return body_.sheet != nullptr; }

    // All layers in one picture, for portraits, afterimages and whatever fades as a whole. None without a body.
    Image picture(const Pose& pose, bool tinted = true) const;
    // Only his outline, filled with white, for shadows and highlights. The same for all who wear the same.
    Image shape(const Pose& pose) const;

private:
    // What decides about the look, to see whether it changed.
    struct Source {
        Appearance look;
        std::string jobclass;
        std::array<std::string, GAMEPLAY_SLOT_COUNT> gear; // names, by which its art is found
        std::array<std::optional<Item>, GEAR_SLOT_COUNT - GAMEPLAY_SLOT_COUNT> vanity;
        std::uint64_t generation = 0;
    };
    // Something worn, and when it is hidden behind the body.
    struct Layer {
        bool (*is_behind)(Direction facing);
        bool is_weapon;
        std::optional<Rgb> colour;
        ActorSheetPtr sheet;
    };
    class Parts;

    bool is_current(const Player& player) const;
    Image flattened(const Pose& pose, bool tinted, bool coloured) const;

    Wardrobe* wardrobe_;
    Source source_;
    Wardrobe::Body body_, common_body_;
    std::vector<Layer> layers_; // in the order in which they are drawn
    std::optional<Rgb> tint_;
    std::optional<Appearance::Overlay> tried_tint_;
};

// The option that says whether tints are drawn.
inline constexpr std::string_view TINT_OVERLAY = "Tint Overlay";
// Whether a character's tint is drawn: he decides by his own options, and who has said nothing follows `by_default`,
// the option of the player at this screen.
bool shows_tint(const Player& player, bool by_default);

} // namespace qm
