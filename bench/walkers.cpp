// walkers --players N --steps-per-second R --seconds S [--maps M] [--play 1]
//
// N players walk about one map, or are spread over M, on real TLS connections to a server that is started for them, and
// everybody sees everybody on his map. With --play they also fight, chat, trade and report as in the story. Prints what
// that costs the server, and what the same bytes in the same portions cost when they only go through TLS: machines
// differ, the ratio between the two doesn't.
#include <fmt/format.h>
#include <sys/epoll.h>
#include <time.h>

#include <algorithm>
#include <atomic>
#include <csignal>
#include <iostream>
#include <thread>

#include "characters/snapshot.h"
#include "server/lines/outbox.h"
#include "walker.h"

namespace {

using namespace qm;

// The defaults hold for each option that isn't given; main() keeps the numbers above zero, which
// the divisions in walk() and measure() need.
struct Plan {
    int players = 500;
    double steps_per_second = 4;
    double seconds = 10;
    int maps = 1;
    bool play = false;
};

// Player i belongs to thread i % 6. bare_cores() shares out its receivers in the same way, so that
// both measurements have as many readers.
constexpr std::size_t THREADS = 6; // of those who read

// Only measure() moves this on; the threads in walk() look at it in each turn of their loop.
enum class Phase { arriving, walking, measured, over };

// The same name is the key of the character given to the server and the login of the walker, so
// both must come from here.
std::string name_of(int player) { return "walker_" + std::to_string(player); }

// One thread's share of the players.
Counts walk(const Plan& plan, const MeasuredServer& server, const TlsContext& context, int first,
            const std::atomic<Phase>& phase, std::atomic<int>& in_game) {
    // Each thread lists all players, not only its own, because pastimes are given everybody's
    // names.
    std::vector<std::string> names;
    for (int i = 0; i < plan.players; ++i) names.push_back(name_of(i));
    const int poll = ::epoll_create1(0);
    std::vector<std::unique_ptr<Walker>> walkers;
    std::vector<char> buffer(256 * 1024);
    std::array<epoll_event, 64> events;
    // Each thread has its own sequence of steps. The 1 is added because this generator treats the
    // seeds 0 and 1 alike, which would make two threads walk in step.
    std::minstd_rand chance(static_cast<unsigned>(first + 1));
    Counts counts;
    int next = first;
    Phase seen = Phase::arriving;
    while (phase != Phase::over) {
        // One player logs in per turn, so those who are already there are read from in between.
        if (next < plan.players) {
            auto& walker = walkers.emplace_back(std::make_unique<Walker>(name_of(next), server, context));
            if (plan.play) walker->pastimes.emplace(next, names, plan.maps);
            // The event carries the walker's address. It stays valid while the vector grows, since
            // the vector holds pointers and not the walkers themselves.
            epoll_event event{EPOLLIN, {.ptr = walker.get()}};
            ::epoll_ctl(poll, EPOLL_CTL_ADD, walker->link.socket(), &event);
            // Thread 2 thus takes the players 2, 8, 14 and so on.
            next += THREADS;
        }
        if (phase == Phase::measured && seen != Phase::measured) counts = {};
        seen = phase;

        // Doesn't wait while players are still to be connected. Later it sleeps for 1 ms at most,
        // so that steps fall due on time even when nothing arrives.
        const int count = ::epoll_wait(poll, events.data(), events.size(), next < plan.players ? 0 : 1);
        for (int i = 0; i < count; ++i) {
            auto* walker = static_cast<Walker*>(events[static_cast<std::size_t>(i)].data.ptr);
            const bool was_in = walker->in_game;
            walker->read(buffer, counts);
            // in_game of a walker is never taken back, so each one is counted once, however many
            // reads follow.
            if (walker->in_game && !was_in) ++in_game;
        }
        // Nobody walks or plays until measure() ends the arrivals; the threads only connect and
        // read.
        if (phase == Phase::arriving) continue;
        const Tick now = tick_now();
        // 4 steps a second give a pause of 250 ms.
        const auto pause =
            std::chrono::duration_cast<Tick::duration>(std::chrono::duration<double>(1 / plan.steps_per_second));
        for (const auto& walker : walkers) walker->live(now, pause, chance, counts);
    }
    ::close(poll);
    return counts;
}

// What the server's traffic costs when nothing is done but ciphering and sending: as many connections, portions of the
// same size at the same pace, and readers that sleep between them as clients do. Only the sender's time counts.
double bare_cores(const MeasuredServer& server, int connections, std::size_t portion, double writes_per_second,
                  double seconds) {
    // The server's own key and certificate are used, so the ciphering rests on the same ones as in
    // the real measurement.
    const std::string key = (server.folder() / "server.key").string();
    TlsListener listener(make_server_context(server.certificate(), key));
    const TlsContext context = make_client_context(server.certificate());
    std::vector<std::unique_ptr<TlsLink>> senders, receivers;
    for (int i = 0; i < connections; ++i) {
        // The connecting end needs a thread of its own while accept() takes the other end here.
        // Joining it in each turn means that only one thread at a time adds to receivers.
        std::thread guest([&] { receivers.push_back(std::make_unique<TlsLink>(listener.port(), context)); });
        senders.push_back(listener.accept());
        guest.join();
    }

    std::atomic<bool> done = false;
    std::vector<std::thread> readers;
    for (std::size_t part = 0; part < THREADS; ++part) {
        readers.emplace_back([&, part] {
            const int poll = ::epoll_create1(0);
            // Every reader has its own epoll and a fixed sixth of the receivers, so no link is
            // read by two threads.
            for (std::size_t i = part; i < receivers.size(); i += THREADS) {
                epoll_event event{EPOLLIN, {.ptr = receivers[i].get()}};
                ::epoll_ctl(poll, EPOLL_CTL_ADD, receivers[i]->socket(), &event);
            }
            std::vector<char> buffer(256 * 1024);
            std::array<epoll_event, 64> events;
            while (!done) {
                // Wakes after 10 ms even without data, or a reader would not notice `done` once
                // the sender has stopped.
                const int count = ::epoll_wait(poll, events.data(), events.size(), 10);
                for (int i = 0; i < count; ++i) {
                    auto* link = static_cast<TlsLink*>(events[static_cast<std::size_t>(i)].data.ptr);
                    while (link->read(buffer.data(), buffer.size()) > 0) continue;
                }
            }
            ::close(poll);
        });
    }

    // The CPU time of the calling thread alone. The readers' work is therefore left out, although
    // they run in the same process.
    const auto cpu = [] {
        timespec time{};
        ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) * 1e-9;
    };
    const std::string text(portion, 'x');
    const Tick start = tick_now();
    const auto passed = [start] { return std::chrono::duration<double>(tick_now() - start).count(); };
    const double cpu_before = cpu();
    std::size_t writes = 0;
    while (passed() < seconds) {
        // Counted from the start and not from the last turn, so a sleep that lasts too long is
        // made up for. With 500 connections at 50 writes a second, 100 writes are due after 4 ms.
        const auto due = static_cast<std::size_t>(passed() * writes_per_second * connections);
        // Goes round the connections, so that each gets its share at an even pace.
        for (; writes < due; ++writes) senders[writes % senders.size()]->write(text);
        std::this_thread::sleep_for(4ms);
    }
    // CPU seconds per second of real time: 1 s of work within 5 s is 0.2 cores.
    const double cores = (cpu() - cpu_before) / passed();
    done = true;
    for (std::thread& reader : readers) reader.join();
    return cores;
}

// Everybody stands on his map at once.
std::map<std::string, json::object> characters(const Plan& plan) {
    // Without --play a character consists only of its map and place. With it, those three replace
    // what the complete character had.
    std::map<std::string, json::object> all;
    for (int i = 0; i < plan.players; ++i) {
        json::object& character = all[name_of(i)];
        if (plan.play) character = to_dict(Pastimes::character(name_of(i)));
        character["map"] =
            plan.play ? Pastimes::map(i, plan.maps) : fmt::format("data/maps/field_{}.json", i % plan.maps);
        // Fills rows of 50, so player 57 stands at 7, 1. After 2,500 players the places begin
        // again.
        character["x"] = i % 50;
        character["y"] = i / 50 % 50;
    }
    return all;
}

int measure(const Plan& plan) {
    // The characters are handed over when the server starts, so each walker finds his own at the
    // login.
    MeasuredServer server({{"QM_NET_STATS_INTERVAL_S", "0"}}, characters(plan));
    // Taken before anybody connects, so that the difference later is due to the players.
    const double memory_before = server.memory_kb();

    const TlsContext context = make_client_context(server.certificate());
    std::atomic<Phase> phase = Phase::arriving;
    std::atomic<int> in_game = 0;
    std::vector<std::thread> threads;
    // Each thread writes its own element, and only when it ends. It may be read after that thread
    // is joined, not before.
    std::vector<Counts> parts(THREADS);
    for (std::size_t i = 0; i < THREADS; ++i) {
        threads.emplace_back([&, i] { parts[i] = walk(plan, server, context, static_cast<int>(i), phase, in_game); });
    }
    // Gives up waiting after two minutes. The measurement then goes on with those who came, but
    // the program returns 1.
    const Tick deadline = tick_now() + 120s;
    while (in_game < plan.players && tick_now() < deadline) std::this_thread::sleep_for(20ms);
    if (in_game < plan.players) std::cerr << "only " << in_game << " players came into the game\n";

    phase = Phase::walking;
    std::this_thread::sleep_for(5s); // until the greetings of so many are read
    phase = Phase::measured;
    const double cpu_before = server.cpu_seconds();
    const Tick start = tick_now();
    std::this_thread::sleep_for(std::chrono::duration<double>(plan.seconds));
    const double cpu = server.cpu_seconds() - cpu_before;
    // The time that has really passed is used, as a sleep can last longer than asked.
    const double time = std::chrono::duration<double>(tick_now() - start).count();
    // Read before the phase is over: when walk() returns, its walkers are gone, and with them
    // their connections.
    const double memory = server.memory_kb() - memory_before;
    phase = Phase::over;
    Counts all;
    for (std::size_t i = 0; i < THREADS; ++i) {
        threads[i].join();
        all.add(parts[i]);
    }
    // Ended before bare_cores() runs, so that it takes no processor time from it. The object
    // stays, because its folder and certificate are still needed.
    server.end(SIGKILL);

    // A busy connection is written to once in so much time, or with each line when those are rarer.
    const double busy = 1 / std::chrono::duration<double>(Outbox::GATHER).count();
    // 100,000 lines in 10 s for 100 players are 100 a second each. If that is more than `busy`,
    // lines are gathered, and `busy` is the number of writes.
    const double writes_per_second = std::min(busy, static_cast<double>(all.lines) / time / plan.players);
    // 200,000 bytes a second for each player in 50 writes a second make portions of 4,000 bytes.
    const auto portion =
        static_cast<std::size_t>(static_cast<double>(all.bytes) / time / plan.players / writes_per_second);
    // A portion of less than one byte is rounded down to 0, so at least one is sent.
    const double bare = bare_cores(server, plan.players, std::max<std::size_t>(portion, 1), writes_per_second, 5);
    fmt::print("players               {} on {} map(s), {} steps a second each\n", plan.players, plan.maps,
               plan.steps_per_second);
    fmt::print("steps                 {:.0f} a second sent, {:.0f} a second delivered, {:.1f} MB/s\n",
               static_cast<double>(all.steps) / time, static_cast<double>(all.moves) / time,
               static_cast<double>(all.bytes) / time / 1e6);
    fmt::print("each client gets      {:.1f} KB/s in {:.0f} lines\n",
               static_cast<double>(all.bytes) / time / plan.players / 1e3,
               static_cast<double>(all.lines) / time / plan.players);
    for (const auto& [type, size] : all.bytes_of) {
        const double share = static_cast<double>(size) / static_cast<double>(all.bytes);
        // Types below 2 % of the bytes are left out, so the shares printed needn't add up to 100.
        if (share >= 0.02) fmt::print("  {:<19} {:.0f} %\n", type, share * 100);
    }
    if (plan.play) fmt::print("fights                {:.1f} turns a second\n", static_cast<double>(all.turns) / time);
    fmt::print("server                {:.2f} cores, {:.2f} us a delivered line\n", cpu / time,
               cpu / static_cast<double>(all.lines) * 1e6);
    fmt::print("bare TLS              {:.2f} cores for the same bytes in portions of {}\n", bare, portion);
    // Both sides are in cores: 0.6 for the server against 0.2 for bare TLS gives 3.
    fmt::print("ratio                 {:.2f}\n", cpu / time / bare);
    fmt::print("memory                {:.0f} KB a player\n", memory / plan.players);
    fmt::print("echo                  {:.1f} ms median, {:.1f} ms 99 %, {:.1f} ms worst\n", all.echo(0.5),
               all.echo(0.99), all.echo(1));
    return in_game == plan.players ? 0 : 1;
}

} // namespace

int main(int count, char** arguments) {
    // Writing to a connection that the other side has closed would otherwise end the process by a
    // signal, without any error to handle.
    std::signal(SIGPIPE, SIG_IGN);
    Plan plan;
    for (int i = 1; i + 1 < count; i += 2) {
        const std::string option = arguments[i];
        // Text that isn't a number becomes 0, which the limits below raise to the least value
        // allowed.
        const double value = std::atof(arguments[i + 1]);
        if (option == "--players") {
            plan.players = std::max(1, static_cast<int>(value));
        } else if (option == "--steps-per-second") {
            // The limit keeps walk() from dividing by zero when it works out the pause.
            plan.steps_per_second = std::max(0.1, value);
        } else if (option == "--seconds") {
            plan.seconds = std::max(1.0, value);
        } else if (option == "--maps") {
            plan.maps = std::max(1, static_cast<int>(value));
        } else if (option == "--play") {
            plan.play = value != 0;
        } else {
            std::cerr << "unknown option " << option << "\n";
            return 2;
        }
    }
    try {
        return measure(plan);
    } catch (const std::exception& error) {
        std::cerr << error.what() << "\n";
        return 1;
    }
}
