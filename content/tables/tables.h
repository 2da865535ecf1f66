// The tables that fill the world: people, monsters, and what each map is like.
//
//   townsfolk.cpp, shops.cpp, wanderers.cpp    who is where, and what they say and sell
//   monsters.cpp                               strength, abilities and loot
//   places.cpp                                 sky, backdrop and monsters of each map
//   check.h                                    finds mistakes in all of them
#pragma once

#include "output/place.h"

#include "tables/items.h"

namespace tables {

void write_all(const output::Place& data);

}  // namespace tables
