#include "server/store/common_write.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>

#include "base/log.h"
#include "server/store/json_files.h"

namespace qm {
namespace {

constexpr std::string_view PLAN = "unfinished_write.json";

// A plan that came back after a power cut would overwrite what was saved since.
void remove_for_good(const fs::path& file) {
    fs::remove(file);
    const int folder = ::open(file.parent_path().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    const int error = folder < 0 || ::fsync(folder) != 0 ? errno : 0;
    if (folder >= 0) ::close(folder);
    if (error != 0 && error != EINVAL) {
        throw std::system_error(error, std::generic_category(), "cannot flush the folder of " + file.string());
    }
}

void carry_out(const fs::path& root, const std::vector<FileText>& files, const FolderMark& mark) {
    for (const FileText& file : files) write_atomically(file.path, file.text, file.permissions);
    mark.check(); // or some of them lie elsewhere
    remove_for_good(root / PLAN);
}

std::vector<FileText> read_plan(const fs::path& root, const json::value& plan) {
    const JsonError damaged((root / PLAN).string() + " is damaged");
    if (!plan.is_array()) throw damaged;
    std::vector<FileText> files;
    for (const json::value& entry : plan.get_array()) {
        if (!entry.is_object()) throw damaged;
        const json::object& file = entry.get_object();
        const auto path = safe_asset_path(text_or(file, "path", ""));
        const auto permissions = static_cast<fs::perms>(int_or(file, "permissions", 0600) & 0666);
        std::string text = text_or(file, "text", "");
        if (!path || text.empty()) throw damaged;
        files.push_back({root / *path, std::move(text), permissions});
    }
    return files;
}

} // namespace

void write_in_common(const fs::path& root, const std::vector<FileText>& files, const FolderMark& mark) {
    json::array plan;
    for (const FileText& file : files) {
        // Relative, so that a copy of the folder finishes its own work.
        plan.push_back(json::object{{"path", file.path.lexically_relative(root).generic_string()},
                                    {"permissions", static_cast<int>(file.permissions)},
                                    {"text", file.text}});
    }
    write_atomically(root / PLAN, write_json(json::value(std::move(plan))),
                     fs::perms::owner_read | fs::perms::owner_write);
    carry_out(root, files, mark);
}

void finish_common_write(const fs::path& root, const FolderMark& mark) {
    const auto plan = read_json_file(root / PLAN);
    if (!plan) return;
    const std::vector<FileText> files = read_plan(root, *plan);
    carry_out(root, files, mark);
    log_line("[LOAD] Finished writing {} files that the last run had begun", files.size());
}

} // namespace qm
