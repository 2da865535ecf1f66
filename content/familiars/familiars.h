// The familiars: small companions that trot, flutter or swim after a player. Every one is a painter that draws itself
// in a given pose; the sheets, the mirror image and the files follow from the table in familiars.cpp.
//
// A new familiar: write its painter beside its relatives (farm.cpp has short examples), name it in painters.h, add a
// row to the table.
#pragma once

#include "output/place.h"
#include <span>
#include <string_view>

#include "companion.h"

namespace familiars {

using Painter = void (*)(Canvas& cell, const Pose& pose);

struct Familiar {
    std::string_view name;  // the file's name, too
    Painter paint;
};

std::span<const Familiar> companions();

// One cell, in the size in which the game reads it.
Canvas portrait(const Familiar& familiar, const Pose& pose);

// Four rows of three frames: down, left, right, up. The middle one stands, the outer ones step.
Canvas sheet(const Familiar& familiar);

void write_all(const output::Place& data);

}  // namespace familiars
