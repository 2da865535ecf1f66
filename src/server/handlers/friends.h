// How two players become friends.
#pragma once

namespace qm {

struct Request;

void handle_friend_request(const Request& request);
void handle_friend_accept(const Request& request);
void handle_friend_decline(const Request& request);

} // namespace qm
