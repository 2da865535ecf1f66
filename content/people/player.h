// Everything players are put together from: body, clothes, hair, things to wear and to hold.
#pragma once

#include "output/place.h"

namespace people {

void write_player_layers(const output::Place& folder);
void write_armoury(const output::Place& folder);  // what all gear looks like on whoever wears it
void write_class_figures(const output::Place& folder);
void write_auras(const output::Place& folder);

}  // namespace people
