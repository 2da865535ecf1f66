#pragma once

#include "paint/canvas.h"

namespace scenes {

// Lets the lowest fifth of a backdrop fall into shade, and its last rows into black. The translucent menu of a fight
// stands there, and below it the screen is black.
paint::Canvas with_shaded_foreground(paint::Canvas backdrop);

}  // namespace scenes
