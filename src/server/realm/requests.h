#pragma once

#include <chrono>
#include <string>
#include <unordered_set>
#include <vector>

#include "base/clock.h"
#include "base/expiring_map.h"

namespace qm {

// Who asked whom for one thing, his friendship or his company, and has no answer yet. Nobody is asked again while he
// may still answer, and after a "no" at once; but whoever has heard the same player three times within a minute is left
// alone by him until that minute is over.
class Requests {
public:
    static constexpr std::chrono::seconds REPEAT_AFTER{30};

    // How long `from` has to wait for an answer of `to` before he can ask again; nothing without an open request.
    std::chrono::seconds wait(const std::string& from, const std::string& to, Tick now) const;
    // How long `to` is left alone by `from`.
    std::chrono::seconds rest(const std::string& from, const std::string& to, Tick now) const;
    void ask(const std::string& from, const std::string& to, Tick now);

    bool is_open(const std::string& from, const std::string& to) const;
    // They have come together: whatever either has asked the other is answered, and nobody was bothered.
    void settle(const std::string& a, const std::string& b);
    // `to` has said no.
    void decline(const std::string& from, const std::string& to);

private:
    static constexpr std::size_t MOST = 3;
    static constexpr std::chrono::minutes WITHIN{1};

    std::unordered_set<std::string> open_; // "from>to"
    // When each was asked, the last time at the end. There are no more than count.
    ExpiringMap<std::string, std::vector<Tick>, Tick> asked_{WITHIN};
};

} // namespace qm
