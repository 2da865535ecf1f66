#include "battle/report.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "battle/balance.h"
#include "battle/packet_fields.h"
#include "rules/status.h"

namespace qm {
namespace {

constexpr std::string_view TAUNTER_KEY = "status_taunt_target_id";

struct NumberField {
    std::string_view key;
    std::optional<std::int64_t> Report::*value;
    std::optional<std::int64_t> (PacketFields::*read)(std::string_view) const;
};
// clang-format off
constexpr NumberField NUMBERS[] = {
    {"target_hp",               &Report::target_hp,        &PacketFields::points},
    {"target_mp",               &Report::target_mp,        &PacketFields::points},
    {"target_physical_barrier", &Report::physical_barrier, &PacketFields::count},
    {"target_magic_barrier",    &Report::magic_barrier,    &PacketFields::count},
    {"actor_mp",                &Report::actor_mp,         &PacketFields::points},
    {"actor_bp",                &Report::actor_bp,         &PacketFields::count},
    {"shadowstep_turns",        &Report::shadowstep_turns, &PacketFields::count},
};
// clang-format on

bool is_counter(std::string_view name) {
    return name == "bleed_stacks" || std::ranges::find(negative_statuses(), name) != negative_statuses().end();
}

std::vector<AppliedStatus> read_applied(const PacketFields& fields) {
    std::vector<const json::object*> records = fields.records("applied_statuses");
    if (const json::object* single = fields.object("status")) records.push_back(single);
    std::vector<AppliedStatus> applied;
    for (const json::object* record : records) {
        const PacketFields status(*record);
        std::string name = canonical_status_name(status.text("name"));
        const std::int64_t duration = std::min(status.count("duration").value_or(0), balance::MOST_TURNS);
        if (is_counter(name) && duration > 0) applied.push_back({name, duration, status.count("stacks").value_or(1)});
    }
    return applied;
}

Charge read_charge(const PacketFields& fields) {
    Charge charge{.remaining = fields.count("charge_remaining").value_or(0), .label = fields.text("charge_label")};
    const json::object* action = fields.object("charge_action");
    if (action) charge.action = read_choice(*action);
    if (charge.label.empty() && action) charge.label = charge.action.label();
    return charge;
}

} // namespace

bool Report::is_tick() const { return action_type == TICK || action_type == "poison_tick" || action_type == "poison"; }

Tally known_statuses(const Tally& told) {
    Tally known;
    for (const auto& [spelling, turns] : told) {
        const std::string name = canonical_status_name(spelling);
        const std::int64_t most = name == "bleed_stacks" ? balance::MOST_COUNT : balance::MOST_TURNS;
        if (is_counter(name)) known.set(name, bound(turns, known[name], most));
    }
    return known;
}

Tally read_statuses(const json::object& fields) {
    Tally told;
    for (const auto& [key, turns] : fields) {
        if (key.starts_with(STATUS_PREFIX)) told.set(key.substr(STATUS_PREFIX.size()), as_int(turns).value_or(0));
    }
    return known_statuses(told);
}

json::object to_packet(const Report& report) {
    json::object packet{{"type", "battle_resolved_action"},  {"actor_id", report.actor_id},
                        {"action_type", report.action_type}, {"action_id", report.action_id},
                        {"result_text", report.text},        {"damage", report.damage}};
    put_text(packet, report.action_type + "_name", report.name);
    put_text(packet, "anim", report.anim);
    put_text(packet, "target_id", report.target_id);
    for (const NumberField& field : NUMBERS) {
        if (const auto& number = report.*field.value) packet[field.key] = *number;
    }
    if (!report.statuses.empty()) {
        json::object counters;
        put_statuses(counters, report.statuses);
        put_text(counters, TAUNTER_KEY, report.taunter);
        packet["status_fields"] = std::move(counters);
    }
    if (!report.applied_statuses.empty()) {
        json::array applied;
        for (const auto& [name, duration, stacks] : report.applied_statuses) {
            applied.push_back({{"name", name}, {"duration", duration}, {"stacks", stacks}});
        }
        packet["applied_statuses"] = std::move(applied);
    }
    put_names(packet, "words", report.words);
    if (report.boost > 0) packet["boost"] = report.boost;
    if (report.hit_count > 0) packet["hit_count"] = report.hit_count;
    if (report.gold_delta != 0) packet["gold_delta"] = report.gold_delta;
    put_text(packet, "gold_target_id", report.gold_target_id);
    if (report.charge) {
        packet["charge_remaining"] = report.charge->remaining;
        packet["charge_label"] = report.charge->label;
        packet["charge_action"] = to_json(report.charge->action);
    }
    if (report.turn_continues) packet["turn_continues"] = true;
    put_names(packet, "drop_ids", report.drop_ids);
    return packet;
}

Report read_report_packet(const json::object& packet) {
    const json::object* nested = find_object(packet, "action");
    const PacketFields fields(packet, nested);
    Report report{.actor_id = fields.text("actor_id"),
                  .action_type = fields.text("action_type"),
                  .action_id = fields.text("action_id"),
                  .name = fields.text({"spell_name", "skill_name", "item_name"}),
                  .anim = fields.text("anim"),
                  .text = fields.text("result_text"),
                  .target_id = fields.text("target_id"),
                  .damage = fields.amount("damage").value_or(0)};
    if (report.action_type.empty() && nested) report.action_type = PacketFields(*nested).text("type");
    report.action_type = lower(trim(report.action_type));
    for (const NumberField& field : NUMBERS) report.*field.value = (fields.*field.read)(field.key);
    if (!report.target_hp) report.target_hp = fields.points("result_hp");
    if (const json::object* counters = fields.object("status_fields")) {
        report.statuses = read_statuses(*counters);
        report.taunter = PacketFields(*counters).text(TAUNTER_KEY);
    }
    report.applied_statuses = read_applied(fields);
    report.words = fields.names("words");
    std::erase_if(report.words,
                  [](const std::string& word) { return word != Report::BLOCKED && word != Report::RESISTED; });
    report.gold_delta = fields.amount("gold_delta").value_or(0);
    report.gold_target_id = fields.text({"gold_target_id", "actor_id"});
    if (report.action_type == Report::CHARGING) {
        report.charge = read_charge(fields);
        report.charge_counts_down = !fields.count("charge_remaining");
    }
    report.turn_continues = bool_or(packet, "turn_continues", false);
    for (const std::string_view key : {"drop_ids", "dead_ids", "remove_ids"}) {
        for (std::string& id : fields.names(key)) report.drop_ids.push_back(std::move(id));
    }
    return report;
}

json::object to_packet(const StatusUpdate& update) {
    return {{"type", "status_update"},
            {"actor_id", update.actor_id},
            {"effects", to_json(update.effects)},
            {"clear", json::array(update.clear.begin(), update.clear.end())}};
}

StatusUpdate read_status_update(const json::object& packet) {
    const PacketFields fields(packet);
    StatusUpdate update{.actor_id = fields.text({"actor_id", "entity_id"}), .clear = fields.names("clear")};
    if (const json::object* effects = fields.object("effects")) update.effects = known_statuses(numbers_of(*effects));
    if (const json::object* ended = fields.value("clear") ? nullptr : fields.object("clear_fx")) {
        for (const auto& [name, over] : *ended) {
            if (as_bool(over) && is_counter(canonical_status_name(name))) update.clear.emplace_back(name);
        }
    }
    return update;
}

} // namespace qm
