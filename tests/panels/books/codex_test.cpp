/*
 * Drives a simulated guest through the monster codex and checks the texts on that guest's screen.
 * Kill counts are seeded while joining, and later ones arrive as a player_update packet. One test
 * sets the percent signs on the pages against the drops in monsters.json; another feeds broken
 * tables through AlteredData, to show that the table is read again at each opening.
 */
#include <gtest/gtest.h>

#include "tools/altered_data.h"
#include "tools/playground.h"

namespace qm {
namespace {

TEST(MonsterCodex, ShowsAShadowAt99KillsAndTheCardAt100) {
    Playground ground;
    Guest& ann = ground.join("Ann", [](Player& her) { her.monster_kills = {{"Bat", 99}, {"Cerberus", 150}}; });
    ann.press(Key('b'));
    EXPECT_TRUE(ann.shows("Kills: 99/100") && !ann.shows("Bat"));
    EXPECT_TRUE(ann.shows("Kills: 100/100") && ann.shows("Cerberus"));
    ann.hears({{"type", "player_update"}, {"player_id", "Ann"}, {"data", {{"monster_kills", {{"Bat", 100}}}}}});
    EXPECT_TRUE(ann.shows("Bat"));

    // Going back from the first page wraps to page 4. Two more steps, one by key and one by wheel,
    // end on page 2, and closing and reopening must keep it there.
    ann.click("<");
    EXPECT_TRUE(ann.shows("Monster Codex  (4/4)"));
    ann.press(Key::page_down);
    ann.wheel(-1);
    ann.press(Key('b'));
    EXPECT_FALSE(ann.shows("Monster Codex"));
    ann.press(Key('b'));
    EXPECT_TRUE(ann.shows("(2/4)"));
}

TEST(MonsterCodex, WritesEveryDropOfTheGameWhole) {
    Playground ground;
    const json::value table = Assets::find().read_json("monsters.json");
    std::size_t drops = 0, written = 0;
    Guest& ann = ground.join("Ann", [&](Player& her) {
        for (const auto& kind : table.as_object()) {
            her.monster_kills.set(kind.key(), 100);
            drops += kind.value().at("drops").as_array().size();
        }
    });
    ann.press(Key('b'));
    // A page holds six cards, so cards 0, 6 and 12 become codex-1, codex-2 and codex-3. A drop is
    // written with one percent sign, so a line cut short would make the count too low.
    for (std::size_t card = 0; card < table.as_object().size(); card += 6) {
        for (const std::string& text : ann.texts()) written += std::size_t(std::ranges::count(text, '%'));
        ann.photograph(fmt::format("codex-{}", card / 6 + 1));
        ann.press(Key::right);
    }
    EXPECT_EQ(written, drops);
}

TEST(MonsterCodex, ReadsTheTableAtEachOpeningAndKeepsItsCardsWhenThatBreaks) {
    const AlteredData data;
    Playground ground;
    Guest& ann = ground.join("Ann", [](Player& her) { her.monster_kills = {{"odd", 100}}; });
    const auto open_with = [&](std::string_view table) {
        data.write("monsters.json", table);
        // B closes an open codex, so one left open has to go first or the new table would not be
        // read. Escape is pressed only then, since with nothing open it brings up the menu.
        if (ann.grip() == Grip::modal) ann.press(Key::escape);
        ann.press(Key('b'));
    };
    open_with("{");
    EXPECT_TRUE(ann.shows("Monster Codex"));
    EXPECT_EQ(ground.logged("Failed to load monsters"), 1);

    // HP and MP are missing and read 0, the chance 0.125 is written as 12%, and a drop without
    // name or chance becomes "Unknown Item (100%)".
    open_with(R"({"odd": {"name": "Aardvark", "drops": [{"item": {"name": "Ant"}, "chance": 0.125}, 7, {},
                                                        {"item": {"name": "Egg"}, "chance": "often"}]}})");
    EXPECT_TRUE(ann.shows("HP 0  MP 0") && ann.shows("Ant (12%) - Unknown Item (100%)") && ann.shows("Egg"));
    open_with("[");
    EXPECT_TRUE(ann.shows("Aardvark"));
}

} // namespace
} // namespace qm
