/*
 * Plays the fights through their menu, one key at a time. A loop wakes with the frames and hands
 * over to fight(), which reads the battle, fills the report and calls take_turn() when a menu is
 * open. The battle can change or end while a key is on its way, so pointers to it are fetched
 * again after waiting instead of being kept.
 */
#include "pilgrim/fencer.h"

#include <algorithm>

#include "tools/tactics.h"

namespace qm {
namespace {

constexpr Key NO_MEANING = Key::f5; // elsewhere
constexpr auto READS_RECAP = 1500ms, THINKS = 700ms;

const BattleMenu* menu_of(Body& body) {
    const Battle* battle = body.net().battle();
    return battle ? battle->menu() : nullptr;
}

} // namespace

asio::awaitable<void> Fencer::stand_ready() {
    while (true) {
        // Not wait(), which would hold until the very thing to be dealt with here is over.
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
    Report report{.map = body_.place().map};
    const Tick began = body_.now();
    for (std::int64_t hp = body_.me().hp; body_.net().in_fight();) {
        const Battle* battle = body_.net().battle();
        if (battle) {
            const Actor& me = *battle->local();
            // Adds up the drops and passes over the gains: 80, 50, 90, 70 of 100 makes 0.3 + 0.2 =
            // 0.5.
            report.lost += static_cast<double>(std::max<std::int64_t>(0, hp - me.hp)) / static_cast<double>(me.max_hp);
            hp = me.hp;
        }
        if (battle && battle->message_log().size() != report.story.size()) report.story = battle->message_log();
        if (battle && battle->recap()) {
            report.won = true;
            co_await body_.stroke(Key::space, READS_RECAP);
        } else if (battle && battle->menu()) {
            report.had_a_turn = true;
            // Taken down once, at his first menu. A fight that is over sooner reports no enemies.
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
    // Comes after a defeat has left the screen: the diary tells a death by hit points that are
    // full again.
    if (on_end) on_end(report);
}

// ---- One turn -------------------------------------------------------------------------------------------------------

asio::awaitable<void> Fencer::take_turn() {
    const BattleMenu* menu = menu_of(body_);
    if (!menu) co_return;
    const Choice choice = best_choice(*body_.net().battle(), random_, !is_plain);

    for (std::int64_t i = 0; i < choice.boost; ++i) co_await body_.stroke(Key::right);
    const std::string page = choice.type == ActionType::spell   ? "Magic"
                             : choice.type == ActionType::skill ? "Skills"
                             : choice.type == ActionType::item  ? "Item"
                                                                : "Attack";
    co_await go_to_entry(page);
    // An attack has no second list to choose from.
    if (choice.type != ActionType::attack) co_await go_to_entry(choice.name);
    // Down moves the aim until it rests on the chosen one. The round after Enter returns once
    // there is nothing to aim at, and the limit ends a search for a target that isn't found.
    for (int tries = 0; tries < 20; ++tries) {
        menu = menu_of(body_);
        if (!menu || !menu->aimed_at()) co_return;
        co_await body_.stroke(menu->aimed_at()->id() == choice.target_id ? Key::enter : Key::down);
    }
}

// Compares the beginning, so an entry may show more after its name. Gives up without a word after
// 60 keys, or when the menu is gone.
asio::awaitable<void> Fencer::go_to_entry(std::string_view text) {
    for (int tries = 0; tries < 60; ++tries) {
        const BattleMenu* menu = menu_of(body_);
        if (!menu || menu->entries().empty()) co_return;
        const bool there = menu->entries()[menu->cursor()].starts_with(text);
        co_await body_.stroke(there ? Key::enter : Key::down);
        if (there) co_return;
    }
}

} // namespace qm
