#include "server/realm/public_record.h"

#include <algorithm>
#include <array>

#include "base/text.h"

namespace qm {
namespace {

// The staff fields are made here.
constexpr std::array<std::string_view, 6> NEVER_SENT{"uuid", "is_gm", "is_mod", "staff_role", "title", "chat_tag"};
// What neither the town behind the form nor the list of players shows.
constexpr std::array<std::string_view, 18> NOT_LISTED{"inventory",
                                                      "magic",
                                                      "skills",
                                                      "skill_tree_ranks",
                                                      "quests",
                                                      "friends",
                                                      "prof_cooldowns",
                                                      "boss_cooldowns",
                                                      "monster_kills",
                                                      "options",
                                                      "known_enemy_weaknesses",
                                                      "professions",
                                                      "stats",
                                                      "armor",
                                                      "gloves",
                                                      "accessory",
                                                      "accessory1",
                                                      "accessory2"};

template <std::size_t N>
bool in(const std::array<std::string_view, N>& keys, std::string_view key) {
    return std::find(keys.begin(), keys.end(), key) != keys.end();
}

// Who somebody is in the community's chat concerns nobody in the game.
bool is_private(std::string_view key) { return in(NEVER_SENT, key) || key.starts_with("discord_"); }

// Nobody takes the room of the others in the list, whatever he carries about.
constexpr std::size_t LARGEST_LISTED = 16'000;

// An object that still lacks its place and its end.
const std::string& kept(PlayerRecord::KeptText& kept, const PlayerRecord& record, const Staff& staff, bool listed) {
    if (kept.revision == record.revision()) return kept.text;
    kept.revision = record.revision();
    kept.text = "{";
    for (const auto& member : record.fields()) {
        if (is_private(member.key()) || (listed && in(NOT_LISTED, member.key()))) continue;
        const std::size_t before = kept.text.size();
        append_json(kept.text, json::value(member.key()));
        kept.text += ':';
        append_json(kept.text, member.value());
        kept.text += ',';
        if (listed && kept.text.size() > LARGEST_LISTED) kept.text.resize(before);
    }
    const std::string identity = write_json(json::value(staff.identity(record.name())));
    kept.text.append(identity, 1, identity.size() - 2) += ',';
    kept.text.shrink_to_fit();
    return kept.text;
}

void append_entry(std::string& text, const PlayerRecord& record, const std::string& fields) {
    text += "\"player_id\":";
    append_json(text, json::value(record.name()));
    text += ",\"data\":";
    text += fields;
    record.append_place(text);
    text += "}}";
}

} // namespace

json::object with_staff_identity(const PlayerRecord& record, const Staff& staff) {
    json::object object = record.fields();
    object["map"] = record.map();
    object["x"] = record.x();
    object["y"] = record.y();
    object["direction"] = record.direction();
    for (const auto& [key, value] : staff.identity(record.name())) object[key] = value;
    return object;
}

std::string joined_line(const PlayerRecord& record, const Staff& staff) {
    std::string line = "{\"type\":\"player_joined\",";
    append_entry(line, record, kept(record.joined_text, record, staff, false));
    return line += '\n';
}

std::string listed_entry(const PlayerRecord& record, const Staff& staff) {
    std::string text = "{";
    append_entry(text, record, kept(record.listed_text, record, staff, true));
    return text;
}

std::string brief_entry(const PlayerRecord& record) {
    constexpr std::size_t LONGEST_CLASS = 20;
    json::object who{{"username", record.name()}, {"level", record.whole("level", 1)}};
    if (const std::string jobclass = record.text("jobclass"); !jobclass.empty()) {
        who["jobclass"] = first_characters(jobclass, LONGEST_CLASS);
    }
    std::string fields = write_json(json::value(std::move(who)));
    fields.back() = ',';
    std::string text = "{";
    append_entry(text, record, fields);
    return text;
}

} // namespace qm
