#include "world/crowd.h"

namespace qm {

void Crowd::refresh(const Roster& roster, const MapId& map) {
    std::erase_if(figures_, [&](const auto& entry) {
        const PlayerPtr known = roster.find(entry.first);
        return known != entry.second.player || MapId(known->map) != map;
    });
    for (const auto& [id, standing] : roster.all()) {
        if (!standing.player || MapId(standing.player->map) != map) continue;
        auto figure = figures_.find(id);
        if (figure == figures_.end()) {
            figure = figures_.emplace(id, PlayerFigure{standing.player, ActorLook(wardrobe_), {}}).first;
        }
        figure->second.look.refresh(*standing.player);
        figure->second.godmode = standing.godmode;
    }
}

PlayerFigure* Crowd::find(std::string_view id) {
    const auto figure = figures_.find(id);
    return figure == figures_.end() ? nullptr : &figure->second;
}

} // namespace qm
