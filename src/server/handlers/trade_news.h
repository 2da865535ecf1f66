#pragma once

#include "server/common/moment.h"

namespace qm {

class GameServer;
class PlayerRecord;
struct Listing;

// The golden banners of the auction house: who offers what, and who has bought it. They are on everybody's screen, so
// they name only things that the game itself has, and nobody fills them: the muted have none, the others one a minute.
// The trade itself needs no banner.
void announce_listing(GameServer& server, const PlayerRecord& seller, const Listing& listing, Moment now);

enum class HowSold { in_time, buyout };
void announce_sale(GameServer& server, const PlayerRecord& buyer, const Listing& listing, HowSold how, Moment now);

} // namespace qm
