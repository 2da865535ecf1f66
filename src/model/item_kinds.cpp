/*
 * Judges an item from its type, slot and name alone and keeps no state. The consumable and
 * material tests can both hold for one item; inv_category turns such overlaps into a single tab by
 * asking in a fixed order. item_name_icon_key works apart from them, byte by byte on the name.
 */
#include "model/item_kinds.h"

#include <cctype>

#include "base/text.h"
#include "base/words.h"

namespace qm {
namespace {

bool is_named_like_material(const Item& item) {
    return contains_any(lower(item.name), {"ore", "bar", "ingot", "log", "plank", "wood"});
}

} // namespace

std::string item_name_icon_key(std::string_view name) {
    std::string key;
    for (const char letter : lower(name)) {
        const auto byte = static_cast<unsigned char>(letter);
        // Bytes from 0x80 on are parts of non-ASCII letters in UTF-8 and stay as they are. The
        // unsigned value matters, since std::isalnum must not be given a negative one.
        if (byte >= 0x80 || std::isalnum(byte)) {
            key += letter;
        } else if (!key.empty() && key.back() != '_') {
            // A run of other characters gives one underscore, a leading run none.
            key += '_';
        }
    }
    if (key.empty()) return key;
    // "Ring!" has become "ring_" by now and gives "ring_icon", not "ring__icon".
    return key + (key.back() == '_' ? "icon" : "_icon");
}

bool has_consumable_type(const Item& item) {
    return is_one_of(lower(item.type), {"healing", "mana", "revive", "consumable", "status_cure", "skill_respec"});
}

bool is_equippable(const Item& item) {
    return item.type == "equipment" ||
           is_one_of(item.slot, {"body",          "cape",          "head",           "legs",          "armor",
                                 "boots",         "chest",         "gloves",         "helmet",        "weapon",
                                 "lantern",       "offhand",       "accessory",      "accessory1",    "accessory2",
                                 "vanity_body",   "vanity_cape",   "vanity_head",    "vanity_legs",   "shield_vanity",
                                 "vanity_weapon", "weapon_vanity", "offhand_vanity", "vanity_offhand"});
}

bool is_consumable_item(const Item& item) {
    return has_consumable_type(item) ||
           contains_any(lower(item.name), {"potion", "elixir", "phoenix down", "berry", "berries", "lime"});
}

bool is_crafting_material_item(const Item& item) {
    return is_one_of(lower(item.type), {"material", "crafting"}) || is_named_like_material(item);
}

ItemCategory inv_category(const Item& item) {
    const std::string type = lower(item.type);
    if (type == "equipment" || is_one_of(lower(item.slot), {"weapon", "armor", "accessory"})) {
        return ItemCategory::equipment;
    }
    // Asked before the materials, so a "Lime Plank" of type "material" lands among the
    // consumables.
    if (is_consumable_item(item)) return ItemCategory::consumables;
    return type == "material" || is_named_like_material(item) ? ItemCategory::crafting : ItemCategory::all;
}

} // namespace qm
