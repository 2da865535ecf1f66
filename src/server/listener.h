#pragma once

#include <memory>

#include "server/game/game_server.h"

namespace qm {

// The loop around the game: it accepts connections, reads their lines, keeps the time, and ends on SIGTERM, SIGINT or
// with its terminal, after everybody was saved. All that knows the event library stands behind this header.
class Listener {
public:
    // Opens the port; throws when it is taken or the certificate is missing.
    Listener(const ServerSettings& settings, const ServerFolders& folders);
    ~Listener();

    // Returns when the program was told to end. False when something could not be saved.
    bool run();
    // From any thread: ends `run` as a signal would.
    void stop();
    // The game, for tests that give it tasks.
    GameServer& game();

private:
    struct Parts;
    std::unique_ptr<Parts> parts_;
};

} // namespace qm
