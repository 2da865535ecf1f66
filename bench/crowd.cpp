/*
 * Plays a crowd of paced clients against a running server, and single logins beside them. The
 * constructor of Crowd opens the connections; live() then gives each open one its turn, to act
 * once everybody is in the game and to read no more than its line could have brought.
 * wait_for_answers() drives the same loop, and the measurements gather in `counts`. come_and_go()
 * uses no Crowd object and ends by an atomic flag, so it can run on another thread.
 */
#include "crowd.h"

#include <fmt/format.h>

#include "tools/player_client.h"

namespace qm {
namespace {

constexpr double LINE_SPEED = 1e6;        // bytes a second that a line brings
constexpr double BURST = LINE_SPEED / 20; // more doesn't wait on the way
constexpr int SYSTEM_READS = 64 * 1024;   // or it would take in advance what the line can't bring yet
constexpr auto STEP_EVERY = std::chrono::milliseconds(250);

std::string reason_in(const json::object& answer) {
    const json::object* data = find_object(answer, "data");
    return data ? text_or(*data, "reason", "no reason") : "no answer";
}

} // namespace

std::vector<std::string> Crowd::names() {
    std::vector<std::string> names;
    for (int i = 0; i < SIZE; ++i) names.push_back(fmt::format("honest_{}", i));
    return names;
}

Crowd::Crowd(const MeasuredServer& server) : buffer_(16 * 1024) {
    const TlsContext context = make_client_context(server.certificate());
    for (int i = 0; i < SIZE; ++i) {
        // Even numbers share ROUTER. The odd ones end in 20 + i, from 21 to 39, so no two of them
        // meet.
        const std::string ip = i % 2 == 0 ? ROUTER : fmt::format("127.0.0.{}", 20 + i);
        auto walker = std::make_unique<Walker>(names()[static_cast<std::size_t>(i)], server, context, ip);
        ::setsockopt(walker->link.socket(), SOL_SOCKET, SO_RCVBUF, &SYSTEM_READS, sizeof SYSTEM_READS);
        walker->pastimes.emplace(i, names(), 1);
        players_.push_back({std::move(walker)});
    }
}

void Crowd::live(Tick now) {
    const double brought = std::chrono::duration<double>(now - start_).count() * LINE_SPEED;
    const bool all_are_here = is_in_game();
    for (auto& [walker, read] : players_) {
        if (walker->link.closed()) continue;
        try {
            if (all_are_here) walker->live(now, STEP_EVERY, chance_, counts);
        } catch (const std::exception&) { // the server takes nothing of him any more
            walker->link.close();
        }
        // Time in which he read nothing is lost beyond BURST: with 100,000 bytes read and 400,000
        // brought, `read` jumps to 350,000, and he may fetch some 50,000 now.
        read = std::max(read, brought - BURST);
        if (read < brought) {
            // The extra byte keeps a fraction from being cut down to a read of nothing. What it
            // overshoots is made up for, as he reads again only when `brought` has passed `read`.
            read += static_cast<double>(walker->read(buffer_, counts, static_cast<std::size_t>(brought - read) + 1));
        }
    }
}

void Crowd::wait_for_answers(std::chrono::seconds time) {
    const auto waits = [](const Player& player) {
        return player.walker->waits_for_answer() && !player.walker->link.closed();
    };
    for (const Player& player : players_) player.walker->ask();
    const Tick end = tick_now() + time;
    live_until([&] { return tick_now() > end || std::ranges::none_of(players_, waits); });
    // Those still waiting enter the figures with the full time; left out, the slowest answers
    // would make the server look faster.
    counts.echo_ms.insert(counts.echo_ms.end(), static_cast<std::size_t>(std::ranges::count_if(players_, waits)),
                          std::chrono::duration<double, std::milli>(time).count());
}

std::vector<std::string> visitors() {
    std::vector<std::string> names;
    for (int i = 0; i < 10; ++i) names.push_back(fmt::format("visitor_{}", i));
    return names;
}

Logins come_and_go(const MeasuredServer& server, const std::atomic<bool>& is_over) {
    const std::vector<std::string> names = visitors();
    constexpr std::chrono::milliseconds PATIENCE = 60s, BETWEEN = 1s;
    Logins logins;
    bool last = false;
    for (std::size_t i = 0; !last; ++i, std::this_thread::sleep_for(BETWEEN)) {
        // Read before the visit, not after it, so that one whole login still follows once the flag
        // is set.
        last = is_over;
        const Tick start = tick_now();
        try {
            // Connecting lies within the measured time, and a failure to connect counts as a
            // refusal like a failed login.
            PlayerClient visitor(server.port(), server.certificate(), Crowd::ROUTER);
            const json::object answer = visitor.log_in(names[i % names.size()], MeasuredServer::PASSWORD, PATIENCE);
            if (!bool_or(answer, "success", false)) throw std::runtime_error(reason_in(answer));
            logins.ms.push_back(std::chrono::duration<double, std::milli>(tick_now() - start).count());
        } catch (const std::exception& error) {
            ++logins.refused;
            logins.reason = error.what();
        }
    }
    return logins;
}

} // namespace qm
