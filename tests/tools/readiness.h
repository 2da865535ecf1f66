#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "characters/player.h"
#include "characters/surroundings.h"
#include "tools/judgement.h"

namespace qm {

struct Constellation;

// What makes somebody ready for a monster: the gear and the abilities that help him most against it.

// How hard a fight against it would be for him; the less the better.
double hardship(const Player& player, const Monster& monster);
// The hardship if he wore this item; infinite when he can't.
double hardship_wearing(const Player& player, const Item& item, const PaperDoll* paper_doll, const Monster& monster);

// The star on which he should spend his next points. Nothing when no further one helps, or when he has to save up for
// it.
std::optional<std::size_t> next_star(const Player& player, const Constellation& sky, const Monster& against);

// The points that an ability costs him, with all that it requires.
std::int64_t points_for(const Player& player, std::string_view ability);

// What the shops sell against the curses of this monster.
std::vector<std::string> cures_for(const Monster& monster);

// As somebody comes to a monster by way of the story: he has learned what helps him there, wears the best that the
// shops sell, and carries a few bottles.
void get_ready(Player& player, const Monster& against);
// Puts on whatever the shops sell against blows, but for what one has to save for.
void put_on_armour(Player& player);

} // namespace qm
