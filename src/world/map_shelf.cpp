#include "world/map_shelf.h"

#include <algorithm>
#include <atomic>

#include "base/files.h"
#include "base/log.h"
#include "base/numbers.h"
#include "engine/image_edit.h"
#include "engine/load_image.h"

namespace qm {
namespace {

std::uint64_t next_id() {
    static std::atomic<std::uint64_t> last = 0;
    return ++last;
}

} // namespace

// What lies beyond the last whole cell counts for nothing; a picture smaller than one cell is its only cell.
Tileset::Tileset(const Image& picture, int tile_size)
    : picture_(picture), columns_(std::max(1, picture.width() / CELL)), tile_size_(tile_size) {
    if (!picture) throw ImageError("the tileset is empty");
    const int rows = std::max(1, picture.height() / CELL);
    cells_.resize(static_cast<std::size_t>(columns_) * static_cast<std::size_t>(rows));
}

const Image& Tileset::cell(std::int64_t number) const {
    Image& cell = cells_[static_cast<std::size_t>(number)];
    if (cell) return cell;
    const int column = static_cast<int>(number % columns_), row = static_cast<int>(number / columns_);
    const Image painted = picture_.part({column * CELL, row * CELL, CELL, CELL});
    const bool is_whole = painted.size() == Size{CELL, CELL};
    return cell = scaled(is_whole ? painted : placed(painted, {CELL, CELL}, {}), {tile_size_, tile_size_});
}

MapPicture::MapPicture(MapDocument document, std::vector<TilesetPtr> tilesets)
    : id_(next_id()), document_(std::move(document)), tilesets_(std::move(tilesets)) {}

const Image& MapPicture::tile(const TileRef& cell, std::int64_t now_ms) const {
    static const Image nothing;
    const Tileset* tileset = cell ? tilesets_[cell.tileset - 1u].get() : nullptr;
    if (!tileset) return nothing;
    std::int64_t number = document_.frame(cell, now_ms);
    if (cell.animation != 0) number = bound<std::int64_t>(number, 0, tileset->size() - 1);
    return number >= 0 && number < tileset->size() ? tileset->cell(number) : nothing;
}

MapShelf::MapShelf(const Assets& assets) : assets_(assets), lists_(assets) {}

MapPicturePtr MapShelf::get(const MapId& map, bool winter) {
    if (winter) {
        const MapId variant = map.winter_variant();
        if (const auto* kept = maps_.find(variant)) return *kept;
        const std::string asset = "maps/" + variant.text() + ".json";
        MapPicturePtr found;
        if (assets_.exists(asset) && guarded("[MAP][SEASONAL][WARN]", [&] { found = read(variant); })) {
            log_line("[MAP][SEASONAL] using winter map '{}'", asset);
            return found;
        }
    }
    if (const auto* kept = maps_.find(map)) return *kept;
    return read(map);
}

MapPicturePtr MapShelf::read(const MapId& document) {
    MapDocument read(assets_.read_bytes("maps/" + document.text() + ".json"));
    std::vector<MapPicture::TilesetPtr> tilesets;
    for (const std::string& file : read.tilesets()) tilesets.push_back(tileset(file, read.tile_size()));
    log_line("[MAP][LOAD] {} ({}x{})", document.text(), read.width(), read.height());
    return maps_.put(document, std::make_shared<const MapPicture>(std::move(read), std::move(tilesets)));
}

MapPicture::TilesetPtr MapShelf::tileset(const std::string& file, int tile_size) {
    std::pair<std::string, int> key(file, tile_size);
    if (const auto* kept = tilesets_.find(key)) return *kept;
    MapPicture::TilesetPtr cut;
    // A file that can't be had is remembered too: its tiles stay unseen, and it is looked for once.
    guarded(fmt::format("[TILES][ERR] load {}:", file), [&] {
        const auto path = safe_asset_path(file);
        if (!path) throw ImageError("no name of a tileset");
        const Image picture = load_image(assets_, "tiles/" + *path);
        log_line("[TILES][LOAD] {} ({}x{})", file, picture.width(), picture.height());
        cut = std::make_shared<const Tileset>(picture, tile_size);
        log_line("[TILES] cached {} for {}", cut->size(), file);
    });
    return tilesets_.put(std::move(key), std::move(cut));
}

} // namespace qm
