#include "shape.h"

#include <stdexcept>
#include <string>

#include "colours.h"

namespace items {

namespace {

const Shape SIGNS[] = {
    {"glint", WHOLE, {WHITE, GOLD, ROSE}, R"(
..e..
..@..
e@@@e
..@..
..e..)"},
    {"vanguard", WHOLE, {ROOF, GOLD, ROSE}, R"(
ddddd
d3d3d
d333d
cd3dc
.cdc.)"},
    {"arcanist", WHOLE, {NIGHT, GOLD, ROSE}, R"(
.343.
34e43
3eee3
33e33
.333.)"},
    {"sanctified", WHOLE, {WHITE, GOLD, ROSE}, R"(
.4d4.
44d44
ddddd
44d44
.4d4.)"},
    {"shadowstalker", WHOLE, {SHADOW, ROOF, ROSE}, R"(
.333.
3ddd3
de@ed
3ddd3
.333.)"},
    {"scout", WHOLE, {VENOM, GOLD, ROSE}, R"(
..444
.4434
44343
4343.
3....)"},
};

const Shape& find_shape(std::string_view name) {
    for (const std::span<const Shape> shapes :
         {blades(), staves_and_tools(), shields_and_books(), lanterns(), headgear(), bodywear(), gloves_and_boots(),
          legwear(), jewels(), food(), ores_and_wood(), beasts_and_cloth(), std::span<const Shape>(SIGNS)})
        for (const Shape& shape : shapes)
            if (shape.name == name) return shape;
    throw std::invalid_argument("no shape is called " + std::string(name));
}

}  // namespace

Canvas draw(const Look& look) {
    Shape shape = find_shape(look.shape);
    for (std::size_t i = 0; i < shape.colours.size(); ++i)
        shape.colours[i] = look.colours[i].value_or(shape.colours[i]);

    Canvas drawn = icon(shape, SIZE);
    if (!look.sign.empty()) {
        const Canvas sign = picture(find_shape(look.sign));
        Canvas corner(sign.width() + 2, sign.height() + 2);
        corner.draw(sign, 1, 1);
        corner.outline(INK);
        drawn.draw(corner, SIZE - corner.width(), SIZE - corner.height());
    }
    return drawn;
}

}  // namespace items
