#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "base/files.h"
#include "base/random.h"
#include "engine/effect_sheets.h"
#include "engine/software/software_canvas.h"
#include "world/world.h"

namespace qm {

// A map drawn in letters: '#' can't be entered, 'D' is a closed door, digits are pads named after the map and
// themselves ("town1"), 'E' is a door with such a pad in it, '~' is water that moves, 'm' may be a monster's home, and
// on 'K' stands the boss "king". Everything stands on grass.
inline std::string map_text(const std::string& name, const std::vector<std::string>& rows) {
    const auto tile = [](int index) { return json::object{{"tileset", "tiles.png"}, {"index", index}}; };
    std::map<std::string, json::array> layers;
    for (const std::string& row : rows) {
        std::map<std::string, json::array> cells;
        for (const char letter : row) {
            json::object ground = tile(letter == '~' ? 1 : 0);
            if (letter == '~') ground["anim"] = {{"ms", 100}, {"frames", 2}};
            cells["ground"].push_back(std::move(ground));
            cells["object1"].push_back(letter == '#' ? json::value(tile(3)) : json::value(0));
            cells["collision"].push_back(letter == '#' ? 1 : 0);
            cells["encounter"].push_back(letter == 'm' ? 1 : 0);
            cells["boss"].push_back(letter == 'K' ? json::value("king") : json::value(0));
            const bool door = letter == 'D' || letter == 'E', pad = letter == 'E' || (letter >= '0' && letter <= '9');
            cells["interactive"].push_back(
                door ? json::value({{"type", "door"}, {"open", false}, {"sprites", {{"closed", tile(3)}}}}) : 0);
            cells["teleport"].push_back(pad ? json::value({{"id", name + letter}}) : 0);
        }
        for (auto& [layer, row_of_cells] : cells) layers[layer].push_back(std::move(row_of_cells));
    }
    json::object map{{"width", rows.front().size()}, {"height", rows.size()}};
    for (auto& [layer, cells] : layers) map[layer] = std::move(cells);
    return write_json(map);
}

inline void write_below(const fs::path& folder, const std::string& path, std::string_view bytes) {
    fs::create_directories((folder / path).parent_path());
    write_atomically(folder / path, bytes);
}

// The data of a game with a town and an inn, in a folder of the test's own.
inline fs::path small_town_data() {
    const fs::path folder = fs::path(testing::TempDir()) / ("qm-town-" + new_uuid());
    write_below(folder, "maps/town.json",
                map_text("town", {"####################", //
                                  "#..................#", //
                                  "#..................#", //
                                  "#....###D###.......#", //
                                  "#....#..1..#.......#", //
                                  "#....#######..~~...#", //
                                  "#.............~~...#", //
                                  "#..................#", //
                                  "####################"}));
    write_below(folder, "maps/inn.json",
                map_text("inn", {"########", //
                                 "#......#", //
                                 "#......#", //
                                 "####1###"}));
    write_below(folder, "maps/broken.json", R"({"width": 12, "height": )");
    write_below(folder, "teleport_links.json", R"({"town1": {"target": {"map": "inn", "position": [4, 3]}},
                                     "inn1": {"target": {"map": "Town.json", "position": [8, 4]}},
                                     "odd": {"target": {"map": "inn"}}})");
    write_below(folder, "npcs.json",
                R"([{"name": "Reke", "map_name": "town", "x": 12, "y": 2, "sprite": "npcs/elder.png",
                            "stationary": true, "role": "questgiver", "dialogue": ["Work?", "No?"]},
                           {"name": "nobody"},
                           {"name": "Tam", "map_name": "town", "x": 3, "y": 7, "sprite": "npcs/boy.png",
                            "stationary": false, "dialogue": []}])");
    SoftwareCanvas tiles({64, 16});
    const Rgba colours[] = {{60, 140, 60}, {40, 90, 170}, {50, 110, 190}, {90, 80, 70}};
    for (int i = 0; i < 4; ++i) tiles.fill({16 * i, 0, 16, 16}, colours[i]);
    write_below(folder, "tiles/tiles.png", encode_png(tiles.take()));
    return folder;
}

// That town at noon, a client whose time the test moves, and what it sends.
class SmallTown {
public:
    SmallTown() {
        net.watch_sending([this](const json::object& packet) { sent.push_back(packet); });
        hear(R"({"type": "world_time_update", "time": 43200})");
    }
    ~SmallTown() {
        world.reset();
        fs::remove_all(folder);
    }

    void write(const std::string& path, std::string_view bytes) { write_below(folder, path, bytes); }

    PlayerPtr add_player(const std::string& name, const std::string& map, Tile tile) {
        auto player = std::make_shared<Player>(tile.x, tile.y, name);
        player->id = name;
        player->map = MapId(map).wire_path();
        return player;
    }
    // The world of a player who has just logged in there.
    World& enter(const std::string& map, Tile tile) {
        me = add_player("Ann", map, tile);
        net.roster().log_in(me);
        return world.emplace(parts);
    }
    // As long as this, in frames of 16 ms.
    void pass(std::chrono::milliseconds time, std::optional<Direction> held = std::nullopt) {
        for (const Tick end = now + time; now < end;) {
            now += std::min<Tick::duration>(std::chrono::milliseconds(16), end - now);
            world->update(now, screen, held);
        }
    }
    void hear(std::string_view packet) { net.receive(parse_json(packet).as_object()); }
    // Of one type, since the last call of any.
    std::vector<json::object> packets(std::string_view type) {
        std::vector<json::object> found;
        for (json::object& packet : std::exchange(sent, {})) {
            if (text_or(packet, "type", "") == type) found.push_back(std::move(packet));
        }
        return found;
    }

    const fs::path folder = small_town_data();
    Tick now{std::chrono::hours(1'000)};
    Size screen{320, 256};
    std::vector<json::object> sent;
    asio::io_context io;
    NetworkClient net{io, {}, {[this] { return now; }, wall_now}};
    Assets assets{folder};
    SheetStore sheets{assets, folder / "psprites"};
    Wardrobe wardrobe{sheets};
    Fonts fonts{assets};
    MapShelf maps{assets};
    EffectSheets effects{assets};
    WorldFrame frame{fonts, assets, effects};
    WorldParts parts{assets, maps, sheets, wardrobe, frame, net};
    PlayerPtr me;
    std::optional<World> world;
};

} // namespace qm
