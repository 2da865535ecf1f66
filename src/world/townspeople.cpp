#include "world/townspeople.h"

#include <algorithm>
#include <cstdlib>

#include "base/json.h"
#include "base/log.h"
#include "figures/walker.h"

namespace qm {
namespace {

constexpr Milliseconds STEP_TIME{400}, FRAME_TIME{100};

constexpr Direction opposite(Direction direction) {
    switch (direction) {
        case Direction::down:
            return Direction::up;
        case Direction::up:
            return Direction::down;
        case Direction::right:
            return Direction::left;
        case Direction::left:
            return Direction::right;
    }
    return Direction::down;
}

std::vector<std::string> texts(const json::object& record, std::string_view key) {
    std::vector<std::string> result;
    if (const json::array* list = find_array(record, key)) {
        for (const json::value& entry : *list) {
            if (auto text = as_text(entry)) result.push_back(std::move(*text));
        }
    }
    return result;
}

ActorSheetPtr find_sheet(SheetStore& sheets, const std::string& path) {
    const std::string file = path.substr(path.find_last_of("/\\") + 1);
    for (const std::string& candidate : {path, "npcs/" + file, std::string("npcs/default.png")}) {
        if (ActorSheetPtr sheet = sheets.get(candidate, SheetPlan::person)) return sheet;
    }
    return nullptr;
}

Townsman read_townsman(const json::object& record, SheetStore& sheets) {
    const auto needed = [&](std::string_view key) -> const json::value& {
        const json::value* value = find(record, key);
        if (!value) throw JsonError("a character has no " + std::string(key));
        return *value;
    };
    const auto x = as_int(needed("x")), y = as_int(needed("y"));
    if (!x || !y) throw JsonError("a character stands nowhere");

    Townsman townsman;
    townsman.name = as_text(needed("name")).value_or("");
    townsman.place = {MapId(as_text(needed("map_name")).value_or("")), {*x, *y}};
    townsman.stationary = as_bool(needed("stationary"));
    needed("dialogue");
    townsman.lines = texts(record, "dialogue");
    if (townsman.lines.empty()) townsman.lines = {"..."};
    townsman.role = text_or(record, "role", "");
    townsman.stock = texts(record, "inventory");
    townsman.way = text_or(record, "way", "");
    townsman.sheet = find_sheet(sheets, as_text(needed("sprite")).value_or(""));
    return townsman;
}

} // namespace

void Townsman::stand_at(const Place& there) {
    place = there;
    next_.reset();
    walked_ = {};
}

void Townsman::walk_to(Tile next) {
    if (next == goal()) return;
    // He may still be on the way to where this step begins.
    if (next_) place.tile = *next_;
    next_ = next;
    walked_ = {};
    facing = direction_of(next.x - place.tile.x, next.y - place.tile.y).value_or(facing);
}

void Townsman::update(Milliseconds passed) {
    if (!next_) return;
    walked_ += passed;
    if (walked_ >= STEP_TIME) stand_at({place.map, *next_});
}

PointF Townsman::offset(int tile_size) const {
    if (!next_) return {};
    const auto done = static_cast<float>(std::min(1.0, walked_ / STEP_TIME) * tile_size);
    return PointF{static_cast<float>(next_->x - place.tile.x), static_cast<float>(next_->y - place.tile.y)} * done;
}

Pose Townsman::pose() const {
    // A step begins with the foot forward, and ends on both.
    return {.facing = facing, .frame = next_ ? (1 + static_cast<int>(walked_ / FRAME_TIME)) % 4 : 0};
}

const std::string& Townsman::talk(Direction visitor_looks) {
    facing = opposite(visitor_looks);
    const std::string& line = lines[line_ % lines.size()];
    line_ = (line_ + 1) % lines.size();
    return line;
}

Townspeople::Townspeople(const Assets& assets, SheetStore& sheets) {
    json::value table;
    guarded("[NPC][ERR]", [&] { table = assets.read_json("npcs.json"); });
    if (!table.is_array()) return;
    for (const json::value& record : table.get_array()) {
        guarded("[NPC][WARN]", [&] {
            if (!record.is_object()) throw JsonError("a character is no object");
            people_.push_back(read_townsman(record.get_object(), sheets));
        });
    }
}

Townsman* Townspeople::find(std::string_view name) {
    const auto found = std::find_if(people_.begin(), people_.end(), [&](const Townsman& t) { return t.name == name; });
    return found == people_.end() ? nullptr : &*found;
}

const Townsman* Townspeople::with_role(std::string_view role) const {
    const auto found = std::ranges::find(people_, role, &Townsman::role);
    return found == people_.end() ? nullptr : &*found;
}

const Townsman* Townspeople::at(const Place& place) const {
    const auto found =
        std::find_if(people_.begin(), people_.end(), [&](const Townsman& t) { return !t.hidden && t.place == place; });
    return found == people_.end() ? nullptr : &*found;
}

void Townspeople::hear(const TownsmanState& state, Arrival arrival) {
    Townsman* townsman = find(state.id.empty() ? state.name : state.id);
    if (!townsman) return;
    townsman->hidden = state.hidden;
    const MapId map = state.place.map.empty() ? townsman->place.map : state.place.map;
    const Tile from = townsman->goal(), to = state.place.tile;
    const bool nearby = map == townsman->place.map && std::abs(to.x - from.x) + std::abs(to.y - from.y) <= 1;
    if (nearby && arrival == Arrival::on_foot) {
        townsman->walk_to(to);
    } else {
        townsman->stand_at({map, to});
    }
    townsman->facing = state.facing;
}

void Townspeople::update(Milliseconds passed) {
    for (Townsman& townsman : people_) townsman.update(passed);
}

} // namespace qm
