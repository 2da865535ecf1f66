/*
 * Handles painted sheets in two stages: in memory under the player's name while they wait, then as
 * PNG files. File reading and writing run as worker jobs, which return a finished packet line, or
 * an empty one after a failure. A file's modification time doubles as the sheet's revision, so
 * writing sets it and refresh_sprite_rev() reads it back into the record.
 */
#include "server/realm/player_sheets.h"

#include "base/digest.h"
#include "base/log.h"
#include "base/text.h"
#include "server/lines/outbox.h"

namespace qm {
namespace {

constexpr std::string_view SHEETS = "psprites/";

// Empty when that is no name of a picture.
std::string file_named(std::string_view path) {
    const std::string name(path.substr(path.find_last_of("/\\") + 1)); // all of it without a slash
    // The name must pass safe_asset_path() unchanged; "psprites/bob_sheet.png" is judged as
    // "bob_sheet.png", and a path that ends in a slash leaves nothing.
    return safe_asset_path(name) == name && lower(name).ends_with(".png") ? name : "";
}

std::string asset_line(const std::string& filename, std::string_view bytes) {
    return EncodedPacket(json::object{{"type", "sprite_asset"},
                                      {"filename", filename},
                                      {"sprite_path", sprite_path_of(filename)},
                                      {"data", to_base64(bytes)}})
        .line;
}

std::string read_asset(const fs::path& folder, const std::string& filename) {
    std::string line;
    std::error_code missing;
    const std::uintmax_t size = filename.empty() ? 0 : fs::file_size(folder / filename, missing);
    // A bad name, a missing file and an empty one end here quietly, before guarded() has anything
    // to report.
    if (missing || size == 0) return line;
    guarded("[SPRITE][REQUEST][ERR] " + filename, [&] {
        if (size > SPRITE_MAX_BYTES) throw std::runtime_error("is too large");
        if (const auto bytes = read_file(folder / filename)) line = asset_line(filename, *bytes);
    });
    return line;
}

std::string write_asset(const fs::path& file, std::string_view bytes, WallTime now) {
    std::string line;
    guarded("[SPRITE][ERR] Failed to write " + file.string(), [&] {
        fs::create_directories(file.parent_path());
        write_atomically(file, bytes);
        // The file's time is the sheet's revision. Were it later, every client would fetch the sheet a second time.
        std::error_code ignored;
        fs::last_write_time(file, std::chrono::file_clock::from_sys(now), ignored);
        // Set last, so a failure in creating the folder or writing leaves the line empty.
        line = asset_line(file.filename().string(), bytes);
    });
    return line;
}

} // namespace

std::string sprite_filename_for(std::string_view player) { return lower(player) + "_sheet.png"; }

std::string sprite_path_of(std::string_view filename) { return std::string(SHEETS).append(filename); }

PlayerSheets::PlayerSheets(fs::path folder, Workers& workers) : folder_(std::move(folder)), workers_(workers) {
    guarded("[SPRITE][WARN] Failed to ensure psprites dir:", [this] { fs::create_directories(folder_); });
}

bool PlayerSheets::hold(const std::string& player, Bytes sheet) {
    // The limit counts players, not uploads: with 64 waiting, one of them may still replace his
    // sheet, but a 65th player is refused.
    if (held_.size() >= MOST_HELD && !held_.contains(player)) return false;
    held_[player] = std::move(sheet);
    return true;
}

std::optional<std::string> PlayerSheets::holder(std::string_view player) const {
    for (const auto& [name, sheet] : held_) {
        if (equal_ignoring_case(name, player)) return name;
    }
    return std::nullopt;
}

// An absent player would give an empty node, on which mapped() isn't allowed. The key is exact, so
// pass the name that holder() returned.
PlayerSheets::Bytes PlayerSheets::take(const std::string& player) { return held_.extract(player).mapped(); }

void PlayerSheets::write(const std::string& filename, Bytes sheet, Moment now, Done done) {
    // Of two workers with one file, the one with the older sheet might finish last.
    if (!being_written_.insert(filename).second) return workers_.run([] { return std::string(); }, std::move(done));
    workers_.run([file = folder_ / filename, sheet, now] { return write_asset(file, *sheet, now.wall); },
                 [this, filename, done = std::move(done)](std::string line) {
                     // Released before `done` runs, so that `done` may start another write of the
                     // same file. The callback uses `this`, so the object must outlive its jobs.
                     being_written_.erase(filename);
                     done(std::move(line));
                 });
}

void PlayerSheets::read(std::string_view name, Done done) {
    // The name is cut down before the job starts; an unfit one becomes empty and yields an empty
    // line.
    workers_.run([folder = folder_, filename = file_named(name)] { return read_asset(folder, filename); },
                 std::move(done));
}

void PlayerSheets::refresh_sprite_rev(PlayerRecord& player) const {
    // Brings "PSprites\Bob_sheet.png" to "psprites/bob_sheet.png", so the file is looked up in
    // small letters, as sprite_filename_for() names it.
    const std::string path = lower(replace_all(player.text("sprite_path"), "\\", "/"));
    if (!path.starts_with(SHEETS) || file_named(path).empty()) return;
    std::error_code missing;
    const auto written = fs::last_write_time(folder_ / file_named(path), missing);
    if (missing) return;
    const std::int64_t revision = to_epoch_ms(std::chrono::file_clock::to_sys(written));
    // Only ever raised: a file with an older time leaves the record as it is.
    if (revision > player.whole("sprite_rev")) player.set("sprite_rev", revision);
}

} // namespace qm
