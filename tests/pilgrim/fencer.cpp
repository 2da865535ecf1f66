#include "pilgrim/fencer.h"

#include <algorithm>

#include "base/text.h"
#include "battle/action.h"
#include "battle/balance.h"
#include "battle/battle.h"

namespace qm {
namespace {

constexpr Key NO_MEANING = Key::f5; // elsewhere
constexpr auto READS_RECAP = 1500ms, THINKS = 300ms;

const BattleMenu* menu_of(Body& body) {
    const Battle* battle = body.net().battle();
    return battle ? battle->menu() : nullptr;
}

} // namespace

asio::awaitable<void> Fencer::stand_ready() {
    while (true) {
        co_await body_.beat();
        if (body_.net().in_fight()) {
            body_.attended = true;
            co_await fight();
            body_.attended = false;
        } else if (body_.me().class_selecting) {
            co_await body_.stroke(Key::enter, 500ms); // he keeps his class
        }
    }
}

asio::awaitable<void> Fencer::fight() {
    Report report;
    const Tick began = body_.now();
    while (body_.net().in_fight()) {
        const Battle* battle = body_.net().battle();
        if (battle && battle->recap()) {
            report.won = true;
            co_await body_.stroke(Key::space, READS_RECAP);
        } else if (battle && battle->menu()) {
            if (report.enemies.empty()) {
                for (const Fighter& enemy : battle->fighters().enemies()) {
                    ++report.enemies[enemy->name];
                    report.asked_for |= wants(enemy->name);
                }
            }
            co_await body_.pause(THINKS);
            co_await take_turn();
        } else {
            co_await body_.beat();
        }
    }
    report.lasted = std::chrono::duration_cast<std::chrono::milliseconds>(body_.now() - began);
    // Only a lost one stays on the screen.
    const bool lost = body_.guest().sees_fight();
    while (body_.guest().sees_fight()) co_await body_.beat();
    if (lost) {
        for (int i = 0; i < 3; ++i) co_await body_.stroke(NO_MEANING, 500ms);
    }
    if (on_end) on_end(report);
}

// ---- One turn -------------------------------------------------------------------------------------------------------

asio::awaitable<void> Fencer::take_turn() {
    const BattleMenu* menu = menu_of(body_);
    if (!menu) co_return;
    const Choice choice = choose(*body_.net().battle());

    if (choice.type != ActionType::item) {
        const std::int64_t boost = std::min(menu->actor().boost_points, balance::MOST_BOOST);
        for (std::int64_t i = 0; i < boost; ++i) co_await body_.stroke(Key::right);
    }
    const std::string page = choice.type == ActionType::spell   ? "Magic"
                             : choice.type == ActionType::skill ? "Skills"
                             : choice.type == ActionType::item  ? "Item"
                                                                : "Attack";
    co_await go_to_entry(page);
    if (choice.type != ActionType::attack) co_await go_to_entry(choice.name);
    for (int tries = 0; tries < 20; ++tries) {
        menu = menu_of(body_);
        if (!menu || !menu->aimed_at()) co_return;
        co_await body_.stroke(menu->aimed_at()->id() == choice.target_id ? Key::enter : Key::down);
    }
}

asio::awaitable<void> Fencer::go_to_entry(std::string_view text) {
    for (int tries = 0; tries < 60; ++tries) {
        const BattleMenu* menu = menu_of(body_);
        if (!menu || menu->entries().empty()) co_return;
        const bool there = menu->entries()[menu->cursor()].starts_with(text);
        co_await body_.stroke(there ? Key::enter : Key::down);
        if (there) co_return;
    }
}

// What he has to weigh.
struct Fencer::Situation {
    Situation(const Fighters& all, const Fighter& me) : fighters(all), actor(me), patient(&me) {
        const FighterList members = fighters.living_members();
        for (const Fighter* enemy : fighters.living_enemies()) {
            threat += threat_of(*enemy, *me).worst / static_cast<double>(members.size());
            enemy_hp += static_cast<double>((*enemy)->hp);
            with_boss |= enemy->is_boss();
        }
        for (const Fighter* member : members) {
            if ((*member)->hp * (*patient)->max_hp < (*patient)->hp * (*member)->max_hp) patient = member;
        }
        in_danger = static_cast<double>((*patient)->hp) <= threat * 1.25;
    }

    const Fighters& fighters;
    const Fighter& actor;
    double threat = 0;   // that a round may cost a member
    double enemy_hp = 0; // of all of them
    bool with_boss = false;
    const Fighter* patient; // the member who is worst off
    bool in_danger = false; // he may not live to see the next turn; who drinks sooner never gets to strike
};

std::vector<Choice> Fencer::options(const Fighter& actor) {
    std::vector<Choice> all{{.type = ActionType::attack, .target_group = "enemy"}};
    for (const auto* list : {&actor->magic, &actor->skills}) {
        for (const AbilityPtr& ability : *list) {
            if (!ability->facts().passive && refusal(*actor, *ability).empty()) all.push_back(choice_of(*ability));
        }
    }
    if (actor.id() != body_.me().id) return all; // nobody reaches into another one's bag
    for (const StackedItem& stack : body_.me().inventory.stacks) {
        if (!is_usable_in_battle(stack.item) || !refusal(stack.item).empty()) continue;
        all.push_back({.type = ActionType::item, .name = stack.item.name, .target_group = "ally"});
    }
    return all;
}

double Fencer::weigh(const Situation& now, Choice choice) {
    const Fighter& target = *now.fighters.find(choice.target_id);
    const Item* item = item_for(now.actor, choice);
    if (item && !refusal(*item, *target).empty()) return -1;
    if (item && item->type == "revive") return 3 * now.threat;
    if (item && item->type == "mana") {
        return now.with_boss && 4 * now.actor->mp < now.actor->max_mp && !now.in_danger ? now.threat : -1;
    }
    if (!item) choice.boost = std::min(now.actor.boost_points, balance::MOST_BOOST);
    const Worth gain = worth_of(now.fighters, now.actor, choice, random_);
    // What heals less than the next blow takes only puts off the end.
    const bool saves = now.in_danger && &target == now.patient && gain.healing > 0.7 * now.threat;
    if (item) return saves ? 6 * gain.healing : -1;

    const Ability* ability = now.actor.ability_for(choice);
    const double price = ability ? static_cast<double>(ability->facts().cost) * (now.with_boss ? 0.3 : 1.0) : 0;
    const double ends_it = gain.damage >= now.enemy_hp ? 1000 : 0;
    return gain.damage / static_cast<double>(1 + charge_turns(now.actor, choice)) + ends_it +
           (saves ? 6 * gain.healing : 0) + 0.5 * now.threat * std::min(2.0, gain.hindrance) - price;
}

Choice Fencer::choose(const Battle& battle) {
    const Situation now(battle.fighters(), battle.menu()->actor());
    Choice best;
    double most = -1e9;
    for (Choice choice : options(now.actor)) {
        for (const Fighter* target : candidates(now.fighters, now.actor, choice)) {
            choice.target_id = target->id();
            if (const double worth = weigh(now, choice); worth > most) most = worth, best = choice;
        }
    }
    return best;
}

} // namespace qm
