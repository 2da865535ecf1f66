#pragma once

namespace qm {

struct Request;

// "player_update": what a client reports of its character goes into the record, and from there to everybody. A full
// update is the whole character with his place; one of progress alone names a few fields.
void handle_player_update(const Request& request);
// Tells everybody that a player has reached a new level.
void handle_level_up_fx(const Request& request);

} // namespace qm
