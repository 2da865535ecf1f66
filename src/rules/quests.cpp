#include "rules/quests.h"

#include <fmt/chrono.h>
#include <fmt/format.h>

#include <algorithm>
#include <stdexcept>

#include "base/digest.h"
#include "base/random.h"
#include "base/text.h"
#include "base/text_or_null.h"

namespace qm {
namespace {

template <class Read>
auto required(const json::object& object, std::string_view key, Read read) {
    const json::value* value = find(object, key);
    if (auto result = value ? read(*value) : std::nullopt) return *std::move(result);
    throw std::invalid_argument(fmt::format("quest without {}", key));
}

const json::object& members(const json::value* value) {
    static const json::object none;
    return value && value->is_object() ? value->get_object() : none;
}

std::string monster_key(std::string_view name) { return lower(trim(name)); }

std::uint32_t hash_day(std::string_view seed, std::string_view day) {
    const Sha256 digest = sha256(fmt::format("{}|{}", seed, day));
    std::uint32_t number = 0;
    for (std::size_t i = 0; i < sizeof number; ++i) number = number << 8 | digest[i];
    return number;
}

} // namespace

json::object Quest::to_dict() const {
    json::array kills;
    for (const auto& [monster, count] : goals) {
        kills.push_back(json::object{{"type", "kill"}, {"monster", monster}, {"count", count}});
    }
    return {{"id", id},
            {"title", title},
            {"description", description},
            {"goals", std::move(kills)},
            {"rewards", to_json(rewards)},
            {"next_id", text_or_null(next_id)},
            {"repeatable", repeatable},
            {"daily_tag", text_or_null(daily_tag)},
            {"giver", text_or_null(giver)},
            {"location", text_or_null(location)},
            {"category", text_or_null(category)},
            {"min_level", min_level},
            {"max_level", max_level}};
}

Quest Quest::from_dict(const json::object& object) {
    Quest quest;
    quest.id = required(object, "id", as_text);
    quest.title = required(object, "title", as_text);
    quest.description = required(object, "description", as_text);
    if (const json::array* goals = find_array(object, "goals")) {
        for (const json::value& entry : *goals) {
            const json::object& goal = members(&entry);
            if (text_or(goal, "type", "") != "kill") continue;
            const std::int64_t count = required(goal, "count", as_int);
            quest.goals.push_back({required(goal, "monster", as_text), count});
        }
    }
    quest.rewards = numbers_of(members(find(object, "rewards")));
    quest.next_id = text_or(object, "next_id", "");
    quest.repeatable = bool_or(object, "repeatable", false);
    quest.daily_tag = text_or(object, "daily_tag", "");
    quest.giver = text_or(object, "giver", "");
    quest.location = text_or(object, "location", "");
    quest.category = text_or(object, "category", "");
    quest.min_level = int_or(object, "min_level", quest.min_level);
    quest.max_level = int_or(object, "max_level", quest.max_level);
    return quest;
}

const Quest* find_quest(const QuestDefs& defs, std::string_view id) {
    const auto quest = std::find_if(defs.begin(), defs.end(), [id](const Quest& one) { return one.id == id; });
    return quest == defs.end() ? nullptr : &*quest;
}

QuestProgress* PlayerQuestState::progress_of(std::string_view quest_id) {
    const auto progress =
        std::find_if(active.begin(), active.end(), [&](const QuestProgress& one) { return one.quest_id == quest_id; });
    return progress == active.end() ? nullptr : &*progress;
}

json::object PlayerQuestState::to_dict() const {
    json::object taken, days;
    for (const QuestProgress& progress : active) {
        taken[progress.quest_id] = json::object{{"counters", to_json(progress.counters)},
                                                {"accepted_at", progress.accepted_at},
                                                {"completed", progress.completed},
                                                {"turned_in", progress.turned_in}};
    }
    for (const auto& [id, day] : daily_done) days[id] = day;
    return {{"active", std::move(taken)}, {"completed", to_json(completed)}, {"daily_done", std::move(days)}};
}

PlayerQuestState PlayerQuestState::from_dict(const json::object& object, double now_seconds) {
    PlayerQuestState state;
    for (const auto& [id, entry] : members(find(object, "active"))) {
        const json::object& progress = members(&entry);
        state.active.push_back({std::string(id), numbers_of(members(find(progress, "counters"))),
                                real_or(progress, "accepted_at", now_seconds), bool_or(progress, "completed", false),
                                bool_or(progress, "turned_in", false)});
    }
    state.completed = numbers_of(members(find(object, "completed")));
    for (const auto& [id, day] : members(find(object, "daily_done"))) {
        state.daily_done.emplace(std::string(id), as_text(day).value_or(""));
    }
    return state;
}

std::vector<std::string> apply_kill_credit(PlayerQuestState& state, const QuestDefs& defs, const Tally& kills) {
    if (kills.empty()) return {};
    Tally slain;
    for (const auto& [name, count] : kills) {
        if (count != 0) slain.set(monster_key(name), count);
    }
    std::vector<std::string> completed;
    for (QuestProgress& progress : state.active) {
        const Quest* quest = find_quest(defs, progress.quest_id);
        if (!quest || progress.completed) continue;
        progress.completed = true;
        for (std::size_t i = 0; i < quest->goals.size(); ++i) {
            const KillGoal& goal = quest->goals[i];
            if (const std::int64_t more = slain[monster_key(goal.monster)]) {
                progress.counters.set(std::to_string(i), std::min(goal.count, progress.kills_for(i) + more));
            }
            if (progress.kills_for(i) < goal.count) progress.completed = false;
        }
        if (progress.completed) completed.push_back(quest->id);
    }
    return completed;
}

std::string quest_day(WallTime now) {
    return fmt::format("{:%Y-%m-%d}", fmt::localtime(std::chrono::system_clock::to_time_t(now)));
}

std::vector<std::string> pick_daily_quests(const QuestDefs& defs, std::string_view tag, std::size_t count,
                                           std::string_view day) {
    std::vector<std::string> pool;
    for (const Quest& quest : defs) {
        if (quest.is_daily() && quest.daily_tag == tag) pool.push_back(quest.id);
    }
    // Not std::shuffle: its order differs from one standard library to the next.
    Random random(hash_day(tag, day));
    for (std::int64_t last = std::ssize(pool) - 1; last > 0; --last) {
        std::iter_swap(pool.begin() + last, pool.begin() + random.whole(0, last));
    }
    pool.resize(std::min(count, pool.size()));
    return pool;
}

} // namespace qm
