/*
 * Sells a night at the inn to a player or, through its leader, to a whole party, and heals
 * everybody who stays. If somebody is ill, the first request brings only an offer, and the client
 * asks again with a yes or no in cleanse_statuses. The session remembers the price offered in
 * between. Gold, health and the priest's price change only after every check has passed, so a
 * refusal costs nothing.
 */
#include "server/handlers/inn.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "characters/trade.h"
#include "rules/status.h"
#include "server/game/character_news.h"
#include "server/game/companions.h"
#include "server/game/numbered_change.h"
#include "server/handlers/chat.h"
#include "server/handlers/request.h"

namespace qm {
namespace {

constexpr double PRIEST_BASE_PER_HEAL = 10.0;
// Each cure raises the price by one percent: 10, then 10.1, then 10.201.
constexpr double PRIEST_GROWTH_MULT = 1.01;
constexpr double PRIEST_MOST_PER_HEAL = 1e12; // keeps the bill a whole number, whatever a record says

using Guests = std::vector<PlayerRecord*>; // the payer first

Guests guests_of(const Request& request) {
    Guests guests = companions_of(request.server, request.id());
    // Others rely on this place: cure_for takes the price from the first guest, and say_good_night
    // shows him his gold.
    guests.insert(guests.begin(), &request.player);
    return guests;
}

// The status counters of a record. Four are there for everybody.
json::object statuses_of(const PlayerRecord& player) {
    json::object statuses{{"status_sleep", 0}, {"status_stun", 0}, {"status_blind", 0}, {"status_poison", 0}};
    for (const auto& [key, value] : player.fields()) {
        if (key.starts_with(STATUS_PREFIX)) statuses[key] = as_int(value).value_or(0);
    }
    return statuses;
}

double priest_price(const PlayerRecord& payer) {
    // A record without a price gives 0, which is lifted to the base of 10.
    return bound(real_or(payer.fields(), "inn_priest_cleanse_price", 0), PRIEST_BASE_PER_HEAL, PRIEST_MOST_PER_HEAL);
}

// What the priest asks. A report may hold any names, and he treats only what there is.
struct Cure {
    std::int64_t ailments = 0, each = 0;
    // Worked out anew each time, so setting ailments to 0 takes the priest off the bill.
    std::int64_t total() const { return ailments * each; }
};

Cure cure_for(const Guests& guests) {
    // Rounded up to whole gil, so a price of 10.1 is billed as 11 for each ailment.
    Cure cure{.each = static_cast<std::int64_t>(std::ceil(priest_price(*guests.front())))};
    for (const PlayerRecord* guest : guests) {
        const json::object statuses = statuses_of(*guest);
        // Counts ailments, not the height of their counters: poison at 3 and blindness at 1 make
        // two.
        cure.ailments += std::ranges::count_if(negative_statuses(), [&](std::string_view name) {
            return int_or(statuses, fmt::format("{}{}", STATUS_PREFIX, name), 0) > 0;
        });
    }
    return cure;
}

json::object offer(const Cure& cure) {
    return {
        {"type", "inn_rest_offer"},
        {"rest_cost", BED_COST_GIL},
        {"status_count", cure.ailments},
        {"per_heal_cost", cure.each},
        {"cleanse_total_cost", cure.total()},
        {"total_with_rest", BED_COST_GIL + cure.total()},
        {"prompt", fmt::format("I noticed status ailments. Would you like the Priest to remove them? It costs {} gil "
                               "per heal ({} total for {} ailment(s)). (Y/N)",
                               cure.each, cure.total(), cure.ailments)}};
}

void raise_priest_price(PlayerRecord& payer) {
    // A negative count in the record starts again from 0.
    payer.set("inn_priest_cleanse_uses", std::max<std::int64_t>(0, payer.whole("inn_priest_cleanse_uses")) + 1);
    // Kept to six decimals, so that small steps add up from one stay to the next although each
    // bill is in whole gil.
    payer.set("inn_priest_cleanse_price", std::round(priest_price(payer) * PRIEST_GROWTH_MULT * 1e6) / 1e6);
}

json::object news_of_rest(const PlayerRecord& guest) {
    json::object data = statuses_of(guest);
    for (const char* key : {"username", "level", "exp", "gold", "hp", "mp", "stats", "weapon", "armor", "accessory",
                            "jobclass", "in_combat"}) {
        const json::value* value = guest.find(key);
        // What the record lacks is sent as null, so the keys are there for every guest.
        data[key] = value ? *value : json::value();
    }
    return data;
}

void rest(const Request& request, const PlayerRecord& payer, PlayerRecord& guest, std::int64_t bill, bool cleansed) {
    const Maxima full = maxima_of(guest);
    PlayerChange change{.gold = -bill};
    change.set = {{"hp", full.hp}, {"mp", full.mp}};
    if (cleansed) {
        // Clears every status counter of the record, not only the negative ones that were counted
        // for the bill.
        for (const auto& status : statuses_of(guest)) change.set[status.key()] = 0;
    }
    apply_change(request.server, guest, std::move(change), Onlookers::told_by_caller);
    // There he wakes after a defeat. The inn is where the payer is, if there is one: in the wild he would wake among
    // the monsters that beat him, again and again.
    const Residents& people = request.server.residents;
    // If no residents are known at all, there is nothing to check against, and the payer's place
    // is taken as it is.
    if (people.empty() || people.has_inn(payer.map_key())) {
        guest.set("last_inn_map", json::value(payer.map()));
        guest.set("last_inn_x", payer.x());
        guest.set("last_inn_y", payer.y());
    }

    // Comes after the change, so that the news holds the new hp, mp and gold.
    tell_of(request.server, guest, news_of_rest(guest));
}

void say_good_night(const Request& request, const Guests& guests, const Cure& cure) {
    std::string message = "You feel rested.";
    if (cure.ailments > 0) {
        message += fmt::format(" The Priest removed {} ailment(s) for {} gil.", cure.ailments, cure.total());
    }
    for (const PlayerRecord* guest : guests) {
        // Only the payer's gold has changed, so the others get null.
        const json::value gold = guest == guests.front() ? json::value(guest->whole("gold")) : json::value();
        request.server.outbox.send_to(guest->name(), json::object{{"type", "inn_rest_apply"},
                                                                  {"leader", request.id()},
                                                                  {"gold", gold},
                                                                  {"cleansed", cure.ailments > 0},
                                                                  {"status_count", cure.ailments},
                                                                  {"message", message}});
    }
}

} // namespace

void handle_inn_rest(const Request& request) {
    PlayerRecord& payer = request.player;
    const std::string leader = request.server.parties.leader_of(request.id());
    if (!leader.empty() && leader != request.id()) {
        return request.reply(server_line("Only the party leader can pay for an inn rest."));
    }
    const Guests guests = guests_of(request);
    // By the fights that there are: what a client says of itself would keep the others from their beds.
    const auto fights = [&](const PlayerRecord* one) { return request.server.fights.of(one->name()) != nullptr; };
    if (std::any_of(guests.begin(), guests.end(), fights)) {
        return request.reply(server_line("Cannot rest while a party member is in combat."));
    }

    // Counted afresh from the records on each request; the packet has no say in the price.
    Cure cure = cure_for(guests);
    const json::value* choice = find(request.packet, "cleanse_statuses");
    const bool has_chosen = choice && choice->is_bool();
    // Somebody may have fallen ill since the offer, and a yes to that is no yes to a higher one.
    std::optional<std::int64_t>& offered = request.session.cure_offer;
    // If 11 was offered for one ailment and a second has come since, the total of 22 is above the
    // offer, and a new one goes out. A lower total is simply accepted. A yes with no offer before
    // it is taken at the present price.
    const bool is_dearer = has_chosen && choice->get_bool() && cure.total() > offered.value_or(cure.total());
    if (cure.ailments > 0 && (!has_chosen || is_dearer)) {
        offered = cure.total();
        return request.reply(offer(cure));
    }
    // The offer is used up, even if the gold turns out to be too little below.
    offered.reset();
    if (has_chosen && !choice->get_bool()) cure.ailments = 0;
    const std::int64_t bill = BED_COST_GIL + cure.total();
    if (payer.whole("gold") < bill) {
        return request.reply(server_line(fmt::format("Not enough gil. You need {} gil.", bill)));
    }

    // Raised after the bill was worked out, so the higher price counts from the next stay, and
    // once per stay however many were healed.
    if (cure.ailments > 0) raise_priest_price(payer);
    // The whole bill falls on the payer; for the others the change in gold is 0.
    for (PlayerRecord* guest : guests) rest(request, payer, *guest, guest == &payer ? bill : 0, cure.ailments > 0);
    say_good_night(request, guests, cure);
}

} // namespace qm
