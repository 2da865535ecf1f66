#include "net/picture/party_roster.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"

namespace qm {

void PartyRoster::read(const json::object& packet, const Roster& people) {
    const std::string leader = text_or(packet, "leader", "");
    if (leader.empty()) return log_line("[PARTY][WORLD][DROP] missing leader in party_update");
    std::int64_t& last = revisions_[leader];
    const std::int64_t incoming = int_or(packet, "party_epoch", last);
    if (incoming < last) {
        return log_line("[PARTY][DROP][STALE][NET] leader={} incoming_rev={} < last={}", leader, incoming, last);
    }
    last = incoming;

    std::vector<std::string> ids{leader};
    const json::array* members = find_array(packet, "members");
    for (const json::value& member : members ? *members : json::array()) {
        const json::object* record = member.if_object();
        const json::value* id = record ? first_of(*record, {"player_id", "id"}) : &member;
        std::string name = id ? as_text(*id).value_or("") : "";
        if (!name.empty() && std::find(ids.begin(), ids.end(), name) == ids.end()) ids.push_back(std::move(name));
    }
    // Without members, or without the local player, the party is no longer his.
    const bool is_his =
        members && !members->empty() && std::find(ids.begin(), ids.end(), people.local_id()) != ids.end();
    ids_ = is_his ? std::move(ids) : std::vector<std::string>();
    rebuild(people);
    if (is_his) {
        log_line("[PARTY][WORLD] Updated. Leader: {}, Members: {} | rev={}", leader, join(ids_, ", "), last);
    } else {
        log_line("[PARTY][WORLD] Cleared -> rebuilt local solo party.");
    }
}

void PartyRoster::rebuild(const Roster& people) {
    std::vector<PlayerPtr> members;
    for (const std::string& id : ids_) {
        if (PlayerPtr player = people.find(id)) members.push_back(std::move(player));
    }
    if (members.empty() && people.local()) members.push_back(people.local());
    if (members != party_.members()) party_ = Party(std::move(members));
}

} // namespace qm
