// A whole map as one picture, put together and darkened as the game does it, at half its size: 16 pixels a tile.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "model/map_document.h"
#include "output/place.h"
#include "paint/canvas.h"

namespace look {

inline constexpr int TILE = 16;

// What the tileset files of a data folder show.
class Tilesets {
public:
    explicit Tilesets(const output::Files& data) : data_(data) {}
    paint::Canvas cell(std::string_view tileset, std::int64_t index);

private:
    const output::Files& data_;
    std::map<std::string, paint::Canvas, std::less<>> sheets_;
};

enum class Sky {
    DAY,
    NIGHT,
    CAVE // darker than any night
};

// Somebody who stands on a tile; he carries a lantern.
struct Person {
    paint::Canvas picture;
    int x, y;
};

paint::Canvas map_picture(const qm::MapDocument& map, Tilesets& tilesets, const std::vector<Person>& people, Sky sky);

} // namespace look
