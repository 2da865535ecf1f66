#include "server/handlers/link_reminder.h"

#include "server/game/game_server.h"
#include "server/handlers/chat.h"
#include "server/store/account_link.h"

namespace qm {
namespace {

constexpr std::int64_t REMIND_EVERY_MS = 43'200'000;

} // namespace

void remind_of_link(GameServer& server, PlayerRecord& player, Moment now) {
    if (!player.flag(LINK_PENDING)) return;
    if (is_linked(player.fields())) {
        player.set(LINK_PENDING, false);
        player.set(LINK_REASON, "");
        return;
    }
    if (player.flag(LINK_DECLINED) || now.ms() - player.whole(LINK_REMINDED) < REMIND_EVERY_MS) return;
    player.set(LINK_REMINDED, now.ms());
    for (const char* line :
         {"Link your Discord account to receive update notifications. Use /link to get your UUID.",
          "If you prefer not to be reminded, type /link decline. You can re-enable later with /link allow."}) {
        server.outbox.send_to(player.name(), server_line(line));
    }
}

} // namespace qm
