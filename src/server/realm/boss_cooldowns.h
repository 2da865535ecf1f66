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
    // Whether the boss with this key is away: then he can't be beaten a second time.
    bool is_away(const std::string& key, Tick now) const;
    // Sends him away, for as long as every boss.
    void send_away(const std::string& key, Moment now);

    // "boss_cooldown_sync": the keys of those who are away, and the time of their return.
    json::object packet(Moment now);
    std::size_t size() const { return returns_.size(); }

private:
    void drop_expired(Tick now);

    std::map<std::string, Tick> returns_;
};

} // namespace qm
