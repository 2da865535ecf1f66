/*
 * Checks changes to a bag that is kept as a JSON array, where an item may be a stack with a
 * quantity, a bare item object or just a name. Each test gathers differences in a BagChanges,
 * applies them to a bag and compares the text written from it, so the order and the untouched
 * entries count as well. The tests need no player and no server.
 */
#include "characters/stored_bag.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

TEST(StoredBag, EveryShapeOfEntryIsFoundAndAllElseIsLeftAlone) {
    struct Case {
        const char *what, *before;
        std::int64_t difference;
        const char* after;
    };
    const json::object ore{{"name", "Iron Ore"}, {"price", 7}};
    // In the first case 3 pieces go from stacks of 2 and 2: the first entry is used up and
    // vanishes, the second keeps 1, and the 7 between them stays where it was.
    for (const Case& c : {
             Case{"stacks go in their order",
                  R"([{"item":{"name":"Iron Ore"},"quantity":2},7,{"item":"iron_ore","quantity":2}])", -3,
                  R"([7,{"item":"iron_ore","quantity":1}])"},
             Case{"more than there is", R"(["IRONORE",{"item":"Rope"}])", -5, R"([{"item":"Rope"}])"},
             Case{"a stack keeps its item", R"([{"item":{"name":"iron ore","odd":1},"quantity":2}])", 1,
                  R"([{"item":{"name":"iron ore","odd":1},"quantity":3}])"},
             Case{"a named stack takes the new one", R"([{"item":"Iron Ore","quantity":1},null])", 1,
                  R"([{"item":{"name":"Iron Ore","price":7},"quantity":2},null])"},
             Case{"a bare item is one piece", R"([{"name":"Iron Ore","type":"material"}])", 2,
                  R"([{"name":"Iron Ore","type":"material","quantity":3}])"},
             Case{"a new stack comes last", R"(["Rope"])", 2,
                  R"(["Rope",{"item":{"name":"Iron Ore","price":7},"quantity":2}])"},
         }) {
        json::array bag = parse_json(c.before).as_array();
        const std::int64_t held = count_in_bag(bag, "iron_ore");
        BagChanges changes;
        changes.add(ore, c.difference);
        changes.apply(bag);
        EXPECT_EQ(write_json(bag), c.after) << c.what;
        // Spaces, underscores and case make no difference to a name. Taking 5 where 1 is held
        // leaves 0, not -4.
        EXPECT_EQ(count_in_bag(bag, " IRON ORE"), std::max<std::int64_t>(0, held + c.difference)) << c.what;
        EXPECT_EQ(count_in_bag(bag, "_"), 0) << c.what;
    }
}

TEST(StoredBag, WhatGoesOutMustBeThereByThen) {
    const json::object ore{{"name", "Iron Ore"}}, rope{{"name", "Rope"}};
    // The bag holds 2. Adding 1 and then taking 3 fits, but taking 3 first does not, though the
    // sums are equal.
    for (const auto& [first, second, fits] : {std::tuple{1, -3, true}, {-3, 1, false}, {-2, -1, false}}) {
        json::array bag{json::object{{"item", ore}, {"quantity", 2}}, "Gem"};
        BagChanges changes;
        for (const int quantity : {first, second}) {
            changes.add(ore, quantity);
            changes.add(rope, 1);
        }
        EXPECT_EQ(changes.fit(bag), fits) << first << ' ' << second;
        // Applied even where it didn't fit: the ore is gone in each case, and the two single ropes
        // have become one stack of 2.
        changes.apply(bag);
        EXPECT_EQ(write_json(bag), R"(["Gem",{"item":{"name":"Rope"},"quantity":2}])");
    }
}

} // namespace
} // namespace qm
