#include "characters/player_change.h"

#include <algorithm>

#include "base/numbers.h"
#include "characters/stored_bag.h"

namespace qm {
namespace {

constexpr std::int64_t LARGEST = std::int64_t{1} << 53;

// What was below 0 before, as a stat under a cursed ring, only sinks no further.
std::int64_t shifted(std::int64_t value, std::int64_t difference) {
    return bound(value + bound(difference, -LARGEST, LARGEST), std::min<std::int64_t>(value, 0), LARGEST);
}

json::object stats_after(const PlayerChange& change, json::object stats) {
    for (const auto& [stat, difference] : change.stats) {
        const std::int64_t value = shifted(int_or(stats, stat, 0), difference);
        stats[stat] = value;
    }
    return stats;
}

json::array bag_after(const PlayerChange& change, json::array bag) {
    for (const auto& [item, quantity] : change.items) {
        if (quantity > 0) put_into_bag(bag, item, quantity);
        if (quantity < 0) take_from_bag(bag, id_of_item(item), -quantity);
    }
    return bag;
}

} // namespace

json::object to_packet(const PlayerChange& change) {
    json::object packet{{"type", "player_change"}, {"n", change.n}};
    if (change.gold != 0) packet["gold"] = change.gold;
    if (!change.stats.empty()) packet["stats"] = to_json(change.stats);
    if (!change.items.empty()) {
        json::array& items = packet["items"].emplace_array();
        for (const auto& [item, quantity] : change.items) {
            items.push_back(json::object{{"item", item}, {"quantity", quantity}});
        }
    }
    if (!change.set.empty()) packet["set"] = change.set;
    return packet;
}

PlayerChange read_player_change(const json::object& packet) {
    PlayerChange change{.gold = int_or(packet, "gold", 0), .n = int_or(packet, "n", 0)};
    if (const json::object* stats = find_object(packet, "stats")) change.stats = numbers_of(*stats);
    if (const json::object* set = find_object(packet, "set")) change.set = *set;
    if (const json::array* items = find_array(packet, "items")) {
        for (const json::value& entry : *items) {
            const json::object* item = entry.is_object() ? find_object(entry.get_object(), "item") : nullptr;
            if (item) change.items.push_back({*item, int_or(entry.get_object(), "quantity", 0)});
        }
    }
    return change;
}

json::object fields_after(const PlayerChange& change, const json::object& snapshot) {
    json::object fields;
    if (const json::value* gold = find(snapshot, "gold"); gold && change.gold != 0) {
        if (const auto coins = as_int(*gold)) fields["gold"] = shifted(*coins, change.gold);
    }
    if (const json::object* stats = find_object(snapshot, "stats"); stats && !change.stats.empty()) {
        fields["stats"] = stats_after(change, *stats);
    }
    if (const json::array* bag = find_array(snapshot, "inventory"); bag && !change.items.empty()) {
        fields["inventory"] = bag_after(change, *bag);
    }
    for (const auto& [key, value] : change.set) fields[key] = value;
    return fields;
}

} // namespace qm
