// The rules of the skill trees: which sections a class sees and may buy in, what a rank costs, what has to be learned
// before, and what of a stored rank map is valid.
//
// A rank map is a Tally from node id to the ranks bought. Everything here also takes maps that are not clean.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "model/tally.h"

namespace qm {

// One ability of the catalogue as something to buy.
struct SkillTreeNode {
    std::string id, name, base_name, section, tree_owner, scale_hint;
    std::string kind; // "passive", "skill" or "spell"
    bool passive = false;
    std::int64_t max_ranks = 1;
    std::string requirements;
    std::int64_t sp_cost = 1;           // of the first rank
    std::vector<std::int64_t> sp_costs; // rank by rank, the last one for all further ranks; may be empty
    std::vector<std::string> prerequisite_names;
    bool requires_all_previous = false;
};

// The sections a class sees, in the given order; without a list those of the catalogue.
std::vector<std::string> sections_for_jobclass(std::string_view jobclass);
std::vector<std::string> sections_for_jobclass(std::string_view jobclass, const std::vector<std::string>& sections);
// Whether a class may buy ranks in a section. It may see more than it may buy.
bool section_allowed_for_jobclass(std::string_view section, std::string_view jobclass);

// Nodes stay where they are until `refresh_cache`.
const SkillTreeNode* get_node_by_id(std::string_view id);
// All nodes, or those of a section in any spelling, in the order of the catalogue.
std::vector<const SkillTreeNode*> list_nodes(std::string_view section = {});
// The node of this id, full name or base name. A name is looked for in the given section first.
const SkillTreeNode* find_node(std::string_view reference, std::string_view section = {});

// Makes a rank map clean: keys become node ids and ranks fit their nodes; what fits nothing is left out.
Tally normalize_tree_ranks(const Tally& ranks);
Tally normalize_tree_ranks(const json::value& ranks);

std::int64_t spent_points(const Tally& ranks);
// What the next rank costs. Does not ask whether the node has a further one.
std::int64_t next_rank_cost(const SkillTreeNode& node, std::int64_t rank);

struct PrerequisiteCheck {
    bool met;
    std::string reason; // why not, as in "requires Rim Knock"
};
PrerequisiteCheck prerequisites_met(const SkillTreeNode& node, const Tally& ranks);

// Builds the nodes anew from the current catalogue at the next use.
void refresh_cache();

} // namespace qm
