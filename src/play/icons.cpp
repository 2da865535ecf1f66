/*
 * Turns names of items, spells and classes into keys, and keys into pictures. The lookups go
 * through get_menu_icon, which loads a picture on first request and keeps the result under its
 * key, an empty one too, so a missing file isn't sought again. The references handed out point
 * into std::map entries that are never erased here, so they hold as long as the Icons object.
 */
#include "play/icons.h"

#include <algorithm>
#include <cctype>

#include "base/assets.h"
#include "base/log.h"
#include "base/text.h"
#include "base/words.h"
#include "engine/font.h"
#include "engine/image_edit.h"
#include "engine/load_image.h"
#include "model/item_kinds.h"

namespace qm {
namespace {

struct SpellIcon {
    std::string_view key;
    std::string_view files[3]; // of tiles/menu/spellicons; the first that is there counts
};
// clang-format off
constexpr SpellIcon SPELL_ICONS[] = {
    {"spell_heal",          {"heal"}},
    {"spell_greaterheal",   {"greaterheal", "greater_heal"}},
    {"spell_cleanse",       {"cleanse", "clense"}},
    {"spell_clense",        {"cleanse", "clense"}},
    {"spell_healinglight",  {"healinglight", "healing_light", "heal"}},
    {"spell_healing_light", {"healinglight", "healing_light", "heal"}},
    {"spell_purify",        {"purify", "cleanse", "clense"}},
};
// clang-format on
constexpr std::string_view ANY_SPELL = "staff";

// Slots and types that share a picture with another one.
constexpr std::pair<std::string_view, std::string_view> SHARED_ICONS[] = {
    {"armor", "chest"},          {"vanity_head", "helmet"},     {"vanity_body", "chest"}, {"vanity_legs", "legs"},
    {"vanity_weapon", "weapon"}, {"vanity_offhand", "offhand"}, {"material", "crafting"}, {"vanity_cape", "accessory1"},
};

} // namespace

// Gives "lmage" for "Mage" and "lplayer" for a class outside the four.
std::string class_icon_key(std::string_view jobclass) {
    const std::string name = lower(jobclass);
    return 'l' + (is_one_of(name, {"warrior", "mage", "cleric", "thief"}) ? name : "player");
}

std::string generic_icon_key(const Item& item) {
    const std::string name = lower(item.name);
    if (contains(name, "berry") || (item.slot.empty() && has_consumable_type(item))) return "potion";
    std::string key = item.slot.empty() ? lower(item.type) : item.slot;
    // No shared name stands in the left column, so the order of the pairs doesn't matter and a key
    // is replaced once at most.
    for (const auto& [kind, shared] : SHARED_ICONS) {
        if (key == kind) key = shared;
    }
    if (!key.starts_with("accessory")) return key;
    // The item's name picks the picture, and this test wins over the next: "Ring Charm" becomes
    // accessory2, though "charm" alone would give accessory1.
    if (contains_any(name, {"ring", "band"})) return "accessory2";
    return contains_any(name, {"amulet", "neck", "pendant", "charm"}) ? "accessory1" : key;
}

// Other players' items have a say in the name; `Assets` refuses what leads out of the data.
Image Icons::load(std::string_view name) const {
    const std::string path = fmt::format("tiles/menu/{}.png", name);
    Image icon;
    guarded("[ICON][WARN] " + path, [&] {
        if (assets_.exists(path)) icon = load_image(assets_, path);
    });
    return icon;
}

const Image& Icons::get_menu_icon(const std::string& key) {
    if (const auto known = icons_.find(key); known != icons_.end()) return known->second;
    Image icon;
    for (const SpellIcon& spell : SPELL_ICONS) {
        if (!equal_ignoring_case(spell.key, trim(key))) continue;
        for (const std::string_view file : spell.files) {
            // Rows with fewer than three files end in empty names, which must not be looked up.
            if (!icon && !file.empty()) icon = load(fmt::format("spellicons/{}", file));
        }
        if (!icon) icon = load(ANY_SPELL);
    }
    if (!icon && !key.empty()) icon = load(key);
    return icons_.emplace(key, std::move(icon)).first->second;
}

const Image& Icons::of_item(const Item& item) {
    if (is_equippable(item) || is_consumable_item(item) || is_crafting_material_item(item)) {
        if (const Image& own = get_menu_icon(item_name_icon_key(item.name))) return own;
    }
    return get_menu_icon(generic_icon_key(item));
}

const Image& Icons::of_spell(std::string_view name) {
    const Image& own = get_menu_icon("spell_" + normalize_name(name));
    // The second lookup may add to the map, which leaves own valid, as a std::map doesn't move its
    // entries.
    return own ? own : get_menu_icon(std::string(ANY_SPELL));
}

const Image& Icons::cursor(const Font& font) {
    const int height = font.line_step();
    // is_new is true once per height, so a hand that is missing then leaves an empty picture for
    // good. A hand of 32 by 16 and a line of 20 give 40 by 20.
    const auto [place, is_new] = cursors_.try_emplace(height);
    if (const Image& hand = get_menu_icon("selection"); is_new && hand) {
        const Size size{std::max(1, hand.width() * height / hand.height()), height};
        place->second = scaled(flipped(hand, true), size, Scaling::smooth);
    }
    return place->second;
}

} // namespace qm
