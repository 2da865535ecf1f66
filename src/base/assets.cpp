/*
 * Finds the game's data and serves it from two places, a folder of loose files and a pack. Paths
 * first go through `asset_name`, so both places are asked for the same kind of relative name.
 * `Assets::find` settles the two places once; `read_bytes` then tries the loose file before the
 * pack, and `read_text` and `read_json` build on it. A pack that can't be opened is kept as an
 * error, which is thrown when a read has nowhere else to turn.
 */
#include "base/assets.h"

#include <fmt/format.h>

#include <algorithm>
#include <system_error>

#include "base/environment.h"
#include "base/files.h"
#include "base/package.h"
#include "base/settings.h"
#include "base/text.h"

namespace qm {
namespace {

constexpr std::string_view PACK_NAME = "assets.pak";

// The asset's name in the pack, without "data/"; nothing for a path that would lead out of the data.
std::optional<std::string> asset_name(std::string_view path) {
    // The path is cleaned before the prefix is cut, so "./data//tiles/a.png" turns into
    // "data/tiles/a.png" and then "tiles/a.png".
    auto name = safe_asset_path(path);
    if (name && name->starts_with("data/")) name->erase(0, 5);
    return name;
}

fs::path with_home(const std::string& path) {
    const auto home = environment_variable("HOME");
    // `substr(1)` drops the tilde only: with HOME at "/home/qm", "~/packs" gives "/home/qm/packs".
    // Forms like "~other/packs" stay as they are, and so does everything when HOME isn't set.
    return home && (path == "~" || path.starts_with("~/")) ? path_from(*home + path.substr(1)) : path_from(path);
}

fs::path find_data_folder() {
    // A folder from the settings is taken without looking whether it exists; `loose_file` and
    // `list` check for themselves at each call.
    if (const std::string set = text_setting("QM_ASSET_DIR", ""); !set.empty()) return with_home(set);
    if (read_package(program_file())) return {}; // an old version.txt beside it would outlive every update
    for (const fs::path& folder : program_folders()) {
        std::error_code error;
        if (fs::is_directory(folder / "data", error)) return folder / "data";
    }
    return {};
}

std::vector<fs::path> pack_candidates() {
    std::vector<fs::path> candidates;
    std::string set = text_setting("QMPAK_PATH", "");
    // QMPAK_FILE counts only while QMPAK_PATH is empty. Either may name the pack or the folder
    // that holds it.
    if (set.empty()) set = text_setting("QMPAK_FILE", "");
    if (!set.empty()) {
        const fs::path path = with_home(set);
        std::error_code error;
        candidates.push_back(fs::is_directory(path, error) ? path / PACK_NAME : path);
    }
    if (read_package(program_file())) candidates.push_back(program_file());
    for (const fs::path& folder : program_folders()) candidates.push_back(folder / PACK_NAME);
    std::error_code gone;
    // When the current folder can't be told, the path is empty and the bare file name remains,
    // instead of an exception.
    candidates.push_back(fs::current_path(gone) / PACK_NAME);
    return candidates;
}

std::shared_ptr<const AssetPack> open_pack() {
    std::string looked;
    for (const fs::path& candidate : pack_candidates()) {
        std::error_code error;
        // The first regular file decides. If opening it throws, the error goes to the caller and
        // later candidates aren't tried, so a damaged pack isn't hidden by another one further
        // down.
        if (fs::is_regular_file(candidate, error)) return std::make_shared<AssetPack>(candidate, pack_secret());
        looked += (looked.empty() ? "" : ", ") + candidate.string();
    }
    throw AssetError(AssetFault::not_found, fmt::format("{} not found. looked in: {}", PACK_NAME, looked));
}

std::string with_line_feeds(std::string text) {
    if (text.find('\r') == std::string::npos) return text;
    // Pairs must go first: "a\r\nb\rc" becomes "a\nb\nc", while replacing the single "\r" first
    // would make two line feeds of each pair.
    return replace_all(replace_all(std::move(text), "\r\n", "\n"), "\r", "\n");
}

} // namespace

Assets::Assets(std::filesystem::path data_folder, std::shared_ptr<const AssetPack> pack)
    : data_folder_(std::move(data_folder)), pack_(std::move(pack)) {}

Assets Assets::find() {
    Assets assets(find_data_folder());
    try {
        assets.pack_ = open_pack();
    } catch (const AssetError& error) {
        // Keeps the real reason, such as a damaged pack, in place of the default "not found".
        assets.no_pack_ = error;
    }
    return assets;
}

std::optional<std::filesystem::path> Assets::loose_file(std::string_view path) const {
    const auto name = asset_name(path);
    if (!name || data_folder_.empty()) return std::nullopt;
    fs::path file = data_folder_ / *name;
    std::error_code error;
    // With `error` given, a file that can't be looked up counts as absent and nothing is thrown.
    if (!fs::exists(file, error)) return std::nullopt;
    return file;
}

bool Assets::exists(std::string_view path) const {
    const auto name = asset_name(path);
    return name && (loose_file(*name) || (pack_ && pack_->exists(*name)));
}

std::string Assets::read_bytes(std::string_view path) const {
    const auto name = asset_name(path);
    if (!name) throw AssetError(AssetFault::not_found, std::string(path));
    if (const auto file = loose_file(path)) {
        try {
            // `read_file` gives nothing when the file vanished since `loose_file` saw it; the read
            // then goes on to the pack.
            if (auto bytes = read_file(*file)) return *std::move(bytes);
        } catch (const std::system_error& error) {
            // A loose file that exists but can't be read is a failure. Falling back to the pack
            // here would quietly serve other content than the file which should win.
            throw AssetError(AssetFault::io, error.what());
        }
    }
    if (!pack_) throw no_pack_;
    try {
        return pack_->read(*name);
    } catch (const AssetError& error) {
        // Only format faults get the hint about the pass phrase; the bare `throw` passes the
        // others on unchanged.
        if (error.fault != AssetFault::format) throw;
        throw AssetError(
            error.fault,
            fmt::format("{} QMPAK_SECRET stands in client.env, which belongs beside the program.", error.what()));
    }
}

std::string Assets::read_text(std::string_view path) const {
    // `read_bytes` doesn't tell which place served it, so this is asked separately. Texts from the
    // pack keep their line ends.
    const bool loose = loose_file(path).has_value();
    std::string text = read_bytes(path);
    if (!is_utf8(text)) throw AssetError(AssetFault::format, fmt::format("{} is not UTF-8 text", path));
    return loose ? with_line_feeds(std::move(text)) : text;
}

json::value Assets::read_json(std::string_view path) const {
    try {
        return parse_json(read_text(path));
    } catch (const JsonError& error) {
        throw AssetError(AssetFault::format, fmt::format("{}: {}", path, error.what()));
    }
}

std::vector<std::string> Assets::list(std::string_view folder) const {
    const auto name = asset_name(folder);
    if (!name) return {};
    // The slash at the end keeps "sounds" from also matching "sounds2/a.ogg".
    const std::string prefix = *name + '/';
    std::vector<std::string> files;
    std::error_code error;
    // `files_below` throws for a folder that doesn't exist, hence the check.
    if (!data_folder_.empty() && fs::is_directory(data_folder_ / *name, error)) {
        for (const std::string& file : files_below(data_folder_ / *name)) files.push_back(prefix + file);
    }
    if (pack_) {
        std::copy_if(pack_->list().begin(), pack_->list().end(), std::back_inserter(files),
                     [&](const std::string& entry) { return entry.starts_with(prefix); });
    }
    // `unique` drops only equal neighbours, so sorting has to come first. A file that is both
    // loose and in the pack is then listed once.
    std::sort(files.begin(), files.end());
    files.erase(std::unique(files.begin(), files.end()), files.end());
    return files;
}

void Assets::note_failure(std::string_view path, std::string error) const {
    if (!pack_ || loose_file(path)) return;
    // A path that `asset_name` refuses is noted as it came.
    last_failure_ = {asset_name(path).value_or(std::string(path)), std::move(error), wall_now()};
}

std::string pack_secret() {
    if (const auto set = environment_variable("QMPAK_SECRET")) return *set;
    for (const auto& [name, value] : shipped_settings()) {
        if (name == "QMPAK_SECRET") return value;
    }
    return {};
}

} // namespace qm
