#pragma once

#include <cstdint>

namespace qm {

// Names a connection for as long as the server runs: the slot is used again, the pair never is. The slot is small and
// dense, so what belongs to pairs of players can stand in plain arrays.
struct SessionId {
    std::uint32_t slot = 0;
    std::uint32_t serial = 0; // 0: nobody

    explicit operator bool() const { return serial != 0; }
    bool operator==(const SessionId&) const = default;
};

} // namespace qm
