/*
 * Turns a character's items, bag, looks and lists into JSON and back. A form holds only functions
 * and what they captured; the character is passed in with each call. Reading builds the whole new
 * value first and assigns it last, so a reader that returns false has not touched the field. Forms
 * with items are made twice through with_items: once with read_item for stored records and once
 * with a lenient reader for packets, and both share one way of writing.
 */
#include "characters/snapshot_forms.h"

#include <algorithm>
#include <set>

#include "base/text.h"
#include "model/item_catalogue.h"

namespace qm::snapshot {
namespace {

// In a packet the server may leave out what is usual. All that it does say holds, whatever the catalogue has.
std::optional<Item> read_told_item(const json::value& value) {
    if (!value.is_object() && !value.is_string()) return std::nullopt;
    const json::object* whole = value.if_object();
    // An item with all three keys goes to read_item untouched, so nothing is filled in for it.
    if (whole && find(*whole, "name") && find(*whole, "type") && find(*whole, "effect")) return read_item(value);
    // A bare name becomes an object with that name. The copy lets the gaps be filled without
    // changing the caller's data.
    json::object told = whole ? *whole : json::object{{"name", value}};
    const json::value* name = first_of(told, {"name", "id", "item_id"});
    const std::string called = name ? as_text(*name).value_or("") : "";
    told["name"] = called.empty() ? "Unknown Item" : called;
    // Defaults go only where the packet is silent: {"id": "ring", "effect": 3} gains the name
    // "ring" and the type "equipment" but keeps its effect of 3.
    if (!find(told, "type")) told["type"] = "equipment";
    if (!find(told, "effect")) told["effect"] = 0;
    return read_item(told);
}

// Something worn must at least say what it is called.
std::optional<Item> read_told_gear(const json::value& value) {
    // A bare text or an object without a name goes to the strict read_item, so no "Unknown Item"
    // is ever worn because of such a value.
    return value.is_object() && find(value.get_object(), "name") ? read_told_item(value) : read_item(value);
}

using ItemReader = std::optional<Item> (*)(const json::value&);

// `make` gives the form for one way of reading items.
template <class Make>
Form with_items(ItemReader in_packet, Make make) {
    Form stored = make(read_item);
    // Only the reader of the second form is kept, since `make` must write alike whichever item
    // reader it gets.
    stored.read_in_packet = make(in_packet).read;
    return stored;
}

// An entry may also be the item itself, or its name.
std::optional<StackedItem> read_stack(const json::value& entry, ItemReader reader) {
    const json::object* object = entry.if_object();
    // Without an "item" inside, the entry itself is read as the item, and its "quantity" still
    // counts for the stack.
    const json::value* inside = object ? find(*object, "item") : nullptr;
    auto item = reader(inside ? *inside : entry);
    if (!item) return std::nullopt;
    const std::int64_t quantity = object ? int_or(*object, "quantity", 1) : 1;
    // A stack has at least one piece: a quantity of 0 or -3 is read as 1.
    return StackedItem{*std::move(item), std::max<std::int64_t>(1, quantity)};
}

// Takes a list or a single word. The set only detects repeats, while the vector keeps the order of
// first appearance: ["Ice", "fire ", "ICE"] gives ["ice", "fire"]. Entries without text are passed
// over.
std::vector<std::string> words_of(const json::value& value) {
    std::vector<std::string> words;
    std::set<std::string> known;
    const auto add = [&](const json::value& entry) {
        std::string word = lower(trim(as_text(entry).value_or("")));
        if (!word.empty() && known.insert(word).second) words.push_back(std::move(word));
    };
    if (const json::array* list = value.if_array()) {
        for (const json::value& entry : *list) add(entry);
    } else {
        add(value);
    }
    return words;
}

Form worn_form(GearSlot slot, ItemReader reader) {
    return {[slot](const Player& player) -> json::value {
                const auto& item = player.gear[slot];
                return item ? json::value(item->to_dict()) : json::value();
            },
            [=](Player& player, const json::value& value) {
                std::optional<Item> item;
                // An empty value skips the reader and leaves `item` empty, which clears the slot
                // below. A value that the reader refuses returns before the slot is changed.
                if (as_bool(value) && !(item = reader(value))) return false;
                player.gear[slot] = std::move(item);
                return true;
            }};
}

Form either_form(GearSlot first, GearSlot second, ItemReader reader) {
    // With both slots empty this writes the second one, which gives null.
    return {[=](const Player& player) { return worn_form(player.gear[first] ? first : second, reader).write(player); },
            [=](Player& player, const json::value& value) {
                // Being told of nothing clears neither slot, unlike in worn_form, and counts as
                // read, so no bad_value rule applies.
                if (!as_bool(value)) return true;
                std::optional<Item> item = reader(value);
                if (!item) return false;
                for (const GearSlot slot : {first, second}) {
                    // Both slots are searched before anything is put on, so an equal item in the
                    // second slot isn't doubled into the first.
                    if (player.gear[slot] && items_equivalent(*player.gear[slot], *item)) return true;
                }
                // A different item replaces what the first slot held; the second stays as it is.
                player.gear[first] = std::move(item);
                return true;
            }};
}

Form inventory_form(ItemReader reader) {
    return form(
        [](const Inventory& field) {
            json::array entries;
            entries.reserve(field.stacks.size() + field.unreadable.size());
            for (const StackedItem& stack : field.stacks) entries.push_back(stack.to_dict());
            // Unreadable entries follow all stacks, so a mixed bag may come back in another order,
            // but with nothing lost.
            for (const json::value& entry : field.unreadable) entries.push_back(entry);
            return json::value(std::move(entries));
        },
        [=](const json::value& value) -> std::optional<Inventory> {
            const json::array* entries = value.if_array();
            // Only a value that is no list fails as a whole. A single bad entry is set aside below
            // and the rest is still read.
            if (!entries) return std::nullopt;
            Inventory result;
            result.stacks.reserve(entries->size());
            for (const json::value& entry : *entries) {
                if (auto stack = read_stack(entry, reader)) {
                    result.stacks.push_back(*std::move(stack));
                } else {
                    result.unreadable.push_back(entry);
                }
            }
            return result;
        },
        &Player::inventory);
}

} // namespace

Form cosmetic(Catalogue catalogue, std::string Appearance::*selected) {
    // The catalogue is fetched at each reading, not when the form is made, so making the table of
    // forms doesn't call it.
    return normal_text([=](std::string_view id) { return catalogue().normalize(id); }, &Player::look, selected);
}

Form cosmetics(Catalogue catalogue, std::vector<std::string> Appearance::*owned) {
    return form(
        [](const std::vector<std::string>& field) { return json::value(json::array(field.begin(), field.end())); },
        [=](const json::value& value) { return std::optional(catalogue().normalize_owned(value)); }, &Player::look,
        owned);
}

Form worn(GearSlot slot) {
    return with_items(read_told_gear, [=](ItemReader reader) { return worn_form(slot, reader); });
}

Form worn_in_one_of(GearSlot first, GearSlot second) {
    return with_items(read_told_gear, [=](ItemReader reader) { return either_form(first, second, reader); });
}

// Here the packet reader is read_told_item, not read_told_gear: in a bag a bare name is enough for
// an item.
Form inventory() { return with_items(read_told_item, inventory_form); }

Form professions() {
    return form([](const Professions& field) { return json::value(to_json(field)); },
                [](const json::value& value) { return std::optional(professions_from_json(value)); },
                &Player::professions);
}

Form direction() {
    return form([](Direction field) { return json::value(static_cast<int>(field)); },
                [](const json::value& value) -> std::optional<Direction> {
                    const auto number = as_int(value);
                    if (!number) return std::nullopt;
                    // The bound comes before the cast, so the enum only gets 0 to 3: 7 becomes 3
                    // and -1 becomes 0.
                    return static_cast<Direction>(bound<std::int64_t>(*number, 0, 3));
                },
                &Player::direction);
}

Form colour_overlay() {
    using Overlay = std::optional<Appearance::Overlay>;
    return form(
        [](const Overlay& field) {
            return field ? json::value{field->r, field->g, field->b, field->a} : json::value();
        },
        [](const json::value& value) -> std::optional<Overlay> {
            const std::optional<Rgb> rgb = as_rgb(value);
            if (!rgb) return value.is_null() ? std::optional(Overlay()) : std::nullopt;
            const json::array& channels = value.get_array();
            // Three channels get an alpha of 220. A fourth that is no number refuses the whole
            // colour instead of falling back to 220.
            const auto alpha = channels.size() > 3 ? as_int(channels[3]) : 220;
            if (!alpha) return std::nullopt;
            // An alpha of 0 or less is a valid way to say that there is no overlay, so it empties
            // the field. Above that it is capped: 300 becomes 255.
            if (*alpha <= 0) return Overlay();
            return Overlay({rgb->r, rgb->g, rgb->b, std::min<std::int64_t>(*alpha, 255)});
        },
        &Player::look, &Appearance::color_overlay);
}

// Names that become equal are not merged, the later one wins: {"Orc": ["fire"], "orc ": ["ice"]}
// gives {"orc": ["ice"]}. An enemy without a name or without any word left is dropped, so each
// list in the result has at least one word.
json::object tidy_weaknesses(const json::object& known) {
    json::object tidy;
    for (const auto& [enemy, weaknesses] : known) {
        const std::string name = lower(trim(enemy));
        const auto words = words_of(weaknesses);
        if (!name.empty() && !words.empty()) tidy.insert_or_assign(name, json::array(words.begin(), words.end()));
    }
    return tidy;
}

// Tidying happens on reading only; writing gives the field as it is held. What is read replaces
// the whole table and isn't added to it.
Form known_weaknesses() {
    return form([](const json::object& field) { return json::value(field); },
                [](const json::value& value) {
                    const json::object* known = value.if_object();
                    return known ? std::optional(tidy_weaknesses(*known)) : std::nullopt;
                },
                &Player::known_enemy_weaknesses);
}

// The entries are kept as they came, unchecked; only the list itself must be a list.
Form friends() {
    return form(
        [](const json::array& field) { return json::value(field); },
        [](const json::value& value) { return value.is_array() ? std::optional(value.get_array()) : std::nullopt; },
        &Player::friends);
}

// An empty object is a set of options too and is written as {}, while null is written when there
// are none.
Form options() {
    using Options = std::optional<json::object>;
    return form([](const Options& field) { return field ? json::value(*field) : json::value(); },
                [](const json::value& value) {
                    return value.is_object() ? std::optional(Options(value.get_object())) : std::nullopt;
                },
                &Player::options);
}

} // namespace qm::snapshot
