#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/json.h"
#include "battle/choice.h"
#include "model/action_result.h"
#include "model/tally.h"

namespace qm {

// An action that takes turns before it happens.
struct Charge {
    Choice action;
    std::int64_t remaining = 0;
    std::string label;
};

// "battle_resolved_action": what an action did to one target, as the leader worked it out and the server relays it.
// What it leaves out stays as it is.
struct Report {
    static constexpr std::string_view TICK = "status_tick", SKIP = "skip_", CHARGING = "skip_charge";
    static constexpr std::string_view BLOCKED = "BLOCK", RESISTED = "RESIST"; // the two words there are

    std::string actor_id;
    std::string action_type; // that of a choice, TICK, or SKIP and the reason
    std::string action_id;
    std::string name, anim; // of the spell, skill or item
    std::string text;

    std::string target_id;
    std::int64_t damage = 0; // below 0: restored
    std::optional<std::int64_t> target_hp, target_mp, physical_barrier, magic_barrier;
    Tally statuses; // the target's counters, under the names of Actor::statuses
    std::string taunter;
    std::vector<AppliedStatus> applied_statuses;
    std::vector<std::string> words; // to stand over the target

    std::optional<std::int64_t> actor_mp, actor_bp, shadowstep_turns;
    std::int64_t boost = 0, hit_count = 0;
    std::int64_t gold_delta = 0;
    std::string gold_target_id;
    std::optional<Charge> charge;
    bool charge_counts_down = false; // the charge names no turns: there is one less than before

    bool turn_continues = false; // more reports of this action follow
    std::vector<std::string> drop_ids;

    bool is_tick() const;
    bool is_skip() const { return action_type.starts_with(SKIP); }
    // Whether the server hands the turn on after this report. A tick does that only when it kills.
    bool spends_turn() const { return !turn_continues && (!is_tick() || target_hp == 0); }
};

json::object to_packet(const Report& report);
Report read_report_packet(const json::object& packet);

// "status_update": the count-down of an actor's own statuses.
struct StatusUpdate {
    std::string actor_id;
    Tally effects; // those that still run
    std::vector<std::string> clear;

    bool empty() const { return effects.empty() && clear.empty(); }
};

json::object to_packet(const StatusUpdate& update);
StatusUpdate read_status_update(const json::object& packet);

// The counters of real statuses, each under its canonical name. Of two spellings of one status the longer time counts.
Tally known_statuses(const Tally& told);
// The counters of real statuses, from fields as `put_statuses` writes them.
Tally read_statuses(const json::object& fields);

} // namespace qm
