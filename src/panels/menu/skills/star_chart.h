// A constellation as one player sees it at one moment, in pixels. The more lines a tree has, the more is left out or
// dimmed of those that he has neither begun nor chosen.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/color.h"
#include "engine/geometry.h"
#include "rules/constellation.h"

namespace qm {

class Font;

// All that a chart depends on.
struct Outlook {
    Rect tree;
    Tally ranks; // normalised
    std::int64_t points = 0;
    std::size_t selected = 0;
    std::optional<std::size_t> hovered;
    bool operator==(const Outlook&) const = default;
};

enum class StarLook { mastered, ranked, affordable, too_dear, locked, dimmed };

struct StarChart {
    struct Branch {
        Point end; // of its spoke
        bool selected = false;
        bool active = false; // one of its stars has a rank

        bool matters() const { return selected || active; }
    };
    struct Star {
        Point at;
        std::int64_t rank = 0;
        bool buyable = false, selected = false, hovered = false;
        bool neighbour = false; // of the selected one
        StarLook look = StarLook::locked;
        int radius = 0;
    };
    struct Line {
        Point from, to;
        Rgb colour;
        std::optional<Rgb> bed; // a dark line beneath it, one pixel wider than `width`
        int width = 1;
    };
    struct Label {
        std::string text;
        Point at;
        Rect box;
        bool selected = false;
    };

    Outlook outlook;
    Rect inner; // what the unit square becomes
    Point hub;
    std::vector<Branch> branches; // branches and stars are numbered as in the constellation
    std::vector<Star> stars;
    std::vector<Line> spokes, links;
    std::vector<Label> tags;   // of branches
    std::vector<Label> labels; // of stars

    int line_count() const { return static_cast<int>(branches.size()); }
};

// The sky has at least one star.
StarChart chart_of(const Constellation& sky, const Outlook& outlook, const Font& font);

// The skill points that a star's next rank takes: at least one.
std::int64_t price_of(const SkillTreeNode& node, std::int64_t rank);

} // namespace qm
