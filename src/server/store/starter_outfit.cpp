/*
 * Builds the two starting garments as JSON items from one table, and brings stored ones up to date
 * from the same rows. A stored garment is touched only when both its name and its sprite are known
 * as starter ones, so other clothes in these slots stay as they are.
 */
#include "server/store/starter_outfit.h"

#include <algorithm>
#include <array>

#include "base/text.h"

namespace qm {
namespace {

struct StarterItem {
    std::string_view slot, name, sprite;
    std::array<std::string_view, 2> accepted;
};
// The functions below take these rows by position, so their order counts. Accepted names must be
// in lower case, as plain_text trims and lowers what it compares: " Grey Shirt" is found as "grey
// shirt".
constexpr std::array<StarterItem, 2> STARTER_OUTFIT{{
    {"vanity_body", "Grey Shirt", "torso_gray_shirt", {"gray shirt", "grey shirt"}},
    {"vanity_legs", "Gray Pants", "legs_gray_pants", {"gray pants", "grey pants"}},
}};
constexpr auto STARTER_SPRITES = std::to_array<std::string_view>(
    {"", "gray_pants", "gray_shirt", "grey_pants", "grey_shirt", "legs_gray_pants", "torso_gray_shirt"});

json::object starter_item(const StarterItem& item) {
    return {{"name", item.name},
            {"type", "equipment"},
            {"effect", 0},
            {"slot", item.slot},
            {"bonus", {{"sprite", item.sprite}}},
            {"price", 0},
            {"rarity", "common"},
            {"tags", {"vanity", "starter", "cosmetic"}}};
}

template <std::size_t N>
bool among(const std::array<std::string_view, N>& words, std::string_view word) {
    return std::find(words.begin(), words.end(), word) != words.end();
}

std::string plain_text(const json::object& object, std::string_view key) {
    return lower(trim(text_or(object, key, "")));
}

} // namespace

json::object starter_shirt() { return starter_item(STARTER_OUTFIT[0]); }
json::object starter_trousers() { return starter_item(STARTER_OUTFIT[1]); }

void repair_starter_outfit(json::object& record) {
    for (const StarterItem& row : STARTER_OUTFIT) {
        json::value* worn = record.if_contains(row.slot);
        if (!worn || !worn->is_object()) continue;
        json::object& item = worn->get_object();
        if (!among(row.accepted, plain_text(item, "name"))) continue;
        const json::object* old_bonus = find_object(item, "bonus");
        // Copied whole, so that whatever else the bonus holds survives the new sprite.
        json::object bonus = old_bonus ? *old_bonus : json::object();
        // Nothing has been written yet, so a garment with a foreign sprite is left exactly as it
        // was.
        if (!among(STARTER_SPRITES, plain_text(bonus, "sprite"))) continue;

        // "Gray Shirt" with the sprite "gray_shirt" gets "torso_gray_shirt" but keeps its
        // spelling; price, effect and rarity stay too.
        bonus["sprite"] = row.sprite;
        item["bonus"] = std::move(bonus);
        item["slot"] = row.slot;
        item["type"] = "equipment";
        item["tags"] = starter_item(row)["tags"];
    }
}

} // namespace qm
