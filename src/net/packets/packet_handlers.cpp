/*
 * Turns the type name of a server packet into the function that carries it out. A lookup and the
 * call it leads to are separate steps: find_packet_handler only hands back a pointer out of a
 * constant table, and its caller supplies the Incoming and runs the handler. Nothing here changes
 * while the program runs, so lookups may come in any order and leave no trace.
 */
#include "net/packets/packet_handlers.h"

#include <algorithm>
#include <array>

#include "net/packets/fight_packets.h"

namespace qm {
namespace {

// One row of the table. Both members are constant expressions, which lets the whole table be built
// at compile time.
struct Route {
    // A view, not a copy: it points at a string literal, which lives as long as the program.
    std::string_view type;
    // A plain function pointer, so a lambda fits here only if it captures nothing. What it needs
    // must come through Incoming, as the latency does for "pong".
    PacketHandler handle;
};

// The length is deduced from the rows, so a new type needs just its own row. Types may share a
// handler: "battle_action" and "battle_action_forward" do. A type to be ignored on purpose gets an
// empty lambda rather than no row, because a missing row yields nullptr.
constexpr std::array ROUTES{
    Route{"pong", [](const Incoming& in) { in.latency.read_pong(in.packet, in.now, in.wall); }},

    Route{"player_move", handle_player_move},
    Route{"teleport", handle_teleport},
    Route{"player_update", handle_player_update},
    Route{"player_change", handle_player_change},
    Route{"player_joined", handle_player_joined},
    Route{"player_left", handle_player_left},
    Route{"player_list", handle_player_list},
    Route{"party_update", handle_party_update},
    Route{"level_up_fx", handle_level_up},
    Route{"sprite_asset", handle_sprite_asset},

    Route{"door_state", handle_door_state},
    Route{"npc_state", handle_npc_state},
    Route{"npc_snapshot", handle_npc_snapshot},
    Route{"world_time_update", handle_world_time},
    Route{"weather_state", handle_weather_state},
    Route{"reload_map", [](const Incoming&) {}}, // the weather that follows it names the season, and so the map
    Route{"encounter_state", handle_encounter_state},
    Route{"boss_cooldown_sync", handle_boss_cooldown_sync},

    Route{"prof_anim", handle_prof_anim},
    Route{"prof_cooldown", handle_prof_cooldown},
    Route{"prof_lock", handle_prof_lock},
    Route{"prof_cooldown_snapshot", handle_prof_snapshot},
    Route{"prof_spark", handle_prof_spark},
    Route{"prof_fall", handle_prof_fall},

    Route{"chat", handle_chat_line},
    Route{"battle_enemies", handle_battle_enemies},
    Route{"battle_turn_queue", handle_battle_turn_queue},
    Route{"battle_active_turn", handle_battle_active_turn},
    Route{"battle_action", handle_battle_action},
    Route{"battle_resolved_action", handle_battle_resolved_action},
    Route{"status_update", handle_status_update},
    Route{"battle_sync", handle_battle_sync},
    Route{"battle_reinforce", handle_battle_reinforce},
    Route{"broadcast_battle_victory", handle_battle_victory},
    Route{"victory_dismiss", handle_victory_dismiss},
    Route{"battle_end", handle_battle_end},
    Route{"broadcast_battle_flee", handle_battle_flee},
    Route{"battle_member_left", handle_battle_member_left},

    Route{"quest_list", handle_quest_list},
    Route{"quest_state", handle_quest_state},
    Route{"auction_snapshot", handle_auction_snapshot},
    Route{"auction_error", handle_auction_error},
    Route{"auction_result", handle_auction_result},
    Route{"shop_premium_skin_selected", handle_cosmetic_selected},
    Route{"shop_premium_familiar_selected", handle_cosmetic_selected},
    Route{"leaderboard_data", handle_leaderboard},
    Route{"friend_list", handle_friend_list},
    Route{"friend_request", handle_friend_request},
    Route{"party_invite_request", handle_party_invite_request},
    Route{"inn_rest_offer", handle_inn_rest_offer},
    Route{"inn_rest_apply", handle_inn_rest_apply},
    Route{"field_spell", handle_field_spell_answer},
    Route{"announce", handle_announce},
    Route{"error", handle_error},

    // Our own server sends none of these: they are for other programs that speak this protocol.
    Route{"battle_start", handle_battle_start},
    Route{"battle_action_forward", handle_battle_action},
    Route{"battle_update_state", handle_battle_update_state},
    Route{"battle_log", [](const Incoming&) {}},
    Route{"battle_victory", handle_battle_victory},
    Route{"battle_flee", handle_battle_flee},
};

} // namespace

// Check the result before calling it. "battle_log" gives a pointer to a function that does
// nothing, while a name without a row gives nullptr.
PacketHandler find_packet_handler(std::string_view type) {
    // A linear search with exact comparison: "Chat" would not find "chat". If a type stood in two
    // rows, the first would win and the second would never be reached.
    const auto route =
        std::find_if(ROUTES.begin(), ROUTES.end(), [type](const Route& one) { return one.type == type; });
    return route == ROUTES.end() ? nullptr : route->handle;
}

} // namespace qm
