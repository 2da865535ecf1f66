#pragma once

#include <string>
#include <vector>

#include "engine/canvas.h"
#include "panels/menu/skills/star_chart.h"

namespace qm {

struct Typefaces;

// What stands below the tree about the selected star: what it requires, whether it can be bought, and then what it
// does.
class StarDetails {
public:
    // For a room that is `width` wide.
    StarDetails(const Constellation& sky, const Outlook& outlook, const Typefaces& type, int width);

    // The height with the first lines of the description.
    int least_height() const;
    // The furthest that the description can be scrolled in a room of this height.
    int last_scroll(int height) const;
    void draw(Canvas& canvas, const Rect& room, int scroll) const;

private:
    struct Line {
        std::string text;
        const Font* font;
        Rgb colour;
        int y;
    };

    void add_line(const Font& font, std::string_view text, Rgb colour, int gap);
    void add_list(std::string_view title, const std::vector<std::string>& entries, Rgb colour);
    void add_state(const SkillTreeNode& node, const Outlook& outlook, std::vector<std::string> missing);
    int step() const;
    int description_rows(int height) const;

    const Font& small_;
    int width_;
    std::vector<Line> lines_;
    int box_top_; // below the lines
    std::vector<std::string> description_;
};

} // namespace qm
