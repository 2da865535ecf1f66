#pragma once

#include <optional>

#include "net/picture/fight_picture.h"
#include "net/picture/panel_data.h"
#include "net/picture/party_roster.h"
#include "net/picture/roster.h"
#include "net/picture/sent_steps.h"
#include "net/picture/world_mirror.h"

namespace qm {

// All that the client knows of the server's world. A logout forgets it as a whole.
struct ServerPicture {
    Roster roster;
    PartyRoster party;
    SentSteps steps;
    WorldMirror world;
    PanelData panels;
    FightPicture fight;

    // How often the local player went to another map by himself, and the last time of which the server has said that it
    // has him there too. In between, its news of his place are older than his arrival.
    std::int64_t arrivals = 0, answered_arrivals = 0;
    bool arriving() const { return answered_arrivals < arrivals; }
    // The number of the last "player_change". Every report names it, so that the server knows what it lacks.
    std::int64_t changes_seen = 0;
    // Whether the list of players was asked for, because somebody unknown was named, and has not come since.
    bool asked_for_players = false;

    // Another run of the server counts from the beginning.
    void start_anew() {
        roster.start_anew();
        party.forget_revisions();
        world.start_anew();
        asked_for_players = false;
    }
};

} // namespace qm
