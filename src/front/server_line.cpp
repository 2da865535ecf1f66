/*
 * Runs one connection attempt at a time and, while there is a connection, sends three questions,
 * each at its own interval. The connecting task writes its outcome into the shared Attempt; update
 * notices the end by comparing running with was_running_ and then sets the pause before the next
 * try. ready waits on the same Attempt, so a login joins an attempt under way instead of starting
 * a second.
 */
#include "front/server_line.h"

#include <boost/asio/co_spawn.hpp>

#include "base/log.h"

namespace qm {
namespace {

constexpr auto PAUSE_BETWEEN_ATTEMPTS = 1'500ms;

} // namespace

ServerLine::ServerLine(ClientContext& context)
    : context_(context),
      attempt_(std::make_shared<Attempt>(context.io)),
      last_open_(context.clock.tick()),
      questions_{{"request_player_list", 500ms}, {"world_time_request", 1s}, {"weather_state_request", 2'500ms}} {}

void ServerLine::connect(std::string_view why) {
    attempt_->running = true;
    const bool again = std::exchange(has_tried_, true);
    if (again) log_line("[LOGIN] [NET] reconnect attempt ({})", why);
    asio::co_spawn(context_.io, context_.net.connect(),
                   [attempt = attempt_, again, why](std::exception_ptr failure, RequestResult result) {
                       attempt->running = false;
                       attempt->failed = failure || !result.ok();
                       attempt->trouble = attempt->failed ? result.reason : "";
                       // The timer is set to the far end of time, so this cancel is what wakes
                       // whoever waits in ready.
                       attempt->over.cancel();
                       if (!again) return;
                       if (!attempt->failed) return log_line("[LOGIN] [NET] reconnect OK ({})", why);
                       log_line("[LOGIN] [NET] reconnect failed ({}): {}", why, result.reason);
                   });
}

void ServerLine::update(Tick now) {
    const bool has_ended = was_running_ && !attempt_->running;
    was_running_ = attempt_->running;
    if (has_ended) next_attempt_ = now + PAUSE_BETWEEN_ATTEMPTS;
    if (!context_.net.connected()) {
        if (!attempt_->running && now >= next_attempt_) connect("heartbeat");
        // connect has just set running. Noting it here lets the next update see the end even of an
        // attempt that is over by then.
        was_running_ = attempt_->running;
        // Intervals from before the loss don't carry over to the next connection.
        for (Question& question : questions_) question.asked = {};
        return;
    }
    last_open_ = now;
    for (Question& question : questions_) {
        if (now - question.asked < question.every) continue;
        question.asked = now;
        context_.net.send({{"type", question.type}});
    }
}

bool ServerLine::is_missing(Tick now) const {
    return !context_.net.connected() && (attempt_->failed || now - last_open_ > 2s);
}

asio::awaitable<bool> ServerLine::ready() {
    if (context_.net.connected()) co_return true;
    // This copy keeps the Attempt alive across the wait. as_tuple below hands over the
    // cancellation as a value, where it would otherwise be thrown.
    const auto attempt = attempt_;
    if (!attempt->running) connect("login");
    while (attempt->running) co_await attempt->over.async_wait(asio::as_tuple(asio::use_awaitable));
    co_return !attempt->failed;
}

} // namespace qm
