// Gathering happens on the clients. The server passes on what others on the map should see of it, and remembers which
// nodes are empty or being worked.
#pragma once

namespace qm {

struct Request;

void handle_prof_anim(const Request& request);
void handle_prof_spark(const Request& request);
void handle_prof_fall(const Request& request);
void handle_prof_cooldown(const Request& request);
void handle_prof_lock(const Request& request);
void handle_prof_cooldown_request(const Request& request);

} // namespace qm
