// How what the server relays changes the fighters: the same on every screen, the leader's too.
#pragma once

#include "battle/battle_events.h"
#include "battle/fighters.h"
#include "battle/report.h"

namespace qm {

// Sets what the report names, and tells of its numbers and words. Says whether its target was hurt.
bool take_report(Fighters& fighters, const Report& report, BattleEvents& events);
void take_status_update(Fighters& fighters, const StatusUpdate& update);
void take_vitals(Fighters& fighters, const Vitals& vitals);

} // namespace qm
