// The people of the world: where they are, what they do and what they say. people/ paints them.
//
// Somebody new is a new entry in townsfolk.cpp, shops.cpp or wanderers.cpp. Each of them wants something, and each
// knows things that are true of the game: whoever changes the game should ask them whether they still are. What one has
// to know stands in the first sentence of a line, and in the first line of a person, since many a player speaks to
// somebody only once. The joke comes behind it.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "tables/items.h"

namespace tables {

enum class Job {
    NONE,     // stays where he is, day and night
    STROLLS,  // wanders about by day; at night he is at home, on his own tile: an open doorway with a free tile below
    INNKEEPER,
    QUEST_GIVER,
    BARBER,
    COSTUMER,  // skins and familiars
    POTION_SELLER,
    WEAPON_SELLER,
    ARMOR_SELLER,
    BLACKSMITH,  // players smith only near one
    ARTISAN,     // players craft only near one
};

struct Person {
    std::string_view name;   // nobody else has it
    std::string_view sheet;  // the picture in data/npcs
    int x, y;
    Job job;
    // What he says: one line each time, then they begin anew. A line has up to three rows of the speech box; short ones
    // are read. People with a trade open their shop instead, and who gives quests his list.
    std::vector<std::string_view> lines;
    std::vector<std::string_view> wares = {};  // items of the game's catalogue
    std::string_view way = {};  // to him, from where newcomers arrive; of those whom they need first
};

struct Folk {
    std::string_view map;
    std::vector<Person> people;
};

std::vector<Folk> townsfolk();  // out of doors in Wendlemoor
std::vector<Folk> shops();      // indoors in Wendlemoor, behind the counters and in front of them
std::vector<Folk> wanderers();  // on the roads, in the forest and below the ground

std::vector<Folk> everybody();

std::string people_json(const ItemText& item_json);

}  // namespace tables
