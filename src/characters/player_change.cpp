/*
 * Applies the server's changes to a snapshot of a character, and turns them into packets and back.
 * Fields are worked out from the snapshot as it stands: differences are added, then `set`
 * overwrites, then the maxima in it get what the stats add. Item differences go another way: they
 * are gathered in `BagChanges` and applied to the bag last, and a change that brings a whole
 * inventory discards those gathered before it. Changes must come oldest first, since each builds
 * on the result of the one before.
 */
#include "characters/player_change.h"

#include <algorithm>

#include "base/numbers.h"
#include "characters/equipment.h"
#include "characters/snapshot.h"
#include "characters/stored_bag.h"

namespace qm {
namespace {

// Up to here a double holds every whole number exactly.
constexpr std::int64_t LARGEST = std::int64_t{1} << 53;

// What was below 0 before, as a stat under a cursed ring, only sinks no further.
std::int64_t shifted(std::int64_t value, std::int64_t difference) {
    // 5 with -8 ends at 0, -2 with -3 stays at -2, and -2 with 3 becomes 1.
    return bound(value + bound(difference, -LARGEST, LARGEST), std::min<std::int64_t>(value, 0), LARGEST);
}

// Old records and readers know two slots by another name.
bool is_gear(std::string_view key) { return gear_slot_named(key) || key == "armor" || key == "accessory"; }

// What the gear in `set` gives, less what he wears by the snapshot. A slot that it doesn't name is as it will be.
Tally bonus_of_new_gear(const json::object& set, const json::object& snapshot) {
    json::object worn, taken_off;
    for (const auto& [key, item] : set) {
        if (!is_gear(key)) continue;
        const json::value* before = snapshot.if_contains(key);
        worn[key] = item;
        // A slot unknown to the snapshot stands on both sides with the same item, so it makes no
        // difference by itself.
        taken_off[key] = before ? *before : item;
    }
    if (worn == taken_off) return {};
    Tally difference = gear_bonus(player_from_dict(worn).gear);
    difference.add_all(gear_bonus(player_from_dict(taken_off).gear), -1);
    return difference;
}

json::object stats_after(const PlayerChange& change, const json::object& snapshot, json::object stats) {
    for (const auto& [stat, difference] : change.stats) {
        const std::int64_t value = shifted(int_or(stats, stat, 0), difference);
        stats[stat] = value;
    }
    for (const auto& [stat, difference] : bonus_of_new_gear(change.set, snapshot)) {
        // No floor here, or taking gear off would not undo putting it on: 2 with a ring of -5 is
        // -3, and 2 again without it. Stopped at 0, it would come back as 5.
        const std::int64_t value = int_or(stats, stat, 0) + difference;
        if (difference != 0) stats[stat] = value;
        // A stat outside the base ones leaves the table at 0, as when the only gear that gave it
        // is gone.
        if (value == 0 && !BASE_STATS.has(stat)) stats.erase(stat);
    }
    return stats;
}

// A change of gear changes the maxima by what the gear gives, and nothing else.
void shift_maxima(const json::object& snapshot, const json::object& stats, json::object& fields) {
    const json::object& before = snapshot.at("stats").get_object();
    for (const auto& [stat, maximum] : MAXIMA_BY_STAT) {
        const std::int64_t difference = int_or(stats, stat, 0) - int_or(before, stat, 0);
        // A stat that goes from 10 to 25 lifts a maximum of 100 to 115.
        if (difference != 0 && find(snapshot, maximum)) fields[maximum] = int_or(snapshot, maximum, 0) + difference;
    }
}

void add_items(BagChanges& bag, const PlayerChange& change) {
    if (replaces_belongings(change)) bag = {}; // nothing is left of what was before
    for (const auto& [item, quantity] : change.items) bag.add(item, quantity);
}

json::object fields_but_bag_after(const PlayerChange& change, const json::object& snapshot) {
    json::object fields;
    // Gold that is absent or unreadable is not taken for 0: the difference is left out.
    if (const json::value* gold = find(snapshot, "gold"); gold && change.gold != 0) {
        if (const auto coins = as_int(*gold)) fields["gold"] = shifted(*coins, change.gold);
    }
    const json::object* stats = find_object(snapshot, "stats");
    if (stats && (!change.stats.empty() || replaces_belongings(change))) {
        json::object after = stats_after(change, snapshot, *stats);
        shift_maxima(snapshot, after, fields);
        fields["stats"] = std::move(after);
    }
    // Written after the differences, so a value given outright wins over one worked out above.
    for (const auto& [key, value] : change.set) fields[key] = value;
    // What his gear gives is for each copy of him to add: it may have changed on the way.
    if (const json::object* after = find_object(fields, "stats")) stats = after;
    // A maximum of 120 in `set` becomes 135 where the stat is 15, and 125 for a copy whose stat is
    // 5.
    for (const auto& [stat, maximum] : MAXIMA_BY_STAT) {
        if (stats && change.set.contains(maximum)) // so it is there, and `stats` stays where it is
            fields.at(maximum) = int_or(change.set, maximum, 0) + int_or(*stats, stat, 0);
    }
    return fields;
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
    PlayerChange change = told_items(packet);
    change.gold = int_or(packet, "gold", 0);
    change.n = int_or(packet, "n", 0);
    if (const json::object* stats = find_object(packet, "stats")) change.stats = numbers_of(*stats);
    if (const json::object* set = find_object(packet, "set")) change.set = *set;
    return change;
}

json::value items_between(const json::array& before, const json::array& after) {
    Tally difference;
    std::vector<const json::object*> items;
    const auto count = [&](const json::array& bag, std::int64_t sign) {
        for (const json::value& stack : bag) {
            const json::object* item = stack.is_object() ? find_object(stack.get_object(), "item") : nullptr;
            if (!item) continue;
            difference.add(id_of_item(*item), sign * int_or(stack.get_object(), "quantity", 1));
            items.push_back(item);
        }
    };
    // The new bag goes first, so an item in both is told in its newer form. 3 pieces before and 5
    // after leave 2; 3 before and none after leave -3.
    count(after, 1), count(before, -1);

    PlayerChange change;
    for (const json::object* item : items) {
        const std::string id = id_of_item(*item);
        if (const std::int64_t quantity = difference[id]; quantity != 0) change.items.push_back({*item, quantity});
        // Further stacks of the same id then find 0, so the id is told once with its whole
        // difference.
        difference.erase(id);
    }
    BagChanges changes;
    add_items(changes, change);
    // The difference is tried on a copy of the old bag. Only if that gives the new one exactly,
    // order and all, can a reader rebuild it from the items alone.
    json::array bag = before;
    changes.apply(bag);
    return bag == after ? to_packet(change).at("items") : json::value();
}

PlayerChange told_items(const json::object& report) {
    PlayerChange change;
    if (const json::array* items = find_array(report, "items")) {
        for (const json::value& entry : *items) {
            const json::object* item = entry.is_object() ? find_object(entry.get_object(), "item") : nullptr;
            if (item) change.items.push_back({*item, int_or(entry.get_object(), "quantity", 0)});
        }
    }
    return change;
}

json::object fields_after(const PlayerChange& change, const json::object& snapshot) {
    json::object fields = fields_but_bag_after(change, snapshot);
    const json::array* bag = find_array(snapshot, "inventory");
    if (bag && !change.items.empty()) {
        // `emplace` leaves an inventory from `set` in place and copies the old bag only where
        // there is none.
        BagChanges items;
        add_items(items, change);
        // The change may bring a new one, or what is none.
        if (json::array* after = fields.emplace("inventory", *bag).first->value().if_array()) items.apply(*after);
    }
    return fields;
}

void change_snapshot(json::object& snapshot, const std::deque<PlayerChange>& changes) {
    BagChanges items;
    for (const PlayerChange& change : changes) {
        // The fields are complete before the first is written, so none is worked out from a
        // half-changed snapshot.
        for (auto& field : fields_but_bag_after(change, snapshot)) {
            if (json::value* value = snapshot.if_contains(field.key())) *value = std::move(field.value());
        }
        add_items(items, change);
    }
    // Waiting until here gives the same as going one by one: if 2 pieces are added, then the bag
    // is replaced, then 1 is added, only the 1 goes into the new bag.
    json::value* bag = snapshot.if_contains("inventory");
    if (bag && bag->is_array()) items.apply(bag->get_array());
}

PlayerChange all_belongings_of(const json::object& record) {
    PlayerChange change;
    // They go into `set`, so they replace what a copy holds instead of adding to it.
    for (const auto& [key, value] : record) {
        if (key == "gold" || key == "inventory" || is_gear(key)) change.set[key] = value;
    }
    return change;
}

bool replaces_belongings(const PlayerChange& change) { return change.set.contains("inventory"); }

bool has_what_they_take(const json::object& snapshot, const std::deque<PlayerChange>& changes) {
    const json::value* gold = find(snapshot, "gold");
    std::int64_t coins = gold ? as_int(*gold).value_or(0) : 0;
    BagChanges items;
    for (const PlayerChange& change : changes) {
        // Checked at each step, for `shifted` would stop at 0 and hide the lack. From 10 coins, 5
        // and then -12 pass, but -12 first fails, though both orders sum to 3.
        if (gold && change.gold < 0 && coins + change.gold < 0) return false;
        coins = shifted(coins, change.gold);
        add_items(items, change);
    }
    const json::array* bag = find_array(snapshot, "inventory");
    if (bag) return items.fit(*bag);
    // What somebody puts on has come out of his bag. Who tells only of the one may have taken what is no longer there.
    const bool hides_bag = !snapshot.contains("items") &&
                           std::ranges::any_of(snapshot, [](const auto& field) { return is_gear(field.key()); });
    // An untold bag is taken for an empty one only if the snapshot tells of gear but not of
    // "items"; otherwise the answer is yes.
    return !hides_bag || items.fit({});
}

} // namespace qm
