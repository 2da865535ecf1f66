// What a frame of the town costs, beside things done in the same run: machines differ, ratios don't.
//
//     world_bench [FOLDER]     with the game's data in that folder
#include <fmt/format.h>

#include <cstdlib>

#include "base/log.h"
#include "base/random.h"
#include "best_time.h"
#include "engine/effect_sheets.h"
#include "engine/software/software_canvas.h"
#include "engine/window.h"
#include "sdl_blend.h"
#include "sky_frames.h"
#include "world/world.h"

namespace {

using namespace qm;
using namespace std::chrono_literals;

constexpr Size SCREEN{1280, 768};

// Strangers who walk about the north of the town, each in his own hair.
class Crowded {
public:
    // The client gets a clock that returns now_, so time passes only as frames are drawn, however
    // long they really take. Packets go straight into receive(), without a server.
    Crowded(const Assets& assets, MapShelf& maps, SheetStore& sheets, Wardrobe& wardrobe, WorldFrame& frame, int people)
        : net_(io_, {}, {[this] { return now_; }, wall_now}) {
        net_.receive({{"type", "world_time_update"}, {"time", 43200}});
        net_.receive({{"type", "weather_state"}, {"mode", "none"}});
        // A fixed seed gives the same crowd in each run, so that times can be compared.
        Random random(1);
        const auto styles = wardrobe.hair_styles().pictures();
        for (int i = 0; i < people; ++i) {
            const std::string name = "player" + std::to_string(i);
            auto player = std::make_shared<Player>(random.whole(1, 38), random.whole(1, 22), name);
            player->id = name;
            player->map = "data/maps/wendlemoor.json";
            // The styles are dealt out in turn: with 12 of them, person 14 gets the third. Without
            // any, the look stays as it is.
            if (!styles.empty()) player->look.hair_style = std::next(styles.begin(), i % styles.size())->first;
            player->look.hair_color = Rgb{std::uint8_t(random.whole(40, 220)), 90, std::uint8_t(random.whole(20, 120))};
            net_.roster().add(player);
        }
        // Built last, when the roster is full and the time and weather have been received.
        world_.emplace(WorldParts{assets, maps, sheets, wardrobe, frame, net_}, Place{MapId("wendlemoor"), {12, 6}});
    }
    // Nobody walks in it, and nothing new comes into view.
    void quiet_frame(Canvas& canvas) {
        now_ += 16ms;
        world_->update(now_, canvas.size());
        world_->draw(canvas);
    }
    void frame(Canvas& canvas) {
        now_ += 16ms;
        for (const auto& [id, standing] : net_.roster().all()) {
            // Every twentieth visit to a player is a step, counted across frames: 40 people take
            // two steps in each frame, 100 take five, and 10 take one in every second frame.
            if (++turn_ % 20 == 0)
                world_->walk(
                    standing.player,
                    {{standing.player->x + (turn_ % 40 ? 1 : -1), standing.player->y}, Direction::right, now_, false});
        }
        world_->update(now_, canvas.size());
        world_->draw(canvas);
    }

private:
    // The order matters: net_ is built on io_, and world_ is given net_, so world_ has to be
    // destroyed first and io_ last.
    asio::io_context io_;
    Tick now_{1000h};
    NetworkClient net_;
    std::optional<World> world_;
    int turn_ = 0;
};

// A square map of the same tiles, again and again.
json::object repeated(json::object map, std::size_t side) {
    const auto width = static_cast<std::size_t>(int_or(map, "width", 1));
    for (auto& [layer, value] : map) {
        if (!value.is_array()) continue;
        // Takes the rows out and leaves an empty array in their place, which the loop then fills.
        const json::array rows = std::exchange(value.get_array(), {});
        for (std::size_t y = 0; y < side; ++y) {
            const json::array& row = rows.at(y % rows.size()).as_array(); // without the empty cells at its end
            json::array longer;
            for (std::size_t x = 0; x < side; ++x) {
                // Rows may be shorter than the map is wide. With a width of 30 and a row of 25
                // cells, x = 27 gives 0 and x = 31 gives cell 1 again.
                longer.push_back(x % width < row.size() ? row[x % width] : json::value(0));
            }
            value.get_array().push_back(std::move(longer));
        }
    }
    map["width"] = map["height"] = side;
    return map;
}

// The most pixels that are kept of one group of layers on a walk all over a map, in screens.
double screens_kept(const MapPicture& map) {
    // One cache serves the whole walk, so the result shows how much it holds on to as the view
    // moves on.
    TileChunkCache chunks;
    SoftwareCanvas canvas(SCREEN);
    Camera camera;
    std::size_t most = 0;
    for (int y = 0; y < map.document().height(); y += 4) {
        for (int x = 0; x < map.document().width(); x += 4) {
            camera.place(map.document(), {x, y}, SCREEN);
            const View view(map.document(), camera, SCREEN);
            for (const TileGroup group : {TileGroup::floor, TileGroup::roof}) {
                chunks.draw(canvas, map, view, group, 0);
                // Looked at after each draw and for each group by itself: the result is a peak,
                // and never the sum of floor and roof.
                most = std::max(most, chunks.pixels(group));
            }
        }
    }
    // A screen is 1280 * 768 = 983,040 pixels, so 1,966,080 pixels kept are 2 screens.
    return double(most) / (SCREEN.w * SCREEN.h);
}

// From the finished frame to the window, without a graphics card. Nothing takes it there unless the measurement has a
// display of its own: xvfb-run build/bench/world_bench
void report_way_to_window(Size size, double drawn, double allowed) {
    // Has to come before the window is made, since SDL chooses its video driver when it starts.
    if (!std::getenv("DISPLAY")) setenv("SDL_VIDEODRIVER", "dummy", 1);
    Window window({.logical = SCREEN, .window = size, .opengl = false, .vsync = false});
    const double shown = best_time([&] { window.present(); }, 200);
    // The drawing is on both sides of the comparison, so a limit of 1.5 lets the way to the window
    // cost half as much as the drawing.
    report(fmt::format("the same, up to a window of {} x {}", size.w, size.h).c_str(), drawn + shown,
           "the drawing alone", drawn, allowed);
}

} // namespace

int main(int argc, char** argv) {
    set_log_sink([](std::string_view) {});
    const Assets assets = argc > 1 ? Assets(argv[1]) : Assets::find();
    SheetStore sheets(assets, "psprites");
    Wardrobe wardrobe(sheets);
    Fonts fonts(assets);
    EffectSheets effects(assets);
    WorldFrame frame(fonts, assets, effects);

    MapShelf maps(assets);
    double first = 1e12;
    for (int i = 0; i < 5; ++i)
        first = std::min(first, best_time([&] { MapShelf(assets).get(MapId("wendlemoor"), true); }, 1));
    // Puts the town on the shared shelf before the second measurement, which is about a map that
    // is already there.
    maps.get(MapId("wendlemoor"), true);
    MapState map(maps);
    report("the town's map again", best_time([&] { map.load(MapId("wendlemoor"), true); }, 20), "for the first time",
           first, 0.33);

    SoftwareCanvas canvas(SCREEN);
    const auto time_with = [&](int people) {
        Crowded town(assets, maps, sheets, wardrobe, frame, people);
        // The first frames also load and prepare pictures. They are drawn before the clock starts,
        // so that only the usual cost is measured.
        for (int i = 0; i < 100; ++i) town.frame(canvas); // until all has been seen
        return best_time([&] { town.frame(canvas); }, 200);
    };
    // Kept, because both windows below are measured against this same drawing time.
    const double drawn = time_with(40);
    report("a frame with 40 players", drawn, "one full-screen blend of SDL", sdl_blend_time(SCREEN), 4);
    report_way_to_window({1280, 768}, drawn, 1.5);
    report_way_to_window({1920, 1080}, drawn, 6);
    const double few = time_with(10);
    report("a frame with 100 players", time_with(100), "with 10", few, 2);

    MapDocument document(write_json(repeated(assets.read_json("maps/wendlemoor.json").as_object(), 100)));
    // Gathered while the document is still here: it names the tilesets and their tile size, and is
    // moved into the MapPicture afterwards.
    std::vector<MapPicture::TilesetPtr> tilesets;
    for (const std::string& file : document.tilesets()) {
        const Image picture = decode_image(assets.read_bytes("tiles/" + file));
        tilesets.push_back(std::make_shared<const Tileset>(picture, document.tile_size()));
    }
    fmt::print("a walk all over a map of 100 x 100 tiles keeps {:.2f} screens of a group (at most 4)\n",
               screens_kept(MapPicture(std::move(document), std::move(tilesets))));

    Crowded town(assets, maps, sheets, wardrobe, frame, 40);
    for (int i = 0; i < 200; ++i) town.quiet_frame(canvas);
    // Both are running totals, so what one frame makes is the difference. The 200 frames before it
    // have already made whatever is made once and kept.
    const std::uint64_t images = Image::made(), texts = fonts.rendered();
    town.quiet_frame(canvas);
    fmt::print("a quiet frame makes {} images and renders {} texts (at most 0)\n", Image::made() - images,
               fonts.rendered() - texts);

    // The lambda captures nothing, which lets it pass as the plain function pointer that is asked
    // for.
    measure_sky_frames(assets, [] { return sdl_blend_time(SCREEN); });
    measure_sky_memory(assets);
}
