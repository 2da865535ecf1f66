/*
 * Moves players between rosters that the members of a party share, so a change made through one of
 * them shows for the others. A change of leader hands the revision on, so that the new leader's
 * rosters count as newer than the old one's. Joining doesn't raise the revision of the party that
 * is entered.
 */
#include "server/realm/parties.h"

#include <algorithm>

namespace qm {

// The reference points into the shared roster, so it must not be kept across a change to the
// party.
const std::vector<std::string>& PartyTable::members(const std::string& player) const {
    static const Roster nobody;
    const auto roster = roster_of_.find(player);
    return roster == roster_of_.end() ? nobody : *roster->second;
}

std::string PartyTable::leader_of(const std::string& player) const {
    const Roster& roster = members(player);
    return roster.empty() ? std::string() : roster.front();
}

bool PartyTable::together(const std::string& a, const std::string& b) const {
    const Roster& roster = members(a);
    return std::find(roster.begin(), roster.end(), b) != roster.end();
}

std::optional<PartyTable::Departure> PartyTable::remove(const std::string& player) {
    const auto entry = roster_of_.find(player);
    if (entry == roster_of_.end()) return std::nullopt;
    // This copy of the pointer keeps the roster alive after the erase, which may drop the last
    // other one.
    const std::shared_ptr<Roster> roster = entry->second;
    roster_of_.erase(entry);

    Departure departure{.old_leader = roster->front()};
    std::erase(*roster, player);
    // One who stays behind alone keeps a roster with just himself and leads it.
    if (!roster->empty()) departure.leader = roster->front();
    if (departure.handed_over()) hand_revision_on(departure.old_leader, departure.leader);
    if (player == departure.old_leader) raise_revision(player); // no roster of his will follow
    return departure;
}

std::optional<PartyTable::Departure> PartyTable::join(const std::string& player, const std::string& host) {
    if (player == host || together(player, host)) return std::nullopt;
    // The two aren't in one party here, so leaving can't touch the host's roster. If the player
    // led others, they stay together under the next in line.
    auto departure = remove(player);
    std::shared_ptr<Roster>& entry = roster_of_[host];
    if (!entry) entry = std::make_shared<Roster>(Roster{host});
    const std::shared_ptr<Roster> roster = entry;
    roster->push_back(player);
    roster_of_[player] = roster;
    return departure;
}

void PartyTable::promote(const std::string& member) {
    const auto entry = roster_of_.find(member);
    if (entry == roster_of_.end() || leads(member)) return;
    Roster& roster = *entry->second;
    // Must come before the rotation, while the front is still the old leader.
    hand_revision_on(roster.front(), member);
    const auto place = std::find(roster.begin(), roster.end(), member);
    // Promoting C in A, B, C, D gives C, A, B, D: the others keep their order.
    std::rotate(roster.begin(), place, place + 1);
}

std::vector<std::string> PartyTable::disband(const std::string& leader) {
    // A copy, since erasing the last member frees the shared roster.
    const Roster roster = members(leader);
    for (const std::string& member : roster) roster_of_.erase(member);
    if (!roster.empty()) raise_revision(roster.front());
    return roster;
}

std::int64_t PartyTable::revision(const std::string& leader) const {
    const auto revision = revisions_.find(leader);
    return revision == revisions_.end() ? 0 : revision->second;
}

void PartyTable::hand_revision_on(const std::string& from, const std::string& to) {
    // If the old leader stands at 7 and the new one at 3, the new one goes to 8. Taking the larger
    // keeps a former leader's own higher number from falling.
    revisions_[to] = std::max(revision(to), revision(from)) + 1;
}

} // namespace qm
