#pragma once

namespace qm {

struct Request;

void handle_leaderboard_request(const Request& request);

} // namespace qm
