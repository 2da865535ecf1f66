#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/json.h"
#include "characters/gear.h"
#include "model/actor.h"
#include "model/item.h"
#include "rules/professions.h"

namespace qm {

enum class Direction { down = 0, up = 1, right = 2, left = 3 };

// What everybody starts with, before levels and gear.
inline const Tally BASE_STATS{{"STR", 5}, {"INT", 5}, {"SPD", 5}, {"LCK", 5}, {"DEF", 5}, {"MDEF", 5}};

struct Inventory {
    std::vector<StackedItem> stacks;
    // Entries that nobody here can read, kept so that they are written back as they came.
    json::array unreadable;

    // Items of one name share a stack.
    void add(const Item& item, std::int64_t quantity = 1);
    void set_aside(const json::value& unreadable_item);
    // Takes one piece; an empty stack leaves the list.
    void take_one(std::size_t index);
    bool operator==(const Inventory&) const = default;
};

// How a character shows himself. Which pictures come of it is the client's business.
struct Appearance {
    std::string hair_style;
    std::optional<Rgb> hair_color;
    std::string sprite_path; // empty: none
    std::int64_t sprite_rev = 0;
    struct Overlay {
        std::int64_t r, g, b, a;
        bool operator==(const Overlay&) const = default;
    };
    std::optional<Overlay> color_overlay;
    bool aura_enabled = false;
    std::string aura_style = "yellow";
    bool invis = false;
    std::optional<Rgb> chat_text_color, chat_bubble_color;
    std::vector<std::string> premium_owned_skins, premium_owned_familiars;
    std::string premium_selected_skin, premium_selected_familiar;
    bool operator==(const Appearance&) const = default;
};

struct StaffRole {
    bool is_gm = false, is_mod = false;
    std::string staff_role, title, chat_tag;
    bool operator==(const StaffRole&) const = default;
};

// The account's link to the community chat.
struct CommunityLink {
    bool linked = false;
    std::string user_id, status;
    bool prompt_pending = false, prompt_declined = false;
    std::int64_t prompt_last_ts = 0;
    std::string prompt_reason;
    bool operator==(const CommunityLink&) const = default;
};

// One character: the local one, the others that a client sees, party members in a fight, and those that the server
// builds from its records. What he does stands beside this file, one subject a file: actions.h, equipment.h,
// skill_points.h, levelling.h, class_choice.h, snapshot.h.
class Player : public Actor {
public:
    // A new character of level 1 at full strength. Without a name he is "Hero".
    Player(std::int64_t x, std::int64_t y, std::string name = "Hero");

    const std::string& player_id() const override { return id; }
    ActionResult attack(Actor& target, Random& random) override;
    std::optional<ActionResult> respec_skill_tree() override;

    std::string id;
    std::string uuid;
    std::string race = "Human";

    // Progress. Level, class, gold and stats stand in Actor.
    std::int64_t exp = 1; // within the level
    std::int64_t total_exp = 1;
    Tally monster_kills;
    json::object known_enemy_weaknesses; // enemy name to list of words, all in lower case
    json::object boss_cooldowns;
    Professions professions = default_professions();
    Tally skill_tree_ranks;
    std::int64_t skill_points_total = 1;

    Inventory inventory;
    Gear gear;
    // The set bonuses that stand inside `stats`, by set id.
    std::map<std::string, Tally> active_set_bonuses;

    std::int64_t boost_points = 0, boost_max = 5;
    bool in_combat = false, pending_battle = false, finished_battle = false;
    bool class_selecting = false; // asked for a class, and the answer isn't there yet

    // Where he stands. `map` is "data/maps/<id>.json", empty before he has one.
    std::int64_t x = 0, y = 0;
    std::string map;
    Direction direction = Direction::down;

    Appearance look;
    StaffRole staff;
    CommunityLink community;
    json::array friends;
    std::int64_t time_played = 0; // seconds, as the server had counted them at the login
    // The options as the server has told them. Those of the local player go to `Options` at his login.
    std::optional<json::object> options;
};

using PlayerPtr = std::shared_ptr<Player>;

} // namespace qm
