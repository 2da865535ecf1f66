/*
 * Turns a character's stored fields into a complete record, and looks after hit points, maxima and
 * play time of records in play. On loading, gaps are filled with defaults first, because the
 * repairs after that read those fields. The position comes last, once the fields have become a
 * record. Times of the wall clock and of the server's own tick are both needed: cooldowns are
 * stored by the first, play time is measured by the second.
 */
#include "server/store/record_rules.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/log.h"
#include "base/numbers.h"
#include "base/random.h"
#include "base/text.h"
#include "characters/character_keys.h"
#include "characters/cosmetics.h"
#include "characters/equipment.h"
#include "characters/levelling.h"
#include "characters/snapshot.h"
#include "model/boss_cooldown.h"
#include "model/job_class.h"
#include "rules/status.h"
#include "server/common/map_names.h"
#include "server/store/account_link.h"
#include "server/store/footpaths.h"
#include "server/store/starter_outfit.h"

namespace qm {
namespace {

// What a record can't be without.
const json::object& defaults() {
    // Built once, at the first call. A value comes either from a fresh Player, written in the
    // key's own form, or from the JSON text in the key table. Keys marked LACKS_IT stay out, so a
    // completed record may still be without them.
    static const json::object fields = [] {
        const Player newcomer(0, 0);
        json::object object;
        for (const CharacterKey& key : character_keys()) {
            if (key.newcomer == CharacterKey::LACKS_IT) continue;
            object[key.name] =
                key.newcomer == CharacterKey::AS_PLAYER ? key.form.write(newcomer) : parse_json(key.newcomer);
        }
        object["sprite_path"] = BASE_PLAYER_SPRITE_PATH;
        Tally statuses{{"bleed_stacks", 0}};
        for (const StatusInfo& status : status_table()) {
            if (status.is_common) statuses.set(status.canonical, 0);
        }
        put_statuses(object, statuses);
        return object;
    }();
    return fields;
}

// The account link arrives from an outside service, which is free with its types.
void settle_account_link(json::object& fields) {
    for (const char* key : {"discord_linked", "discord_link_prompt_pending", "discord_link_prompt_declined"}) {
        json::value& value = fields[key];
        // A missing key springs up as null here, and link_flag turns that into a flag as well.
        value = link_flag(value);
    }
    for (const char* key : {"discord_user_id", "discord_link_status", "discord_link_prompt_reason"}) {
        fields[key] = text_or(fields, key, "");
    }
    fields["discord_link_prompt_last_ts"] = std::max<std::int64_t>(0, int_or(fields, "discord_link_prompt_last_ts", 0));
}

// Those that lie ahead: key to a time of the wall clock. It may have been wrong for a moment, and nobody shall wait for
// longer than the thing itself ever lasts.
json::object live_ends(const json::object& ends, std::int64_t now_ms, std::chrono::milliseconds longest) {
    json::object live;
    for (const auto& [key, value] : ends) {
        // With now at 1,000,000 and a longest wait of 3,600,000, an end of 9,000,000 is cut to
        // 4,600,000. What is no number counts as 0 and so is dropped, as is an end that equals
        // now.
        const std::int64_t end = std::min(as_int(value).value_or(0), now_ms + longest.count());
        if (end > now_ms) live[key] = end;
    }
    return live;
}

// What he wears for show alone, and has stats: see `put_shown_gear_to_use`.
void use_shown_gear(json::object& fields) {
    // The Player is built from the gear fields alone; all that is compared afterwards is its gear
    // before and after.
    json::object worn;
    for (const auto& field : fields) {
        if (belongs_to(field.key(), KeyGroup::gear)) worn.insert(field);
    }
    Player wearer = player_from_dict(worn);
    const Player before = wearer;
    // A place isn't free because nobody here can read what is worn there.
    if (!before.inventory.unreadable.empty() || !put_shown_gear_to_use(wearer)) return;
    const json::object* told = find_object(fields, "stats");
    Tally stats = told ? numbers_of(*told) : BASE_STATS;
    const Tally was = gear_bonus(before.gear), is = gear_bonus(wearer.gear);
    // Stored stats include the gear's bonus, so the old bonus goes out before the new one comes
    // in: a stat of 12 with a bonus of 2 before and 5 now becomes 15.
    stats.add_all(was, -1);
    stats.add_all(is);
    fields["stats"] = to_json(stats);
    for (const auto& [stat, maximum] : MAXIMA_BY_STAT) {
        // Stored maxima contain the gear's share too and move by the same difference. A maximum
        // that isn't stored is not made up here.
        if (fields.contains(maximum)) fields[maximum] = int_or(fields, maximum, 0) + is.get(stat) - was.get(stat);
    }
    // Only gear goes back. The wearer knew nothing of the other fields, and writing them would put
    // a blank Player's values over the character's own.
    for (const auto& field : to_dict(wearer)) {
        if (belongs_to(field.key(), KeyGroup::gear)) fields[field.key()] = field.value();
    }
}

void keep_out_of_walls(PlayerRecord& record, const RecordRules& rules, Moment now) {
    const Tile tile = nearest_with_a_way_out(rules.maps.of(record.map(), now.tick), {record.x(), record.y()});
    record.stand_at(tile.x, tile.y);
}

} // namespace

json::object live_cooldowns(const json::value* cooldowns, std::int64_t now_ms) {
    json::object live;
    const json::object* maps = cooldowns ? cooldowns->if_object() : nullptr;
    if (!maps) return live;
    for (const auto& [map, nodes] : *maps) {
        const json::object* told = nodes.if_object();
        json::object ends = told ? live_ends(*told, now_ms, LONGEST_NODE_REST) : json::object();
        // A map without any cooldown ahead leaves no entry.
        if (ends.empty()) continue;
        // Two spellings of a map can have the same key. Their nodes are merged into one object;
        // for a node in both, the later entry wins.
        json::value& place = live[map_key(map)];
        if (!place.is_object()) place.emplace_object();
        for (auto& end : ends) place.get_object()[end.key()] = std::move(end.value());
    }
    return live;
}

std::string sheet_for_class(std::string_view worn, std::string_view jobclass) {
    // A sheet that can_autoset_class_sprite refuses is the player's own and stays. Any other
    // follows the class, and a class without a sheet gets the base sprite.
    if (!can_autoset_class_sprite(worn)) return std::string(worn);
    const std::string sheet = class_sprite_for(jobclass);
    return sheet.empty() ? std::string(BASE_PLAYER_SPRITE_PATH) : sheet;
}

PlayerRecord complete_record(const std::string& name, json::object fields, const RecordRules& rules, Moment now) {
    // Both must be asked before the defaults go in, which could supply the very keys whose absence
    // matters.
    const bool has_total_exp = find(fields, "total_exp") != nullptr, is_new = !fields.contains("username");
    for (const auto& [key, value] : defaults()) {
        if (!find(fields, key)) fields[key] = value;
    }
    settle_account_link(fields);
    fields["hair_style"] = rules.hair.canonical(text_or(fields, "hair_style", ""));
    fields["hair_color"] = to_json(as_rgb(fields["hair_color"]));
    repair_starter_outfit(fields);
    use_shown_gear(fields);
    fields["sprite_path"] = sheet_for_class(text_or(fields, "sprite_path", ""), text_or(fields, "jobclass", ""));
    // A stored total is never counted anew. Without one it follows from level and exp, even if the
    // defaults have just put a newcomer's total there.
    if (!has_total_exp) {
        fields["total_exp"] = total_exp_from_level_exp(int_or(fields, "level", 1), int_or(fields, "exp", 0));
    }
    fields["prof_cooldowns"] = live_cooldowns(find(fields, "prof_cooldowns"), now.ms());
    const json::object* weaknesses = find_object(fields, "known_enemy_weaknesses");
    fields["known_enemy_weaknesses"] = weaknesses ? snapshot::tidy_weaknesses(*weaknesses) : json::object();
    if (!find_object(fields, "monster_kills")) fields["monster_kills"] = json::object();
    if (const json::object* bosses = find_object(fields, "boss_cooldowns")) {
        fields["boss_cooldowns"] = live_ends(*bosses, now.ms(), BOSS_COOLDOWN);
    }
    json::value& quests = fields["quests"];
    if (!quests.is_object()) quests.emplace_object();
    // Only the part that is no object is emptied; the other keeps its quests.
    for (const char* key : {"active", "completed"}) {
        if (json::value& part = quests.get_object()[key]; !part.is_object()) part.emplace_object();
    }
    fields["premium_selected_skin"] = premium_skins().normalize(text_or(fields, "premium_selected_skin", ""));
    fields["premium_selected_familiar"] =
        premium_familiars().normalize(text_or(fields, "premium_selected_familiar", ""));
    // Made only where there is none, so a character keeps the one he has.
    if (text_or(fields, "uuid", "").empty()) fields["uuid"] = new_uuid();
    // Whoever fell and was not saved in order stands up here.
    if (int_or(fields, "hp", 1) <= 0) fields["hp"] = 1;
    // A stored party is dropped, so nobody returns to one through his file.
    fields.erase("party");

    // The fields are handed over here; later steps must go through the record.
    PlayerRecord record(name, std::move(fields));
    keep_out_of_walls(record, rules, now);
    log_line("[LOAD]{} {} map={} pos=({},{}) level={} gold={}", is_new ? "[NEW]" : "", name, record.map(), record.x(),
             record.y(), record.whole("level"), record.whole("gold"));
    return record;
}

// Hit points of 0 or less are left alone here; stand_up is what lifts them.
void tidy_record(PlayerRecord& record, const RecordRules& rules, Moment now) {
    keep_out_of_walls(record, rules, now);
    if (record.whole("mp") < 0) record.set("mp", 0);
}

void drop_outgrown_maxima(PlayerRecord& record, const json::object& new_fields) {
    // A level that the new fields don't mention counts as unchanged, and so does the same level
    // sent again. Going from 7 to 8 drops both maxima, as does another class at the same level.
    const std::int64_t level = record.whole("level", 1);
    const bool other_class =
        new_fields.contains("jobclass") && text_or(new_fields, "jobclass", "") != record.text("jobclass");
    if (int_or(new_fields, "level", level) == level && !other_class) return;
    record.erase("max_hp");
    record.erase("max_mp");
}

std::int64_t uncounted_play_time(const PlayerRecord& record, Tick now) {
    // An unset played_until means that counting hasn't begun, not that he has played since the
    // clock's zero.
    if (record.played_until == Tick{}) return 0;
    return std::chrono::floor<std::chrono::seconds>(now - record.played_until).count();
}

void stand_up(PlayerRecord& record) {
    if (record.hp() > 0) return;
    log_line("[SAVE][REVIVE] Forcing {} HP to 1 before save.", record.name());
    record.set("hp", 1);
}

Maxima maxima_of(const PlayerRecord& record) {
    const Tally stats = stats_of(record);
    // The stored maxima go through without_gear with the same stats that maxima_at gets, so that
    // the gear's share isn't counted twice.
    return maxima_at(record.whole("level", 1), record.text("jobclass"), stats,
                     without_gear({record.whole("max_hp"), record.whole("max_mp")}, stats));
}

Tally stats_of(const PlayerRecord& record) {
    const json::object* stats = find_object(record.fields(), "stats");
    // Without stats the tally is empty; BASE_STATS don't step in here as they do in
    // use_shown_gear.
    return stats ? numbers_of(*stats) : Tally();
}

void accrue_time_played(PlayerRecord& record, Moment now) {
    // If 2.7 seconds have passed, 2 are added and played_until moves on by 2; the other 0.7 count
    // at the next call. Setting it to now instead would lose a fraction each time.
    const std::int64_t played = uncounted_play_time(record, now.tick);
    // A record without "time_played" goes on from its "playtime", and a negative count starts
    // again at 0.
    const std::int64_t before = std::max<std::int64_t>(0, record.whole("time_played", record.whole("playtime")));
    record.set("time_played", before + played);
    // The part of a second that was not counted is left for the next time.
    record.played_until += std::chrono::seconds(played);
    if (played > 0) record.set("_last_seen_ts", now.seconds());
}

} // namespace qm
