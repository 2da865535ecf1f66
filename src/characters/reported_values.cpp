#include "characters/reported_values.h"

#include <algorithm>

#include "characters/cosmetics.h"
#include "characters/snapshot_forms.h"

namespace qm::reported {
namespace {

// A name and what belongs to it: a rank, an ability, the weaknesses of one enemy.
constexpr std::size_t LARGEST_ENTRY = 1'000;

// Readers of packets stop at 64, and in a list of players a record lies some levels further down than here.
constexpr int MOST_LEVELS = 50;

bool is_flat(const json::value& value, int levels) {
    const auto is_flat_inside = [levels](const json::value& inside) { return is_flat(inside, levels - 1); };
    if (!value.is_structured()) return true;
    if (levels == 0) return false;
    if (const json::array* array = value.if_array()) return std::all_of(array->begin(), array->end(), is_flat_inside);
    const json::object& object = value.get_object();
    return std::all_of(object.begin(), object.end(),
                       [&](const auto& member) { return is_flat_inside(member.value()); });
}

bool fits(const json::value& value, std::size_t most) {
    return written_size(value, most + 1) <= most && is_flat(value, MOST_LEVELS);
}

bool is_item(const json::value& value) { return fits(value, LARGEST_ITEM); }

} // namespace

ReportedValue number(const json::value& value) {
    const auto whole = as_int(value);
    return whole ? ReportedValue(*whole) : std::nullopt;
}

ReportedValue flag(const json::value& value) { return as_bool(value); }

ReportedValue name(const json::value& value) {
    if (value.is_null()) return value;
    const auto text = as_text(value);
    return text && text->size() <= LONGEST_NAME ? ReportedValue(*text) : std::nullopt;
}

ReportedValue colour(const json::value& value) { return to_json(as_rgb(value)); }

ReportedValue overlay(const json::value& value) {
    return value.is_null() || (value.is_array() && value.get_array().size() <= 4 && fits(value, LONGEST_NAME))
               ? ReportedValue(value)
               : std::nullopt;
}

// Left out, and not refused with all that the rest of the report tells of his things: what is in the bag now was on him
// before, and would be in both.
ReportedValue item(const json::value& value) { return is_item(value) ? value : json::value(); }

ReportedValue items(const json::value& value) {
    const json::array* reported = value.if_array();
    if (!reported) return std::nullopt;
    json::array bag;
    bag.reserve(std::min(reported->size(), MOST_ENTRIES));
    for (const json::value& entry : *reported) {
        if (bag.size() < MOST_ENTRIES && is_item(entry)) bag.push_back(entry);
    }
    return json::value(std::move(bag));
}

ReportedValue list(const json::value& value) {
    const json::array* entries = value.if_array();
    const auto is_short = [](const json::value& entry) { return fits(entry, LARGEST_ENTRY); };
    if (!entries || entries->size() > MOST_ENTRIES || !std::all_of(entries->begin(), entries->end(), is_short)) {
        return std::nullopt;
    }
    return value;
}

ReportedValue table(const json::value& value) {
    const json::object* entries = value.if_object();
    if (!entries || entries->size() > MOST_ENTRIES) return std::nullopt;
    for (const auto& entry : *entries) {
        if (entry.key().size() > LONGEST_NAME || !fits(entry.value(), LARGEST_ENTRY)) return std::nullopt;
    }
    return value;
}

// Everybody hears of them, as of what he wears. An honest player's have a tenth of this.
ReportedValue options(const json::value& value) { return fits(value, LARGEST_ITEM) ? table(value) : std::nullopt; }

ReportedValue weaknesses(const json::value& value) {
    const ReportedValue known = table(value);
    return known ? ReportedValue(snapshot::tidy_weaknesses(known->get_object())) : std::nullopt;
}

ReportedValue owned_skins(const json::value& value) { return json::value_from(premium_skins().normalize_owned(value)); }
ReportedValue owned_familiars(const json::value& value) {
    return json::value_from(premium_familiars().normalize_owned(value));
}
ReportedValue skin(const json::value& value) {
    return json::value(premium_skins().normalize(as_text(value).value_or("")));
}
ReportedValue familiar(const json::value& value) {
    return json::value(premium_familiars().normalize(as_text(value).value_or("")));
}

} // namespace qm::reported
