#include "check/world.h"

#include <algorithm>

#include "check/check.h"
#include "maps/tileset.h"

namespace check {

bool Map::taken(Point tile) const { return std::find(standing.begin(), standing.end(), tile) != standing.end(); }

World::World(const output::Files& data, Report& report) : data_(data) {
    for (const auto& [name, text] : data.all()) {
        if (!name.ends_with(".json")) continue;
        try {
            if (!name.starts_with("maps/")) {
                tables_[name] = qm::parse_json(text);
                continue;
            }
            const std::string id = name.substr(5, name.size() - 10);
            maps_.emplace(id, Map{id, text.size(), qm::MapDocument(text), {}});
        } catch (const std::exception& error) {
            report.add(name, " can't be read: ", std::string_view(error.what()));
        }
    }
    read_people(report);
}

void World::read_people(Report& report) {
    const auto table = tables_.find("npcs.json");
    if (table == tables_.end() || !table->second.is_array()) return report.add("there is no list of people, npcs.json");
    for (const qm::json::value& row : table->second.get_array()) {
        const qm::json::object* who = row.if_object();
        if (!who) {
            report.add("npcs.json has an entry that is nobody");
            continue;
        }
        Person person{qm::text_or(*who, "name", "somebody"),
                      qm::text_or(*who, "map_name", ""),
                      qm::text_or(*who, "role", ""),
                      qm::text_or(*who, "sprite", ""),
                      {static_cast<int>(qm::int_or(*who, "x", -1)), static_cast<int>(qm::int_or(*who, "y", -1))},
                      qm::bool_or(*who, "stationary", false),
                      {},
                      {}};
        for (const char* key : {"name", "x", "y", "sprite", "dialogue", "stationary", "map_name"})
            if (!qm::find(*who, key)) report.add(person.name, " has no ", key, " in npcs.json");
        if (const qm::json::array* wares = qm::find_array(*who, "inventory"))
            for (const qm::json::value& item : *wares) person.wares.push_back(qm::as_text(item).value_or(""));
        if (const qm::json::array* lines = qm::find_array(*who, "dialogue"))
            for (const qm::json::value& line : *lines) person.lines.push_back(qm::as_text(line).value_or(""));
        if (const auto map = maps_.find(person.map); map != maps_.end() && person.stationary)
            map->second.standing.push_back(person.tile);
        people_.push_back(std::move(person));
    }
}

const Map* World::map(std::string_view id) const {
    const auto found = maps_.find(id);
    return found == maps_.end() ? nullptr : &found->second;
}

const qm::json::object& World::table(std::string_view file) const {
    static const qm::json::object NOTHING;
    const auto found = tables_.find(file);
    return found != tables_.end() && found->second.is_object() ? found->second.get_object() : NOTHING;
}

std::set<std::string, std::less<>> World::list(std::string_view file) const {
    std::set<std::string, std::less<>> names;
    if (const auto found = tables_.find(file); found != tables_.end() && found->second.is_array())
        for (const qm::json::value& entry : found->second.get_array()) names.insert(qm::as_text(entry).value_or(""));
    return names;
}

std::optional<Target> World::target_of(std::string_view link) const {
    const qm::json::object* entry = qm::find_object(table("teleport_links.json"), link);
    const qm::json::object* target = entry ? qm::find_object(*entry, "target") : nullptr;
    const qm::json::array* tile = target ? qm::find_array(*target, "position") : nullptr;
    if (!tile || tile->size() != 2) return std::nullopt;
    return Target{
        map(qm::text_or(*target, "map", "")),
        {static_cast<int>(qm::as_int((*tile)[0]).value_or(-1)), static_cast<int>(qm::as_int((*tile)[1]).value_or(-1))}};
}

Point World::size_of(const std::string& picture) const {
    const std::string* file = data_.find(picture);
    if (!file || file->size() < 24) return {0, 0};
    const auto number = [&](std::size_t at) {
        int value = 0;
        for (std::size_t i = at; i < at + 4; ++i) value = value * 256 + static_cast<unsigned char>((*file)[i]);
        return value;
    };
    return {number(16), number(20)};
}

paint::Canvas World::over(const Map& map, Point at) const {
    paint::Canvas all(maps::CELL, maps::CELL);
    for (const auto layer : {qm::PictureLayer::object5, qm::PictureLayer::object6, qm::PictureLayer::object7,
                             qm::PictureLayer::object8}) {
        const qm::TileRef tile = map.document.tile(layer, at.x, at.y);
        if (!tile) continue;
        const std::string name = "tiles/" + std::string(map.document.tileset_of(tile));
        const std::string* file = data_.find(name);
        if (!file) continue;
        if (!sheets_.contains(name)) sheets_.emplace(name, paint::read_png(*file));
        // All that comes by in a turn of a mill's sails.
        constexpr int TURN = 2000, STEP = 50;
        for (int ms = 0; ms < (tile.animation ? TURN : STEP); ms += STEP) {
            const int cell = tile.animation ? static_cast<int>(map.document.frame(tile, ms)) : tile.index;
            all.draw(maps::cell_of(sheets_.at(name), cell), 0, 0);
        }
    }
    return all;
}

std::vector<std::string> mistakes(const output::Files& data) {
    Report report;
    const World world(data, report);
    for (const auto check :
         {check_files, check_pictures, check_ways, check_people, check_monsters, check_materials, check_gear,
          check_trade, check_gathering, check_professions, check_abilities})
        check(world, report);
    return report.sentences();
}

} // namespace check
