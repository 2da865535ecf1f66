/*
 * Turns what the leader of a fight reports into the server's own count of hit points and gold, and
 * relays the result to the members. An action packet is read into a Report; hit_target and
 * give_stolen_gold then put the server's numbers into a copy of the packet, the copy goes out, and
 * finish_report decides whether the turn passes on. The copy must be corrected before it is sent
 * and before it is asked whether the target fell. Repeats are recognised by what the Fight
 * remembers: relayed reports by action id, status updates by fighter.
 */
#include "server/handlers/fight/outcomes.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "model/fight_limits.h"
#include "server/handlers/chat.h"
#include "server/handlers/fight/packets.h"
#include "server/handlers/fight/turns.h"
#include "server/handlers/request.h"

namespace qm {
namespace {

// ---- The report -----------------------------------------------------------------------------------------------------

struct Report {
    // Both refer to objects held elsewhere, so a report must not outlive the packet it was read
    // from.
    const json::object& flat;
    const json::object& nested; // some clients put the fields into "action"

    std::string actor, action_id, kind, target, text;
    std::int64_t amount = 0;        // positive is damage, negative is healing
    std::optional<std::int64_t> hp; // of the target afterwards, as the leader sees it
    bool reads_like_a_heal = false;

    // The outer field wins over the one in "action"; without either the result is empty.
    std::string field(std::string_view key) const { return text_or(flat, key, text_or(nested, key, "")); }
};

// The limit of MOST_POINTS either way keeps the later sums of hit points and gold from being
// driven to overflow by a huge number. A missing or unreadable field gives nullopt, which callers
// keep apart from 0.
std::optional<std::int64_t> amount_in(const json::value* value) {
    const auto number = value ? as_int(*value) : std::nullopt;
    if (!number) return std::nullopt;
    return std::clamp(*number, -balance::MOST_POINTS, balance::MOST_POINTS);
}

// Tries the four names outside first, then in "action". A 0 is an answer too and ends the search:
// "damage" 0 outside hides "amount" 12 inside.
std::int64_t read_amount(const Report& report) {
    for (const json::object* fields : {&report.flat, &report.nested}) {
        for (const char* key : {"damage", "dmg", "amount", "value"}) {
            if (const auto amount = amount_in(find(*fields, key))) return *amount;
        }
    }
    return 0;
}

bool reads_like_a_heal(const Report& report) {
    for (const char* key : {"spell_name", "item_name", "skill_name"}) {
        if (contains_any(lower(report.field(key)), {"heal", "cure", "recover", "regen"})) return true;
    }
    const std::string group = lower(report.field("target_group"));
    return contains_any(lower(report.text), {"heal", "restor"}) || group == "ally" || group == "self" ||
           group == "party";
}

Report read_report(const json::object& packet) {
    static const json::object nothing;
    const json::object* action = find_object(packet, "action");
    Report report{packet, action ? *action : nothing};
    report.actor = fighter_id(find(packet, "actor_id"));
    report.action_id = report.field("action_id");
    report.kind = lower(trim(text_or(packet, "action_type", text_or(report.nested, "type", ""))));
    // Here the entry in "action" comes first, the other way round than in field().
    const json::value* target = find(report.nested, "target_id");
    report.target = fighter_id(target ? target : find(packet, "target_id"));
    report.text = report.field("result_text");
    report.amount = read_amount(report);
    const json::value* hp = find(packet, "target_hp");
    report.hp = amount_in(hp ? hp : first_of(report.nested, {"target_hp", "result_hp"}));
    // Comes last, because it looks at report.text.
    report.reads_like_a_heal = reads_like_a_heal(report);
    return report;
}

// ---- What it changes ------------------------------------------------------------------------------------------------

// What the target loses: positive is damage, negative is healing.
std::int64_t meant_amount(const Report& report, std::int64_t old_hp) {
    // Without an amount the hit points tell it: from 40 down to 25 is 15, damage; from 40 up to 55
    // is -15, healing. Without those either, nothing changes.
    if (report.amount == 0) return report.hp ? old_hp - *report.hp : 0;
    // Words count for nothing against the numbers: somebody may be called Healer.
    const bool loses = report.hp && (*report.hp < old_hp || *report.hp <= 0);
    // Take 10 points on somebody with 40, in words that read like a heal: it becomes -10 if the
    // leader sees 50 afterwards or names no hit points, but stays damage if he sees 30.
    if (report.amount < 0 || loses || !report.reads_like_a_heal) return report.amount;
    log_line("[SERVER][HEALFIX] flipping sign to negative for heal: was=+{}", report.amount);
    return -report.amount;
}

// `echo` is told what really became of it.
void change_hit_points(PlayerRecord& target, const Report& report, json::object& echo) {
    const std::int64_t old_hp = target.hp();
    std::int64_t amount = meant_amount(report, old_hp);
    // The ceiling for healing. It includes the old hit points, so that a heal can't lower somebody
    // who is above his maximum. With 90 of 100, a heal of 30 ends at 100, or at 110 if the leader
    // reports 110.
    const std::int64_t maximum = std::max({maxima_of(target).hp, old_hp, report.hp.value_or(0)});
    if (amount > 0 && target.flag("godmode")) {
        log_line("[SERVER][IMMUNE] {} GODMODE: ignore +{} dmg", target.name(), amount);
        amount = 0;
    }
    if (amount > old_hp)
        log_line("[SERVER][WARN] clamping negative HP ({}) -> 0 on {}", old_hp - amount, target.name());
    if (amount < 0) target.set("hp", std::min(old_hp - amount, maximum));
    if (amount > 0) target.set("hp", std::max<std::int64_t>(old_hp - amount, 0));

    // From here the echo carries the server's hit points instead of the leader's. The amount isn't
    // cut to what was there to lose: 25 damage on 10 hit points is told as 25, with 0 left.
    echo["target_hp"] = target.hp();
    for (const char* key : {"damage", "dmg"}) echo[key] = amount;
    // Needs "action" to be an object already; hit_target sees to that before it calls.
    json::object& action = echo["action"].as_object();
    action["result_hp"] = target.hp();
    for (const char* key : {"damage", "dmg"}) action[key] = amount;
    // Healing is told as a negative amount, but its text should read without the sign: "heals -12"
    // becomes "heals 12".
    if (amount <= 0 && contains(lower(report.text), "heal")) {
        echo["result_text"] = replace_all(replace_all(report.text, " -", " "), "- ", "");
    }
}

void hit_target(GameServer& server, Fight& fight, const Report& report, json::object& echo) {
    if (report.target.empty()) return;
    // Members are tried before enemies, so a name that fits both means the member. A name that
    // fits nobody is relayed as it came and changes no hit points.
    const std::string member = fight.member_named(report.target);
    std::string target = member.empty() ? fight.enemy_named(report.target) : member;
    if (target.empty()) {
        log_line("[SERVER][WARN] Could not resolve target_id: {} actor={} kind={}", report.target, report.actor,
                 report.kind);
        target = report.target;
    }
    echo["target_id"] = target;
    json::value& action = echo["action"];
    if (!action.is_object()) action.emplace_object();
    action.get_object()["target_id"] = target;

    // The report sets his statuses, so the next count-down is news whatever it says.
    fight.last_status_updates.erase(target);
    // Only members have hit points kept here. For an enemy the echo keeps the leader's numbers.
    if (PlayerRecord* player = server.players.find(member)) change_hit_points(*player, report, echo);
}

void give_stolen_gold(const Request& request, const Fight& fight, const Report& report, json::object& echo) {
    // A total that came with the packet must not reach the members; the field returns below, with
    // the thief's real gold, once something was added.
    echo.erase("gold_total");
    std::int64_t gain = amount_in(find(report.flat, "gold_delta")).value_or(0);
    if (gain == 0) gain = amount_in(find(report.nested, "gold_delta")).value_or(0);
    const std::string named = report.field("gold_target_id");
    // The gold goes to whoever is named, otherwise to the actor, provided he is a member of this
    // fight.
    PlayerRecord* thief = request.server.players.find(fight.member_named(named.empty() ? report.actor : named));
    if (gain <= 0 || !thief) return;

    const std::int64_t before = thief->whole("gold"), after = std::max<std::int64_t>(0, before + gain);
    thief->set("gold", after);
    echo["gold_total"] = after;
    log_line("[SERVER][GOLD] {} {}->{} (delta={})", thief->name(), before, after, gain);
}

// Passes the turn on unless the report says that it continues, or is a tick of a status that
// felled nobody. A tick can come in the middle of somebody's turn, and he still has to act; one
// that fells its target does move the turn, since the fallen must leave the order.
void finish_report(const Request& request, Fight& fight, const Report& report, bool target_fell) {
    const bool tick = report.kind == "status_tick" || report.kind == "poison_tick" || report.kind == "poison";
    if (bool_or(report.flat, "turn_continues", false)) return;
    if (tick && !target_fell) {
        return log_line("[SERVER] status_tick from {}; leaving active turn unchanged.", report.actor);
    }
    std::vector<std::string> dropped = dropped_enemies(fight, report.flat, report.nested);
    if (target_fell) dropped.push_back(fight.enemy_named(report.target));
    const json::value* status = find(report.flat, "status");
    hand_turn_on(request.server, fight, dropped,
                 {{"action_type", report.kind}, {"status", status ? *status : json::value()}}, request.now.tick);
}

// ---- Statuses -------------------------------------------------------------------------------------------------------

json::object read_effects(const json::object& packet) {
    json::object effects;
    const json::object* told = find_object(packet, "effects");
    if (!told) return effects;
    for (const auto& [name, value] : *told) {
        // One unreadable effect is skipped and logged, and the others still count.
        if (const auto turns = as_int(value)) {
            effects[name] = *turns;
        } else {
            log_line("[SERVER][STATUS][WARN] effect '{}' value not int", std::string_view(name));
        }
    }
    return effects;
}

// Takes a list of names, or an object that marks names as ended: {"poison": true, "burn": false}
// gives "poison". Another shape gives an empty list.
std::vector<std::string> read_cleared(const json::object& packet) {
    std::vector<std::string> cleared;
    const json::value* told = first_of(packet, {"clear", "clear_fx"});
    if (told && told->is_array()) {
        for (const json::value& name : told->get_array()) {
            if (auto text = as_text(name)) cleared.push_back(std::move(*text));
        }
    } else if (told && told->is_object()) {
        for (const auto& [name, ended] : told->get_object()) {
            if (as_bool(ended)) cleared.emplace_back(name);
        }
    }
    return cleared;
}

} // namespace

void handle_battle_resolved_action(const Request& request) {
    GameServer& server = request.server;
    Fight* fight = led_fight(request);
    if (!fight) return;
    const Report report = read_report(request.packet);
    if (report.actor.empty()) return log_line("[SERVER] battle_resolved_action missing actor_id; ignoring.");
    if (fight->won()) {
        return log_line("[SERVER][RESOLVE][DROP] battle already finalized; ignore actor={} leader={}", report.actor,
                        request.id());
    }
    // Comes before the search for repeats. A report that arrives again after the turn has passed
    // to another ends here; the search below meets repeats whose actor is still up, as after a
    // tick.
    if (report.actor != fight->actor()) {
        log_line("[SERVER][RESOLVE][STALE] ignoring resolved_action actor={} (expected={}, leader={})", report.actor,
                 fight->actor(), request.id());
        return repeat_turn(server, *fight, "stale_resolve");
    }
    if (auto line = fight->relayed_reports.find(report.action_id, request.now.tick)) {
        log_line("[SERVER][DEDUP] replayed battle_resolved_action action_id={}", report.action_id);
        // Sends the stored line again for whoever missed it, without counting damage or gold a
        // second time.
        server.outbox.send_to_many(fight->members(), EncodedPacket(std::move(*line), false));
        return repeat_turn(server, *fight);
    }

    // A copy, because the report still refers to the original packet and must go on seeing what
    // the leader wrote.
    json::object echo = request.packet;
    echo.emplace("leader_id", request.id());
    hit_target(server, *fight, report, echo);
    give_stolen_gold(request, *fight, report, echo);
    // Asks the echo first, where hit_target has put a member's real hit points: with godmode he
    // hasn't fallen, even if the leader says 0. Without a number the target counts as standing.
    // Must be read before the echo is moved away.
    const bool target_fell = int_or(echo, "target_hp", int_or(report.nested, "result_hp", 1)) <= 0;

    const EncodedPacket relayed(std::move(echo));
    server.outbox.send_to_many(fight->members(), relayed);
    log_line("[SERVER] Relaying battle_resolved_action from {} to {}", report.actor, join(fight->members(), ","));
    // Without an id nothing is stored, so that two such reports aren't taken for one.
    if (!report.action_id.empty()) fight->relayed_reports.put(report.action_id, relayed.line, request.now.tick);
    // Comes after the relay, so that the members hear of the action before the turn that follows
    // from it.
    finish_report(request, *fight, report, target_fell);
}

void handle_status_update(const Request& request) {
    Fight* fight = led_fight(request);
    if (!fight) return;
    const std::string named(trim(fighter_id(first_of(request.packet, {"actor_id", "entity_id"}))));
    std::string actor = fight->member_named(named);
    if (actor.empty()) actor = fight->enemy_named(named);
    if (actor.empty()) return log_line("[SERVER][STATUS][DROP] status_update missing actor_id");

    std::vector<std::string> cleared = read_cleared(request.packet);
    json::object update{{"type", "status_update"},
                        {"actor_id", actor},
                        {"effects", read_effects(request.packet)},
                        {"clear", json::value_from(cleared)}};
    // Compared with the cleared names in order, so that the same names in another sequence are no
    // news. The members get them as the leader listed them.
    json::object sorted = update;
    std::sort(cleared.begin(), cleared.end());
    sorted["clear"] = json::value_from(cleared);
    // Stores the new state and compares it with the one before in a single step. The first update
    // of a fighter meets an empty object and so goes out.
    if (std::exchange(fight->last_status_updates[actor], sorted) == sorted) {
        return log_line("[SERVER][STATUS][DEDUP] unchanged for leader={} actor={}", request.id(), actor);
    }
    log_line("[SERVER][STATUS] actor={} leader={} party={} effects={} clear={}", actor, request.id(),
             join(fight->members(), ","), write_json(update.at("effects")), join(cleared, ","));
    tell_members(request.server, *fight, std::move(update));
}

void handle_battle_sync(const Request& request) {
    const Fight* fight = led_fight(request);
    if (!fight) return;
    log_line("[SERVER] Relaying battle_sync from {}", request.id());
    tell_members(request.server, *fight, request.packet, request.id());
}

void handle_battle_log(const Request& request) {
    constexpr std::size_t LOGGED = 100;
    const std::string text = text_or(request.packet, "message", "");
    const std::string_view message = first_characters(text, LONGEST_MESSAGE);
    const Fight* fight = own_fight(request);
    if (!fight || message.empty() || is_muted(request) || talks_too_fast(request)) return;
    log_line("[SERVER] Relaying battle_log: {}", escape_control(first_characters(message, LOGGED)));
    // Built anew from the shortened message, so that no other field of the sender's packet reaches
    // the members.
    tell_members(request.server, *fight, {{"type", "battle_log"}, {"message", message}});
}

void handle_battle_ally_finished(const Request& request) {
    const Fight* fight = own_fight(request);
    if (!fight || fighter_id(find(request.packet, "actor_id")) != request.id()) return;
    // Somebody may report only himself as finished. From a follower this is merely answered to
    // him; from the leader it goes to the whole fight.
    if (fight->leader() != request.id()) return request.reply(request.packet);
    tell_members(request.server, *fight, request.packet);
}

} // namespace qm
