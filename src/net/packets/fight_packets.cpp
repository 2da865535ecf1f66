#include "net/packets/fight_packets.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "battle/balance.h"
#include "battle/battle.h"
#include "battle/packet_fields.h"

namespace qm {
namespace {

void take_lineup(const Incoming& in, const Lineup& lineup) {
    const FightPicture& fight = in.picture.fight;
    if (lineup.is_full() && lineup.battle_id != fight.last_id) begin_fight(in, lineup);
    if (fight.battle) {
        fight.battle->take(lineup, in.now);
    } else if (lineup.battle_id == fight.last_id && !lineup.actor_id.empty()) {
        log_line("[SYNC][ACTIVE][STALE] ignoring active_turn for finished battle_id={}", lineup.battle_id);
    } else if (lineup.battle_id == fight.last_id) {
        log_line("[SYNC][TURNQ][STALE] drop queue for finished battle_id={}", lineup.battle_id);
    }
    update_fight(in);
}

void log_report(const Report& report) {
    const auto number = [](std::optional<std::int64_t> told) { return told ? std::to_string(*told) : "none"; };
    const auto name_as = [&](std::string_view type) { return report.action_type == type ? report.name : ""; };
    log_line(
        "[NET][RX] battle_resolved_action a={} -> t={} type={} spell={} skill={} item={} anim={} hp={} dmg={} mp={} "
        "status={}",
        report.actor_id, report.target_id, report.action_type, name_as("spell"), name_as("skill"), name_as("item"),
        effect_name(report.anim, action_type_named(report.action_type), report.name), number(report.target_hp),
        report.damage, number(report.actor_mp),
        report.applied_statuses.empty() ? "none" : report.applied_statuses.front().name);
}

void write_belongings(const Incoming& in, const Battle::Belongings& belongings) {
    Player& player = *in.picture.roster.local();
    player.gold += belongings.gold; // the server has done the same
    if (belongings.gold != 0) log_line("[RESOLVE][GOLD] {} gold -> {}", player.name, player.gold);
    if (belongings.used_item.empty()) return;
    std::vector<StackedItem>& stacks = player.inventory.stacks;
    const auto stack =
        std::ranges::find_if(stacks, [&](const StackedItem& one) { return one.item.name == belongings.used_item; });
    if (stack == stacks.end()) return;
    player.inventory.take_one(static_cast<std::size_t>(stack - stacks.begin()));
    report_progress(in, {.inventory = true});
}

} // namespace

Battle* battle_meant(const Incoming& in, std::string_view tags) {
    Battle* battle = in.picture.fight.battle.get();
    const std::string id = PacketFields(in.packet).text("battle_id"); // as the start was read
    if (battle && (trim(id).empty() || trim(id) == battle->id())) return battle;
    log_line("{} ignoring {} packet battle_id={} current={}", tags, text_or(in.packet, "type", ""), id,
             battle ? battle->id() : "none");
    return nullptr;
}

void update_fight(const Incoming& in) {
    FightPicture& fight = in.picture.fight;
    if (fight.asked && in.now - *fight.asked >= balance::START_PATIENCE) give_up_fight(in);
    if (!fight.battle) return;
    fight.battle->update(in.now);
    if (fight.battle->recap_is_read()) close_recap(in);
}

void follow_party(const Incoming& in) {
    if (!in.picture.fight.battle) return;
    in.picture.fight.battle->remove_members([&](const std::string& id) { return !in.picture.party.names(id); }, in.now);
    update_fight(in);
}

void handle_battle_enemies(const Incoming& in) {
    in.picture.fight.announced.clear(); // also when these can't be read
    in.picture.fight.announced = read_enemies(in.packet, "enemies");
    log_line("[SYNC] battle_enemies: {} enemies", in.picture.fight.announced.size());
}

// Enemies, order and turn in one packet.
void handle_battle_start(const Incoming& in) {
    const Lineup lineup = read_lineup(in.packet);
    if (!lineup.is_full()) return;
    if (lineup.battle_id != in.picture.fight.last_id) {
        handle_battle_enemies(in);
        take_lineup(in, lineup);
    } else if (in.picture.fight.battle) {
        log_line("[SYNC][BATTLE_START][DUP] ignoring duplicate battle_start for active battle_id={}", lineup.battle_id);
    } else {
        log_line("[SYNC][BATTLE_START][STALE] ignoring recently-finished battle_id={}", lineup.battle_id);
    }
}

void handle_battle_turn_queue(const Incoming& in) {
    const Lineup lineup = read_lineup(in.packet);
    log_line("[SYNC] handle_battle_turn_queue: raw_entries={} party={}", lineup.order.size(), join(lineup.party, ","));
    take_lineup(in, lineup);
}

void handle_battle_active_turn(const Incoming& in) {
    const Lineup lineup = read_lineup(in.packet);
    if (lineup.actor_id.empty()) return log_line("[SYNC] battle_active_turn missing actor_id");
    take_lineup(in, lineup);
}

void handle_battle_action(const Incoming& in) {
    Battle* battle = battle_meant(in, "[NET][SKIP]");
    const json::object* action = find_object(in.packet, "action");
    if (!battle) return;
    const PacketFields fields(in.packet);
    Choice choice = action ? read_choice(*action) : Choice();
    if (choice.action_id.empty()) choice.action_id = fields.text("action_id");
    log_line("[NET][RX] {} from actor_id={} action={}", fields.text("type"), fields.text("actor_id"),
             write_json(to_json(choice)));
    battle->take_choice(fields.text("actor_id"), choice);
    update_fight(in);
}

// A report names no fight, and what it says of one is its sender's own.
void handle_battle_resolved_action(const Incoming& in) {
    Report report = read_report_packet(in.packet);
    log_report(report);
    if (!in.picture.fight.battle) return log_line("[SYNC] No active battle; dropping resolved action.");
    write_belongings(in, in.picture.fight.battle->take(std::move(report), in.now));
    update_fight(in);
}

void handle_status_update(const Incoming& in) {
    if (Battle* battle = battle_meant(in, "[NET][STATUS]")) battle->take(read_status_update(in.packet));
}

void handle_battle_sync(const Incoming& in) {
    Battle* battle = battle_meant(in, "[SYNC][BATTLE_ID][STALE]");
    if (!battle) return;
    if (!find(in.packet, "battle_id") && bool_or(in.packet, "victory", false)) {
        return log_line("[SYNC][BATTLE_ID][STALE] ignoring victory battle_sync without battle_id; current={}",
                        battle->id());
    }
    for (const std::string_view side : {"enemies", "party"}) battle->take(read_vitals(in.packet, side), in.now);
}

void handle_battle_reinforce(const Incoming& in) {
    std::vector<std::string> keys;
    for (const auto& field : in.packet) keys.emplace_back(field.key());
    log_line("[NET][RX] battle_reinforce keys={}", join(keys, ","));
    Battle* battle = battle_meant(in, "[NET][REINFORCE][SKIP]");
    if (!battle) return;
    if (const std::string leader = text_or(in.packet, "leader_id", battle->leader_id());
        leader != battle->leader_id()) {
        return log_line("[NET][REINFORCE][SKIP] leader mismatch {} != {}", leader, battle->leader_id());
    }
    std::vector<Monster> all = read_enemies(in.packet, "all_enemies");
    battle->reinforce(all.empty() ? read_enemies(in.packet, "enemies") : std::move(all), in.now);
}

void handle_battle_update_state(const Incoming& in) {
    Battle* battle = battle_meant(in, "[SYNC][BATTLE_ID][STALE]");
    if (!battle) return;
    battle->replace_enemies(read_enemies(in.packet, "enemies"), in.now);
    battle->take(read_vitals(in.packet, "party"), in.now);
}

} // namespace qm
