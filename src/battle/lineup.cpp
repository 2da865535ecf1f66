/*
 * Turns JSON packets into vitals, monsters and lineups, and builds the entry that describes a
 * member. read_lineup gathers a whole lineup: first_list accepts several keys for the same list,
 * and read_vitals reads the members' records. read_enemies stands apart and is the one that
 * refuses a packet, by throwing.
 */
#include "battle/lineup.h"

#include <algorithm>
#include <stdexcept>

#include "base/text.h"
#include "battle/balance.h"
#include "battle/packet_fields.h"
#include "battle/report.h"
#include "rules/status.h"

namespace qm {
namespace {

// Too long is what the cut to the limit would change; a name of exactly the limit passes.
bool is_too_long(const std::string& name) { return first_characters(name, balance::LONGEST_NAME) != name; }

// An empty list under an earlier key doesn't end the search, so the first key that yields names
// wins.
std::vector<std::string> first_list(const PacketFields& fields, std::initializer_list<std::string_view> keys) {
    for (const std::string_view key : keys) {
        if (auto names = fields.names(key); !names.empty()) return names;
    }
    return {};
}

} // namespace

json::object member_entry(const Actor& member) {
    json::object entry{{"id", member.player_id()}, {"name", member.name},     {"hp", member.hp},
                       {"mp", member.mp},          {"max_hp", member.max_hp}, {"max_mp", member.max_mp}};
    put_statuses(entry, member.statuses);
    return entry;
}

std::vector<Vitals> read_vitals(const json::object& packet, std::string_view key) {
    std::vector<Vitals> all;
    for (const json::object* record : PacketFields(packet).records(key)) {
        const PacketFields fields(*record);
        all.push_back({.id = fields.text({"player_id", "id", "name", "username"}),
                       .name = fields.text("name"),
                       .hp = fields.points("hp"),
                       .mp = fields.points("mp"),
                       .max_hp = fields.points("max_hp"),
                       .max_mp = fields.points("max_mp"),
                       .statuses = read_statuses(*record)});
    }
    return all;
}

std::vector<Monster> read_enemies(const json::object& packet, std::string_view key) {
    const json::array* list = find_array(packet, key);
    // The length is checked before a record is read. A missing list passes this check.
    if (list && list->size() > balance::MOST_FIGHTERS) throw std::invalid_argument("too many enemies");
    std::vector<Monster> enemies;
    for (const json::object* record : PacketFields(packet).records(key)) {
        // A missing id or name counts as empty and passes. One name that is too long refuses the
        // whole packet, along with the enemies already read.
        if (is_too_long(text_or(*record, "id", "")) || is_too_long(text_or(*record, "name", ""))) {
            throw std::invalid_argument("an enemy's name is too long");
        }
        enemies.push_back(Monster::from_dict(*record));
    }
    return enemies;
}

Lineup read_lineup(const json::object& packet) {
    const PacketFields fields(packet);
    Lineup lineup{.battle_id = std::string(trim(fields.text({"battle_id", "id"}))),
                  .party = first_list(fields, {"party", "party_ids", "party_members"}),
                  .members = read_vitals(packet, "party_members"),
                  .order = first_list(fields, {"turn_queue", "entries", "queue"}),
                  .actor_id = fields.text({"current_actor", "actor_id"})};
    const auto leader = std::ranges::find(lineup.party, fields.text("leader_id"));
    // Moves the leader to the front and keeps the others in their order: a, b, c with leader c
    // becomes c, a, b. A leader who isn't in the party changes nothing.
    if (leader != lineup.party.end()) std::rotate(lineup.party.begin(), leader, leader + 1);
    return lineup;
}

} // namespace qm
