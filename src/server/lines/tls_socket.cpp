#include "server/lines/tls_socket.h"

#include <linux/sockios.h>
#include <linux/tcp.h>
#include <netinet/in.h>
#include <openssl/err.h>
#include <sys/ioctl.h>
#include <sys/socket.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <stdexcept>

namespace qm {
namespace {

// OpenSSL reads on by itself for as long as the other side sends what is no data: new keys, or in an older TLS the wish
// for another handshake. Each such message takes two reads, and a long portion of data on a bad line some dozens.
constexpr int READS_AT_ONCE = 16, MOST_READS_WITHOUT_DATA = 400;

std::string last_error() {
    const unsigned long code = ERR_peek_last_error();
    ERR_clear_error();
    if (code == 0) return errno != 0 ? std::strerror(errno) : "closed";
    char text[256];
    ERR_error_string_n(code, text, sizeof text);
    return text;
}

TlsContext new_context(const SSL_METHOD* method) {
    TlsContext context(SSL_CTX_new(method), SSL_CTX_free);
    if (!context) throw std::runtime_error("TLS cannot be used: " + last_error());
    SSL_CTX_set_min_proto_version(context.get(), TLS1_2_VERSION);
    SSL_CTX_set_mode(context.get(), SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER |
                                        SSL_MODE_RELEASE_BUFFERS | SSL_MODE_AUTO_RETRY);
    return context;
}

} // namespace

TlsContext make_server_context(const std::string& certificate, const std::string& key) {
    TlsContext context = new_context(TLS_server_method());
    if (SSL_CTX_use_certificate_chain_file(context.get(), certificate.c_str()) != 1) {
        throw std::runtime_error("cannot use the certificate " + certificate + ": " + last_error());
    }
    if (SSL_CTX_use_PrivateKey_file(context.get(), key.c_str(), SSL_FILETYPE_PEM) != 1) {
        throw std::runtime_error("QM_TLS_KEY has to name the key of the certificate " + certificate + ", which " + key +
                                 " is not: " + last_error());
    }
    // Players stay for hours; tickets for a quick return would only cost each of them memory.
    SSL_CTX_set_num_tickets(context.get(), 0);
    SSL_CTX_set_session_cache_mode(context.get(), SSL_SESS_CACHE_OFF);
    return context;
}

TlsContext make_client_context(const std::string& trusted_certificate) {
    TlsContext context = new_context(TLS_client_method());
    if (SSL_CTX_load_verify_file(context.get(), trusted_certificate.c_str()) != 1) {
        throw std::runtime_error("cannot use the certificate " + trusted_certificate + ": " + last_error());
    }
    SSL_CTX_set_verify(context.get(), SSL_VERIFY_PEER, nullptr);
    return context;
}

TlsSocket::TlsSocket(int socket, const TlsContext& context, bool is_server) : socket_(socket) {
    if (!context) return;
    ssl_.reset(SSL_new(context.get()));
    if (!ssl_ || SSL_set_fd(ssl_.get(), socket) != 1)
        throw std::runtime_error("no TLS for a connection: " + last_error());
    BIO_set_callback_arg(SSL_get_rbio(ssl_.get()), reinterpret_cast<char*>(this));
    BIO_set_callback_ex(SSL_get_rbio(ssl_.get()), around_reading);
    if (is_server) {
        SSL_set_accept_state(ssl_.get());
    } else {
        SSL_set_connect_state(ssl_.get());
    }
}

// Is called before and after each operation on the socket, and may put a read off or end the line.
long TlsSocket::around_reading(BIO* socket, int operation, const char*, std::size_t, int, long, int result,
                               std::size_t*) {
    TlsSocket& self = *reinterpret_cast<TlsSocket*>(BIO_get_callback_arg(socket));
    if (operation == (BIO_CB_READ | BIO_CB_RETURN) && result > 0) ++self.reads_;
    if (operation != BIO_CB_READ || self.reads_ < std::min(self.turn_ends_, MOST_READS_WITHOUT_DATA)) return result;
    BIO_clear_retry_flags(socket);
    if (self.reads_ < MOST_READS_WITHOUT_DATA) BIO_set_retry_read(socket);
    return -1;
}

TlsSocket::State TlsSocket::state_after(int result) {
    switch (SSL_get_error(ssl_.get(), result)) {
        case SSL_ERROR_WANT_READ:
            return State::wants_read;
        case SSL_ERROR_WANT_WRITE:
            return State::wants_write;
        case SSL_ERROR_ZERO_RETURN:
            reason_ = "closed";
            return State::ended;
        default:
            reason_ = last_error();
            return State::ended;
    }
}

TlsSocket::State TlsSocket::plain_state(ssize_t result) {
    if (result < 0 && (errno == EAGAIN || errno == EWOULDBLOCK || errno == EINTR)) return State::wants_read;
    reason_ = result == 0 ? "closed" : std::strerror(errno);
    return State::ended;
}

TlsSocket::Outcome TlsSocket::handshake() {
    if (!ssl_) return {};
    ERR_clear_error();
    errno = 0;
    turn_ends_ = reads_ + READS_AT_ONCE;
    const int result = SSL_do_handshake(ssl_.get());
    return {result == 1 ? State::done : state_after(result), 0};
}

TlsSocket::Outcome TlsSocket::read(char* buffer, std::size_t size) {
    if (!ssl_) {
        const ssize_t count = ::recv(socket_, buffer, size, 0);
        if (count > 0) return {State::done, static_cast<std::size_t>(count)};
        return {plain_state(count), 0};
    }
    ERR_clear_error();
    errno = 0;
    std::size_t count = 0;
    turn_ends_ = reads_ + READS_AT_ONCE;
    const int result = SSL_read_ex(ssl_.get(), buffer, size, &count);
    if (result == 1) reads_ = 0;
    return {result == 1 ? State::done : state_after(result), count};
}

TlsSocket::Outcome TlsSocket::write(std::string_view bytes) {
    Outcome total;
    while (!bytes.empty()) {
        std::size_t count = 0;
        if (ssl_) {
            ERR_clear_error();
            errno = 0;
            const int result = SSL_write_ex(ssl_.get(), bytes.data(), bytes.size(), &count);
            if (result != 1) total.state = state_after(result);
        } else {
            const ssize_t result = ::send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL);
            if (result > 0) {
                count = static_cast<std::size_t>(result);
            } else if (total.state = plain_state(result); total.state == State::wants_read) {
                total.state = State::wants_write;
            }
        }
        total.bytes += count;
        bytes.remove_prefix(count);
        if (total.state != State::done) break;
    }
    return total;
}

std::int64_t TlsSocket::waiting() const {
    tcp_info line{};
    socklen_t size = sizeof line;
    if (::getsockopt(socket_, IPPROTO_TCP, TCP_INFO, &line, &size) != 0) return 0;
    // The sums of all that was ever sent and confirmed don't tell: what this machine refused to send counts in one
    // alone.
    int unconfirmed = 0;
    if (::ioctl(socket_, SIOCOUTQ, &unconfirmed) != 0) return 0;
    const std::int64_t on_its_way = unconfirmed - std::int64_t{line.tcpi_notsent_bytes};
    // Two packets may have arrived: the other side needn't say so at once.
    if (on_its_way <= 2 * std::int64_t{line.tcpi_snd_mss}) return line.tcpi_notsent_bytes;
    // What takes longer than on an empty line stands in queues for the rest of the time.
    const std::int64_t time = std::max(line.tcpi_rtt, 1U), least = std::min(line.tcpi_min_rtt, line.tcpi_rtt);
    return line.tcpi_notsent_bytes + on_its_way * (time - least) / time;
}

bool TlsSocket::has_heard() const { return ssl_ && BIO_number_read(SSL_get_rbio(ssl_.get())) > 0; }

void TlsSocket::say_goodbye() {
    ERR_clear_error();
    if (ssl_ && SSL_is_init_finished(ssl_.get())) SSL_shutdown(ssl_.get());
    ERR_clear_error();
}

} // namespace qm
