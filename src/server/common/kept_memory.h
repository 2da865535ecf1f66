#pragma once

#include <malloc.h>

namespace qm {

// Freed memory stays with the program, up to some megabytes. Given back to the system it would have to be mapped again
// for the next large packet, page by page, which can take ten times as long as all that the packet asks for.
inline void keep_freed_memory() {
    constexpr int KEPT = 16 * 1024 * 1024;
    ::mallopt(M_TRIM_THRESHOLD, KEPT);
    ::mallopt(M_MMAP_THRESHOLD, KEPT);
}

} // namespace qm
