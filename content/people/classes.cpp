// The classes as one sees them when choosing one, and the costumes that can be worn instead of the plain body.
#include "gear.h"
#include "hair.h"
#include "hats.h"
#include "player.h"
#include "wardrobe.h"

namespace people {

namespace {

using namespace paint;
using Layers = std::vector<Layer>;

Layers operator+(Layers below, const Layers& above) {
    below.insert(below.end(), above.begin(), above.end());
    return below;
}

// A cape hangs behind the body, except where one looks at it.
Layers caped(const Ramp& cloth, const Layers& clothes) {
    const Layer back = cape(cloth, 12);
    return Layers{seen(View::FRONT, back), seen(View::SIDE, back)} + clothes + Layers{seen(View::BACK, back)};
}

Layers plate(const Ramp& steel, const Ramp& tabard, const Ramp& shoulders) {
    return {body(trousers(steel) | boots(steel) | shirt(steel) | belt(WOOD) | gloves(steel)),
            flat(TABARD, {tabard}), on_chest(PAULDRONS, {shoulders})};
}

Layers robe(const Ramp& cloth, const Ramp& trim, const Ramp& skin) {
    return {body(shoes(WOOD)), skirt({cloth, trim}, 7, 3), body(shirt(cloth) | belt(trim) | bare_hands(skin)),
            on_chest(COLLAR, {trim})};
}

Layers leathers(const Ramp& cloth, const Ramp& leather, const Ramp& scarf) {
    return {body(trousers(cloth) | boots(leather) | shirt(cloth) | vest(leather) | belt(WOOD) | gloves(WOOD)),
            flat(SASH, {WOOD}), on_chest(SCARF, {scarf})};
}

struct Costume {
    std::string_view file;
    Layers clothes, rest;
};

std::vector<Costume> costumes(const Ramp& skin) {
    return {
        {"warrior.png", caped(ROOF, plate(STONE, ROOF, STONE)),
            {head(skin, WATER), hair(TOUSLED, GOLD), held(Gear::SWORD)}},
        {"mage.png", robe(NIGHT, GOLD, skin),
            {head(skin, NIGHT), under_hat(hair(LONG, SNOW)), on_head(WIZARD_HAT, {NIGHT, GOLD}), held(Gear::STAFF)}},
        {"cleric.png", robe(SNOW, GOLD, skin) + Layers{flat(TABARD, {WATER})},
            {head(skin, GRASS), hair(LONG, WOOD), on_head(CIRCLET, {GOLD, WATER}), held(Gear::SUN_STAFF)}},
        {"thief.png", leathers(STONE, PINE, ROSE),
            {head(skin, VENOM), hair(CROP, RAVEN), on_head(HEADBAND, {ROSE}), held(Gear::DAGGER)}},
        {"archer.png",
            {body(trousers(WOOD) | boots(PINE) | shirt(GRASS) | belt(WOOD) | gloves(WOOD)), on_chest(COLLAR, {PINE})},
            {head(skin, GRASS), under_hat(hair(PONYTAIL, ROOF)), on_head(FEATHER_CAP, {GRASS, ROOF}), held(Gear::BOW)}},
        {"beast_master.png",
            {body(skin_of(TANNED) | trousers(WOOD) | boots(STONE) | gloves(STONE) | bare_hands(TANNED)),
             skirt({ROOF, GOLD}, 2, 2), flat(SASH, {STONE}), on_chest(PAULDRONS, {STONE})},
            {head(TANNED, GOLD), under_hat(hair(TOUSLED, WOOD)), on_head(WOLF_HOOD, {STONE, SNOW}),
             held(Gear::SPEAR, TANNED)}},

        // These are worn by players, whose own hair, hats and weapons come on top.
        {"warrior_new.png", caped(WATER, plate(STONE, WATER, GOLD)), {head(skin, WATER), hair(CLOSE, WOOD)}},
        {"cleric_new.png", robe(ROSE, SNOW, skin) + Layers{flat(TABARD, {SNOW})}, {head(skin, GRASS), hair(CLOSE, WOOD)}},
        {"mage_new.png", caped(NIGHT, robe(WATER, GOLD, skin)), {head(skin, NIGHT), hair(CLOSE, WOOD)}},
        {"thief_new.png", caped(RAVEN, leathers(RAVEN, NIGHT, ROOF)), {head(skin, VENOM), hair(CLOSE, WOOD)}},
    };
}

}  // namespace

void write_class_figures(const output::Place& folder) {
    const std::vector<Costume> plain = costumes(SKIN), grey = costumes(GREY);
    for (std::size_t i = 0; i < plain.size(); ++i) {
        const auto& [file, clothes, rest] = plain[i];
        const Canvas sheet = paint_sheet({clothes + rest}, ALL_ROWS);
        write_png(folder / file, sheet.scaled(2));
        // Of those that players wear, a tint colours the skin alone.
        if (const auto end = file.find("_new.png"); end != file.npos)
            write_png(folder / (std::string(file.substr(0, end)) + "_new_gray.png"),
                      differing(paint_sheet({grey[i].clothes + grey[i].rest}, ALL_ROWS), sheet).scaled(2));
    }
}

}  // namespace people
