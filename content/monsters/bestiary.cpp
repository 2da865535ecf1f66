#include <array>
#include <stdexcept>
#include <string>

#include "monsters.h"
#include "painters.h"

namespace monsters {
namespace {

constexpr std::array BESTIARY{
    Monster{"Slime", paint_slime, paint_slime_in_battle},
    Monster{"Rabbit", paint_rabbit},
    Monster{"Snake", paint_snake},
    Monster{"Hawk", paint_hawk},
    Monster{"Wolf", paint_wolf, paint_wolf_in_battle},
    Monster{"Goblin", paint_goblin},
    Monster{"Bat", paint_bat},
    Monster{"Spider", paint_spider},
    Monster{"Poison Spider", paint_poison_spider},
    Monster{"Squir", paint_squir},
    Monster{"Orc", paint_orc},
    Monster{"Imp", paint_imp},
    Monster{"Dark Imp", paint_dark_imp},
    Monster{"Scorpion", paint_scorpion},
    Monster{"Treant", paint_treant},
    Monster{"Fae", paint_fae},
    Monster{"Troll", paint_troll},
    Monster{"Skeleton King", paint_skeleton_king},
    Monster{"Cerberus", paint_cerberus},
    Monster{"Giant Flame", paint_giant_flame},
    Monster{"Dragon", paint_dragon},
};

int lowest_row(const Canvas& cell) {
    for (int y = cell.height() - 1; y >= 0; --y)
        for (int x = 0; x < cell.width(); ++x)
            if (cell.get(x, y).a) return y;
    return -1;
}

// The game sets a monster on the ground by its lowest pixel: a frame that ends higher or lower would make it jump.
void demand_even_feet(const Monster& monster, const Canvas& cell, int expected, int frame) {
    if (const int row = lowest_row(cell); row != expected)
        throw std::logic_error(std::string(monster.key) + ": frame " + std::to_string(frame) + " ends in row " +
                               std::to_string(row) + ", the standing one in row " + std::to_string(expected));
}

// Effects play at the middle of a cell, and the arrow stands at its right edge: the figure lies between the two.
Canvas with_battle_row(const Canvas& walking, const Monster& monster) {
    Canvas figure(CELL, CELL), all(walking.width(), walking.height() + 2 * CELL);
    monster.paint_in_battle(figure);
    all.draw(walking, 0, 0);
    all.draw(figure, CELL / 2 + 5, walking.height() + CELL / 2 - 2);
    return all;
}

}  // namespace

std::span<const Monster> bestiary() { return BESTIARY; }

Canvas portrait(const Monster& monster, const Pose& pose) {
    Canvas cell(CELL, CELL);
    monster.paint(cell, pose);
    return cell;
}

Canvas mirror_image(const Monster& monster, const Pose& pose) {
    const MirrorLight light;
    return portrait(monster, pose).mirrored();
}

Canvas sheet(const Monster& monster) {
    Canvas drawn(4 * CELL, 4 * CELL);
    constexpr std::array ROWS{Facing::DOWN, Facing::UP, Facing::RIGHT};
    for (int row = 0; row < 3; ++row) {
        const int feet = lowest_row(portrait(monster, {ROWS[row], 0}));
        for (int frame = 0; frame < 4; ++frame) {
            const Canvas cell = portrait(monster, {ROWS[row], frame});
            demand_even_feet(monster, cell, feet, frame);
            drawn.draw(cell, frame * CELL, row * CELL);
            if (ROWS[row] == Facing::RIGHT)
                drawn.draw(mirror_image(monster, {ROWS[row], frame}), frame * CELL, (row + 1) * CELL);
        }
    }
    return monster.paint_in_battle ? with_battle_row(drawn.scaled(2), monster) : drawn.scaled(2);
}

void write_all(const output::Place& data) {
    for (const Monster& monster : bestiary())
        paint::write_png(data / "monsters" / (output::small_letters(monster.key) + ".png"), sheet(monster));
}

}  // namespace monsters
