/*
 * Lays out the skill tree of a job class as a map of stars. Sections become branches and skills
 * become stars, prerequisites become edges, and the longest chain of edges before a star gives its
 * depth. Each branch is then set along its own spoke by depth and listing order, after which stars
 * that stand too close are pushed apart. Stars and branches refer to each other by index, so their
 * order must not change once they are collected. A separate search finds the next star in a given
 * direction.
 */
#include "rules/constellation.h"

#include <algorithm>
#include <limits>
#include <numbers>
#include <set>

#include "base/text.h"
#include "rules/constellation_spokes.h"

namespace qm {
namespace {

constexpr Spot CENTRE = Constellation::CENTRE;
constexpr double NEAR_BOUND = 0.04, FAR_BOUND = 0.96;

Spot within_bounds(Spot spot) {
    return {std::clamp(spot.x, NEAR_BOUND, FAR_BOUND), std::clamp(spot.y, NEAR_BOUND, FAR_BOUND)};
}

Spot pointing(double angle) { return {std::cos(angle), std::sin(angle)}; }

// From 0 to 1.
double part_of(std::uint32_t hash) { return (hash % 1024) / 1023.0; }

// ---- Stars and edges ------------------------------------------------------------------------------------------------

void collect_stars(Constellation& sky, const std::vector<std::string>& sections) {
    // Holding the empty id from the start makes nodes without an id drop out. A node listed in
    // several sections stays with the first.
    std::set<std::string> taken{""};
    for (const std::string& section : sections) {
        for (const SkillTreeNode* node : list_nodes(section)) {
            if (!taken.insert(node->id).second) continue;
            // A set, because the three names often come out alike once normalized, and called()
            // would otherwise return the star twice.
            const std::set keys{normalize_name(node->base_name), normalize_name(node->name), normalize_name(node->id)};
            for (const std::string& key : keys) {
                // The size is the index that this star gets from the push_back below, so the
                // aliases must be entered first.
                if (!key.empty()) sky.aliases.emplace(key, sky.stars.size());
            }
            sky.stars.push_back({*node, sky.branches.size(), CENTRE});
        }
        // Added even if the section brought no new star, so that branch numbers match section
        // numbers, on which constellation_of relies.
        sky.branches.push_back({section, std::nullopt, CENTRE});
    }
}

void link_stars(Constellation& sky) {
    const auto link = [&sky](Constellation::Edge edge) {
        if (edge.from != edge.to && std::ranges::count(sky.edges, edge) == 0) sky.edges.push_back(edge);
    };
    for (std::size_t star = 0; star < sky.stars.size(); ++star) {
        for (const std::string& name : sky.stars[star].node.prerequisite_names) {
            // One name may stand for several stars, and each of them is linked. A name that
            // matches none adds no edge.
            for (const std::size_t needed : sky.called(name)) link({needed, star});
        }
    }
    for (std::size_t star = 1; star < sky.stars.size(); ++star) {
        const bool follows = sky.stars[star - 1].branch == sky.stars[star].branch;
        // Only the star just before is linked, not all the earlier ones of the branch.
        if (follows && sky.stars[star].node.requires_all_previous) link({star - 1, star});
    }
}

// How many stars must be learned one after the other before each. The passes are counted because stars that require
// each other would sink for ever.
std::vector<int> depths_of(const Constellation& sky) {
    std::vector<Constellation::Edge> edges = sky.edges;
    // Going by target lets one pass carry depth through a whole chain when stars are listed after
    // what they need; other orders take more passes.
    std::ranges::stable_sort(edges, {}, &Constellation::Edge::to);
    std::vector<int> depths(sky.stars.size());
    bool changed = true;
    for (std::size_t pass = 0; changed && pass < 2 * sky.stars.size(); ++pass) {
        changed = false;
        for (const Constellation::Edge& edge : edges) {
            // Raising a star above each star it needs leaves the longest chain: with edges A-B,
            // B-C and A-C, C ends at depth 2, not 1.
            if (depths[edge.to] > depths[edge.from]) continue;
            depths[edge.to] = depths[edge.from] + 1;
            changed = true;
        }
    }
    return depths;
}

// ---- Places ---------------------------------------------------------------------------------------------------------

struct Measures {
    double span;       // the length of a spoke, at most
    double step;       // between stars that stand side by side
    double label_push; // from a spoke's end to its name
};

Measures measures_of(ConstellationMode mode, std::size_t sections) {
    // clang-format off
    constexpr Measures BY_MODE[] = {
        {0.56, 0.052, 0.16}, // cross
        {0.50, 0.049, 0.16}, // halo
        {0.58, 0.052, 0.16}, // spiral
        {0.54, 0.052, 0.16}, // crescent
        {0.56, 0.054, 0.17}, // fan
        {0.58, 0.044, 0.15}, // spear
        {0.53, 0.050, 0.16}, // diamond
        {0.52, 0.048, 0.16}, // ring
    };
    // clang-format on
    Measures measures = BY_MODE[static_cast<std::size_t>(mode)];
    if (sections > 10) measures = {measures.span * 0.98, measures.step * 0.97, measures.label_push};
    // Applies on top of the line before: with 15 sections a span of 0.56 becomes 0.56 * 0.98 *
    // 0.96, about 0.527.
    if (sections > 14) measures = {measures.span * 0.96, measures.step * 0.94, measures.label_push};
    return measures;
}

// How far it is from the centre to the bounds.
double ray_limit_from_center(double angle) {
    const Spot way = pointing(angle);
    // The bounds form a square, so the larger part of the direction meets its side first. This
    // holds only while CENTRE lies midway between the bounds. The divisor is never below about
    // 0.7.
    return (FAR_BOUND - CENTRE.x) / std::max(std::abs(way.x), std::abs(way.y));
}

// Stars of one depth make a tier and stand side by side. Returns the branch's stars from the innermost tier outwards.
std::vector<std::size_t> place_branch(Constellation& sky, std::size_t branch, const Spoke& spoke,
                                      const Measures& measures, const std::vector<int>& depths) {
    std::vector<std::size_t> stars;
    for (std::size_t star = 0; star < sky.stars.size(); ++star) {
        if (sky.stars[star].branch == branch) stars.push_back(star);
    }
    if (stars.empty()) return stars;
    // Taken before the sort, while the front is still the star listed first; `late` below is
    // counted from it.
    const std::size_t first = stars.front();
    const auto depth_of = [&depths](std::size_t star) { return depths[star]; };
    std::ranges::stable_sort(stars, {}, depth_of);
    const int least_depth = depths[stars.front()];
    // At least 1 here and in the next line, so that a branch with a single tier or a single star
    // does not divide by 0.
    const double depth_range = std::max(1, depths[stars.back()] - least_depth);
    const double order_range = std::max(1.0, double(stars.size() - 1));
    const double limit = ray_limit_from_center(spoke.angle);
    // Kept short enough to end 0.02 inside the bounds, but never below 0.15; within_bounds catches
    // what then sticks out.
    const double span = std::min(measures.span * spoke.stretch, std::max(0.15, limit - spoke.root_r - 0.02));

    for (auto star = stars.begin(); star != stars.end(); ++star) {
        const auto tier = std::ranges::equal_range(stars, depths[*star], {}, depth_of);
        // Counts from the middle of the tier: three stars get -1, 0 and 1, two get -0.5 and 0.5.
        const double beside = double(tier.size() - 1), from_middle = double(star - tier.begin()) - beside / 2;
        const double deep = (depths[*star] - least_depth) / depth_range, late = double(*star - first) / order_range;
        // Fuller tiers get wider gaps: three stars give a factor of 1.88, and from five on it
        // stays at 2.6. Tiers near the root are widened by a further 1.34.
        const double step = measures.step * spoke.spread * std::min(2.6, 1 + beside * 0.44) * (deep < 0.35 ? 1.34 : 1);
        const std::uint32_t hash = fnv1a(sky.stars[*star].node.id);

        const Spot way = pointing(spoke.angle + spoke.curve * (deep * 0.4 + late * 0.6));
        // Depth alone brings a star to 0.45 of the span and listing order to 0.95, so a branch
        // without prerequisites still stretches out. The small shift comes from the id's hash, so
        // it is the same on each run; the other axis uses different bits of it.
        const double outwards = spoke.root_r + std::max(deep * 0.45, late * 0.95) * span +
                                from_middle * 0.018 * std::max(0.9, spoke.spread) + (part_of(hash / 1024) - 0.5) * 0.01;
        const double aside = from_middle * step + (part_of(hash) - 0.5) * 0.012;
        sky.stars[*star].place = within_bounds(CENTRE + way * outwards + way.sideways() * aside);
    }

    const double reach =
        std::max(spoke.root_r + 0.06, std::min(limit - 0.02, spoke.root_r + span + measures.label_push));
    sky.branches[branch].label = within_bounds(CENTRE + pointing(spoke.angle) * reach);
    sky.branches[branch].root = stars.front();
    return stars;
}

// ---- Keeping them apart ---------------------------------------------------------------------------------------------

bool is_root(const Constellation& sky, std::size_t star) { return sky.branches[sky.stars[star].branch].root == star; }

// What each star gets from those that are closer than `least`; nothing when none is.
std::vector<Spot> pushes_in(const Constellation& sky, const std::vector<std::size_t>& order, double least) {
    std::vector<Spot> pushes;
    for (auto a = order.begin(); a != order.end(); ++a) {
        for (auto b = a + 1; b != order.end(); ++b) {
            const Constellation::Star &one = sky.stars[*a], &other = sky.stars[*b];
            Spot between = other.place - one.place;
            const double squared = between.x * between.x + between.y * between.y;
            if (squared >= least * least) continue;
            // Stars on the same spot have no direction between them and would cause a division by
            // 0. Their ids give a fixed direction instead.
            if (squared <= 1e-9) {
                between = pointing(part_of(fnv1a(one.node.id + "|" + other.node.id)) * 2 * std::numbers::pi) * 0.001;
            }
            const double overlap = (least - between.length()) * (one.branch == other.branch ? 0.96 : 1.08);
            // Each star takes half of the overlap. With `least` 0.056 and a distance of 0.036 in
            // one branch, the overlap is 0.02 * 0.96 = 0.0192, so each moves 0.0096, and a root
            // 0.7 of that.
            const Spot push = between * (overlap / 2 / between.length());
            pushes.resize(sky.stars.size());
            pushes[*a] = pushes[*a] - push * (is_root(sky, *a) ? 0.7 : 1);
            pushes[*b] = pushes[*b] + push * (is_root(sky, *b) ? 0.7 : 1);
        }
    }
    return pushes;
}

// Each star hangs on a spring from where its spoke wants it, so the shape stays.
void relieve_overlap(Constellation& sky, const std::vector<std::size_t>& order) {
    constexpr int MOST_PASSES = 24;
    const std::size_t sections = sky.branches.size();
    const double least = (sections <= 5 ? 0.062 : sections >= 10 ? 0.052 : 0.056) * (order.size() >= 70 ? 0.94 : 1);
    std::vector<Spot> wanted;
    for (const Constellation::Star& star : sky.stars) wanted.push_back(star.place);
    for (int pass = 0; pass < MOST_PASSES; ++pass) {
        // All pushes are worked out before any star moves, so the result of a pass does not hang
        // on who moves first.
        const std::vector<Spot> pushes = pushes_in(sky, order, least);
        // A layout without overlap is left exactly as it was placed. Otherwise the pass limit ends
        // the loop, and some overlap may remain.
        if (pushes.empty()) return;
        for (const std::size_t star : order) {
            const Spot pushed = sky.stars[star].place + pushes[star];
            sky.stars[star].place = within_bounds(pushed + (wanted[star] - pushed) * (is_root(sky, star) ? 0.1 : 0.08));
        }
    }
}

} // namespace

bool Constellation::are_linked(std::size_t a, std::size_t b) const {
    return std::ranges::any_of(edges, [&](const Edge& edge) { return edge == Edge{a, b} || edge == Edge{b, a}; });
}

std::vector<std::size_t> Constellation::called(std::string_view name) const {
    std::vector<std::size_t> found;
    const auto [first, end] = aliases.equal_range(normalize_name(name));
    for (auto alias = first; alias != end; ++alias) found.push_back(alias->second);
    return found;
}

Constellation constellation_of(std::string_view jobclass) {
    const std::vector<std::string> sections = sections_for_jobclass(jobclass);
    Constellation sky;
    collect_stars(sky, sections);
    link_stars(sky);

    const ConstellationMode mode = constellation_mode(jobclass);
    const std::vector<Spoke> spokes = spokes_for(mode, sections);
    const std::vector<int> depths = depths_of(sky);
    std::vector<std::size_t> order;
    // Every branch must be placed before the overlap is relieved, since that step takes the places
    // it finds as the wanted ones. The spokes are matched to the sections by index.
    for (std::size_t branch = 0; branch < sections.size(); ++branch) {
        const auto placed = place_branch(sky, branch, spokes[branch], measures_of(mode, sections.size()), depths);
        order.insert(order.end(), placed.begin(), placed.end());
    }
    relieve_overlap(sky, order);
    return sky;
}

std::size_t star_towards(const Constellation& sky, std::size_t from, Spot way) {
    constexpr double LEAST_ALIGNMENT = 0.2, COST_OF_DISTANCE = 0.55, WORTH_OF_A_LINK = 0.2;
    std::size_t best = from;
    double best_score = std::numeric_limits<double>::lowest();
    for (std::size_t star = 0; star < sky.stars.size(); ++star) {
        const Spot between = sky.stars[star].place - sky.stars[from].place;
        const double ahead = between.x * way.x + between.y * way.y, distance = between.length();
        // Also skips the starting star, whose distance of 0 must not reach the division. `way` has
        // to be of length 1 for the quotient to be a cosine; 0.2 admits about 78 degrees to either
        // side.
        if (ahead <= 0.001 || ahead / distance < LEAST_ALIGNMENT) continue;
        // A star straight ahead at 0.4 scores 1 - 0.22 = 0.78. One at 0.1 with an alignment of 0.8
        // scores 0.745, but 0.945 if it is linked, and then wins. On a tie the lower index stays,
        // and with no candidate `from` itself is returned.
        const double score =
            ahead / distance - COST_OF_DISTANCE * distance + (sky.are_linked(from, star) ? WORTH_OF_A_LINK : 0);
        if (score <= best_score) continue;
        best = star;
        best_score = score;
    }
    return best;
}

std::uint32_t fnv1a(std::string_view text) {
    std::uint32_t hash = 2166136261u;
    // The cast keeps bytes above 127 from being sign-extended where char is signed, so places
    // agree across platforms. The product is meant to wrap at 32 bits.
    for (const char c : text) hash = (hash ^ static_cast<unsigned char>(c)) * 16777619u;
    return hash;
}

} // namespace qm
