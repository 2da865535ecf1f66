/*
 * Fills a pilgrim's bags by keys: he walks up to nodes and strikes them, then picks recipes from a
 * station's menu. Whether a step has worked is read from the count in his belongings, and Stuck is
 * thrown when that count falls short. The day gathers first and crafts afterwards, since what is
 * made draws on what was gathered.
 */
#include "pilgrim/craftsman.h"

#include <fmt/format.h>

#include "panels/professions/recipe_list.h"

namespace qm {
namespace {

constexpr int MOST_TRIES = 300;
constexpr auto SWING = 2500ms;

} // namespace

asio::awaitable<void> Craftsman::work_a_day() {
    for (const char* tool : {"Beginner Pickaxe", "Sturdy Axe", "Smithing Hammer", "Crafting Kit"}) {
        shopper_.keeps.insert(tool);
        co_await shopper_.stock_up(tool, 1, 0);
    }
    co_await gather("Woodcutting", "Pine Log", 3);
    co_await gather("Mining", "Copper Ore", 3);
    co_await craft("Crafting", "Charcoal", 1);
    co_await craft("Smithing", "Copper Ingot", 1);
}

asio::awaitable<void> Craftsman::gather(std::string_view skill, std::string_view item, std::int64_t number) {
    const MapId town("wendlemoor");
    // A round spent waiting counts as a try, too: if no node is ever free, 300 rounds of 5 seconds
    // make at least 25 minutes before he gives up.
    for (int tries = 0; tries < MOST_TRIES && belongings_.count(item) < number; ++tries) {
        std::vector<Place> nodes = atlas_.nodes(skill, item);
        std::erase_if(nodes, [&](const Place& node) {
            return node.map != town || !body_.guest().play().world.nodes().is_free(node, body_.now());
        });
        if (nodes.empty()) {
            co_await body_.wait(5s);
            continue;
        }
        const Place here = body_.place();
        // Steps along x and y, walls left out: from (10, 10) a node at (13, 12) is 5 away.
        const auto way = [&](const Place& node) {
            return std::abs(node.tile.x - here.tile.x) + std::abs(node.tile.y - here.tile.y);
        };
        co_await traveller_.face(*std::ranges::min_element(nodes, {}, way));
        co_await body_.press(Key('e'));
        co_await body_.wait(SWING);
    }
    if (belongings_.count(item) < number) throw Stuck(fmt::format("in all that time there was no {} to be had", item));
}

asio::awaitable<void> Craftsman::craft(std::string_view skill, std::string_view item, int number) {
    const std::vector<Place> stations = atlas_.nodes(skill);
    if (stations.empty()) throw Stuck(fmt::format("there is no place for {}", skill));
    for (int made = 0; made < number; ++made) {
        // The list is walked through here first, to learn how often Down must be pressed in the
        // real menu. It is built anew for each piece, because the last one may have used up what
        // made a row craftable.
        RecipeList recipes(skill);
        recipes.judge(body_.me());
        const int count = static_cast<int>(recipes.rows().size());
        int steps = 0;
        const auto is_chosen = [&] {
            const RecipeList::Row& row = recipes.rows()[static_cast<std::size_t>(recipes.chosen())];
            return row.recipe->item == item && row.verdict == RecipeList::Verdict::craftable;
        };
        while (!is_chosen() && steps <= count) recipes.step(1), ++steps;
        if (!is_chosen()) throw Stuck(fmt::format("he can't make {}", item));
        const std::int64_t before = belongings_.count(item);
        co_await traveller_.face(stations.front());
        co_await body_.press(Key('e'));
        // The steps count from the top; 12 rows give 3 presses.
        co_await body_.press(Key::page_up, count / 5 + 1); // the menu opens where he left it
        co_await body_.press(Key::down, steps);
        co_await body_.press(Key::enter);
        if (belongings_.count(item) <= before) throw Stuck(fmt::format("no {} comes of it", item));
    }
}

} // namespace qm
