#pragma once

#include <boost/asio/as_tuple.hpp>
#include <boost/asio/awaitable.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/asio/use_awaitable.hpp>
#include <optional>
#include <utility>

namespace qm {

namespace asio = boost::asio;

// What a screen hands to the script that shows it: a wish, a choice, an answer. One puts it in, the other waits for it.
// There is room for one letter, and the first one stays.
template <class Letter>
class Mailbox {
public:
    explicit Mailbox(asio::io_context& io) : bell_(io, asio::steady_timer::time_point::max()) {}

    void put(Letter letter) {
        if (letter_) return;
        letter_ = std::move(letter);
        bell_.cancel();
    }
    bool full() const { return letter_.has_value(); }

    asio::awaitable<Letter> take() {
        while (!letter_) co_await bell_.async_wait(asio::as_tuple(asio::use_awaitable));
        Letter letter = *std::move(letter_);
        letter_.reset();
        co_return letter;
    }

private:
    asio::steady_timer bell_; // never rings by itself
    std::optional<Letter> letter_;
};

} // namespace qm
