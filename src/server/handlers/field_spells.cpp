/*
 * Casts spells outside a fight, on one member of the party or on all of it. `cast` decides who is
 * meant and whether he may be reached, cast_on lets the rules work on copies of the characters,
 * and tell_change writes back only the differences. The caster gets his text as the reply, the
 * others in a packet of their own. Since the copies lack some of the record's fields, they must
 * never be stored whole.
 */
#include "server/handlers/field_spells.h"

#include "characters/actions.h"
#include "characters/character_keys.h"
#include "characters/snapshot.h"
#include "rules/field_spells.h"
#include "rules/status.h"
#include "server/game/companions.h"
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
    Tally changed;
    // Goes through the statuses of both sides. One that the spell removed may be found only in
    // `before`, and one that it added only in `after`, so either list alone would miss changes.
    for (const Tally* statuses : {&before.statuses, &after.statuses}) {
        for (const auto& [status, turns] : *statuses) {
            if (after.statuses[status] != before.statuses[status]) changed.set(status, after.statuses[status]);
        }
    }
    put_statuses(set, changed);
    // When the spell changed nothing, no change is applied.
    if (!set.empty()) apply_change(server, record, {.set = std::move(set)});
}

// Either sign is enough: the flag in the record, or a fight that the server knows of.
bool fights(const GameServer& server, const PlayerRecord& one) {
    return one.flag("in_combat") || server.fights.of(one.name());
}

json::object field_spell(std::string_view text) { return {{"type", "field_spell"}, {"text", text}}; }

// Casts on all of them for the price of one, and tells the others. Returns what the caster reads.
std::string cast_on(const Request& request, const std::vector<PlayerRecord*>& targets) {
    GameServer& server = request.server;
    const std::string spell = text_or(request.packet, "spell_name", "");
    const Player caster_before = without_belongings(request.player);
    Player caster = caster_before;
    std::string text;
    for (PlayerRecord* record : targets) {
        const Player before = without_belongings(*record);
        Player target = before;
        const bool himself = record == &request.player;
        // Each cast starts with the magic points he had at first, so the whole party costs as much
        // as one target. With 20 points and a price of 5, each cast goes from 20 to 15, and he
        // ends with 15.
        caster.mp = caster_before.mp;
        // When he is a target himself, the same object is passed twice, so the price and the
        // healing land in one character. With a second copy one of the two would be lost.
        FieldCast outcome = cast_field_spell(caster, spell, himself ? caster : target, server.random);
        text = std::move(outcome.text);
        // The caster's record is written only after the loop, so a cast that is refused here costs
        // him nothing.
        if (!outcome.cast) return text;
        // His own changes are written once, after the loop, and his text is the reply.
        if (himself) continue;
        tell_change(server, *record, before, target);
        server.outbox.send_to(record->name(), field_spell(text));
    }
    tell_change(server, request.player, caster_before, caster);
    return targets.size() == 1 ? text : fmt::format("{} uses {} for the whole party.", caster.name, spell);
}

// What the caster reads.
std::string cast(const Request& request) {
    GameServer& server = request.server;
    if (fights(server, request.player)) return std::string(NOT_IN_COMBAT);
    const Player caster = without_belongings(request.player);
    const AbilityPtr spell = known_spell(caster, text_or(request.packet, "spell_name", ""));
    // An unknown spell isn't refused here. It goes on as one for a single target, and
    // cast_field_spell gets to judge the name.
    if (spell && is_for_all(*spell)) {
        std::vector<PlayerRecord*> party = companions_of(server, request.id());
        // Members in a fight are left out without a word. With a single target the caster is told
        // instead.
        std::erase_if(party, [&](const PlayerRecord* other) { return fights(server, *other); });
        // He isn't checked again, as the first line of this function has already ruled out a
        // fight. Being in the list also means that it is never empty.
        party.insert(party.begin(), &request.player);
        return cast_on(request, party);
    }
    PlayerRecord* other = server.players.find(text_or(request.packet, "target_id", ""));
    // A spell for one target can't be cast on himself here: he gets the same answer as for a
    // stranger.
    if (!other || other == &request.player || !server.parties.together(request.id(), other->name())) {
        return "That player is not in your party.";
    }
    return fights(server, *other) ? other->name() + " is in combat." : cast_on(request, {other});
}

} // namespace

void handle_field_spell(const Request& request) { request.reply(field_spell(cast(request))); }

} // namespace qm
