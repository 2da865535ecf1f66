// What a character learns: each level earns a skill point, points buy ranks in the skill trees, and the ranks alone
// decide which spells and skills he has.
#pragma once

#include <cstdint>
#include <string_view>

#include "characters/player.h"

namespace qm {

std::int64_t get_skill_points_available(const Player& player);

// Buys the next rank of an ability, by node id or name. `ActionExtras::skill_tree` is there when it worked.
ActionResult spend_skill_point(Player& player, std::string_view node, std::string_view section = {});

// Takes back all ranks and gives back all points.
ActionResult respec_skill_tree(Player& player);

// Drops ranks that the character may not have, as those of another class's trees, which frees their points. Then makes
// his spells and skills anew from the rest.
void rebuild_skill_tree_abilities(Player& player);

// Makes the abilities anew for characters that came from outside or rose a level. Never throws.
void guarantee_abilities(Player& player);

} // namespace qm
