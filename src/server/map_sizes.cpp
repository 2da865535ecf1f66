/*
 * Answers how large a map is from a table that is filled by listing the folder; a file is read
 * when its map is first asked for, and again when its write time differs. The listing, and the
 * look at each file, happen at most once per CHECK_EVERY, so frequent calls cost little. Entries
 * are added but never removed.
 */
#include "server/map_sizes.h"

#include "base/log.h"
#include "model/map_document.h"
#include "server/map_names.h"

namespace qm {
namespace {

// A map that is replaced while the server runs counts after this time.
constexpr auto CHECK_EVERY = std::chrono::seconds(5);

MapSize read_size(const fs::path& file) {
    MapSize size;
    guarded("[MAP][RESOLVE][ERR]", [&] {
        const MapDocument document(read_file(file).value_or(""));
        size = {document.width(), document.height()};
    });
    return size;
}

} // namespace

void MapSizes::list_files(Tick now) {
    if (listed_ != Tick{} && now - listed_ < CHECK_EVERY) return;
    listed_ = now;
    std::error_code missing;
    for (const auto& file : fs::directory_iterator(folder_, missing)) {
        if (file.path().extension() == ".json") entries_[map_key(file.path().filename().string())].file = file.path();
    }
}

std::size_t MapSizes::count(Tick now) {
    list_files(now);
    return entries_.size();
}

MapSize MapSizes::size_of(std::string_view map, Tick now) {
    const std::string key = map_key(canonical_map_path(map));
    auto place = entries_.find(key);
    if (place == entries_.end()) {
        list_files(now);
        place = entries_.find(key);
    }
    if (place == entries_.end()) {
        // A map that is still unknown after the listing takes the size of START_MAP; when that is
        // the one missing, the default size ends the recursion.
        const std::string start = map_key(START_MAP);
        return key == start ? MapSize{} : size_of(start, now);
    }
    Entry& entry = place->second;
    if (entry.checked == Tick{} || now - entry.checked >= CHECK_EVERY) {
        entry.checked = now;
        std::error_code gone;
        const auto changed = fs::last_write_time(entry.file, gone);
        // When the file is gone, the last size read stays in use.
        if (!gone && changed != entry.changed) {
            entry.changed = changed;
            entry.size = read_size(entry.file);
        }
    }
    return entry.size;
}

} // namespace qm
