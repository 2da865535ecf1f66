// Working a turn out, which only the leader does. He does it on copies and changes nothing: what comes of it reaches
// his own fighters as it reaches everybody's, through the server.
#pragma once

#include <string_view>
#include <vector>

#include "base/random.h"
#include "battle/fighters.h"
#include "battle/report.h"

namespace qm {

// What is to be sent, in this order. The reports have no action ids yet.
struct Outcome {
    StatusUpdate count_down;
    std::vector<Report> reports;
    std::vector<Fighter> afterwards; // the copies, for what no report tells
};

// An action that happens now. One that can't be carried out is a pass.
Outcome work_out(const Fighters& fighters, const Fighter& actor, const Choice& choice, Random& random);
// What an actor suffers at the start of his turn; no report when he suffers nothing.
Outcome work_out_tick(const Fighter& actor);
// A turn that goes by because of this status, or with a charge.
Outcome work_out_skip(const Fighter& actor, std::string_view status);
Outcome work_out_charging(const Fighter& actor, Charge charge);

} // namespace qm
