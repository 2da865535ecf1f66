#include "server/listener.h"

#include <sys/resource.h>

#include <boost/asio/as_tuple.hpp>
#include <boost/asio/awaitable.hpp>
#include <boost/asio/co_spawn.hpp>
#include <boost/asio/detached.hpp>
#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/post.hpp>
#include <boost/asio/signal_set.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/asio/use_awaitable.hpp>

#include <algorithm>
#include <climits>
#include <csignal>

#include "base/expiring_map.h"
#include "base/log.h"
#include "server/common/address.h"
#include "server/lines/tls_socket.h"
#include "server/reception.h"
#include "wire/wire.h"

namespace qm {
namespace {

namespace asio = boost::asio;
using asio::ip::tcp;
using Error = boost::system::error_code;

constexpr auto QUIETLY = asio::as_tuple(asio::use_awaitable);
constexpr auto HANDSHAKE_TIME = std::chrono::seconds(10);
constexpr auto UPDATE_EVERY = std::chrono::milliseconds(100);
// One connection reads at most this much, and is worked for at most this long, before the others have their turn.
constexpr std::size_t READ_BYTES = 16 * 1024;
constexpr auto TURN = std::chrono::milliseconds(1);
constexpr int MODEST_BYTES = 20 * 1024; // of a download on its way; the system counts them twice

std::string text_of(const tcp::endpoint& peer) { return fmt::format("{}:{}", peer.address().to_string(), peer.port()); }

// Tells the log of handshakes that failed. A client with the wrong certificate tries again every second.
class FailedHandshakes {
public:
    void note(const std::string& ip, std::string_view reason, Tick now) {
        if (told_.find(ip, now)) return;
        told_.put(ip, true, now);
        log_line(
            "[TLS][WARN] The handshake with {} failed: {}. A player needs this server's certificate, and a name that "
            "it was made for.",
            ip, reason);
    }

private:
    ExpiringMap<std::string, bool, Tick> told_{std::chrono::minutes(1)};
};

// One client's socket and the coroutine that reads it.
class Connection : public std::enable_shared_from_this<Connection> {
public:
    Connection(tcp::socket socket, const TlsContext& tls, Reception& reception, Outbox& outbox)
        : socket_(std::move(socket)),
          tls_(socket_.native_handle(), tls, true),
          reception_(reception),
          outbox_(outbox),
          timer_(socket_.get_executor()) {}

    asio::awaitable<void> serve(FailedHandshakes& failures) {
        const auto self = shared_from_this();
        Error gone;
        const tcp::endpoint peer = socket_.remote_endpoint(gone);
        const std::string ip = counted_address(peer.address().to_string());
        if (gone || !reception_.admits(ip, tick_now())) co_return close();
        const auto handshake = reception_.begins_handshake(ip, [weak = weak_from_this()] {
            if (const auto connection = weak.lock()) connection->close();
        });
        const bool is_safe = co_await shake_hands();
        reception_.ends_handshake(handshake);
        if (!is_safe) {
            // Who only looks whether the port is open has tried nothing.
            if (tls_.has_heard())
                failures.note(ip, tls_.reason().empty() ? "it took too long" : tls_.reason(), tick_now());
            co_return close();
        }
        id_ = reception_.connected(std::make_unique<Way>(self), ip, text_of(peer), Moment::now());
        if (!id_) co_return close();

        while (co_await receive()) {
            Tick turn_ends = tick_now() + TURN;
            while (auto line = next_line()) {
                if (line->too_long) {
                    reception_.refuse(id_, "its line is too long");
                    break;
                }
                reception_.received(id_, line->text, Moment::now());
                while (!closed_ && !reception_.may_speak(id_)) co_await sleep();
                if (tick_now() >= turn_ends) {
                    co_await let_others_speak();
                    turn_ends = tick_now() + TURN;
                }
                if (closed_) break;
            }
            co_await let_others_speak();
        }
        if (const auto rest = lines_.rest(); rest && !closed_)
            reception_.received(id_, rest->text, Moment::now(), false);
        close();
        reception_.disconnected(id_, Moment::now());
    }

private:
    // What the game sees of the connection.
    class Way : public Channel {
    public:
        explicit Way(std::shared_ptr<Connection> connection) : connection_(std::move(connection)) {}
        std::size_t write(std::string_view bytes) override { return connection_->write(bytes); }
        std::int64_t waiting() const override { return connection_->tls_.waiting(); }
        void close() override { connection_->close(); }
        void wake_reader() override { connection_->timer_.cancel(); }
        void be_modest() override {
            Error ignored;
            connection_->socket_.set_option(asio::socket_base::send_buffer_size(MODEST_BYTES), ignored);
        }

    private:
        std::shared_ptr<Connection> connection_;
    };

    asio::awaitable<bool> shake_hands() {
        timer_.expires_after(HANDSHAKE_TIME);
        timer_.async_wait([self = shared_from_this()](Error cancelled) {
            if (!cancelled) self->close();
        });
        while (!closed_) {
            const auto outcome = tls_.handshake();
            if (outcome.state == TlsSocket::State::done) break;
            if (!co_await ready(outcome.state)) break;
        }
        timer_.cancel();
        timer_.expires_at(Tick::max());
        co_return !closed_;
    }

    asio::awaitable<bool> ready(TlsSocket::State state) {
        if (state == TlsSocket::State::ended) {
            close();
            co_return false;
        }
        const auto what = state == TlsSocket::State::wants_write ? tcp::socket::wait_write : tcp::socket::wait_read;
        const auto [error] = co_await socket_.async_wait(what, QUIETLY);
        co_return !error && !closed_;
    }

    // False at the end of the stream.
    asio::awaitable<bool> receive() {
        static thread_local std::array<char, READ_BYTES> buffer;
        while (!closed_) {
            const auto outcome = tls_.read(buffer.data(), buffer.size());
            if (outcome.state == TlsSocket::State::done) {
                lines_.feed(std::string_view(buffer.data(), outcome.bytes));
                co_return true;
            }
            if (outcome.state == TlsSocket::State::ended) co_return false;
            if (!co_await ready(outcome.state)) co_return false;
        }
        co_return false;
    }

    // All that waits for its turn comes before whatever this connection does next.
    asio::awaitable<void> let_others_speak() { return asio::post(socket_.get_executor(), asio::use_awaitable); }

    std::optional<LineReader::Line> next_line() {
        lines_.limit_to(reception_.longest_line(id_));
        return lines_.next();
    }

    // Until `wake_reader`, or the end.
    asio::awaitable<void> sleep() { co_await timer_.async_wait(QUIETLY); }

    // When the other end is gone, his last lines may still wait to be read. The reader ends the connection after them.
    std::size_t write(std::string_view bytes) {
        if (unheard_) return bytes.size();
        const auto outcome = tls_.write(bytes);
        unheard_ = outcome.state == TlsSocket::State::ended;
        if (unheard_) return bytes.size();
        if (outcome.state != TlsSocket::State::done) {
            socket_.async_wait(tcp::socket::wait_write, [self = shared_from_this()](Error error) {
                if (!error && !self->closed_) self->outbox_.writable(self->id_, tick_now());
            });
        }
        return outcome.bytes;
    }

    void close() {
        if (closed_) return;
        closed_ = true;
        tls_.say_goodbye();
        Error ignored;
        socket_.close(ignored);
        timer_.cancel();
    }

    tcp::socket socket_;
    TlsSocket tls_;
    Reception& reception_;
    Outbox& outbox_;
    LineReader lines_;
    asio::steady_timer timer_; // limits the handshake; afterwards never rings, but is cancelled to wake the reader
    SessionId id_;
    bool closed_ = false;
    bool unheard_ = false; // a write has failed: nothing is sent any more
};

TlsContext make_context(const ServerSettings& settings, const fs::path& folder) {
    const fs::path certificate = settings.tls_cert.empty() ? folder / "certs/server.crt" : fs::path(settings.tls_cert);
    const fs::path key = settings.tls_key.empty() ? folder / "certs/server.key" : fs::path(settings.tls_key);
    if (!fs::exists(certificate) || !fs::exists(key)) {
        const auto message =
            fmt::format("[TLS][WARN] missing cert/key: cert={} key={}", certificate.string(), key.string());
        if (settings.tls_required) {
            throw std::runtime_error(message + ". ./serve makes both; QM_TLS_CERT and QM_TLS_KEY can name others.");
        }
        log_line("{}", message);
        log_line("[TLS] disabled (plain TCP)");
        return nullptr;
    }
    log_line("[TLS] enabled cert={} key={}", certificate.string(), key.string());
    return make_server_context(certificate.string(), key.string());
}

tcp::acceptor open_port(asio::io_context& io, const ServerSettings& settings) {
    Error no_address;
    const auto address = asio::ip::make_address(settings.host, no_address);
    if (no_address) {
        throw std::runtime_error("QM_LISTEN_HOST must be an address such as 0.0.0.0, not " + settings.host);
    }
    if (settings.port > UINT16_MAX) {
        throw std::runtime_error(fmt::format("QM_LISTEN_PORT must be below 65536, not {}", settings.port));
    }
    try {
        return {io, {address, static_cast<std::uint16_t>(settings.port)}};
    } catch (const boost::system::system_error& error) {
        throw std::runtime_error(
            fmt::format("cannot listen on {}:{}: {}", settings.host, settings.port, error.code().message()));
    }
}

// Each connection is an open file, and the usual limit is meant for programs with few of them. Returns how many
// connections there may be, so that characters can still be saved when all are taken.
int raise_connection_limit() {
    constexpr rlim_t FOR_FILES = 64;
    rlimit files{};
    if (::getrlimit(RLIMIT_NOFILE, &files) != 0) return INT_MAX;
    files.rlim_cur = files.rlim_max;
    if (::setrlimit(RLIMIT_NOFILE, &files) != 0) ::getrlimit(RLIMIT_NOFILE, &files);
    return static_cast<int>(std::clamp<rlim_t>(files.rlim_cur, 2 * FOR_FILES, INT_MAX) - FOR_FILES);
}

} // namespace

struct Listener::Parts {
    Parts(const ServerSettings& settings, const ServerFolders& folders)
        : tls(make_context(settings, folders.program)),
          acceptor(open_port(io, settings)),
          flush_timer(io),
          signals(io),
          game(settings, folders,
               Loop{[this](std::function<void()> task) { asio::post(io, std::move(task)); },
                    [this](Tick when) { wake(when); }},
               Moment::now()) {}

    void set_up(tcp::socket& socket) const {
        Error ignored; // each is only an improvement
        socket.non_blocking(true, ignored);
        socket.set_option(tcp::no_delay(game.settings.tcp_nodelay), ignored);
        socket.set_option(asio::socket_base::keep_alive(game.settings.tcp_keepalive), ignored);
        const auto size = [](std::int64_t bytes) { return static_cast<int>(std::min<std::int64_t>(bytes, INT32_MAX)); };
        if (const auto bytes = game.settings.tcp_sndbuf; bytes > 0) {
            socket.set_option(asio::socket_base::send_buffer_size(size(bytes)), ignored);
        }
        if (const auto bytes = game.settings.tcp_rcvbuf; bytes > 0) {
            socket.set_option(asio::socket_base::receive_buffer_size(size(bytes)), ignored);
        }
    }

    asio::awaitable<void> accept() {
        while (true) {
            auto [error, socket] = co_await acceptor.async_accept(QUIETLY);
            if (error == asio::error::operation_aborted) co_return;
            // The system gives the lowest free number.
            if (!error && socket.native_handle() >= most_connections) {
                error = asio::error::no_descriptors;
                socket.close();
            }
            if (error) {
                // Usually there are no more files to be had; others must leave first.
                log_line("[ACCEPT][WARN] {}", error.message());
                asio::steady_timer pause(io, std::chrono::milliseconds(200));
                co_await pause.async_wait(QUIETLY);
                continue;
            }
            set_up(socket);
            guarded("[ACCEPT][WARN]", [&] {
                auto connection = std::make_shared<Connection>(std::move(socket), tls, reception, game.outbox);
                asio::co_spawn(
                    io, [this, connection] { return connection->serve(failed_handshakes); },
                    [](const std::exception_ptr& failure) {
                        if (failure) guarded("[CONNECT][ERR]", [&] { std::rethrow_exception(failure); });
                    });
            });
        }
    }

    asio::awaitable<void> keep_time() {
        asio::steady_timer timer(io);
        while (true) {
            timer.expires_after(UPDATE_EVERY);
            co_await timer.async_wait(QUIETLY);
            guarded("[UPDATE][ERR]", [&] { reception.update(Moment::now()); });
        }
    }

    // The flush comes after what is ready now, so that a moment's packets leave together.
    void wake(Tick when) {
        if (when == Tick{}) {
            if (!std::exchange(flush_posted, true)) {
                asio::post(io, [this] {
                    flush_posted = false;
                    reception.flush(tick_now());
                });
            }
        } else if (when < flush_at) {
            flush_at = when;
            flush_timer.expires_at(when);
            flush_timer.async_wait([this](Error cancelled) {
                if (cancelled) return;
                flush_at = Tick::max();
                reception.flush(tick_now());
            });
        }
    }

    asio::io_context io{1};
    const int most_connections = raise_connection_limit();
    TlsContext tls;
    tcp::acceptor acceptor;
    asio::steady_timer flush_timer;
    Tick flush_at = Tick::max();
    bool flush_posted = false;
    asio::signal_set signals;
    FailedHandshakes failed_handshakes;
    GameServer game;
    Reception reception{game, tick_now()};
};

Listener::Listener(const ServerSettings& settings, const ServerFolders& folders)
    : parts_(std::make_unique<Parts>(settings, folders)) {}
Listener::~Listener() = default;

GameServer& Listener::game() { return parts_->game; }
void Listener::stop() { parts_->io.stop(); }

bool Listener::run() {
    Parts& parts = *parts_;
    parts.signals.add(SIGINT);
    parts.signals.add(SIGTERM);
    // The end of its terminal, unless nohup lets it outlive that.
    struct sigaction hangup {};
    if (::sigaction(SIGHUP, nullptr, &hangup) == 0 && hangup.sa_handler != SIG_IGN) parts.signals.add(SIGHUP);
    parts.signals.async_wait([&parts](Error, int number) {
        log_line("[STOP] Told to end by signal {}; saving.", number);
        parts.io.stop();
    });
    asio::co_spawn(parts.io, parts.accept(), asio::detached);
    asio::co_spawn(parts.io, parts.keep_time(), asio::detached);
    parts.game.tell_community(BotPath::game_log, "Server listening on " + text_of(parts.acceptor.local_endpoint()));
    // All tasks of the game run here, and one that fails must not end it for everybody.
    while (!guarded("[TASK][ERR]", [&] { parts.io.run(); })) {
    }
    return parts.game.shut_down(Moment::now());
}

} // namespace qm
