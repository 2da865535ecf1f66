/*
 * Judges choices and whole fights by trying them on copies and comparing everybody before and
 * after. `worth_of` averages several trials of one choice, and `threat_of` reckons what an enemy's
 * turn costs, which gives a lost turn its value in hit points. `outlook` builds on both: it sets
 * up a `Rehearsal` of one player against equal enemies, takes plain attacks as the measure, and
 * then looks for an ability that makes the fight less hard. `curses_of` uses the same trials to
 * learn which statuses a monster can bring.
 */
#include "tools/judgement.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "battle/action.h"
#include "battle/balance.h"
#include "battle/outcome.h"
#include "battle/status_effects.h"

namespace qm {
namespace {

constexpr int SAMPLES = 8;        // of a choice that depends on chance
constexpr double BOOSTED = 1.3;   // damage with a boost every turn, less what misses
constexpr double ELIXIR = 50;     // mana
constexpr double LOOKS_AHEAD = 2; // turns

// The share of a turn that each status costs him who has it.
struct Burden {
    std::string_view status;
    double share;
};
// 1 is a turn lost for certain. A status that isn't listed counts as no burden.
constexpr Burden BURDENS[] = {{"stun", 1},        {"frozen", 1},      {"sleep", 1},         {"charmed", 1},
                              {"confused", 0.7},  {"paralyzed", 0.5}, {"blind", 0.4},       {"dazed", 0.5},
                              {"shocked", 0.5},   {"weakened", 0.25}, {"permafrost", 0.25}, {"drowsy", 0.25},
                              {"sandstorm", 0.2}, {"bruised", 0.1}};

// In turns, as far as he looks ahead. A sleeper is woken by the next blow.
double burden_of(const Actor& actor) {
    double sum = 0;
    for (const auto& [status, share] : BURDENS) {
        const double most = status == "sleep" ? 1 : LOOKS_AHEAD;
        sum += share * std::min(most, static_cast<double>(actor.statuses[status]));
    }
    // Several statuses can't cost more turns than there are: three turns of stun and one of
    // confusion make 2 + 0.7, which is cut to 2.
    return std::min(sum, LOOKS_AHEAD);
}

double will_suffer(const Fighter& fighter) {
    // Spares the copy below for those whom nothing hurts at the moment.
    if (suffering_of(fighter).damage == 0) return 0;
    Fighter later = fighter;
    std::int64_t sum = 0;
    for (int turn = 0; turn < LOOKS_AHEAD; ++turn, count_down(later)) sum += suffering_of(later).damage;
    // Nobody can lose more than he has left.
    return static_cast<double>(std::min(sum, fighter->hp));
}

} // namespace

Worth worth_of(const Fighters& fighters, const Fighter& actor, const Choice& choice, Random& random) {
    Worth sum;
    // An enemy's blow is shared out among the living members, so there has to be at least one.
    const auto members = static_cast<double>(fighters.living_members().size());
    for (int i = 0; i < SAMPLES; ++i) {
        for (const Fighter& later : work_out(fighters, actor, choice, random).afterwards) {
            const Fighter* before = fighters.find(later.id());
            // Whoever joined during the trial has nothing to be compared with.
            if (!before) continue;
            const auto lost = static_cast<double>((*before)->hp - later->hp);
            const double more_burden = burden_of(*later) - burden_of(**before);
            const double more_suffering = will_suffer(later) - will_suffer(*before);
            if (before->is_member()) {
                // `lost` is negative for one who was healed: 30 points gained add 30 to the
                // healing. A wounded or poisoned member lowers it.
                sum.healing -= lost + more_suffering;
                sum.freed -= more_burden;
                continue;
            }
            // What this enemy costs one member each turn. With a usual blow of 20 and four members
            // it is 5, so two turns of stun count 10 as spared and a defeat counts 5 as ended.
            const double blow = threat_of(*before, *actor).usual / members;
            sum.damage += lost;
            // Poison on an enemy who has already fallen is worth nothing.
            if (later->is_alive()) sum.suffers += more_suffering;
            (later->is_alive() ? sum.spared : sum.ended) += blow * (later->is_alive() ? more_burden : 1);
        }
    }
    for (double* part : {&sum.damage, &sum.suffers, &sum.healing, &sum.spared, &sum.ended, &sum.freed}) {
        *part /= SAMPLES;
    }
    return sum;
}

Threat threat_of(const Fighter& enemy, const Actor& target) {
    const auto strength = static_cast<double>(enemy->stats.get("STR", enemy->atk));
    const double crits = 1 + static_cast<double>(enemy->stats["LCK"]) / 100;
    // With STR 15, LCK 10 and DEF 30 it is 1.1 * 20 - 10 = 12. Strong armour never brings it below
    // 1.
    const double attack = std::max(1.0, crits * (5 + strength) - static_cast<double>(target.stats["DEF"]) / 3);
    const auto damage_of = [&](const Ability& ability) {
        const std::int64_t told = ability.facts().damage;
        // An ability that tells no damage is reckoned like a plain attack.
        return told > 0 ? static_cast<double>(told + enemy->stats["INT"] / 3) : attack;
    };
    if (enemy.charge) { // that is what comes, and nothing before it
        // While more than one turn of charging remains, nothing comes and the threat is 0. In the
        // last turn it is at least twice a plain attack.
        const Ability* ability = enemy.charge->remaining > 1 ? nullptr : enemy.ability_for(enemy.charge->action);
        const double blow = ability ? std::max(2 * attack, damage_of(*ability)) : 0;
        return {blow, blow, blow};
    }
    double worst = attack, abilities = 0;
    const double critical = 1.1 * 2 * (5 + strength) - static_cast<double>(target.stats["DEF"]) / 3;
    for (const auto* list : {&enemy->magic, &enemy->skills}) {
        for (const AbilityPtr& ability : *list) {
            const auto charges = static_cast<double>(ability->facts().cast_time);
            // The damage is spread over the turns spent charging: 60 with two turns of charging
            // counts 20 a turn. Such an ability is left out of `worst`, which is about blows that
            // come without warning.
            const double blow = damage_of(*ability) / (1 + charges);
            if (charges == 0) worst = std::max(worst, blow);
            abilities += blow / static_cast<double>(enemy->magic.size() + enemy->skills.size());
        }
    }
    if (abilities == 0) return {attack, worst, std::max(worst, critical)};
    const double share =
        static_cast<double>(enemy.is_boss() ? balance::BOSS_USES_ABILITY : balance::MONSTER_USES_ABILITY) / 100;
    // The usual turn mixes both kinds by how often abilities are used. If that were a quarter,
    // abilities of 20 and an attack of 12 would give 14.
    return {share * abilities + (1 - share) * attack, worst, std::max(worst, critical)};
}

std::set<std::string> curses_of(const Monster& monster) {
    Fighters fighters;
    Player victim(0, 0, "victim");
    // With this much health the victim outlives each trial, and without barriers nothing keeps a
    // status away.
    victim.max_hp = victim.hp = balance::MOST_POINTS;
    fighters.add(Fighter(std::make_shared<Player>(victim), {}));
    (*fighters.find(victim.id))->barriers = {};
    const Fighter* foe = fighters.add(Fighter(monster));
    std::set<std::string> curses;
    // A fixed seed gives the same answer each time. A status that depends on chance is missed if
    // it fails in all trials of its ability.
    Random random(1);
    for (const auto* list : {&monster.magic, &monster.skills}) {
        for (const AbilityPtr& ability : *list) {
            for (int i = 0; i < SAMPLES; ++i) {
                for (const Report& report : work_out(fighters, *foe, choice_of(*ability), random).reports) {
                    // What the monster does to itself is no curse.
                    if (report.target_id != victim.id) continue;
                    for (const AppliedStatus& status : report.applied_statuses) curses.insert(status.name);
                }
            }
        }
    }
    return curses;
}

namespace {

// How he wears enemies down when he does the same again and again.
struct Pace {
    double turns = 0;   // until all are beaten
    double blows = 0;   // that they strike meanwhile
    double elixirs = 0; // in the whole fight
};

// He meets so many enemies, all alike.
class Rehearsal {
public:
    Rehearsal(const Player& player, const Monster& monster, int number) : number_(number) {
        // Each trial copies everybody, and what they carry doesn't count: his stats have what he wears.
        const auto hero = std::make_shared<Player>(player);
        hero->inventory = {};
        hero->gear = {};
        hero->hp = hero->max_hp;
        hero->mp = hero->max_mp;
        fighters_.add(Fighter(hero, {.hp = hero->max_hp, .mp = hero->max_mp}));
        for (int i = 0; i < number; ++i) {
            Monster dummy = monster;
            dummy.drops.clear();
            // Equal enemies need different ids, because `worth_of` finds the earlier state of each
            // by its id.
            dummy.id += std::to_string(i);
            fighters_.add(Fighter(std::move(dummy)));
        }
    }

    // To be asked before `me` and `enemy`, which take the first of each side without looking
    // whether there is one.
    bool is_set() const { return fighters_.members().size() == 1 && std::ssize(fighters_.enemies()) == number_; }
    const Fighter& me() const { return fighters_.members().front(); }
    const Fighter& enemy() const { return fighters_.enemies().front(); }

    Pace attacking() {
        // The lower bound keeps the divisions by this value finite when attacks do nothing.
        attack_ = std::max(0.5, worth_of(fighters_, me(), {.type = ActionType::attack}, random_).damage);
        return pace(casts_of(attack_, false), false, 0);
    }

    // After `attacking`: that is what he does without mana.
    Pace using_only(const Ability& ability) {
        const Choice choice = choice_of(ability);
        const Worth worth = worth_of(fighters_, me(), choice, random_);
        const bool meets_all = reach_of(ability.facts().target_group).all;
        const double price = static_cast<double>(ability.facts().cost),
                     damage = std::max(0.5, worth.damage + worth.suffers);
        const double casts = casts_of(damage, meets_all), turns = static_cast<double>(1 + charge_turns(me(), choice));
        // Only before a boss has he slept, and may he be empty afterwards.
        const double mana = static_cast<double>(me()->mp) * (enemy().is_boss() ? 1 : 0.4);
        // What the mana can't pay for is left over. Before a boss, ten casts at 20 mana with 100
        // to spend leave five.
        const double paid = price > 0 ? std::min(casts, mana / price) : casts;
        const double unpaid = casts - paid;
        const double by_attacks = unpaid * damage / attack_, elixirs = unpaid * price / ELIXIR;
        // If those five do 60 each and an attack does 20, attacks would take 15 turns. Elixirs for
        // 100 mana are two, so drinking and casting takes 7 and is chosen.
        const bool drinks = enemy().is_boss() && unpaid * turns + elixirs < by_attacks; // each of them takes a turn
        const double all = paid * turns + (drinks ? unpaid * turns + elixirs : by_attacks);
        // What it spares him each time, for as long as he can pay it.
        const double blow = std::max(0.5, threat_of(enemy(), *me()).usual);
        // The enemy turns that one cast takes away. `spared` is a sum over the enemies, so it is
        // divided again when all are met. The upper limit lets some blows through however well he
        // hinders them.
        const double hindered = bound(worth.spared / blow / (meets_all ? number_ : 1), 0.0, 0.9 * turns);
        Pace found = pace(all, meets_all, drinks ? elixirs : 0);
        found.blows = std::max(0.0, found.blows - hindered * (drinks ? casts : paid));
        return found;
    }

private:
    double casts_of(double damage, bool meets_all) const {
        // The damage is a sum too, so each enemy gets his part of it when all are met.
        const double each = BOOSTED * damage / (meets_all ? number_ : 1);
        // Rounded up for each enemy alone, as what is too much for one doesn't hurt the next. With
        // 100 health and 30 damage it is 100 / 39, so 3 casts, and 9 for three enemies.
        return std::ceil(static_cast<double>(enemy()->max_hp) / each) * (meets_all ? 1 : number_);
    }
    // While he beats one after the other, fewer and fewer strike, and who falls doesn't strike back.
    Pace pace(double turns, bool meets_all, double elixirs) const {
        // Of three enemies beaten one by one, two strike on average: 9 turns make 9 * 2 - 3 = 15
        // blows. Met together in 3 turns they strike 3 * 3 - 3 = 6 times.
        return {turns, turns * (meets_all ? number_ : (number_ + 1) / 2.0) - number_, elixirs};
    }

    Fighters fighters_;
    const int number_;
    Random random_{1};
    double attack_ = 1;
};

} // namespace

Outlook outlook(const Player& player, const Monster& monster, int number) {
    Rehearsal rehearsal(player, monster, number);
    // Without a proper set-up the fight counts as hopeless.
    if (!rehearsal.is_set()) return {1e9, 1e9, 1e9};
    const Actor& hero = *rehearsal.me();
    const double blow = threat_of(rehearsal.enemy(), hero).usual;
    // Time counts for a little as well.
    const auto hardship = [blow](const Pace& pace) { return pace.blows * blow + pace.turns; };
    // Has to be first, as `using_only` measures by the attack found here.
    Pace best = rehearsal.attacking();
    for (const auto* list : {&hero.magic, &hero.skills}) {
        for (const AbilityPtr& ability : *list) {
            // His mana is full here, so what he can't pay now he could never cast.
            if (ability->facts().passive || ability->facts().cost > hero.mp) continue;
            if (reach_of(ability->facts().target_group).side != Reach::Side::opponents) continue;
            const Pace pace = rehearsal.using_only(*ability);
            // An ability must be truly better; when equal, the plain attack or the earlier one
            // stays.
            if (hardship(pace) < hardship(best)) best = pace;
        }
    }
    // The third value is the share of his full health that the fight costs; above 1 he would fall
    // before the end.
    return {best.turns, blow, best.blows * blow / static_cast<double>(hero.max_hp), best.elixirs};
}

} // namespace qm
