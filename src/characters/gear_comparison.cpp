/*
 * Works out what wearing an item would change and leaves the player as he is, since the trial
 * happens on a copy of his gear. `compare_gear` finds the slot, counts the pieces of the item's
 * set, and then, for a slot that counts towards the stats, has `rows_of` list the stats and
 * compares the complete sets before and after.
 */
#include "characters/gear_comparison.h"

#include "characters/equipment.h"
#include "model/item_kinds.h"

namespace qm {
namespace {

constexpr std::string_view USUAL_STATS[] = {"STR", "INT", "SPD", "LCK", "DEF", "MDEF", "HP", "MP"};

std::vector<GearComparison::Row> rows_of(const Tally& offered, const Tally& current) {
    std::vector<GearComparison::Row> rows;
    // Only the names in this sum matter; the rows take their values from the two tallies
    // themselves.
    Tally others = offered;
    others.add_all(current);
    const auto list = [&](std::string_view stat) {
        if (offered[stat] != 0 || current[stat] != 0) rows.push_back({std::string(stat), offered[stat], current[stat]});
    };
    for (const std::string_view stat : USUAL_STATS) {
        list(stat);
        others.erase(stat);
    }
    // The usual stats have been erased by now, so none is listed twice.
    for (const auto& [stat, sum] : others) list(stat);
    return rows;
}

} // namespace

std::optional<GearComparison> compare_gear(const Player& player, const Item& item, const PaperDoll* paper_doll) {
    const std::optional<GearSlot> slot = is_equippable(item) ? target_slot(player, item, paper_doll) : std::nullopt;
    if (!slot) return std::nullopt;
    // A weapon that shows is also the one in the hand.
    const GearSlot place = *slot == GearSlot::vanity_weapon ? GearSlot::weapon : *slot;
    const std::optional<Item>& worn = player.gear[place];

    GearComparison comparison{.slot = *slot, .displaced = worn ? worn->name : "", .broken_sets = {}, .rows = {}};
    for (std::size_t i = 0; i < GAMEPLAY_SLOT_COUNT; ++i) {
        const std::optional<Item>& piece = player.gear[static_cast<GearSlot>(i)];
        // The item's own place counts whatever it holds now: with two matching pieces in other
        // slots the count is 3.
        if (static_cast<GearSlot>(i) == place || (piece && piece->set_id == item.set_id)) ++comparison.set_pieces;
    }
    // A vanity weapon gets past this line, because its place has become the hand.
    if (is_vanity(place)) return comparison;
    comparison.rows = rows_of(item.stat_bonus(), worn ? worn->stat_bonus() : Tally());
    Gear then = player.gear;
    then[place] = item;
    const auto sets_then = complete_set_bonuses(then);
    for (const auto& [set, bonus] : complete_set_bonuses(player.gear)) {
        if (!sets_then.contains(set)) comparison.broken_sets.push_back(set);
    }
    return comparison;
}

} // namespace qm
