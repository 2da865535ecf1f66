// Listing and bidding at the auction house. Whatever is refused changes nothing.
#pragma once

namespace qm {

struct Request;

void handle_auction_list(const Request& request);
void handle_auction_bid(const Request& request);

} // namespace qm
