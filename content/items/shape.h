// The shapes of items, and how a shape, colours and a sign become an icon.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string_view>

#include "paint/sketch.h"

namespace items {

inline constexpr int SIZE = 20;  // of an icon; a shape leaves a pixel on each side for the dark line around it

using paint::LEFT_HALF, paint::Shape, paint::WHOLE;

// What an item looks like. A colour that is left out is the shape's own.
struct Look {
    std::string_view shape;
    std::array<std::optional<paint::Ramp>, 3> colours{};
    std::string_view sign{};  // in the lower right corner: a glint on the finest things, the badge of a set
};

std::span<const Shape> blades();
std::span<const Shape> staves_and_tools();
std::span<const Shape> shields_and_books();
std::span<const Shape> lanterns();
std::span<const Shape> headgear();
std::span<const Shape> bodywear();
std::span<const Shape> gloves_and_boots();
std::span<const Shape> legwear();
std::span<const Shape> jewels();
std::span<const Shape> food();
std::span<const Shape> ores_and_wood();
std::span<const Shape> beasts_and_cloth();

paint::Canvas draw(const Look& look);

std::optional<Look> look_in_catalogue(std::string_view item);
Look look_from_words(std::string_view item);

}  // namespace items
