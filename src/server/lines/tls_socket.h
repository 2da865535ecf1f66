#pragma once

#include <openssl/ssl.h>

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>

namespace qm {

using TlsContext = std::shared_ptr<SSL_CTX>;

// Throws with the reason when certificate or key cannot be used.
TlsContext make_server_context(const std::string& certificate, const std::string& key);
// For clients; trusts whoever the certificate file names.
TlsContext make_client_context(const std::string& trusted_certificate);

// The cipher on a socket that never blocks. It talks to the socket itself instead of copying through buffers in
// between, which halves the memory of a connection and the time of a short write. Whoever owns the socket waits for it.
class TlsSocket {
public:
    // Without a context the bytes travel as they are.
    TlsSocket(int socket, const TlsContext& context, bool is_server);
    TlsSocket(const TlsSocket&) = delete;

    enum class State { done, wants_read, wants_write, ended };
    struct Outcome {
        State state = State::done;
        std::size_t bytes = 0;
    };
    Outcome handshake();
    // Ends soon, whatever comes. A line on which nothing but new keys arrives has ended.
    Outcome read(char* buffer, std::size_t size);
    // Takes as much as the socket does. After `wants_write` the next call must begin with the bytes not taken.
    Outcome write(std::string_view bytes);
    // How many of the bytes taken stand in a queue, in this system or in a router on the way.
    std::int64_t waiting() const;
    // Tells the other side that this was all.
    void say_goodbye();
    // Whether the other side has sent a byte of the cipher.
    bool has_heard() const;
    // Why the connection ended, for the log.
    const std::string& reason() const { return reason_; }

private:
    static long around_reading(BIO* socket, int operation, const char*, std::size_t, int, long, int result,
                               std::size_t*);
    State state_after(int result);
    State plain_state(ssize_t result);

    int socket_;
    int reads_ = 0;     // of the socket that brought something, since the last data came
    int turn_ends_ = 0; // at so many of them
    std::unique_ptr<SSL, decltype(&SSL_free)> ssl_{nullptr, SSL_free};
    std::string reason_;
};

} // namespace qm
