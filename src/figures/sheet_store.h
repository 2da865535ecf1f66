#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/assets.h"
#include "base/lru_cache.h"
#include "figures/actor_sheet.h"

namespace qm {

// Reads the sheets of all figures, each once, whoever wears it. What is missing or damaged is looked for once, and
// remembered until the sheets are reloaded.
//
// Paths come from other players' packets, too: nothing is read but the game's data and the sheets in `uploads`.
class SheetStore {
public:
    // `uploads` is the folder with the sheets that players drew themselves, "psprites" in the user's own data. Their
    // paths are "psprites/<file name>".
    SheetStore(const Assets& assets, std::filesystem::path uploads);

    // nullptr when there is no such sheet.
    ActorSheetPtr get(std::string_view path, SheetPlan plan, int side = ActorSheet::SIDE);
    // The whole picture, which nobody keeps here; none when it is missing or damaged.
    Image read(std::string_view path);

    // Forgets everything: the data has changed.
    void reload();
    // Forgets only what was missing: a player's own sheet has arrived, or a new one in place of the old.
    void look_again();
    // Whoever keeps sheets asks again when this has grown.
    std::uint64_t generation() const { return generation_; }

    const Assets& assets() const { return assets_; }

private:
    // A file that may be read. The same `content` means the same picture.
    struct Source {
        std::string path;
        std::filesystem::path upload; // empty for the game's data
        std::string content;
    };
    std::optional<Source> find(std::string_view path) const;
    Image read(const Source& source);

    const Assets& assets_;
    std::filesystem::path uploads_;
    std::uint64_t generation_ = 1;
    LruCache<std::string, ActorSheetPtr> sheets_{192};
    LruCache<std::string, bool> missing_{4096};
};

} // namespace qm
