// The game's own three fonts: one for names and panels, one of fixed width for menus and battles, one for talking.
//
//   fonts.cpp          the faces: a row of measures for every size, spacing, which letters there are
//   small_letters, capitals, figures, signs, accents    how each letter is drawn from those measures
//   tiny_letters.cpp   the smallest size, drawn by hand
//   ink, strokes       the pixels and the few strokes all letters are made of
//   truetype, fitting  the font file
//
// To change a letter, change its function: every size and every accented relative follows.
#pragma once

#include "output/place.h"

namespace fonts {

void write_all(const output::Place& data);  // data/fonts/...

}  // namespace fonts
