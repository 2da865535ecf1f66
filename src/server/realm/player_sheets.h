#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "base/files.h"
#include "server/common/moment.h"
#include "server/common/workers.h"
#include "server/store/player_record.h"

namespace qm {

inline constexpr std::uint32_t SPRITE_FRAME_W = 64, SPRITE_FRAME_H = 64, SPRITE_COLS = 4, SPRITE_ROWS = 8;
inline constexpr std::size_t SPRITE_MAX_BYTES = 1'000'000;

// "Bob_2" gives "bob_2_sheet.png".
std::string sprite_filename_for(std::string_view player);
// How records and packets name a sheet's file.
std::string sprite_path_of(std::string_view filename);

// The sheets that players painted for their characters: the accepted ones in their folder, which only the workers read
// and write, and in memory those that wait for the staff.
class PlayerSheets {
public:
    static constexpr std::size_t MOST_HELD = 64;
    using Bytes = std::shared_ptr<const std::string>;

    PlayerSheets(fs::path folder, Workers& workers);

    // Keeps a sheet for the staff, in place of the player's earlier one. False when too many wait.
    bool hold(const std::string& player, Bytes sheet);
    // The name as registered, when a sheet of this player waits.
    std::optional<std::string> holder(std::string_view player) const;
    // Takes out the sheet that waits. There must be one.
    Bytes take(const std::string& player);
    // Lets a sheet wait again after a failure; a newer one that came meanwhile stays.
    void put_back(const std::string& player, Bytes sheet) { held_.try_emplace(player, std::move(sheet)); }

    // `write` and `read` call `done` later with the whole line of "sprite_asset", which is empty after a failure.
    using Done = std::function<void(std::string asset_line)>;
    void write(const std::string& filename, Bytes sheet, Moment now, Done done);
    // Only the last part of the name counts, so no folder can be named.
    void read(std::string_view name, Done done);

    // Raises "sprite_rev" to the time of the file that he wears, which the operator may have replaced.
    void refresh_sprite_rev(PlayerRecord& player) const;

private:
    fs::path folder_;
    Workers& workers_;
    std::map<std::string, Bytes> held_; // by the player's name
    std::set<std::string> being_written_;
};

} // namespace qm
