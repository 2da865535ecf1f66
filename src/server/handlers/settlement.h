// The end of a listing: items and gold change hands, on both sides or on neither, whoever is online.
#pragma once

#include "server/common/moment.h"
#include "server/handlers/trade_news.h"

namespace qm {

class GameServer;
class PlayerRecord;
struct Listing;

// Ends the listings whose time is up. One that concerns a character who can't be read waits for the next call, and so
// does one whose highest bidder can't pay: then the bid before his counts.
void update_auctions(GameServer& server, Moment now);

// Whether the purchase would leave the buyer's record small enough to be told to others.
bool has_room_for(const PlayerRecord& buyer, const Listing& listing);

// Sells at the listing's current bid, which the buyer must have. Call it within `GameServer::change_players`.
void sell(GameServer& server, const Listing& listing, PlayerRecord& seller, PlayerRecord& buyer, HowSold how,
          Moment now);

} // namespace qm
