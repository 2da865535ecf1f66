#include "net/packets/fight_packets.h"

#include <algorithm>

#include "base/text.h"
#include "battle/balance.h"
#include "battle/battle.h"
#include "battle/packet_fields.h"

namespace qm {
namespace {

void take_lineup(const Incoming& in, const Lineup& lineup) {
    const FightPicture& fight = in.picture.fight;
    if (lineup.is_full() && lineup.battle_id != fight.last_id) begin_fight(in, lineup);
    if (fight.battle) fight.battle->take(lineup, in.now);
    update_fight(in);
}

void write_belongings(const Incoming& in, const Battle::Belongings& belongings) {
    Player& player = *in.picture.roster.local();
    player.gold += belongings.gold; // the server has done the same
    if (belongings.used_item.empty()) return;
    std::vector<StackedItem>& stacks = player.inventory.stacks;
    const auto stack =
        std::ranges::find_if(stacks, [&](const StackedItem& one) { return one.item.name == belongings.used_item; });
    if (stack == stacks.end()) return;
    player.inventory.take_one(static_cast<std::size_t>(stack - stacks.begin()));
    report_progress(in.picture, {.inventory = true}, in.send);
}

} // namespace

Battle* battle_meant(const Incoming& in) {
    Battle* battle = in.picture.fight.battle.get();
    const std::string id = PacketFields(in.packet).text("battle_id"); // as the start was read
    return battle && (trim(id).empty() || trim(id) == battle->id()) ? battle : nullptr;
}

void update_fight(const Incoming& in) {
    const FightPicture& fight = in.picture.fight;
    if (fight.asked && in.now - *fight.asked >= balance::START_PATIENCE) give_up_fight(in);
    if (!fight.battle) return;
    fight.battle->update(in.now);
    const Recap* recap = fight.battle->recap();
    const bool was_seen = !recap || in.now - recap->shown >= balance::SHORTEST_RECAP;
    if (fight.dismissal != FightPicture::Dismissal::none && was_seen) close_recap(in);
}

void follow_party(const Incoming& in) {
    if (!in.picture.fight.battle) return;
    in.picture.fight.battle->remove_members([&](const std::string& id) { return !in.picture.party.names(id); });
    update_fight(in);
}

void handle_battle_enemies(const Incoming& in) {
    in.picture.fight.announced.clear(); // also when these can't be read
    in.picture.fight.announced = read_enemies(in.packet, "enemies");
}

// Enemies, order and turn in one packet.
void handle_battle_start(const Incoming& in) {
    const Lineup lineup = read_lineup(in.packet);
    if (!lineup.is_full() || lineup.battle_id == in.picture.fight.last_id) return;
    handle_battle_enemies(in);
    take_lineup(in, lineup);
}

void handle_battle_turn(const Incoming& in) { take_lineup(in, read_lineup(in.packet)); }

void handle_battle_action(const Incoming& in) {
    Battle* battle = battle_meant(in);
    const json::object* action = find_object(in.packet, "action");
    if (!battle) return;
    const PacketFields fields(in.packet);
    Choice choice = action ? read_choice(*action) : Choice();
    if (choice.action_id.empty()) choice.action_id = fields.text("action_id");
    battle->take_choice(fields.text("actor_id"), choice);
    update_fight(in);
}

// A report names no fight, and what it says of one is its sender's own.
void handle_battle_resolved_action(const Incoming& in) {
    if (!in.picture.fight.battle) return;
    write_belongings(in, in.picture.fight.battle->take(read_report_packet(in.packet), in.now));
    update_fight(in);
}

void handle_status_update(const Incoming& in) {
    if (Battle* battle = battle_meant(in)) battle->take(read_status_update(in.packet));
}

void handle_battle_sync(const Incoming& in) {
    Battle* battle = battle_meant(in);
    if (!battle || (!find(in.packet, "battle_id") && bool_or(in.packet, "victory", false))) return;
    for (const std::string_view side : {"enemies", "party"}) battle->take(read_vitals(in.packet, side), in.now);
}

void handle_battle_reinforce(const Incoming& in) {
    Battle* battle = battle_meant(in);
    if (!battle || text_or(in.packet, "leader_id", battle->leader_id()) != battle->leader_id()) return;
    std::vector<Monster> all = read_enemies(in.packet, "all_enemies");
    battle->reinforce(all.empty() ? read_enemies(in.packet, "enemies") : std::move(all));
}

void handle_battle_update_state(const Incoming& in) {
    Battle* battle = battle_meant(in);
    if (!battle) return;
    battle->replace_enemies(read_enemies(in.packet, "enemies"), in.now);
    battle->take(read_vitals(in.packet, "party"), in.now);
}

} // namespace qm
