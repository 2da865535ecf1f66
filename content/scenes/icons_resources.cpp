// What the professions gather. Each sheet is a column of eight icons, chosen by the name of the product: copper 0, iron
// and silver 1, gold 2, blue things 3, red ones 4, green ones 5, wood 6, fish 7. A place on a map may name another row.
#include "icons.h"

#include "paint/materials.h"
#include "shapes.h"

namespace scenes {

using namespace paint;

namespace {

constexpr Ramp TIN{STONE[0], STONE[1], SNOW[0], SNOW[1], SNOW[2]};
constexpr Ramp SILVER{STONE[0], STONE[1], STONE[2], STONE[4], SNOW[4]};
constexpr Ramp COAL{INK, NIGHT[1], STONE[0], STONE[1], STONE[2]};
constexpr Ramp BERRY_RED{ROOF[0], ROOF[1], ROOF[1], ROOF[2], ROOF[3]};
constexpr Ramp BERRY_BLUE{NIGHT[1], WATER[0], WATER[1], WATER[2], WATER[3]};
constexpr Ramp EMBER{ROOF[0], ROOF[1], ROOF[3], GOLD[2], GOLD[3]};

// Summer colours below, snow on everything that catches the light.
constexpr Ramp snowed(const Ramp& ramp) { return {ramp[0], ramp[1], ramp[2], SNOW[2], SNOW[4]}; }

struct Row {
    std::string_view shape;
    Ramp ramp;
};
using Column = std::array<Row, 8>;

const Column ORES{{{"nuggets", COPPER},
                   {"nuggets", SILVER},
                   {"nuggets", GOLD},
                   {"crystals", WATER},
                   {"crystals", ROSE},
                   {"crystals", VENOM},
                   {"nuggets", TIN},
                   {"nuggets", COAL}}};

// Only crowns: the trunk is the stump that stays on the map.
const Column TREES{{{"round crown", GRASS},
                    {"round crown", snowed(GRASS)},
                    {"round crown", EMBER},
                    {"pine crown", WATER},
                    {"round crown", ROOF},
                    {"round crown", PINE},
                    {"pine crown", PINE},
                    {"pine crown", snowed(PINE)}}};

const Column BUSHES{{{"berries", BERRY_RED},
                     {"berries", SNOW},
                     {"berries", GOLD},
                     {"berries", BERRY_BLUE},
                     {"berries", ROSE},
                     {"herb", VENOM},
                     {"mushroom", ROOF},
                     {"herb", PINE}}};

const Column CATCHES{{{"leaping fish", ROOF},
                      {"leaping fish", SILVER},
                      {"leaping fish", GOLD},
                      {"leaping fish", WATER},
                      {"leaping fish", ROSE},
                      {"leaping fish", VENOM},
                      {"old boot", WOOD},
                      {"leaping fish", TIN}}};

void write_column(const output::Place& file, const Column& rows) {
    Canvas sheet(16, 16 * 8);
    for (int i = 0; i < 8; ++i) {
        Shape picture = shape(rows[i].shape);
        picture.colours[0] = rows[i].ramp;
        sheet.draw(icon(picture, 16, rows[i].ramp[0]), 0, 16 * i);
    }
    write_png(file, sheet);
}

}  // namespace

void write_resource_icons(const output::Place& professions) {
    write_column(professions / "oresheet.png", ORES);
    write_column(professions / "treesheet.png", TREES);
    write_column(professions / "berrysheet.png", BUSHES);
    write_column(professions / "fishingsheet.png", CATCHES);
}

}  // namespace scenes
