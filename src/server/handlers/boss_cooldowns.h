// A boss whom somebody has beaten is gone for everybody.
#pragma once

namespace qm {

struct Request;

// Says which bosses are away, also to a client that reports one as beaten: the victory itself has sent him away.
void handle_boss_cooldown_request(const Request& request);

} // namespace qm
