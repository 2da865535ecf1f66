#pragma once

#include <cstdint>

namespace qm {

// For as long as it lives, files are replaced only so many more times, and every later try fails. So it leaves what a
// program leaves that is killed in the middle of its work. In all programs that link this.
class DyingDisk {
public:
    explicit DyingDisk(std::int64_t replacements);
    ~DyingDisk();
    DyingDisk(const DyingDisk&) = delete;
    DyingDisk& operator=(const DyingDisk&) = delete;
};

} // namespace qm
