/*
 * Sets up both ends of a TLS connection over loopback TCP. Either constructor of the link ends in
 * start(), which makes the socket non-blocking and finishes the handshake; write() and read() then
 * use the same TlsSocket, and wait() turns the state it reports into a poll(). A descriptor of -1
 * is the only mark of a closed link. Since a client's constructor and the listener's accept() both
 * block until the handshake is done, the two must run on different threads.
 */
#pragma once

#include <arpa/inet.h>
#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "base/clock.h"
#include "server/lines/tls_socket.h"

namespace qm {

// One end of a TLS connection on this machine, for tests and measurements. Writing waits until all is taken, reading
// never waits.
class TlsLink {
public:
    TlsLink(int port, const TlsContext& context, const std::string& own_ip = "127.0.0.1")
        : socket_(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        ::inet_pton(AF_INET, own_ip.c_str(), &address.sin_addr);
        // The port is still 0 here, so the kernel picks a free one.
        bool connected = ::bind(socket_, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0;
        ::inet_pton(AF_INET, "127.0.0.1", &address.sin_addr);
        address.sin_port = htons(static_cast<std::uint16_t>(port));
        connected = connected && ::connect(socket_, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0;
        if (!connected) {
            // No destructor runs for an object whose constructor throws, so the descriptor has to
            // be closed by hand.
            close();
            throw std::runtime_error("cannot reach the server at port " + std::to_string(port));
        }
        start(context, false);
    }
    // The other end, from a socket that was accepted.
    TlsLink(const TlsContext& context, int accepted) : socket_(accepted) { start(context, true); }
    ~TlsLink() { close(); }
    TlsLink(const TlsLink&) = delete;
    TlsLink& operator=(const TlsLink&) = delete;

    // Sends piece by piece, as much as the socket takes each time. The 20 seconds count from the
    // start and are checked only when a piece could not be finished. If the link closes on the
    // way, it returns without an exception and the rest stays unsent.
    void write(std::string_view bytes) {
        const Tick deadline = tick_now() + 20s;
        while (!bytes.empty() && !closed()) {
            const auto outcome = tls_->write(bytes);
            bytes.remove_prefix(outcome.bytes);
            if (outcome.state == TlsSocket::State::done) continue;
            if (tick_now() > deadline) throw std::runtime_error("the other end reads nothing");
            wait(outcome.state, 100ms);
        }
    }

    // How many bytes there were; 0 also at the end.
    std::size_t read(char* buffer, std::size_t size) {
        if (closed()) return 0;
        const auto outcome = tls_->read(buffer, size);
        // Bytes that came together with the end are still returned; only the next call gives 0.
        if (outcome.state == TlsSocket::State::ended) close();
        return outcome.bytes;
    }
    void wait_for_bytes(std::chrono::milliseconds time) { wait(TlsSocket::State::wants_read, time); }

    bool closed() const { return socket_ < 0; }
    int socket() const { return socket_; }
    // Without a goodbye, as when the cable is pulled.
    void close() {
        if (socket_ >= 0) ::close(socket_);
        socket_ = -1;
    }

private:
    // Comes after connect(), which therefore still blocks and gives a final result.
    void start(const TlsContext& context, bool is_server) {
        // TCP_NODELAY sends small records at once instead of holding them back for more data.
        const int on = 1;
        ::setsockopt(socket_, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
        ::fcntl(socket_, F_SETFL, O_NONBLOCK);
        tls_.emplace(socket_, context, is_server);
        const Tick deadline = tick_now() + 20s;
        while (!closed() && tick_now() < deadline) {
            const auto outcome = tls_->handshake();
            if (outcome.state == TlsSocket::State::done) return;
            // An ended handshake closes the link in here, which stops the loop before the
            // deadline.
            wait(outcome.state, 100ms);
        }
        const std::string reason = tls_->reason();
        close();
        throw std::runtime_error("no TLS connection: " + reason);
    }

    // Returns when the socket is ready or the time is up, without saying which; callers simply try
    // again.
    void wait(TlsSocket::State state, std::chrono::milliseconds time) {
        if (state == TlsSocket::State::ended) return close();
        pollfd descriptor{socket_, static_cast<short>(state == TlsSocket::State::wants_write ? POLLOUT : POLLIN), 0};
        ::poll(&descriptor, 1, static_cast<int>(time.count()));
    }

    int socket_;
    std::optional<TlsSocket> tls_;
};

class TlsListener {
public:
    // Port 0 lets the kernel choose a free port, and getsockname() reads back which one it was, so
    // tests can run side by side.
    explicit TlsListener(TlsContext context)
        : context_(std::move(context)), socket_(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        if (::bind(socket_, reinterpret_cast<sockaddr*>(&address), size) != 0 || ::listen(socket_, 16) != 0 ||
            ::getsockname(socket_, reinterpret_cast<sockaddr*>(&address), &size) != 0) {
            throw std::runtime_error("no free port");
        }
        port_ = ntohs(address.sin_port);
    }
    ~TlsListener() { ::close(socket_); }
    TlsListener(const TlsListener&) = delete;
    TlsListener& operator=(const TlsListener&) = delete;

    int port() const { return port_; }
    // Blocks until somebody connects, and then until the handshake is through.
    std::unique_ptr<TlsLink> accept() {
        return std::make_unique<TlsLink>(context_, ::accept4(socket_, nullptr, nullptr, SOCK_CLOEXEC));
    }

private:
    TlsContext context_;
    int socket_;
    int port_ = 0;
};

} // namespace qm
