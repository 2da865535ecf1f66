/*
 * Picks the folder for saves by trying candidates in order until one exists or can be created, and
 * reads JSON files from it.
 */
#include "app/save_folder.h"

#include <vector>

#include "base/environment.h"
#include "base/log.h"
#include "base/package.h"

namespace qm {
namespace {

constexpr int FIRST_BUILD_OF_WINDOWS_11 = 22'000;

bool saves_beside_program(const System& system) {
    // The program file is looked into last, and only when system and build already fit.
    return system.kind() == System::Kind::windows &&
           system.version().value_or(System::Version{}).build >= FIRST_BUILD_OF_WINDOWS_11 &&
           read_package(system.program_file());
}

} // namespace

fs::path find_save_folder(const System& system, std::string_view wished) {
    std::vector<fs::path> candidates;
    if (!wished.empty()) candidates.push_back(path_from(wished));
    if (saves_beside_program(system)) candidates.push_back(system.program_file().parent_path() / "saves");
    if (const fs::path own = system.user_folder(); !own.empty()) candidates.push_back(own / "QuillMarrowfen" / "saves");
    // Added without condition, so the list is never empty and back() below is valid.
    candidates.emplace_back("saves");
    for (const fs::path& candidate : candidates) {
        std::error_code error;
        fs::create_directories(candidate, error);
        // Tested apart from the creation, so a folder that already exists counts too.
        if (!fs::is_directory(candidate, error)) continue;
        log_line("[SAVES][ROOT] using '{}'", candidate.string());
        return candidate;
    }
    log_line("[SAVES][WARN] no folder can be written; nothing will be remembered");
    return candidates.back();
}

std::optional<json::value> read_save(const fs::path& file) {
    // Stands outside guarded on purpose: its exception reaches the caller, while one from parsing
    // is logged and gives nothing.
    const auto text = read_file(file);
    std::optional<json::value> content;
    if (text) guarded("[SAVES][WARN] " + file.string() + ":", [&] { content = parse_json(*text); });
    return content;
}

} // namespace qm
