// A class's skill tree as a sky: each section is a spoke around a common centre, each node a star on it. Places lie in
// the unit square, with y growing downwards, and depend on nothing that a player has learned.
#pragma once

#include <cmath>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "rules/skilltree_system.h"

namespace qm {

// A place in the sky, or the way from one to another.
struct Spot {
    double x = 0, y = 0;
    constexpr Spot operator+(Spot other) const { return {x + other.x, y + other.y}; }
    constexpr Spot operator-(Spot other) const { return {x - other.x, y - other.y}; }
    constexpr Spot operator*(double by) const { return {x * by, y * by}; }
    constexpr Spot sideways() const { return {-y, x}; }
    double length() const { return std::sqrt(x * x + y * y); }
};

// Stars and branches are named by their places in these lists.
struct Constellation {
    static constexpr Spot CENTRE{0.5, 0.5}, HUB{0.5, 0.52};

    struct Star {
        SkillTreeNode node;
        std::size_t branch = 0;
        Spot place;
    };
    struct Branch {
        std::string name;
        std::optional<std::size_t> root; // its innermost star, when it has any
        Spot label;
    };
    // Leads from the star that has to be learned first.
    struct Edge {
        std::size_t from, to;
        bool operator==(const Edge&) const = default;
    };

    std::vector<Star> stars; // branch by branch, in the order of the catalogue
    std::vector<Branch> branches;
    std::vector<Edge> edges;
    std::multimap<std::string, std::size_t> aliases; // each star by its base name, name and id, all normalised

    bool are_linked(std::size_t a, std::size_t b) const;
    // The stars that a prerequisite's name may mean.
    std::vector<std::size_t> called(std::string_view name) const;
};

// The sky of all the sections that the class sees. Every star is compared with every other many times over: keep the
// result.
Constellation constellation_of(std::string_view jobclass);

// Where an arrow key leads: to a star that lies that way, is near, and best of all linked. Without one it is `from`.
// The `way` is one unit long.
std::size_t star_towards(const Constellation& sky, std::size_t from, Spot way);

// A number for a text, the same on every machine: the chance that scatters stars.
std::uint32_t fnv1a(std::string_view text);

} // namespace qm
