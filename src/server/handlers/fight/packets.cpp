/*
 * Decides whether a packet may speak for a fight, and reads the fighters it names. A handler first
 * gets its Fight from own_fight or led_fight, and stops on nullptr, which has been logged by then.
 * Names from packets go through fighter_id before they are matched with the fight, and
 * tell_members sends out the result.
 */
#include "server/handlers/fight/packets.h"

#include "base/log.h"
#include "base/text.h"
#include "model/fight_limits.h"
#include "server/handlers/request.h"

namespace qm {
namespace {

// Cutting the text to the permitted characters and comparing sizes shows whether anything was
// lost, so the limit counts characters and not bytes.
void check_name(const json::value* name) {
    const std::string text = name ? as_text(*name).value_or("") : "";
    if (first_characters(text, balance::LONGEST_NAME).size() < text.size()) {
        throw std::runtime_error("the name of an enemy is too long");
    }
}

} // namespace

Fight* own_fight(const Request& request) {
    Fight* fight = request.server.fights.of(request.id());
    if (!fight) {
        log_line("[SERVER][BATTLE][DROP] no active battle for sender={} type={}", request.id(),
                 text_or(request.packet, "type", ""));
        return nullptr;
    }
    const std::string named(trim(text_or(request.packet, "battle_id", "")));
    // A packet that names no fight is taken to mean the current one.
    if (named.empty() || named == fight->id()) return fight;
    log_line("[SERVER][BATTLE][IGNORE] stale/mismatched battle_id sender={} packet={} expected={}", request.id(),
             first_characters(named, balance::LONGEST_NAME), fight->id());
    return nullptr;
}

Fight* led_fight(const Request& request) {
    Fight* fight = own_fight(request);
    if (!fight || fight->leader() == request.id()) return fight;
    log_line("[SERVER][BATTLE][IGNORE] non-leader submit type={} sender={} leader={}",
             text_or(request.packet, "type", ""), request.id(), fight->leader());
    return nullptr;
}

std::string fighter_id(const json::value* entry) {
    if (!entry) return {};
    if (!entry->is_object()) return as_text(*entry).value_or("");
    // The first of these that isn't empty wins, so "player_id" goes before "id".
    for (const char* key : {"player_id", "id", "enemy_id", "wire_id", "name"}) {
        if (std::string id = text_or(entry->get_object(), key, ""); !id.empty()) return id;
    }
    return {};
}

// The result refers into the packet, or to a static empty list, so the packet must outlive it.
// Entries that are no objects pass unchecked, and callers must deal with them.
const json::array& enemy_list(const json::object& packet, std::initializer_list<std::string_view> keys) {
    static const json::array nobody;
    for (const std::string_view key : keys) {
        const json::array* list = find_array(packet, key);
        if (!list || list->empty()) continue;
        if (list->size() > balance::MOST_FIGHTERS) throw std::runtime_error("there are too many enemies");
        for (const json::value& entry : *list) {
            const json::object* enemy = entry.if_object();
            if (!enemy) continue;
            for (const char* field : {"player_id", "id", "enemy_id", "wire_id", "name", "monster"}) {
                check_name(find(*enemy, field));
            }
        }
        return *list;
    }
    return nobody;
}

std::vector<std::string> dropped_enemies(const Fight& fight, const json::object& flat, const json::object& nested) {
    std::vector<std::string> dropped;
    for (const char* key : {"drop_ids", "dead_ids", "remove_ids"}) {
        const json::array* list = find_array(flat, key);
        // Decided for each key by itself: "dead_ids" may come from outside while "drop_ids" comes
        // from "action".
        if (!list || list->empty()) list = find_array(nested, key);
        if (!list) continue;
        for (const json::value& entry : *list) {
            // Names that fit no enemy are left out. An enemy listed under two keys appears twice.
            if (std::string id = fight.enemy_named(fighter_id(&entry)); !id.empty()) dropped.push_back(std::move(id));
        }
    }
    return dropped;
}

void tell_members(GameServer& server, const Fight& fight, json::object packet, const std::string& except) {
    // Encoded once and shared by all receivers.
    const EncodedPacket encoded(std::move(packet));
    for (const std::string& member : fight.members()) {
        if (member != except) server.outbox.send_to(member, encoded);
    }
}

} // namespace qm
