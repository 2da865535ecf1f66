#pragma once

#include <arpa/inet.h>
#include <openssl/ssl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>

namespace qm {

// Somebody on a TLS line of his own who changes its keys as often as he likes, which no client needs to do.
class KeyChanger {
public:
    KeyChanger(int port, const std::string& own_ip) : socket_(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        ::inet_pton(AF_INET, own_ip.c_str(), &address.sin_addr);
        bool connected = ::bind(socket_, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0;
        ::inet_pton(AF_INET, "127.0.0.1", &address.sin_addr);
        address.sin_port = htons(static_cast<std::uint16_t>(port));
        connected = connected && ::connect(socket_, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0;
        SSL_set_fd(ssl_.get(), socket_);
        if (!connected || SSL_connect(ssl_.get()) != 1) throw std::runtime_error("no TLS line to change keys on");
        out_ = BIO_new(BIO_s_mem());
        SSL_set0_wbio(ssl_.get(), out_);
    }
    ~KeyChanger() { ::close(socket_); }
    KeyChanger(const KeyChanger&) = delete;

    // Both return false when the server has ended the line.
    bool change_keys(int times) {
        for (int i = 0; i < times; ++i) {
            SSL_key_update(ssl_.get(), SSL_KEY_UPDATE_NOT_REQUESTED);
            SSL_do_handshake(ssl_.get());
        }
        return flush();
    }
    bool say(std::string_view bytes) {
        SSL_write(ssl_.get(), bytes.data(), static_cast<int>(bytes.size()));
        return flush();
    }

private:
    bool flush() {
        char* bytes = nullptr;
        auto left = static_cast<std::size_t>(BIO_get_mem_data(out_, &bytes));
        while (left > 0) {
            const ssize_t sent = ::send(socket_, bytes, left, MSG_NOSIGNAL);
            if (sent <= 0) return false;
            bytes += sent;
            left -= static_cast<std::size_t>(sent);
        }
        return BIO_reset(out_) == 1;
    }

    int socket_;
    std::unique_ptr<SSL_CTX, decltype(&SSL_CTX_free)> context_{SSL_CTX_new(TLS_client_method()), SSL_CTX_free};
    std::unique_ptr<SSL, decltype(&SSL_free)> ssl_{SSL_new(context_.get()), SSL_free};
    BIO* out_ = nullptr; // belongs to `ssl_`
};

} // namespace qm
