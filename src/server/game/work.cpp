#include "server/game/work.h"

#include <algorithm>

#include "base/log_volume.h"
#include "server/game/game_server.h"

namespace qm {
namespace {

// In bytes that he might have said instead. Nobody gets more than a fiftieth of the processor, and nobody fills the
// log, which has room for 1 GB a day, however many accounts he has at his address.
constexpr std::size_t COST_OF_A_MICROSECOND = 5, COST_OF_A_LOGGED_BYTE = 40;

} // namespace

Work::Work(GameServer& server, SessionId client)
    : server_(server),
      client_(client),
      begun_(server.clock()),
      logged_before_(logged_bytes()),
      said_before_(server.outbox.stats.said) {}

Work::~Work() {
    Session* session = server_.sessions.find(client_);
    if (!session) return;
    // What strangers hear is held within bounds by their address.
    const auto said = session->logged_in() && pays_for_words_ ? server_.outbox.stats.said - said_before_ : 0;
    // When the machine itself stands still for a moment, that is nobody's fault.
    const auto time =
        std::chrono::duration_cast<std::chrono::microseconds>(std::min<Tick::duration>(server_.clock() - begun_, 20ms));
    session->allowance.spend(static_cast<std::size_t>(time.count()) * COST_OF_A_MICROSECOND +
                             (logged_bytes() - logged_before_) * COST_OF_A_LOGGED_BYTE + said);
}

} // namespace qm
