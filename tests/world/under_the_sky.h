/*
 * Sets up a crowded scene that is the same in each run and steps it frame by frame, to measure
 * what the world and its sky cost. The constructor feeds weather, time and players into the
 * network client and only then makes the World, which reads from it. After that pass() moves the
 * clock and the walkers, and frame() does the same, draws and returns the processor time.
 */
#pragma once

#include <ctime>

#include "base/random.h"
#include "characters/cosmetics.h"
#include "engine/effect_sheets.h"
#include "engine/software/software_canvas.h"
#include "model/item_catalogue.h"
#include "world/draw/night.h"
#include "world/sky/sky.h"
#include "world/world.h"

namespace qm {

struct Outing {
    const char* map;
    // A fraction of the day: 0.5 becomes 0.5 * 86400 = 43200 seconds in the packet.
    double time_of_day;
    const char* weather; // rain brings thunder
    enum { plain, lanterns, everything } wear;
    const char* season = "spring";
    int people = 40;
    std::optional<Tile> tile{}; // else where the map has the most light
};

// A client with the game's own data that has seen nothing yet. Its player stands among others, two thirds of whom walk
// to and fro. All of it is the same in every run.
class UnderTheSky {
public:
    static constexpr Size SCREEN{1280, 768};

    UnderTheSky(const Assets& assets, const Outing& outing) : assets_(assets) {
        // Weather and time come before the World is made, so that its first frame already has
        // them.
        set_weather(outing.weather, outing.season);
        net_.receive({{"type", "world_time_update"}, {"time", outing.time_of_day * 86400}});
        const Tile middle = outing.tile ? *outing.tile : brightest(maps_.get(MapId(outing.map), false)->document());
        Random random(1);
        for (int i = 0; i < outing.people; ++i) {
            const std::string name = i == 0 ? "Mira" : "player" + std::to_string(i);
            // The first player stands exactly in the middle; the others are scattered up to 17
            // tiles across and 10 down, which keeps them within the 40 by 24 tiles of the screen.
            auto player = std::make_shared<Player>(middle.x + (i ? random.whole(-17, 17) : 0),
                                                   middle.y + (i ? random.whole(-10, 10) : 0), name);
            player->id = name;
            player->map = MapId(outing.map).wire_path();
            if (outing.wear != Outing::plain) player->gear[GearSlot::lantern] = *find_item("Ember Lantern");
            if (outing.wear == Outing::everything) {
                const std::vector<Cosmetic>& familiars = premium_familiars().offers();
                player->look.premium_selected_familiar = familiars[std::size_t(i) % familiars.size()].id;
                player->look.aura_enabled = true;
                player->gear[GearSlot::boots] = *find_item("Bunny Slippers");
            }
            // The casts to void give both branches the same type, which the conditional operator
            // needs here.
            i == 0 ? void(net_.roster().log_in(player)) : void(net_.roster().add(player));
            people_.push_back(player);
        }
        WorldParts parts{assets, maps_, sheets_, wardrobe_, frame_, net_};
        parts.sky_seed = 1;
        world_.emplace(parts);
    }

    void set_weather(const char* mode, const char* season) {
        net_.receive({{"type", "weather_state"}, {"mode", mode}, {"season", season}, {"thunder", true}});
    }
    Player& me() { return *people_.front(); }
    World& world() { return *world_; }
    const Sky& sky() const { return world_->sky(); }
    double screens_kept() const { return double(frame_.night().bytes()) / (SCREEN.w * SCREEN.h * sizeof(Pixel)); }
    // Image::made() is static and so not bound to this scene: compare two readings instead of
    // using one.
    std::uint64_t made() const { return Image::made() + fonts_.rendered(); }

    // One frame, unseen.
    void pass(std::chrono::milliseconds step = 16ms) {
        now_ += step;
        ++frames_;
        for (std::size_t i = 1; i < people_.size(); ++i) {
            // Every third one stands still. The index shifts the rest against each other: player 1
            // goes left in frame 13, where 13 + 1 = 14, and right in frame 27, where the sum is
            // 28.
            if (i % 3 == 0 || (frames_ + i) % 14 != 0) continue;
            const bool right = (frames_ + i) % 28 == 0;
            const Tile to{people_[i]->x + (right ? 1 : -1), people_[i]->y};
            world_->walk(people_[i], {to, right ? Direction::right : Direction::left, now_, false});
        }
        world_->update(now_, SCREEN);
    }
    // One that is drawn, and the processor's time for it in microseconds.
    double frame(std::chrono::milliseconds step = 16ms) {
        // std::clock() counts the processor time of the process, so time spent waiting is left
        // out.
        const std::clock_t start = std::clock();
        pass(step);
        world_->draw(canvas_);
        return double(std::clock() - start) * 1e6 / CLOCKS_PER_SEC;
    }

private:
    // The middle of the screen that the lamps cover most often.
    static Tile brightest(const MapDocument& map) {
        std::pair<int, Tile> best{0, {}};
        // The margins of 12 and 20 tiles keep the whole screen on the map. A smaller map gives no
        // candidates, and the default tile is returned, as it is without lamps.
        for (int y = 12; y <= map.height() - 12; ++y) {
            for (int x = 20; x <= map.width() - 20; ++x) {
                int covered = 0;
                for (const auto& lamp : map.lights()) {
                    const int side = 2 * lamp.cell.radius;
                    // A lamp counts as a square: with radius 3 and wholly on the screen it adds 6
                    // * 6 = 36. Where lamps overlap, the tiles count for each of them.
                    const Rect lit = centred({side, side}, {lamp.x, lamp.y}).cut(centred({40, 24}, {x, y}));
                    covered += lit.w * lit.h;
                }
                if (covered > best.first) best = {covered, {x, y}};
            }
        }
        return best.second;
    }

    // Only a reference: the assets must outlive this object.
    const Assets& assets_;
    asio::io_context io_;
    Tick now_{1000h};
    std::size_t frames_ = 0;
    NetworkClient net_{io_, {}, {[this] { return now_; }, wall_now}};
    SheetStore sheets_{assets_, "psprites"};
    Wardrobe wardrobe_{sheets_};
    Fonts fonts_{assets_};
    MapShelf maps_{assets_};
    EffectSheets effects_{assets_};
    WorldFrame frame_{fonts_, assets_, effects_};
    SoftwareCanvas canvas_{SCREEN};
    std::vector<PlayerPtr> people_;
    // Declared last and so destroyed first, while the parts that it was given are still there.
    std::optional<World> world_;
};

} // namespace qm
