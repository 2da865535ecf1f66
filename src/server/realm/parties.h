#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

namespace qm {

// Who plays with whom. One player, one party, always: each player points at his roster, so there is no way to stand in
// two of them. The leader is the first of the roster. Players go by their exact names.
//
// Each leader has a revision by which clients tell a newer roster from an older one. It outlives the party and never
// falls, since a client drops whatever is older than what it has seen.
class PartyTable {
public:
    // The player's party: the leader first, the others as they joined; empty for somebody without a party.
    const std::vector<std::string>& members(const std::string& player) const;
    // The leader of the player's party; empty for somebody without a party.
    std::string leader_of(const std::string& player) const;
    bool leads(const std::string& player) const { return leader_of(player) == player; }
    bool together(const std::string& a, const std::string& b) const;

    // What became of the party that somebody left.
    struct Departure {
        std::string old_leader;
        std::string leader; // of those who stay; empty: nobody does
        bool handed_over() const { return !leader.empty() && leader != old_leader; }
    };
    std::optional<Departure> remove(const std::string& player);
    // Puts a player into the party of `host`, who gets one if he has none. Takes him out of any other party first.
    std::optional<Departure> join(const std::string& player, const std::string& host);
    // Makes a member the leader.
    void promote(const std::string& member);
    // Ends the leader's party, and returns who was in it.
    std::vector<std::string> disband(const std::string& leader);

    std::int64_t revision(const std::string& leader) const;
    std::int64_t raise_revision(const std::string& leader) { return ++revisions_[leader]; }

private:
    using Roster = std::vector<std::string>;

    void hand_revision_on(const std::string& from, const std::string& to);

    std::unordered_map<std::string, std::shared_ptr<Roster>> roster_of_;
    std::unordered_map<std::string, std::int64_t> revisions_;
};

} // namespace qm
