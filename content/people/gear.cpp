#include "gear.h"

#include <algorithm>
#include <optional>

namespace people {

namespace {

using namespace paint;

// The business end of a thing, drawn pointing up and pointing up to the right; other directions are turned from these.
// '0' .. '4' is its own colour, 'a' .. 'e' the trim. 'joint' is the pixel that sits on the end of the shaft.
struct End {
    Drawing up;
    Point up_joint;
    Drawing slant;
    Point slant_joint;
};

struct Shape {
    int back, front;  // how far the shaft reaches from the hand, both ways
    Ramp shaft, main, trim;
    End end;
};

const End SWORD{{
    ".00.",
    "0430",
    "0430",
    "0430",
    "0430",
    "0430",
    "0430",
    "eddb",
}, {1, 7}, {
    ".......00.",
    "......0430",
    ".....04330",
    "....04330.",
    "e..04330..",
    ".dd4330...",
    "..dc30....",
    "...ddc....",
    ".....db...",
}, {2, 7}};

const End DAGGER{{
    ".00.",
    "0430",
    "0430",
    "0430",
    "eddb",
}, {1, 4}, {
    "....00.",
    "...0430",
    "e.04330",
    ".d4330.",
    "..dc0..",
    "...db..",
}, {1, 4}};

const End MACE{{
    "..00..",
    ".0430.",
    "0e44d0",
    "043320",
    "0d32c0",
    ".0220.",
}, {2, 5}, {
    "..000.",
    ".0e440",
    "04433d",
    "0e3320",
    ".0d2c0",
    "..00..",
}, {1, 4}};

const End SPEAR{{
    "..0..",
    ".030.",
    ".040.",
    "04330",
    "04330",
    ".030.",
    "eddcc",
    ".d.c.",
}, {2, 6}, {
    "...0000",
    "..04430",
    ".044330",
    "e043300",
    ".dd330.",
    "..dd0..",
    ".d.cc..",
}, {2, 4}};

const End ORB{{
    ".000.",
    "04430",
    "04320",
    "03220",
    "d000c",
    ".dcc.",
}, {2, 5}, {
    "..000.",
    ".04430",
    "d04320",
    "d03220",
    ".d000.",
    "..ccc.",
}, {1, 4}};

const End SUN{{
    "..e..",
    ".eee.",
    "eedde",
    ".ddc.",
    "..c..",
    "..c..",
}, {2, 5}, {
    "..e..",
    ".eee.",
    "eedde",
    ".ddc.",
    "..c..",
}, {1, 4}};

const End CROOK{{"344.", "3..3"}, {0, 1}, {"344.", "3..3"}, {0, 1}};

const End BOWL{{
    "0000",
    "0320",
    "0320",
    ".00.",
}, {1, 3}, {
    "..000",
    ".0430",
    "04320",
    ".020.",
}, {1, 3}};

const End HAMMER{{
    "00000000",
    "04433320",
    "03333220",
    "03322210",
    "00000000",
}, {3, 4}, {
    "..000...",
    ".04430..",
    "0443330.",
    "04333320",
    ".0333220",
    "..032210",
    "...0000.",
}, {2, 5}};

const End PICKAXE{{
    "..0000000..",
    ".044433320.",
    "04430002220",
    "030..0..020",
    "00.......00",
}, {5, 2}, {
    ".000000..",
    "04444330.",
    ".00003330",
    "....00330",
    ".....0320",
    ".....0320",
    ".....0220",
    "......00.",
}, {4, 3}};

const End AXE{{
    "....00.",
    "..00440",
    "..44430",
    "..33330",
    "..33320",
    "..00320",
    "....00.",
}, {0, 4}, {
    "...00..",
    "..0440.",
    ".033440",
    "..03344",
    "...0334",
    "....030",
}, {0, 2}};

Shape shape_of(Gear gear) {
    switch (gear) {
        case Gear::SWORD: return {1, 2, WOOD, STONE, GOLD, SWORD};
        case Gear::DAGGER: return {0, 2, WOOD, STONE, GOLD, DAGGER};
        case Gear::MACE: return {1, 4, WOOD, STONE, GOLD, MACE};
        case Gear::SPEAR: return {8, 8, WOOD, STONE, ROOF, SPEAR};
        case Gear::STAFF: return {8, 8, WOOD, WATER, GOLD, ORB};
        case Gear::SUN_STAFF: return {8, 9, GOLD, GOLD, GOLD, SUN};
        case Gear::STICK: return {8, 2, WOOD, WOOD, WOOD, CROOK};
        case Gear::ROD: return {3, 13, WOOD, WOOD, WOOD, {}};
        case Gear::LADLE: return {1, 4, STONE, STONE, STONE, BOWL};
        case Gear::HAMMER: return {1, 4, WOOD, STONE, STONE, HAMMER};
        case Gear::PICKAXE: return {2, 6, WOOD, STONE, STONE, PICKAXE};
        case Gear::AXE: return {2, 6, WOOD, STONE, STONE, AXE};
        default: return {};
    }
}

Canvas picture_of(const Drawing& drawing, const Shape& shape) {
    std::size_t width = 1;
    for (const std::string_view row : drawing) width = std::max(width, row.size());
    Canvas picture(static_cast<int>(width), std::max(1, static_cast<int>(drawing.size())));
    picture.sketch(0, 0, drawing, [&](char letter) {
        return letter >= 'a' ? shape.trim[letter - 'a'] : shape.main[letter - '0'];
    });
    return picture;
}

Canvas upside_down(const Canvas& picture) {
    Canvas turned(picture.width(), picture.height());
    for (int y = 0; y < picture.height(); ++y)
        turned.draw(picture.part(0, y, picture.width(), 1), 0, picture.height() - 1 - y);
    return turned;
}

void paint_fishing_line(Canvas& cell, Point end) {
    const int water = std::min(end.y + 9, CELL - 3);
    cell.line(end, {end.x, water}, SNOW[2]);
    cell.rect(end.x - 1, water, 2, 1, ROOF[3]);
    cell.rect(end.x - 1, water + 1, 2, 1, SNOW[4]);
}

// How a thing is held: from where, pointing where.
struct Hold {
    Point grip, aim;
    int outward;            // -1 or 1: the side of an upright thing that is away from its bearer
    bool far_fist = false;  // held before the body by the far hand, which the drawing of the body hides
};

void paint_gear(Canvas& cell, Gear gear, const std::optional<Dye>& dye, Hold hold) {
    Shape shape = shape_of(gear);
    if (dye) shape.main = dye->main, shape.trim = dye->trim;
    auto& [grip, aim, outward, far_fist] = hold;
    if (gear == Gear::ROD && aim.x != 0) aim.y = -1;  // not struck to the ground but held out over the water
    const bool slanted = aim.x != 0 && aim.y != 0;
    if (slanted) {  // a slanting step is longer, so fewer do
        shape.back = shape.back * 3 / 4;
        shape.front = (shape.front * 3 + 2) / 4;
    }
    // Struck down, its other end would cross the body or the face.
    if (aim.y > 0) shape.back = std::min(shape.back, slanted ? 2 : 1);

    Canvas end = picture_of(slanted ? shape.end.slant : shape.end.up, shape);
    Point joint = slanted ? shape.end.slant_joint : shape.end.up_joint;

    // What would stick out of the picture slides back through the hand.
    const int reach = shape.front + (slanted ? std::max(joint.y, end.width() - 1 - joint.x) : joint.y);
    while (gear > Gear::LANTERN && !cell.inside(grip.x + aim.x * reach, grip.y + aim.y * reach))
        grip = {grip.x - aim.x, grip.y - aim.y};

    for (int along = -shape.back; along <= shape.front; ++along) {
        const Point at{grip.x + aim.x * along, grip.y + aim.y * along};
        cell.set(at.x, at.y, shape.shaft[3]);
        cell.set(at.x + 1, at.y, shape.shaft[1]);
    }

    const Point tip{grip.x + aim.x * shape.front, grip.y + aim.y * shape.front};
    if (aim.y > 0) {
        end = upside_down(end);
        joint.y = end.height() - 1 - joint.y;
    }
    if (aim.x < 0 || (aim.x == 0 && outward < 0)) {
        end = end.mirrored();
        joint.x = end.width() - 1 - joint.x - (aim.x == 0);  // an upright shaft is two pixels wide
    }
    cell.draw(end, tip.x - joint.x, tip.y - joint.y);
    if (gear == Gear::ROD) paint_fishing_line(cell, tip + Point{aim.x != 0 ? 0 : outward < 0 ? -1 : 2, 0});
}

const Drawing BOW{
    "W3...",
    "W43..",
    "W.43.",
    "W..3.",
    "W..43",
    "W...3",
    "W...3",
    "W...1",
    "W...1",
    "W...3",
    "W...3",
    "W..33",
    "W..3.",
    "W.32.",
    "W32..",
    "W2...",
};

const Drawing BOW_EDGE{"4.", "43", "43", ".3", ".3", ".3", ".3", ".1", ".1", ".3", ".3", ".3", ".2", "32", "32", "3."};

const Drawing LANTERN{
    "..00..",
    ".0..0.",
    ".0110.",
    "0deed0",
    "0eEEd0",
    "0deed0",
    ".0110.",
};

Hold hold_of(const Pose& pose, Gear gear) {
    const int outward = pose.view == View::FRONT ? -1 : 1;
    if (pose.aim != Point{}) return {hand(pose, '@'), pose.aim, outward};

    // Walking: long things stand upright beside the body, in profile before it; blades and the lantern point down.
    if (gear <= Gear::LANTERN) return {hand(pose, pose.turned ? '&' : '@'), {outward, 1}, outward};
    if (pose.view == View::SIDE) return {{pose.head.x + 15, waist_row(pose) - 2}, {0, -1}, outward, true};
    return {hand(pose, '@') + Point{outward < 0 ? -2 : 1, 0}, {0, -1}, outward};
}

// Poses at work name the hands as they are; a walker who is shown mirrored has them the other way round.
Point left_hand(const Pose& pose) { return hand(pose, pose.turned && pose.aim == Point{} ? '@' : '&'); }

Layer in_hand(Gear gear, const std::optional<Dye>& dye, const Ramp& skin) {
    return [=](const Pose& pose) {
        const Hold hold = hold_of(pose, gear);
        const Point grip = hold.grip;
        Canvas cell(CELL, CELL);
        if (gear == Gear::BOW) {
            // In profile it is bent away from its bearer; from the front one sees its edge.
            const bool side = pose.view == View::SIDE;
            cell.sketch(grip.x - (side ? 2 : 1), grip.y - 8, side ? BOW : BOW_EDGE,
                        [](char letter) { return letter == 'W' ? SNOW[1] : WOOD[letter - '0']; });
        } else if (gear == Gear::LANTERN) {
            cell.sketch(grip.x - 3, grip.y + 1, LANTERN, [](char letter) {
                return letter == 'E' ? GOLD[4] : letter >= 'a' ? GOLD[letter - 'a' - 1] : STONE[letter - '0'];
            });
        } else {
            paint_gear(cell, gear, dye, hold);
        }
        cell.rect(0, GROUND + 1, CELL, CELL, CLEAR);  // nothing reaches below the soles: shadows start there
        cell = with_hole(cell, paint_body(pose, {{Part::HAND, skin}}));  // fingers close over what they hold
        if (hold.far_fist)
            cell.sketch(grip.x - 2, grip.y - 1, {"0000", "0330", "0220", ".00."},
                        [&](char letter) { return skin[letter - '0']; });
        return cell;
    };
}

}  // namespace

Layer held(Gear gear, const Ramp& skin) { return in_hand(gear, {}, skin); }
Layer held(Gear gear, const Dye& dye, const Ramp& skin) { return in_hand(gear, dye, skin); }

Layer on_left_arm(const Views& views, const Dye& dye) {
    return [=](const Pose& pose) {
        // In profile the far arm carries it a little ahead of the body, which hides the rest.
        const bool far = pose.view == View::SIDE && !pose.turned;
        return paint_views(pose, views, left_hand(pose) + Point{far ? 4 : 0, 0}, dye);
    };
}

Layer left_dagger(const Dye& dye) {
    return [=](const Pose& pose) {
        Canvas cell(CELL, CELL);
        const int outward = pose.view == View::BACK ? -1 : 1;
        paint_gear(cell, Gear::DAGGER, dye, {left_hand(pose), {outward, 1}, outward});
        cell.rect(0, GROUND + 1, CELL, CELL, CLEAR);
        return with_hole(cell, paint_body(pose, {{Part::HAND, SKIN}}));
    };
}

}  // namespace people
