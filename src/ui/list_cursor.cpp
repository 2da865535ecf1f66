#include "ui/list_cursor.h"

namespace qm {

Rect scroll_thumb(const Rect& track, int shown, int total, int first) {
    constexpr int LEAST_HEIGHT = 16;
    if (total <= shown) return {};
    const int height = std::max(LEAST_HEIGHT, track.h * shown / total);
    return {track.x, track.y + (track.h - height) * first / (total - shown), track.w, height};
}

} // namespace qm
