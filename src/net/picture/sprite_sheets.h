#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/clock.h"
#include "base/expiring_map.h"
#include "base/files.h"
#include "base/json.h"

namespace qm {

// The sheets that players painted for their characters. The server hands them out; they stay in a folder of the client,
// so that each is fetched once.
class SpriteSheets {
public:
    static constexpr std::size_t MAX_BYTES = 1'000'000;
    static constexpr std::int64_t MOST_GROWTH = 200'000'000; // of the folder, until the game ends

    // With an empty folder nothing is kept, and nothing fetched.
    explicit SpriteSheets(fs::path folder) : folder_(std::move(folder)) {}

    // "psprites/ann.png" names such a sheet; every other path is one of the game's own pictures. Nothing for those, and
    // for names that would lead out of the folder.
    std::optional<fs::path> file(std::string_view sprite_path) const;

    // The request to send, when the sheet is missing or has a newer revision. Not twice within two seconds.
    std::optional<json::object> request(std::string_view sprite_path, bool newer, Tick now);

    // "sprite_asset". Returns the sprite path whose sheet is new, or nothing when it was no sheet.
    std::optional<std::string> store(const json::object& packet);

private:
    fs::path folder_;
    std::int64_t growth_ = 0;
    ExpiringMap<std::string, bool, Tick> asked_{2s};
};

} // namespace qm
