// The lower edge of the screen lies under the game's bar and its buttons. So every map goes on below the last row that
// anybody gets to, or whoever comes in there would be hidden by them.
#pragma once

namespace maps {

inline constexpr int FOREGROUND = 4;       // rows of the open country and of caves
inline constexpr int ROOMS_FOREGROUND = 2; // a room is shown twice as large

} // namespace maps
