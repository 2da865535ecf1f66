/*
 * Turns a chosen action into packet JSON and back, and interprets the words such a packet carries.
 * One table of type names serves both directions: it is indexed for writing and searched for
 * reading, and the key of the ability's name is derived from it too. Type and group words are
 * trimmed and lowercased before the lookup, and an unknown one falls back to a default instead of
 * failing.
 */
#include "battle/choice.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "battle/balance.h"
#include "battle/packet_fields.h"
#include "rules/scan.h"

namespace qm {
namespace {

// In the order of `ActionType`, since the enum's value is the index here.
constexpr std::string_view TYPE_NAMES[] = {"attack", "spell", "skill", "item", "pass"};

using Side = Reach::Side;
// Every other group means one opponent.
constexpr std::pair<std::string_view, Reach> GROUPS[] = {
    {"self", {Side::self}},
    {"ally", {Side::allies}},
    {"any", {Side::anybody}},
    {"all_ally", {Side::allies, true}},
    {"all_allies", {Side::allies, true}},
    {"all_any", {Side::anybody, true}},
    {"all", {Side::opponents, true}},
    {"all_enemy", {Side::opponents, true}},
    {"all_enemies", {Side::opponents, true}},
    {"enemy_row", {Side::opponents, true}},
    {"row", {Side::opponents, true}},
    {"row_enemy", {Side::opponents, true}},
    {"row_enemies", {Side::opponents, true}},
};

// A spell's name travels as "spell_name", an item's as "item_name".
std::string name_key(ActionType type) { return std::string(name_of(type)) + "_name"; }

} // namespace

std::string_view name_of(ActionType type) { return TYPE_NAMES[static_cast<std::size_t>(type)]; }

ActionType action_type_named(std::string_view name) {
    const auto* known = std::ranges::find(TYPE_NAMES, lower(trim(name)));
    return known == std::end(TYPE_NAMES) ? ActionType::pass : static_cast<ActionType>(known - TYPE_NAMES);
}

Reach reach_of(std::string_view target_group) {
    const std::string group = lower(trim(target_group));
    for (const auto& [name, reach] : GROUPS) {
        if (name == group) return reach;
    }
    // An unknown or empty group is one opponent, the defaults of `Reach`.
    return {};
}

json::object to_json(const Choice& choice) {
    json::object action{{"type", name_of(choice.type)}};
    put_text(action, "action_id", choice.action_id);
    // A pass carries only its type and id; `read_choice` fills in the rest with defaults.
    if (choice.type == ActionType::pass) return action;
    action["target"] = choice.target;
    action["boost"] = choice.boost;
    put_text(action, name_key(choice.type), choice.name);
    put_text(action, "target_id", choice.target_id);
    put_text(action, "target_group", choice.target_group);
    put_text(action, "anim", choice.anim);
    if (choice.cast_time > 0) action["cast_time"] = choice.cast_time;
    return action;
}

Choice read_choice(const json::object& action) {
    const PacketFields fields(action);
    // The type comes first, because the key of the name depends on it.
    Choice choice{.type = action_type_named(fields.text("type"))};
    choice.name = fields.text(name_key(choice.type));
    choice.target_id = fields.text("target_id");
    choice.target = fields.count("target").value_or(0);
    // The sender's boost is capped here, so a larger number can't get further.
    choice.boost = std::min(fields.count("boost").value_or(0), balance::MOST_BOOST);
    choice.action_id = fields.text("action_id");
    choice.target_group = fields.text("target_group");
    choice.anim = fields.text("anim");
    choice.cast_time = fields.count("cast_time").value_or(0);
    return choice;
}

std::string effect_name(std::string_view anim, ActionType type, std::string_view name) {
    if (anim.empty() && type == ActionType::attack) return "slash";
    const std::string effect = underscored(anim.empty() ? name : anim);
    // Checked after the conversion, on the text that is returned. A dot or a slash fails, so the
    // result can't climb out of a folder. A spell with neither anim nor name passes as an empty
    // text, which also means no effect.
    const bool plain = effect.size() <= balance::LONGEST_NAME && std::ranges::all_of(effect, [](char c) {
                           return is_letter_or_digit(c) || c == '_' || c == '\'' || c == ',' || c == '!';
                       });
    return plain ? effect : std::string();
}

} // namespace qm
