/*
 * Builds a list of named pages, each with a function that brings a Ringside to a chosen moment of
 * a fight and leaves it there. Nothing is played until that function is called. Most pages start
 * from a common line-up at the leader's turn, then press menu keys or report events and let a set
 * time pass; the recap instead fights on to victory. Winter pages wrap another page and change the
 * surroundings first.
 */
#include "tools/fight_pages.h"

#include "tools/ringside.h"

namespace qm {
namespace {

using Names = std::vector<std::string>;

// The leader's menu is open, and the arrows are in their bright moment.
void line_up(Ringside& side, std::size_t members, const Names& enemies, const char* map,
             const Preparation& prepare = {}) {
    // The preparation is handed over with the gathering, before there is a fight.
    side.gather(members, prepare);
    std::vector<Monster> monsters = side.monsters(enemies);
    // The same large health for all, whatever the kind of monster.
    for (Monster& monster : monsters) monster.hp = monster.max_hp = 5000;
    const Battle& battle = side.fight_against(monsters, map);
    side.until_leaders_turn();
    // After this the loop goes on frame by frame until the battle's age is within the first 50 ms
    // of a 600 ms cycle: from 1730 ms, which is 530 into its cycle, on to 1800. A frame longer
    // than 50 ms could step over that window.
    side.pass(1500ms);
    while ((side.ring.now() - battle.began()) % 600ms >= 50ms) side.pass(Sparring::FRAME);
}

// The function outlives this call, so it captures copies. Of the map only the pointer is copied,
// so pass a literal or something else that lasts. The keys are pressed after the line-up, one
// after the other.
FightPage menu(std::string name, std::size_t members, Names enemies, const char* map, std::vector<MenuKey> keys = {}) {
    return {std::move(name), [=](Ringside& side) {
                line_up(side, members, enemies, map);
                for (const MenuKey key : keys) side.leader().press(key);
            }};
}

// Winter is set before the page plays, so the fight is already set up in it. Only the page's
// function is copied, and the new name keeps it apart from the plain page.
FightPage in_winter(const FightPage& page) {
    return {page.name + "_in_winter", [play = page.play](Ringside& side) {
                side.surroundings.winter = true;
                play(side);
            }};
}

void full_list(Ringside& side) {
    line_up(side, 2, {"Hawk", "Snake", "Rabbit"}, "route1", teach_all_spells);
    for (const MenuKey key : {MenuKey::down, MenuKey::confirm, MenuKey::down}) side.leader().press(key);
}

// The members get charges of 4, 3, 2 and 1, the second and third enemy 1 and 2, and the first
// enemy none, so differing amounts stand side by side. The 600 ms at the end are one whole cycle
// of the arrows, which brings them back to the moment line_up chose.
void charges(Ringside& side) {
    line_up(side, 4, {"Fae", "Treant", "Orc"}, "forest");
    for (std::size_t i = 0; i < 4; ++i) side.charge(side.member(i), 4 - std::int64_t(i));
    for (std::size_t i = 1; i < 3; ++i) side.charge(side.enemy(i), std::int64_t(i));
    side.pass(600ms);
}

// Shows one enemy with six statuses at once, and a member who has three together with a charge.
// Here too the wait is one whole cycle of the arrows.
void statuses(Ringside& side) {
    line_up(side, 2, {"Slime", "Poison Spider"}, "fen");
    side.report(
        {.target_id = side.enemy(0),
         .statuses = {{"sleep", 2}, {"poison", 3}, {"burned", 2}, {"chilled", 1}, {"silence", 2}, {"taunted", 1}}});
    side.report({.target_id = side.enemy(1), .physical_barrier = 0, .statuses = {{"dazed", 1}, {"shocked", 2}}});
    side.report({.target_id = side.member(1), .statuses = {{"blind", 2}, {"bleed", 1}, {"dazed", 2}}});
    side.charge(side.member(1), 3);
    side.pass(600ms);
}

// Catches two numbers at different ages: at the end the -35 is 450 ms old and the 128 only 250 ms.
// Damage counts losses, so the negative one is a gain.
void blows(Ringside& side) {
    line_up(side, 4, {"Orc", "Treant", "Fae"}, "forest");
    side.charge(side.member(3), 2);
    side.report({.target_id = side.enemy(2), .statuses = {{"poison", 3}}});
    side.report({.target_id = side.member(1), .damage = -35});
    side.pass(200ms);
    side.report({.actor_id = side.member(0),
                 .action_type = "spell",
                 .name = "Fireball",
                 .text = "Mira casts Fireball on Orc for 128 damage!",
                 .target_id = side.enemy(0),
                 .damage = 128});
    side.pass(250ms);
}

// All four members begin their attack on the same enemy before any time passes, so their movements
// run together. The 5000 for the second enemy equals the health line_up gave it, while 42 is a
// small part of the first one's.
void swing(Ringside& side) {
    line_up(side, 4, {"Goblin", "Bat"}, "wendlemoor");
    for (std::size_t i = 0; i < 4; ++i) {
        side.view.action_begins({side.member(i), side.enemy(0), ActionType::attack, "slash"});
    }
    side.report({.target_id = side.enemy(0), .damage = 42, .words = {"BLOCK"}});
    side.report({.target_id = side.enemy(1), .damage = 5000});
    side.pass(150ms);
}

// Does without line_up, so the monsters keep their own health while the fight is played to its
// end. Each drop gets a chance of 1, so that the loot doesn't hang on luck.
void recap(Ringside& side) {
    side.gather(3);
    std::vector<Monster> prey = side.monsters({"Wolf", "Goblin"});
    for (Monster& monster : prey) {
        for (Drop& drop : monster.drops) drop.chance = 1;
    }
    side.fight_against(prey, "route2");
    side.until_victory();
    side.pass(2500ms);
}

} // namespace

std::vector<FightPage> fight_pages() {
    using enum MenuKey;
    // Menu keys are listed in the order they are pressed, and a page without any stays at the menu
    // as it opened. The swing is there twice, plain and in winter.
    return {
        menu("slime", 1, {"Slime"}, "route1"),
        menu("squirs", 2, {"Squir", "Squir", "Squir"}, "caveroute1", {confirm, down}),
        menu("wolves", 4, {"Wolf", "Goblin", "Wolf", "Hawk", "Wolf", "Rabbit"}, "route2"),
        menu("six_wolves", 4, Names(6, "Wolf"), "route2", {confirm, down, down, down}),
        menu("pack", 3, {"Wolf", "Wolf", "Wolf"}, "route2", {confirm}),
        menu("crowd", 4, {"Imp", "Spider", "Scorpion", "Dark Imp", "Bat", "Troll"}, "caveroute2",
             {confirm, down, down}),
        in_winter(menu("rabbits", 2, {"Rabbit", "Snake", "Hawk"}, "route1")),
        in_winter(menu("goblins", 4, {"Wolf", "Goblin", "Hawk"}, "route2", {confirm})),
        in_winter(menu("orcs", 3, {"Orc", "Fae", "Treant"}, "forest")),
        in_winter(menu("trolls", 4, {"Troll", "Hawk"}, "route3")),
        menu("skeleton_king", 2, {"Skeleton King"}, "cave1", {down, down, down, confirm}),
        menu("cerberus", 3, {"Cerberus", "Fae", "Orc"}, "forest", {down, down, down, confirm, confirm, down}),
        menu("giant_flame", 4, {"Giant Flame"}, "caveroute3", {right}),
        menu("dragon", 4, {"Dragon"}, "route3"),
        {"full_list", full_list},
        {"charges", charges},
        {"statuses", statuses},
        {"blows", blows},
        {"swing", swing},
        in_winter({"swing", swing}),
        {"recap", recap},
    };
}

} // namespace qm
