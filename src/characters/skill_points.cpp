/*
 * Turns ranks in the skill tree into abilities and keeps count of the points. The ranks are what
 * counts: `magic` and `skills` are cleared and made anew from them, so anything put there by other
 * means is lost. Whoever changes ranks here therefore rebuilds afterwards, and only then asks for
 * the points left. A refused purchase returns before the player is touched.
 */
#include "characters/skill_points.h"

#include <algorithm>
#include <set>
#include <tuple>
#include <vector>

#include "base/log.h"
#include "base/text.h"
#include "rules/skilltree_system.h"
#include "rules/workup_ability.h"

namespace qm {
namespace {

// One for each level. It never falls: whoever loses levels or ranks keeps what he earned.
std::int64_t points_earned(const Player& player, std::int64_t spent) {
    // Counting what is spent keeps the points left from going below 0: level 3, a total of 5 and 6
    // spent give 6, so 0 are left.
    return std::max({std::int64_t{1}, player.level, player.skill_points_total, spent});
}

void sync_points_with_level(Player& player) {
    player.skill_points_total = points_earned(player, spent_points(player.skill_tree_ranks));
}

struct OwnedNode {
    const SkillTreeNode* node;
    std::int64_t rank;
};

std::vector<OwnedNode> allowed_nodes(const Tally& ranks, std::string_view jobclass) {
    std::vector<OwnedNode> owned;
    for (const auto& [id, rank] : ranks) {
        const SkillTreeNode* node = get_node_by_id(id);
        if (node && section_allowed_for_jobclass(node->section, jobclass)) owned.push_back({node, rank});
    }
    return owned;
}

} // namespace

std::int64_t get_skill_points_available(const Player& player) {
    const std::int64_t spent = spent_points(player.skill_tree_ranks);
    return points_earned(player, spent) - spent;
}

void rebuild_skill_tree_abilities(Player& player) {
    player.magic.clear();
    player.skills.clear();
    // Without a catalogue nobody can tell which ranks are good, and the next save would lose them all.
    if (player.skill_tree_ranks.empty() || list_nodes().empty()) return sync_points_with_level(player);

    // Ranks of unknown nodes and of sections closed to the class are dropped for good here.
    // `owned` holds its own copies of the ranks, so clearing the player's next does it no harm.
    auto owned = allowed_nodes(normalize_tree_ranks(player.skill_tree_ranks), player.jobclass);
    player.skill_tree_ranks.clear();
    for (const OwnedNode& entry : owned) player.skill_tree_ranks.set(entry.node->id, entry.rank);

    // A fixed order, whatever order the ranks came in, settles how the abilities are listed and
    // which of two namesakes wins.
    std::sort(owned.begin(), owned.end(), [](const OwnedNode& a, const OwnedNode& b) {
        return std::tuple(lower(a.node->section), a.node->id) < std::tuple(lower(b.node->section), b.node->id);
    });
    std::set<std::pair<bool, std::string>> known;
    for (const auto& [node, rank] : owned) {
        const std::string_view name = trim(node->base_name.empty() ? node->name : node->base_name);
        AbilityPtr ability = create_workup_ability(name, rank, node->section, node->kind);
        // A spell and a skill may share a name; of two spells, the first stays. What is skipped
        // gives no ability, but its rank is kept and its points stay spent.
        if (!ability || !known.emplace(ability->is_spell(), lower(trim(ability->name()))).second) continue;
        (ability->is_spell() ? player.magic : player.skills).push_back(std::move(ability));
    }
    sync_points_with_level(player);
}

void guarantee_abilities(Player& player) {
    guarded("[ABILITY FIX][WARN] guarantee_abilities failed:", [&] { rebuild_skill_tree_abilities(player); });
}

ActionResult spend_skill_point(Player& player, std::string_view reference, std::string_view section) {
    const SkillTreeNode* node = find_node(reference, section);
    if (!node) return ActionResult("Unknown skill tree node.");
    const std::string& name = node->base_name;
    if (!section_allowed_for_jobclass(node->section, player.jobclass)) {
        return ActionResult(name + " is not in your class tree.");
    }
    const Tally ranks = normalize_tree_ranks(player.skill_tree_ranks);
    const std::int64_t rank = ranks[node->id];
    if (rank >= node->max_ranks) return ActionResult(name + " is already max rank.");
    if (const PrerequisiteCheck check = prerequisites_met(*node, ranks); !check.met) {
        return ActionResult(fmt::format("Cannot unlock {}: {}.", name, check.reason));
    }
    const std::int64_t cost = next_rank_cost(*node, rank);
    if (const std::int64_t available = get_skill_points_available(player); available < cost) {
        return ActionResult(fmt::format("Need {} SP (you have {}).", cost, available));
    }

    player.skill_tree_ranks.set(node->id, rank + 1);
    rebuild_skill_tree_abilities(player);
    ActionExtras extras;
    // Asked after the rebuild, which may have dropped other ranks and so changed what is spent.
    extras.skill_tree = SkillTreeChange{node->id, rank + 1, get_skill_points_available(player)};
    return ActionResult(fmt::format("{} unlocked {} rank {}/{}.", player.name, name, rank + 1, node->max_ranks), 0,
                        std::move(extras));
}

ActionResult respec_skill_tree(Player& player) {
    // Must come before the ranks are cleared: with level 3, a total of 3 and 5 spent, this lifts
    // the total to 5. Afterwards the 5 would be forgotten and only 3 be left.
    sync_points_with_level(player);
    player.skill_tree_ranks.clear();
    rebuild_skill_tree_abilities(player);
    const std::int64_t available = get_skill_points_available(player);
    ActionExtras extras;
    // No node and rank 0 stand for the whole tree.
    extras.skill_tree = SkillTreeChange{"", 0, available};
    return ActionResult(fmt::format("{}'s skill tree was reset. {} SP available.", player.name, available), 0,
                        std::move(extras));
}

} // namespace qm
