#pragma once

#include <string>

#include "base/lru_cache.h"
#include "characters/monster.h"
#include "figures/sheet_store.h"

namespace qm {

// The frame of a sheet that a monster shows in a fight. Sheets that don't say how they are divided are looked through
// for it; a picture that is no sheet is shown whole.
Image pick_battle_frame(const Image& sheet, const BattleFrame& wanted);

// The battle pictures of all monsters, each cut once for all of its kind.
class MonsterPictures {
public:
    explicit MonsterPictures(SheetStore& sheets) : sheets_(sheets) {}

    // No picture when there is none for this monster, and none for monsters in general.
    Image get(const Monster& monster);

private:
    SheetStore& sheets_;
    LruCache<std::string, Image> pictures_{256};
    LruCache<std::string, Image> whole_{64}; // by path, so that many frames of one sheet keep it in memory once
};

} // namespace qm
