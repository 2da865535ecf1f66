// Where somebody who lacks a thing can get it, as panels and refusals tell him.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "characters/player.h"
#include "rules/gathering.h"
#include "world/townspeople.h"

namespace qm {

// "Mining", "Woodcutting level 5+", "Corl or Crafting", or "monsters": which of them carry it stands in the codex.
std::string source_of(std::string_view item, const Player& player, const std::vector<Townsman>& people);

// " Corl the blacksmith sells one.", to follow a refusal; empty when nobody sells the profession's tool.
std::string seller_of_tool(const Practice& practice, const std::vector<Townsman>& people);

} // namespace qm
