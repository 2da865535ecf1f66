#pragma once

#include <exception>
#include <memory>

#include "app/client_context.h"

namespace qm {

// Keeps the client connected while nobody is logged in, and what it knows of the town up to date. Connecting is a task
// of its own: the form goes on meanwhile.
class ServerLine {
public:
    explicit ServerLine(ClientContext& context);

    // Once a frame.
    void update(Tick now);
    // Ends when there is a line, or when the attempt under way has failed. Says whether there is one.
    asio::awaitable<bool> ready();
    // The server can't be reached, or hasn't been for long enough that the player should know.
    bool is_missing(Tick now) const;
    // Why the last attempt failed, as a sentence; empty when none has.
    const std::string& trouble() const { return attempt_->trouble; }

private:
    // What the connecting task tells. It may end after the line did.
    struct Attempt {
        explicit Attempt(asio::io_context& io) : over(io, asio::steady_timer::time_point::max()) {}
        bool running = false, failed = false;
        std::string trouble;
        asio::steady_timer over;
    };
    struct Question {
        const char* type;
        std::chrono::milliseconds every;
        Tick asked{};
    };

    void connect(std::string_view why);

    ClientContext& context_;
    std::shared_ptr<Attempt> attempt_;
    bool has_tried_ = false, was_running_ = false;
    Tick next_attempt_{}, last_open_;
    Question questions_[3];
};

} // namespace qm
