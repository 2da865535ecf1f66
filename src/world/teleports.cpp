#include "world/teleports.h"

#include <algorithm>

#include "base/json.h"
#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"

namespace qm {
namespace {

// Nothing when it lacks its map or its place.
std::optional<Teleports::Link> read_link(const json::value& value) {
    const json::object* link = value.if_object();
    const json::object* target = link ? find_object(*link, "target") : nullptr;
    const json::array* position = target ? find_array(*target, "position") : nullptr;
    const MapId map(target ? text_or(*target, "map", "") : "");
    if (map.empty() || !position || position->size() < 2) return std::nullopt;
    const auto x = as_int((*position)[0]), y = as_int((*position)[1]);
    if (!x || !y) return std::nullopt;
    return Teleports::Link{{map, {*x, *y}}, equal_ignoring_case(text_or(*link, "reason", ""), "respawn")};
}

} // namespace

bool is_pad(const MapDocument& map, Tile tile) { return map.teleports().at(tile.x, tile.y) != nullptr; }

Tile exit_tile(const MapDocument& map, Tile pad, Direction way) {
    const Tile step = next_tile({0, 0}, way);
    const Tile ahead{pad.x + step.x, pad.y + step.y};
    for (const Tile tile : {ahead, Tile{pad.x + step.y, pad.y - step.x}, Tile{pad.x - step.y, pad.y + step.x},
                            Tile{pad.x - step.x, pad.y - step.y}, pad}) {
        if (map.contains(tile.x, tile.y) && !is_pad(map, tile) && !map.collision(tile.x, tile.y)) return tile;
    }
    const Tile held{bound<std::int64_t>(ahead.x, 0, map.width() - 1),
                    bound<std::int64_t>(ahead.y, 0, map.height() - 1)};
    log_line("[TP][WARN] No safe neighbor found; clamped to ({},{})", held.x, held.y);
    return held;
}

Teleports::Teleports(const Assets& assets) {
    json::value table;
    guarded("[TP][ERR] read teleport_links.json failed:", [&] { table = assets.read_json("teleport_links.json"); });
    if (!table.is_object()) return;
    for (const auto& [id, link] : table.get_object()) {
        if (const std::optional<Link> whole = read_link(link)) {
            links_.emplace(id, *whole);
        } else {
            log_line("[TP][WARN] Incomplete teleport target data for '{}' -> {}", std::string_view(id),
                     write_json(link));
        }
    }
}

const Teleports::Link* Teleports::link(const MapDocument& map, Tile tile) const {
    const std::string* id = map.teleports().at(tile.x, tile.y);
    if (!id) return nullptr;
    const auto link = links_.find(*id);
    if (link != links_.end()) return &link->second;
    log_line("[TP][WARN] No teleport link for id '{}'", *id);
    return nullptr;
}

} // namespace qm
