#include "net/connection.h"

#include <array>
#include <boost/asio/as_tuple.hpp>
#include <boost/asio/co_spawn.hpp>
#include <boost/asio/detached.hpp>
#include <boost/asio/experimental/awaitable_operators.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/ssl.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/asio/use_awaitable.hpp>
#include <boost/asio/write.hpp>
#include <future>
#include <optional>
#include <thread>

#include "base/log.h"

namespace qm {
namespace {

using asio::ip::tcp;
using Error = boost::system::error_code;
namespace ssl = asio::ssl;

constexpr auto AWAIT = asio::as_tuple(asio::use_awaitable);
constexpr auto FAREWELL = std::chrono::seconds(1);

// What is known of a name: why nobody knows it, or where it leads.
using Lookup = std::tuple<Error, tcp::resolver::results_type>;

// Trusts the configured certificates and what they have signed, and nobody else. nullptr for a line without encryption,
// where that is allowed.
std::shared_ptr<ssl::context> make_context(const NetworkSettings& settings) {
    auto context = std::make_shared<ssl::context>(ssl::context::tls_client);
    context->set_options(ssl::context::default_workarounds | ssl::context::no_sslv2 | ssl::context::no_sslv3 |
                         ssl::context::no_tlsv1 | ssl::context::no_tlsv1_1);
    context->set_verify_mode(ssl::verify_peer);
    // A host's own file often lacks the last one of the chain, since browsers have that. The time in a certificate says
    // nothing about whose it is, and would shut out whose clock is wrong.
    X509_VERIFY_PARAM_set_flags(SSL_CTX_get0_param(context->native_handle()),
                                X509_V_FLAG_PARTIAL_CHAIN | X509_V_FLAG_NO_CHECK_TIME);
    std::error_code ignored;
    if (fs::is_regular_file(settings.authority, ignored)) {
        context->load_verify_file(settings.authority.string());
    } else if (!settings.packed_authority.empty()) {
        context->add_certificate_authority(asio::buffer(settings.packed_authority));
    } else {
        const std::string missing = "[TLS][WARN] missing CA cert: " + settings.authority.string();
        if (settings.tls_required) throw std::runtime_error(missing);
        log_line("{}", missing);
        return nullptr;
    }
    return context;
}

constexpr std::string_view OTHER_NAME = "was made for another name";

// For a player who waits at the login form.
std::string in_words(const Error& error, const HostAddress& address) {
    if (error == asio::error::host_not_found || error == asio::error::host_not_found_try_again ||
        error == asio::error::no_data) {
        return fmt::format("Nobody knows the name {}.", address.host);
    }
    if (error == asio::error::connection_reset || error == asio::error::eof || error == ssl::error::stream_truncated) {
        return "The server hangs up at once. It may have banned this address.";
    }
    if (error == asio::error::connection_refused) return "No server runs there, or its port isn't let through.";
    if (error == asio::error::timed_out) return "It doesn't answer.";
    return error.message();
}

// How much it tells that an address can't be reached: a refusal is an answer, and silence at least has a way to it.
// Many lines have none to addresses of one kind.
int weight_of(const Error& fault) {
    return fault == asio::error::connection_refused ? 2 : fault == asio::error::timed_out ? 1 : 0;
}

std::string explain_distrust(const HostAddress& address, std::string_view fault, const NetworkSettings& settings) {
    return fmt::format(
        "The certificate of {}:{} {}. This client trusts {}. QM_TLS_CA names the server.crt that the host hands out, "
        "and QM_SERVER_HOST one of the names that he gave to ./serve.",
        address.host, address.port, fault, settings.trusted());
}

} // namespace

// Lives as long as an operation on it runs, which may be longer than the connection that began it.
struct Connection::Line : std::enable_shared_from_this<Line> {
    Line(asio::io_context& io, std::shared_ptr<ssl::context> trusted, std::size_t line_limit)
        : context(std::move(trusted)), socket(io), timer(io), lines(line_limit) {
        if (context) tls.emplace(socket, *context);
    }

    asio::awaitable<std::string> connect(HostAddress address, const NetworkSettings& settings);
    asio::awaitable<Lookup> look_up(HostAddress address);
    asio::awaitable<Error> reach(const tcp::resolver::results_type& places, Tick::duration time_for_each);
    asio::awaitable<std::tuple<Error, std::size_t>> read();
    asio::awaitable<std::tuple<Error, std::size_t>> write();
    asio::awaitable<void> read_all(std::weak_ptr<Events> events);
    asio::awaitable<void> write_all();
    void hand_on(LineReader::Line line, Events& events);

    void start(std::weak_ptr<Events> events) {
        open = true;
        heard = tick_now();
        asio::co_spawn(
            socket.get_executor(), [self = shared_from_this(), events] { return self->read_all(events); },
            asio::detached);
    }
    void send(const json::object& packet) {
        waiting += encode_packet(packet);
        if (std::exchange(writing, true)) return;
        asio::co_spawn(
            socket.get_executor(), [self = shared_from_this()] { return self->write_all(); }, asio::detached);
    }
    void stop() {
        stopped = true;
        Error ignored;
        socket.close(ignored);
    }
    void end() {
        open = false;
        stop();
        timer.cancel();
    }

    std::shared_ptr<ssl::context> context;
    tcp::socket socket;
    std::optional<ssl::stream<tcp::socket&>> tls;
    asio::steady_timer timer; // while connecting: the patience; while ending: what the last waits for
    std::array<char, 65'536> buffer;
    LineReader lines;
    std::string waiting, sending;
    std::string distrust; // what is wrong with the server's certificate
    bool open = false, writing = false, timed_out = false, stopped = false;
    Tick heard; // when something last came
};

// Returns why it failed, or nothing.
asio::awaitable<std::string> Connection::Line::connect(HostAddress address, const NetworkSettings& settings) {
    timer.expires_after(settings.connect_timeout);
    timer.async_wait([self = weak_from_this()](Error cancelled) {
        const auto line = self.lock();
        if (cancelled || !line) return;
        line->timed_out = true;
        line->stop();
    });
    const auto explain = [&](const Error& error) {
        if (distrust == OTHER_NAME) return fmt::format("The server wasn't started for the name {}.", address.host);
        if (!distrust.empty()) return std::string("Its certificate isn't the one that this game knows.");
        return in_words(timed_out ? asio::error::timed_out : error, address);
    };

    const auto [unknown, places] = co_await look_up(address);
    if (unknown || timed_out) co_return explain(unknown);
    // A slow line answers within that, and two silent addresses still leave time for the one that works.
    const Error unreachable = co_await reach(places, settings.connect_timeout / 3);
    if (unreachable || timed_out) co_return explain(unreachable);

    if (tls) {
        SSL_set_tlsext_host_name(tls->native_handle(), address.host.c_str());
        tls->set_verify_callback([this, host = address.host](bool is_signed, ssl::verify_context& certificate) {
            if (ssl::host_name_verification(host)(is_signed, certificate)) return true;
            distrust =
                is_signed
                    ? std::string(OTHER_NAME)
                    : fmt::format("is unknown ({})",
                                  X509_verify_cert_error_string(X509_STORE_CTX_get_error(certificate.native_handle())));
            return false;
        });
        const auto [untrusted] = co_await tls->async_handshake(ssl::stream_base::client, AWAIT);
        if (untrusted || timed_out) co_return explain(untrusted);
    }
    timer.cancel();

    Error ignored;
    socket.set_option(tcp::no_delay(settings.tcp_nodelay), ignored);
    socket.set_option(tcp::socket::keep_alive(settings.tcp_keepalive), ignored);
    if (settings.tcp_sndbuf > 0) socket.set_option(tcp::socket::send_buffer_size(settings.tcp_sndbuf), ignored);
    if (settings.tcp_rcvbuf > 0) socket.set_option(tcp::socket::receive_buffer_size(settings.tcp_rcvbuf), ignored);
    co_return std::string();
}

// A lookup can't be broken off, and takes half a minute where nobody answers it. So each has a thread of its own, and
// neither the next attempt nor the end of the program waits for that.
asio::awaitable<Lookup> Connection::Line::look_up(HostAddress address) {
    std::packaged_task<Lookup()> task([address = std::move(address)] {
        asio::io_context io;
        Error unknown;
        auto places = tcp::resolver(io).resolve(address.host, std::to_string(address.port), unknown);
        return Lookup(unknown, std::move(places));
    });
    std::future<Lookup> answer = task.get_future();
    std::thread(std::move(task)).detach();
    asio::steady_timer pause(socket.get_executor());
    while (!stopped && answer.wait_for(0s) != std::future_status::ready) {
        pause.expires_after(5ms);
        co_await pause.async_wait(AWAIT);
    }
    co_return stopped ? Lookup(asio::error::operation_aborted, {}) : answer.get();
}

// Of a name's addresses one may lead into a firewall that swallows everything, so each has only its share of the time.
asio::awaitable<Error> Connection::Line::reach(const tcp::resolver::results_type& places,
                                               Tick::duration time_for_each) {
    using namespace asio::experimental::awaitable_operators;
    Error fault;
    for (const tcp::endpoint place : places) {
        asio::steady_timer end(socket.get_executor(), time_for_each);
        const auto first = co_await (socket.async_connect(place, AWAIT) || end.async_wait(AWAIT));
        const Error failure = first.index() == 0 ? std::get<0>(std::get<0>(first)) : asio::error::timed_out;
        if (!failure || stopped) co_return failure;
        if (!fault || weight_of(failure) > weight_of(fault)) fault = failure;
        Error ignored;
        socket.close(ignored);
    }
    co_return fault;
}

asio::awaitable<std::tuple<Error, std::size_t>> Connection::Line::read() {
    if (tls) co_return co_await tls->async_read_some(asio::buffer(buffer), AWAIT);
    co_return co_await socket.async_read_some(asio::buffer(buffer), AWAIT);
}

asio::awaitable<std::tuple<Error, std::size_t>> Connection::Line::write() {
    if (tls) co_return co_await asio::async_write(*tls, asio::buffer(sending), AWAIT);
    co_return co_await asio::async_write(socket, asio::buffer(sending), AWAIT);
}

asio::awaitable<void> Connection::Line::read_all(std::weak_ptr<Events> events) {
    const auto self = shared_from_this();
    while (true) {
        const auto [error, count] = co_await read();
        heard = tick_now();
        lines.feed(std::string_view(buffer.data(), count));
        // A handler may close the connection, or end the program's part of it.
        const auto next = [&, ended = bool(error)] {
            auto line = lines.next();
            return line || !ended ? line : lines.rest(); // the last one needs no line feed
        };
        while (auto line = next()) {
            const auto listener = events.lock();
            if (!open || !listener) break;
            hand_on(*std::move(line), *listener);
        }
        if (!error) continue;
        const bool was_open = open;
        end();
        const auto listener = events.lock();
        if (was_open && listener)
            listener->lost(error == asio::error::eof ? "the server has closed it" : error.message());
        co_return;
    }
}

void Connection::Line::hand_on(LineReader::Line line, Events& events) {
    if (line.too_long && events.too_long) return events.too_long();
    if (line.too_long) return log_line("[NET][ERR] a packet from the server is too long");
    DecodedLine decoded = decode_line(line.text, BadBytes::replace);
    if (decoded.kind == DecodedLine::Kind::packet) {
        events.packet(decoded.packet);
    } else if (decoded.kind != DecodedLine::Kind::blank) {
        if (events.unreadable) return events.unreadable(decoded.error);
        log_line("[NET][ERR] malformed JSON from server: {}: {}", decoded.error, line.text.substr(0, 200));
    }
}

asio::awaitable<void> Connection::Line::write_all() {
    const auto self = shared_from_this();
    while (!waiting.empty()) {
        sending.clear();
        sending.swap(waiting);
        const auto [error, count] = co_await write();
        if (!error) continue;
        waiting.clear(); // the reader notices too, and tells
        break;
    }
    sending = {};
    writing = false;
    timer.cancel();
}

Connection::Connection(asio::io_context& io, Events events, std::size_t line_limit)
    : io_(io), events_(std::make_shared<Events>(std::move(events))), line_limit_(line_limit) {}

Connection::~Connection() { close(); }

bool Connection::is_open() const { return line_ && line_->open; }

Tick::duration Connection::silence() const { return is_open() ? tick_now() - line_->heard : Tick::duration(0); }

bool Connection::is_encrypted() const { return is_open() && line_->tls; }

asio::awaitable<std::string> Connection::open(const NetworkSettings& settings) {
    close();
    std::string reason = "no host is configured";
    std::shared_ptr<ssl::context> context;
    try {
        context = make_context(settings);
    } catch (const std::exception& error) {
        reason = error.what();
        log_line("[NET][CONNECT][ERR] {}", reason);
        co_return reason;
    }
    for (const HostAddress& address : settings.hosts) {
        const auto line = std::make_shared<Line>(io_, context, line_limit_);
        line_ = line;
        const std::string fault = co_await line->connect(address, settings);
        if (line_ != line) co_return std::string("it was given up");
        if (fault.empty()) {
            host_ = address;
            if (address.host != settings.hosts.front().host) {
                log_line("[NET][CONNECT] failover active -> {}:{}", address.host, address.port);
            }
            line->start(events_);
            co_return fault;
        }
        if (address == settings.hosts.front()) reason = fault; // the others may be of use only elsewhere
        if (line->distrust.empty()) {
            log_line("[NET][CONNECT][WARN] {}:{} failed: {}", address.host, address.port, fault);
        } else if (const std::string advice = explain_distrust(address, line->distrust, settings);
                   told_.insert(advice).second) {
            log_line("[TLS][ERR] {}", advice);
        }
        line->end();
    }
    line_.reset();
    co_return reason;
}

bool Connection::send(const json::object& packet) {
    if (!is_open()) return false;
    line_->send(packet);
    return true;
}

asio::awaitable<void> Connection::finish() {
    const auto line = line_;
    if (!is_open()) co_return close();
    line_.reset();
    // From here on, nobody hears of its packets.
    line->open = false;
    line->timer.expires_after(FAREWELL);
    if (line->writing) co_await line->timer.async_wait(AWAIT);

    // The server reads all of it before it sees the end, and then ends too.
    Error ignored;
    line->socket.shutdown(tcp::socket::shutdown_send, ignored);
    while (line->socket.is_open() && line->timer.expiry() > std::chrono::steady_clock::now()) {
        const auto [stopped] = co_await line->timer.async_wait(AWAIT);
        if (!stopped) break;
    }
    line->end();
}

void Connection::close() {
    if (line_) line_->end();
    line_.reset();
}

} // namespace qm
