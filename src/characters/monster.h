#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/json.h"
#include "model/actor.h"
#include "model/item.h"

namespace qm {

// So many of a kind have to be beaten before one knows how much it can take, and what it carries.
inline constexpr std::int64_t KILLS_TO_KNOW = 100;

struct Drop {
    Item item;
    double chance = 1.0;
    bool operator==(const Drop&) const = default;
};

// Which picture of its sheet a monster shows in a fight. What is absent is found out from the sheet.
struct BattleFrame {
    std::optional<std::int64_t> index, width, height;
    bool operator==(const BattleFrame&) const = default;
};

// An enemy in a fight: made from the monster tables, or from the packet in which the leader of a party describes him.
// Fights take copies (`clone_for_record`), so what happens in one never reaches the enemy on the map.
class Monster : public Actor {
public:
    // Tiers of the monster tables start at 0; these two stand above them.
    static constexpr std::int64_t BOSS_TIER = 3, WORLD_BOSS_TIER = 4;

    // At full strength, with the stats of his kind. Without an id he gets a new one.
    Monster(std::string name, std::int64_t hp, std::int64_t mp, std::int64_t atk, std::int64_t speed = 8,
            std::string id = "");

    const std::string& player_id() const override { return id; }
    ActionResult attack(Actor& target, Random& random) override;

    bool is_boss() const { return tier >= BOSS_TIER || id.starts_with("enemy_boss_"); }

    // A copy at full health and free of statuses, with shield and barriers as they are now.
    Monster clone_for_record(bool keep_id = false) const;

    json::object to_dict() const;
    // Never throws: what is missing or unreadable takes its usual value, and what can't be made is left out.
    static Monster from_dict(const json::object& object);

    std::string id;
    std::int64_t exp = 0; // gold, the other reward, stands in Actor
    std::int64_t speed;
    std::int64_t tier = 0;
    std::vector<Drop> drops;
    std::string sprite_path; // empty: none
    BattleFrame battle_frame;
    std::vector<std::string> ai_tags;
    json::object ai_profile;
    bool kit_autofilled = false; // carried along for others
};

// "boss" and "world boss" are tiers, too; a number is cut towards zero, and anything else is tier 0.
std::int64_t coerce_tier(const json::value& value);

} // namespace qm
