#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "server/realm/fight.h"

namespace qm {

// The running fights. One player, one fight; players go by their exact names. Nothing that a turn needs looks at the
// other fights.
class Fights {
public:
    // `wake` asks to be called upon no later than the given time.
    explicit Fights(std::function<void(Tick)> wake) : wake_(std::move(wake)) {}

    // None of the members may be in a fight.
    Fight& begin(std::string id, std::vector<std::string> members);
    // A pointer stays good until the fight ends; never keep one beyond the packet or the update at hand.
    Fight* of(const std::string& player) const;
    // Whether his hit points are a fight's business: from its start until it is won or over.
    bool is_fighting(const std::string& player) const;
    // Does what `Fight::remove` does. Somebody else must stay in the fight.
    bool remove(Fight& fight, const std::string& member, const Fight::Stands& stands);
    void end(Fight& fight);

    // The running turn is announced at this time, unless it is over by then.
    void pause_until(Fight& fight, Tick time);
    // A fight whose pause is over; nullptr when there is none left.
    Fight* next_to_announce(Tick now);

    // The fights in which somebody has chosen at this time or earlier, and still waits for the outcome.
    std::vector<Fight*> waiting_since(Tick time) const;
    std::vector<Fight*> all() const;
    bool empty() const { return fight_of_.empty(); }

private:
    std::function<void(Tick)> wake_;
    std::unordered_map<std::string, std::shared_ptr<Fight>> fight_of_;
    std::multimap<Tick, std::weak_ptr<Fight>> pauses_;
};

} // namespace qm
