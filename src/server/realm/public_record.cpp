/*
 * Builds what others get to see of a player, as ready JSON text for joins and lists or as objects.
 * The full and the brief text are kept on the record and rebuilt when its revision changes, while
 * the place is added afresh for each line. The kept texts are therefore unfinished JSON that ends
 * in a comma, and whoever uses them must add the place and the closing braces.
 */
#include "server/realm/public_record.h"

#include "base/text.h"
#include "rules/status.h"

namespace qm {
namespace {

// Nobody takes the room of the others in the list, whatever he wears.
constexpr std::size_t LARGEST_SHOWN = 6'000;

// An object that still lacks its place and its end.
const std::string& public_text(const PlayerRecord& record, const Staff& staff) {
    PlayerRecord::KeptText& kept = record.public_text;
    if (kept.revision == record.revision()) return kept.text;
    kept.revision = record.revision();
    kept.text = "{";
    for (const auto& field : record.fields()) {
        // Who has no status needn't say so for each of them.
        const bool idle = field.key().starts_with(STATUS_PREFIX) && !as_bool(field.value());
        if (idle || who_hears_of(field.key()) != HeardBy::everybody) continue;
        const std::size_t before = kept.text.size();
        append_json(kept.text, json::value(field.key()));
        kept.text += ':';
        append_json(kept.text, field.value());
        kept.text += ',';
        // The field is written first and cut off whole if it went over, so the JSON stays intact.
        // At 5,900 bytes a field of 300 is dropped, yet a later one of 50 still gets in.
        if (kept.text.size() > LARGEST_SHOWN) kept.text.resize(before);
    }
    const std::string identity = write_json(json::value(staff.identity(record.name())));
    // Strips the braces, so {"a":1} goes in as "a":1 and a comma. This counts on an identity with
    // at least one field, and its size isn't held to LARGEST_SHOWN.
    kept.text.append(identity, 1, identity.size() - 2) += ',';
    kept.text.shrink_to_fit();
    return kept.text;
}

void begin_entry(std::string& text, const PlayerRecord& record, std::string_view fields) {
    text += "\"player_id\":";
    append_json(text, json::value(record.name()));
    text += ",\"data\":";
    text += fields;
}

// The caller has already opened the outer object; the two braces close "data" and then that
// object.
void append_entry(std::string& text, const PlayerRecord& record, const std::string& fields) {
    begin_entry(text, record, fields);
    record.append_place(text);
    text += "}}";
}

// An entry that still lacks its place and its end.
const std::string& brief_text(const PlayerRecord& record) {
    constexpr std::size_t LONGEST_CLASS = 20;
    PlayerRecord::KeptText& kept = record.brief_text;
    if (kept.revision == record.revision()) return kept.text;
    kept.revision = record.revision();
    json::object who{{"username", record.name()}, {"level", record.whole("level", 1)}};
    if (const std::string jobclass = record.text("jobclass"); !jobclass.empty()) {
        who["jobclass"] = first_characters(jobclass, LONGEST_CLASS);
    }
    std::string fields = write_json(json::value(std::move(who)));
    // The closing brace gives way to a comma, so {"level":3} becomes {"level":3, and the place can
    // follow.
    fields.back() = ',';
    kept.text = "{";
    begin_entry(kept.text, record, fields);
    return kept.text;
}

} // namespace

json::object with_staff_identity(const PlayerRecord& record, const Staff& staff) {
    json::object object = record.fields();
    object["map"] = record.map();
    object["x"] = record.x();
    object["y"] = record.y();
    object["direction"] = record.direction();
    // Comes last, so the staff identity overrides fields of the same name in the record.
    for (const auto& [key, value] : staff.identity(record.name())) object[key] = value;
    return object;
}

std::string joined_line(const PlayerRecord& record, const Staff& staff) {
    std::string line = "{\"type\":\"player_joined\",";
    append_entry(line, record, public_text(record, staff));
    return line += '\n';
}

std::string listed_entry(const PlayerRecord& record, const Staff& staff) {
    std::string text = "{";
    append_entry(text, record, public_text(record, staff));
    return text;
}

std::string brief_entry(const PlayerRecord& record) {
    std::string text = brief_text(record);
    record.append_place(text);
    return text += "}}";
}

json::object heard_fields(const json::object& fields, HeardBy listener) {
    json::object heard;
    for (const auto& field : fields) {
        // Leans on the order of HeardBy: a field passes when its audience ranks at or above the
        // listener, so reordering the values would change who hears what.
        if (who_hears_of(field.key()) >= listener) heard.emplace(field.key(), field.value());
    }
    return heard;
}

} // namespace qm
