/*
 * Carries out the staff's commands that affect the whole server: the season and its timer,
 * announcements, and reloading quests and NPCs. The season commands check their input, change the
 * weather, and then tell everybody through tell_of_season. The reload commands work on the
 * server's own boards and answer only the sender.
 */
#include "server/handlers/commands/world.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "server/handlers/chat.h"
#include "server/handlers/commands/command.h"
#include "server/handlers/placing.h"

namespace qm {
namespace {

constexpr std::int64_t ANNOUNCE_MS = 6000;

// Has to be called after the weather was changed, because the packet is built from its present
// state. The packet goes out before the words about it.
void tell_of_season(const Command& command, const std::string& text) {
    GameServer& server = command.server;
    server.outbox.broadcast(server.weather.packet(command.now), "", Audience::everybody);
    server.outbox.broadcast(staff_line(text));
}

} // namespace

void run_season(const Command& command) {
    GameServer& server = command.server;
    const std::string season = lower(command.words[0]);
    const std::vector<std::string> seasons = season_names();
    if (std::find(seasons.begin(), seasons.end(), season) == seasons.end()) {
        return command.report("Invalid season. Choose one of: " + join(seasons, ", "));
    }
    server.weather.start_season(season, server.random, command.now);
    tell_of_season(command, "Season set to " + capitalize(season));
    // Comes after the start of the season, so that everybody is placed under the new one.
    place_everybody_anew(server);
}

void run_season_timer(const Command& command) {
    // Fractions are allowed: 2.5 minutes become 150000 ms, though the message says ~2m, as the
    // cast there drops the fraction.
    const std::optional<double> typed = as_real(json::value(command.words[0]));
    if (!typed) return command.report("Usage: /seasontimer <minutes>");
    if (*typed <= 0) return command.report("Season timer must be > 0 minutes.");
    // Capped before the multiplication, so that a huge number can't overflow the cast to 64 bits.
    const double minutes = std::min<double>(*typed, Weather::LONGEST_SEASON.count());
    command.server.weather.end_season_in(std::chrono::milliseconds(static_cast<std::int64_t>(minutes * 60'000)),
                                         command.now);
    tell_of_season(command, fmt::format("Season timer set to change in ~{}m", static_cast<std::int64_t>(minutes)));
}

void run_announce(const Command& command) {
    log_line("[GM][ANNOUNCE] {}", command.rest());
    command.server.outbox.broadcast(announcement(command.rest(), ANNOUNCE_MS));
}

void run_reload(const Command& command) {
    QuestBoard& quests = command.server.quests;
    quests.reload(command.now);
    command.server.residents.reload(command.now);
    // Counted after the reload, so the numbers are those of the new definitions.
    command.report(fmt::format("Reloaded quests/dailies/NPC index. defs={} daily={}", quests.defs().size(),
                               quests.daily_ids().size()));
}

void run_reload_npcs(const Command& command) {
    // Leaves the quests alone, unlike the full reload.
    command.server.residents.reload(command.now);
    command.report("NPC index reloaded.");
}

} // namespace qm
