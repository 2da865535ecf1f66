/*
 * Wraps a connection for the update, with one listener at a time and a fault text that its owner
 * polls. Connection, listener and fault lie in `Shared`, which the connecting task holds as well,
 * so the `UpdateLine` may go first. Packets pass through `hear` to the current listener, and an
 * `UpdateError` from it closes the connection.
 */
#include "update/update_line.h"

#include <boost/asio/co_spawn.hpp>

#include "base/log.h"
#include "update/download.h"

namespace qm {
namespace {

constexpr std::size_t PATCH_LINE_LIMIT = 256'000;

} // namespace

struct UpdateLine::Shared {
    Shared(asio::io_context& io, NetworkSettings chosen)
        : settings(std::move(chosen)), connection(io, events(), PATCH_LINE_LIMIT) {}

    // The handlers keep a bare `this`, so a `Shared` must stay where it was made. A lost
    // connection leaves the fault empty, and unreadable JSON is only logged; a line that is too
    // long ends everything.
    Connection::Events events() {
        return {
            .packet = [this](const json::object& packet) { hear(packet); },
            .lost = [](const std::string&) {},
            .too_long =
                [this] { fail(fmt::format("A line from the server is longer than {} bytes.", PATCH_LINE_LIMIT)); },
            .unreadable = [](const std::string& error) { log_line("[PATCH][ERR] Bad JSON from server: {}", error); },
        };
    }
    void hear(const json::object& packet) {
        try {
            if (listener && !packet.empty()) listener(packet);
        } catch (const UpdateError& error) {
            fail(error.what());
        }
    }
    void fail(std::string reason) {
        fault = std::move(reason);
        connection.close();
    }

    const NetworkSettings settings;
    Connection connection;
    Listener listener;
    std::string fault;
    bool connecting = true;
};

UpdateLine::UpdateLine(asio::io_context& io, NetworkSettings settings, const HostAddress& host) {
    // `settings` is a copy, so narrowing the hosts to one doesn't touch the caller's list.
    settings.hosts = {host};
    settings.connect_timeout = std::chrono::seconds(9); // its owner gives up before
    shared_ = std::make_shared<Shared>(io, std::move(settings));
    // The completion handler owns a share until the attempt is over, because the task works on the
    // connection and settings inside it.
    asio::co_spawn(io, shared_->connection.open(shared_->settings),
                   [shared = shared_](std::exception_ptr failure, std::string refusal) {
                       shared->connecting = false;
                       // The refusal is empty after success, and so is the fault then.
                       shared->fault = failure ? "the attempt has failed" : std::move(refusal);
                   });
}

bool UpdateLine::is_connecting() const { return shared_->connecting; }
bool UpdateLine::is_open() const { return shared_->connection.is_open(); }
bool UpdateLine::is_encrypted() const { return shared_->connection.is_encrypted(); }
const std::string& UpdateLine::fault() const { return shared_->fault; }

void UpdateLine::ask(const json::object& packet, Listener listener) {
    // Set before sending, so that no answer can go to the previous listener.
    shared_->listener = std::move(listener);
    shared_->connection.send(packet);
}

void UpdateLine::close() {
    // Listeners point into their owner, who may be about to go. Without one, `hear` drops what
    // still arrives.
    shared_->listener = nullptr;
    shared_->connection.close();
}

} // namespace qm
