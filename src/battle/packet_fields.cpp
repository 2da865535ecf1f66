/*
 * Reads fields out of a packet's JSON and forces them into a usable shape: numbers are brought
 * between limits, texts are cut, lists stop at a set length, and what is missing or can't be read
 * comes back as nothing or empty. The numeric and list getters start from value(), which picks
 * between the packet and the nested record; text() chooses for itself, because there an empty text
 * counts as missing. Neither record is copied, so both must outlive the object.
 */
#include "battle/packet_fields.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "battle/balance.h"

namespace qm {
namespace {

constexpr std::size_t LONGEST_TEXT = 500;

std::string short_text(const json::value* value) {
    const std::string text = value ? as_text(*value).value_or("") : "";
    return std::string(first_characters(text, LONGEST_TEXT));
}

// A number beyond a limit is brought within it, not dropped: with limits of 0 and 50, 70 gives 50.
std::optional<std::int64_t> within(const json::value* value, std::int64_t least, std::int64_t most) {
    const auto number = value ? as_int(*value) : std::nullopt;
    return number ? std::optional(bound(*number, least, most)) : std::nullopt;
}

std::string name_in(const json::value& entry) {
    const json::object* record = entry.if_object();
    return record ? PacketFields(*record).text({"id", "actor_id", "player_id", "name"}) : short_text(&entry);
}

} // namespace

// A field that the packet has, even of the wrong type, hides the nested one.
const json::value* PacketFields::value(std::string_view key) const {
    const json::value* own = find(packet_, key);
    return own || !nested_ ? own : find(*nested_, key);
}

const json::object* PacketFields::object(std::string_view key) const {
    const json::value* found = value(key);
    return found ? found->if_object() : nullptr;
}

std::string PacketFields::text(std::string_view key) const {
    std::string own = short_text(find(packet_, key));
    return !own.empty() || !nested_ ? own : short_text(find(*nested_, key));
}

// Each key is tried in both records before the next, so a nested first key beats a second key of
// the packet itself.
std::string PacketFields::text(std::initializer_list<std::string_view> keys) const {
    for (const std::string_view key : keys) {
        if (std::string found = text(key); !found.empty()) return found;
    }
    return {};
}

std::optional<std::int64_t> PacketFields::points(std::string_view key) const {
    return within(value(key), 0, balance::MOST_POINTS);
}

std::optional<std::int64_t> PacketFields::amount(std::string_view key) const {
    return within(value(key), -balance::MOST_POINTS, balance::MOST_POINTS);
}

std::optional<std::int64_t> PacketFields::count(std::string_view key) const {
    return within(value(key), 0, balance::MOST_COUNT);
}

std::vector<std::string> PacketFields::names(std::string_view key) const {
    std::vector<std::string> names;
    const auto add = [&names](const json::value& entry) {
        std::string name = name_in(entry);
        if (!name.empty() && std::ranges::find(names, name) == names.end()) names.push_back(std::move(name));
    };
    const json::value* found = value(key);
    if (found && found->is_string()) add(*found);
    if (!found || !found->is_array()) return names;
    for (const json::value& entry : found->get_array()) {
        // Blanks and repeats don't count towards the limit, which is twice that of records().
        if (names.size() == 2 * balance::MOST_FIGHTERS) break;
        add(entry);
    }
    return names;
}

// The pointers lead into the packet or the nested record and are good only while it lives
// unchanged.
std::vector<const json::object*> PacketFields::records(std::string_view key) const {
    std::vector<const json::object*> records;
    const json::value* found = value(key);
    if (!found || !found->is_array()) return records;
    for (const json::value& entry : found->get_array()) {
        if (records.size() == balance::MOST_FIGHTERS) break;
        if (entry.is_object()) records.push_back(&entry.get_object());
    }
    return records;
}

void put_text(json::object& packet, std::string_view key, const std::string& text) {
    if (!text.empty()) packet[key] = text;
}

void put_names(json::object& packet, std::string_view key, const std::vector<std::string>& names) {
    if (!names.empty()) packet[key] = json::array(names.begin(), names.end());
}

} // namespace qm
