#pragma once

#include <cstddef>
#include <map>
#include <string>

#include "base/json.h"
#include "server/common/moment.h"

namespace qm {

// Which bosses are beaten, and when they come back. Only a victory sends one away.
class BossCooldowns {
public:
    // Sends a boss away by his key, for as long as every boss. False when he is away already: he can't be beaten twice.
    bool send_away(const std::string& key, Tick now);

    // "boss_cooldown_sync": the keys of those who are away, and the time of their return.
    json::object packet(Moment now);
    std::size_t size() const { return returns_.size(); }

private:
    void drop_expired(Tick now);

    std::map<std::string, Tick> returns_;
};

} // namespace qm
