// players SCRIPT: lets people play from a script against a real server that is started for them. play_script.h explains
// the steps. Says what went wrong, with the server's log, and ends with 1; or says nothing and ends with 0.
#include <csignal>
#include <iostream>

#include "tools/play_script.h"

int main(int count, char** arguments) {
    if (count != 2) {
        std::cerr << "usage: players SCRIPT\n";
        return 2;
    }
    std::signal(SIGPIPE, SIG_IGN);
    try {
        const auto script = qm::read_file(arguments[1]);
        if (!script) throw std::runtime_error(std::string("there is no file ") + arguments[1]);
        qm::ServerProcess server;
        const std::string fault = qm::PlayScript(server).run(*script);
        if (fault.empty()) return 0;
        std::cerr << server.log() << "\n" << fault << "\n";
    } catch (const std::exception& error) {
        std::cerr << error.what() << "\n";
    }
    return 1;
}
