#include "player.h"

#include "gear.h"
#include "hair.h"
#include "hats.h"
#include "wardrobe.h"

namespace people {

namespace {

using namespace paint;
using path = output::Place;

void write_sheet(const path& file, const Figure& figure) { write_png(file, paint_sheet(figure, ALL_ROWS).scaled(2)); }

Figure undressed(const Ramp& skin) {
    return {{body(skin_of(skin) | vest(LINEN) | belt(WATER) | Wear{{Part::THIGH, WATER}}), head(skin, WATER)}};
}

// The skin alone, in greys: what comes out differently when the same figure is painted in another skin.
Canvas tintable_skin() {
    Canvas grey = paint_sheet(undressed(GREY), ALL_ROWS);
    const Canvas plain = paint_sheet(undressed(SKIN), ALL_ROWS);
    for (int y = 0; y < grey.height(); ++y)
        for (int x = 0; x < grey.width(); ++x)
            if (grey.get(x, y) == plain.get(x, y)) grey.set(x, y, CLEAR);
    return grey;
}

// Clothes come over the whole body, so they leave out what is in front of them.
Layer behind_head(const Layer& layer) { return without(layer, head(SKIN, WATER)); }

Layer behind_raised_hand(const Layer& layer) {
    return [=](const Pose& pose) {
        const bool raised = hand(pose, '@').y < neck(pose).y;
        return raised ? without(layer, body(gloves(SKIN)))(pose) : layer(pose);
    };
}

// The belt belongs to the trousers.
Wear top(const Ramp& cloth, const Ramp& sleeves) {
    return {{Part::CHEST, cloth}, {Part::UPPER_ARM, cloth}, {Part::FOREARM, sleeves}};
}

Figure legwear(const Ramp& cloth, const Ramp& leather) {
    return {{body(trousers(cloth) | boots(leather) | belt(WOOD)), flat(BUCKLE, {GOLD})}};
}

// A quiver hangs on the back: hidden from the front but for the feathers.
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

}  // namespace

void write_player_layers(const path& folder) {
    write_sheet(folder / "base.png", undressed(SKIN));
    write_png(folder / "base_gray.png", tintable_skin().scaled(2));

    // What every new adventurer wears. The folder's spelling is the one the game asks for.
    const path starter = folder / "acessories";
    write_sheet(starter / "torso_gray_shirt.png",
                {{behind_head(body(top(LINEN, LINEN))), behind_head(on_chest(SCARF, {ROOF}))}});
    write_sheet(starter / "legs_gray_pants.png", legwear(STONE, WOOD));

    // The game multiplies hair with its colour, hence the whites. Warm ones, or the blonds come out olive.
    constexpr Ramp UNDYED = paint::ramp(0x544848, 0x948078, 0xc8ada4, 0xf4d8d0, 0xfff0e8);
    const std::pair<std::string_view, const HairStyle*> STYLES[] = {
        {"1-Buzz-Cut-Hair.png", &BUZZ},   {"2-Tousled-Hair.png", &TOUSLED}, {"3-Tied-Back-Hair.png", &TIED_BACK},
        {"4-Curly-Hair.png", &CURLS},     {"5-Close-Crop-Hair.png", &CLOSE},
        {"Female_Hair1.png", &BOB},       {"Female_Hair2.png", &LONG},      {"Female_Hair3.png", &PONYTAIL},
        {"Female_Hair4.png", &BRAIDS},    {"Female_Hair5.png", &BUN},
    };
    for (const auto& [file, style] : STYLES)
        write_sheet(folder / "hair" / file, {{behind_raised_hand(hair(*style, UNDYED))}});

    // A hat hides the wearer's hair, so it brings some of its own.
    const path worn = folder / "accessories";
    write_sheet(worn / "head" / "party_hat.png", {{hair(CURLS, ROSE), on_head(PARTY_HAT, {NIGHT, GOLD})}});
    write_sheet(worn / "head" / "hg_archer_hat.png",
                {{under_hat(hair(CROP, WOOD)), on_head(FEATHER_CAP, {GRASS, ROOF})}});
    write_sheet(worn / "body" / "torso_archer_poncho.png",
                {{behind_head(body(top(GRASS, WOOD))), behind_head(on_chest(PONCHO, {GRASS, GOLD}))}});
    write_sheet(worn / "legs" / "legwear_archer_pants.png", legwear(WOOD, PINE));
    write_sheet(worn / "weapon" / "rhand_archer_bow.png", {{held(Gear::BOW)}});
    write_sheet(worn / "cape" / "bow_quiver.png", {{on_chest(QUIVER, {WOOD, ROOF})}});

    // Tools follow the hands of the three working frames of each direction.
    const std::pair<std::string_view, Gear> TOOLS[] = {
        {"player_pickaxe.png", Gear::PICKAXE}, {"player_axe.png", Gear::AXE}, {"player_rod.png", Gear::ROD}};
    for (const auto& [file, gear] : TOOLS) {
        const Canvas all = paint_sheet({{held(gear)}}, ALL_ROWS);
        write_png(folder / "tools" / file, all.part(0, WALK_ROWS * CELL, 3 * CELL, WALK_ROWS * CELL).scaled(2));
    }
}

}  // namespace people
