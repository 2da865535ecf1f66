#include "cave.h"

#include <algorithm>
#include <cstdlib>

#include "brush.h"
#include "cave_things.h"
#include "maps/foreground.h"

namespace rooms {
namespace {

constexpr maps::Light LAVALIGHT{5, 150, 190, 70, 20}, DAYLIGHT{7, 200, 80, 100, 140};

constexpr int AIR_STEP = 7;  // cells between the faint lights

class Builder {
public:
    Builder(Sheet& sheet, const Cave& cave)
        : sheet_(sheet),
          cave_(cave),
          stage_(sheet, cave.id, static_cast<int>(cave.plan.front().size()),
                 static_cast<int>(cave.plan.size()) + maps::FOREGROUND) {
        for (int frame = 0; frame < POOL_FRAMES; ++frame) pool_.push_back(paint_pool(*cave.rock, frame));
    }

    Stage build();

private:
    int last_row() const { return static_cast<int>(cave_.plan.size()) - 1; }
    // The rock goes on beyond the edge, and so do the ways out.
    char letter(int x, int y) const {
        y = std::clamp(y, 0, last_row());
        return x < 0 || x >= stage_.map().width() ? '#' : cave_.plan[y][x];
    }
    Soil soil(int x, int y) const {
        switch (letter(x, y)) {
            case '#': return Soil::ROCK;
            case ',': return Soil::PAVING;
            case '~': return Soil::POOL;
            default: return Soil::EARTH;
        }
    }

    void lay(const paint::Canvas& ground, int x, int y);
    void check_plan() const;
    void check_ways() const;

    Sheet& sheet_;
    const Cave& cave_;
    Stage stage_;
    std::vector<paint::Canvas> pool_;  // its frames
};

void Builder::lay(const paint::Canvas& ground, int x, int y) {
    const paint::Canvas cell = ground.part(x * CELL, y * CELL, CELL, CELL);
    const bool blocked = soil(x, y) == Soil::ROCK || soil(x, y) == Soil::POOL || y > last_row();
    const auto clear = [](paint::Colour pixel) { return pixel.a == 0; };
    if (std::none_of(cell.pixels().begin(), cell.pixels().end(), clear)) {
        stage_.ground(x, y, sheet_.cell(cell), blocked);
        return;
    }
    std::vector<paint::Canvas> frames;
    for (const paint::Canvas& pool : pool_)
        frames.push_back(pool.part(x % POOL_PERIOD * CELL, y % POOL_PERIOD * CELL, CELL, CELL));
    stage_.ground(x, y, sheet_.cell(frames, 280), blocked);
    if (!std::all_of(cell.pixels().begin(), cell.pixels().end(), clear)) stage_.over(x, y, sheet_.cell(cell));
    if (cave_.rock->hot && (x + 5 * y) % 17 == 0) stage_.map().light(x, y, LAVALIGHT);
}

void Builder::check_plan() const {
    for (const std::string_view row : cave_.plan)
        stage_.require(static_cast<int>(row.size()) == stage_.map().width(),
                       "a row has another length: " + std::string(row));
    // A wall needs two cells for its face and one for its top.
    for (int x = 0; x < stage_.map().width(); ++x)
        for (int y = 1, thick = 0; y < stage_.map().height(); ++y) {
            const bool from_edge = thick == y - 1;
            thick = letter(x, y - 1) == '#' ? thick + 1 : 0;
            stage_.require(letter(x, y) == '#' || thick == 0 || thick > 2 || from_edge,
                           "thin rock above " + std::to_string(x) + ", " + std::to_string(y));
        }
}

void Builder::check_ways() const {
    const Reach reach(stage_.map(), {{cave_.exits.front().x, cave_.exits.front().y}});
    for (const Exit& exit : cave_.exits) {
        stage_.require(reach.at(exit.x, exit.y), "an exit cannot be reached");
        stage_.require(reach.at(exit.x + exit.arrival.x, exit.y + exit.arrival.y), "the cell after an exit is blocked");
        for (const Boss& boss : cave_.bosses)
            stage_.require(std::abs(boss.x - exit.x) + std::abs(boss.y - exit.y) > 5, "a boss stands at an exit");
    }
    for (const Boss& boss : cave_.bosses) stage_.require(reach.at(boss.x, boss.y), "a boss cannot be reached");
    for (const Ore& ore : cave_.ores) stage_.require(reach.beside(ore.x, ore.y), "an ore cannot be reached");
}

Stage Builder::build() {
    check_plan();
    const int width = stage_.map().width(), height = stage_.map().height();
    paint::Dice dice(cave_.id);
    const paint::Canvas ground = paint_ground(
        *cave_.rock, width, height, [&](int x, int y) { return soil(x, y); }, dice);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            lay(ground, x, y);
            if (soil(x, y) != Soil::ROCK && x % AIR_STEP == y / AIR_STEP % 2 * (AIR_STEP / 2) && y % AIR_STEP == 0)
                stage_.map().light(x, y, cave_.rock->air);
        }
    for (const Placed& thing : cave_.things) stage_.put(thing);
    for (const Exit& exit : cave_.exits) {
        if (exit.y != 0 && exit.y != last_row()) continue;
        const Piece& stairs = exit.y == 0 ? STAIRS_AHEAD : exit.daylight ? STAIRS_TO_DAY : STAIRS_BACK;
        const int foot = std::max(exit.y, stairs.high - 1);
        stage_.put({&stairs, exit.x - 1, foot});
        for (int row = 0; row < stairs.high; ++row)
            for (const int side : {-1, 1}) stage_.map().block(exit.x + side, foot - row);
    }
    for (const Ore& ore : cave_.ores)
        stage_.map().node(ore.x, ore.y,
                          {.skill = "Mining",
                           .product = ore.product,
                           .difficulty = 1 + ore.level,
                           .xp = 18 + 2 * ore.level,
                           .min_level = ore.level,
                           .icon = ore.icon,
                           .ready = sheet_.cells(*ore.piece).front()});
    const Reach reach(stage_.map(), {{cave_.exits.front().x, cave_.exits.front().y}});
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            if (letter(x, y) == '.' && reach.at(x, y)) stage_.map().encounter(x, y);
    for (const Boss& boss : cave_.bosses) stage_.map().boss(boss.x, boss.y, boss.monster);
    for (const Exit& exit : cave_.exits) {
        stage_.map().pad(exit.x, exit.y, std::string(cave_.id) + '_' + std::string(exit.to));
        if (exit.daylight) stage_.map().light(exit.x, exit.y, DAYLIGHT);
    }
    check_ways();
    return std::move(stage_);
}

}  // namespace

Stage build(Sheet& sheet, const Cave& cave) { return Builder(sheet, cave).build(); }

}  // namespace rooms
