// The game server: one process without a command line. server.env.example names its settings.
#include <cstdlib>

#include "base/assets.h"
#include "base/log.h"
#include "base/log_writer.h"
#include "rules/skilltree_catalog.h"
#include "server/common/kept_memory.h"
#include "server/listener.h"

namespace {

// Without the list the server only warns. A pack that is there and can't be read ends it.
void load_abilities() {
    const qm::SkilltreeCatalogPtr skills = qm::load_skilltree_catalog();
    if (!skills->abilities.empty()) {
        return qm::log_line("[SKILLTREE][SERVER] catalog abilities={} source='{}'", skills->abilities.size(),
                            skills->source_path);
    }
    try {
        qm::Assets::find().read_bytes("skills.txt");
    } catch (const qm::AssetError& error) {
        if (error.fault != qm::AssetFault::not_found) throw;
    }
    qm::log_line(
        "[SKILLTREE][SERVER][WARN] Catalog loaded with 0 abilities. source='{}'. "
        "Ensure server has skills.txt or data/skills.txt.",
        skills->source_path);
}

int run_server() {
    try {
        const qm::fs::path folder = qm::program_folders().back();
        qm::load_environment_file(folder);
        const qm::ServerSettings settings = qm::read_server_settings();
        load_abilities();
        qm::Listener listener(settings, {folder, qm::find_data_root(settings, folder), "data"});
        return listener.run() ? EXIT_SUCCESS : EXIT_FAILURE;
    } catch (const std::exception& error) {
        qm::log_line("[START][ERR] {}", error.what());
        return EXIT_FAILURE;
    }
}

} // namespace

int main() {
    qm::keep_freed_memory();
    return qm::run_with_log(run_server);
}
