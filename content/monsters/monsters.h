// The monsters: every one is a painter that draws itself in a given pose. The sheets, the mirror image and the
// files follow from the table in bestiary.cpp.
//
// A new monster: write its painter in a file of its own (slime.cpp is a short example), name it in painters.h, add a
// row to the table.
#pragma once

#include "output/place.h"
#include <span>
#include <string_view>

#include "figure.h"

namespace monsters {

using Painter = void (*)(Canvas& cell, const Pose& pose);

struct Monster {
    std::string_view key;  // as in the table of monsters; the file has the same name in lower case
    Painter paint;
    // Fights show slimes and wolves twice as large as all others. So these have a picture for fights alone, which is
    // not written doubled, and comes out as large and as fine as everybody's.
    void (*paint_in_battle)(Canvas& cell) = nullptr;
};

std::span<const Monster> bestiary();

// One cell, drawn at half size.
Canvas portrait(const Monster& monster, const Pose& pose);

// A monster looking the other way, with the light still from the upper left.
Canvas mirror_image(const Monster& monster, const Pose& pose);

// Four rows of four walking frames, ready to be written: down, up, right, left. A picture for fights begins a fifth.
Canvas sheet(const Monster& monster);

void write_all(const output::Place& data);

}  // namespace monsters
