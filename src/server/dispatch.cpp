#include "server/dispatch.h"

#include <algorithm>
#include <array>

#include "base/log.h"
#include "base/text.h"
#include "server/handlers/auctions.h"
#include "server/handlers/boss_cooldowns.h"
#include "server/handlers/chat.h"
#include "server/handlers/commands/command_table.h"
#include "server/handlers/doors.h"
#include "server/handlers/field_spells.h"
#include "server/handlers/fight/endings.h"
#include "server/handlers/fight/outcomes.h"
#include "server/handlers/fight/start.h"
#include "server/handlers/fight/turns.h"
#include "server/handlers/fight/victory.h"
#include "server/handlers/friends.h"
#include "server/handlers/inn.h"
#include "server/handlers/lists.h"
#include "server/handlers/login.h"
#include "server/handlers/looks.h"
#include "server/handlers/movement.h"
#include "server/handlers/parties.h"
#include "server/handlers/patching.h"
#include "server/handlers/ping.h"
#include "server/handlers/professions.h"
#include "server/handlers/progress.h"
#include "server/handlers/quests.h"
#include "server/handlers/registration.h"
#include "server/handlers/revive.h"
#include "server/handlers/sky.h"

namespace qm {
namespace {

// What the sender pays for of all that the server does and says because of a packet.
enum class Pays { for_all, for_time };
constexpr Pays FOR_ITS_TIME = Pays::for_time;

struct VisitRoute {
    std::string_view type;
    void (*handle)(const Visit&);
    Pays pays = Pays::for_all;
};

// Whether a packet is also handled when its sender has no hit points left.
enum class Fallen { held_back, pass_in_a_fight, pass };
constexpr Fallen FOR_THE_STANDING = Fallen::held_back, FOR_THE_FALLEN = Fallen::pass,
                 FOR_FALLEN_FIGHTERS = Fallen::pass_in_a_fight;

// How long a packet's line may be, for others hear much of what stands in it. Honest ones have up to 300 bytes, about
// one turn of a fight 1 KB, and 3 KB for each boss who fights. What somebody types is cut by its handler.
constexpr std::size_t SHORT = 1'000, TURN = 16'000, TYPED = LONGEST_REPORT, FIGHTERS = 200'000, SHEET = SIZE_MAX;

struct PacketRoute {
    std::string_view type;
    void (*handle)(const Request&);
    std::size_t longest = SHORT;
    Fallen fallen = FOR_THE_STANDING;
    Pays pays = Pays::for_all;
};

constexpr std::array VISIT_ROUTES{
    VisitRoute{"version_request", handle_version_request},
    VisitRoute{"download_request", handle_download_request},
    VisitRoute{"register", handle_register},
    VisitRoute{"login", handle_login},
    VisitRoute{"request_player_list", handle_player_list, FOR_ITS_TIME},
    VisitRoute{"world_time_request", handle_world_time_request},
    VisitRoute{"weather_state_request", handle_weather_request},
};

constexpr std::array PACKET_ROUTES{
    PacketRoute{"move", handle_move, SHORT, FOR_THE_STANDING, FOR_ITS_TIME},
    PacketRoute{"ping", handle_ping, SHORT, FOR_THE_FALLEN},
    PacketRoute{"player_update", handle_player_update, LONGEST_REPORT, FOR_FALLEN_FIGHTERS},
    PacketRoute{"door_state", handle_door_state},
    PacketRoute{"leaderboard_request", handle_leaderboard_request, SHORT, FOR_THE_STANDING, FOR_ITS_TIME},

    PacketRoute{"quest_list", handle_quest_list},
    PacketRoute{"quest_accept", handle_quest_accept},
    PacketRoute{"quest_turnin", handle_quest_turnin},
    PacketRoute{"auction_snapshot", handle_auction_snapshot, SHORT, FOR_THE_STANDING, FOR_ITS_TIME},
    PacketRoute{"auction_list", handle_auction_list, TURN},
    PacketRoute{"auction_bid", handle_auction_bid},
    PacketRoute{"inn_rest", handle_inn_rest},

    PacketRoute{"sprite_upload", handle_sprite_upload, SHEET},
    PacketRoute{"sprite_request", handle_sprite_request},
    PacketRoute{"shop_select_premium_skin", handle_select_skin, SHORT, FOR_THE_FALLEN},
    PacketRoute{"shop_select_premium_familiar", handle_select_familiar, SHORT, FOR_THE_FALLEN},

    PacketRoute{"prof_anim", handle_prof_anim},
    PacketRoute{"prof_spark", handle_prof_spark},
    PacketRoute{"prof_fall", handle_prof_fall},
    PacketRoute{"prof_cooldown", handle_prof_cooldown},
    PacketRoute{"prof_lock", handle_prof_lock},
    PacketRoute{"prof_cooldown_req", handle_prof_cooldown_request},

    PacketRoute{"chat", handle_chat, TYPED},
    PacketRoute{"whisper", handle_whisper, TYPED},
    PacketRoute{"emote", handle_emote, TYPED},
    PacketRoute{"command", handle_command, TYPED},
    PacketRoute{"friend_request", handle_friend_request},
    PacketRoute{"friend_accept", handle_friend_accept},
    PacketRoute{"friend_decline", handle_friend_decline},

    PacketRoute{"party_invite", handle_party_invite},
    PacketRoute{"party_invite_accept", handle_party_invite_accept, SHORT, FOR_THE_STANDING, FOR_ITS_TIME},
    PacketRoute{"party_invite_decline", handle_party_invite_decline},
    PacketRoute{"party_kick", handle_party_kick},
    PacketRoute{"party_leave", handle_party_leave},
    PacketRoute{"field_spell", handle_field_spell},
    PacketRoute{"party_sync_request", handle_party_sync_request, SHORT, FOR_FALLEN_FIGHTERS},

    PacketRoute{"battle_enemies", handle_battle_enemies, FIGHTERS, FOR_FALLEN_FIGHTERS},
    PacketRoute{"battle_start", handle_battle_start, FIGHTERS, FOR_FALLEN_FIGHTERS},
    PacketRoute{"battle_reinforce", handle_battle_reinforce, FIGHTERS, FOR_FALLEN_FIGHTERS},
    PacketRoute{"battle_action", handle_battle_action, TURN, FOR_FALLEN_FIGHTERS},
    PacketRoute{"battle_action_forward", handle_battle_action_forward, TURN, FOR_FALLEN_FIGHTERS},
    PacketRoute{"battle_resolved_action", handle_battle_resolved_action, TURN, FOR_FALLEN_FIGHTERS},
    PacketRoute{"status_update", handle_status_update, TURN, FOR_FALLEN_FIGHTERS},
    PacketRoute{"battle_sync", handle_battle_sync, FIGHTERS, FOR_FALLEN_FIGHTERS},
    PacketRoute{"battle_victory", handle_battle_victory, FIGHTERS, FOR_FALLEN_FIGHTERS},
    PacketRoute{"victory_dismiss", handle_victory_dismiss, TURN, FOR_FALLEN_FIGHTERS},
    PacketRoute{"battle_end", handle_battle_end, TURN, FOR_FALLEN_FIGHTERS},
    PacketRoute{"battle_flee", handle_battle_flee, TURN, FOR_FALLEN_FIGHTERS},
    PacketRoute{"battle_leave", handle_battle_leave, TURN, FOR_FALLEN_FIGHTERS},

    PacketRoute{"boss_cooldown_request", handle_boss_cooldown_request, SHORT, FOR_FALLEN_FIGHTERS},
    PacketRoute{"boss_cooldown_set", handle_boss_cooldown_request, SHORT, FOR_FALLEN_FIGHTERS},
    PacketRoute{"level_up_fx", handle_level_up_fx, SHORT, FOR_FALLEN_FIGHTERS},

    // Our own client sends none of these: they are for other programs that speak this protocol.
    PacketRoute{"party_promote", handle_party_promote},
    PacketRoute{"party_disband", handle_party_disband},
    PacketRoute{"battle_active_turn", handle_battle_active_turn, TURN, FOR_FALLEN_FIGHTERS},
    PacketRoute{"battle_log", handle_battle_log, TURN, FOR_FALLEN_FIGHTERS},
    PacketRoute{"battle_ally_finished", handle_battle_ally_finished, TURN, FOR_FALLEN_FIGHTERS},
};

template <class Routes>
auto find_route(const Routes& routes, std::string_view type) {
    return std::find_if(routes.begin(), routes.end(), [type](const auto& route) { return route.type == type; });
}

// Whoever has fallen does nothing until he is helped up. When nobody is left to help him, he wakes at the inn instead.
bool held_back(const Request& request, Fallen rule) {
    if (rule == Fallen::pass || request.player.hp() > 0) return false;
    if (rule == Fallen::pass_in_a_fight && request.server.fights.of(request.id())) return false;
    if (!revive_when_alone(request.server, request.player, request.now)) {
        request.reply(
            system_line("You are incapacitated. Wait for a revive or have your party return you to an inn.", "system"));
    }
    return true;
}

} // namespace

std::vector<std::string_view> known_packets() {
    std::vector<std::string_view> types;
    for (const VisitRoute& route : VISIT_ROUTES) types.push_back(route.type);
    for (const PacketRoute& route : PACKET_ROUTES) types.push_back(route.type);
    return types;
}

void dispatch(const Visit& visit, std::size_t length, Work& work) {
    const std::string type = text_or(visit.packet, "type", "");
    if (const auto route = find_route(VISIT_ROUTES, type); route != VISIT_ROUTES.end()) {
        if (route->pays == FOR_ITS_TIME) work.pays_for_its_time();
        return route->handle(visit);
    }

    PlayerRecord* player = visit.session.logged_in() ? visit.server.players.find(visit.session.player) : nullptr;
    if (!player) return;
    const auto route = find_route(PACKET_ROUTES, type);
    const bool known = route != PACKET_ROUTES.end();

    const Request request{visit.server, visit.session, *player, visit.packet, visit.now};
    try {
        if (held_back(request, known ? route->fallen : FOR_THE_STANDING)) return;
        if (!known) return;
        if (length > route->longest) throw std::runtime_error("the packet is too long");
        // A word of the staff's may move everybody.
        if (route->pays == FOR_ITS_TIME || visit.server.staff.is_staff(request.id())) work.pays_for_its_time();
        route->handle(request);
    } catch (const std::exception& error) {
        log_line("[SERVER][PROC][ERR] pid={} type={} exc={}", visit.session.player, escape_control(type), error.what());
        visit.server.outbox.send(visit.session,
                                 json::object{{"type", "error"}, {"message", "server exception in '" + type + "'"}});
    }
}

} // namespace qm
