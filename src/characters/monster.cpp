/*
 * Builds monsters, lets them strike, copies them, and turns them into JSON and back. `from_dict`
 * is lenient: it accepts several keys for some values, fills gaps with defaults and passes over
 * list entries it can't use. It goes through the constructor first, which sets full health and
 * basic stats, and then overwrites what the record knows better. The helpers at the top each read
 * or write one kind of value for `from_dict` and `to_dict`. Abilities are read by name and may be
 * exchanged for the monsters' own version.
 */
#include "characters/monster.h"

#include <algorithm>

#include "base/files.h"
#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "base/text_or_null.h"
#include "rules/ability_dict.h"
#include "rules/fixed_abilities.h"
#include "rules/plain_ability.h"

namespace qm {
namespace {

// The list must hold no null pointers, as each entry is asked for its own JSON.
json::array to_json(const std::vector<AbilityPtr>& abilities) {
    json::array list;
    for (const AbilityPtr& ability : abilities) list.push_back(ability->to_dict());
    return list;
}

json::array to_json(const std::vector<Drop>& drops) {
    json::array list;
    for (const Drop& drop : drops) list.push_back({{"item", drop.item.to_dict()}, {"chance", drop.chance}});
    return list;
}

json::value to_json(const std::optional<std::int64_t>& number) { return number ? json::value(*number) : json::value(); }

// The first of several keys that holds a number.
std::optional<std::int64_t> number_of(const json::object& object, std::initializer_list<std::string_view> keys) {
    for (const std::string_view key : keys) {
        const json::value* value = find(object, key);
        // A key that is there but holds no number doesn't end the search; the next key gets its
        // turn.
        if (const auto number = value ? as_int(*value) : std::nullopt) return number;
    }
    return std::nullopt;
}

const json::array& list_of(const json::object& object, std::string_view key) {
    // Static, so that the reference returned for a missing list outlives the call.
    static const json::array none;
    const json::array* list = find_array(object, key);
    return list ? *list : none;
}

std::vector<std::string> words_of(const json::object& object, std::string_view key) {
    std::vector<std::string> words;
    for (const json::value& entry : list_of(object, key)) {
        std::string word = lower(trim(as_text(entry).value_or("")));
        // Entries that are blank or give no text are left out, so the result may be shorter than
        // the list.
        if (!word.empty()) words.push_back(std::move(word));
    }
    return words;
}

std::vector<Drop> read_drops(const json::object& object, std::string_view monster) {
    std::vector<Drop> drops;
    for (const json::value& entry : list_of(object, "drops")) {
        const json::object* drop = entry.if_object();
        const json::object* item = drop ? find_object(*drop, "item") : nullptr;
        // Skips entries that aren't objects or have no item object; the other drops are still
        // read.
        if (!item) continue;
        guarded(fmt::format("[MON][DROP][WARN] {}:", monster), [&] {
            // Without a chance of its own a drop gets 1.0.
            drops.push_back({Item::from_dict(*item), real_or(*drop, "chance", 1.0)});
        });
    }
    return drops;
}

using AbilityReader = AbilityPtr (*)(const json::object&);

// What nobody knows by its exact name may still be one that monsters have: "iceshard", or a spell among the skills.
AbilityPtr read_ability(const json::object& data, AbilityReader read) {
    AbilityPtr ability = read(data);
    // A PlainAbility is what the reader returns for a name it doesn't know. Any other type means
    // that it knew the ability, and that answer stands.
    if (!dynamic_cast<const PlainAbility*>(ability.get())) return ability;
    AbilityPtr own = monster_ability(ability->name());
    // If monsters have nothing by that name either, the plain ability is kept rather than lost.
    return own ? own : ability;
}

// An ability may be given by its name alone.
std::vector<AbilityPtr> read_abilities(const json::object& object, std::string_view key, AbilityReader read) {
    std::vector<AbilityPtr> abilities;
    for (const json::value& entry : list_of(object, key)) {
        if (const json::object* ability = entry.if_object()) {
            abilities.push_back(read_ability(*ability, read));
        } else if (const auto name = as_text(entry)) {
            // The bare name is wrapped in an object, so that both ways of writing an ability go
            // through the same reader.
            abilities.push_back(read_ability({{"name", *name}}, read));
        }
    }
    return abilities;
}

} // namespace

// Starts the monster at full hit points and mana. An empty `known_id` asks for a fresh one, made
// of "enemy_" and a new UUID.
Monster::Monster(std::string monster_name, std::int64_t hit_points, std::int64_t mana, std::int64_t attack_value,
                 std::int64_t quickness, std::string known_id)
    : id(known_id.empty() ? "enemy_" + new_uuid() : std::move(known_id)), speed(quickness) {
    name = std::move(monster_name);
    hp = max_hp = hit_points;
    mp = max_mp = mana;
    atk = attack_value;
    // STR and SPD are copied from attack and speed here and don't follow later changes of those
    // fields.
    stats = {{"STR", atk}, {"DEF", 2}, {"MDEF", 2}, {"SPD", speed}, {"LCK", 5}, {"INT", 1}};
    log_line("[MON][INIT] name={} id={} hp/mp={}/{} atk={} spd={}", name, id, hp, mp, atk, speed);
}

// With STR 10, a variance of 1.0 and a target with DEF 7, the base is 15 and 2 are absorbed, which
// makes 13; a critical hit makes 30 - 2 = 28.
ActionResult Monster::attack(Actor& target, Random& random) {
    const double variance = random.real(0.85, 1.15);
    // Falls back on `atk` when there is no STR. A negative STR counts as 0, so the base is at
    // least 5.
    const std::int64_t base = 5 + std::max<std::int64_t>(0, stats.get("STR", atk));
    // Luck is a percentage: the LCK of 5 that the constructor gives means a chance of 0.05.
    const bool is_critical = random.chance(static_cast<double>(stats["LCK"]) / 100);
    const double raw = static_cast<double>(base) * (is_critical ? 2.0 : 1.0) * variance;
    const auto absorbed = static_cast<double>(floor_div<std::int64_t>(target.stats["DEF"], 3));
    // Defence is subtracted after the doubling, so a critical hit doesn't double it. However
    // strong the defence, a blow costs at least one point.
    const std::int64_t damage = round_even(std::max(1.0, raw - absorbed));
    // The target stops at 0, but the result reports the whole blow, even if he had fewer hit
    // points left.
    target.hp = std::max<std::int64_t>(0, target.hp - damage);
    return ActionResult(
        fmt::format("{} hits {} for {}!{}", name, target.name, damage, is_critical ? " (CRITICAL!)" : ""), damage);
}

// The copy starts with full hit points and mana, because the maxima are passed to the constructor.
// Shield, barriers and broken turns are taken over as they stand at the moment. Without `keep_id`
// the empty id makes the constructor invent a new one, so that the two can be told apart.
Monster Monster::clone_for_record(bool keep_id) const {
    Monster copy(name, max_hp, max_mp, atk, speed, keep_id ? id : "");
    // With no stats to copy, those that the constructor made from attack and speed remain.
    if (!stats.empty()) copy.stats = stats;
    copy.exp = exp;
    copy.gold = gold;
    copy.tier = tier;
    copy.drops = drops;
    copy.sprite_path = sprite_path;
    copy.battle_frame = battle_frame;
    copy.magic = magic;
    copy.skills = skills;
    copy.ai_tags = ai_tags;
    copy.ai_profile = ai_profile;
    copy.weaknesses = weaknesses;
    copy.known_weaknesses = known_weaknesses;
    copy.shield = shield;
    copy.shield_max = shield_max;
    copy.barriers = barriers;
    copy.broken_turns = broken_turns;
    return copy;
}

// `from_dict` reads each of these keys, so a key renamed here must be renamed there too, or its
// value falls back to a default on loading.
json::object Monster::to_dict() const {
    return {{"id", id},
            {"name", name},
            {"hp", hp},
            {"max_hp", max_hp},
            {"mp", mp},
            {"max_mp", max_mp},
            {"atk", atk},
            {"exp", exp},
            {"gold", gold},
            {"speed", speed},
            {"tier", tier},
            {"stats", to_json(stats)},
            {"sprite_path", text_or_null(sprite_path)},
            {"battle_sprite_index", to_json(battle_frame.index)},
            {"battle_frame_w", to_json(battle_frame.width)},
            {"battle_frame_h", to_json(battle_frame.height)},
            {"weaknesses", json::value_from(weaknesses)},
            {"shield_max", shield_max},
            {"shield", shield},
            {"physical_barrier_max", barriers.physical_max},
            {"magic_barrier_max", barriers.magic_max},
            {"physical_barrier", barriers.physical},
            {"magic_barrier", barriers.magic},
            {"broken_turns", broken_turns},
            {"drops", to_json(drops)},
            {"magic", to_json(magic)},
            {"skills", to_json(skills)},
            {"ai_tags", json::value_from(ai_tags)},
            {"ai_profile", ai_profile},
            {"_kit_autofilled", kit_autofilled}};
}

Monster Monster::from_dict(const json::object& object) {
    // One value can stand in for the other: {"max_hp": 40} gives 40 of 40, and {"hp": 12,
    // "max_hp": 40} gives 12 of 40. With neither of them it is 10 of 10.
    const std::int64_t hp = number_of(object, {"hp", "max_hp"}).value_or(10);
    const std::int64_t mp = number_of(object, {"mp", "max_mp"}).value_or(0);
    const json::value* known_id = qm::find(object, "id");
    // Only a string is accepted as an id; with anything else the monster gets a new one.
    Monster monster(text_or(object, "name", ""), hp, mp, int_or(object, "atk", 1), int_or(object, "speed", 8),
                    known_id && known_id->is_string() ? text_or(object, "id", "") : "");
    // A wounded monster stays below his maximum.
    monster.max_hp = int_or(object, "max_hp", hp);
    monster.max_mp = int_or(object, "max_mp", mp);
    monster.exp = int_or(object, "exp", 0);
    monster.gold = int_or(object, "gold", 0);
    if (const json::value* tier = qm::find(object, "tier")) monster.tier = coerce_tier(*tier);
    if (const json::object* stats = find_object(object, "stats")) {
        // Replaces the constructor's stats as a whole and doesn't merge them: {"STR": 9} leaves no
        // DEF of 2 behind. An empty set changes nothing.
        if (const Tally own = numbers_of(*stats); !own.empty()) monster.stats = own;
    }

    std::string sprite = text_or(object, "sprite_path", "");
    if (sprite.empty()) sprite = text_or(object, "sprite", "");
    // A path that `safe_asset_path` turns down leaves the monster without a sprite instead of
    // failing.
    monster.sprite_path = safe_asset_path(sprite).value_or("");
    // For each number the first key is the one that `to_dict` writes, and it wins over the others.
    monster.battle_frame = {number_of(object, {"battle_sprite_index", "sprite_index"}),
                            number_of(object, {"battle_frame_w", "sprite_frame_w", "frame_w"}),
                            number_of(object, {"battle_frame_h", "sprite_frame_h", "frame_h"})};

    monster.weaknesses = words_of(object, "weaknesses");
    // Shield and barriers follow one pattern: a missing maximum is taken from the current value,
    // and a missing current value from the maximum. {"shield": 3} gives 3 of 3, {"shield_max": 5}
    // gives 5 of 5, and neither gives 0.
    monster.shield_max = number_of(object, {"shield_max", "shield"}).value_or(0);
    monster.shield = int_or(object, "shield", monster.shield_max);
    monster.barriers.physical_max = number_of(object, {"physical_barrier_max", "physical_barrier"}).value_or(0);
    monster.barriers.physical = int_or(object, "physical_barrier", monster.barriers.physical_max);
    monster.barriers.magic_max = number_of(object, {"magic_barrier_max", "magic_barrier"}).value_or(0);
    monster.barriers.magic = int_or(object, "magic_barrier", monster.barriers.magic_max);
    monster.broken_turns = int_or(object, "broken_turns", 0);

    monster.drops = read_drops(object, monster.name);
    // Spells and skills differ only in the reader passed along; unknown names take the same second
    // look in both lists.
    monster.magic = read_abilities(object, "magic", spell_from_dict);
    monster.skills = read_abilities(object, "skills", skill_from_dict);
    monster.ai_tags = words_of(object, "ai_tags");
    if (const json::object* profile = find_object(object, "ai_profile")) monster.ai_profile = *profile;
    monster.kit_autofilled = bool_or(object, "_kit_autofilled", false);
    return monster;
}

std::int64_t coerce_tier(const json::value& value) {
    if (value.is_string()) {
        // Lower case and trimming let " Boss " count as "boss".
        const std::string word = lower(trim(as_text(value).value_or("")));
        if (word == "boss" || word == "bosses") return Monster::BOSS_TIER;
        if (word == "world_boss" || word == "worldboss" || word == "world boss" || word == "world") {
            return Monster::WORLD_BOSS_TIER;
        }
    }
    // Words that name no tier come here as well. What can't be read as a number ends as 0.
    return as_int(json::value(as_real(value).value_or(0))).value_or(0);
}

} // namespace qm
