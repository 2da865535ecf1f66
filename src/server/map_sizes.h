#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>

#include "base/files.h"
#include "server/moment.h"

namespace qm {

struct MapSize {
    std::int64_t width = 50, height = 50;
    bool operator==(const MapSize&) const = default;
};

// How large the maps are. Read from their files once, and again when a file has changed; a map without a file is as
// large as the starting town, or 50 by 50 tiles.
class MapSizes {
public:
    explicit MapSizes(fs::path folder) : folder_(std::move(folder)) {}

    // The map by its path or key.
    MapSize size_of(std::string_view map, Tick now);
    // How many maps there are.
    std::size_t count(Tick now);

private:
    struct Entry {
        fs::path file; // empty: there is none
        fs::file_time_type changed{};
        MapSize size;
        Tick checked{};
    };
    void list_files(Tick now);

    fs::path folder_;
    Tick listed_{};
    std::unordered_map<std::string, Entry> entries_; // by map key: file names may have any letter case
};

} // namespace qm
