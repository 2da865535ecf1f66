#pragma once

#include <boost/asio/awaitable.hpp>
#include <boost/asio/io_context.hpp>
#include <cstddef>
#include <functional>
#include <memory>
#include <set>
#include <string>

#include "base/clock.h"
#include "base/json.h"
#include "net/network_settings.h"
#include "wire/wire.h"

namespace qm {

namespace asio = boost::asio;

// One encrypted line to the server, whose certificate must name the host, and be a configured one or signed by one.
// Everything happens while the client's event loop turns; nothing here waits.
class Connection {
public:
    struct Events {
        std::function<void(const json::object& packet)> packet;
        // The line is gone, and not because of `close`.
        std::function<void(const std::string& reason)> lost;
        // Called for lines that are too long or unreadable. Without these, they are logged and left out.
        std::function<void()> too_long;
        std::function<void(const std::string& error)> unreadable;
    };

    Connection(asio::io_context& io, Events events, std::size_t line_limit = MAX_LINE_BYTES);
    ~Connection();
    Connection(const Connection&) = delete;
    Connection& operator=(const Connection&) = delete;

    // Tries one host after the other. Returns nothing, or when none can be reached, why the first can't.
    asio::awaitable<std::string> open(const NetworkSettings& settings);
    bool is_open() const;
    // Only on an encrypted line is it known who is at the other end. Settings may allow a plain one.
    bool is_encrypted() const;
    const HostAddress& host() const { return host_; }
    // How long ago something came from the server.
    Tick::duration silence() const;

    // Puts the packet into the queue. False when there is no line.
    bool send(const json::object& packet);

    // Sends what waits, and ends once the server has closed its side too; a second at most.
    asio::awaitable<void> finish();
    void close();

private:
    struct Line;

    asio::io_context& io_;
    std::shared_ptr<Events> events_;
    std::size_t line_limit_;
    std::shared_ptr<Line> line_;
    HostAddress host_;
    std::set<std::string> told_; // of refused certificates: trying again changes nothing, so the log hears it once
};

} // namespace qm
