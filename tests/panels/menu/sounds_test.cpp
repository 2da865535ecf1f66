/*
 * Checks which of the menu's three sounds follows each key or click, in the list, in its views and
 * in the panels in town. The loudspeakers are replaced by a mixer that notes what it is given, and
 * heard() turns the notes since its last call into names. Each test is a table of keys and
 * expected sounds, worked through in order with one guest, so every press depends on the state
 * that the earlier ones left.
 */
#include <gtest/gtest.h>

#include "app/client_context.h"
#include "engine/noted_mixer.h"
#include "model/item_catalogue.h"
#include "tools/playground.h"

namespace qm {
namespace {

class MenuSounds : public testing::Test {
protected:
    // The menu's sounds since the last time: "confirm cancel".
    std::string heard() {
        // The notes are taken out and the list is left empty, so each call tells just of the
        // sounds since the one before.
        std::string names;
        for (const std::string& note : std::exchange(notes, {})) {
            for (const std::string name : {"move", "confirm", "cancel"}) {
                // A note is known by the bytes of the sound's file at its start. Notes that match
                // none of the three are passed over.
                if (!note.starts_with(ann.context().assets.read_bytes("data/sounds/menu_" + name + ".ogg"))) continue;
                names += names.empty() ? name : " " + name;
            }
        }
        return names;
    }

    void expect(std::string_view where, std::initializer_list<std::pair<Key, std::string_view>> presses) {
        int count = 0;
        for (const auto& [key, sounds] : presses) {
            ann.press(key);
            EXPECT_EQ(heard(), sounds) << where << ", key " << ++count;
        }
    }

    void expect_in(std::string_view view, std::initializer_list<std::pair<Key, std::string_view>> presses) {
        ann.click(view);
        // A "move" may come first, when the pointer reaches the entry before the click does.
        EXPECT_TRUE(heard().ends_with("confirm")) << view;
        expect(view, presses);
    }

    // The order of these members matters: join() needs the playground, and the mixers write to the
    // notes, which must exist before them and go after them.
    std::vector<std::string> notes;
    Playground ground;
    Guest& ann = join();

private:
    Guest& join() {
        // Must come before the join, so that Ann's client gets the noting mixer. Each mixer made
        // here writes to the same list.
        ground.use_loudspeakers([this] { return std::make_unique<NotedMixer>(notes); });
        return ground.join("Ann", [](Player& her) {
            her.level = 10;
            her.jobclass = "Warrior";
            // With nothing but five potions in the bag, the keys in the inventory and the shop
            // meet known items.
            her.inventory = {};
            her.inventory.add(*find_item("Potion"), 5);
        });
    }
};

TEST_F(MenuSounds, OfTheList) {
    expect("the list", {{Key('x'), ""},
                        {Key::up, "move"},
                        {Key::down, "move"},
                        {Key::enter, "confirm"},
                        {Key::escape, "cancel"},
                        {Key::escape, "cancel"}});
    ann.click("MENU");
    EXPECT_EQ(heard(), "confirm");
    ann.point(ann.place_of("AUCTION").value().centre());
    ann.frame();
    EXPECT_EQ(heard(), "move");
    // AUCTION opens at level 10, as the test of the views shows, and is locked at 9, where Enter
    // stays silent.
    ann.net().change_character([](Player& her) { her.level = 9; });
    expect("a locked entry", {{Key::enter, ""}});
    ann.click({330, 400});
    EXPECT_EQ(heard(), "cancel");
}

TEST_F(MenuSounds, OfTheViews) {
    ann.press(Key('x'));
    expect_in("STATUS", {{Key::left, ""}, {Key::right, "move"}, {Key::end, "move"}, {Key('u'), "cancel"}});
    expect_in("INVENTORY", {{Key::right, "move"},
                            {Key::left, "move"},
                            {Key::down, "move"},
                            {Key::enter, "confirm"},
                            {Key::right, ""},
                            {Key::escape, "cancel"}});
    expect_in("AUCTION", {{Key::down, ""}, {Key('l'), "confirm"}, {Key::down, "move"}, {Key('b'), ""}});
    // One press can give two sounds, which heard() joins in the order they were played.
    expect_in("SKILLS", {{Key::end, "move"}, {Key::enter, "confirm cancel"}});
    expect_in("PARTY", {{Key::down, "move"}, {Key('k'), ""}, {Key('l'), "confirm"}});
    expect_in("PREMIUM SKINS", {{Key::down, "move"}, {Key::enter, "confirm"}});
    expect_in("CONTROLS", {{Key::tab, "move"}});
    // Two presses of Enter bring the volume to its end, so Right is silent. Up goes round to the
    // switch in the last row, and the next Up reaches the tint, whose picker Enter opens.
    expect_in("OPTIONS", {{Key::enter, "move"},
                          {Key::enter, "move"},
                          {Key::right, ""}, // as loud as it goes
                          {Key::up, "move"},
                          {Key::left, "confirm"},
                          {Key::up, "move"},
                          {Key::enter, "confirm"},
                          {Key::escape, ""}});
    expect_in("LOGOUT", {{Key::enter, "confirm"}});
}

// The panels follow one another with the same guest, so each run of keys must close what it opened
// before the next one begins.
TEST_F(MenuSounds, OfThePanelsInTown) {
    ann.talk_to("Yva");
    expect("the shop", {{Key::down, "move"},
                        {Key::enter, "confirm"},
                        {Key::enter, "confirm"}, // how many of five potions?
                        {Key::left, "move"},
                        {Key::escape, "cancel"},
                        {Key::escape, "cancel"},
                        {Key::escape, "cancel"}});
    ann.talk_to("Hesta");
    expect("the inn", {{Key::right, ""}, {Key::enter, "cancel"}});
    expect("the books", {{Key('l'), ""},
                         {Key::right, "move"},
                         {Key::up, ""}, // that is the top
                         {Key::escape, "cancel"},
                         {Key('b'), ""},
                         {Key::right, "move"},
                         {Key::escape, "cancel"}});
}

} // namespace
} // namespace qm
