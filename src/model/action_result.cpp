/*
 * Turns the facts of an action into JSON and logs a result when it is built from its parts. Most
 * facts that are zero, empty or unset are left out, so whoever reads the object must take a
 * missing key as that default.
 */
#include "model/action_result.h"

#include "base/log.h"

namespace qm {
namespace {

json::array to_json(const std::vector<AppliedStatus>& statuses) {
    json::array list;
    for (const AppliedStatus& status : statuses) {
        list.push_back({{"name", status.name}, {"duration", status.duration}, {"stacks", status.stacks}});
    }
    return list;
}

} // namespace

ActionResult::ActionResult(std::string line, std::int64_t dealt, ActionExtras facts)
    : text(std::move(line)), damage(dealt), extras(std::move(facts)) {
    // Reads the members, because the parameters have been moved from. Copies, and changes made to
    // the damage later, are not logged here.
    log_line("[ACTIONRESULT] text='{}', dmg={}, extras={}", text, damage, write_json(qm::to_json(extras)));
}

json::object to_json(const ActionExtras& extras) {
    json::object object;
    const auto add_number = [&object](std::string_view name, std::int64_t value) {
        if (value != 0) object.emplace(name, value);
    };
    if (!extras.special.empty()) object.emplace("special", extras.special);
    add_number("duration", extras.duration);
    if (!extras.applied_statuses.empty()) object.emplace("applied_statuses", to_json(extras.applied_statuses));
    if (!extras.cleared_statuses.empty()) object.emplace("cleared_statuses", json::value_from(extras.cleared_statuses));
    add_number("cast_time", extras.cast_time);
    add_number("hit_count", extras.hit_count);
    // Presence decides here, not the amounts: a break with two zeros is still written.
    if (const auto& broken = extras.barrier_break) {
        object.emplace("barrier_break", json::object{{"physical", broken->physical}, {"magic", broken->magic}});
    }
    if (extras.workup_ability) object.emplace("workup_ability", true);
    if (const auto& theft = extras.theft) {
        object.emplace("steal_success", theft->success);
        // A failed theft carries steal_success as false and no gold fields. After a success all
        // three are written, even a gold_delta of 0.
        if (theft->success) {
            object.emplace("gold_delta", theft->gold_delta);
            object.emplace("gold_target_id", theft->gold_target_id);
            object.emplace("gold_total", theft->gold_total);
        }
    }
    add_number("shadowstep_turns", extras.shadowstep_turns);
    if (const auto& change = extras.skill_tree) {
        // An empty node stands for a reset. The points left follow in both cases, also when they
        // are 0.
        if (change->node.empty()) {
            object.emplace("skill_tree_respec", true);
        } else {
            object.emplace("skill_tree_node", change->node);
            object.emplace("skill_tree_rank", change->rank);
        }
        object.emplace("skill_points_left", change->points_left);
    }
    // Reaching level 5 writes level_up as true and level as 5.
    if (extras.level_up != 0) {
        object.emplace("level_up", true);
        object.emplace("level", extras.level_up);
    }
    return object;
}

} // namespace qm
