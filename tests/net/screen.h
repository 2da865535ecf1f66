#pragma once

#include <fmt/format.h>

#include <string>
#include <vector>

#include "net/network_client.h"

namespace qm {

// A world that writes down what it is told, and puts everybody where he walks at once.
class NotedWorld : public WorldEvents {
public:
    void walk(const PlayerPtr& player, const WalkedStep& step) override {
        note("{} walks to {},{}{}", player->id, step.to.x, step.to.y, step.driven ? " behind the leader" : "");
        player->x = step.to.x;
        player->y = step.to.y;
        player->direction = step.facing;
    }
    void placed(const PlayerPtr& player) override {
        note("{} stands on {} {},{}", player->id, MapId(player->map).text(), player->x, player->y);
    }
    bool travel(const Place& to, Arrival why) override {
        const char* reason = why == Arrival::respawn       ? " to wake"
                             : why == Arrival::with_leader ? " with the leader"
                                                           : "";
        note("goes to {}{}", to.map.text(), reason);
        return to.map.text() != "nowhere";
    }
    void left(const PlayerPtr& player) override { note("{} leaves", player->id); }
    void levelled_up(const PlayerPtr& player, std::int64_t level, Tile) override {
        note("{} reaches level {}", player->id, level);
    }

    // What happened since the last call.
    std::vector<std::string> notes() { return std::exchange(notes_, {}); }

private:
    template <class... Args>
    void note(fmt::format_string<Args...> format, Args&&... args) {
        notes_.push_back(fmt::format(format, std::forward<Args>(args)...));
    }
    std::vector<std::string> notes_;
};

// A client whose time the test moves, and whose packets it sees. The server is the test itself.
class Screen {
public:
    explicit Screen(NetworkSettings settings = {})
        : client(io, std::move(settings), {[this] { return now; }, [this] { return wall; }}) {
        client.watch_sending([this](const json::object& packet) { sent.push_back(packet); });
    }

    // As after a login, on the map "town" at (10, 10).
    PlayerPtr log_in(const std::string& name) {
        auto player = std::make_shared<Player>(10, 10, name);
        player->id = name;
        player->map = "data/maps/town.json";
        client.roster().log_in(player);
        client.bind(world, true);
        return player;
    }
    void hear(std::string_view packet) { client.receive(parse_json(packet).as_object()); }
    // What the last packet of this type said; an empty object when there was none. Forgets all packets.
    json::object last_sent(std::string_view type) {
        json::object found;
        for (json::object& packet : std::exchange(sent, {})) {
            if (text_or(packet, "type", "") == type) found = std::move(packet);
        }
        return found;
    }
    void pass(std::chrono::milliseconds time) {
        now += time;
        wall += time;
    }

    Tick now{std::chrono::hours(1'000)};
    WallTime wall{std::chrono::hours(400'000)};
    asio::io_context io;
    NotedWorld world;
    NetworkClient client;
    std::vector<json::object> sent;
};

} // namespace qm
