#include "server/handlers/professions.h"

#include <algorithm>

#include "base/text.h"
#include "server/common/map_names.h"
#include "server/handlers/request.h"

namespace qm {
namespace {

constexpr std::size_t LONGEST_KEY = 100;
constexpr std::int64_t LONGEST_WAIT_MS = 3'600'000;
// Some fields go on as they came. No honest packet comes near this size.
constexpr std::size_t LONGEST_RELAY = 4096;

json::value as_received(const Request& request, std::string_view key) {
    const json::value* value = find(request.packet, key);
    return value ? *value : json::value();
}

// The default of a field that is missing; nothing for one that is no number.
std::optional<std::int64_t> whole(const Request& request, std::string_view key, std::int64_t missing) {
    const json::value* value = find(request.packet, key);
    return value ? as_int(*value) : missing;
}
std::optional<double> real(const Request& request, std::string_view key) {
    const json::value* value = find(request.packet, key);
    return value ? as_real(*value) : 0.0;
}

std::string named_map(const Request& request) {
    const std::string map = text_or(request.packet, "map", "");
    return map.empty() ? request.player.map() : map;
}

bool is_short(std::string_view key) { return first_characters(key, LONGEST_KEY).size() == key.size(); }

std::optional<std::int64_t> expiry(const Request& request) {
    const std::int64_t now = request.now.ms();
    const bool relative = find(request.packet, "duration") != nullptr;
    const auto time = whole(request, relative ? "duration" : "until", 0);
    if (!time) return std::nullopt;
    return std::min(relative ? now + *time : *time, now + LONGEST_WAIT_MS);
}

void relay(const Request& request, std::string_view map, const EncodedPacket& packet) {
    if (packet.line.size() <= LONGEST_RELAY) request.server.outbox.broadcast_to_map(map, packet, request.id());
}

void relay_time(const Request& request, std::string_view type, std::string_view map, std::int64_t until) {
    relay(request, map,
          json::object{{"type", type},
                       {"map", map},
                       {"key", as_received(request, "key")},
                       {"until", until},
                       {"duration", as_received(request, "duration")}});
}

// When there are too many, the one goes that would end first.
void make_room(json::object& maps) {
    std::size_t count = 0;
    json::object* nodes_of_first = nullptr;
    json::object::iterator first{};
    for (auto& map : maps) {
        json::object& nodes = map.value().get_object();
        for (auto node = nodes.begin(); node != nodes.end(); ++node, ++count) {
            if (nodes_of_first && as_int(node->value()) >= as_int(first->value())) continue;
            nodes_of_first = &nodes;
            first = node;
        }
    }
    if (count > NodeTimes::MOST_OF_ONE_PLAYER) nodes_of_first->erase(first);
}

// In his record a player's own cooldowns outlive a restart.
void keep_in_record(PlayerRecord& player, const NodeTimes::Node& node, std::int64_t until, Moment now) {
    json::object maps = live_cooldowns(player.find("prof_cooldowns"), now.ms());
    json::value& nodes = maps[node.map];
    (nodes.is_object() ? nodes.get_object() : nodes.emplace_object())[node.key] = until;
    make_room(maps);
    player.set("prof_cooldowns", std::move(maps));
}

void recall_from_record(const Request& request, const std::string& map) {
    const std::int64_t now = request.now.ms();
    const json::object own = live_cooldowns(request.player.find("prof_cooldowns"), now);
    request.player.set("prof_cooldowns", own);
    const json::object* nodes = find_object(own, map);
    if (!nodes) return;
    NodeTimes& cooldowns = request.server.node_cooldowns;
    for (const auto& [key, time] : *nodes) {
        const NodeTimes::Node node{map, key};
        const std::int64_t until = std::min(as_int(time).value_or(0), now + LONGEST_WAIT_MS);
        if (is_short(key) && until > cooldowns.until(node)) cooldowns.set(node, until, request.id(), now);
    }
}

} // namespace

void handle_prof_anim(const Request& request) {
    const auto duration = whole(request, "duration", 1000);
    const auto direction = whole(request, "direction", request.player.direction());
    if (!duration || !direction) throw std::runtime_error("the duration or the direction is no number");
    relay(request, request.player.map(),
          json::object{{"type", "prof_anim"},
                       {"player_id", request.id()},
                       {"skill", as_received(request, "skill")},
                       {"tool", as_received(request, "tool")},
                       {"duration", *duration},
                       {"direction", *direction}});
}

void handle_prof_spark(const Request& request) {
    const auto tx = whole(request, "tx", 0), ty = whole(request, "ty", 0), strength = whole(request, "strength", 1);
    if (!tx || !ty || !strength) return;
    const std::string map = named_map(request);
    relay(request, map,
          json::object{{"type", "prof_spark"}, {"map", map}, {"tx", *tx}, {"ty", *ty}, {"strength", *strength}});
}

void handle_prof_fall(const Request& request) {
    const auto tx = whole(request, "tx", 0), ty = whole(request, "ty", 0);
    const auto duration = whole(request, "duration", 800), icon = whole(request, "icon_idx", 0);
    const auto angle = real(request, "angle"), vx = real(request, "vx"), vy = real(request, "vy");
    if (!tx || !ty || !duration || !icon || !angle || !vx || !vy) return;
    const std::string map = named_map(request);
    relay(request, map,
          json::object{{"type", "prof_fall"},
                       {"map", map},
                       {"tx", *tx},
                       {"ty", *ty},
                       {"angle", *angle},
                       {"vx", *vx},
                       {"vy", *vy},
                       {"duration", *duration},
                       {"icon_idx", *icon}});
}

void handle_prof_cooldown(const Request& request) {
    const NodeTimes::Node node{request.player.map_key(), text_or(request.packet, "key", "")};
    const auto until = expiry(request);
    if (!until || node.key.empty() || !is_short(node.key)) return;
    request.server.node_cooldowns.set(node, *until, request.id(), request.now.ms());
    keep_in_record(request.player, node, *until, request.now);
    relay_time(request, "prof_cooldown", request.player.map(), *until);
}

void handle_prof_lock(const Request& request) {
    const std::string map = named_map(request);
    const NodeTimes::Node node{map_key(map), text_or(request.packet, "key", "")};
    const auto until = expiry(request);
    if (!until || !is_short(node.key) || node.map.size() > LONGEST_MAP_NAME) return;
    if (!node.key.empty()) request.server.node_locks.set(node, *until, request.id(), request.now.ms());
    relay_time(request, "prof_lock", map, *until);
}

void handle_prof_cooldown_request(const Request& request) {
    GameServer& server = request.server;
    const std::string map = named_map(request), key = map_key(map);
    recall_from_record(request, key);
    const EncodedPacket snapshot(json::object{{"type", "prof_cooldown_snapshot"},
                                              {"map", map},
                                              {"cooldowns", server.node_cooldowns.of_map(key, request.now.ms())},
                                              {"locks", server.node_locks.of_map(key, request.now.ms())}});
    request.session.allowance.spend(snapshot.line.size());
    server.outbox.send(request.session, snapshot);
}

} // namespace qm
