#include "familiars.h"

#include <array>
#include <string>

#include "painters.h"

namespace familiars {
namespace {

constexpr std::array COMPANIONS{
    Familiar{"Aghoy", paint_aghoy},
    Familiar{"Amaranhig", paint_amaranhig},
    Familiar{"Amomongo", paint_amomongo},
    Familiar{"Boar", paint_boar},
    Familiar{"Boar2", paint_piglet},
    Familiar{"Bungisngis", paint_bungisngis},
    Familiar{"Busaw", paint_busaw},
    Familiar{"Buwaya", paint_buwaya},
    Familiar{"Chicken", paint_chicken},
    Familiar{"Dwende-Blue", paint_sleepy_dwende},
    Familiar{"Dwende-Orange", paint_hopping_dwende},
    Familiar{"Dwende-Red", paint_bearded_dwende},
    Familiar{"Dwende-Yellow", paint_dancing_dwende},
    Familiar{"Ek-ek", paint_ek_ek},
    Familiar{"Evil-Dwende", paint_sneaking_dwende},
    Familiar{"Kapre", paint_kapre},
    Familiar{"Kolyog", paint_kolyog},
    Familiar{"Malakat", paint_malakat},
    Familiar{"Manananggal", paint_manananggal},
    Familiar{"Nuno-Sa-Punso", paint_nuno},
    Familiar{"Rooster", paint_rooster},
    Familiar{"Santelmo", paint_santelmo},
    Familiar{"Sigbin'", paint_sigbin},
    Familiar{"Sirena", paint_sirena},
    Familiar{"Syokoy", paint_syokoy},
    Familiar{"Taong-Tuod", paint_taong_tuod},
    Familiar{"Tiburones", paint_tiburones},
    Familiar{"Tikbalang", paint_tikbalang},
    Familiar{"Tiyanak", paint_tiyanak},
    Familiar{"Witch", paint_witch},
};

}  // namespace

std::span<const Familiar> companions() { return COMPANIONS; }

Canvas portrait(const Familiar& familiar, const Pose& pose) {
    Canvas cell(CELL, CELL);
    familiar.paint(cell, pose);
    return cell;
}

Canvas sheet(const Familiar& familiar) {
    struct Row {
        Facing facing;
        bool mirrored;
    };
    constexpr std::array ROWS{Row{Facing::DOWN, false}, Row{Facing::RIGHT, true}, Row{Facing::RIGHT, false},
                              Row{Facing::UP, false}};
    constexpr std::array FRAMES{1, 0, 3};  // a step, the standing frame, a step with the other foot
    Canvas drawn(static_cast<int>(FRAMES.size()) * CELL, static_cast<int>(ROWS.size()) * CELL);
    for (int row = 0; row < static_cast<int>(ROWS.size()); ++row)
        for (int column = 0; column < static_cast<int>(FRAMES.size()); ++column)
            drawn.draw(portrait(familiar, {ROWS[row].facing, FRAMES[column]}), column * CELL, row * CELL,
                       ROWS[row].mirrored);
    return drawn;
}

void write_all(const output::Place& data) {
    for (const Familiar& familiar : companions())
        paint::write_png(data / "tiles" / "familiars" / (std::string(familiar.name) + ".png"), sheet(familiar));
}

}  // namespace familiars
