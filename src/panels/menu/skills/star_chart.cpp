#include "panels/menu/skills/star_chart.h"

#include "panels/menu/skills/star_labels.h"

namespace qm {
namespace {

using Star = StarChart::Star;

// From so many lines on, those that don't matter lose their spokes; their colours and links; and their size.
constexpr int NO_SPOKES = 6, DIMMED = 7, SHRUNK = 8;
constexpr Rgb LIT{220, 238, 255};

Point on_screen(const Rect& inner, Spot spot) {
    return {int(inner.x + spot.x * inner.w), int(inner.y + spot.y * inner.h)};
}

void place_stars(StarChart& chart, const Constellation& sky) {
    const Outlook& outlook = chart.outlook;
    for (const Constellation::Branch& branch : sky.branches) {
        chart.branches.push_back({on_screen(chart.inner, branch.label)});
    }
    for (const Constellation::Star& source : sky.stars) {
        const std::size_t index = chart.stars.size();
        const Star star{.at = on_screen(chart.inner, source.place),
                        .rank = outlook.ranks[source.node.id],
                        .buyable = prerequisites_met(source.node, outlook.ranks).met,
                        .selected = index == outlook.selected,
                        .hovered = index == outlook.hovered,
                        .neighbour = sky.are_linked(index, outlook.selected)};
        chart.stars.push_back(star);
        if (star.selected) chart.branches[source.branch].selected = true;
        if (star.rank > 0) chart.branches[source.branch].active = true;
    }
}

StarLook look_of(const Star& star, const SkillTreeNode& node, std::int64_t points) {
    if (star.rank > 0) return star.rank >= node.max_ranks ? StarLook::mastered : StarLook::ranked;
    if (!star.buyable) return StarLook::locked;
    return points >= price_of(node, star.rank) ? StarLook::affordable : StarLook::too_dear;
}

void light_stars(StarChart& chart, const Constellation& sky) {
    for (std::size_t i = 0; i < chart.stars.size(); ++i) {
        Star& star = chart.stars[i];
        const bool fades = !star.neighbour && !chart.branches[sky.stars[i].branch].matters();
        star.look = look_of(star, sky.stars[i].node, chart.outlook.points);
        const bool shrunk = fades && chart.line_count() >= SHRUNK;
        if (fades && chart.line_count() >= DIMMED) star.look = StarLook::dimmed;
        star.radius = shrunk ? 6 : star.selected ? 11 : star.hovered ? 10 : star.neighbour ? 9 : 8;
    }
}

void join_to_hub(StarChart& chart, const Constellation& sky) {
    constexpr Rgb BED{26, 34, 52};
    for (std::size_t i = 0; i < chart.branches.size(); ++i) {
        if (!sky.branches[i].root) continue;
        const StarChart::Branch& branch = chart.branches[i];
        if (branch.matters() || chart.line_count() < NO_SPOKES) {
            chart.spokes.push_back({chart.hub, branch.end, branch.selected ? Rgb{52, 76, 116} : Rgb{22, 36, 62}});
        }
        if (branch.matters() || chart.line_count() < DIMMED) {
            const Star& root = chart.stars[*sky.branches[i].root];
            chart.links.push_back(
                {chart.hub, root.at, root.selected ? LIT : Rgb{92, 126, 182}, BED, 1 + root.selected});
        }
    }
}

void join_stars(StarChart& chart, const Constellation& sky, const Constellation::Edge& edge) {
    constexpr Rgb BED{28, 36, 54};
    const Star &from = chart.stars[edge.from], &to = chart.stars[edge.to];
    const auto add = [&](Rgb colour, int width) { chart.links.push_back({from.at, to.at, colour, BED, width}); };
    const bool learned = from.rank > 0 && to.rank > 0;
    const std::size_t branch = sky.stars[edge.from].branch;

    if (from.selected || to.selected) return add(LIT, 2);
    if (branch != sky.stars[edge.to].branch) {
        if (learned) add({122, 156, 204}, 2);
        return;
    }
    if (learned) return add({175, 225, 255}, 2);
    if (from.rank > 0 && to.buyable) return add({120, 172, 228}, 2);
    if (chart.branches[branch].matters() || chart.line_count() < DIMMED) add({66, 86, 124}, 1);
}

} // namespace

StarChart chart_of(const Constellation& sky, const Outlook& outlook, const Font& font) {
    StarChart chart{.outlook = outlook, .inner = outlook.tree.inset(26, 18)};
    chart.hub = on_screen(chart.inner, Constellation::HUB);
    place_stars(chart, sky);
    light_stars(chart, sky);
    join_to_hub(chart, sky);
    for (const Constellation::Edge& edge : sky.edges) join_stars(chart, sky, edge);
    write_names(chart, sky, font);
    return chart;
}

std::int64_t price_of(const SkillTreeNode& node, std::int64_t rank) {
    return std::max<std::int64_t>(1, next_rank_cost(node, rank));
}

} // namespace qm
