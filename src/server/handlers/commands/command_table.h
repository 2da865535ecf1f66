#pragma once

namespace qm {

struct Request;

// "command": a line that begins with a slash, of a player or of the staff.
void handle_command(const Request& request);

} // namespace qm
