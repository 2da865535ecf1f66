// The gear that counts, as one sees it on whoever wears it: a sheet for each piece, named after it, in the folder of its
// place. The one in the menu (items/catalogue.cpp) has the same colours.
#include "characters/hair.h"
#include "gear.h"
#include "hats.h"
#include "paint/materials.h"
#include "player.h"
#include "wardrobe.h"

namespace people {

namespace {

using namespace paint;
using Layers = std::vector<Layer>;

constexpr Ramp DUSK{NIGHT[0], NIGHT[1], NIGHT[2], STONE[1], NIGHT[3]};  // what thieves wear by night
constexpr Ramp VIOLET{NIGHT[0], NIGHT[2], NIGHT[3], NIGHT[4], ROSE[4]};

struct Piece {
    std::string_view item;
    Layers layers;
};

// ---- Chests ---------------------------------------------------------------------------------------------------------

Layers jacket(const Ramp& cloth, const Ramp& sleeves, const Layers& details) {
    Layers layers{behind_head(body(top(cloth, sleeves)))};
    for (const Layer& detail : details) layers.push_back(behind_head(detail));
    return layers;
}

Layers robe(const Ramp& cloth, const Ramp& trim, const Layers& details = {}) {
    Layers layers{behind_hands(skirt({cloth, trim}, 7, 3)), behind_head(body(top(cloth, cloth) | belt(trim))),
                  behind_head(on_chest(COLLAR, {trim}))};
    layers.insert(layers.end(), details.begin(), details.end());
    return layers;
}

const Views PONCHO{
    {
        "...0344443320...",
        "..034444333320..",
        ".03444443333220.",
        "0344434433433220",
        "0ddd0ddddd0ddcc0",
        ".000.03433200.0.",
        "......0dd0......",
        ".......00.......",
    },
    {
        "...0344443320...",
        "..034444333320..",
        ".03444443333220.",
        "0344434433433220",
        "0ddd0ddddd0ddcc0",
        ".000.03433200.0.",
        "......0dd0......",
        ".......00.......",
    },
    {
        "...03443320..",
        "..0344433320.",
        ".034443333220",
        ".034434334320",
        ".0ddd0ddd0cc0",
        "..00.0dd0.00.",
        "......00.....",
    },
    {-4, 0}};

std::vector<Piece> chests() {
    return {
        {"Old Jacket",
            {behind_head(body({{Part::CHEST, LINEN}, {Part::UPPER_ARM, WOOD}, {Part::FOREARM, WOOD}})),
             behind_head(flat(LAPELS, {WOOD})), behind_head(on_chest(SCARF, {ROOF}))}},
        {"Tattered Robes", robe(STONE, SAND)},
        {"Ripped Shirt",
            {behind_head(body({{Part::CHEST, SAND}, {Part::UPPER_ARM, SAND}})), behind_head(on_chest(SCARF, {PINE}))}},
        {"Chainmail Vest", jacket(STONE, STONE, {flat(TABARD, {ROOF})})},
        {"Steel Cuirass", jacket(STEEL, STONE, {on_chest(PAULDRONS, {STEEL})})},
        {"Vanguard Cuirass", jacket(STEEL, STEEL, {flat(TABARD, {WATER}), on_chest(PAULDRONS, {GOLD})})},
        {"Apprentice Robe", robe(WATER, SNOW)},
        {"Sage Robe", robe(PINE, GOLD)},
        {"Arcanist Robe", robe(VIOLET, GOLD, {flat(SASH, {GOLD})})},
        {"Acolyte Vest", jacket(SNOW, LINEN, {flat(TABARD, {ROSE})})},
        {"Priest Tunic", robe(LINEN, ROSE, {flat(TABARD, {SNOW})})},
        {"Sanctified Vestments", robe(SNOW, GOLD, {flat(TABARD, {WATER})})},
        {"Leather Vest", jacket(WOOD, LINEN, {flat(BRACES, {SAND})})},
        {"Rogue Jacket", jacket(PINE, PINE, {flat(SASH, {WOOD}), on_chest(SCARF, {ROSE})})},
        {"Shadowstalker Jerkin", jacket(DUSK, RAVEN, {flat(SASH, {ROOF}), on_chest(SCARF, {ROOF})})},
        {"Scout Poncho", jacket(WOOD, WOOD, {on_chest(PONCHO, {PINE, GOLD})})},
        {"Torso Archer Poncho", jacket(GRASS, WOOD, {on_chest(PONCHO, {GRASS, GOLD})})},
    };
}

// ---- Heads ----------------------------------------------------------------------------------------------------------

// The wearer's own hair shows below.
std::vector<Piece> headgear() {
    return {
        {"Party Hat", {on_head(PARTY_HAT, {NIGHT, GOLD})}},
        {"Iron Helm", {on_head(MINER_HELMET, {STONE, STONE})}},
        {"Steel Helm", {on_head(HELMET, {STEEL, STONE})}},
        {"Knight Helm", {on_head(HELMET, {STEEL, ROOF})}},
        {"Vanguard Helm", {on_head(HELMET, {GOLD, WATER})}},
        {"Novice Circlet", {on_head(CIRCLET, {WOOD, STEEL})}},
        {"Adept Hat", {on_head(WIZARD_HAT, {WATER, SNOW})}},
        {"Sage Circlet", {on_head(CIRCLET, {WOOD, GOLD})}},
        {"Arcanist Hat", {on_head(WIZARD_HAT, {VIOLET, GOLD})}},
        {"Acolyte Cap", {on_head(FLAT_CAP, {SNOW, ROSE})}},
        {"Priest Hood", {on_head(HOOD, {SNOW})}},
        {"Oracle Veil", {on_head(KERCHIEF, {ROSE})}},
        {"Sanctified Visor", {on_head(MITRE, {SNOW, GOLD})}},
        {"Cutpurse Hood", {on_head(HOOD, {PINE})}},
        {"Nightshade Hood", {on_head(HOOD, {VIOLET})}},
        {"Shadowstalker Hood", {on_head(HOOD, {DUSK})}},
        {"Scout Hat", {on_head(FEATHER_CAP, {PINE, SNOW})}},
        {"HG Archer Hat", {on_head(FEATHER_CAP, {GRASS, ROOF})}},
    };
}

// ---- Legs, feet and hands -------------------------------------------------------------------------------------------

Layers under_skirt(const Ramp& cloth, const Dye& dye) {
    Layers layers = legwear(cloth, WOOD).layers;
    layers.push_back(behind_hands(skirt(dye, 5, 3)));
    return layers;
}

std::vector<Piece> legs() {
    return {
        {"Iron Greaves", legwear(STONE, STONE).layers},
        {"Plated Greaves", legwear(STEEL, STONE).layers},
        {"Vanguard Greaves", legwear(STEEL, WATER).layers},
        {"Linen Pants", legwear(LINEN, WOOD).layers},
        {"Scholar Leggings", legwear(WATER, WOOD).layers},
        {"Arcanist Legwraps", legwear(VIOLET, WOOD).layers},
        {"Linen Skirt", under_skirt(LINEN, {LINEN, ROSE})},
        {"Devout Leggings", legwear(SNOW, WOOD).layers},
        {"Sanctified Leggings", legwear(SNOW, GOLD).layers},
        {"Leather Pants", legwear(WOOD, WOOD).layers},
        {"Shadow Leggings", legwear(RAVEN, WOOD).layers},
        {"Shadowstalker Leggings", legwear(DUSK, RAVEN).layers},
        {"Scout Pants", legwear(PINE, WOOD).layers},
        {"Legwear Archer Pants", legwear(WOOD, PINE).layers},
    };
}

std::vector<Piece> footwear() {
    return {
        {"Marching Boots", {body(boots(WOOD))}},
        {"Reinforced Boots", {body(boots(STONE))}},
        {"Vanguard Sabatons", {body(boots(STEEL))}},
        {"Soft Slippers", {body(shoes(ROSE))}},
        {"Bunny Slippers", {body(shoes(SNOW))}},
        {"Spellstep Shoes", {body(shoes(WATER))}},
        {"Arcanist Sandals", {body(shoes(VIOLET))}},
        {"Pilgrim Sandals", {body(shoes(SAND))}},
        {"Devout Boots", {body(boots(LINEN))}},
        {"Sanctified Sandals", {body(shoes(GOLD))}},
        {"Runner Boots", {body(boots(GRASS))}},
        {"Silent Boots", {body(boots(RAVEN))}},
        {"Shadowstalker Treads", {body(boots(DUSK))}},
        {"Scout Boots", {body(boots(PINE))}},
    };
}

std::vector<Piece> handwear() {
    return {
        {"Iron Gauntlets", {body(gloves(STONE))}},
        {"Steel Gauntlets", {body(gloves(STEEL))}},
        {"Vanguard Gauntlets", {body(gloves(GOLD))}},
        {"Focus Wraps", {body(gloves(LINEN) | bare_hands(SKIN))}},
        {"Channeler's Gloves", {body(gloves(WATER))}},
        {"Arcanist Mitts", {body(gloves(VIOLET))}},
        {"Prayer Wraps", {body(gloves(SNOW) | bare_hands(SKIN))}},
        {"Devout Gloves", {body(gloves(SNOW))}},
        {"Sanctified Wraps", {body(gloves(SNOW) | bare_hands(GOLD))}},
        {"Quickfinger Gloves", {body(gloves(WOOD) | bare_hands(SKIN))}},
        {"Silent Grips", {body(gloves(PINE))}},
        {"Shadowstalker Grips", {body(gloves(DUSK))}},
        {"Scout Gloves", {body(gloves(WOOD))}},
    };
}

// ---- What is held ---------------------------------------------------------------------------------------------------

std::vector<Piece> weapons() {
    return {
        {"Broken Sword", {held(Gear::DAGGER, {STONE, WOOD})}},
        {"Iron Longsword", {held(Gear::SWORD, {STONE, WOOD})}},
        {"Steel Broadsword", {held(Gear::SWORD, {STEEL, GOLD})}},
        {"Sunsteel Greatsword", {held(Gear::SWORD, {GOLD, ROOF})}},
        {"Worn Spear", {held(Gear::SPEAR)}},
        {"Gnarled Staff", {held(Gear::STICK)}},
        {"Oak Wand", {held(Gear::STAFF, {GRASS, WOOD})}},
        {"Rune Staff", {held(Gear::STAFF, {WATER, GOLD})}},
        {"Crystal Staff", {held(Gear::STAFF, {ROSE, GOLD})}},
        {"Wooden Mace", {held(Gear::MACE, {WOOD, STEEL})}},
        {"Blessing Mace", {held(Gear::MACE, {STEEL, GOLD})}},
        {"Consecrated Mace", {held(Gear::MACE, {GOLD, ROSE})}},
        {"Rusty Dagger", {held(Gear::DAGGER, {ROOF, WOOD})}},
        {"Sharp Dagger", {held(Gear::DAGGER, {STEEL, WOOD})}},
        {"Fine Dagger", {held(Gear::DAGGER, {STEEL, GOLD})}},
        {"Twin Fang Daggers", {held(Gear::DAGGER, {VENOM, ROOF})}},
        {"Short Bow", {held(Gear::BOW)}},
        {"Bow", {held(Gear::BOW)}},
        {"Rhand Archer Bow", {held(Gear::BOW)}},
    };
}

const Views BUCKLER{
    {
        "..0000..",
        ".034430.",
        "03444320",
        "034ed320",
        "034dc220",
        "03333220",
        ".022220.",
        "..0000..",
    },
    {
        "..0000..",
        ".022220.",
        "02333220",
        "02311220",
        "02311220",
        "02332220",
        ".022220.",
        "..0000..",
    },
    {
        "..0000..",
        ".034430.",
        "03444320",
        "034ed320",
        "034dc220",
        "03333220",
        ".022220.",
        "..0000..",
    },
    {-3, -4}};

const Views TALL_SHIELD{
    {
        "00000000",
        "0edddcc0",
        "0d4443c0",
        "0d44d320",
        "0d4ddd20",
        "0d34d320",
        "0d333320",
        ".0c3320.",
        "..0cc0..",
        "...00...",
    },
    {
        "00000000",
        "02222220",
        "02333220",
        "02311220",
        "02311220",
        "02333220",
        "02332220",
        ".022220.",
        "..0220..",
        "...00...",
    },
    {
        "00000000",
        "0edddcc0",
        "0d4443c0",
        "0d44d320",
        "0d4ddd20",
        "0d34d320",
        "0d333320",
        ".0c3320.",
        "..0cc0..",
        "...00...",
    },
    {-3, -5}};

const Drawing BOOK_DRAWING{
    ".00000.",
    "0344320",
    "03ee320",
    "03ed320",
    "0333220",
    "0444440",
    ".00000.",
};
const Views BOOK{BOOK_DRAWING, BOOK_DRAWING, BOOK_DRAWING, {-3, -4}};

const Views QUIVER{
    {
        "d.b.c",
        "ecdbd",
        "03330",
    },
    {
        "d.b.c....",
        "ecdbd....",
        "043320...",
        ".043320..",
        ".0443320.",
        "..0443320",
        "...044320",
        "....00000",
    },
    {
        "d.c....",
        "cdbd...",
        "04320..",
        "043320.",
        ".043320",
        ".044320",
        "..00000",
    },
    {-2, -1}};

std::vector<Piece> on_left_arms() {
    return {
        {"Plain Buckler", {on_left_arm(BUCKLER, {WOOD, STEEL})}},
        {"Tower Shield", {on_left_arm(TALL_SHIELD, {ROOF, STEEL})}},
        {"Aegis Bulwark", {on_left_arm(TALL_SHIELD, {WATER, GOLD})}},
        {"Chapel Shield", {on_left_arm(BUCKLER, {SNOW, GOLD})}},
        {"Blessed Shield", {on_left_arm(TALL_SHIELD, {SNOW, GOLD})}},
        {"Simple Tome", {on_left_arm(BOOK, {WOOD, SAND})}},
        {"Scholar Grimoire", {on_left_arm(BOOK, {WATER, GOLD})}},
        {"Spellbook of Echoes", {on_left_arm(BOOK, {VIOLET, GOLD})}},
        {"Scripture Tome", {on_left_arm(BOOK, {SNOW, GOLD})}},
        {"Throwing Knife", {left_dagger({STONE, WOOD})}},
        {"Trick Dagger", {left_dagger({STEEL, ROSE})}},
        {"Parrying Knife", {left_dagger({STEEL, GOLD})}},
    };
}

std::vector<Piece> on_backs() {
    return {
        {"Quiver", {on_chest(QUIVER, {WOOD, SNOW})}},
        {"Bow Quiver", {on_chest(QUIVER, {WOOD, ROOF})}},
        {"Scout Quiver", {on_chest(QUIVER, {PINE, GOLD})}},
    };
}

}  // namespace

void write_armoury(const output::Place& folder) {
    const std::pair<std::string_view, std::vector<Piece>> PLACES[] = {
        {"head", headgear()},   {"body", chests()},          {"legs", legs()},     {"boots", footwear()},
        {"gloves", handwear()}, {"offhand", on_left_arms()}, {"cape", on_backs()}, {"weapon", weapons()}};
    for (const auto& [place, pieces] : PLACES)
        for (const auto& [item, layers] : pieces)
            write_png(folder / place / (qm::sprite_token(item) + ".png"), paint_sheet({layers}, ALL_ROWS).scaled(2));
}

}  // namespace people
