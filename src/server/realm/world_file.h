#pragma once

#include "base/files.h"
#include "server/realm/weather.h"
#include "server/realm/world_clock.h"
#include "server/store/json_files.h"

namespace qm {

// Keeps hour, season and weather over a restart, with what is left of them: the world stands still while no server
// runs. Whoever plays alone starts one each time, and would never see another season.
class WorldFile {
public:
    WorldFile(fs::path path, JsonFiles& files) : path_(std::move(path)), files_(files) {}

    // Without a file that can be read, the world begins as its parts have begun.
    void recall(WorldClock& clock, Weather& weather, Tick now) const;
    void keep(const WorldClock& clock, const Weather& weather, Tick now);
    // Keeps clock and weather every few minutes, for a server that ends without warning.
    void update(const WorldClock& clock, const Weather& weather, Tick now);

private:
    const fs::path path_;
    JsonFiles& files_;
    Tick next_{};
};

} // namespace qm
