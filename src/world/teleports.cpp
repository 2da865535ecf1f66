#include "world/teleports.h"

#include <algorithm>

#include "base/json.h"
#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"

namespace qm {
namespace {

const std::string* pad_at(const MapDocument& map, Tile tile) {
    const bool on_map = tile.x >= 0 && tile.y >= 0 && tile.x < map.width() && tile.y < map.height();
    return on_map ? map.teleports().at(static_cast<int>(tile.x), static_cast<int>(tile.y)) : nullptr;
}

Teleports::Link read_link(const json::value& value) {
    const json::object* link = value.if_object();
    const json::object* target = link ? find_object(*link, "target") : nullptr;
    const json::array* position = target ? find_array(*target, "position") : nullptr;
    const MapId map(target ? text_or(*target, "map", "") : "");
    if (map.empty() || !position || position->size() < 2) throw JsonError("incomplete target");
    const auto x = as_int((*position)[0]), y = as_int((*position)[1]);
    if (!x || !y) throw JsonError("unreadable position");
    return {{map, {*x, *y}}, equal_ignoring_case(text_or(*link, "reason", ""), "respawn")};
}

} // namespace

bool is_pad(const MapDocument& map, Tile tile) { return pad_at(map, tile) != nullptr; }

Tile exit_tile(const MapDocument& map, Tile pad, Direction way) {
    const Tile step = next_tile({0, 0}, way);
    const Tile ahead{pad.x + step.x, pad.y + step.y};
    for (const Tile tile : {ahead, Tile{pad.x + step.y, pad.y - step.x}, Tile{pad.x - step.y, pad.y + step.x},
                            Tile{pad.x - step.x, pad.y - step.y}, pad}) {
        const bool on_map = tile.x >= 0 && tile.y >= 0 && tile.x < map.width() && tile.y < map.height();
        if (on_map && !is_pad(map, tile) && !map.collision(static_cast<int>(tile.x), static_cast<int>(tile.y))) {
            return tile;
        }
    }
    return {bound<std::int64_t>(ahead.x, 0, map.width() - 1), bound<std::int64_t>(ahead.y, 0, map.height() - 1)};
}

Teleports::Teleports(const Assets& assets) {
    json::value table;
    guarded("[TP][ERR]", [&] { table = assets.read_json("teleport_links.json"); });
    if (!table.is_object()) return;
    for (const auto& [id, link] : table.get_object()) {
        guarded("[TP][WARN]", [&] { links_.emplace(id, read_link(link)); });
    }
}

const Teleports::Link* Teleports::link(const MapDocument& map, Tile tile) const {
    const std::string* id = pad_at(map, tile);
    const auto link = id ? links_.find(*id) : links_.end();
    return link == links_.end() ? nullptr : &link->second;
}

} // namespace qm
