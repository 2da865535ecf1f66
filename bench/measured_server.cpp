/*
 * Starts a server on prepared accounts and characters, and reads from /proc what its process has
 * used so far. The two readings need the process to be running.
 */
#include "measured_server.h"

#include <fmt/format.h>

#include <sstream>

namespace qm {

MeasuredServer::MeasuredServer(Environment settings, const std::map<std::string, json::object>& characters)
    : ServerProcess(std::move(settings)) {
    // The server reads its files when it starts, so they are replaced between its end and a new
    // start.
    end(SIGTERM);
    json::object accounts;
    for (const auto& [name, character] : characters) {
        accounts[name] = PASSWORD;
        write_atomically(folder() / "players" / (name + ".json"), write_json(json::value(character)));
    }
    write_atomically(folder() / "users.json", write_json(json::value(accounts)));
    start();
}

double MeasuredServer::cpu_seconds() const {
    const std::string text = read_file(fmt::format("/proc/{}/stat", process())).value();
    // The program's name stands in brackets and may itself hold spaces or brackets, so counting
    // starts after the last one. Eleven fields on come the user and system times, in clock ticks.
    std::istringstream fields(text.substr(text.rfind(')') + 2));
    std::string skipped;
    for (int i = 0; i < 11; ++i) fields >> skipped;
    double user = 0, system = 0;
    fields >> user >> system;
    return (user + system) / static_cast<double>(::sysconf(_SC_CLK_TCK));
}

double MeasuredServer::memory_kb() const {
    std::istringstream status(read_file(fmt::format("/proc/{}/status", process())).value());
    for (std::string word; status >> word;) {
        if (word != "VmRSS:") continue;
        double size = 0;
        status >> size;
        return size;
    }
    return 0;
}

} // namespace qm
