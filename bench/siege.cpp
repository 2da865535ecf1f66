// siege [--attack NAME] [--seconds S]
//
// Twenty honest players live on a real server while strangers attack it from other addresses of this machine. Each
// attack has a server of its own. Prints what the honest ones notice: how long their steps and a login take, what they
// get to hear and who is thrown out, then what the attacker has reached beyond that.
#include <fmt/format.h>

#include <csignal>
#include <iostream>
#include <thread>

#include "attacks.h"
#include "characters/snapshot.h"
#include "crowd.h"

namespace {

using namespace qm;

struct Outcome {
    std::string_view attack;
    Counts heard;
    Logins logins;
    double seconds = 0, cpu_seconds = 0;
    std::ptrdiff_t thrown_out = 0;
    std::string reached;
};

std::map<std::string, json::object> characters() {
    std::map<std::string, json::object> all;
    for (const auto& names : {Crowd::names(), visitors(), names_in_attacks()}) {
        for (const std::string& name : names) {
            json::object& character = all[name] = to_dict(Pastimes::character(name));
            character["map"] = Pastimes::map(0, 1);
        }
    }
    return all;
}

Outcome stand(const Attack& attack, std::chrono::seconds time) {
    ServerProcess::Environment settings = settings_for_attacks();
    settings["QM_PASSWORD_ROUNDS"] = "600000"; // as on a server for strangers
    MeasuredServer server(settings, characters());

    Crowd crowd(server);
    const Tick deadline = tick_now() + 60s;
    crowd.live_until([&] { return crowd.is_in_game() || tick_now() > deadline; });
    if (!crowd.is_in_game()) throw std::runtime_error("not all honest players came into the game");
    const Tick settled = tick_now() + 2s;
    crowd.live_until([&] { return tick_now() > settled; });

    Outcome outcome{attack.name};
    crowd.counts = {};
    std::atomic<bool> attack_is_over = false;
    const Tick start = tick_now();
    const double cpu_before = server.cpu_seconds();
    std::thread life([&] {
        crowd.live_until([&] { return attack_is_over.load(); });
        crowd.wait_for_answers(100s);
    });
    std::thread door([&] { outcome.logins = come_and_go(server, attack_is_over); });
    try {
        outcome.reached = attack.run(server, start + time);
    } catch (const std::exception& error) {
        outcome.reached = fmt::format("(held off: {})", error.what());
    }
    attack_is_over = true;
    door.join();
    life.join();

    outcome.seconds = std::chrono::duration<double>(tick_now() - start).count();
    outcome.cpu_seconds = server.cpu_seconds() - cpu_before;
    outcome.heard = std::move(crowd.counts);
    outcome.thrown_out = crowd.thrown_out();
    return outcome;
}

void print_head() {
    fmt::print("{:<17} {:>21}  {:>13} {:>7}  {:>6}  {:>6}  {:>6}  {}\n", "", "echo of a step, ms", "login, ms", "",
               "KB/s", "server", "thrown", "");
    fmt::print("{:<17} {:>6} {:>6} {:>7}  {:>6} {:>6} {:>7}  {:>6}  {:>6}  {:>6}  {}\n", "attack", "median", "99 %",
               "worst", "median", "worst", "refused", "each", "cores", "out", "what else it reached");
}

void print(const Outcome& outcome) {
    std::vector<double> logins = outcome.logins.ms;
    std::ranges::sort(logins);
    if (logins.empty()) logins = {0};
    std::string reached = outcome.reached;
    if (outcome.logins.refused > 0) reached += fmt::format(" [honest login: {}]", outcome.logins.reason);
    fmt::print("{:<17} {:>6.1f} {:>6.1f} {:>7.1f}  {:>6.0f} {:>6.0f} {:>7}  {:>6.1f}  {:>6.2f}  {:>6}  {}\n",
               outcome.attack, outcome.heard.echo(0.5), outcome.heard.echo(0.99), outcome.heard.echo(1),
               logins[logins.size() / 2], logins.back(), outcome.logins.refused,
               static_cast<double>(outcome.heard.bytes) / outcome.seconds / Crowd::SIZE / 1e3,
               outcome.cpu_seconds / outcome.seconds, outcome.thrown_out, reached);
    std::fflush(stdout);
}

} // namespace

int main(int count, char** arguments) {
    std::signal(SIGPIPE, SIG_IGN);
    std::string_view only;
    std::chrono::seconds time = 15s;
    for (int i = 1; i < count; i += 2) {
        const std::string_view option = arguments[i];
        if (i + 1 < count && option == "--attack") {
            only = arguments[i + 1];
        } else if (i + 1 < count && option == "--seconds") {
            time = std::chrono::seconds(std::clamp(std::atoi(arguments[i + 1]), 1, 600));
        } else {
            std::cerr << "usage: siege [--attack NAME] [--seconds S]\n";
            return 2;
        }
    }
    try {
        print_head();
        bool any = false;
        for (const Attack& attack : attacks()) {
            if (!only.empty() && attack.name != only) continue;
            any = true;
            print(stand(attack, time));
        }
        if (any) return 0;
        std::cerr << "there is no attack " << only << "\n";
    } catch (const std::exception& error) {
        std::cerr << error.what() << "\n";
    }
    return 1;
}
