/*
 * Turns the server's leaderboard into rankings to be shown: first the fixed ones from LISTS, in
 * that order, then one for each profession named, as far as there is room. Entries keep the order
 * in which they were sent; nothing is sorted here. Each read replaces all that was there and
 * raises `revision`, even if the packet has no data.
 */
#include "net/picture/leaderboard.h"

#include <algorithm>

#include "base/text.h"
#include "rules/leaderboard.h"

namespace qm {
namespace {

using Of = Ranking::Of;

// As many tabs as a panel can hold, with names that fit on them.
constexpr std::size_t MOST_RANKINGS = 20, LONGEST_TITLE = 24;

struct List {
    std::string_view key, title;
    Of of;
};
constexpr List LISTS[] = {
    {"exp", "XP", Of::experience},
    {"kills", "Kills", Of::kills},
    {"deaths", "Deaths", Of::deaths},
    {"time_played", "Time", Of::time_played},
};

// Looks for the profession as it is written, then in title case, so "mining" also finds "Mining".
// Whoever has no such entry counts as level 1.
std::int64_t level_in(const json::object& told, std::string_view profession) {
    const json::object* all = find_object(told, "professions");
    if (!all) return 1;
    const json::object* own = find_object(*all, profession);
    if (!own) own = find_object(*all, title_case(profession));
    return own ? int_or(*own, "level", 1) : 1;
}

std::int64_t score_of(const json::object& told, const List& list) {
    if (list.of == Of::profession) return level_in(told, list.key);
    const std::int64_t score = int_or(told, list.key, 0);
    // The total wins where it is given: "exp" 40 with "total_exp" 1200 scores 1200, and without a
    // total the score is 40.
    return list.of == Of::experience ? int_or(told, "total_exp", score) : score;
}

Ranking read_ranking(const json::object& lists, const List& list) {
    Ranking ranking{list.of, std::string(list.title), {}};
    const json::array* entries = find_array(lists, list.key);
    if (!entries) return ranking;
    for (const json::value& entry : *entries) {
        const json::object* told = entry.if_object();
        // What isn't an object is skipped without using up one of the TOP_N places.
        if (!told || ranking.entries.size() == TOP_N) continue;
        const LeaderboardEntry who = snapshot_player(*told);
        ranking.entries.push_back({who.name, who.jobclass, who.level, score_of(*told, list)});
    }
    return ranking;
}

} // namespace

std::vector<Ranking> read_rankings(const json::object& lists) {
    std::vector<Ranking> rankings;
    // A list that the server left out still gives a ranking, an empty one, so these keep their
    // positions.
    for (const List& list : LISTS) rankings.push_back(read_ranking(lists, list));
    const json::object* professions = find_object(lists, "professions");
    if (!professions) return rankings;
    for (const auto& profession : *professions) {
        // The fixed rankings count too: with four of them, 16 professions fit.
        if (rankings.size() == MOST_RANKINGS) break;
        const std::string_view name = profession.key();
        rankings.push_back(read_ranking(*professions, {name, first_characters(name, LONGEST_TITLE), Of::profession}));
    }
    return rankings;
}

void Leaderboard::read(const json::object& packet) {
    const json::object* lists = find_object(packet, "data");
    rankings = lists ? read_rankings(*lists) : std::vector<Ranking>();
    made_ms = find_int(packet, "ts");
    ++revision;
}

bool Leaderboard::names_nobody() const {
    // Also true when there are no rankings at all, as before the first answer.
    return std::all_of(rankings.begin(), rankings.end(), [](const Ranking& one) { return one.entries.empty(); });
}

} // namespace qm
