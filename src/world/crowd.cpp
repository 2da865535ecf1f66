#include "world/crowd.h"

namespace qm {
namespace {

// Somebody out of sight would stand on the tile where he was seen last, and leap as soon as the server tells more.
bool is_there(const Standing& standing, const MapId& map) {
    return standing.player && !standing.out_of_sight && MapId(standing.player->map) == map;
}

} // namespace

PointF middle_of(Tile tile, PointF offset, int tile_size) {
    const auto size = static_cast<float>(tile_size);
    return PointF{static_cast<float>(tile.x) + 0.5f, static_cast<float>(tile.y) + 0.5f} * size + offset;
}

void Crowd::refresh(const Roster& roster, const MapId& map) {
    std::erase_if(figures_, [&](const auto& entry) {
        const Standing* known = roster.standing(entry.first);
        return !known || known->player != entry.second.player || !is_there(*known, map);
    });
    for (const auto& [id, standing] : roster.all()) {
        if (!is_there(standing, map)) continue;
        auto figure = figures_.find(id);
        if (figure == figures_.end()) {
            figure = figures_.emplace(id, PlayerFigure{standing.player, ActorLook(wardrobe_), {}}).first;
        }
        figure->second.look.refresh(*standing.player);
        figure->second.godmode = standing.godmode;
    }
}

void Crowd::follow(int tile_size, bool tints, Tick now, SheetStore& sheets) {
    for (auto& [id, figure] : figures_) {
        const Player& player = *figure.player;
        const PointF middle = middle_of(tile_of(player), figure.walker.offset(tile_size), tile_size);
        figure.familiar.update(player, middle, figure.walker.is_walking(), tile_size, now, sheets);
        figure.trail.update(player, figure.look, figure.walker, middle, tints, now);
    }
}

PlayerFigure* Crowd::find(std::string_view id) {
    const auto figure = figures_.find(id);
    return figure == figures_.end() ? nullptr : &figure->second;
}

} // namespace qm
