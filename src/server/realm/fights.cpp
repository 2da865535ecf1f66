/*
 * Finds the fight of each player and keeps the pauses before announcements. All members' entries
 * share one `Fight`, which lives until the last entry is erased; pauses refer to it weakly and
 * don't keep it alive. `pause_until` queues a pause and asks to be woken, and `next_to_announce`
 * hands out the fights that are due.
 */
#include "server/realm/fights.h"

namespace qm {

Fight& Fights::begin(std::string id, std::vector<std::string> members) {
    const auto fight = std::make_shared<Fight>(std::move(id), std::move(members));
    for (const std::string& member : fight->members()) fight_of_[member] = fight;
    return *fight;
}

Fight* Fights::of(const std::string& player) const {
    const auto entry = fight_of_.find(player);
    return entry == fight_of_.end() ? nullptr : entry->second.get();
}

bool Fights::is_fighting(const std::string& player) const {
    const Fight* fight = of(player);
    return fight && !fight->won();
}

bool Fights::remove(Fight& fight, const std::string& member, const Fight::Stands& stands) {
    // If this were the last entry, the fight would be destroyed before the next line uses it.
    fight_of_.erase(member);
    return fight.remove(member, stands);
}

void Fights::end(Fight& fight) {
    const std::vector<std::string> members = fight.members(); // the fight goes with the last of them
    for (const std::string& member : members) fight_of_.erase(member);
}

void Fights::pause_until(Fight& fight, Tick time) {
    fight.turn.announce_at = time;
    // An earlier pause of the same fight stays queued and is sorted out when it comes due.
    pauses_.emplace(time, fight_of_.at(fight.leader()));
    wake_(time);
}

Fight* Fights::next_to_announce(Tick now) {
    while (!pauses_.empty() && pauses_.begin()->first <= now) {
        const auto pause = pauses_.extract(pauses_.begin());
        const std::shared_ptr<Fight> fight = pause.mapped().lock();
        // A pause counts only if the turn still waits for exactly this time. One set for second 5
        // and then moved to 8 is skipped at 5, as is one whose turn has moved on.
        if (!fight || fight->turn.announce_at != pause.key()) continue;
        fight->turn.announce_at.reset();
        return fight.get();
    }
    // The loop keeps only its earliest wish.
    if (!pauses_.empty()) wake_(pauses_.begin()->first);
    return nullptr;
}

std::vector<Fight*> Fights::waiting_since(Tick time) const {
    std::vector<Fight*> waiting = all();
    std::erase_if(waiting, [time](const Fight* fight) {
        const std::optional<Tick>& chosen = fight->turn.chosen_at;
        return !chosen || *chosen > time;
    });
    return waiting;
}

std::vector<Fight*> Fights::all() const {
    std::vector<Fight*> all;
    for (const auto& [player, fight] : fight_of_) {
        // Each fight has an entry for each member; counting only the leader's lists it once.
        if (player == fight->leader()) all.push_back(fight.get());
    }
    return all;
}

} // namespace qm
