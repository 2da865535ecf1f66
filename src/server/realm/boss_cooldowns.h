#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "base/json.h"

namespace qm {

// Which bosses are beaten, and when they come back. The keys are the clients' own; times are those of the wall clock,
// in milliseconds. Everybody is sent the whole table, so it is kept small.
class BossCooldowns {
public:
    // A time that has passed removes the key; a later one never shortens the wait. Says whether the key stands.
    bool set(const std::string& key, std::int64_t expiry, std::int64_t now);
    void drop_expired(std::int64_t now);

    // "boss_cooldown_sync"
    json::object packet() const;
    std::size_t size() const { return expiries_.size(); }

private:
    std::map<std::string, std::int64_t> expiries_;
};

} // namespace qm
