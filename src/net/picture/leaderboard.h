#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/json.h"

namespace qm {

// Who is best at one thing, the best first.
struct Ranking {
    enum class Of { experience, kills, deaths, time_played, profession };
    struct Entry {
        std::string name, jobclass;
        std::int64_t level = 1;
        std::int64_t score = 0; // a profession's is its level
    };

    Of of;
    std::string title;
    std::vector<Entry> entries;
};

// From what `compute_leaderboard` has made. The first four are always there, then come the professions that it names.
std::vector<Ranking> read_rankings(const json::object& lists);

struct Leaderboard {
    std::vector<Ranking> rankings;       // none until the server has answered
    std::optional<std::int64_t> made_ms; // by the server's clock
    std::uint32_t revision = 0;

    void read(const json::object& packet);
    bool names_nobody() const;
};

} // namespace qm
