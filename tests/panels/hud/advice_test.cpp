/*
 * Checks which advice the status line gives a player who walks out to route1, judged by the
 * weapons in her bag. A row of the table pairs a bag with part of the expected text, and the bag
 * is filled as she joins, before she travels.
 */
#include <gmock/gmock.h>

#include "model/item_catalogue.h"
#include "play/play.h"
#include "tools/playground.h"

namespace qm {
namespace {

// He leaves the town for the first time, with nothing in his hands.
TEST(Advice, WhoHasBoughtAWeaponIsNotSentToBuyAnother) {
    struct Case {
        std::vector<std::string_view> bag;
        std::string_view told;
    };
    for (const Case& c : {
             Case{{"Potion", "Ripped Shirt"}, "You have no weapon yet! Brod in town sells them."},
             Case{{"Iron Longsword", "Potion", "Worn Spear", "Short Bow"},
                  "Your Worn Spear is still in your bag! Menu > Inventory: put it on."},
             Case{{"Steel Broadsword", "Iron Longsword", "Oak Wand"},
                  "You can hold your Iron Longsword from level 6 on."},
         }) {
        Playground ground;
        Guest& ann = ground.join("Ann", [&](Player& her) {
            // Emptied first, so that the row alone decides what she owns.
            her.inventory.stacks.clear();
            for (const std::string_view name : c.bag) her.inventory.add(*find_item(name));
        });
        ann.go_to("route1", {20, 18});
        EXPECT_THAT(std::string(ann.play().status().text), testing::HasSubstr(c.told));
    }
}

} // namespace
} // namespace qm
