#include "app/save_folder.h"

#include <vector>

#include "base/log.h"
#include "base/settings.h"

namespace qm {

fs::path find_save_folder(std::string_view wished) {
    std::vector<fs::path> candidates;
    if (!wished.empty()) candidates.emplace_back(wished);
    const fs::path own = text_setting("XDG_DATA_HOME", ""), home = text_setting("HOME", "");
    if (own.is_absolute()) {
        candidates.push_back(own / "QuillMarrowfen" / "saves");
    } else if (!home.empty()) {
        candidates.push_back(home / ".local" / "share" / "QuillMarrowfen" / "saves");
    }
    candidates.emplace_back("saves");
    for (const fs::path& candidate : candidates) {
        std::error_code error;
        fs::create_directories(candidate, error);
        if (!fs::is_directory(candidate, error)) continue;
        log_line("[SAVES][ROOT] using '{}'", candidate.string());
        return candidate;
    }
    log_line("[SAVES][WARN] no folder can be written; nothing will be remembered");
    return candidates.back();
}

std::optional<json::value> read_save(const fs::path& file) {
    std::optional<json::value> content;
    guarded("[SAVES][WARN] " + file.string() + ":", [&] {
        if (const auto text = read_file(file)) content = parse_json(*text);
    });
    return content;
}

} // namespace qm
