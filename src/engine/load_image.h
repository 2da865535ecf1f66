#pragma once

#include <string_view>

#include "engine/image.h"

namespace qm {

class Assets;

// A picture of the game's data. Throws AssetError or ImageError. A fault in one of the pack's pictures is also noted in
// `assets`, for the diagnostics: the player's log is far away from whoever helps him.
Image load_image(const Assets& assets, std::string_view path);

} // namespace qm
