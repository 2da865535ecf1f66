#pragma once

#include <chrono>
#include <string>
#include <unordered_set>

#include "base/clock.h"
#include "base/expiring_map.h"

namespace qm {

// Who asked whom for one thing, his friendship or his company, and has no answer yet. Nobody is asked again by the same
// player within half a minute, also when he has said no.
class Requests {
public:
    static constexpr std::chrono::seconds REPEAT_AFTER{30};

    // How long it is too early for `from` to ask `to` again; nothing when he may.
    std::chrono::seconds wait(const std::string& from, const std::string& to, Tick now) const;
    void ask(const std::string& from, const std::string& to, Tick now);

    bool is_open(const std::string& from, const std::string& to) const;
    // Whatever either has asked the other is answered, and may be asked again.
    void settle(const std::string& a, const std::string& b);
    // `to` has said no: `from` can't ask him again for a while.
    void decline(const std::string& from, const std::string& to, Tick now);

private:
    std::unordered_set<std::string> open_;                    // "from>to"
    ExpiringMap<std::string, Tick, Tick> held_{REPEAT_AFTER}; // until when it isn't asked again
};

} // namespace qm
