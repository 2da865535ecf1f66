// How single fields of a character are written into his snapshot and read from it: the words in which the table in
// character_keys.cpp is written.
#pragma once

#include <functional>
#include <utility>

#include "base/files.h"
#include "base/json.h"
#include "base/numbers.h"
#include "base/text_or_null.h"
#include "characters/cosmetics.h"
#include "characters/player.h"

namespace qm::snapshot {

// What a reader does with a value that can't be what the field holds.
enum class BadValue {
    keeps,  // the field stays as it was
    resets, // the field becomes that of a new character
    spares, // the field is reset, but a new character keeps the thing in his bag, for a program that can read it
};

struct Form {
    std::function<json::value(const Player&)> write;
    // False when the value can't be such a thing. Then the field is as it was.
    std::function<bool(Player&, const json::value&)> read;
    // Where a packet is read otherwise than a stored record.
    std::function<bool(Player&, const json::value&)> read_in_packet{};
    BadValue bad_value = BadValue::keeps;
    std::string_view newer_key{}; // then this one is read only when the newer one is absent or null
};

inline Form resets(Form form) {
    form.bad_value = BadValue::resets;
    return form;
}
inline Form spares(Form form) {
    form.bad_value = BadValue::spares;
    return form;
}
inline Form older_than(std::string_view newer_key, Form form) {
    form.newer_key = newer_key;
    return form;
}

// Follows pointers to members: at(player, &Player::look, &Appearance::invis).
template <class Owner, class Member, class... Further>
auto& at(Owner& owner, Member member, Further... further) {
    if constexpr (sizeof...(further) == 0) {
        return owner.*member;
    } else {
        return at(owner.*member, further...);
    }
}

// A form for a field that one function turns into JSON and another one reads, or not, as an optional.
template <class Write, class Read, class... Path>
Form form(Write write, Read read, Path... path) {
    return {[=](const Player& player) -> json::value { return write(at(player, path...)); },
            [=](Player& player, const json::value& value) {
                auto result = read(value);
                if (!result) return false;
                at(player, path...) = *std::move(result);
                return true;
            }};
}

template <class... Path>
Form text(Path... path) {
    return form([](const std::string& field) { return json::value(field); }, as_text, path...);
}

// Text that has a normal form, which `normalize` gives.
template <class Normalize, class... Path>
Form normal_text(Normalize normalize, Path... path) {
    return form([](const std::string& field) { return json::value(field); },
                [=](const json::value& value) {
                    const auto raw = as_text(value);
                    return raw ? std::optional(std::string(normalize(*raw))) : std::nullopt;
                },
                path...);
}

// Text or null; null is the empty text.
template <class... Path>
Form text_or_null(Path... path) {
    return form(
        qm::text_or_null, [](const json::value& value) { return value.is_null() ? std::string() : as_text(value); },
        path...);
}

// A file of the game's data or null. A path that leads out of the data is no path.
template <class... Path>
Form asset_path(Path... path) {
    return form(
        qm::text_or_null, [](const json::value& value) { return safe_asset_path(as_text(value).value_or("")); },
        path...);
}

template <class... Path>
Form flag(Path... path) {
    return form([](bool field) { return json::value(field); },
                [](const json::value& value) { return std::optional(as_bool(value)); }, path...);
}

struct Range {
    std::int64_t low, high;
};
// Up to the largest number that every reader of JSON knows exactly.
inline constexpr Range ANY{-(std::int64_t{1} << 53), std::int64_t{1} << 53};
inline constexpr Range NOT_NEGATIVE{0, ANY.high};

// A whole number; one outside the range becomes the nearest inside.
template <class... Path>
Form whole(Range range, Path... path) {
    return form([](std::int64_t field) { return json::value(field); },
                [range](const json::value& value) {
                    auto number = as_int(value);
                    if (number) number = bound(*number, range.low, range.high);
                    return number;
                },
                path...);
}

// A whole number above 0. One that is 0 or less says that there is none.
template <class... Path>
Form positive(Path... path) {
    return form([](std::int64_t field) { return json::value(field); },
                [](const json::value& value) {
                    const auto number = as_int(value);
                    return number && *number > 0 ? number : std::nullopt;
                },
                path...);
}

// Names with whole numbers.
template <class... Path>
Form tally(Path... path) {
    return form([](const Tally& field) { return json::value(to_json(field)); },
                [](const json::value& value) {
                    const json::object* object = value.if_object();
                    return object ? std::optional(numbers_of(*object)) : std::nullopt;
                },
                path...);
}

// Names with whole numbers; null is the empty table.
template <class... Path>
Form tally_or_null(Path... path) {
    Form form = tally(path...);
    form.read = [read = std::move(form.read)](Player& player, const json::value& value) {
        static const json::value empty(json::object_kind);
        return read(player, value.is_null() ? empty : value);
    };
    return form;
}

// [red, green, blue] or null.
template <class... Path>
Form colour(Path... path) {
    using Result = std::optional<std::optional<Rgb>>;
    return form([](const std::optional<Rgb>& field) { return to_json(field); },
                [](const json::value& value) -> Result {
                    const std::optional<Rgb> rgb = as_rgb(value);
                    return rgb || value.is_null() ? Result(rgb) : Result();
                },
                path...);
}

// Kept as JSON, because other programs may put more into it than this one knows.
template <class... Path>
Form json_object(Path... path) {
    return form(
        [](const json::object& field) { return json::value(field); },
        [](const json::value& value) { return value.is_object() ? std::optional(value.get_object()) : std::nullopt; },
        path...);
}

using Catalogue = const CosmeticCatalogue& (*)();
// The id of a skin or familiar that the game has, or no id.
Form cosmetic(Catalogue catalogue, std::string Appearance::*selected);
// A list of ids of skins or familiars that the game has.
Form cosmetics(Catalogue catalogue, std::vector<std::string> Appearance::*owned);

// A field that follows from others, so nobody reads it.
inline Form derived(std::function<json::value(const Player&)> write) { return {std::move(write), nullptr}; }

// One item, or null for an empty slot.
Form worn(GearSlot slot);
// The item in the first of two slots, else in the second. When read, it goes to the first, unless it is there already:
// nobody may get a second ring from being told which one he wears.
Form worn_in_one_of(GearSlot first, GearSlot second);
// [{"item": item, "quantity": number}]. Whatever can't be read stays as it is, in Inventory::unreadable.
Form inventory();
Form professions();
Form direction();
// [red, green, blue, alpha] or null; three numbers do as well.
Form colour_overlay();
// {enemy name: [word]}, all in lower case and each word once.
Form known_weaknesses();
json::object tidy_weaknesses(const json::object& known);
Form friends();
Form options();

} // namespace qm::snapshot
