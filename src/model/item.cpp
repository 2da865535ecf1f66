/*
 * Carries out the use of an item and converts items and stacks to and from JSON. Item::use chooses
 * the effect by type, changes the target and reports the outcome as an ActionResult, where healing
 * is negative damage. It leaves the item itself as it was, so taking a used one out of a stack is
 * up to the caller. Reading is strict about a few fields, whose absence throws
 * std::invalid_argument, and falls back to defaults for others.
 */
#include "model/item.h"

#include <algorithm>
#include <stdexcept>

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "base/text_or_null.h"
#include "model/actor.h"
#include "model/job_class.h"

namespace qm {
namespace {

// What a value may be raised to. A stored maximum below the current value is stale; then the level's own one counts.
// So a cap never takes hit points away.
std::int64_t effective_cap(std::int64_t current, std::int64_t stored_maximum, std::int64_t formula_maximum) {
    // With a current value of 120 and a stored maximum of 100, a formula maximum of 150 gives 150,
    // and one of 110 gives 120.
    return stored_maximum >= current ? stored_maximum : std::max(current, formula_maximum);
}

// Raises a value by an amount, as far as its cap lets it; returns by how much.
std::int64_t refill(std::int64_t& value, std::int64_t amount, std::int64_t cap) {
    // The cap must not be below the value; effective_cap sees to that. At 90 of 100, an amount of
    // 30 restores 10, and a negative amount restores nothing.
    const std::int64_t restored = bound<std::int64_t>(amount, 0, cap - value);
    value += restored;
    return restored;
}

ActionResult revive(Actor& target, std::int64_t cap) {
    if (target.hp > 0) return ActionResult(fmt::format("{} is not KO'd.", target.name));
    // Whole-number division rounds down, so adding 19 first rounds up: a cap of 101 gives 322 / 20
    // = 16. A cap below 1 counts as 1 and gives 22 / 20 = 1, so the target always stands up with
    // at least 1 hit point.
    const std::int64_t restored = (3 * std::max<std::int64_t>(1, cap) + 19) / 20; // 15 %, rounded up
    target.hp = restored;
    return ActionResult(fmt::format("{} is revived with {} HP!", target.name, restored), -restored);
}

std::vector<std::string> cured_statuses(const json::object& bonus) {
    std::vector<std::string> names;
    const auto add = [&names](const json::value& value) {
        // Statuses are kept under lower-case names, so " Poison " has to become "poison" to be
        // found. An entry that is not text turns into an empty name and is skipped.
        const std::string name = lower(trim(as_text(value).value_or("")));
        if (!name.empty()) names.push_back(name);
    };
    for (const std::string_view key : {"cures", "cure"}) {
        const json::value* value = find(bonus, key);
        // "cure" gets its turn only if "cures" is missing or counts as false. The first key that
        // holds something ends the search, and the two are not merged.
        if (!value || !as_bool(*value)) continue;
        if (value->is_array()) {
            for (const json::value& entry : value->get_array()) add(entry);
        } else {
            add(*value);
        }
        break;
    }
    return names;
}

ActionResult cure(Actor& target, const json::object& bonus) {
    ActionExtras extras;
    std::vector<std::string> shown;
    for (const std::string& status : cured_statuses(bonus)) {
        // A status named twice is reported once, since the first round has already set it to 0.
        if (!target.has_status(status)) continue;
        target.statuses.set(status, 0);
        extras.cleared_statuses.push_back(status);
        shown.push_back(title_case(status));
    }
    if (shown.empty()) return ActionResult(fmt::format("{} has no debuffs to cure.", target.name));
    return ActionResult(fmt::format("{} is cured of {}!", target.name, join(shown, ", ")), 0, std::move(extras));
}

ActionResult reset_skills(Actor& target) {
    try {
        // No result means that the target has no skill tree, which leads to "Nothing happens." An
        // exception becomes a line for the player, so that using the item doesn't fail as a whole.
        if (auto result = target.respec_skill_tree()) return *std::move(result);
    } catch (const std::exception& error) {
        log_line("[ITEM][RESPEC][WARN] use failed on {}: {}", target.name, error.what());
        return ActionResult(fmt::format("{} failed to reset skills.", target.name));
    }
    return ActionResult("Nothing happens.");
}

std::string required_text(const json::object& object, std::string_view key) {
    const json::value* value = find(object, key);
    if (auto text = value ? as_text(*value) : std::nullopt) return *std::move(text);
    throw std::invalid_argument(fmt::format("item without {}", key));
}

// A missing value is 0, which from_dict then raises to the field's minimum where needed. A value
// that is there but can't be read as a number throws.
std::int64_t whole_number(const json::value* value, std::string_view key) {
    if (!value) return 0;
    if (const auto number = as_int(*value)) return *number;
    throw std::invalid_argument(fmt::format("item whose {} is no number", key));
}

} // namespace

bool Item::has_tag(std::string_view tag) const { return std::find(tags.begin(), tags.end(), tag) != tags.end(); }

Rgb Item::get_color() const {
    struct Row {
        std::string_view rarity;
        Rgb colour;
    };
    static constexpr Row COLOURS[] = {
        {"common", {255, 255, 255}}, {"uncommon", {192, 192, 192}}, {"rare", {173, 216, 230}},
        {"epic", {160, 32, 240}},    {"legendary", {255, 165, 0}},  {"mythical", {255, 0, 0}},
    };
    for (const Row& row : COLOURS) {
        if (row.rarity == rarity) return row.colour;
    }
    // An unknown rarity looks like a common one. The comparison is exact, so letter case matters.
    return {255, 255, 255};
}

ActionResult Item::use(Actor& target) const {
    const Maxima formula = compute_max_hp_mp(target.level, target.jobclass);
    const std::int64_t hp_cap = effective_cap(target.hp, target.max_hp, formula.hp);
    if (type == "healing" || type == "consumable") {
        const std::int64_t healed = refill(target.hp, effect, hp_cap);
        return ActionResult(fmt::format("{} heals {} HP!", target.name, healed), -healed);
    }
    if (type == "mana") {
        const std::int64_t restored = refill(target.mp, effect, effective_cap(target.mp, target.max_mp, formula.mp));
        // The damage stays 0, because a negative one would tell of restored hit points.
        return ActionResult(fmt::format("{} restores {} MP!", target.name, restored));
    }
    if (type == "revive") return revive(target, hp_cap);
    if (type == "status_cure") return cure(target, bonus);
    if (type == "skill_respec") return reset_skills(target);
    return ActionResult("Nothing happens.");
}

json::object Item::to_dict() const {
    return {{"name", name},
            {"type", type},
            {"effect", effect},
            {"slot", text_or_null(slot)},
            {"bonus", bonus},
            {"price", price},
            {"rarity", rarity},
            {"level_req", level_req},
            {"set_id", text_or_null(set_id)},
            {"set_size", set_size},
            {"set_bonus", to_json(set_bonus)},
            {"tags", json::array(tags.begin(), tags.end())}};
}

Item Item::from_dict(const json::object& object) {
    // The key only has to be there; its value is read further down with 0 as the fallback.
    if (!object.contains("effect")) throw std::invalid_argument("item without effect");
    Item item;
    item.name = required_text(object, "name");
    item.type = required_text(object, "type");
    item.effect = int_or(object, "effect", 0);
    item.slot = text_or(object, "slot", "");
    if (const json::object* bonus = find_object(object, "bonus")) item.bonus = *bonus;
    item.price = int_or(object, "price", 0);
    item.rarity = text_or(object, "rarity", "common");
    // "level_req" is preferred to "level". With neither, whole_number gives 0 and the requirement
    // becomes 1, as it does for a negative number.
    item.level_req = std::max<std::int64_t>(1, whole_number(first_of(object, {"level_req", "level"}), "level_req"));
    item.set_id = text_or(object, "set_id", "");
    item.set_size = std::max<std::int64_t>(0, whole_number(find(object, "set_size"), "set_size"));
    if (const json::object* set_bonus = find_object(object, "set_bonus")) item.set_bonus = numbers_of(*set_bonus);
    if (const json::array* tags = find_array(object, "tags")) {
        for (const json::value& tag : *tags) {
            // Tags that can't be read as text are dropped without an error.
            if (auto text = as_text(tag)) item.tags.push_back(*std::move(text));
        }
    }
    return item;
}

bool items_equivalent(const Item& a, const Item& b) {
    // Price, rarity, level requirement, set and tags are not compared, so two items that differ
    // only in price count as equivalent.
    return a.name == b.name && a.slot == b.slot && a.type == b.type && a.effect == b.effect && a.bonus == b.bonus;
}

json::object StackedItem::to_dict() const { return {{"item", item.to_dict()}, {"quantity", quantity}}; }

StackedItem StackedItem::from_dict(const json::object& object) {
    const json::object* item = find_object(object, "item");
    if (!item) throw std::invalid_argument("stack without an item");
    // A stack without a quantity holds one item.
    return {Item::from_dict(*item), int_or(object, "quantity", 1)};
}

} // namespace qm
