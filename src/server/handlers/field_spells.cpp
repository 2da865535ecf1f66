#include "server/handlers/field_spells.h"

#include "characters/actions.h"
#include "characters/character_keys.h"
#include "characters/snapshot.h"
#include "rules/field_spells.h"
#include "server/game/numbered_change.h"
#include "server/handlers/request.h"

namespace qm {
namespace {

// Whoever casts or is healed, without what he carries and has learnt beside his spells: that may be long.
Player without_belongings(const PlayerRecord& record) {
    json::object fields;
    for (const auto& [key, value] : record.fields()) {
        if (!belongs_to(key, KeyGroup::bag) && !belongs_to(key, KeyGroup::lore)) fields.emplace(key, value);
    }
    return player_from_dict(fields);
}

// Only what the spell did: whatever else is set would undo a report that is on its way.
void tell_change(GameServer& server, PlayerRecord& record, const Player& before, const Player& after) {
    json::object set;
    if (after.hp != before.hp) set["hp"] = after.hp;
    if (after.mp != before.mp) set["mp"] = after.mp;
    for (const Tally* statuses : {&before.statuses, &after.statuses}) {
        for (const auto& [status, turns] : *statuses) {
            if (after.statuses[status] != before.statuses[status]) set["status_" + status] = after.statuses[status];
        }
    }
    if (!set.empty()) apply_change(server, record, {.set = std::move(set)});
}

// What the caster reads.
std::string cast(const Request& request) {
    GameServer& server = request.server;
    PlayerRecord* other = server.players.find(text_or(request.packet, "target_id", ""));
    if (!other || other == &request.player || !server.parties.together(request.id(), other->name())) {
        return "That player is not in your party.";
    }
    const auto fights = [&](const PlayerRecord& one) { return one.flag("in_combat") || server.fights.of(one.name()); };
    if (fights(request.player)) return std::string(NOT_IN_COMBAT);
    if (fights(*other)) return other->name() + " is in combat.";

    const Player caster_before = without_belongings(request.player), target_before = without_belongings(*other);
    Player caster = caster_before, target = target_before;
    FieldCast outcome = cast_field_spell(caster, text_or(request.packet, "spell_name", ""), target, server.random);
    tell_change(server, request.player, caster_before, caster);
    tell_change(server, *other, target_before, target);
    return std::move(outcome.text);
}

} // namespace

void handle_field_spell(const Request& request) { request.reply({{"type", "field_spell"}, {"text", cast(request)}}); }

} // namespace qm
