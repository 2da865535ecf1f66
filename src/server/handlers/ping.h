#pragma once

namespace qm {

struct Request;

// "ping": answered at once, and measures the line.
void handle_ping(const Request& request);

} // namespace qm
