#pragma once

#include <optional>
#include <set>
#include <string>
#include <vector>

#include "battle/fighters.h"
#include "battle/ids.h"
#include "battle/outcome.h"
#include "battle/turn.h"
#include "characters/surroundings.h"

namespace qm {

// What the leader does that the others don't: he takes every turn to its end, plays the monsters, and tells the server
// when a side is down. He has one set of reports out at a time, and goes on when it has come back.
class Referee {
public:
    // Parts of the fight that the referee belongs to.
    struct Table {
        const std::string& battle_id;
        const std::string& leader_id;
        Fighters& fighters;
        const Turn& turn;
        ActionIds& ids;
        CharacterLink& link;
        Random& random;
    };
    // A howl calls one of the `reserves`.
    Referee(Table table, std::vector<Monster> reserves);

    // What the server says. `update` does what follows from it.
    void turn_began();
    void order_began_anew() { awaits_order_ = false; }
    void chosen(const std::string& actor_id, const Choice& choice);
    void relayed(const Report& report);

    // Returns the enemy who has just joined, if one has.
    const Fighter* update(Tick now);

private:
    // How far the running turn has come.
    enum class Step { suffering, hindrances, choosing, reported };

    void report_end(Tick now);
    void skip_the_dead(Tick now);
    bool is_hindered(const Fighter& actor, Tick now);
    void play_monster(Fighter& monster, Tick now);
    void begin_action(const Fighter& actor, const Choice& choice, Tick now);
    void act(const Fighter& actor, const Choice& choice, Tick now);
    void send(Outcome outcome, std::string action_id, Tick now);
    const Fighter* call_reinforcement();
    void send_snapshot();

    const Table table_;
    std::vector<Monster> reserves_;
    json::array took_part_; // every enemy as he came into the fight

    Step step_ = Step::reported;
    std::optional<Choice> choice_;
    std::string awaited_id_; // of the last report that is out
    std::set<std::string> known_choices_;
    bool howled_ = false, awaits_order_ = false;
    std::optional<Tick> last_howl_, told_end_;
};

} // namespace qm
