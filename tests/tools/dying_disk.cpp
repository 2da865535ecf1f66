/*
 * Replaces the C library's rename for the whole program, so that a shared atomic counter can make
 * file replacements fail with EIO.
 */
#include "tools/dying_disk.h"

#include <fcntl.h>

#include <atomic>
#include <cerrno>
#include <cstdio>
#include <limits>

namespace {

constexpr std::int64_t HEALTHY = std::numeric_limits<std::int64_t>::max();
std::atomic<std::int64_t> left = HEALTHY;

} // namespace

// This stands before the system's own.
extern "C" int rename(const char* from, const char* to) noexcept {
    // With 2 left, two calls pass and the third fails. HEALTHY is never counted down.
    if (left != HEALTHY && left-- <= 0) {
        errno = EIO;
        return -1;
    }
    // Calling rename here would only call this function again.
    return renameat(AT_FDCWD, from, AT_FDCWD, to);
}

namespace qm {

DyingDisk::DyingDisk(std::int64_t replacements) { left = replacements; }
DyingDisk::~DyingDisk() { left = HEALTHY; }

} // namespace qm
