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

asio::awaitable<void> Fencer::go_to_entry(std::string text) {
    for (int tries = 0; tries < 60; ++tries) {
        const BattleMenu* menu = menu_of(body_);
        if (!menu || menu->entries().empty()) co_return;
        const bool there = menu->entries()[menu->cursor()].starts_with(text);
        co_await body_.stroke(there ? Key::enter : Key::down);
        if (there) co_return;
    }
}

Choice Fencer::choose(const Battle& battle) {
    const Fighters& fighters = battle.fighters();
    const Fighter& me = battle.menu()->actor();
    const FighterList enemies = fighters.living_enemies();
    const auto party = static_cast<double>(fighters.living_members().size());
    const bool boss = std::ranges::any_of(enemies, [](const Fighter* enemy) { return enemy->is_boss(); });

    double threat = 0, enemy_hp = 0;
    for (const Fighter* enemy : enemies) {
        threat += threat_of(*enemy, *me).worst / party;
        enemy_hp += static_cast<double>((*enemy)->hp);
    }

    std::vector<Choice> choices{{.type = ActionType::attack, .target_group = "enemy"}};
    for (const auto* list : {&me->magic, &me->skills}) {
        for (const AbilityPtr& ability : *list) {
            if (!ability->facts().passive && refusal(*me, *ability).empty()) choices.push_back(choice_of(*ability));
        }
    }
    if (me.id() == body_.me().id) {
        for (const StackedItem& stack : body_.me().inventory.stacks) {
            const Item& item = stack.item;
            if (!is_usable_in_battle(item) || !refusal(item).empty()) continue;
            choices.push_back({.type = ActionType::item, .name = item.name, .target_group = "ally"});
        }
    }

    // Who is worst off, and whether he may not live to see the next turn.
    const Fighter* patient = &me;
    for (const Fighter* member : fighters.living_members()) {
        if ((*member)->hp * (*patient)->max_hp < (*patient)->hp * (*member)->max_hp) patient = member;
    }
    const auto left = static_cast<double>((*patient)->hp);
    const bool in_danger = left <= threat * 1.25; // who drinks sooner never gets to strike

    Choice best = choices.front();
    best.target_id = enemies.empty() ? "" : enemies.front()->id();
    double best_worth = -1e9;
    for (const Choice& option : choices) {
        const Ability* ability = me.ability_for(option);
        const double cost = ability ? static_cast<double>(ability->facts().cost) : 0;
        for (const Fighter* target : candidates(fighters, me, option)) {
            Choice choice = option;
            choice.target_id = target->id();
            const Item* item = item_for(me, choice);
            if (item && !refusal(*item, **target).empty()) continue;
            double worth = 0;
            if (item && item->type == "revive") {
                worth = 3 * threat;
            } else if (item && item->type == "mana") {
                worth = boss && 4 * me->mp < me->max_mp && !in_danger ? threat : -1;
            } else {
                choice.boost = item ? 0 : std::min(me.boost_points, balance::MOST_BOOST);
                const Worth gain = worth_of(fighters, me, choice, random_);
                const auto turns = static_cast<double>(1 + charge_turns(me, choice));
                const double fatal = gain.damage >= enemy_hp ? 1000 : 0;
                const double healed = target == patient && in_danger && gain.healing > threat * 0.7 ? gain.healing : 0;
                worth = gain.damage / turns + fatal + 6 * healed + 0.5 * threat * std::min(2.0, gain.hindrance) -
                        cost * (boss ? 0.3 : 1.0);
                if (item && healed == 0) worth = -1;
            }
            if (worth > best_worth) best_worth = worth, best = choice;
            if (!ability || !reach_of(ability->facts().target_group).needs_target()) {
                if (option.type != ActionType::attack && !item) break; // it meets them all
            }
        }
    }
    return best;
}

} // namespace qm
