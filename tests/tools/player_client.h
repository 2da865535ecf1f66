#pragma once

#include <array>
#include <deque>
#include <optional>
#include <string>

#include "tools/tls_link.h"
#include "wire/wire.h"

namespace qm {

// One person at a real connection: sends packets, and waits for those that he expects.
class PlayerClient {
public:
    PlayerClient(int port, const std::string& certificate, const std::string& own_ip = "127.0.0.1")
        : link_(port, make_client_context(certificate), own_ip) {}

    void send(const json::object& packet) { link_.write(encode_packet(packet)); }
    void write(std::string_view bytes) { link_.write(bytes); }

    // Removes and returns the first packet that `fits`, among those that came before and those that come in time.
    template <class Fits>
    std::optional<json::object> expect_that(Fits&& fits, std::chrono::milliseconds time) {
        const Tick deadline = tick_now() + time;
        for (std::size_t seen = 0;;) {
            for (; seen < inbox_.size(); ++seen) {
                if (!fits(inbox_[seen])) continue;
                json::object packet = std::move(inbox_[seen]);
                inbox_.erase(inbox_.begin() + static_cast<std::ptrdiff_t>(seen));
                return packet;
            }
            if (!receive(deadline)) return std::nullopt;
        }
    }
    std::optional<json::object> expect(std::string_view type, std::chrono::milliseconds time = 5s) {
        return expect_that([type](const json::object& packet) { return text_or(packet, "type", "") == type; }, time);
    }

    // Whether the server ends the connection in time.
    bool sees_end(std::chrono::milliseconds time) {
        const Tick deadline = tick_now() + time;
        while (receive(deadline)) {
        }
        return link_.closed();
    }
    void forget() { inbox_.clear(); }
    const std::deque<json::object>& inbox() const { return inbox_; }

    // Registers, unless the name is there already, and logs in. Returns the answer to the login.
    json::object join(const std::string& name, const std::string& password) {
        send({{"type", "register"}, {"username", name}, {"password", password}});
        expect("register_result", 30s);
        return log_in(name, password);
    }
    json::object log_in(const std::string& name, const std::string& password, std::chrono::milliseconds time = 30s) {
        send({{"type", "login"}, {"username", name}, {"password", password}, {"version", "9999"}});
        return expect("login_result", time).value_or(json::object{{"success", false}});
    }

    void unplug() { link_.close(); }

private:
    // False when the time is over, or the connection.
    bool receive(Tick deadline) {
        if (link_.closed() || tick_now() >= deadline) return false;
        std::array<char, 65'536> buffer;
        const std::size_t count = link_.read(buffer.data(), buffer.size());
        if (count == 0 && !link_.closed()) {
            const auto rest = std::chrono::duration_cast<std::chrono::milliseconds>(deadline - tick_now());
            link_.wait_for_bytes(std::max(rest, 1ms));
        }
        lines_.feed(std::string_view(buffer.data(), count));
        while (auto line = lines_.next()) inbox_.push_back(decode_line(line->text, BadBytes::replace).packet);
        return true;
    }

    TlsLink link_;
    LineReader lines_{std::size_t{64} << 20};
    std::deque<json::object> inbox_;
};

} // namespace qm
