// The ability catalogue: skills.txt, a text for people, in which the rules, the statuses and every ability that a
// character can learn are written. Names with "workup" mean this text, and what follows its words.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/text.h" // normalize_name, the key of abilities and sections
#include "rules/ability_wording.h"

namespace qm {

struct StatusSpec {
    std::string name, description;
};

// One ability as its block in the file describes it.
struct AbilitySpec {
    std::string id;        // "shieldline:rimknock"
    std::string name;      // with the suffix of its ranks, as in "Power Strike x3"
    std::string base_name; // the name without the suffix
    std::string section = "Unknown";
    std::string section_type = "tree"; // "line", "combo", "form" or "tree"
    std::string tree_owner;            // "Warrior"
    std::string scale_hint;            // "STR Scaled"
    std::string kind = "skill";        // "passive", "skill" or "spell"
    bool passive = false;
    std::string description;
    std::string requirements;
    // "self", "ally", "all_allies", "enemy", "enemy_row", "all_enemies" or "all_any"
    std::string target_group = "enemy";
    std::string range_text;
    std::string base_damage_raw;
    std::int64_t base_damage_value = 0;
    std::string base_heal_raw;
    std::int64_t base_heal_value = 0;
    std::string damage_channel = "none"; // "true", "piercing", "magic", "physical" or "none"
    std::string resource_type;           // "mana", "stamina", "health", "divinity" or empty; all are paid in mana
    std::int64_t resource_cost = 0;
    std::string cast_kind; // "magic", "physical" or empty
    std::int64_t cast_time = 0;
    std::int64_t max_ranks = 1;
    std::map<std::string, std::string, std::less<>> raw_fields; // every "key: value" line, keys in lower case
    AbilityWording wording;
};

struct CatalogSection {
    std::string name;
    std::vector<std::string> ability_ids;
};

// Unchanged once it is parsed, and shared by everybody.
struct SkilltreeCatalog {
    std::string source_path;                                 // a file, or "pak:" and the asset's path
    std::map<std::string, StatusSpec, std::less<>> statuses; // by normalize_name
    std::vector<AbilitySpec> abilities;                      // all in file order
    std::vector<CatalogSection> sections;
    std::unordered_map<std::string, std::vector<std::size_t>> by_name; // normalize_name to places in `abilities`

    // The ability of this full or base name, in any spelling. A section or kind that is given must fit. nullptr when
    // nothing does.
    const AbilitySpec* find(std::string_view name, std::string_view section = {}, std::string_view kind = {}) const;
};

using SkilltreeCatalogPtr = std::shared_ptr<const SkilltreeCatalog>;

SkilltreeCatalog parse_skilltree_workup_text(std::string_view text, std::string_view source_path = {});

// Never null and never fails: at worst the catalogue is empty. Without a path it is the game's own catalogue, the
// richest one found beside the program, in the data folder or in the asset pack. Files are looked at once, and again
// only when a reload is forced.
SkilltreeCatalogPtr load_skilltree_catalog(const std::string& path = {}, bool force_reload = false);

// Makes this the game's own catalogue, for tests and tools that bring their own. nullptr: search again at the next use.
// The skill trees are made from it once: after a change `refresh_cache` makes them anew.
void use_skilltree_catalog(SkilltreeCatalogPtr catalog);

// An ability of the game's own catalogue; it keeps its catalogue alive.
std::shared_ptr<const AbilitySpec> find_workup_ability(std::string_view name, std::string_view section = {},
                                                       std::string_view kind = {});

} // namespace qm
