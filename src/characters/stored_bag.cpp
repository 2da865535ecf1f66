/*
 * Searches, counts and changes a bag while it is still JSON, without making a character of it. An
 * entry may be a bare name, an item, or an object with an "item" inside, and any_name hides that
 * difference from the searches. BagChanges gathers gains and losses by loose name; `fit` then
 * tells whether the bag can bear them in their order, and `apply` writes the totals. Call `fit`
 * first, because `apply` doesn't refuse a loss that is too large but stops at zero. BagChanges
 * keeps pointers to the added items, so they must outlive it.
 */
#include "characters/stored_bag.h"

#include <algorithm>
#include <array>

#include "base/numbers.h"
#include "base/text.h"
#include "model/item_catalogue.h"

namespace qm {
namespace {

// Amounts are bounded by this before they are added, so the sum of two stays far inside 64 bits.
constexpr std::int64_t MOST_PIECES = std::int64_t{1} << 53;
// The order matters to id_of_item, which takes the first key that gives a usable id.
constexpr auto ID_KEYS = std::to_array<std::string_view>({"name", "id", "item_id"});

// Where an entry only names its item.
const json::string* name_in(const json::value& entry) {
    // An object without "item" gives null even if it has a "name": then it is the item itself, not
    // a mere mention of one.
    const json::value* item = entry.is_object() ? find(entry.get_object(), "item") : &entry;
    return item ? item->if_string() : nullptr;
}

// Whether `loose_item_name` makes this id of the text. A bag may be long, so nothing is copied to find that out.
bool spells(std::string_view text, std::string_view normal) {
    for (const char& c : trim(text)) {
        if (c == ' ' || c == '_') continue;
        // Once `normal` is used up, its substr is empty and equals no character, so a longer text
        // fails here and remove_prefix never goes past the end.
        if (!equal_ignoring_case({&c, 1}, normal.substr(0, 1))) return false;
        normal.remove_prefix(1);
    }
    // A rest means that the text was only the beginning of the id.
    return normal.empty();
}

template <class Test>
bool any_id(const json::object& object, const Test& test) {
    return std::any_of(ID_KEYS.begin(), ID_KEYS.end(), [&](std::string_view key) {
        const json::value* id = find(object, key);
        const json::string* text = id ? id->if_string() : nullptr;
        // Text is tested in place; only an id of another kind, such as a number, is turned into
        // text first.
        return text ? test(*text) : id && test(as_text(*id).value_or(""));
    });
}

// Whether one of the names under which the entry is known passes the test.
template <class Test>
bool any_name(const json::value& entry, const Test& test) {
    if (const json::string* name = name_in(entry)) {
        if (test(*name)) return true;
        const Item* meant = find_item(*name); // the name may be an alias
        if (meant && test(meant->name)) return true;
    }
    const json::object* object = entry.if_object();
    if (!object) return false;
    const json::object* item = find_object(*object, "item");
    return any_id(*object, test) || (item && any_id(*item, test));
}

bool matches(const json::value& entry, std::string_view normal) {
    // Without the first check an empty id would match an entry whose name is blank.
    return !normal.empty() && any_name(entry, [&](std::string_view name) { return spells(name, normal); });
}

// As a character reads it: what lies in his bag lies there once at least.
std::int64_t quantity_of(const json::value& entry) {
    return entry.is_object() ? bound<std::int64_t>(int_or(entry.get_object(), "quantity", 1), 1, MOST_PIECES) : 1;
}

void give_item(json::value& named_entry, json::object item) {
    // A bare name becomes an object here, which destroys its text, so a pointer from name_in is
    // dead afterwards.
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
        // A name of only spaces or underscores counts as none, and the next key is tried. The id
        // is returned as written, not in its loose form.
        if (std::string id = text_or(item, key, ""); !loose_item_name(id).empty()) return id;
    }
    return {};
}

std::optional<json::object> item_in_bag(const json::array& bag, std::string_view item_id) {
    const std::string normal = loose_item_name(item_id);
    const auto stack = std::ranges::find_if(bag, [&](const json::value& entry) { return matches(entry, normal); });
    if (stack == bag.end()) return std::nullopt;
    if (const json::string* name = name_in(*stack)) return item_or_stub(*name);
    const json::object* inside = find_object(stack->get_object(), "item");
    json::object item = inside ? *inside : stack->get_object();
    // Here the entry is the item itself, and its quantity belongs to the stack, not to the one
    // item handed out.
    if (!inside) item.erase("quantity");
    // The entry may have matched by an id that stands beside the item. The item then takes that id
    // as its name, or the caller couldn't tell what it is.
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

void BagChanges::add(const json::object& item, std::int64_t quantity) {
    // Spellings with the same loose name share one sum, and the item of the first `add` stands for
    // them all.
    const auto [place, is_new] = places_.try_emplace(loose_item_name(id_of_item(item)), sums_.size());
    if (is_new) sums_.push_back({&item});
    Sum& sum = sums_[place->second];
    sum.total = bound(sum.total + bound(quantity, -MOST_PIECES, MOST_PIECES), -MOST_PIECES, MOST_PIECES);
    // The lowest point depends on the order of the calls: -3 then +5 gives a total of 2 but a
    // lowest of -3, while +5 then -3 never goes below 0.
    sum.lowest = std::min(sum.lowest, sum.total);
}

std::optional<std::size_t> BagChanges::place_of(const json::value& entry) const {
    std::optional<std::size_t> found;
    any_name(entry, [&](std::string_view name) {
        const auto place = places_.find(loose_item_name(name));
        // Items without an id are summed under the empty name. No entry may match that, or they
        // would change blank entries of the bag.
        if (place != places_.end() && !place->first.empty()) found = place->second;
        return found.has_value();
    });
    return found;
}

bool BagChanges::fit(const json::array& bag) const {
    // If nothing ever falls below zero, any bag will do and needn't be searched.
    if (std::ranges::all_of(sums_, [](const Sum& sum) { return sum.lowest == 0; })) return true;
    std::vector<std::int64_t> held(sums_.size());
    for (const json::value& entry : bag) {
        if (const auto place = place_of(entry)) held[*place] = std::min(held[*place] + quantity_of(entry), MOST_PIECES);
    }
    // With 2 pieces held, -3 then +5 fails, since 2 - 3 is below 0, although the total would fit.
    return std::ranges::equal(held, sums_, [](std::int64_t had, const Sum& sum) { return had + sum.lowest >= 0; });
}

void BagChanges::apply(json::array& bag) const {
    if (sums_.empty()) return;
    std::vector<std::int64_t> to_do;
    for (const Sum& sum : sums_) to_do.push_back(sum.total);
    json::array rest;
    rest.reserve(bag.size());
    for (json::value& entry : bag) {
        const auto place = place_of(entry);
        if (place && to_do[*place] != 0) {
            std::int64_t& difference = to_do[*place];
            const std::int64_t held = quantity_of(entry), left = bound<std::int64_t>(held + difference, 0, MOST_PIECES);
            if (difference > 0 && name_in(entry)) give_item(entry, *sums_[*place].item);
            // A gain goes whole into the first matching stack. A loss runs on through the stacks:
            // taking 5 from 3 and 4 drops the first, carries -5 + 3 - 0 = -2 onward and leaves 2
            // in the second.
            difference = difference > 0 ? 0 : difference + held - left;
            if (left == 0) continue;
            // The entry is an object by now: a bare name counts as one piece, so a loss has
            // dropped it above and a gain has made it an object through give_item.
            entry.get_object()["quantity"] = left;
        }
        rest.push_back(std::move(entry));
    }
    for (std::size_t i = 0; i < to_do.size(); ++i) {
        // A gain that met no stack becomes a new one at the end. A loss still open here found too
        // few pieces and is let go.
        if (to_do[i] > 0) rest.push_back(json::object{{"item", *sums_[i].item}, {"quantity", to_do[i]}});
    }
    bag = std::move(rest);
}

json::array with_whole_items(json::array bag) {
    for (json::value& entry : bag) {
        const json::string* name = name_in(entry);
        // The new object is complete before it is assigned, so `name` may still point into the old
        // entry while it is built. A bare name gets a quantity of 1.
        if (name) entry = json::object{{"item", item_or_stub(*name)}, {"quantity", quantity_of(entry)}};
    }
    return bag;
}

} // namespace qm
