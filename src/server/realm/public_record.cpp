#include "server/realm/public_record.h"

#include <algorithm>
#include <array>

namespace qm {
namespace {

// Who somebody is elsewhere concerns nobody; the staff fields are made here.
constexpr std::array<std::string_view, 7> NEVER_SENT{"uuid",       "discord_user_id", "is_gm",   "is_mod",
                                                     "staff_role", "title",           "chat_tag"};
constexpr std::array<std::string_view, 11> NOT_LISTED{
    "inventory",      "magic",         "skills",  "skill_tree_ranks",      "quests", "friends", "prof_cooldowns",
    "boss_cooldowns", "monster_kills", "options", "known_enemy_weaknesses"};

template <std::size_t N>
bool in(const std::array<std::string_view, N>& keys, std::string_view key) {
    return std::find(keys.begin(), keys.end(), key) != keys.end();
}

// The list must stay within what a client reads in one line, whatever single players carry about.
constexpr std::size_t LARGEST_LISTED = 16'000;

// An object that still lacks its place and its end.
const std::string& kept(PlayerRecord::KeptText& kept, const PlayerRecord& record, const Staff& staff, bool listed) {
    if (kept.revision == record.revision()) return kept.text;
    kept.revision = record.revision();
    kept.text = "{";
    for (const auto& member : record.fields()) {
        if (in(NEVER_SENT, member.key()) || (listed && in(NOT_LISTED, member.key()))) continue;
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

} // namespace qm
