// The game server: one process without a command line. server.env.example names its settings.
#include <csignal>
#include <cstdlib>

#include "base/assets.h"
#include "base/log.h"
#include "rules/skilltree_catalog.h"
#include "server/common/kept_memory.h"
#include "server/common/log_writer.h"
#include "server/listener.h"

namespace {

// A pack that is there and can't be read ends the program.
void find_out_why_there_are_no_skills() {
    try {
        qm::Assets::find().read_bytes("skills.txt");
    } catch (const qm::AssetError& error) {
        if (error.fault != qm::AssetFault::not_found) throw;
    }
}

} // namespace

int main() {
    std::signal(SIGPIPE, SIG_IGN);
    qm::keep_freed_memory();
    const qm::LogWriter log(stdout);
    try {
        const qm::fs::path folder = qm::program_folders().back();
        qm::load_environment_file(folder);
        const qm::ServerSettings settings = qm::read_server_settings();
        const auto skills = qm::load_skilltree_catalog();
        if (skills->abilities.empty()) {
            find_out_why_there_are_no_skills();
            qm::log_line(
                "[SKILLTREE][SERVER][WARN] Catalog loaded with 0 abilities. source='{}'. Ensure server has skills.txt "
                "or "
                "data/skills.txt.",
                skills->source_path);
        } else {
            qm::log_line("[SKILLTREE][SERVER] catalog abilities={} source='{}'", skills->abilities.size(),
                         skills->source_path);
        }
        qm::Listener listener(settings, {folder, qm::find_data_root(settings, folder), "data"});
        return listener.run() ? EXIT_SUCCESS : EXIT_FAILURE;
    } catch (const std::exception& error) {
        qm::log_line("[START][ERR] {}", error.what());
        return EXIT_FAILURE;
    }
}
