#pragma once

#include <string_view>

#include "server/common/moment.h"

namespace qm {

class GameServer;
class PlayerRecord;
struct Listing;

// Tells those who have asked for the listings of one that has changed. All of them together may be long, and each bid
// would send them to everybody.
void show_change(GameServer& server, const Listing& listing, std::string_view status, Moment now);

// The golden banners of the auction house: who offers what, and who has bought it. They are on everybody's screen, so
// they name only things that the game itself has, and nobody fills them: see `Budgets::banners`. The muted have none.
// The trade itself needs no banner.
void announce_listing(GameServer& server, const PlayerRecord& seller, const Listing& listing, Moment now);

enum class HowSold { in_time, buyout };
void announce_sale(GameServer& server, const PlayerRecord& buyer, const Listing& listing, HowSold how, Moment now);

} // namespace qm
