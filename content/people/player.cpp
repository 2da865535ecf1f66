#include "player.h"

#include "gear.h"
#include "hair.h"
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
    return differing(paint_sheet(undressed(GREY), ALL_ROWS), paint_sheet(undressed(SKIN), ALL_ROWS));
}

Layer behind_raised_hand(const Layer& layer) {
    return [=](const Pose& pose) {
        const bool raised = hand(pose, '@').y < neck(pose).y;
        return raised ? without(layer, body(gloves(SKIN)))(pose) : layer(pose);
    };
}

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
    for (const auto& [file, style] : STYLES) {
        const Layer worn = behind_raised_hand(hair(*style, UNDYED));
        write_sheet(folder / "hair" / file, {{worn}});
        write_sheet(folder / "hair_under_hats" / file, {{under_hat(worn)}});
    }

    // Tools follow the hands of the three working frames of each direction.
    const std::pair<std::string_view, Gear> TOOLS[] = {
        {"player_pickaxe.png", Gear::PICKAXE}, {"player_axe.png", Gear::AXE}, {"player_rod.png", Gear::ROD}};
    for (const auto& [file, gear] : TOOLS) {
        const Canvas all = paint_sheet({{held(gear)}}, ALL_ROWS);
        write_png(folder / "tools" / file, all.part(0, WALK_ROWS * CELL, 3 * CELL, WALK_ROWS * CELL).scaled(2));
    }
}

}  // namespace people
