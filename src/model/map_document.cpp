/*
 * Turns the JSON text of a map into compact layers that are looked up by place. The constructor
 * reads the size first, since each later step needs it to drop cells off the map and to compute
 * places; then come the pictures, the interactive cells and the remaining layers. Nearly all
 * layers go through each_cell, whose row-by-row order is what SparseLayer's binary search relies
 * on. Tilesets and animations are collected in shared lists while tiles are read, and a TileRef
 * holds only numbers into them, so it has meaning only together with its own document.
 */
#include "model/map_document.h"

#include <limits>

#include "base/numbers.h"
#include "base/text.h"

namespace qm {
namespace {

// In the order of PictureLayer: the place in this list is also the index into pictures_ and
// billboards_.
constexpr std::array<std::string_view, PICTURE_LAYERS> PICTURE_NAMES = {
    "ground", "object1", "object2", "object3", "object4", "object5", "object6", "object7", "object8"};

// Far beyond any map that can be walked, and small enough to hold in memory whatever a document claims.
constexpr std::int64_t MAX_TILES = 1'000'000;
constexpr std::int64_t MAX_TILE_SIZE = 256;
constexpr double MAX_SCALE = 16;
constexpr std::int64_t MAX_LIGHT_RADIUS = 64;
// Both limits lie far below 65535, so a place plus 1 fits the 16 bits that TileRef has for it.
constexpr std::size_t MAX_TILESETS = 256, MAX_ANIMATIONS = 1024;
// Lies outside 32 bits, so read_tile turns an unreadable index away by the same test as one that
// is too large.
constexpr std::int64_t NO_INDEX = std::numeric_limits<std::int64_t>::min();

// Only the value that first_of picks is read. If that isn't text, the result is empty and no other
// key is tried.
std::string text_of_first(const json::object& object, std::initializer_list<std::string_view> keys) {
    const json::value* value = first_of(object, keys);
    return value ? as_text(*value).value_or("") : "";
}

std::int64_t length_of(const json::value* row) {
    return row && row->is_array() ? static_cast<std::int64_t>(row->get_array().size()) : 0;
}

// For numbers a map can't do without: a missing or unreadable one ends the reading, whereas
// optional ones fall back to a default.
std::int64_t whole_number(const json::object& document, std::string_view key) {
    const json::value* value = find(document, key);
    const auto number = value ? as_int(*value) : std::nullopt;
    if (!number) throw MapError("the map has no " + std::string(key));
    return *number;
}

// Nothing when the cell names neither bound, which differs from a full range of 1 to 999. The
// upper bound is raised to the lower one where needed: 20 and 10 give 20 to 20, and a lower bound
// of 1200 alone gives 1200 to 1200.
std::optional<NodeCell::Levels> levels_of(const json::object& cell) {
    const json::value* lowest = first_of(cell, {"min_level", "level_req"});
    const json::value* highest = first_of(cell, {"max_level", "level_max", "max_lvl", "maxLevel"});
    if (!lowest && !highest) return std::nullopt;
    NodeCell::Levels levels;
    if (lowest) levels.lowest = std::max<std::int64_t>(1, as_int(*lowest).value_or(1));
    if (highest) levels.highest = as_int(*highest).value_or(999);
    levels.highest = std::max(levels.lowest, levels.highest);
    return levels;
}

} // namespace

MapDocument::MapDocument(std::string_view text) {
    // Must be declared before `parsed`, whose values live in it, so that it is destroyed after
    // them. It goes away with the constructor; the members therefore keep copies, not pointers
    // into the JSON.
    json::monotonic_resource memory;
    json::value parsed(&memory);
    try {
        parsed = parse_json(text, &memory);
    } catch (const JsonError& error) {
        throw MapError(error.what());
    }
    const json::object* document = parsed.if_object();
    if (!document) throw MapError("the map is not a JSON object");

    read_size(*document);
    read_pictures(*document);
    read_interactive(*document);

    // The place of the first cell below the map equals the number of tiles. The marks need their
    // full size before the callbacks below set bits in them.
    marks_.resize(place(0, height_));
    each_cell(*document, "collision", [&](int x, int y, const json::value&) { marks_[place(x, y)] |= COLLISION; });
    each_cell(*document, "encounter", [&](int x, int y, const json::value&) { marks_[place(x, y)] |= ENCOUNTER; });
    each_cell(*document, "shadow", [&](int x, int y, const json::value& cell) {
        // Takes memory from the first shadow on; for the later ones the size is already right and
        // nothing happens.
        shadows_.resize(marks_.size());
        // A cell that isn't an object, such as a plain 1, is a shadow of the usual strength.
        const std::int64_t alpha = cell.is_object() ? int_or(cell.get_object(), "alpha", 110) : 110;
        shadows_[place(x, y)] = static_cast<std::uint8_t>(bound<std::int64_t>(alpha, 0, 240));
    });
    each_cell(*document, "teleport", [&](int x, int y, const json::value& cell) {
        std::string link = cell.is_object() ? text_or(cell.get_object(), "id", "") : "";
        if (!link.empty()) teleports_.append(x, y, std::move(link));
    });
    each_cell(*document, "boss", [&](int x, int y, const json::value& cell) {
        std::string boss = cell.is_object() ? text_of_first(cell.get_object(), {"id", "boss"}) : "";
        // A boss may be given as a bare string in place of an object.
        if (cell.is_string()) boss = as_text(cell).value_or("");
        if (!boss.empty()) bosses_.append(x, y, std::move(boss));
    });
    each_cell(*document, "light", [&](int x, int y, const json::value& cell) {
        if (!cell.is_object()) return;
        const json::object& light = cell.get_object();
        const json::value* color = find(light, "color");
        lights_.append(
            x, y,
            LightCell{static_cast<std::int32_t>(bound<std::int64_t>(int_or(light, "radius", 1), 1, MAX_LIGHT_RADIUS)),
                      static_cast<std::uint8_t>(bound<std::int64_t>(int_or(light, "intensity", 200), 0, 255)),
                      (color ? as_rgb(*color) : std::nullopt).value_or(LightCell{}.color)});
    });
}

void MapDocument::read_size(const json::object& document) {
    const json::array* ground = find_array(document, "ground");
    const json::array* rows = find_array(document, "height");

    // Older documents carry rows in place of the numbers, or a 0; then the rows themselves tell.
    const json::value* width_value = find(document, "width");
    // A width that is an array or object is no number to read; it counts as 0 here and is taken
    // from the ground's first row below.
    const bool counted = width_value && width_value->is_structured();
    std::int64_t width = counted ? 0 : whole_number(document, "width");
    std::int64_t height = rows ? static_cast<std::int64_t>(rows->size()) : whole_number(document, "height");
    // The first row stands for all of them. A width of 0 with a "height" of three rows of four
    // cells gives a map of 4 by 3.
    if (width == 0 && !counted && rows && !rows->empty()) width = length_of(&rows->front());
    if (width == 0 && ground && !ground->empty()) width = length_of(&ground->front());
    if (height == 0 && ground) height = static_cast<std::int64_t>(ground->size());

    if (width <= 0 || height <= 0) throw MapError("the map has no tiles");
    // Divides instead of multiplying, so a huge height can't overflow the test: at a width of 2000
    // up to 500 rows pass. The check on 0 above has to come first because of this division.
    if (width > MAX_TILES || height > MAX_TILES / width) throw MapError("the map is too large");
    width_ = static_cast<int>(width);
    height_ = static_cast<int>(height);

    const std::int64_t tile_size = int_or(document, "tile_size", 32);
    if (tile_size < 1 || tile_size > MAX_TILE_SIZE) throw MapError("the map's tile size is impossible");
    tile_size_ = static_cast<int>(tile_size);
}

// Calls `use` for every cell of a layer that isn't empty and lies on the map.
template <class Use>
void MapDocument::each_cell(const json::object& document, std::string_view layer, Use use) const {
    const json::array* rows = find_array(document, layer);
    if (!rows) return;
    // Rows and cells beyond the map's size are skipped, and short or missing ones simply leave
    // their places empty, so `use` can call place() without a check.
    for (std::size_t y = 0; y < std::min<std::size_t>(rows->size(), height_); ++y) {
        const json::array* row = (*rows)[y].if_array();
        if (!row) continue;
        for (std::size_t x = 0; x < std::min<std::size_t>(row->size(), width_); ++x) {
            const json::value& cell = (*row)[x];
            if (as_bool(cell)) use(static_cast<int>(x), static_cast<int>(y), cell);
        }
    }
}

void MapDocument::read_pictures(const json::object& document) {
    const json::object* meta = find_object(document, "layer_meta");
    for (std::size_t i = 0; i < PICTURE_LAYERS; ++i) {
        std::vector<TileRef>& tiles = pictures_[i];
        each_cell(document, PICTURE_NAMES[i], [&](int x, int y, const json::value& cell) {
            const TileRef tile = read_tile(cell, NewTileset::add);
            if (!tile) return;
            // Waits for the first readable tile, so that a layer of nothing but unreadable cells
            // stays without memory too.
            if (tiles.empty()) tiles.resize(place(0, height_));
            tiles[place(x, y)] = tile;
        });
        if (const json::object* options = meta ? find_object(*meta, PICTURE_NAMES[i]) : nullptr) {
            // Without an entry in "layer_meta" the layer keeps the defaults of Billboard.
            billboards_[i] = Billboard{bool_or(*options, "billboard", false),
                                       bound(real_or(*options, "billboard_scale", 1.0), 0.0, MAX_SCALE)};
        }
    }
}

void MapDocument::read_interactive(const json::object& document) {
    // The pictures inside a cell may only use tilesets that some cell names as its own, so those come first.
    each_cell(document, "interactive", [&](int, int, const json::value& cell) { read_tile(cell, NewTileset::add); });
    each_cell(document, "interactive", [&](int x, int y, const json::value& value) {
        const json::object* cell = value.if_object();
        if (!cell) return;
        // The first pass has registered the tileset already, so refusing new ones loses nothing
        // here.
        const TileRef own = read_tile(value, NewTileset::refuse);
        const std::string type = lower(text_or(*cell, "type", ""));
        if (type == "door") {
            const json::object* sprites = find_object(*cell, "sprites");
            const json::value* closed = sprites ? find(*sprites, "closed") : nullptr;
            // A picture that is missing or uses a tileset nobody registered becomes an empty tile;
            // the door itself stays.
            const TileRef picture = closed ? read_tile(*closed, NewTileset::refuse) : TileRef{};
            interactive_.append(x, y, InteractiveCell{own, DoorCell{bool_or(*cell, "open", false), picture}});
        } else if (std::string skill = lower(text_or(*cell, "skill", type)); !skill.empty()) {
            // Without a "skill" the type names it: a cell with only the type "Mining" is a node of
            // the skill "mining".
            interactive_.append(x, y, InteractiveCell{own, read_node(*cell, std::move(skill), own)});
        } else if (own) {
            // Neither door nor node: worth keeping only for its picture.
            interactive_.append(x, y, InteractiveCell{own, {}});
        }
    });
}

NodeCell MapDocument::read_node(const json::object& cell, std::string skill, TileRef own) {
    NodeCell node;
    node.skill = std::move(skill);
    node.item = text_of_first(cell, {"item", "resource"});
    node.id = text_or(cell, "id", "");
    if (const json::value* difficulty = find(cell, "difficulty")) node.difficulty = as_real(*difficulty);
    if (const json::value* xp = find(cell, "xp")) node.xp = as_int(*xp);
    node.rarity = text_or(cell, "rarity", node.rarity);
    node.respawn_ms = std::max<std::int64_t>(0, int_or(cell, "respawn_ms", node.respawn_ms));
    // Falls back to the respawn time just read, so the order of these two lines matters: a
    // "respawn_ms" of 5000 alone sets both to 5000.
    node.failure_ms = std::max<std::int64_t>(0, int_or(cell, "fail_cd_ms", node.respawn_ms));
    node.levels = levels_of(cell);
    if (const json::value* icon = find(cell, "ore_icon")) node.icon = as_int(*icon);

    const json::object* sprites = find_object(cell, "sprites");
    const json::value* sprite = sprites ? first_of(*sprites, {"ready", "closed", "open"}) : nullptr;
    // The cell's own picture serves only where no sprite is given. One that is given but can't be
    // read leaves the node without a picture.
    node.picture = sprite ? read_tile(*sprite, NewTileset::refuse) : own;
    return node;
}

// Gives an empty tile for whatever can't be read and throws only when a list is full. Adding to
// the lists is its side effect, so the order of the calls decides the tilesets' numbers.
TileRef MapDocument::read_tile(const json::value& cell, NewTileset new_tileset) {
    const json::object* object = cell.if_object();
    const json::value* name = object ? find(*object, "tileset") : nullptr;
    const json::value* number = object ? find(*object, "index") : nullptr;
    if (!name || !name->is_string() || name->get_string().empty() || !number) return {};
    const std::int64_t index = as_int(*number).value_or(NO_INDEX);
    // True only when the index survives the cast to 32 bits unchanged.
    if (index != static_cast<std::int32_t>(index)) return {};

    TileRef tile;
    const std::string_view wanted = name->get_string();
    auto tileset = std::find(tilesets_.begin(), tilesets_.end(), wanted);
    if (tileset == tilesets_.end()) {
        if (new_tileset == NewTileset::refuse) return {};
        if (tilesets_.size() == MAX_TILESETS) throw MapError("the map uses too many tilesets");
        // Growing the list invalidates the iterator, so it is taken anew from the result; its
        // distance from the beginning is needed below.
        tileset = tilesets_.emplace(tilesets_.end(), wanted);
    }
    tile.index = static_cast<std::int32_t>(index);
    // Counts from 1, because 0 marks an empty cell: the first tileset has number 1, and tileset_of
    // takes the 1 off again.
    tile.tileset = static_cast<std::uint16_t>(tileset - tilesets_.begin() + 1);
    if (const json::object* animation = find_object(*object, "anim")) tile.animation = read_animation(*animation);
    return tile;
}

std::uint16_t MapDocument::read_animation(const json::object& animation) {
    Animation read;
    // At least 1, since frame() divides by it.
    read.frame_ms = std::max<std::int64_t>(1, int_or(animation, "ms", 200));
    if (const json::array* frames = find_array(animation, "frames")) {
        for (const json::value& frame : *frames) {
            // An unreadable entry is left out and the later frames move up.
            if (const auto index = as_int(frame)) {
                read.frames.push_back(static_cast<std::int32_t>(bound<std::int64_t>(*index, -1, 1 << 30)));
            }
        }
    } else {
        // "frames" may also be a number: that many consecutive cells, beginning with the tile's
        // own index.
        read.count = int_or(animation, "frames", 0);
    }
    // Maps repeat a handful of animations (water, flames) in thousands of cells.
    auto known = std::find(animations_.begin(), animations_.end(), read);
    // An equal animation found before is shared; only a new one takes a place in the list.
    if (known == animations_.end()) {
        if (animations_.size() == MAX_ANIMATIONS) throw MapError("the map uses too many animations");
        known = animations_.insert(known, std::move(read));
    }
    return static_cast<std::uint16_t>(known - animations_.begin() + 1);
}

TileRef MapDocument::tile(PictureLayer layer, int x, int y) const {
    const std::vector<TileRef>& tiles = pictures_[static_cast<std::size_t>(layer)];
    // The bounds must be checked first: with x equal to the width, place() would yield the first
    // cell of the next row.
    return !tiles.empty() && contains(x, y) ? tiles[place(x, y)] : TileRef{};
}

std::int64_t MapDocument::frame(const TileRef& tile, std::int64_t now_ms) const {
    if (tile.animation == 0) return tile.index;
    const Animation& animation = animations_[tile.animation - 1];
    const std::int64_t step = now_ms / animation.frame_ms;
    // With frames 4, 5, 6 of 200 ms each, 700 ms is step 3, which wraps round to frame 4.
    // floor_mod keeps the place within the list for a negative time too.
    if (!animation.frames.empty()) return animation.frames[floor_mod<std::int64_t>(step, animation.frames.size())];
    // With index 10, a count of 4 and 200 ms, 1300 ms is step 6 and shows cell 12. A count of 0 or
    // 1 leaves the picture still.
    return animation.count > 1 ? tile.index + floor_mod(step, animation.count) : tile.index;
}

std::string_view MapDocument::tileset_of(const TileRef& tile) const {
    // The view points into tilesets_ and is valid only as long as the document lives.
    return tile ? std::string_view(tilesets_[tile.tileset - 1]) : std::string_view();
}

} // namespace qm
