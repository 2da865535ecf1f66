#include "characters/snapshot.h"

#include <algorithm>
#include <array>
#include <vector>

#include "base/log.h"
#include "base/text.h"
#include "characters/equipment.h"
#include "characters/hair.h"
#include "characters/levelling.h"
#include "characters/skill_points.h"
#include "characters/snapshot_forms.h"
#include "model/job_class.h"
#include "rules/status.h"

namespace qm {
namespace {

// Who uses a key, in columns as in a listing of files: "wn-" is written and read into a new character, and an update
// passes it by.
enum class Use : std::size_t {
    write,         // w  to_dict
    new_character, // n  player_from_dict
    update,        // u  apply_player_update
};
struct Uses {
    consteval Uses(const char (&columns)[4]) {
        for (std::size_t i = 0; i < allowed.size(); ++i) {
            if (columns[i] != '-' && columns[i] != "wnu"[i]) throw "a letter stands in the wrong column";
            allowed[i] = columns[i] != '-';
        }
    }
    bool include(Use use) const { return allowed[static_cast<std::size_t>(use)]; }
    std::array<bool, 3> allowed{};
};

// What a reader does with a value that can't be what the field holds.
enum class BadValue {
    keeps,  // the field stays as it was
    resets, // the field becomes that of a new character
    spares, // the same, but a new character keeps the thing in his bag, for a program that can read it
};
constexpr BadValue KEEPS = BadValue::keeps, RESETS = BadValue::resets, SPARES = BadValue::spares;

struct Field {
    std::string_view key;
    Uses uses;
    BadValue bad_value;
    snapshot::Form form;
    std::string_view newer_key = {}; // then this one is read only when the newer one is absent or null
};

std::string style_or_yellow(std::string_view style) {
    std::string name = lower(trim(style));
    return name.empty() ? "yellow" : name;
}
std::string lower_trimmed(std::string_view text) { return lower(trim(text)); }

// Far beyond every map, and small enough to be counted in pixels.
constexpr std::int64_t MAX_TILE = 1'000'000;

json::value abilities(const std::vector<AbilityPtr>& list) {
    json::array result;
    result.reserve(list.size());
    for (const AbilityPtr& ability : list) result.push_back(ability->to_dict());
    return result;
}

// The format of the snapshot, in the order in which it is written.
const std::vector<Field>& fields() {
    using namespace snapshot;
    using P = Player;
    using A = Appearance;
    using S = StaffRole;
    using C = CommunityLink;
    static const std::vector<Field> FIELDS{
        // clang-format off
        // key                      used by  bad value  form                                            newer key

        // Who he is. An update never changes it.
        {"player_id",               "wn-",   KEEPS,  text(&P::id)},
        {"uuid",                    "wn-",   KEEPS,  text(&P::uuid)},
        {"username",                "wnu",   KEEPS,  text(&P::name)},
        {"name",                    "-nu",   KEEPS,  text(&P::name),                                  "username"},
        {"race",                    "-n-",   KEEPS,  text(&P::race)},

        // Progress.
        {"level",                   "wnu",   KEEPS,  whole({1, MAX_LEVEL}, &P::level)},
        {"exp",                     "wnu",   KEEPS,  whole({-MAX_EXP, MAX_EXP}, &P::exp)},
        {"total_exp",               "wnu",   KEEPS,  whole(NOT_NEGATIVE, &P::total_exp)},
        {"gold",                    "wnu",   KEEPS,  whole(ANY, &P::gold)},
        {"jobclass",                "wnu",   KEEPS,  text_or_null(&P::jobclass)},
        {"professions",             "wnu",   KEEPS,  professions()},
        {"skill_tree_ranks",        "wnu",   KEEPS,  tally_or_null(&P::skill_tree_ranks)},
        {"skill_points_total",      "wnu",   KEEPS,  whole(NOT_NEGATIVE, &P::skill_points_total)},
        {"skill_points_available",  "w--",   KEEPS,  derived(get_skill_points_available)},
        {"monster_kills",           "wnu",   KEEPS,  tally_or_null(&P::monster_kills)},
        {"known_enemy_weaknesses",  "wnu",   KEEPS,  known_weaknesses()},
        {"boss_cooldowns",          "wn-",   KEEPS,  json_object(&P::boss_cooldowns)},

        // Strength. `stats` hold what the gear and its sets give. The maxima follow from level and class, the
        // abilities from the ranks.
        {"hp",                      "wnu",   KEEPS,  whole(ANY, &P::hp)},
        {"mp",                      "wnu",   KEEPS,  whole(ANY, &P::mp)},
        {"max_hp",                  "w--",   KEEPS,  derived([](const P& p) { return p.max_hp; })},
        {"max_mp",                  "w--",   KEEPS,  derived([](const P& p) { return p.max_mp; })},
        {"stats",                   "wnu",   KEEPS,  tally(&P::stats)},
        {"magic",                   "w--",   KEEPS,  derived([](const P& p) { return abilities(p.magic); })},
        {"skills",                  "w--",   KEEPS,  derived([](const P& p) { return abilities(p.skills); })},
        {"boost_points",            "wn-",   KEEPS,  whole(ANY, &P::boost_points)},
        {"boost_max",               "wn-",   KEEPS,  positive(&P::boost_max)},
        {"in_combat",               "wnu",   KEEPS,  flag(&P::in_combat)},
        // Beside them "status_poison" and its like hold the turns left of each status: see rules/status.h.

        // What he carries and wears. Old records and readers have "armor" in place of the chest, and "accessory" in
        // place of both accessories.
        {"inventory",               "wnu",   KEEPS,  inventory()},
        {"weapon",                  "wnu",   SPARES, worn(GearSlot::weapon)},
        {"offhand",                 "wnu",   SPARES, worn(GearSlot::offhand)},
        {"helmet",                  "wnu",   SPARES, worn(GearSlot::helmet)},
        {"chest",                   "wnu",   SPARES, worn(GearSlot::chest)},
        {"gloves",                  "wnu",   SPARES, worn(GearSlot::gloves)},
        {"legs",                    "wnu",   SPARES, worn(GearSlot::legs)},
        {"boots",                   "wnu",   SPARES, worn(GearSlot::boots)},
        {"lantern",                 "wnu",   SPARES, worn(GearSlot::lantern)},
        {"accessory1",              "wnu",   SPARES, worn(GearSlot::accessory1)},
        {"accessory2",              "wnu",   SPARES, worn(GearSlot::accessory2)},
        {"armor",                   "wnu",   SPARES, worn_in_one_of(GearSlot::chest, GearSlot::chest), "chest"},
        {"accessory",               "wnu",   SPARES, worn_in_one_of(GearSlot::accessory1, GearSlot::accessory2),
                                                                                                      "accessory1"},
        {"vanity_head",             "wnu",   SPARES, worn(GearSlot::vanity_head)},
        {"vanity_body",             "wnu",   SPARES, worn(GearSlot::vanity_body)},
        {"vanity_legs",             "wnu",   SPARES, worn(GearSlot::vanity_legs)},
        {"vanity_weapon",           "wnu",   SPARES, worn(GearSlot::vanity_weapon)},
        {"vanity_offhand",          "wnu",   SPARES, worn(GearSlot::vanity_offhand)},
        {"vanity_cape",             "wnu",   SPARES, worn(GearSlot::vanity_cape)},

        // Where he stands. Whoever sends the epoch of his map sets it himself, and whoever receives packets knows which
        // of them are stale.
        {"x",                       "wn-",   KEEPS,  whole({-MAX_TILE, MAX_TILE}, &P::x)},
        {"y",                       "wn-",   KEEPS,  whole({-MAX_TILE, MAX_TILE}, &P::y)},
        {"map",                     "wn-",   KEEPS,  text_or_null(&P::map)},
        {"direction",               "wnu",   KEEPS,  direction()},
        {"map_epoch",               "w--",   KEEPS,  derived([](const P&) { return 0; })},

        // How he looks.
        {"sprite_path",             "wnu",   RESETS, asset_path(&P::look, &A::sprite_path)},
        {"sprite_rev",              "wnu",   RESETS, whole(ANY, &P::look, &A::sprite_rev)},
        {"hair_style",              "wnu",   KEEPS,  normal_text(canonical_hair_style, &P::look, &A::hair_style)},
        {"hair_color",              "wnu",   RESETS, colour(&P::look, &A::hair_color)},
        {"color_overlay",           "wnu",   RESETS, colour_overlay()},
        {"invis",                   "wnu",   KEEPS,  flag(&P::look, &A::invis)},
        {"aura_enabled",            "wnu",   KEEPS,  flag(&P::look, &A::aura_enabled)},
        {"aura_style",              "wnu",   RESETS, normal_text(style_or_yellow, &P::look, &A::aura_style)},
        {"chat_text_color",         "wnu",   RESETS, colour(&P::look, &A::chat_text_color)},
        {"chat_bubble_color",       "wnu",   RESETS, colour(&P::look, &A::chat_bubble_color)},
        {"premium_owned_skins",     "wnu",   KEEPS,  cosmetics(premium_skins, &A::premium_owned_skins)},
        {"premium_selected_skin",   "wnu",   RESETS, cosmetic(premium_skins, &A::premium_selected_skin)},
        {"premium_owned_familiars", "wnu",   KEEPS,  cosmetics(premium_familiars, &A::premium_owned_familiars)},
        {"premium_selected_familiar", "wnu",   RESETS, cosmetic(premium_familiars, &A::premium_selected_familiar)},

        // What only the server may say. A character never claims it for himself, so it isn't written.
        {"is_gm",                   "-nu",   KEEPS,  flag(&P::staff, &S::is_gm)},
        {"is_mod",                  "-nu",   KEEPS,  flag(&P::staff, &S::is_mod)},
        {"staff_role",              "-nu",   KEEPS,  normal_text(lower_trimmed, &P::staff, &S::staff_role)},
        {"title",                   "-nu",   KEEPS,  normal_text(trim, &P::staff, &S::title)},
        {"chat_tag",                "-nu",   KEEPS,  normal_text(trim, &P::staff, &S::chat_tag)},
        {"discord_linked",          "-nu",   KEEPS,  flag(&P::community, &C::linked)},
        {"discord_user_id",         "-nu",   KEEPS,  text(&P::community, &C::user_id)},
        {"discord_id",              "-nu",   KEEPS,  text(&P::community, &C::user_id),        "discord_user_id"},
        {"discord_link_status",     "-nu",   KEEPS,  text(&P::community, &C::status)},
        {"discord_link_prompt_pending",  "-nu",   KEEPS, flag(&P::community, &C::prompt_pending)},
        {"discord_link_prompt_declined", "-nu",   KEEPS, flag(&P::community, &C::prompt_declined)},
        {"discord_link_prompt_last_ts",  "-nu",   KEEPS, whole(ANY, &P::community, &C::prompt_last_ts)},
        {"discord_link_prompt_reason",   "-nu",   KEEPS, text(&P::community, &C::prompt_reason)},
        {"friends",                 "-n-",   KEEPS,  friends()},
        {"time_played",             "-n-",   RESETS, whole(NOT_NEGATIVE, &P::time_played)},
        {"options",                 "-nu",   KEEPS,  options()},
        // clang-format on
    };
    return FIELDS;
}

constexpr std::int64_t MAX_TURNS = 1'000'000;

void read_statuses(Player& player, const json::object& snapshot) {
    for (const auto& [key, value] : snapshot) {
        if (!key.starts_with(STATUS_PREFIX)) continue;
        const std::int64_t turns = as_int(value).value_or(0);
        player.statuses.set(std::string_view(key).substr(STATUS_PREFIX.size()), bound(turns, -MAX_TURNS, MAX_TURNS));
    }
}

// A packet may leave out what is usual, where a snapshot says all.
enum class Told { by_snapshot, by_packet };

void read_fields(Player& player, const json::object& snapshot, Use use, Told told) {
    static const Player NEWCOMER(0, 0);
    for (const Field& field : fields()) {
        if (!field.uses.include(use)) continue;
        if (!field.newer_key.empty() && find(snapshot, field.newer_key)) continue;
        const json::value* value = snapshot.if_contains(field.key); // also null, which empties a slot
        const bool tersely = told == Told::by_packet && field.form.read_in_packet;
        const auto& read = tersely ? field.form.read_in_packet : field.form.read;
        if (!value || read(player, *value)) continue;
        log_line("[SNAPSHOT][WARN] {}: bad {}", player.name, field.key);
        if (field.bad_value == BadValue::resets) field.form.read(player, field.form.write(NEWCOMER));
        if (field.bad_value == BadValue::spares && use == Use::new_character) player.inventory.set_aside(*value);
    }
    read_statuses(player, snapshot);

    StaffRole& staff = player.staff;
    if (staff.is_gm) staff.is_mod = false;
    if (staff.is_gm || staff.is_mod) {
        staff.staff_role = staff.is_gm ? "gm" : "mod";
        if (staff.title.empty()) staff.title = staff.is_gm ? "Game Master" : "Moderator";
        if (staff.chat_tag.empty()) staff.chat_tag = staff.is_gm ? "[GM]" : "[MOD]";
    }
}

// What follows from the fields, once they are read.
void settle(Player& player, const json::object& snapshot) {
    if (auto& in_hand = player.gear[GearSlot::weapon]; !in_hand) in_hand = player.gear[GearSlot::vanity_weapon];
    // Whoever sent the stats had the sets' bonuses in them. Adding them again would make the character stronger with
    // every login.
    if (find_object(snapshot, "stats")) player.active_set_bonuses = complete_set_bonuses(player.gear);
    player.hp = bound<std::int64_t>(player.hp, 0, player.max_hp);
    player.mp = bound<std::int64_t>(player.mp, 0, player.max_mp);
    guarantee_abilities(player);
}

// A packet is mostly the echo of a report, and tells the maxima itself when they are news.
bool maxima_are_missing(const Player& before, const Player& after, const json::object& data) {
    return (before.level != after.level || before.jobclass != after.jobclass) &&
           !(find(data, "max_hp") && find(data, "max_mp"));
}

void update(Player& player, const json::object& data, Told told) {
    Player changed = player; // whatever fails on the way changes nothing
    read_fields(changed, data, Use::update, told);
    if (player.gear.weapon_is_vanity_weapon() && !data.contains("weapon")) {
        changed.gear[GearSlot::weapon] = changed.gear[GearSlot::vanity_weapon];
    }
    if (maxima_are_missing(player, changed, data)) recalculate_max_hp_mp(changed);
    settle(changed, data);
    player = std::move(changed);
}

} // namespace

json::object to_dict(const Player& player) {
    json::object snapshot;
    snapshot.reserve(fields().size() + player.statuses.size());
    for (const Field& field : fields()) {
        if (field.uses.include(Use::write)) snapshot.emplace(field.key, field.form.write(player));
    }
    put_statuses(snapshot, player.statuses);
    return snapshot;
}

Player player_from_dict(const json::object& snapshot) {
    Player player(0, 0);
    player.id.clear();
    player.exp = player.gold = player.skill_points_total = 0;
    player.total_exp = -1;
    player.hp = player.mp = snapshot::ANY.high; // without a word about them they are full
    read_fields(player, snapshot, Use::new_character, Told::by_snapshot);

    if (player.id.empty()) player.id = player.name;
    if (player.total_exp < 0) player.total_exp = total_exp_from_level_exp(player.level, player.exp);
    recalculate_max_hp_mp(player);
    settle(player, snapshot);
    if (player.in_combat && !bool_or(snapshot, "in_battle", false)) {
        log_line("[FIX] Resetting stale in_combat flag for {}", player.name);
        player.in_combat = player.finished_battle = false;
        player.pending_battle = true;
    }
    return player;
}

void apply_player_update(Player& player, const json::object& data) { update(player, data, Told::by_packet); }

void apply_changed_fields(Player& player, const json::object& fields) { update(player, fields, Told::by_snapshot); }

} // namespace qm
