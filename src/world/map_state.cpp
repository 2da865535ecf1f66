#include "world/map_state.h"

namespace qm {

void MapState::load(const MapId& map, bool winter) {
    MapPicturePtr picture = shelf_.get(map, winter);
    MapNature nature = shelf_.nature(map);
    MapId id = map;
    picture_ = std::move(picture);
    nature_ = nature;
    id_ = std::move(id);
    winter_ = winter;
}

} // namespace qm
