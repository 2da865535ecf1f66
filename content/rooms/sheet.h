// The tileset of rooms and caves: pieces are painted when a map first asks for them.
#pragma once

#include <map>
#include <vector>

#include "maps/tileset.h"
#include "piece.h"

namespace rooms {

class Sheet : public maps::Tileset {
public:
    using Tileset::Tileset;

    // The cells of a piece, row by row; index -1 where nothing is painted.
    const std::vector<maps::Tile>& cells(const Piece& piece);

private:
    std::map<const Piece*, std::vector<maps::Tile>> pieces_;
};

}  // namespace rooms
