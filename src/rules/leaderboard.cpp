/*
 * Ranks characters under several headings and writes the result as JSON. snapshot_player reduces a
 * record to a LeaderboardEntry; compute_leaderboard hands pointers to such entries to top, once
 * for each list, which picks the best and has entry_object write them out. Professions are tied to
 * SKILLS by index in the entry and by name in the JSON. The entries must stay alive and unchanged
 * during the call, since top copies nothing but their scores before the writing.
 */
#include "rules/leaderboard.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "base/text.h"
#include "model/job_class.h"

namespace qm {
namespace {

constexpr std::size_t LONGEST_TEXT = 40;

// The second number decides between equals.
using Score = std::pair<std::int64_t, std::int64_t>;

struct List {
    std::string_view name;
    Score (*score)(const LeaderboardEntry&);
};

// The lambdas capture nothing, so they fit List's plain function pointer. At the same level the
// experience within it decides: level 5 with 30 exp comes before level 5 with 10.
constexpr std::array LISTS{
    List{"levels", [](const LeaderboardEntry& entry) { return Score(entry.level, entry.exp); }},
    List{"exp", [](const LeaderboardEntry& entry) { return Score(entry.total_exp, 0); }},
    List{"kills", [](const LeaderboardEntry& entry) { return Score(entry.kills, 0); }},
    List{"deaths", [](const LeaderboardEntry& entry) { return Score(entry.deaths, 0); }},
    List{"time_played", [](const LeaderboardEntry& entry) { return Score(entry.time_played, 0); }},
};

// The keys stand in order of preference; an empty text counts as missing, and the next key gets
// its turn.
std::string first_text(const json::object& record, std::initializer_list<std::string_view> keys) {
    for (const std::string_view key : keys) {
        const std::string text = text_or(record, key, "");
        if (!text.empty()) return std::string(first_characters(text, LONGEST_TEXT));
    }
    return {};
}

// Older records have these counts under another name.
std::int64_t count_of(const json::object& record, std::string_view key, std::string_view older_key) {
    return int_or(record, record.contains(key) ? key : older_key, 0);
}

std::int64_t level_of(const json::object& object) {
    const std::int64_t level = int_or(object, "level", 1);
    return level == 0 ? 1 : level;
}

// The exact spelling is tried first. If it is missing or empty, spellings in other letter cases
// follow until one has content: {"Mining": {}, "mining": {"level": 4}} gives level 4.
Profession profession_in(const json::object& professions, std::string_view name) {
    const json::object* found = find_object(professions, name);
    for (auto other = professions.begin(); other != professions.end() && (!found || found->empty()); ++other) {
        if (equal_ignoring_case(other->key(), name)) found = other->value().if_object();
    }
    return found ? Profession{level_of(*found), int_or(*found, "xp", 0)} : Profession{};
}

// The nested objects share the storage of the outer one, so moving them in hands over their memory
// instead of copying it.
json::object entry_object(const LeaderboardEntry& entry, const json::storage_ptr& storage) {
    json::object object(10, storage);
    object["player_id"] = entry.player_id;
    object["name"] = entry.name;
    object["jobclass"] = entry.jobclass;
    object["level"] = entry.level;
    object["exp"] = entry.exp;
    object["total_exp"] = entry.total_exp;
    json::object professions(SKILLS.size(), storage);
    for (std::size_t i = 0; i < SKILLS.size(); ++i) {
        json::object profession(2, storage);
        profession["level"] = entry.professions[i].level;
        profession["xp"] = entry.professions[i].xp;
        professions[SKILLS[i]] = std::move(profession);
    }
    object["professions"] = std::move(professions);
    object["time_played"] = entry.time_played;
    object["kills"] = entry.kills;
    object["deaths"] = entry.deaths;
    return object;
}

template <class ScoreOf>
json::array top(std::span<const LeaderboardEntry* const> players, ScoreOf score_of, const json::storage_ptr& storage) {
    struct Ranked {
        Score score;
        std::size_t place; // among the players
    };
    std::vector<Ranked> ranked;
    ranked.reserve(players.size());
    for (const LeaderboardEntry* player : players) ranked.push_back({score_of(*player), ranked.size()});
    const auto best = std::span(ranked).first(std::min(TOP_N, ranked.size()));
    // partial_sort doesn't keep equals in order, so the place among the players breaks ties:
    // scores 5, 9, 5 come out as places 1, 0, 2.
    std::partial_sort(
        ranked.begin(), ranked.begin() + std::ssize(best), ranked.end(),
        [](const Ranked& a, const Ranked& b) { return a.score != b.score ? a.score > b.score : a.place < b.place; });

    json::array list(storage);
    list.reserve(best.size());
    for (const Ranked& one : best) list.emplace_back(entry_object(*players[one.place], storage));
    return list;
}

} // namespace

LeaderboardEntry snapshot_player(const json::object& record) {
    LeaderboardEntry entry{.player_id = first_text(record, {"player_id", "id", "name"}),
                           .name = first_text(record, {"username", "name", "player_id"}),
                           .jobclass = first_text(record, {"jobclass", "job_class"}),
                           .level = level_of(record),
                           .exp = int_or(record, "exp", 0),
                           .time_played = count_of(record, "time_played", "playtime"),
                           .kills = count_of(record, "kills", "kill_count"),
                           .deaths = count_of(record, "deaths", "death_count")};
    if (entry.name.empty()) entry.name = "Unknown";
    // Needs level and exp, which are filled in above; a stored total wins over the computed one.
    entry.total_exp = int_or(record, "total_exp", total_exp_from_level_exp(entry.level, entry.exp));
    if (const json::object* professions = find_object(record, "professions")) {
        for (std::size_t i = 0; i < SKILLS.size(); ++i) entry.professions[i] = profession_in(*professions, SKILLS[i]);
    }
    return entry;
}

json::object to_json(const LeaderboardEntry& entry) { return entry_object(entry, {}); }

json::object compute_leaderboard(std::span<const LeaderboardEntry* const> players, json::storage_ptr storage) {
    json::object lists(storage);
    for (const List& list : LISTS) lists[list.name] = top(players, list.score, storage);

    // This reference points into lists, so no further key may be added to lists while it is in
    // use.
    json::object& professions = lists["professions"].emplace_object();
    if (players.empty()) return lists;
    // The output goes by name, while entry.professions follows SKILLS; hence the search for i.
    // Cooking comes first here but has index 3.
    auto names = SKILLS;
    std::sort(names.begin(), names.end());
    for (const std::string_view name : names) {
        const auto i = static_cast<std::size_t>(std::find(SKILLS.begin(), SKILLS.end(), name) - SKILLS.begin());
        professions[name] = top(
            players, [i](const LeaderboardEntry& entry) { return Score(entry.professions[i].level, 0); }, storage);
    }
    return lists;
}

} // namespace qm
