/*
 * Moves items between the inventory and the gear slots and keeps the stats in step. A change reads
 * the maxima without gear first, then empties and fills slots through `take_off` and `fill_slot`,
 * which book the bonuses of single pieces. `after_gear_change` follows once all slots are settled:
 * it renews the set bonuses and sets the maxima. Vanity slots add nothing to the stats; a vanity
 * weapon counts because it is in the weapon slot as well. Where an item goes is decided by
 * `target_slot`, from its slot name, its name, what is worn, and the art that the paper doll has
 * for it.
 */
#include "characters/equipment.h"

#include <fmt/format.h>

#include <algorithm>
#include <vector>

#include "base/text.h"
#include "characters/levelling.h"

namespace qm {
namespace {

// Shared by `accessory_slot` and `vanity_slot_with_art`, so that both take the same names for a
// cape.
const std::initializer_list<std::string_view> CAPE_WORDS{"cape", "cloak", "mantle", "back", "quiver", "wings"};

// The only place where the bonus of an item enters or leaves the stats.
void fill_slot(Player& player, GearSlot slot, std::optional<Item> item) {
    std::optional<Item>& worn = player.gear[slot];
    // The old piece must be subtracted before it is overwritten, as its bonus is read from the
    // slot itself. Set bonuses are not touched here; they wait for `recompute_set_bonuses`.
    if (worn && !is_vanity(slot)) player.stats.add_all(worn->stat_bonus(), -1);
    worn = std::move(item);
    if (worn && !is_vanity(slot)) player.stats.add_all(worn->stat_bonus());
}

// The vanity weapon leaves the hand together with its slot, and the other way round: it is one item.
std::optional<Item> take_off(Player& player, GearSlot slot) {
    // A copy, since the slot is emptied below. One item comes back even when two slots are
    // cleared, so the caller returns it to the inventory once. For an empty slot there is none.
    std::optional<Item> item = player.gear[slot];
    if ((slot == GearSlot::weapon || slot == GearSlot::vanity_weapon) && player.gear.weapon_is_vanity_weapon()) {
        fill_slot(player, GearSlot::weapon, std::nullopt);
        fill_slot(player, GearSlot::vanity_weapon, std::nullopt);
    } else {
        fill_slot(player, slot, std::nullopt);
    }
    return item;
}

// `own` are his maxima without gear, as they were before the change.
void after_gear_change(Player& player, Maxima own) {
    // The set bonuses go first: taking one away can leave a stat at 0, which the next line then
    // drops. The maxima come last, when the stats are final.
    recompute_set_bonuses(player);
    drop_ended_bonuses(player.stats);
    set_own_maxima(player, own);
}

// Of the two, a ring prefers the second place and a necklace the first; a third one replaces its like.
GearSlot accessory_slot(const Gear& gear, const Item& item) {
    const std::string name = lower(item.name);
    const bool first_free = !gear[GearSlot::accessory1];
    const bool second_free = !gear[GearSlot::accessory2];
    // A cape with stats or of a set goes on to the rules below and is worn as an accessory.
    if (contains_any(name, CAPE_WORDS) && !counts_when_worn(item)) return GearSlot::vanity_cape;
    if (contains_any(name, {"ring", "band"})) {
        // With both places free or both taken a ring goes to the second; it takes the first only
        // when that alone is free.
        return first_free && !second_free ? GearSlot::accessory1 : GearSlot::accessory2;
    }
    if (contains_any(name, {"amulet", "neck", "pendant", "charm"})) {
        // The mirror image of the rings: the first place, unless only the second is free.
        return second_free && !first_free ? GearSlot::accessory2 : GearSlot::accessory1;
    }
    // Anything else fills the first free place, and with both taken it replaces the second.
    return first_free ? GearSlot::accessory1 : GearSlot::accessory2;
}

} // namespace

bool counts_when_worn(const Item& item) {
    // A stat that is listed with 0 does not count, but a piece of a set counts even without stats
    // of its own.
    const Tally bonus = item.stat_bonus();
    return !item.set_id.empty() || std::any_of(bonus.begin(), bonus.end(), [](const auto& b) { return b.second != 0; });
}

std::optional<GearSlot> target_slot(const Player& player, const Item& item, const PaperDoll* paper_doll) {
    const std::string wanted = lower(trim(item.slot));
    // The bare "accessory" is settled by what is worn now, before `worn_slot_named` would make it
    // the first place.
    const std::optional<GearSlot> slot =
        wanted == "accessory" ? accessory_slot(player.gear, item) : worn_slot_named(wanted);
    // Gear that counts never moves on to a vanity slot from here, for there its bonus would be
    // lost.
    if (!paper_doll || (slot && is_vanity(*slot)) || counts_when_worn(item)) return slot;
    // An unknown slot name is passed on as it is, so an item for show can still find a place by
    // its name. Without art for it the ordinary slot remains, or nothing.
    const auto shown = vanity_slot_with_art(player, item, slot ? gear_slot_name(*slot) : wanted, *paper_doll);
    return shown ? shown : slot;
}

GearChange equip_item(Player& player, std::size_t index, const PaperDoll* paper_doll) {
    // All refusals come before the first change, so a failed attempt leaves the player as he was.
    if (index >= player.inventory.stacks.size()) return {false, "There is no such item."};
    // A copy, because the stack may be gone after `take_one`.
    const Item item = player.inventory.stacks[index].item;
    if (item.type != "equipment" || item.slot.empty()) return {false, item.name + " can't be equipped."};
    if (player.level < item.level_req) {
        return {false, fmt::format("{} requires level {}.", item.name, item.level_req)};
    }
    const std::optional<GearSlot> slot = target_slot(player, item, paper_doll);
    if (!slot) return {false, fmt::format("{} can't be equipped to {}.", item.name, lower(trim(item.slot)))};

    // Must be read while the old gear is still on and the stats match it.
    const Maxima own = own_maxima(player);
    std::vector<std::optional<Item>> displaced{take_off(player, *slot)};
    if (*slot == GearSlot::vanity_weapon) {
        // If hand and vanity slot shared one weapon, the first `take_off` has emptied both and
        // this one finds nothing, so the old weapon returns once. If they held two different ones,
        // both return.
        displaced.push_back(take_off(player, GearSlot::weapon));
        fill_slot(player, GearSlot::weapon, item);
    } else if (const auto& shown = player.gear[GearSlot::vanity_weapon];
               *slot == GearSlot::weapon && shown && items_equivalent(*shown, item)) {
        // Two of a kind in both places could not be told from one that is in both.
        displaced.push_back(take_off(player, GearSlot::vanity_weapon));
    }
    fill_slot(player, *slot, item);

    // The index is used before anything is put back, while it still means the same stack.
    player.inventory.take_one(index);
    for (const auto& back : displaced) {
        if (back) player.inventory.add(*back);
    }
    // Other vanity slots have changed no stats, so sets and maxima stay as they are.
    if (!is_vanity(*slot) || *slot == GearSlot::vanity_weapon) after_gear_change(player, own);
    return {true, fmt::format("Equipped {}{}.", is_vanity(*slot) ? "vanity " : "", item.name)};
}

GearChange unequip_slot(Player& player, GearSlot slot) {
    // Read before `take_off`, which already changes the stats.
    const Maxima own = own_maxima(player);
    const std::optional<Item> item = take_off(player, slot);
    if (!item) return {false, fmt::format("No item equipped in {}.", gear_slot_name(slot))};
    player.inventory.add(*item);
    // An empty hand takes the weapon that was only for show.
    if (slot == GearSlot::weapon && player.gear[GearSlot::vanity_weapon]) {
        // `take_off` clears both places when they share a weapon, so one that is still shown here
        // was a separate item. From now on it is in both, and its bonus counts.
        fill_slot(player, slot, player.gear[GearSlot::vanity_weapon]);
    }
    // The vanity weapon is included because taking it off can empty the hand, too.
    if (!is_vanity(slot) || slot == GearSlot::vanity_weapon) after_gear_change(player, own);
    return {true, "Unequipped " + item->name + "."};
}

bool put_shown_gear_to_use(Player& player) {
    const Maxima own = own_maxima(player);
    bool any = false;
    // The vanity slots follow those that count, so `GAMEPLAY_SLOT_COUNT` is the first of them.
    for (std::size_t i = GAMEPLAY_SLOT_COUNT; i < GEAR_SLOT_COUNT; ++i) {
        const auto shown = static_cast<GearSlot>(i);
        // A copy again: the slot is emptied before the item is put into its new place.
        const std::optional<Item> item = player.gear[shown];
        // A vanity weapon is in the hand, too, and counts there.
        if (!item || shown == GearSlot::vanity_weapon || !counts_when_worn(*item)) continue;
        const std::optional<GearSlot> slot = target_slot(player, *item, nullptr);
        // A taken place is left alone, so nothing is displaced and the inventory is not needed.
        // The item then stays in its vanity slot.
        if (!slot || is_vanity(*slot) || player.gear[*slot]) continue;
        fill_slot(player, shown, std::nullopt);
        fill_slot(player, *slot, item);
        any = true;
    }
    if (any) after_gear_change(player, own);
    return any;
}

std::optional<GearSlot> worn_slot_named(std::string_view name) {
    const std::string key = lower(trim(name));
    // These two words are settled before the lookups. After them the names of the gear slots go
    // before the other names for vanity slots.
    if (key == "armor") return GearSlot::chest;
    if (key == "accessory") return GearSlot::accessory1;
    const auto slot = gear_slot_named(key);
    return slot ? slot : canonical_vanity_slot(key);
}

std::optional<GearSlot> vanity_slot_with_art(const Player& wearer, const Item& item, std::string_view slot_hint,
                                             const PaperDoll& paper_doll) {
    struct Row {
        GearSlot slot;
        std::initializer_list<std::string_view> words; // anywhere in the item's name
        // Compared as a whole with the slot hint, unlike the words above.
        std::initializer_list<std::string_view> hints;
    };
    // The order of the rows is the order of preference when several fit.
    static const Row ROWS[] = {
        {GearSlot::vanity_cape, CAPE_WORDS, {"accessory", "accessory1", "accessory2", "cape", "cloak", "back"}},
        {GearSlot::vanity_legs,
         {"legs", "legging", "pants", "trousers", "greaves", "skirt", "tights"},
         {"legs", "pants", "leggings", "greaves"}},
        {GearSlot::vanity_head, {"hat", "hood", "helm", "crown", "mask", "head"}, {"head", "helmet"}},
        {GearSlot::vanity_offhand, {"offhand", "shield", "buckler", "parma"}, {"offhand", "shield"}},
        {GearSlot::vanity_weapon, {"weapon", "sword", "staff", "dagger", "bow"}, {"weapon"}},
        {GearSlot::vanity_body,
         {"robe", "coat", "jacket", "shirt", "body", "outfit"},
         {"body", "torso", "chest", "gloves", "boots", "armor"}},
    };
    const std::string name = lower(item.name);
    const std::string hint = lower(trim(slot_hint.empty() ? std::string_view(item.slot) : slot_hint));
    std::vector<GearSlot> candidates;
    const auto consider = [&candidates](GearSlot slot) {
        if (std::find(candidates.begin(), candidates.end(), slot) == candidates.end()) candidates.push_back(slot);
    };
    // All matches by name come before those by hint. A "Hooded Cloak" for the head fits the rows
    // of cape and head by its words, so the cape is tried first, and the head only if there is no
    // art for a cape.
    for (const Row& row : ROWS) {
        if (contains_any(name, row.words)) consider(row.slot);
    }
    for (const Row& row : ROWS) {
        if (std::find(row.hints.begin(), row.hints.end(), hint) != row.hints.end()) consider(row.slot);
    }
    // Only when neither name nor hint says anything is the body tried.
    if (candidates.empty()) consider(GearSlot::vanity_body);
    // The candidates are mere guesses from words; the first that can be drawn wins.
    for (const GearSlot slot : candidates) {
        if (paper_doll.has_art(wearer, item, slot)) return slot;
    }
    return std::nullopt;
}

std::map<std::string, Tally> complete_set_bonuses(const Gear& gear) {
    struct Set {
        std::int64_t worn = 0, size = 0;
        // Points into the worn item; the bonus is copied into the result before the function ends.
        const Tally* bonus = nullptr;
    };
    std::map<std::string, Set> sets;
    for (std::size_t i = 0; i < GAMEPLAY_SLOT_COUNT; ++i) {
        const std::optional<Item>& item = gear[static_cast<GearSlot>(i)];
        if (!item || item->set_id.empty()) continue;
        Set& set = sets[item->set_id];
        ++set.worn;
        // If the pieces disagree about the size, the largest counts, and the bonus is that of the
        // last worn piece that has one.
        set.size = std::max(set.size, item->set_size);
        if (!item->set_bonus.empty()) set.bonus = &item->set_bonus;
    }
    std::map<std::string, Tally> bonuses;
    for (const auto& [id, set] : sets) {
        // Without the test for a size above 0, a set that states none would be complete with its
        // first piece. With a size of 3, two worn pieces give nothing.
        if (set.bonus && set.size > 0 && set.worn >= set.size) bonuses.emplace(id, *set.bonus);
    }
    return bonuses;
}

// Summed afresh from the gear alone; neither the stats of a player nor his `active_set_bonuses`
// are read.
Tally gear_bonus(const Gear& gear) {
    Tally sum;
    for (std::size_t i = 0; i < GAMEPLAY_SLOT_COUNT; ++i) {
        if (const std::optional<Item>& item = gear[static_cast<GearSlot>(i)]) sum.add_all(item->stat_bonus());
    }
    for (const auto& [id, bonus] : complete_set_bonuses(gear)) sum.add_all(bonus);
    return sum;
}

void drop_ended_bonuses(Tally& stats) {
    // Walks over a copy, since erasing from the tally that is being walked would break the loop.
    // Stats of `BASE_STATS` stay even at 0.
    for (const auto& [stat, value] : Tally(stats)) {
        if (value == 0 && !BASE_STATS.has(stat)) stats.erase(stat);
    }
}

void recompute_set_bonuses(Player& player) {
    // Takes off what was noted when it was added, not what the gear gives now, for the gear has
    // already changed. As the note is renewed with each call, a second call with the same gear
    // changes nothing.
    for (const auto& [id, bonus] : player.active_set_bonuses) player.stats.add_all(bonus, -1);
    player.active_set_bonuses = complete_set_bonuses(player.gear);
    for (const auto& [id, bonus] : player.active_set_bonuses) player.stats.add_all(bonus);
}

} // namespace qm
