// What the steps of making a character have in common: the panel that fills the screen, and figures that turn round.
#pragma once

#include <string_view>

#include "app/client_context.h"
#include "figures/actor_look.h"

namespace qm {

// Returns the panel.
Rect draw_creation_frame(Canvas& canvas, const Typefaces& type, std::string_view title, std::string_view subtitle);

// Figures look at the player first, then turn a quarter of the way at a time.
Pose turning(Tick::duration shown);

// The side of a figure in a box: as large as whole steps allow, so that its pixels stay square.
int figure_side(const Rect& box);
void draw_figure(Canvas& canvas, const ActorLook& look, const Rect& box, const Pose& pose);
// Draws only the character's head, doubled.
void draw_head(Canvas& canvas, const ActorLook& look, const Rect& box, const Pose& pose);

// A held key only moves the choice. It must not open a question and answer it too.
bool repeats_answer(const Event& event);

} // namespace qm
