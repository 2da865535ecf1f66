// Every thing that has a picture of its own in menus and badges, in three lists.
#pragma once

#include <span>

#include "paint/sketch.h"

namespace scenes {

std::span<const paint::Shape> held_shapes();
std::span<const paint::Shape> worn_shapes();
std::span<const paint::Shape> goods_shapes();
const paint::Shape& shape(std::string_view name);

} // namespace scenes
