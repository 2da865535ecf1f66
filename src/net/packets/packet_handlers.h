// How each packet from the server changes the picture of its world. The table of them stands in packet_handlers.cpp,
// and the handlers beside it, a file for each subject. Those of a fight have fight_packets.h.
#pragma once

#include <functional>
#include <string_view>

#include "characters/surroundings.h"
#include "net/packets/progress_report.h"
#include "net/packets/world_events.h"
#include "net/picture/latency.h"
#include "net/picture/server_picture.h"
#include "net/picture/sprite_sheets.h"

namespace qm {

class BattleEvents;

enum class Stage {
    none, // no world is there: its part is done by one that only puts people where they belong
    form, // the world stands behind the login form
    play, // the world is the player's own
};

// A packet on its way into the picture. The handlers run to their end, one after the other.
struct Incoming {
    const json::object& packet;
    ServerPicture& picture;
    SpriteSheets& sprites;
    Latency& latency;
    WorldEvents& world;
    Stage stage = Stage::none;
    Tick now;
    WallTime wall;
    const std::function<void(json::object)>& send;
    // What a fight is given.
    CharacterLink& link;
    Random& random;
    BattleEvents& fight_events;

    // Somebody is named whom nobody knows: the list will tell. Once is enough.
    void ask_for_players() const {
        if (!std::exchange(picture.asked_for_players, true)) send({{"type", "request_player_list"}});
    }
};

using PacketHandler = void (*)(const Incoming&);
// nullptr for a type that is not about the picture.
PacketHandler find_packet_handler(std::string_view type);

void handle_player_list(const Incoming& in);
void handle_player_joined(const Incoming& in);
void handle_player_left(const Incoming& in);
void handle_player_update(const Incoming& in);
void handle_player_change(const Incoming& in);
void handle_party_update(const Incoming& in);
void handle_level_up(const Incoming& in);

void handle_player_move(const Incoming& in);
void handle_teleport(const Incoming& in);
// Puts somebody on a tile of the map he is on, or of another one.
void place_player(const Incoming& in, const PlayerPtr& player, const Place& place);
// Puts the local player on a tile of a map, which must be there first. False when it can't be loaded.
bool place_local_player(const Incoming& in, const Place& place, Arrival why);
// Asks who is where on the map to which the local player has come.
void look_around(const Incoming& in);
// Tell the server where the local player has gone by this client's own doing, and what has become of him.
void report_arrival(const Incoming& in);
void report_progress(const Incoming& in, const ReportParts& parts);

void handle_door_state(const Incoming& in);
void handle_npc_snapshot(const Incoming& in);
void handle_npc_state(const Incoming& in);
void handle_world_time(const Incoming& in);
void handle_weather_state(const Incoming& in);
void handle_encounter_state(const Incoming& in);
void handle_boss_cooldown_sync(const Incoming& in);
void handle_prof_cooldown(const Incoming& in);
void handle_prof_lock(const Incoming& in);
void handle_prof_snapshot(const Incoming& in);
void handle_prof_anim(const Incoming& in);
void handle_prof_spark(const Incoming& in);
void handle_prof_fall(const Incoming& in);

void handle_sprite_asset(const Incoming& in);
void handle_chat_line(const Incoming& in);
void handle_quest_list(const Incoming& in);
void handle_quest_state(const Incoming& in);
void handle_auction_snapshot(const Incoming& in);
void handle_auction_error(const Incoming& in);
void handle_auction_result(const Incoming& in);
void handle_cosmetic_selected(const Incoming& in);
void handle_leaderboard(const Incoming& in);
void handle_friend_list(const Incoming& in);
void handle_friend_request(const Incoming& in);
void handle_party_invite_request(const Incoming& in);
void handle_inn_rest_offer(const Incoming& in);
void handle_inn_rest_apply(const Incoming& in);
void handle_field_spell_answer(const Incoming& in);
void handle_announce(const Incoming& in);
void handle_error(const Incoming& in);

} // namespace qm
