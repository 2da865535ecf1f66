// Shops, nodes and workshops together, as a new player meets them.
#include "panels/professions/recipe_list.h"
#include "panels/professions/workers.h"
#include "tools/altered_data.h"

namespace qm {
namespace {

// The order matters, since each key acts on what the one before it opened or chose.
void press(Guest& guest, std::initializer_list<Key> keys) {
    for (const Key key : keys) guest.press(key);
}

// Keeps a list of its own beside the panel's and steps both together until the wanted product is
// chosen. This works only while the panel opens on the same row and lists the same recipes in the
// same order.
void craft(Guest& guest, std::string_view workshop, std::string_view station, std::string_view skill,
           std::string_view product) {
    go_to_node(guest, workshop, station);
    guest.press(Key::enter);
    RecipeList list(skill);
    for (; list.rows().at(std::size_t(list.chosen())).recipe->item != product; list.step(1)) guest.press(Key::down);
    guest.press(Key::enter);
}

TEST(FirstDay, ByKeysAloneFromTheFirstToolToASoldIngot) {
    constexpr Tile GREEN{12, 6};
    // The nodes are planted before the playground is made, so that its world starts with them.
    const AlteredData data;
    data.plant({{{13, 6}, {{"skill", "Woodcutting"}, {"item", "Oak Log"}, {"min_level", 1}, {"respawn_ms", 1000}}},
                {{11, 6}, {{"skill", "Mining"}, {"item", "Copper Ore"}, {"min_level", 1}, {"respawn_ms", 1000}}}});
    Playground ground;
    Guest& ann = ground.join("Ann");
    ann.talk_to("Corl");
    press(ann, {Key::enter, Key::enter, Key::down, Key::enter, Key::down, Key::enter, Key::escape, Key::escape});
    ann.talk_to("Tilda");
    press(ann, {Key::enter, Key::enter, Key::escape, Key::escape});
    // What a new player owns. The price of each tool comes off, so the sum at the end does not
    // depend on the prices in the catalogue.
    std::int64_t gold = 500;
    for (const char* tool : {"Beginner Pickaxe", "Sturdy Axe", "Smithing Hammer", "Crafting Kit"}) {
        ASSERT_EQ(count_of(ann, tool), 1) << tool;
        gold -= catalogue_item(tool)->price;
    }

    // The green lies between both nodes, so turning is enough: two logs to the right, then three
    // ores to the left.
    for (const auto& [facing, times] : {std::pair{Direction::right, 2}, {Direction::left, 3}}) {
        ann.go_to("wendlemoor", GREEN, facing);
        for (int i = 0; i < times; ++i) {
            // Set before each try, because luck would otherwise decide how much she gathers.
            load_dice(ann, true);
            ann.press(Key('e'));
            ground.pass(6s);
        }
    }
    craft(ann, "wm_crafting", "crafting", "Crafting", "Charcoal");
    craft(ann, "wm_blacksmith", "smithing", "Smithing", "Copper Ingot");

    ann.talk_to("Corl");
    press(ann, {Key::down, Key::enter, Key::up, Key::enter}); // the newest thing is the last one
    EXPECT_TRUE(ann.shows("Sold Copper Ingot for"));
    // A copy, since it has to outlast the login that follows.
    const Player before = ann.me();
    ann.log_in_again();
    // The shop pays half the price for the ingot, and the charge for the tools must have survived
    // the login too.
    EXPECT_EQ(ann.me().gold, gold + catalogue_item("Copper Ingot")->price / 2);
    EXPECT_TRUE(ann.me().inventory == before.inventory);
    for (const char* skill : {"Woodcutting", "Mining", "Crafting", "Smithing"}) {
        EXPECT_GT(xp_of(ann, skill), 0) << skill;
        EXPECT_EQ(xp_of(ann, skill), before.professions.at(skill).xp) << skill;
    }
}

} // namespace
} // namespace qm
