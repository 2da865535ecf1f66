/*
 * Passes on what a client reports of its gathering to the others on the map, and keeps two timed
 * tables on the server, one of empty nodes and one of nodes being worked. Animations, sparks and
 * falls have their numbers checked and are then relayed. A cooldown or a lock must also name a
 * node that passes longest_rest and that nobody else holds in either table; then it is stored and
 * announced. The snapshot request reads both tables back for one map.
 */
#include "server/handlers/professions.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "rules/gathering.h"
#include "server/common/map_names.h"
#include "server/handlers/reach.h"
#include "server/handlers/request.h"

namespace qm {
namespace {

using std::chrono::milliseconds;

constexpr std::size_t LONGEST_KEY = 100;

// Hands the client's value on in whatever type it came; a missing field becomes null.
json::value as_received(const Request& request, std::string_view key) {
    const json::value* value = find(request.packet, key);
    return value ? *value : json::value();
}

// The default of a field that is missing; nothing for one that is no number.
std::optional<std::int64_t> whole(const Request& request, std::string_view key, std::int64_t missing) {
    const json::value* value = find(request.packet, key);
    return value ? as_int(*value) : missing;
}
// A missing field counts as 0.0, while one that can't be read as a number gives nothing, which
// makes the caller drop the packet.
std::optional<double> real(const Request& request, std::string_view key) {
    const json::value* value = find(request.packet, key);
    return value ? as_real(*value) : 0.0;
}

// A missing or empty name means the map he stands on. Otherwise the name is the client's choice
// and may be another map, so handle_prof_lock compares it with his own.
std::string named_map(const Request& request) {
    const std::string map = text_or(request.packet, "map", "");
    return map.empty() ? request.player.map() : map;
}

// Cutting a key to LONGEST_KEY characters leaves its size unchanged only when it was no longer
// than that.
bool is_short(std::string_view key) { return first_characters(key, LONGEST_KEY).size() == key.size(); }

// Clients call a node by its map and tile, as "cave:3:4". Any other key is no node of theirs, and empties none.
struct NodeKey {
    std::string map;
    Tile tile;
};

// Splits at the last two colons, so the map's part may hold colons itself. Fewer than two colons,
// or a coordinate that is no number, give nothing.
std::optional<NodeKey> read_key(const std::string& key) {
    const std::size_t second = key.rfind(':');
    // With the last colon at 0, second - 1 would wrap round to npos, and the search would find the
    // same colon again.
    const std::size_t first =
        second == std::string::npos || second == 0 ? std::string::npos : key.rfind(':', second - 1);
    if (first == std::string::npos) return std::nullopt;
    // For "cave:3:4" the colons are at 4 and 6, so x is the one character from 5, y is what
    // follows 6, and the map is the first four characters.
    const auto x = as_int(json::value(key.substr(first + 1, second - first - 1)));
    const auto y = as_int(json::value(key.substr(second + 1)));
    if (!x || !y) return std::nullopt;
    return NodeKey{key.substr(0, first), {*x, *y}};
}

// How long he can empty the node at most; nothing when he isn't beside it, or when there is none.
std::optional<milliseconds> longest_rest(const Request& request, const std::string& key) {
    if (!is_short(key)) return std::nullopt;
    const auto node = read_key(key);
    // A key that can't be read isn't refused here: it still gets the full limit while no maps are
    // known, and nothing otherwise.
    if (node && !can_reach(request.player, node->map, node->tile)) return std::nullopt;
    MapGrounds& maps = request.server.maps;
    if (maps.count(request.now.tick) == 0) return LONGEST_NODE_REST; // nobody knows what is where
    const auto rest = node ? maps.of(request.player.map(), request.now.tick).longest_rest(node->tile) : std::nullopt;
    return rest ? std::optional(std::min(*rest, LONGEST_NODE_REST)) : std::nullopt;
}

// How long the node rests from now on, whether that is told as a duration or as its end.
std::optional<milliseconds> rest_of_node(const Request& request, milliseconds longest) {
    // A duration wins when both fields are there. With neither, the end counts as 0, long past,
    // and the rest comes out as 0.
    const bool relative = find(request.packet, "duration") != nullptr;
    const auto time = whole(request, relative ? "duration" : "until", 0);
    if (!time) return std::nullopt;
    // An end is measured against the server's clock and then bounded. If longest is 60000, an end
    // 90000 ms ahead gives 60000, and one 5000 ms ago gives 0.
    return milliseconds(bound<std::int64_t>(relative ? *time : *time - request.now.ms(), 0, longest.count()));
}

// Somebody has emptied the node, or works there, and was first: nobody else says what becomes of it.
bool is_anothers(const Request& request, const NodeTimes::Node& node) {
    const GameServer& server = request.server;
    return server.node_cooldowns.is_anothers(node, request.id(), request.now.tick) ||
           server.node_locks.is_anothers(node, request.id(), request.now.tick);
}

NodeTimes::Owner owner(const Request& request) { return {request.id(), request.session.ip}; }

// The sender is left out, as the news came from him.
void relay(const Request& request, std::string_view map, const EncodedPacket& packet) {
    request.server.outbox.broadcast_to_map(map, packet, request.id());
}

// Tells the rest both as an end on the server's clock and as a length. A rest of 0 puts the end at
// this moment, which is how a node is announced as free again.
json::object news_of_node(std::string_view type, std::string_view map, std::string_view key, milliseconds rest,
                          Moment now) {
    return {{"type", type}, {"map", map}, {"key", key}, {"until", now.ms() + rest.count()}, {"duration", rest.count()}};
}

} // namespace

// A duration or direction that is no number throws here, whereas sparks and falls are dropped
// silently. A missing direction is the one in his record.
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
    // Missing fields have taken their defaults by now, so only a value that is no number ends
    // here.
    if (!tx || !ty || !strength) return;
    const std::string map = named_map(request);
    relay(request, map,
          json::object{{"type", "prof_spark"}, {"map", map}, {"tx", *tx}, {"ty", *ty}, {"strength", *strength}});
}

void handle_prof_fall(const Request& request) {
    const auto tx = whole(request, "tx", 0), ty = whole(request, "ty", 0);
    const auto duration = whole(request, "duration", 800), icon = whole(request, "icon_idx", 0);
    const auto angle = real(request, "angle"), vx = real(request, "vx"), vy = real(request, "vy");
    // One unreadable number drops the whole packet, so the others never get a fall with gaps in
    // it.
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
    // The node is filed under the map he stands on, whatever map the packet names.
    const NodeTimes::Node node{request.player.map_key(), text_or(request.packet, "key", "")};
    const auto longest = longest_rest(request, node.key);
    const auto rest = longest ? rest_of_node(request, *longest) : std::nullopt;
    // An empty key needs its own check, because longest_rest lets it through while no maps are
    // known.
    if (!rest || node.key.empty() || is_anothers(request, node)) return;
    NodeTimes& cooldowns = request.server.node_cooldowns;
    const auto freed = cooldowns.set(node, request.now.tick + *rest, owner(request), request.now.tick);
    // Read back after set, so that his record holds the new entry too.
    request.player.set("prof_cooldowns", cooldowns.of_player(request.id(), request.now));
    relay(request, request.player.map(),
          news_of_node("prof_cooldown", request.player.map(), node.key, *rest, request.now));
    // Setting this entry may have freed other nodes, perhaps on other maps, so each is announced
    // on its own map with a rest of 0.
    for (const auto& [free, until, emptied_by] : freed) {
        // He may still be at work there, and news of it would end that.
        request.server.outbox.broadcast_to_map(
            free.map, news_of_node("prof_cooldown", free.map, free.key, 0ms, request.now), emptied_by.player);
    }
}

void handle_prof_lock(const Request& request) {
    const std::string map = named_map(request);
    const NodeTimes::Node node{map_key(map), text_or(request.packet, "key", "")};
    // A lock is bounded by LONGEST_WORK, not by the node's own rest; longest_rest below only
    // decides whether he may claim the node at all.
    const auto rest = rest_of_node(request, LONGEST_WORK);
    if (!rest || node.key.empty() || node.map != request.player.map_key() || !longest_rest(request, node.key)) return;
    if (is_anothers(request, node)) return;
    request.server.node_locks.set(node, request.now.tick + *rest, owner(request), request.now.tick);
    relay(request, map, news_of_node("prof_lock", map, node.key, *rest, request.now));
}

// Answers the asker alone. The tables are searched by the map's key, but the reply repeats the
// name as he gave it, or his own map's when he gave none.
void handle_prof_cooldown_request(const Request& request) {
    GameServer& server = request.server;
    const std::string map = named_map(request), key = map_key(map);
    request.reply({{"type", "prof_cooldown_snapshot"},
                   {"map", map},
                   {"cooldowns", server.node_cooldowns.of_map(key, request.now)},
                   {"locks", server.node_locks.of_map(key, request.now)}});
}

} // namespace qm
