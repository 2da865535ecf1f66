#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/asset_pack.h"
#include "base/clock.h"
#include "base/json.h"

namespace qm {

// Where all of the game's data is read: a loose file in the data folder wins, else the entry of the pack. Paths may
// begin with "data/" or not. Every failure reaches the caller as an AssetError, who logs it and falls back.
class Assets {
public:
    // An empty `data_folder` means that there are no loose files.
    explicit Assets(std::filesystem::path data_folder, std::shared_ptr<const AssetPack> pack = nullptr);

    // The data folder and the pack as the settings and the program's own place name them; a packaged client has its
    // pack in itself. Without a usable pack the loose files still serve, and asking for anything else says what is
    // wrong with the pack.
    static Assets find();

    bool exists(std::string_view path) const;
    std::string read_bytes(std::string_view path) const;
    // A file as UTF-8 text; invalid bytes fail. Line ends of loose files become line feeds.
    std::string read_text(std::string_view path) const;
    json::value read_json(std::string_view path) const;
    // Files directly and indirectly below a folder such as "sounds", without "data/", sorted and without repeats.
    std::vector<std::string> list(std::string_view folder) const;
    // The loose file itself, for what can only open a path.
    std::optional<std::filesystem::path> loose_file(std::string_view path) const;

    const AssetPack* pack() const { return pack_.get(); }
    const AssetError& why_no_pack() const { return no_pack_; }

    // The newest picture of the pack that could not be had. Loose files and a missing pack don't count.
    struct Failure {
        std::string path, error;
        WallTime when;
    };
    void note_failure(std::string_view path, std::string error) const;
    const std::optional<Failure>& last_failure() const { return last_failure_; }

private:
    std::filesystem::path data_folder_;
    std::shared_ptr<const AssetPack> pack_;
    AssetError no_pack_{AssetFault::not_found, "assets.pak not found."}; // thrown when only a pack could help
    mutable std::optional<Failure> last_failure_;
};

// The pass phrase of the pack: the setting QMPAK_SECRET, else that of the settings which ship with the program.
std::string pack_secret();

} // namespace qm
