/*
 * Turns the raw counters of somebody into a list of labels and turns, by first merging spellings
 * into one tally and then emptying that tally in the order of the status table.
 */
#include "rules/status_list.h"

#include <algorithm>

#include "base/text.h"
#include "rules/status.h"

namespace qm {
namespace {

bool counts_turns(std::string_view name) {
    return !name.empty() && !name.ends_with("_target_id") && !name.ends_with("_target_ids") &&
           !name.ends_with("_stacks");
}

} // namespace

std::string status_label(std::string_view name) {
    std::string words(name);
    std::replace(words.begin(), words.end(), '_', ' ');
    return title_case(words);
}

std::vector<ActiveStatus> active_statuses(const Tally& statuses) {
    Tally left;
    for (const auto& [spelling, turns] : statuses) {
        if (turns <= 0) continue;
        const std::string name = canonical_status_name(spelling);
        // With "stunned" at 1 and "stun" at 3, "stun" is kept with 3.
        if (counts_turns(name)) left.set(name, std::max(turns, left[name]));
    }
    std::vector<ActiveStatus> list;
    for (const StatusInfo& known : status_table()) {
        if (left.has(known.canonical)) list.push_back({status_label(known.canonical), left[known.canonical]});
        // What remains afterwards is unknown to the table, such as "slow", and is listed last.
        left.erase(known.canonical);
    }
    for (const auto& [name, turns] : left) list.push_back({status_label(name), turns});
    return list;
}

} // namespace qm
