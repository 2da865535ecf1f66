#pragma once

#include <fmt/format.h>

#include "world/sky/sky.h"
#include "world/small_town.h"

namespace qm {

// The small town's client on wide, white maps without anybody on them: "field" and "forest" lie under the sky, "cave"
// is always dark and "inn" is a room. Its sky is the same in every run.
class OpenCountry : public SmallTown {
public:
    OpenCountry() {
        SoftwareCanvas white({16, 16});
        white.clear(WHITE);
        write("tiles/white.png", encode_png(white.take()));
        for (const char* name : {"field", "forest", "cave"}) write_map(name, {60, 44});
        write("always_dark_maps.json", R"(["cave"])");
        write("night_excluded_maps.json", R"(["inn"])");
        write("cloud_excluded_maps.json", R"(["inn", "cave"])");
        write("firefly_maps.json", R"(["forest"])");
        screen = {1280, 768};
        weather("none");
    }
    ~OpenCountry() { world.reset(); }

    void write_map(const std::string& name, Size tiles, json::object more_layers = {}) {
        const json::array row(std::size_t(tiles.w), json::object{{"tileset", "white.png"}, {"index", 0}});
        more_layers["width"] = tiles.w;
        more_layers["height"] = tiles.h;
        more_layers["ground"] = json::array(std::size_t(tiles.h), row);
        write("maps/" + name + ".json", write_json(more_layers));
    }

    // At a time of the day, from 0 to 1. Without `plays` it is the view behind the login form.
    const Sky& begin(const std::string& map, double time_of_day, Tile tile = {30, 22}, bool plays = true) {
        world.reset();
        hear(fmt::format(R"({{"type": "world_time_update", "time": {}}})", time_of_day * 86400));
        WorldParts own{assets, shelf_.emplace(assets), sheets, wardrobe, frame, net, audio};
        own.sky = profile;
        own.sky_seed = 7;
        if (plays) {
            net.roster().log_in(me = add_player("Ann", map, tile));
            world.emplace(own);
        } else {
            world.emplace(own, Place{MapId(map), tile});
        }
        world->update(now, screen);
        return world->sky();
    }
    void weather(std::string_view mode, bool thunder = false) {
        hear(fmt::format(R"({{"type": "weather_state", "season": "spring", "mode": "{}", "thunder": {}}})", mode,
                         thunder));
    }
    void go_to(const std::string& map, Tile tile) {
        world->travel({MapId(map), tile}, Arrival::teleport);
        me->map = MapId(map).wire_path();
        me->x = tile.x;
        me->y = tile.y;
    }
    Image picture() {
        SoftwareCanvas canvas(screen);
        world->draw(canvas);
        return canvas.take();
    }

    SkyProfile profile;
    AudioManager* audio = nullptr;

private:
    std::optional<MapShelf> shelf_; // reads the lists of maps, so it comes after them
};

} // namespace qm
