#pragma once

namespace qm {

struct Request;

// "door_state": somebody opened or closed a door.
void handle_door_state(const Request& request);

} // namespace qm
