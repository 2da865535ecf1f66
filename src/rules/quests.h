// Quests: what they ask, and how far a character has come with them. Each type has the JSON form in which it travels
// and rests; the quests themselves stand in quest_table.h.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/clock.h"
#include "base/json.h"
#include "model/tally.h"

namespace qm {

struct KillGoal {
    std::string monster;
    std::int64_t count = 0;
    bool operator==(const KillGoal&) const = default;
};

struct Quest {
    std::string id, title, description;
    std::vector<KillGoal> goals;
    Tally rewards; // "exp" and "gold"
    std::string next_id;
    bool repeatable = false;
    std::string daily_tag;
    // These are for the reader only: nothing tests them.
    std::string giver, location, category;
    std::int64_t min_level = 1, max_level = 999;

    bool is_daily() const { return !daily_tag.empty(); }
    // Whether the quest can be done only once by each character.
    bool is_story() const { return !repeatable && !is_daily(); }
    bool operator==(const Quest&) const = default;

    json::object to_dict() const;
    // Throws std::invalid_argument without id, title or description, and for half a goal.
    static Quest from_dict(const json::object& object);
};

using QuestDefs = std::vector<Quest>;
const Quest* find_quest(const QuestDefs& defs, std::string_view id);

struct QuestProgress {
    std::string quest_id;
    Tally counters;         // kills by the index of the goal: "0", "1"
    double accepted_at = 0; // seconds since 1970
    bool completed = false, turned_in = false;

    std::int64_t kills_for(std::size_t goal) const { return counters[std::to_string(goal)]; }
};

struct PlayerQuestState {
    std::vector<QuestProgress> active;                          // in the order accepted, until they are turned in
    Tally completed;                                            // how often each was turned in
    std::map<std::string, std::string, std::less<>> daily_done; // the day of the last turn-in: "2026-01-31"

    QuestProgress* progress_of(std::string_view quest_id);

    json::object to_dict() const;
    // What is missing is empty, and a quest without a time was accepted now.
    static PlayerQuestState from_dict(const json::object& object, double now_seconds);
};

// Counts kills, by the monster's name, towards the active quests. Returns those that they complete.
std::vector<std::string> apply_kill_credit(PlayerQuestState& state, const QuestDefs& defs, const Tally& kills);

// The day by this machine's calendar, as dailies name it: "2026-01-31".
std::string quest_day(WallTime now);

// Picks `count` of the quests with this tag. Tag and day alone decide, so a restart changes nothing.
std::vector<std::string> pick_daily_quests(const QuestDefs& defs, std::string_view tag, std::size_t count,
                                           std::string_view day);

} // namespace qm
