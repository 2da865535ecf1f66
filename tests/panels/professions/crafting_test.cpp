/*
 * Checks the recipe list by itself and the crafting menu that shows it at the workplaces in town.
 * Guests join with given items, go to a station, open the list and choose a recipe by keys,
 * pointer or finger. The results are read from the texts, the inventory, the experience and the
 * packets sent. move_to() runs a RecipeList of its own beside the one on the screen to know how
 * often Down must be pressed.
 */
#include "client/phone_controls.h"
#include "panels/professions/recipe_list.h"
#include "panels/professions/workers.h"
#include "play/actions.h"
#include "tools/devices.h"

namespace qm {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// From the top of the list, by keys.
void move_to(Guest& guest, std::string_view skill, std::string_view product) {
    // The list on the screen must stand on its first recipe, as the fresh one here does. The
    // product has to be in the list: step() goes round at the end, so the search would not stop
    // without it. Headers have no recipe, but they are never chosen.
    RecipeList list(skill);
    for (; list.rows().at(std::size_t(list.chosen())).recipe->item != product; list.step(1)) guest.press(Key::down);
}

TEST(RecipeList, GroupsByLevelAndNeverChoosesAHeader) {
    RecipeList list("Cooking");
    list.judge(Player(0, 0));
    std::vector<std::string> labels;
    for (const RecipeList::Row& row : list.rows()) labels.push_back(list.label(row));
    EXPECT_THAT(labels, ElementsAre("Cooking Lv 1-5", "Cooked Fish", "Fruit Skewer", "Cure Blind", "Antidote",
                                    "Cooking Lv 5-10", "Hearty Stew (lvl 5+)"));
    // Row 0 is a header, so the first recipe is row 1. Row 5 is the other header.
    EXPECT_EQ(list.chosen(), 1);
    const struct {
        bool wraps;
        int by, lands;
    } moves[] = {{true, -1, 6}, {true, 1, 1},   {false, -5, 1}, {false, 4, 6},
                 {false, 5, 6}, {false, -1, 4}, {true, 1, 6},   {false, -9, 1}};
    for (const auto& move : moves) {
        // step() goes round at the ends, jump() stops there, and both pass over headers in their
        // direction. From 1, a jump of 4 meets the header at 5 and lands on 6; from 6, a jump of
        // -1 lands on 4. A jump of -9 would end on the header at 0 and lands on 1.
        move.wraps ? list.step(move.by) : list.jump(move.by);
        EXPECT_EQ(list.chosen(), move.lands) << "move " << &move - moves;
    }
}

TEST(CraftingMenu, MakesCharcoalAndAnIngotWhichOutlastALogin) {
    Playground ground;
    Guest& ann =
        ground.join("Ann", carrying({{"Crafting Kit", 1}, {"Smithing Hammer", 1}, {"Oak Log", 2}, {"Copper Ore", 4}}));
    go_to_node(ann, "wm_crafting", "crafting");
    ann.press(Key::enter);
    move_to(ann, "Crafting", "Charcoal");
    ann.point(ann.place_of("2x Oak Log").value().centre());
    EXPECT_TRUE(ann.shows("- 1x Resin") && ann.shows("Ready to craft"));
    ann.sent("player_update");
    ann.press(Key::enter);
    EXPECT_TRUE(ann.shows("Crafted Charcoal +14 XP (lvl 1)"));
    // A finished piece closes the list, so the next one needs a new press to open it.
    EXPECT_FALSE(ann.shows("Crafting Recipes"));
    EXPECT_THAT(ann.sent("player_update"), SizeIs(1));

    go_to_node(ann, "wm_blacksmith", "smithing");
    ann.press(Key::space);
    move_to(ann, "Smithing", "Copper Ingot");
    ann.press(Key::space);
    ann.log_in_again();
    for (const auto& [item, count] :
         Tally{{"Oak Log", 0}, {"Charcoal", 0}, {"Resin", 1}, {"Copper Ore", 1}, {"Copper Ingot", 1}}) {
        EXPECT_EQ(count_of(ann, item), count) << item;
    }
    EXPECT_EQ(xp_of(ann, "Crafting"), 14);
    EXPECT_EQ(xp_of(ann, "Smithing"), 18);
}

TEST(CraftingMenu, APointerThatAFingerLeftBehindOpensNoCard) {
    Playground ground;
    ground.use_phones({1366, 768});
    Guest& ann = ground.join("Ann", carrying({{"Smithing Hammer", 1}}));
    Touchscreen glass(ann);
    const auto speak = [&] { glass.tap(place_of(ann, TouchButton::interact)); };
    go_to_node(ann, "wm_blacksmith", "smithing");
    speak();
    // The place is noted while the list is open, because the later tap there comes when the row is
    // no longer written.
    const Point row = ann.place_of("Copper Ingot").value().centre();
    glass.tap(row);
    EXPECT_TRUE(ann.shows("Requires:"));
    glass.tap(place_of(ann, TouchButton::menu));
    // The list is closed now, so this tap just leaves the pointer where the row will be once the
    // list opens again.
    glass.tap(row);
    speak();
    EXPECT_TRUE(ann.shows("Smithing Recipes") && !ann.shows("Requires:"));
}

TEST(CraftingMenu, RefusesUntilTheMaterialsHaveCome) {
    Playground ground;
    Guest& master = ground.join(Playground::MASTER);
    Guest& ann = ground.join("Ann", carrying({{"Smithing Hammer", 1}, {"Copper Ore", 3}}));
    go_to_node(ann, "wm_blacksmith", "smithing");
    ann.press(Key('e'));
    ann.sent("player_update");
    // Up from the first recipe goes round to the last, which is beyond her level. Down brings her
    // back to the first, where move_to() has to start.
    ann.press(Key::up);
    ann.press(Key::enter);
    EXPECT_TRUE(ann.shows("Smithing requires level 20+."));
    ann.press(Key::down);
    move_to(ann, "Smithing", "Copper Ingot");
    ann.point(ann.place_of("Copper Ingot").value().centre());
    ann.press(Key::enter);
    EXPECT_TRUE(ann.shows("Missing materials for that recipe.") && ann.shows("- 1x Charcoal missing"));
    EXPECT_TRUE(ann.shows("Missing: 1x Charcoal (Corl or Crafting)"));
    ann.press(Key('x'));
    EXPECT_FALSE(ann.shows("LOGOUT"));
    EXPECT_THAT(ann.sent("player_update"), IsEmpty());

    master.command("/give Ann Charcoal 1");
    // The list has stayed open, so it must look at her bag anew when the charcoal comes.
    ann.press(Key::enter);
    EXPECT_EQ(count_of(ann, "Copper Ingot"), 1);
}

TEST(CraftingMenu, OpensOnItsFirstRecipeSoThatQuickPressesUseUpNothing) {
    Playground ground;
    Guest& ann = ground.join("Ann", carrying({{"Smithing Hammer", 1}, {"Copper Ingot", 2}, {"Charcoal", 1}}));
    const Inventory before = ann.me().inventory;
    go_to_node(ann, "wm_blacksmith", "smithing");
    ann.press(Key::enter);
    // The second press already falls on the first recipe, whose materials she lacks. What she does
    // carry must stay untouched.
    ann.press(Key::enter);
    EXPECT_TRUE(ann.shows("Missing materials for that recipe."));
    EXPECT_EQ(ann.me().inventory, before);
}

TEST(CraftingMenu, OpensWhereItWasLeftAndStaysAtTheAnvil) {
    Playground ground;
    Guest& ann = ground.join("Ann", carrying({{"Smithing Hammer", 1}, {"Copper Ore", 9}, {"Charcoal", 9}}));
    go_to_node(ann, "wm_blacksmith", "smithing");
    ann.press(Key::enter);
    ann.frame(300ms);
    move_to(ann, "Smithing", "Copper Ingot");
    for (int ingots = 1; ingots <= 3; ++ingots) {
        // The first Enter makes an ingot and closes the list; the second opens it again. No
        // move_to() follows, so the next round succeeds just if the list opens on the same recipe.
        // Three ingots use up all nine ores.
        ann.press(Key::enter);
        EXPECT_EQ(count_of(ann, "Copper Ingot"), ingots);
        ann.press(Key::enter);
        ann.frame(300ms);
    }
    EXPECT_TRUE(ann.shows("Smithing Recipes"));
    ann.go_to("wendlemoor", {12, 6});
    ground.pass(1s);
    EXPECT_FALSE(ann.shows("Smithing Recipes"));
}

TEST(CraftingMenu, ShowsTheLastRowOfEveryList) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    for (const std::string_view skill : {"Smithing", "Cooking", "Crafting"}) {
        RecipeList list(skill);
        // Recipes beyond her level get a note in their label, so this list must be judged by the
        // same player as the one on the screen.
        list.judge(ann.me());
        ann.play().ask(Action::crafting, int(std::ranges::find(SKILLS, skill) - SKILLS.begin()));
        // Far more than any of the lists has, so the scrolling must stop with the last row in
        // sight.
        ann.wheel(-100);
        EXPECT_TRUE(ann.shows(list.label(list.rows().back()))) << skill;
        ann.press(Key::escape);
        EXPECT_LT(ann.grip(), Grip::halts);
    }
}

} // namespace
} // namespace qm
