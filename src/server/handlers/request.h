// What a handler is given. It runs to its end: it reads its packet into plain values, changes the game, and sends.
// Nothing in it waits.
#pragma once

#include <string>

#include "base/json.h"
#include "server/game/game_server.h"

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

} // namespace qm
