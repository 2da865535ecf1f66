#include "characters/snapshot.h"

#include "base/log.h"
#include "base/text.h"
#include "characters/character_keys.h"
#include "characters/equipment.h"
#include "characters/levelling.h"
#include "characters/skill_points.h"
#include "model/job_class.h"
#include "rules/status.h"

namespace qm {
namespace {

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

void read_fields(Player& player, const json::object& fields, Use use, Told told) {
    using snapshot::BadValue;
    static const Player NEWCOMER(0, 0);
    for (const CharacterKey& key : character_keys()) {
        const snapshot::Form& form = key.form;
        if (!key.uses.include(use)) continue;
        if (!form.newer_key.empty() && find(fields, form.newer_key)) continue;
        const json::value* value = fields.if_contains(key.name); // also null, which empties a slot
        if (!value) continue;
        const auto& read = told == Told::by_packet && form.read_in_packet ? form.read_in_packet : form.read;
        if (read(player, *value)) continue;
        log_line("[SNAPSHOT][WARN] {}: bad {}", player.name, key.name);
        if (form.bad_value == BadValue::resets) form.read(player, form.write(NEWCOMER));
        if (form.bad_value == BadValue::spares && use == Use::new_character) player.inventory.set_aside(*value);
    }
    read_statuses(player, fields);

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
    if (find_object(snapshot, "stats")) {
        player.active_set_bonuses = complete_set_bonuses(player.gear);
        drop_ended_bonuses(player.stats);
    }
    player.hp = bound<std::int64_t>(player.hp, 0, player.max_hp);
    player.mp = bound<std::int64_t>(player.mp, 0, player.max_mp);
    guarantee_abilities(player);
}

// In place: others hear of somebody all the time, and he may carry much.
void update(Player& player, const json::object& data, Told told) {
    const std::int64_t level = player.level;
    const std::string jobclass = player.jobclass;
    const Maxima own = own_maxima(player);
    const bool mirrors_vanity = player.gear.weapon_is_vanity_weapon();
    read_fields(player, data, Use::update, told);
    if (mirrors_vanity && !data.contains("weapon")) {
        player.gear[GearSlot::weapon] = player.gear[GearSlot::vanity_weapon];
    }
    // A packet is mostly the echo of a report, and tells the maxima itself when they are news.
    if (!(find(data, "max_hp") && find(data, "max_mp"))) {
        const bool grew = level != player.level || jobclass != player.jobclass;
        if (grew) {
            recalculate_max_hp_mp(player);
        } else if (find_object(data, "stats")) { // of which strangers hear nothing
            set_own_maxima(player, own);
        }
    }
    settle(player, data);
}

} // namespace

json::object to_dict(const Player& player) {
    json::object snapshot;
    snapshot.reserve(character_keys().size() + player.statuses.size());
    for (const CharacterKey& key : character_keys()) {
        if (key.uses.include(Use::write)) snapshot.emplace(key.name, key.form.write(player));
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
    set_own_maxima(player, own_maxima(player));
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
