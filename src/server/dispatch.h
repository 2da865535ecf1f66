// From a packet's name to the function that handles it: two tables in dispatch.cpp. Whatever stands in neither is
// ignored.
#pragma once

#include <string_view>

#include "base/json.h"
#include "server/game_server.h"

namespace qm {

// A packet of somebody who may not be logged in: updates, registration, login, the player list.
struct Visit {
    GameServer& server;
    Session& session;
    const json::object& packet;
    Moment now;
};

// A packet of a player in the game.
struct Request {
    GameServer& server;
    Session& session;
    PlayerRecord& player; // who sent it
    const json::object& packet;
    Moment now;

    const std::string& id() const { return player.name(); }
    // Answers the sender.
    void reply(json::object answer) const { server.outbox.send(session, std::move(answer)); }
};

// A handler runs to its end: it reads its packet into plain values, changes the game, and sends. Nothing in it waits.
struct VisitRoute {
    std::string_view type;
    void (*handle)(const Visit&);
};
struct PacketRoute {
    std::string_view type;
    void (*handle)(const Request&);
    bool for_the_fallen = false; // also handled when the sender has no hit points left
};

// Handles the packet. The first table serves everybody, the second one players in the game.
void dispatch(const Visit& visit);

} // namespace qm
