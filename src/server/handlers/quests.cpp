#include "server/handlers/quests.h"

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "server/game/numbered_change.h"
#include "server/handlers/chat.h"
#include "server/handlers/request.h"
#include "server/realm/experience.h"

namespace qm {
namespace {

void send_state(GameServer& server, const PlayerRecord& player, Moment now) {
    server.outbox.send_to(player.name(),
                          json::object{{"type", "quest_state"}, {"state", quest_state_of(player, now).to_dict()}});
}

void accept(const Request& request, const std::string& id) {
    const QuestBoard& board = request.server.quests;
    const Quest* quest = find_quest(board.defs(), id);
    if (!quest) return request.reply(system_line("Unknown quest '" + id + "'"));

    PlayerQuestState state = quest_state_of(request.player, request.now);
    const auto done = state.daily_done.find(id);
    if (state.progress_of(id)) {
        // He has it already, and only hears so.
    } else if (quest->is_story() && state.completed[id] > 0) {
        request.reply(system_line("You have already completed this quest."));
    } else if (quest->is_daily() && done != state.daily_done.end() && done->second == board.today()) {
        request.reply(system_line("You’ve already completed this daily today."));
    } else {
        state.active.push_back({.quest_id = id, .accepted_at = request.now.seconds()});
        keep_quest_state(request.player, state);
        log_line("[QUEST][ACCEPT] {} -> {} (repeatable={}, daily={})", request.id(), id, quest->repeatable,
                 quest->is_daily());
    }
    send_state(request.server, request.player, request.now);
}

json::object news_of_reward(const PlayerRecord& player) {
    const json::value* stats = player.find("stats");
    json::object data{{"username", player.name()}};
    for (const char* key : {"level", "exp", "gold", "hp", "mp"}) data[key] = player.whole(key);
    data["stats"] = stats ? *stats : json::object();
    return data;
}

void reward(const Request& request, std::int64_t exp, std::int64_t gold) {
    GameServer& server = request.server;
    PlayerRecord& player = request.player;
    PlayerChange change = change_by_exp(player, exp, server.random);
    change.gold = gold;
    const bool new_level = change.set.contains("level");
    apply_change(server, player, std::move(change));
    if (new_level) {
        server.outbox.broadcast(json::object{{"type", "level_up_fx"},
                                             {"player_id", request.id()},
                                             {"level", player.whole("level")},
                                             {"map", player.map()},
                                             {"x", player.x()},
                                             {"y", player.y()}});
    }
    request.reply(server.progress_update(player, news_of_reward(player)));
}

// Whoever hands in yesterday's daily after midnight can still do today's.
std::string day_of(const QuestProgress& daily, Moment now) {
    const std::chrono::duration<double> taken(bound(daily.accepted_at, 0.0, now.seconds()));
    return quest_day(WallTime(std::chrono::duration_cast<WallTime::duration>(taken)));
}

void turn_in(const Request& request, const std::string& id) {
    const QuestBoard& board = request.server.quests;
    const Quest* quest = find_quest(board.defs(), id);
    PlayerQuestState state = quest_state_of(request.player, request.now);
    const QuestProgress* progress = state.progress_of(id);
    if (!quest || !progress) return request.reply(system_line("No such active quest."));
    if (!progress->completed || progress->turned_in) {
        return request.reply(system_line("That quest is not ready to turn in."));
    }

    if (quest->is_daily()) state.daily_done[id] = day_of(*progress, request.now);
    std::erase_if(state.active, [&](const QuestProgress& one) { return one.quest_id == id; });
    state.completed.add(id, 1);
    keep_quest_state(request.player, state);

    const std::int64_t exp = quest->rewards["exp"], gold = quest->rewards["gold"];
    reward(request, exp, gold);
    send_state(request.server, request.player, request.now);
    request.reply(system_line(fmt::format("Turned in '{}' (EXP {}, GOLD {})", quest->title, exp, gold)));
}

// Whatever comes of it, the player hears how his quests stand.
void serve(const Request& request, void (*operation)(const Request&, const std::string&)) {
    const auto error = [&](std::string_view code, std::string_view message) {
        request.reply({{"type", "error"}, {"code", code}, {"message", message}});
    };
    std::string id = text_or(request.packet, "quest_id", "");
    if (id.empty()) id = text_or(request.packet, "id", "");
    if (id.empty()) return error("BAD_REQUEST", "missing quest_id");
    request.server.quests.turn_day(request.now);
    if (!guarded("[QUEST][SERVER][ERR]", [&] { operation(request, id); })) {
        return error("UNKNOWN", "server exception in '" + text_or(request.packet, "type", "") + "'");
    }
    send_state(request.server, request.player, request.now);
}

} // namespace

void handle_quest_list(const Request& request) {
    QuestBoard& board = request.server.quests;
    board.turn_day(request.now);
    request.reply({{"type", "quest_list"},
                   {"quest_defs", board.defs_by_id()},
                   {"daily_quest_ids", json::value_from(board.daily_ids())},
                   {"daily_date", board.today()}});
    log_line("[QUEST][LIST] defs={} daily={} date={}", board.defs().size(), board.daily_ids().size(), board.today());
}

void handle_quest_accept(const Request& request) { serve(request, accept); }
void handle_quest_turnin(const Request& request) { serve(request, turn_in); }

void credit_kills(GameServer& server, PlayerRecord& member, const Tally& kills, Moment now) {
    PlayerQuestState state = quest_state_of(member, now);
    const std::vector<std::string> completed = apply_kill_credit(state, server.quests.defs(), kills);
    if (!completed.empty()) log_line("[QUEST][SERVER] {} completed now: {}", member.name(), join(completed, ", "));
    keep_quest_state(member, state);
    send_state(server, member, now);
}

} // namespace qm
