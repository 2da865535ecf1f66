// A boss whom somebody has beaten is gone for everybody.
#pragma once

namespace qm {

struct Request;

void handle_boss_cooldown_request(const Request& request);
void handle_boss_cooldown_set(const Request& request);

} // namespace qm
