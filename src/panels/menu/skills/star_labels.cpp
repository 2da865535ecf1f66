/*
 * Finds places for names greedily: a name tries a fixed series of places, takes the first free one
 * and from then on blocks it for those that follow. Nothing is moved afterwards, so the order of
 * the calls is the order of precedence. Stars are first filtered and ranked by how crowded they
 * are and how much they matter; branch names search in rings around the end of their branch. The
 * chart's stars, hub and branches must be final before this starts, and its stars and branches
 * must match those of the constellation index by index.
 */
#include "panels/menu/skills/star_labels.h"

#include <array>
#include <numbers>

#include "base/numbers.h"
#include "base/text.h"
#include "engine/font.h"

namespace qm {
namespace {

using Label = StarChart::Label;
using Star = StarChart::Star;

Spot spot_of(Point point) { return {double(point.x), double(point.y)}; }
double distance(Point a, Point b) { return spot_of(a - b).length(); }

// A direction of length 1: with the hub at (100, 100), the point (103, 104) gives (0.6, 0.8). A
// point on the hub itself has no direction and would divide by zero, so it gets straight down.
Spot outwards(const StarChart& chart, Point at) {
    return at == chart.hub ? Spot{0, 1} : spot_of(at - chart.hub) * (1 / distance(at, chart.hub));
}

// ---- Room -----------------------------------------------------------------------------------------------------------

bool is_free(const Rect& box, const StarChart& chart) {
    const auto under_name = [&](const Label& other) { return !box.inset(-2, -1).cut(other.box).empty(); };
    const auto under_star = [&](const Star& star) {
        // The square that a star claims doesn't depend on its radius.
        const int side = star.selected ? 32 : 24;
        return !box.inset(-1).cut(centred({side, side}, star.at)).empty();
    };
    return std::ranges::none_of(chart.stars, under_star) && std::ranges::none_of(chart.tags, under_name) &&
           std::ranges::none_of(chart.labels, under_name);
}

// A name that looks for its place.
struct Name {
    // `size` must stay declared before `label`: members are initialised in that order, and the
    // words have to be measured before they are moved away.
    Name(std::string words, bool is_selected, const Font& font)
        : size{font.width(words), font.height()}, label{.text = std::move(words), .selected = is_selected} {}

    // Puts the upper left of the name's text at `corner`, as far as that is within the tree. Says whether the place is
    // free.
    bool put(Spot corner, const StarChart& chart) {
        const Rect& tree = chart.outlook.tree;
        // With these margins the box, which is larger than the text, stays 3 pixels inside the
        // tree on each side. The label keeps the last place tried even if it was taken, so it may
        // be used only after a true result.
        label.at = {bound(int(corner.x), tree.x + 7, tree.right() - size.w - 7),
                    bound(int(corner.y), tree.y + 4, tree.bottom() - size.h - 6)};
        label.box = {label.at.x - 4, label.at.y - 1, size.w + 8, size.h + 4};
        return is_free(label.box, chart);
    }

    // Tries places in ever wider rings, each beginning in the direction `out`.
    bool put_around(Spot middle, Spot out, int reach, const StarChart& chart) {
        constexpr int RING = 6, PLACES = 16;
        for (int radius = 0; radius <= reach; radius += RING) {
            for (int i = 1; i <= PLACES; ++i) {
                // The whole-number i / 2 makes the places alternate around `out` in steps of 22.5
                // degrees: 0, 22.5, -22.5, 45 and so on up to 180. So within a ring the places
                // nearest to the outward direction are tried first.
                const double turn = (i / 2) * (i % 2 ? -2 : 2) * std::numbers::pi / PLACES;
                const Spot way = out * std::cos(turn) + out.sideways() * std::sin(turn);
                if (put(middle + way * radius - Spot{size.w / 2.0, size.h / 2.0}, chart)) return true;
            }
        }
        return false;
    }

    Size size;
    Label label;
};

// ---- Branches -------------------------------------------------------------------------------------------------------

// Where a branch's name is too long, its kind is left out first: "Lightning Line" and "Lightning/Ice Combo" must not
// both be "Lightning..".
std::string fit_tab_label(const Font& font, std::string_view name, int width) {
    std::string_view text = trim(name);
    if (font.width(text) <= width) return std::string(text);
    for (const std::string_view kind : {" Line", " Combo"}) {
        if (text.ends_with(kind)) text.remove_suffix(kind.size());
    }
    if (font.width(text) <= width) return std::string(text);
    // The count of bytes is at least the count of characters, so the first cut loses nothing but
    // gains the dots; then one character less is tried each time.
    for (std::size_t letters = text.size(); letters > 0; --letters) {
        const std::string cut = std::string(first_characters(text, letters)) + "..";
        if (font.width(cut) <= width) return cut;
    }
    return "..";
}

void add_tag(StarChart& chart, const StarChart::Branch& branch, std::string_view title, const Font& font) {
    constexpr int REACH = 72;
    Name name(fit_tab_label(font, title, branch.selected ? 132 : 108), branch.selected, font);
    const Spot out = outwards(chart, branch.end), beyond = spot_of(branch.end) + out * (branch.selected ? 20 : 14);
    if (name.put_around(beyond, out, REACH, chart)) chart.tags.push_back(name.label);
}

// ---- Stars ----------------------------------------------------------------------------------------------------------

struct Candidate {
    // Points into the chart's stars, which therefore must not grow or move while candidates are in
    // use. Adding tags and labels leaves them alone.
    const Star* star;
    std::string text;
    int priority;
};

// The star is told from the others by its address, so it must be the one in the chart and not a
// copy. Another star at the very same point does count.
int crowd_around(const StarChart& chart, const Star& star) {
    const int reach = chart.line_count() <= 6 ? 30 : 38;
    return int(std::ranges::count_if(
        chart.stars, [&](const Star& other) { return &other != &star && distance(other.at, star.at) <= reach; }));
}

// The order of the tests matters. A star with a rank is named with three others around it, but not
// with four unless it is a neighbour. Being a neighbour only lifts some of the bars: without a
// rank it can still fail for its branch or for standing too near the hub.
bool deserves_label(const StarChart& chart, const Star& star, bool in_selected_branch, bool dense, int crowd) {
    if (star.selected) return true;
    if (crowd >= 4 && !star.neighbour) return false;
    if (star.rank > 0) return true;
    if ((dense || chart.line_count() >= 6) && !star.neighbour) return false;
    if (!in_selected_branch && (chart.line_count() >= 8 || crowd >= 3)) return false;
    // For an inner area of 300 by 400 the least distance is 39.
    return distance(star.at, chart.hub) >= bound(0.13 * std::min(chart.inner.w, chart.inner.h), 26.0, 72.0);
}

int priority_of(const Star& star, bool in_selected_branch) {
    if (star.neighbour) return 820;
    if (star.rank > 0) return in_selected_branch ? 720 : 620;
    return in_selected_branch ? 520 : 220;
}

std::string shortened(std::string_view name, std::size_t longest) {
    if (name.empty()) return "Node";
    // An equal size means that nothing was cut off. Otherwise the dots count towards the limit: at
    // 12, "Chain Lightning" becomes "Chain Ligh..". `longest` must be at least 2, or the
    // subtraction wraps around.
    if (first_characters(name, longest).size() == name.size()) return std::string(name);
    return std::string(first_characters(name, longest - 2)) + "..";
}

std::vector<Candidate> candidates_in(const StarChart& chart, const Constellation& sky, const Font& font) {
    // With a line step of 18 a line needs 46 pixels, so eight lines in a height of 300, with 37.5
    // each, are dense.
    const bool dense = double(chart.inner.h) / chart.line_count() < font.line_step() + 28;
    std::vector<Candidate> candidates;
    for (std::size_t i = 0; i < chart.stars.size(); ++i) {
        const Star& star = chart.stars[i];
        const bool in_selected_branch = chart.branches[sky.stars[i].branch].selected;
        const int crowd = crowd_around(chart, star);
        if (!deserves_label(chart, star, in_selected_branch, dense, crowd)) continue;
        // Crowding can outweigh rank: a neighbour with four stars around it has 820 - 104 = 716
        // and comes after a lone ranked star of the selected branch with 720.
        candidates.push_back({&star, shortened(sky.stars[i].node.base_name, dense ? 12 : 16),
                              priority_of(star, in_selected_branch) - 26 * crowd});
    }
    std::ranges::stable_sort(candidates, std::greater{}, &Candidate::priority);
    return candidates;
}

// From a star's centre to the corner of its text, the best first: away from the hub, then on each of its sides.
std::array<Spot, 8> offsets_for(const Star& star, Spot out, Size text) {
    const int r = star.radius, base = r + (star.selected ? 19 : 13);
    const Spot fan = out.sideways() * (star.selected ? 11 : 8);
    // Centres the text on a point `by` pixels outwards, then steps back to its corner.
    const auto ahead = [&](int by) { return Spot{out.x * by - text.w / 2.0, out.y * (by - 1) - text.h / 2.0}; };
    return {ahead(base),
            ahead(base + 3) + fan,
            ahead(base + 3) - fan,
            spot_of({-text.w / 2, r + 7}),
            spot_of({-text.w / 2, -(r + text.h + 9)}),
            spot_of({r + 9, -text.h / 2}),
            spot_of({-(text.w + r + 9), -text.h / 2}),
            ahead(base + 7)};
}

void add_label(StarChart& chart, const Candidate& candidate, const Font& font) {
    constexpr int REACH = 240; // for the selected star, which must have its name even in the thick of a crowd
    const Star& star = *candidate.star;
    const Spot centre = spot_of(star.at), out = outwards(chart, star.at);
    Name name(candidate.text, star.selected, font);
    const auto fits = [&](Spot offset) { return name.put(centre + offset, chart); };
    // The search stops at the first offset that fits, and `put` has then left the label there.
    // Going on would overwrite it.
    if (std::ranges::any_of(offsets_for(star, out, name.size), fits) ||
        (star.selected && name.put_around(centre, out, REACH, chart))) {
        chart.labels.push_back(name.label);
    }
}

} // namespace

void write_names(StarChart& chart, const Constellation& sky, const Font& font) {
    const std::vector<Candidate> candidates = candidates_in(chart, sky, font);
    for (const Candidate& candidate : candidates) {
        if (candidate.star->selected) add_label(chart, candidate, font);
    }
    for (std::size_t i = 0; i < chart.branches.size(); ++i) {
        // From eight lines on, only branches that matter are named, which leaves room for the
        // stars' names that follow.
        const bool is_named = sky.branches[i].root && (chart.line_count() < 8 || chart.branches[i].matters());
        if (is_named) add_tag(chart, chart.branches[i], sky.branches[i].name, font);
    }
    for (const Candidate& candidate : candidates) {
        if (!candidate.star->selected) add_label(chart, candidate, font);
    }
}

} // namespace qm
