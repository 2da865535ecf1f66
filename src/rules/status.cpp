/*
 * Keeps the table of status effects and the rules by which an actor's counters start, run on and
 * end. Names from outside pass through canonical_status_name, which folds other spellings by way
 * of the aliases, so that apply_status and clear_statuses meet on the same counter in
 * Actor::statuses. Bleeding and taunting carry further state, the counter "bleed_stacks" and the
 * list taunt_target_ids, and clear_statuses ends these together with the status. The list behind
 * negative_statuses is drawn from the table at the first call and then kept.
 */
#include "rules/status.h"

#include <algorithm>
#include <vector>

#include "base/words.h"

namespace qm {
namespace {

// clang-format off
constexpr std::array STATUSES = {
    //          key             canonical       turns common words
    StatusInfo{"poison",       "poison",       2, true,  {"poison", "poisoned"}},
    StatusInfo{"plagued",      "plagued",      2, true,  {"plagued"}},
    StatusInfo{"bleed",        "bleed",        2, true,  {"bleed", "bleeding"}},
    StatusInfo{"grounded",     "grounded",     2, false, {"grounded"}},
    StatusInfo{"dazed",        "dazed",        1, true,  {"dazed", "daze"}},
    StatusInfo{"staggered",    "staggered",    2, true,  {"staggered", "stagger"}},
    StatusInfo{"stunned",      "stun",         1, true,  {"stunned", "stun"}},
    StatusInfo{"bruised",      "bruised",      2, true,  {"bruised", "bruise"}},
    StatusInfo{"crippled",     "crippled",     2, true,  {"crippled", "cripple"}},
    StatusInfo{"confused",     "confused",     1, true,  {"confused", "confuse"}},
    StatusInfo{"blinded",      "blind",        2, true,  {"blinded", "blind"}},
    StatusInfo{"burned",       "burned",       2, true,  {"burned", "burn"}},
    StatusInfo{"frostbite",    "frostbite",    2, true,  {"frostbite"}},
    StatusInfo{"shocked",      "shocked",      2, true,  {"shocked", "shock"}},
    StatusInfo{"paralyzed",    "paralyzed",    3, true,  {"paralyzed", "paralyze"}},
    StatusInfo{"chilled",      "chilled",      2, true,  {"chilled", "chill"}},
    StatusInfo{"frozen",       "frozen",       3, true,  {"frozen", "freeze"}},
    StatusInfo{"windshear",    "windshear",    2, false, {"windshear"}},
    StatusInfo{"weakened",     "weakened",     2, true,  {"weakened", "weaken"}},
    StatusInfo{"drowsy",       "drowsy",       2, true,  {"drowsy"}},
    StatusInfo{"sleep",        "sleep",        1, true,  {"sleep", "asleep"}},
    StatusInfo{"silence",      "silence",      2, true,  {"silence", "silenced"}},
    StatusInfo{"crushed",      "crushed",      1, false, {"crushed"}},
    StatusInfo{"scorched",     "scorched",     1, false, {"scorched"}},
    StatusInfo{"razorwind",    "razorwind",    1, false, {"razorwind", "razor wind"}},
    StatusInfo{"molten",       "molten",       3, false, {"molten"}},
    StatusInfo{"magnetized",   "magnetized",   3, false, {"magnetized"}},
    StatusInfo{"permafrost",   "permafrost",   3, false, {"permafrost"}},
    StatusInfo{"sandstorm",    "sandstorm",    3, false, {"sandstorm", "sand storm"}},
    StatusInfo{"plasma_burst", "plasma_burst", 1, false, {"plasma burst", "plasma_burst", "plasmaburst"}},
    StatusInfo{"vaporize",     "vaporize",     1, false, {"vaporize", "vaporise"}},
    StatusInfo{"wildfire",     "wildfire",     1, false, {"wildfire", "wild fire"}},
    StatusInfo{"brittle",      "brittle",      3, false, {"brittle"}},
    StatusInfo{"stormchain",   "stormchain",   1, false, {"stormchain", "storm chain"}},
    StatusInfo{"coldfront",    "coldfront",    1, false, {"coldfront", "cold front"}},
    StatusInfo{"taunted",      "taunted",      2, true,  {"taunted", "taunt"}},
    StatusInfo{"charmed",      "charmed",      1, true,  {"charmed", "charm"}},
};

// Other spellings that packets, gear and abilities use.
constexpr std::pair<std::string_view, std::string_view> ALIASES[] = {
    {"stunned", "stun"},            {"blinded", "blind"},           {"poisoned", "poison"},
    {"silenced", "silence"},        {"paralyze", "paralyzed"},      {"freeze", "frozen"},
    {"taunt", "taunted"},           {"charm", "charmed"},           {"plasmaburst", "plasma_burst"},
    {"storm_chain", "stormchain"},  {"cold_front", "coldfront"},    {"sand_storm", "sandstorm"},
    {"razor_wind", "razorwind"}};
// clang-format on

// Where only one can be shown, it is the first of these.
std::vector<std::string_view> list_negative_statuses() {
    // Put ahead of the table's own order, in which "poison" would come first and "sleep" only
    // after "drowsy".
    std::vector<std::string_view> names{"sleep", "stun", "blind"};
    for (const StatusInfo& status : STATUSES) {
        // The three names above stand in the table too, under the keys "sleep", "stunned" and
        // "blinded"; without this search they would be listed twice.
        if (std::ranges::find(names, status.canonical) == names.end()) names.push_back(status.canonical);
    }
    names.insert(names.end(), {"slow", "fury", "death"}); // gear and monsters know these, and no ability
    return names;
}

} // namespace

std::span<const StatusInfo> status_table() { return STATUSES; }

std::span<const std::string_view> negative_statuses() {
    // Built once and kept until the program ends, so the span handed out stays valid for callers.
    static const std::vector<std::string_view> names = list_negative_statuses();
    return names;
}

std::string canonical_status_name(std::string_view name) {
    std::string canonical = underscored(name);
    // One pass is enough, because no target is itself a variant. A name without an alias comes
    // back merely underscored, whether the status table knows it or not: "slow" stays "slow".
    for (const auto& [variant, target] : ALIASES) {
        if (canonical == variant) return std::string(target);
    }
    return canonical;
}

void put_statuses(json::object& fields, const Tally& statuses) {
    // A field of the same name is overwritten. Counters that are no turns get the prefix as well:
    // "bleed_stacks" becomes "status_bleed_stacks".
    for (const auto& [name, turns] : statuses) fields[std::string(STATUS_PREFIX) + name] = turns;
}

void apply_status(Actor& actor, const AppliedStatus& status) {
    const std::string name = canonical_status_name(status.name);
    if (name.empty()) return;
    // The largest of the three wins. With 3 turns running, a new duration of 2 leaves 3; a
    // duration of 0 on somebody without the status still gives 1.
    actor.statuses.set(name, std::max({std::int64_t{1}, status.duration, actor.statuses.get(name)}));
    // A bleed that names no stacks counts as one, so 2 stacks and a bleed with 0 make 3.
    if (name == "bleed") actor.statuses.add("bleed_stacks", std::max<std::int64_t>(1, status.stacks));
}

std::vector<std::string> clear_statuses(Actor& actor, std::span<const std::string> names) {
    std::vector<std::string> cleared;
    const auto stop = [&actor](std::string_view counter) {
        if (!actor.has_status(counter)) return false;
        actor.statuses.set(counter, 0);
        return true;
    };
    for (const std::string& given : names) {
        std::string name = canonical_status_name(given);
        bool active = stop(name);
        // Old records count some statuses a second time, under another spelling.
        for (const auto& [variant, canonical] : ALIASES) {
            // The variant is stopped even when the status was already found above, so that a
            // leftover "stunned" does not outlive "stun".
            if (canonical == name && stop(variant)) active = true;
        }
        // Stacks left standing would be added to by the next bleed, and would still count as hits
        // for abilities that strike once per stack.
        if (name == "bleed" && stop("bleed_stacks")) active = true;
        // A list of targets is enough to report "taunted", even when the counter itself is gone.
        if (name == "taunted" && !actor.taunt_target_ids.empty()) {
            actor.taunt_target_ids.clear();
            active = true;
        }
        if (active) cleared.push_back(std::move(name));
    }
    return cleared;
}

} // namespace qm
