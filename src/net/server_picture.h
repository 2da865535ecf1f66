#pragma once

#include <optional>

#include "net/panel_data.h"
#include "net/party_roster.h"
#include "net/roster.h"
#include "net/sent_steps.h"
#include "net/world_mirror.h"

namespace qm {

// All that the client knows of the server's world. A logout forgets it as a whole.
struct ServerPicture {
    Roster roster;
    PartyRoster party;
    SentSteps steps;
    WorldMirror world;
    PanelData panels;

    // The map to which the local player went by himself, until the server has him there too.
    std::optional<MapId> arriving;
    // Because somebody unknown was named, and no list has come since.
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
