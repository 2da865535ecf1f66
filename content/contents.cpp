#include "contents.h"

#include <array>

#include "effects/effects.h"
#include "familiars/familiars.h"
#include "fonts/fonts.h"
#include "items/items.h"
#include "monsters/monsters.h"
#include "people/people.h"
#include "rooms/rooms.h"
#include "scenes/scenes.h"
#include "skills/skills.h"
#include "sound/sound.h"
#include "tables/tables.h"
#include "town/town.h"
#include "wild/wild.h"

namespace {

void write_skills(const output::Place& data) { (data / "skills.txt").write(std::string(SKILLS)); }

// What takes longest comes first, so that it doesn't keep everybody waiting at the end.
constexpr std::array CONTENTS{
    output::Group{"sound", "tunes, jingles, noises and the rain", sound::write_all},
    output::Group{"wild", "three roads, the forest, and the ways between all maps", wild::write_all},
    output::Group{"effects", "what flashes and bursts in a battle", effects::write_all},
    output::Group{"town", "Wendlemoor and the outdoor tilesets", town::write_all},
    output::Group{"rooms", "shops, inn, jail and the four caves", rooms::write_all},
    output::Group{"scenes", "battle backdrops, clouds, smoke, logo and menu icons", scenes::write_all},
    output::Group{"fonts", "three typefaces", fonts::write_all},
    output::Group{"people", "the player's layers and the townspeople", people::write_all},
    output::Group{"monsters", "21 monsters", monsters::write_all},
    output::Group{"familiars", "30 small companions", familiars::write_all},
    output::Group{"items", "an icon for each item", items::write_all},
    output::Group{"tables", "who lives where, what they say, sell and drop", tables::write_all},
    output::Group{"skills", "the abilities of all classes", write_skills},
};

} // namespace

std::span<const output::Group> contents() { return CONTENTS; }
