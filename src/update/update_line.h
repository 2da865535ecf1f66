#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "net/connection.h"

namespace qm {

// The update's own short-lived connection. It opens as a task of its own, so that whoever waits for it can give up; and
// since the game's connection is not this one, a download never stands in a player's way.
class UpdateLine {
public:
    // What the listener throws as an UpdateError ends the line, and is its `fault`.
    using Listener = std::function<void(const json::object& packet)>;

    // Begins to connect, to this host and no other.
    UpdateLine(asio::io_context& io, NetworkSettings settings, const HostAddress& host);
    ~UpdateLine() { close(); }
    UpdateLine(const UpdateLine&) = delete;
    UpdateLine& operator=(const UpdateLine&) = delete;

    bool is_connecting() const;
    bool is_open() const;
    bool is_encrypted() const;
    // Why the line could not be opened, or what made this side end it. Empty when the server did.
    const std::string& fault() const;

    // Sends the packet. All that come from now on go to `listener`.
    void ask(const json::object& packet, Listener listener);
    void close();

private:
    struct Shared;
    std::shared_ptr<Shared> shared_; // with the connecting task, which may end later
};

} // namespace qm
