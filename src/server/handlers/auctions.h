// Looking at the auction house, listing and bidding. Whatever is refused changes nothing.
#pragma once

namespace qm {

struct Request;

void handle_auction_snapshot(const Request& request);
void handle_auction_list(const Request& request);
void handle_auction_bid(const Request& request);

} // namespace qm
