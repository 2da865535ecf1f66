// How the game's small values look in the message of a failed test.
#pragma once

#include <ostream>

#include "engine/color.h"
#include "engine/geometry.h"
#include "model/map_id.h"
#include "model/tile.h"

namespace qm {

// GoogleTest finds these by argument-dependent lookup, so they have to stand in the namespace of
// the types that they print. Without one in sight, it may show no more than the bytes of a value.
inline void PrintTo(const MapId& map, std::ostream* out) { *out << '"' << map.text() << '"'; }
inline void PrintTo(const Tile& tile, std::ostream* out) { *out << '(' << tile.x << ", " << tile.y << ')'; }
inline void PrintTo(const Point& point, std::ostream* out) { *out << '(' << point.x << ", " << point.y << ')'; }
inline void PrintTo(const PointF& point, std::ostream* out) { *out << '(' << point.x << ", " << point.y << ')'; }
inline void PrintTo(const Size& size, std::ostream* out) { *out << size.w << " x " << size.h; }
inline void PrintTo(const Rect& rect, std::ostream* out) {
    *out << rect.w << " x " << rect.h << " at (" << rect.x << ", " << rect.y << ')';
}
// A stream writes a channel of one byte as a character; as an int, 65 comes out as 65 and not as
// A.
inline void PrintTo(const Rgba& colour, std::ostream* out) {
    *out << '(' << int(colour.r) << ", " << int(colour.g) << ", " << int(colour.b) << ", " << int(colour.a) << ')';
}

} // namespace qm
