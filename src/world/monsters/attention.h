#pragma once

namespace qm {

// What the local player is busy with, as far as monsters mind it: from the least to the most.
enum class Attention {
    free,
    talking, // a line of dialogue is open: monsters come, but no fight begins
    served,  // by a shopkeeper, or busy with the menu: the monsters wait
};

} // namespace qm
