#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "server/game/game_server.h"
#include "server/lines/tls_socket.h"

namespace qm {

// The loop around the game: it accepts connections, reads their lines, keeps the time, and ends on SIGTERM or SIGINT
// after everybody was saved. All that knows the event library stands behind this header.
class Listener {
public:
    // Opens the port; throws when it is taken or the certificate is missing.
    Listener(const ServerSettings& settings, const ServerFolders& folders);
    ~Listener();

    std::uint16_t port() const;
    // Returns when the program was told to end. False when something could not be saved.
    bool run();
    // From any thread: ends `run` as a signal would.
    void stop();
    // Only for tests that look into the game between two calls of `run`.
    GameServer& game();

private:
    struct Parts;
    std::unique_ptr<Parts> parts_;
};

} // namespace qm
