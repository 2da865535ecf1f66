#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "model/action_result.h"
#include "model/tally.h"

namespace qm {

class Actor;

// Everything that can be carried: food, materials, tools, gear. A value: the catalogue has its prototype, and each
// stack, slot, shop and packet a copy of its own that nobody changes.
struct Item {
    std::string name;
    // "healing", "consumable", "mana", "revive", "status_cure", "skill_respec", "equipment", "material"
    std::string type;
    std::int64_t effect = 0;
    std::string slot;   // where gear is worn; empty for everything else
    json::object bonus; // stat names with numbers; "cures" with status names; words that name its art
    std::int64_t price = 0;
    std::string rarity = "common";
    std::int64_t level_req = 1;
    std::string set_id;
    std::int64_t set_size = 0;
    Tally set_bonus;
    std::vector<std::string> tags;

    bool operator==(const Item&) const = default;

    bool has_tag(std::string_view tag) const;
    // The part of the bonus that counts towards the wearer's stats.
    Tally stat_bonus() const { return numbers_of(bonus); }
    Rgb get_color() const;

    // Uses up nothing: whoever calls takes one from the stack.
    ActionResult use(Actor& target) const;

    json::object to_dict() const;
    // Throws std::invalid_argument when name, type or effect are missing.
    static Item from_dict(const json::object& object);
};

// What one piece of gear or a potion has in common with another: the test behind "is this the same thing".
bool items_equivalent(const Item& a, const Item& b);

struct StackedItem {
    Item item;
    std::int64_t quantity = 1;
    bool operator==(const StackedItem&) const = default;

    json::object to_dict() const;
    static StackedItem from_dict(const json::object& object);
};

} // namespace qm
