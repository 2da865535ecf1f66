/*
 * Posts short texts as JSON to a bot over plain HTTP, without making the caller wait for the
 * network. A post only goes into the queue of the Courier, whose one thread takes the texts in
 * order and sends each through a new Exchange. The outcome becomes a log line, and a failed post
 * isn't tried again. At the end the queue first gets time to run empty; then give_up_ breaks off
 * the step that is still running.
 */
#include "server/realm/bot_bridge.h"

#include <boost/asio/connect.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/http/read.hpp>
#include <boost/beast/http/string_body.hpp>
#include <boost/beast/http/write.hpp>

#include <array>
#include <atomic>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>
#include <stdexcept>
#include <thread>

#include "base/clock.h"
#include "base/json.h"
#include "base/log.h"
#include "base/text.h"

namespace qm {
namespace {

namespace asio = boost::asio;
namespace http = boost::beast::http;
using asio::ip::tcp;
using Error = boost::system::error_code;

// Indexed by the value of BotPath, so the order here has to match that enum.
constexpr auto PATHS = std::to_array<std::string_view>({"game_log", "malformed", "playertransition", "logevent"});

constexpr std::size_t LONGEST_POST = 2000;        // characters
constexpr std::size_t LONGEST_ANSWER = 64 * 1024; // bytes that are read of one
constexpr std::size_t LOGGED_ANSWER = 200;
constexpr auto LOOK_UP_EVERY = 50ms; // from a post, to see whether the server ends

struct Address {
    std::string authority; // host and port as they were written
    std::string host, port;
    std::string base; // begins and ends with a slash
};

std::optional<Address> read_address(std::string_view url) {
    constexpr std::string_view SCHEME = "http://";
    if (!lower(url).starts_with(SCHEME) || url.find_first_of(" \t\r\n@?#") != std::string_view::npos) {
        return std::nullopt;
    }
    url.remove_prefix(SCHEME.size());
    const std::string authority(url.substr(0, url.find('/')));
    Address address{authority, authority, "80", std::string(url.substr(authority.size()))};
    if (!address.base.ends_with('/')) address.base += '/';
    // The last colon starts the port unless the text ends with a bracket: in "[::1]" it belongs to
    // the IPv6 address, while "[::1]:8080" has the port 8080.
    if (const std::size_t colon = authority.rfind(':'); colon != std::string::npos && !authority.ends_with(']')) {
        const std::int64_t port = as_int(json::value(authority.substr(colon + 1))).value_or(0);
        if (port < 1 || port > UINT16_MAX) return std::nullopt;
        address.host.resize(colon);
        address.port = std::to_string(port);
    }
    if (address.host.starts_with('[') && address.host.ends_with(']')) {
        address.host = address.host.substr(1, address.host.size() - 2);
    }
    return address.host.empty() ? std::nullopt : std::optional(address);
}

// One request and its answer on a connection of its own. All its steps share one deadline.
class Exchange {
public:
    explicit Exchange(const std::atomic<bool>& give_up) : give_up_(give_up) {}

    // Throws when the bot has not even told a status.
    http::response<http::string_body> run(const Address& address, const http::request<http::string_body>& request) {
        // This call blocks, and neither the deadline nor give_up_ cuts it short. The time it takes
        // still counts, since deadline_ was set when the Exchange was made.
        const auto places = tcp::resolver(io_).resolve(address.host, address.port);
        require(step([&](auto done) { asio::async_connect(socket_, places, done); }));
        require(step([&](auto done) { http::async_write(socket_, request, done); }));

        boost::beast::flat_buffer buffer(LONGEST_ANSWER);
        http::response_parser<http::string_body> parser;
        parser.body_limit(LONGEST_ANSWER);
        require(step([&](auto done) { http::async_read_header(socket_, buffer, parser, done); }));
        // Only the log wants the rest, and takes as much as there is.
        step([&](auto done) { http::async_read(socket_, buffer, parser, done); });
        return parser.release();
    }

private:
    static void require(Error error) {
        if (error) throw std::runtime_error(error.message());
    }

    // Starts one asynchronous operation and runs io_ until its handler has set the outcome,
    // looking up every 50 ms for give_up_ and the deadline.
    template <class Begin>
    Error step(Begin begin) {
        std::optional<Error> outcome;
        // Once a step has left the context without work it counts as stopped, and would run
        // nothing more without this.
        io_.restart();
        begin([&outcome](Error error, const auto&) { outcome = error; });
        while (!outcome && !give_up_ && tick_now() < deadline_) io_.run_one_for(LOOK_UP_EVERY);
        if (outcome) return *outcome;
        Error ignored;
        // Closing cancels the operation, but its handler still has to run before this returns: it
        // writes to outcome, which is a local variable here.
        socket_.close(ignored);
        io_.run(); // the step ends, and lets go of what it was given
        return asio::error::timed_out;
    }

    const std::atomic<bool>& give_up_;
    const Tick deadline_ = tick_now() + BotBridge::TIME_FOR_A_POST;
    asio::io_context io_{1};
    tcp::socket socket_{io_};
};

} // namespace

// Shared by the bridge and the thread. The mutex guards the queue, closing_ and finished_;
// give_up_ is atomic because the steps of an Exchange read it without the lock.
class BotBridge::Courier {
public:
    struct Post {
        BotPath path;
        std::string text;
    };

    explicit Courier(Address address) : address_(std::move(address)) {}

    void add(Post post) {
        const std::lock_guard lock(mutex_);
        // When the bot is slow or away, the oldest post makes room for the newest, so the queue
        // stays bounded.
        if (waiting_.size() >= MOST_WAITING) waiting_.pop_front();
        waiting_.push_back(std::move(post));
        changed_.notify_all();
    }

    void work() {
        while (const std::optional<Post> post = next()) {
            const std::string outcome = deliver(*post);
            if (!give_up_) write_log_line(outcome);
        }
    }

    // False when the thread is still busy, which only the search for a host's name can be.
    bool finish() {
        constexpr auto TO_GIVE_UP = 4 * LOOK_UP_EVERY;
        std::unique_lock lock(mutex_);
        closing_ = true;
        changed_.notify_all();
        // The thread still delivers what is queued during this first wait. The 200 ms kept back
        // for the second wait give a running step about four chances to see give_up_.
        changed_.wait_for(lock, TIME_AT_THE_END - TO_GIVE_UP, [this] { return finished_; });
        give_up_ = true;
        return changed_.wait_for(lock, TO_GIVE_UP, [this] { return finished_; });
    }

    std::thread thread;

private:
    std::optional<Post> next() {
        std::unique_lock lock(mutex_);
        changed_.wait(lock, [this] { return closing_ || !waiting_.empty(); });
        // Closing alone doesn't end the work: posts that still wait are handed out until give_up_
        // is set.
        if (waiting_.empty() || give_up_) {
            finished_ = true;
            changed_.notify_all();
            return std::nullopt;
        }
        Post post = std::move(waiting_.front());
        waiting_.pop_front();
        return post;
    }

    // Returns the line for the log.
    std::string deliver(const Post& post) const try {
        constexpr unsigned HTTP_1_1 = 11;
        const std::string target = address_.base + std::string(PATHS[static_cast<std::size_t>(post.path)]);
        http::request<http::string_body> request(http::verb::post, target, HTTP_1_1);
        request.set(http::field::host, address_.authority);
        request.set(http::field::content_type, "application/json");
        request.keep_alive(false);
        request.body() = write_json(json::object{{"message", post.text}});
        // Sets the content length from the body, so it has to come after it.
        request.prepare_payload();

        const auto answer = Exchange(give_up_).run(address_, request);
        if (answer.result() == http::status::ok) return "✅ Message sent to bot.";
        // The cut at 200 bytes may split a character, hence repair_utf8.
        return fmt::format("❌ Failed to send message: {} - {}", answer.result_int(),
                           repair_utf8(std::string_view(answer.body()).substr(0, LOGGED_ANSWER), ""));
    } catch (const std::exception& error) {
        // A failure ends as a log line, so the thread goes on with the next post.
        return fmt::format("🔥 Could not connect to bot: {}", error.what());
    }

    const Address address_;
    std::mutex mutex_;
    std::condition_variable changed_;
    std::deque<Post> waiting_;
    bool closing_ = false, finished_ = false;
    std::atomic<bool> give_up_ = false;
};

BotBridge::BotBridge(std::string_view url) {
    if (url.empty()) {
        log_line("[BOT][Skipping discord message] QM_BOT_BRIDGE_URL is empty, so no bot hears of anything.");
        return;
    }
    std::optional<Address> address = read_address(url);
    if (!address) throw std::runtime_error("QM_BOT_BRIDGE_URL must be an address such as http://127.0.0.1:8080/");
    courier_ = std::make_shared<Courier>(std::move(*address));
    // The thread gets its own share of the Courier, which keeps it alive when the destructor has
    // to detach.
    courier_->thread = std::thread([courier = courier_] { courier->work(); });
}

BotBridge::~BotBridge() {
    if (!courier_) return;
    if (courier_->finish()) {
        courier_->thread.join();
    } else {
        courier_->thread.detach();
    }
}

void BotBridge::post(BotPath path, std::string_view text) {
    // Without a courier, as after an empty URL, the text is dropped.
    if (courier_) courier_->add({path, std::string(first_characters(text, LONGEST_POST))});
}

} // namespace qm
