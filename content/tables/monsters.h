// What monsters can do, what they are worth and what they drop. monsters/ paints them, places.cpp says where they live.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "tables/items.h"

namespace tables {

struct Stats {
    int STR, DEF, MDEF, SPD;
    int INT = 1, LCK = 5;
};

struct Spell {
    std::string_view name;
    int cost = 0, damage = 0;  // left out: the game's own numbers
};

struct Loot {
    std::string_view item;
    int chance = 10;  // percent; of a boss's list exactly one thing falls, by weight
};

constexpr int BOSS = 3;

struct Monster {
    std::string_view name;  // quests and pictures know it by this name
    // A lone hero of this level wins without much trouble, also against the pack that it comes in; a boss takes all that
    // he has learned, and potions. Not for the game, but for whoever changes the numbers.
    int level;
    int tier = 0;  // 0 to 2 roam the maps, a little faster with each; BOSS waits at its own place
    int hp, mp = 0;
    Stats stats;
    int exp, gold;
    // Each barrier stops one curse: red ones those of the body, blue ones those of elements and tricks.
    int red_barriers = 0, blue_barriers = 0;
    std::vector<Spell> spells = {};
    std::vector<std::string_view> skills = {};
    std::vector<Loot> loot = {};
};

const std::vector<Monster>& monsters();

std::string monsters_json(const ItemText& item_json);

}  // namespace tables
