/*
 * Turns a victory packet into what one member's recap shows. read_spoils() draws the totals,
 * shares, kills and that member's loot from the packet. Recap then divides the totals by the
 * members alive at that moment, lets the server's shares override the experience, and works the
 * split back out of them so that the two agree.
 */
#include "battle/recap.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "battle/packet_fields.h"
#include "model/item_catalogue.h"
#include "model/patience.h"

namespace qm {
namespace {

// An entry may be a stack. An operator's table of drops may only name its items.
std::vector<Item> read_loot(const json::array& entries) {
    std::vector<Item> loot;
    for (const json::value& entry : entries) {
        const json::value* inside = entry.is_object() ? find(entry.get_object(), "item") : nullptr;
        if (auto item = read_item(inside ? *inside : entry)) {
            loot.push_back(*std::move(item));
        } else {
            log_line("[VICTORY][LOOT][WARN] nobody here knows {}", write_json(entry));
        }
    }
    return loot;
}

// `among` must not be 0. 100 among 3 gives 33 each and a rest of 1.
Recap::Split split(std::int64_t total, std::int64_t among) { return {total, total / among, total % among}; }

} // namespace

Spoils read_spoils(const json::object& packet, const std::string& member_id) {
    const PacketFields fields(packet);
    Spoils spoils{.battle_id = std::string(trim(fields.text("battle_id"))),
                  .exp = fields.points("exp").value_or(0),
                  .gold = fields.points("gold").value_or(0)};
    if (const json::object* shares = fields.object("exp_by_member")) spoils.exp_by_member = numbers_of(*shares);
    if (const json::object* kills = fields.object("monster_kills")) spoils.monster_kills = numbers_of(*kills);
    const json::object* everybodys = fields.object("loot_by_member");
    const json::array* loot = everybodys ? find_array(*everybodys, member_id) : nullptr;
    // The common list serves only where there is none under this member's id.
    if (!loot) loot = find_array(packet, "loot");
    if (loot) spoils.loot = read_loot(*loot);
    return spoils;
}

Recap::Recap(const Spoils& spoils, const std::vector<Fighter>& members, Tick when) : shown(when), loot(spoils.loot) {
    standing = std::ranges::count_if(members, [](const Fighter& member) { return member->is_alive(); });
    // With nobody on his feet everybody counts; with no members at all, the 1 keeps split() from
    // dividing by zero.
    if (standing == 0) standing = std::max<std::int64_t>(1, std::ssize(members));
    exp = split(spoils.exp, standing);
    gold = split(spoils.gold, standing);
    for (const Fighter& member : members) {
        // The first member is taken for the leader, so the order of `members` decides who gets the
        // rest.
        const bool leads = shares.empty();
        const std::int64_t told = spoils.exp_by_member.get(member.id(), exp.each + (leads ? exp.rest : 0));
        shares.push_back(
            {member.id(), member->name, leads, std::max<std::int64_t>(0, told), gold.each + (leads ? gold.rest : 0)});
    }
    // The lowest share and the leader's are read next, and an empty party has neither.
    if (shares.empty()) return;
    // The server may have raised the shares. The fallen have theirs on top, in experience as in gold.
    exp.each = std::ranges::min_element(shares, {}, &Share::exp)->exp;
    // Told 50, 40 and 40 with three standing, this comes to 40 each, a rest of 10 and 130 in all.
    exp.rest = shares.front().exp - exp.each;
    exp.total = exp.each * standing + exp.rest;
}

std::optional<Tick> Recap::closes() const {
    return shares.size() > 1 ? std::optional(shown + LONGEST_RECAP) : std::nullopt;
}

const Recap::Share* Recap::share_of(std::string_view id) const {
    const auto share = std::ranges::find(shares, id, &Share::id);
    return share == shares.end() ? nullptr : &*share;
}

} // namespace qm
