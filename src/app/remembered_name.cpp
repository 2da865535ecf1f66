/*
 * Stores the name of the last login as a small JSON record and looks for it in several places,
 * listed in order of preference. Reading stops at the first record found, writing takes the first
 * place whose folder can be had, and forgetting goes through all of them. Failures are caught by
 * guarded place by place, except that a save is one attempt.
 */
#include "app/remembered_name.h"

#include <stdexcept>
#include <vector>

#include "app/save_folder.h"
#include "base/environment.h"
#include "base/json.h"
#include "base/log.h"
#include "base/settings.h"

namespace qm {
namespace {

// The first one is written, as long as its folder can be had. The others are where earlier versions of the client kept
// it.
std::vector<fs::path> places(const fs::path& save_folder) {
    std::vector<fs::path> files{save_folder / "remember_me.json"};
    const fs::path home = path_from(text_setting("HOME", "")), roaming = path_from(text_setting("APPDATA", ""));
    if (!home.empty()) files.push_back(home / ".quillmarrowfen_remember_me.json");
    if (!home.empty() || !roaming.empty()) {
        files.push_back((roaming.empty() ? home : roaming) / "QuillMarrowfen" / "remember_me.json");
    }
    files.push_back(program_folders().front() / "remember_me.json");
    return files;
}

// Returns a reference into `files`, so the list must outlive the result.
const fs::path& first_with_folder(const std::vector<fs::path>& files) {
    for (const fs::path& file : files) {
        std::error_code error;
        // The error is ignored, since the next line decides by whether the folder is there.
        fs::create_directories(file.parent_path(), error);
        if (fs::is_directory(file.parent_path(), error)) return file;
    }
    throw std::runtime_error("no writable path available");
}

} // namespace

std::optional<std::string> remembered_name(const fs::path& save_folder) {
    for (const fs::path& file : places(save_folder)) {
        std::optional<json::value> record;
        // A failure leaves the record empty, and the search goes on with the next place.
        guarded("[LOGIN] [REMEMBER] load failed:", [&] { record = read_save(file); });
        if (!record) continue;
        // A record that says no, or has no usable name, ends the search, so that a later place
        // can't bring back another name.
        if (!record->is_object() || !bool_or(record->get_object(), "remember", false)) return std::nullopt;
        const json::value* name = find(record->get_object(), "username");
        if (!name || !name->is_string()) return std::nullopt;
        return std::string(name->get_string());
    }
    return std::nullopt;
}

void remember_name(const fs::path& save_folder, const std::optional<std::string>& name) {
    const std::vector<fs::path> files = places(save_folder);
    if (name) {
        guarded("[LOGIN] [REMEMBER] save failed:", [&] {
            const fs::path& file = first_with_folder(files);
            write_atomically(file, write_json(json::object{{"username", *name}, {"remember", true}}),
                             fs::perms::owner_read | fs::perms::owner_write);
            log_line("[LOGIN] [REMEMBER] saved login -> {}", file.string());
        });
        return;
    }
    // All places are cleared, or remembered_name would find a copy in a later one. Each has its
    // own guard, so one failure doesn't spare the rest.
    for (const fs::path& file : files) {
        guarded(fmt::format("[LOGIN] [REMEMBER] clear failed ({}):", file.string()), [&] {
            if (fs::remove(file)) log_line("[LOGIN] [REMEMBER] cleared saved login ({})", file.string());
        });
    }
}

} // namespace qm
