/*
 * Builds the JSON data for three kinds of "player_update": chosen parts of a character, the
 * difference between two states of him, and his place after a change of map. Each function turns
 * the Player into a dictionary with to_dict and picks fields from it by key, so the dictionary's
 * keys are also those of the packet. Nothing is kept between calls: whoever wants a difference
 * must hold on to the earlier Player himself.
 */
#include "net/packets/progress_report.h"

#include <initializer_list>

#include "characters/character_keys.h"
#include "characters/player_change.h"
#include "characters/snapshot.h"
#include "model/map_id.h"
#include "rules/status.h"

namespace qm {
namespace {

// A key that the snapshot lacks is left out rather than sent as null, and one that `data` has
// already is overwritten.
void copy(const json::object& snapshot, std::initializer_list<std::string_view> keys, json::object& data) {
    for (const std::string_view key : keys) {
        if (const json::value* value = snapshot.if_contains(key)) data[key] = *value;
    }
}

// What the server takes of this group.
void copy(const json::object& snapshot, KeyGroup group, json::object& data) {
    for (const CharacterKey& key : character_keys()) {
        if (key.group == group && key.reported) copy(snapshot, {key.name}, data);
    }
}

} // namespace

json::object progress_data(const Player& player, const ReportParts& parts, std::int64_t map_epoch) {
    const json::object snapshot = to_dict(player);
    json::object data{{"progress_only", true}};
    if (parts.stats) copy(snapshot, KeyGroup::growth, data), copy(snapshot, KeyGroup::vitals, data);
    if (parts.equipment) copy(snapshot, KeyGroup::gear, data);
    if (parts.inventory) copy(snapshot, KeyGroup::bag, data);
    if (parts.magic) copy(snapshot, KeyGroup::magic, data);
    if (parts.skills) copy(snapshot, KeyGroup::skills, data);
    if (parts.in_combat) data["in_combat"] = *parts.in_combat;
    if (parts.hair) {
        copy(snapshot, KeyGroup::hair, data);
        data["hair_explicit"] = true;
    }
    // Found by their prefix and not by a group, so they go out whichever parts were asked for.
    for (const auto& [key, value] : snapshot) {
        if (key.starts_with(STATUS_PREFIX)) data[key] = value;
    }
    if (map_epoch > 0) data["map_epoch"] = map_epoch;
    return data;
}

json::object changed_data(const Player& before, const Player& after, std::int64_t map_epoch) {
    const json::object old = to_dict(before), snapshot = to_dict(after);
    json::object data;
    for (const auto& [key, value] : snapshot) {
        const json::value* was = old.if_contains(key);
        if (!was || *was != value) data[key] = value;
    }
    for (const auto& [key, value] : old) {
        if (!snapshot.contains(key)) data[key] = 0; // a status that has ended
    }
    // This must come before the marks below are set: with "progress_only" in it, the data would
    // never be empty, and callers couldn't tell that nothing has changed.
    if (data.empty()) return data;

    // `bag` points into `data`, so the items have to be worked out before the erase. When
    // items_between gives null, the whole inventory stays in the report instead.
    if (const json::value* bag = data.if_contains("inventory")) {
        json::value items = items_between(old.at("inventory").as_array(), bag->as_array());
        if (!items.is_null()) data.erase("inventory"), data["items"] = std::move(items);
    }
    // Unless it is told that they are meant, the server takes neither plain hair nor fewer skills.
    if (data.contains("hair_style") || data.contains("hair_color")) {
        copy(snapshot, KeyGroup::hair, data);
        data["hair_explicit"] = true;
    }
    if (data.contains("skill_tree_ranks")) copy(snapshot, KeyGroup::skills, data);
    // The maxima in the server's record belong to the old level and class.
    if (data.contains("level") || data.contains("jobclass")) copy(snapshot, {"max_hp", "max_mp"}, data);
    // Only a loss counts: a node that goes from rank 3 to 2 sets the mark, one that goes from 2 to
    // 3 doesn't.
    for (const auto& [node, rank] : before.skill_tree_ranks) {
        if (after.skill_tree_ranks[node] < rank) data["skill_tree_respec"] = true;
    }
    data["progress_only"] = true;
    if (map_epoch > 0) data["map_epoch"] = map_epoch;
    return data;
}

json::object arrival_data(const Player& player, std::int64_t map_epoch) {
    const json::object snapshot = to_dict(player);
    json::object data{{"player_id", player.id}};
    copy(snapshot, {"x", "y", "direction", "hp", "mp", "in_combat", "hair_style", "hair_color"}, data);
    data["map"] = MapId(player.map).wire_path();
    data["allow_position_update"] = true;
    if (map_epoch > 0) data["map_epoch"] = map_epoch;
    return data;
}

} // namespace qm
