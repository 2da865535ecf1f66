#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "characters/monster.h"
#include "model/tally.h"

namespace qm {

class Assets;
class MonsterCatalog;

// What the codex knows of one kind of monster.
struct CodexEntry {
    std::string id, name;
    std::int64_t hp = 0, mp = 0;
    std::vector<std::string> drops; // "Slime Gel (25%)"
    Monster model;                  // who sits for the picture

    // How many of the kind were beaten, counted no further than it takes to know it.
    std::int64_t kills_in(const Tally& kills) const;
};

// The entries, sorted by name. Pictures that lie loose in the data folder and belong to no monster yet get an entry
// too, so that whoever paints one can look at it.
std::vector<CodexEntry> codex_entries(const MonsterCatalog& catalog, const Assets& assets);

} // namespace qm
