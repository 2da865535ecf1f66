#include "characters/stored_bag.h"

#include <algorithm>
#include <array>

#include "base/text.h"
#include "model/item_catalogue.h"

namespace qm {
namespace {

constexpr std::int64_t MOST_PIECES = std::int64_t{1} << 53;
constexpr auto ID_KEYS = std::to_array<std::string_view>({"name", "id", "item_id"});

// Where an entry only names its item.
const json::string* name_in(const json::value& entry) {
    const json::value* item = entry.is_object() ? find(entry.get_object(), "item") : &entry;
    return item ? item->if_string() : nullptr;
}

// Whether `loose_item_name` makes this id of the text. A bag may be long, so nothing is copied to find that out.
bool spells(std::string_view text, std::string_view normal) {
    for (const char& c : trim(text)) {
        if (c == ' ' || c == '_') continue;
        if (!equal_ignoring_case({&c, 1}, normal.substr(0, 1))) return false;
        normal.remove_prefix(1);
    }
    return normal.empty();
}

bool has_id(const json::object& object, std::string_view normal) {
    return std::any_of(ID_KEYS.begin(), ID_KEYS.end(), [&](std::string_view key) {
        const json::value* id = find(object, key);
        const json::string* text = id ? id->if_string() : nullptr;
        return text ? spells(*text, normal) : id && spells(as_text(*id).value_or(""), normal);
    });
}

bool matches(const json::value& entry, std::string_view normal) {
    if (normal.empty()) return false;
    if (const json::string* name = name_in(entry)) {
        if (spells(*name, normal)) return true;
        const Item* meant = find_item(*name); // the name may be an alias
        if (meant && spells(meant->name, normal)) return true;
    }
    const json::object* object = entry.if_object();
    if (!object) return false;
    const json::object* item = find_object(*object, "item");
    return has_id(*object, normal) || (item && has_id(*item, normal));
}

// As a character reads it: what lies in his bag lies there once at least.
std::int64_t quantity_of(const json::value& entry) {
    return entry.is_object() ? std::max<std::int64_t>(1, int_or(entry.get_object(), "quantity", 1)) : 1;
}

template <class Bag>
auto first_stack(Bag& bag, std::string_view item_id) {
    const std::string normal = loose_item_name(item_id);
    return std::find_if(bag.begin(), bag.end(), [&](const json::value& entry) { return matches(entry, normal); });
}

void give_item(json::value& named_entry, json::object item) {
    if (!named_entry.is_object()) named_entry.emplace_object();
    named_entry.get_object()["item"] = std::move(item);
}

} // namespace

json::object item_or_stub(std::string_view item_id) {
    if (const Item* item = find_item(item_id)) return item->to_dict();
    return {{"name", item_id},         {"type", "equipment"}, {"effect", 0},       {"slot", nullptr},
            {"bonus", json::object()}, {"price", 0},          {"rarity", "common"}};
}

std::string id_of_item(const json::object& item) {
    for (const std::string_view key : ID_KEYS) {
        if (std::string id = text_or(item, key, ""); !loose_item_name(id).empty()) return id;
    }
    return {};
}

std::optional<json::object> item_in_bag(const json::array& bag, std::string_view item_id) {
    const auto stack = first_stack(bag, item_id);
    if (stack == bag.end()) return std::nullopt;
    if (const json::string* name = name_in(*stack)) return item_or_stub(*name);
    const json::object* inside = find_object(stack->get_object(), "item");
    json::object item = inside ? *inside : stack->get_object();
    if (!inside) item.erase("quantity");
    if (id_of_item(item).empty()) item["name"] = id_of_item(stack->get_object());
    return item;
}

std::int64_t count_in_bag(const json::array& bag, std::string_view item_id) {
    const std::string normal = loose_item_name(item_id);
    std::int64_t count = 0;
    for (const json::value& entry : bag) {
        if (matches(entry, normal)) count = std::min(count + quantity_of(entry), MOST_PIECES);
    }
    return count;
}

void put_into_bag(json::array& bag, const json::object& item, std::int64_t quantity) {
    const auto stack = first_stack(bag, id_of_item(item));
    if (stack == bag.end()) {
        bag.push_back(json::object{{"item", item}, {"quantity", quantity}});
        return;
    }
    const std::int64_t together = std::min(quantity_of(*stack) + std::min(quantity, MOST_PIECES), MOST_PIECES);
    if (name_in(*stack)) give_item(*stack, item);
    stack->get_object()["quantity"] = together;
}

void take_from_bag(json::array& bag, std::string_view item_id, std::int64_t quantity) {
    const std::string normal = loose_item_name(item_id);
    json::array rest;
    for (json::value& entry : bag) {
        if (quantity > 0 && matches(entry, normal)) {
            const std::int64_t held = quantity_of(entry), taken = std::min(held, quantity);
            quantity -= taken;
            if (taken == held) continue;
            entry.get_object()["quantity"] = held - taken;
        }
        rest.push_back(std::move(entry));
    }
    bag = std::move(rest);
}

json::array with_whole_items(json::array bag) {
    for (json::value& entry : bag) {
        const json::string* name = name_in(entry);
        if (name) entry = json::object{{"item", item_or_stub(*name)}, {"quantity", quantity_of(entry)}};
    }
    return bag;
}

} // namespace qm
