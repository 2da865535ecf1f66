#pragma once

#include <string>
#include <vector>

namespace qm {

struct ClientContext;

// What the client runs on: system, paths, pack, display. The lines are meant to be sent to others, so no secret is
// among them.
std::vector<std::string> diagnostic_lines(ClientContext& context, double frames_per_second);

} // namespace qm
