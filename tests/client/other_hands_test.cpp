// The game without keys and mouse: with a controller, and with fingers on a phone.
#include <gtest/gtest.h>

#include <deque>
#include <random>

#include "app/client_context.h"
#include "base/text.h"
#include "battle/battle.h"
#include "characters/skill_points.h"
#include "client/life_cycle.h"
#include "client/phone_controls.h"
#include "model/item_catalogue.h"
#include "panels/menu/entries.h"
#include "tools/devices.h"

namespace qm {
namespace {

using Kind = Event::Kind;

constexpr Size PHONE{2400, 1080};
constexpr Direction WAYS[] = {Direction::down, Direction::up, Direction::right, Direction::left};

// Leaves room for healing to show, and mana to heal with. The two potions make one stack, so the
// tests can tell one drink (quantity 1) from two, and a new kind of item from another potion.
void hurt_cleric(Player& player) {
    player.jobclass = "Cleric";
    player.level = player.skill_points_total = 10;
    player.hp = 5;
    player.mp = 40;
    player.gold = 5'000;
    spend_skill_point(player, "Warm Hands");
    player.inventory = {};
    player.inventory.add(*find_item("Potion"), 2);
}

// Within a second he stands, and he stays where he is.
bool comes_to_rest(Playground& ground, Guest& guest) {
    ground.pass(1s);
    // Reading the moves here takes those of the first second off the list, so that only later ones
    // count below.
    guest.sent("move");
    ground.pass(1s);
    return guest.sent("move").empty();
}

// ---- The same evening with both
// ---------------------------------------------------------------------------------------

enum class Device { controller, fingers };

// Each test runs twice, once with a controller and once with fingers. The tests speak of confirm,
// back and step, and use() turns that into a button of the pad or a tap on the round button.
class AnEvening : public testing::TestWithParam<Device> {
protected:
    AnEvening() {
        // Ann has joined by now, because members are built before this body runs. Taking the phone
        // size back here means that whoever joins later, such as Bob, sits at a desktop.
        ground.use_phones({});
        if (GetParam() == Device::controller) pad.emplace(ann);
    }
    // Runs while ann is being initialised, when pad doesn't exist yet. So it may use ground, which
    // stands before it, and the test's parameter, but must not ask pad.
    Guest& join() {
        if (GetParam() == Device::fingers) ground.use_phones(PHONE);
        return ground.join("Ann", hurt_cleric);
    }

    void use(Controller::Button button, TouchButton on_glass) {
        pad ? pad->press(button) : glass.tap(place_of(ann, on_glass));
    }
    void confirm() { use(Controller::a, TouchButton::interact); }
    // On the glass the menu button is also the way back, so back() and open_menu() are the same
    // tap there.
    void back() { use(Controller::b, TouchButton::menu); }
    void open_menu() { use(Controller::start, TouchButton::menu); }
    void step(Direction way) {
        // Indexed by the value of Direction, so the pairs must stand in the order of that enum:
        // down, up, right, left.
        constexpr std::pair<Controller::Button, TouchButton> BOTH[] = {{Controller::down, TouchButton::down},
                                                                       {Controller::up, TouchButton::up},
                                                                       {Controller::right, TouchButton::right},
                                                                       {Controller::left, TouchButton::left}};
        use(BOTH[static_cast<int>(way)].first, BOTH[static_cast<int>(way)].second);
    }
    // Fingers have a round button for this. On the pad the trigger stays down while the right
    // stick is pushed to the left and let go, and is released last.
    void use_first_slot(Controller::Side trigger, TouchButton on_glass) {
        if (!pad) return glass.tap(place_of(ann, on_glass));
        pad->trigger(trigger, 1);
        pad->stick(Controller::right_side, -1, 0);
        pad->stick(Controller::right_side, 0, 0);
        pad->trigger(trigger, 0);
    }
    void open_view(std::string_view key) {
        open_menu();
        // One step down for each entry before the wanted one. This needs a cursor that starts on
        // the first entry and a key that is in the list.
        for (auto entry = menu_entries().begin(); entry->key != key; ++entry) step(Direction::down);
        confirm();
    }
    void close_menu() {
        // The first press closes the view and the second the menu; then nothing may hold her more
        // than a fixture does.
        for (int i = 0; i < 2; ++i) back();
        ASSERT_LE(ann.grip(), Grip::fixture);
    }

    void walk(Direction way) {
        step(way);
        // Long enough for one step to end, so that the next press isn't lost in it.
        ground.pass(450ms);
    }
    // By a shortest way, and then he looks up.
    void walk_to(Tile goal) {
        // For each tile that can reach the goal, the way to go from there. It is filled from the
        // goal outwards, so one search serves wherever she starts.
        std::map<std::pair<std::int64_t, std::int64_t>, Direction> onwards;
        for (std::deque<Tile> open{goal}; !open.empty(); open.pop_front()) {
            for (const Direction way : WAYS) {
                // The search runs backwards: from is the tile on the other side, out of which a
                // step in this way leads to open[0]. With open[0] at (10, 5) and the way right,
                // ahead is (11, 5) and from is (9, 5).
                const Tile ahead = next_tile(open[0], way), from{2 * open[0].x - ahead.x, 2 * open[0].y - ahead.y};
                if (ann.play().world.ground().blocked(from)) continue;
                // The first entry for a tile wins and comes from the shortest path, as nearer
                // tiles leave the queue first. Later ones are refused by emplace, so no tile is
                // queued twice on its account.
                if (onwards.emplace(std::pair(from.x, from.y), way).second) open.push_back(from);
            }
        }
        for (int steps = 0; tile_of(ann.me()) != goal; ++steps) {
            ASSERT_LT(steps, 40);
            // at() throws if she stands where no path to the goal begins, so a blocked way fails
            // at once instead of using up the 40 steps.
            walk(onwards.at({ann.me().x, ann.me().y}));
        }
        walk(Direction::up);
    }

    // The order of these members matters: ann joins the ground, and the pad and the glass are
    // devices of ann. They are destroyed the other way round, devices first.
    Playground ground;
    Guest& ann = join();
    std::optional<Controller> pad;
    Touchscreen glass{ann};
};
INSTANTIATE_TEST_SUITE_P(With, AnEvening, testing::Values(Device::controller, Device::fingers));

TEST_P(AnEvening, SheWalksToTheInnAndSleeps) {
    walk_to({22, 10});
    confirm(); // the door
    walk(Direction::up);
    ground.pass(1s);
    ASSERT_EQ(ann.play().world.map().id(), MapId("wendlemoorinn"));
    walk_to({10, 5});
    confirm();
    ASSERT_TRUE(ann.shows("Do you wish to sleep"));
    // Moves from Yes to No, so the first confirm must send nothing. Of the two that follow, one
    // asks again and the other takes the answer that is chosen at the start.
    step(Direction::right);
    confirm();
    EXPECT_TRUE(ann.sent("inn_rest").empty());
    for (int i = 0; i < 2; ++i) confirm();
    EXPECT_EQ(ann.sent("inn_rest").size(), 1u);
}

TEST_P(AnEvening, SheOpensEveryViewBuysAStarAndLeaves) {
    for (const MenuEntry& entry : menu_entries()) {
        if (!entry.listed) continue;
        open_view(entry.key);
        // Exactly one line in the log: the view has opened, and one press has not opened it twice.
        EXPECT_EQ(ground.logged(fmt::format("[MENU] {}", entry.key)), 1) << entry.key;
        close_menu();
    }
    open_view("skills");
    // A copy, since the ranks in ann.me() change with the purchase.
    const Tally before = ann.me().skill_tree_ranks;
    for (const Direction way : WAYS) { // she has the first star already
        // Where the next star lies is left open: all four ways are tried, and one new rank is
        // enough.
        step(way);
        confirm();
    }
    EXPECT_NE(ann.me().skill_tree_ranks, before);
    close_menu();

    open_view("options");
    step(Direction::left);
    EXPECT_TRUE(ann.shows("Master Volume: 75%"));
    for (int i = 0; i < 2; ++i) step(Direction::up);
    confirm();
    step(Direction::down);
    confirm();
    EXPECT_TRUE(ann.me().look.color_overlay);
    close_menu();

    open_view("logout");
    // open_view has already confirmed the entry once, so this press answers the question that
    // follows it.
    confirm();
    ground.pass(100ms);
    EXPECT_TRUE(ann.has_left());
}

TEST_P(AnEvening, SheBuysOneThingInAShop) {
    ann.talk_to("Corl");
    const std::int64_t gold = ann.me().gold;
    confirm(); // "Buy"
    step(Direction::down);
    confirm();
    EXPECT_LT(ann.me().gold, gold);
    // Her potions are one stack, so a second one shows that the step down counted and something
    // else was bought.
    EXPECT_EQ(ann.me().inventory.stacks.size(), 2u);
    close_menu();
}

TEST_P(AnEvening, SheLeavesThePartyThatSheHasJoined) {
    ground.join("Bob").lead(ann);
    open_view("party");
    confirm(); // once more than she meant to
    EXPECT_EQ(ann.net().party().members().size(), 2u);
    // Leaving needs a step first, which is why the extra press above changed nothing.
    step(Direction::down);
    ann.photograph(fmt::format("party_left_{}", int(GetParam())));
    confirm();
    EXPECT_EQ(ann.net().party().members().size(), 1u);
}

TEST_P(AnEvening, SheDrinksHealsAFriendAndWinsAFight) {
    use_first_slot(Controller::left_side, TouchButton::item);
    EXPECT_GT(ann.me().hp, 5);
    EXPECT_EQ(ann.me().inventory.stacks.at(0).quantity, 1);

    Guest& bob = ground.join("Bob", [](Player& him) { him.hp = 5; });
    // Healing and the fight below both need Bob in her party.
    ann.lead(bob);
    use_first_slot(Controller::right_side, TouchButton::spell);
    // From herself to Bob: the spell asks for its target before it is cast.
    step(Direction::right);
    confirm();
    ground.pass(200ms);
    EXPECT_GT(bob.me().hp, 5);

    ASSERT_TRUE(ann.net().start_encounter({Monster("Slime", 30, 0, 0, 1)}, {}));
    // Both are in the fight, so both have to act in each round. The limit turns a fight that hangs
    // into a failure.
    for (int rounds = 0; ann.net().in_fight(); ++rounds) {
        ASSERT_LT(rounds, 200);
        confirm();
        bob.press(Key::enter);
        ground.pass(400ms);
    }
    EXPECT_NE(ann.me().monster_kills, Tally());
}

// ---- Controllers ----------------------------------------------------------------------------------------------------

TEST(Controllers, TheCharacterStopsWhenThePadOrTheFocusGoes) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    std::optional<Controller> pad(std::in_place, ann);
    const auto walks_and_stops = [&](const std::function<void()>& interruption) {
        ann.go_to("wendlemoor", {3, 15});
        // The stick may still be pushed from the run before. Centring it first makes the next push
        // a change again.
        pad->stick(Controller::left_side, 0, 0);
        pad->stick(Controller::left_side, 1, 0);
        ground.pass(400ms);
        interruption();
        // From x 3 she gets two tiles far, to 5, although the stick is never let go. Any further
        // step would mean that the old push still counted.
        return comes_to_rest(ground, ann) && ann.me().x == 5;
    };
    EXPECT_TRUE(walks_and_stops([&] { change_window(ann, WindowChange::focus_lost); }));
    // Has to come last, since destroying the Controller takes the pad away for good.
    EXPECT_TRUE(walks_and_stops([&] { pad.reset(); }));
}

TEST(Controllers, APlainJoystickWalksAndTalksUnlessItIsNotListenedTo) {
    const struct {
        const char *name, *enabled;
        // Android lists its accelerometer among the joysticks, and a phone lying at a slant would
        // make her walk. That is why the last case wants it ignored although controllers are
        // enabled.
        Size phone;
        bool heard;
    } CASES[] = {{"Old Stick", "1", {}, true}, {"Old Stick", "0", {}, false}, {"Accelerometer", "1", PHONE, false}};
    for (const auto& one : CASES) {
        // Set before the guest exists, so that her client starts with it. The last case leaves it
        // at 1 for the tests that follow.
        setenv("QM_ENABLE_CONTROLLERS", one.enabled, 1);
        Playground ground;
        ground.use_phones(one.phone);
        Guest& ann = ground.join("Ann");
        // One tile below the place before the innkeeper: a single step up leads to y 5, and there
        // the button finds somebody to talk to.
        ann.go_to("wendlemoorinn", {10, 6});
        Controller stick(ann, one.name);
        stick.hat(0, -1);
        ground.pass(500ms);
        stick.hat(0, 0);
        stick.press(0);
        EXPECT_EQ(ann.me().y == 5, one.heard) << one.name << one.enabled;
        EXPECT_EQ(ann.shows("Do you wish to sleep"), one.heard) << one.name << one.enabled;
    }
}

// ---- The desktop
// ------------------------------------------------------------------------------------------------------

TEST(UtilityRow, OnTheDesktopItIsClickedAndFingersAreLeftToTheSystem) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    // A point on the button but 20 above its centre, where the change of colour under the pointer
    // can be read.
    const Point online = place_of(ann, TouchButton::online), rim = online - Point{0, 20};
    const Pixel idle = ann.picture().at(rim.x, rim.y);
    ann.point(online);
    EXPECT_GT(to_rgba(ann.picture().at(rim.x, rim.y)).r, to_rgba(idle).r + 30);
    // The same place, touched instead of clicked: on a desktop this must open nothing.
    Touchscreen(ann).tap(online);
    EXPECT_FALSE(ann.shows("Online"));
    ann.click(online);
    EXPECT_TRUE(ann.shows("Online"));
    ann.click(online);
    ann.click(place_of(ann, TouchButton::codex));
    EXPECT_TRUE(ann.shows("Monster Codex"));
    ann.click(place_of(ann, TouchButton::leaderboard));
    // One book replaces the other; they don't pile up. The next click on the same button closes
    // it.
    EXPECT_TRUE(ann.shows("Leaderboards") && !ann.shows("Monster Codex"));
    ann.click(place_of(ann, TouchButton::leaderboard));
    EXPECT_EQ(ann.grip(), Grip::fixture);
    for (const auto& [button, text] : {std::pair(TouchButton::shop, "SHOP PREVIEW"), {TouchButton::chat, "Global"}}) {
        ann.click(place_of(ann, button));
        EXPECT_TRUE(ann.shows(text) && ann.grip() >= Grip::modal) << text;
        ann.press(Key::escape);
    }

    ann.press(Key('x'));
    ann.click(online);
    ann.press(Key::escape);
    EXPECT_FALSE(ann.shows("Online"));
    ann.talk_to("Corin");
    // The talk must end above the row of buttons, which reaches at least the 20 above its centre
    // where the rim was read.
    EXPECT_LT(ann.place_of("Who falls out there").value().bottom(), online.y - 21);
    ann.photograph("desktop");
}

// ---- A phone --------------------------------------------------------------------------------------------------------

class OnAPhone : public testing::Test {
protected:
    Guest& join() {
        // Stays in force, so in these tests Bob has a phone too.
        ground.use_phones(PHONE);
        return ground.join("Ann", [](Player& her) {
            hurt_cleric(her);
            her.hp = 50; // who misses a slime a few times still beats it
        });
    }
    void tap(TouchButton button) { glass.tap(place_of(ann, button)); }
    Size picture() { return ann.context().window.canvas().size(); }

    Playground ground;
    Guest& ann = join();
    Touchscreen glass{ann};
};

TEST(MobileLogicalSize, KeepsTheShapeOfTheScreen) {
    // The height is fixed at 768 and the width follows the window, rounded up to an even number:
    // 1920 by 1080 gives 1365.3 and so 1366. A portrait window would give 480 and gets 960, the
    // very wide one ends at 8192, and an empty one keeps the 1280 of the default.
    const std::pair<Size, int> CASES[] = {{{2400, 1080}, 1708}, {{1920, 1080}, 1366}, {{2340, 1080}, 1664},
                                          {{1280, 800}, 1230},  {{1024, 768}, 1024},  {{800, 1280}, 960},
                                          {{0, 0}, 1280},       {{60'000, 1}, 8192}};
    for (const auto& [window, width] : CASES) EXPECT_EQ(mobile_logical_size(window, {1280, 768}), (Size{width, 768}));
}

TEST_F(OnAPhone, OneThumbWalksWhileTheOtherPressesAndEachTapActsOnce) {
    // Otherwise SDL would send a click along with each touch, and one tap would act twice.
    EXPECT_FALSE(fingers_become_the_mouse());
    ann.go_to("wendlemoor", {3, 15});
    glass.down(1, place_of(ann, TouchButton::right));
    tap(TouchButton::interact);
    tap(TouchButton::item);
    ground.pass(1s);
    glass.up(1, place_of(ann, TouchButton::right));
    EXPECT_GE(ann.me().x, 6);
    EXPECT_TRUE(comes_to_rest(ground, ann));
    // One potion of two is gone: the tap was heard beside the resting thumb, and only once.
    EXPECT_EQ(ann.me().inventory.stacks.at(0).quantity, 1);

    tap(TouchButton::menu);
    glass.tap({20, 300}); // beside the list
    glass.tap("INVENTORY");
    glass.tap("Crafting"); // where the hidden chat lies
    EXPECT_EQ(ground.logged("[MENU] inventory"), 1);
    EXPECT_TRUE(ann.shows("No items in this tab."));
}

TEST_F(OnAPhone, TheHiddenChatIsInNobodysWay) {
    resize_window(ann, {1024, 768});
    // A new size may be held back for a moment, so the layout is read only after this wait.
    ground.pass(300ms);
    for (const auto& [answer, packet] : {std::pair("Accept", "friend_accept"), {"Decline", "friend_decline"}}) {
        ann.hears({{"type", "friend_request"}, {"from", "Bob"}});
        ASSERT_TRUE(ann.reads("Friend request"));
        ann.photograph("phone_request");
        glass.tap(answer);
        EXPECT_EQ(ann.sent(packet).size(), 1u) << answer;
    }

    tap(TouchButton::leaderboard);
    Guest& bob = ground.join("Bob");
    bob.press(Key('t'));
    bob.type("Anybody for the caves?");
    bob.press(Key::enter);
    ground.pass(100ms);
    ann.photograph("phone_toast");
    // Bob's words appear below the first row of the open leaderboard and don't cover it.
    EXPECT_GT(ann.place_of("Anybody for").value().y, ann.place_of("1. ").value().bottom());
}

TEST_F(OnAPhone, NoRoundButtonAnswersWhoAsks) {
    // On this spot a key would answer the request, as nothing else wants it. So if the round
    // buttons leave it alone, that is due to the buttons and not to the place.
    ann.go_to("wendlemoor", {10, 9});
    ann.hears({{"type", "friend_request"}, {"from", "Bob"}});
    ASSERT_TRUE(ann.reads("Friend request"));
    // The menu comes last, so that it is still open for the check below.
    for (const TouchButton button : {TouchButton::interact, TouchButton::item, TouchButton::quest, TouchButton::menu}) {
        tap(button);
        ground.pass(400ms);
    }
    EXPECT_TRUE(ann.shows("LOGOUT"));
    for (int i = 0; i < 2; ++i) ann.press(Key::app_back); // the second one finds nothing that she has opened
    EXPECT_TRUE(ann.shows("Friend request"));
    EXPECT_TRUE(ann.sent("friend_accept").empty() && ann.sent("friend_decline").empty());

    ground.pass(400ms);
    ann.press(Key::enter); // of a keyboard
    EXPECT_EQ(ann.sent("friend_accept").size(), 1u);
}

TEST_F(OnAPhone, WhatIsSaidStandsBelowTheListOfPlayers) {
    resize_window(ann, {1024, 768});
    ground.pass(300ms);
    tap(TouchButton::online);
    ann.hears({{"type", "chat"}, {"player_id", "Bob"}, {"message", "Is anybody there?"}});
    ann.frame();
    ann.photograph("phone_list_and_toast");
    EXPECT_GT(ann.place_of("Bob: Is anybody").value().y, ann.play().layout.people.bottom());
    // An empty rectangle would make the comparison above mean little, so the list has to be there.
    EXPECT_FALSE(ann.play().layout.people.empty());
}

TEST_F(OnAPhone, TheChatAndTheListOfPlayersTakeEachOthersPlace) {
    resize_window(ann, {1024, 768});
    ground.pass(300ms);
    tap(TouchButton::chat);
    // Never sent: the draft must survive while the list takes the chat's place.
    ann.type("half a thought");
    tap(TouchButton::online);
    EXPECT_TRUE(ann.shows("Online (1)") && !ann.shows("half a thought"));
    tap(TouchButton::chat);
    EXPECT_TRUE(ann.shows("half a thought") && !ann.shows("Online (1)"));
    tap(TouchButton::online);
    glass.tap("Online (1)"); // where the hidden chat lies
    EXPECT_TRUE(ann.shows("Online (1)") && !ann.shows("Global"));
}

TEST_F(OnAPhone, TheBooksAndTheGalleryStayOpenUntilSheClosesThem) {
    tap(TouchButton::codex);
    glass.tap({450, 560});
    tap(TouchButton::right);
    // The arrow of the walking buttons turns the page here, and the tap beside it before has not
    // closed the book.
    EXPECT_TRUE(ann.shows("Monster Codex  (2/") && ann.shows("Tap < >"));
    tap(TouchButton::leaderboard);
    glass.tap({450, 560});
    glass.tap({picture().w - 44, ann.place_of("1. Ann").value().y - 24}); // to the next tab
    // The experience belongs to the first tab, so its absence shows that the tab has changed while
    // the book stayed open.
    EXPECT_TRUE(ann.shows("Leaderboards") && !ann.shows(" xp (Lv 10)"));
    tap(TouchButton::menu);
    tap(TouchButton::shop);
    tap(TouchButton::interact);
    EXPECT_TRUE(ann.shows("SHOP PREVIEW"));
}

TEST_F(OnAPhone, TheZonesAndTheChatFollowAPinchAndTheZonesAreKept) {
    const TouchLayout before = controls_of(ann);
    // A flat rectangle whose two ends are the fingers; the ratio of the two widths is the scale of
    // the pinch.
    const auto across = [](Point middle, int width) { return Rect(middle.x - width / 2, middle.y, width, 0); };
    // Halving would give 0.7 at the least, 40 to 60 gives 1.5, and 120 to 300 would be 2.5 but
    // stops at 2.0. The options below are checked against these three.
    glass.pinch(across(before.dpad_center, 100), across(before.dpad_center, 50));
    glass.pinch(across(before.face[0].centre, 40), across(before.face[0].centre, 60));
    glass.pinch(across(before.utility[2].centre, 120), across(before.utility[2].centre, 300));
    EXPECT_LE(ann.grip(), Grip::fixture);
    // Taken before the pinch. After the new login the chat is back at this size, while the zones
    // keep theirs.
    const Rect chat = ann.play().layout.chat;
    glass.pinch(across(chat.centre(), 100), across(chat.centre(), 150));
    EXPECT_NEAR(ann.play().layout.chat.w, chat.w * 1.5, 10);
    EXPECT_EQ(ann.grip(), Grip::beside);
    ann.photograph("pinched");
    ann.press(Key::escape);
    EXPECT_EQ(ann.grip(), Grip::fixture);

    const int row_top = ann.play().layout.touch_top;
    // The utility row has grown, so what lies above it has to end higher up.
    EXPECT_LT(row_top, before.utility[0].square().y);
    ground.pass(1s);
    ann.log_in_again();
    const json::object& options = ann.context().options.all();
    EXPECT_EQ(options.at("_mobile_ctrl_scale_dpad"), 0.7);
    EXPECT_NEAR(options.at("_mobile_ctrl_scale_face").as_double(), 1.5, 0.05);
    EXPECT_EQ(options.at("_mobile_ctrl_scale_util"), 2.0);
    EXPECT_EQ(ann.play().layout.touch_top, row_top);
    EXPECT_EQ(ann.play().layout.chat, chat);
}

TEST_F(OnAPhone, InTheBackgroundNothingIsDrawnAndSheComesBackStanding) {
    ann.go_to("wendlemoor", {3, 15});
    glass.down(1, place_of(ann, TouchButton::right));
    // Both fingers are still down when the game goes to the background, and neither may act on her
    // return.
    glass.down(2, place_of(ann, TouchButton::menu));
    ground.pass(100ms);
    change_window(ann, WindowChange::background);
    resize_window(ann, {1280, 800});
    ground.pass(60s);
    EXPECT_TRUE(ann.texts().empty());
    // Still the size from before: the resize waits until she comes back, and then gives 1230.
    EXPECT_EQ(picture(), (Size{1708, 768}));

    change_window(ann, WindowChange::foreground);
    EXPECT_EQ(picture(), (Size{1230, 768}));
    glass.up(2, {1100, 580});
    EXPECT_TRUE(comes_to_rest(ground, ann));
    // The step she had begun ends at x 4 and no other follows. The stored record has to say the
    // same.
    EXPECT_EQ(ann.me().x, 4);
    EXPECT_EQ(ann.record().at("x"), 4);
    EXPECT_TRUE(ann.shows("EXP") && !ann.shows("LOGOUT"));
}

TEST_F(OnAPhone, OfManySizesInARowThePictureTakesTheLast) {
    resize_window(ann, {1920, 1080});
    resize_window(ann, {1024, 768});
    // The first new size is taken at once and gives 1366. The second comes too soon after it and
    // waits for the pause to end.
    EXPECT_EQ(picture().w, 1366);
    ground.pass(300ms);
    EXPECT_EQ(picture().w, 1024);
}

TEST_F(OnAPhone, ATapIsAnyKey) {
    ann.net().start_encounter({Monster("Slime", 1, 0, 0, 1)}, {});
    for (int rounds = 0; !ann.shows("PRESS ANY KEY"); ++rounds) {
        ASSERT_LT(rounds, 200);
        tap(TouchButton::interact);
        ground.pass(400ms);
    }
    ground.pass(700ms);
    // Lands on the text and on no round button: here the whole glass counts as a key.
    glass.tap("PRESS ANY KEY");
    ground.pass(100ms);
    EXPECT_FALSE(ann.sees_fight());
}

TEST_F(OnAPhone, AFingerThatLeavesClosesTheDeathScreen) {
    ann.net().start_encounter({Monster("Ogre", 5000, 0, 500, 1)}, {});
    for (int rounds = 0; ann.net().in_fight(); ++rounds) {
        ASSERT_LT(rounds, 200);
        tap(TouchButton::interact);
        ground.pass(400ms);
    }
    glass.down(1, {600, 300});
    ground.pass(3s);
    // Neither the long hold nor the small move closes the screen; only lifting the finger does.
    glass.move(1, {610, 300});
    ASSERT_TRUE(ann.shows("You have fallen..."));
    glass.up(1, {610, 300});
    ground.pass(100ms);
    EXPECT_FALSE(ann.shows("You have fallen..."));
}

TEST_F(OnAPhone, ARequestToCloseEndsTheGameExceptOnAndroid) {
    change_window(ann, WindowChange::quit);
    EXPECT_TRUE(ann.has_left());

    // Needed only while she logs in, and removed at once so that no other test takes itself for a
    // phone of this kind.
    setenv("ANDROID_ARGUMENT", "/", 1);
    ann.log_in_again();
    unsetenv("ANDROID_ARGUMENT");
    tap(TouchButton::menu);
    glass.tap("STATUS");
    ann.press(Key::app_back);
    change_window(ann, WindowChange::quit); // comes with the key
    // The key and the quit that comes with it count as one step back: the status is closed and the
    // menu still open.
    EXPECT_TRUE(ann.shows("LOGOUT"));
    ground.pass(500ms);
    change_window(ann, WindowChange::close);
    EXPECT_TRUE(ann.shows("EXP") && !ann.shows("LOGOUT"));
    ground.pass(500ms);
    change_window(ann, WindowChange::close);
    // With nothing left to close, the game stops drawing as in the background, but she stays
    // logged in.
    EXPECT_TRUE(ann.texts().empty() && !ann.has_left());
}

TEST_F(OnAPhone, WhateverPadsAndFingersDoNothingIsHeldOnceAllIsLetGo) {
    constexpr int FINGERS = 10, PADS = 4;
    // Repeated kinds are drawn more often: of eleven, three lift a finger and two put one down.
    constexpr Kind KINDS[] = {Kind::finger_down, Kind::finger_down, Kind::finger_move, Kind::finger_move,
                              Kind::finger_up,   Kind::finger_up,   Kind::finger_up,   Kind::pad_down,
                              Kind::pad_up,      Kind::pad_axis,    Kind::pad_hat};
    constexpr Kind SELDOM[] = {Kind::pad_added, Kind::pad_added, Kind::pad_removed, Kind::focus_lost};
    // A fixed seed and a plain remainder give the same events on every machine, so a failing round
    // can be repeated.
    std::mt19937 chance(7);
    const auto below = [&](int most) { return int(chance() % unsigned(most)); };
    const auto any_place = [&]() -> Point {
        // Half of the places are spread over the screen and up to 100 beyond each edge.
        if (below(2)) return {below(PHONE.w + 200) - 100, below(PHONE.h + 200) - 100};
        return {below(2) ? below(450) : PHONE.w - below(450), PHONE.h - below(500)}; // where the thumbs are
    };
    for (int round = 0; round < 12; ++round) {
        for (int i = 0; i < 1500; ++i) {
            // One event in forty is of the seldom kinds, so that pads and focus stay long enough
            // for something to be held.
            const Kind kind = below(40) ? KINDS[below(std::size(KINDS))] : SELDOM[below(std::size(SELDOM))];
            // Relies on the order of the enum: all pad events stand from pad_added onwards.
            const bool of_pad = kind >= Kind::pad_added;
            // Button and axis start at -1, and the value runs from -1 to 1 in hundredths, so
            // numbers that no device has are tried as well.
            ann.give({.kind = kind,
                      .button = below(17) - 1,
                      .at = any_place(),
                      .steps = {below(3) - 1, below(3) - 1},
                      .device = below(of_pad ? PADS : FINGERS),
                      .axis = below(8) - 1,
                      .value = float(below(201) - 100) / 100,
                      .plain_pad = below(2) == 0});
            if (i % 100 == 0) ann.frame();
        }
        for (int one = 0; one < FINGERS; ++one) ann.give({.kind = Kind::finger_up, .at = any_place(), .device = one});
        for (int one = 0; one < PADS; ++one) ann.give({.kind = Kind::pad_removed, .device = one});
        ground.pass(100ms);
        // Chance may have found the way to the logout, and the checks need her in the game.
        if (ann.has_left()) ann.log_in_again();
        for (int i = 0; i < 6; ++i) ann.press(Key::app_back);
        ann.go_to("wendlemoor", {10, 15});
        // Throws away the moves made so far; only the second that follows is judged.
        ann.sent("move");
        ground.pass(1s);
        ASSERT_TRUE(ann.sent("move").empty()) << round;

        // No key is taken for held by somebody, and the pointer is nobody's.
        ann.press(Key::left);
        // One press, one step: a direction still taken for held would send more or none.
        ASSERT_EQ(ann.sent("move").size(), 1u) << round;
        ann.press(Key('x'));
        ann.click("OPTIONS");
        ASSERT_TRUE(ann.shows("Master Volume")) << round;
        for (int i = 0; i < 2; ++i) ann.press(Key::escape);
    }
    for (const char* failure : {"[EVENT][WARN]", "[UPDATE][WARN]", "[DRAW][WARN]", "[ACTION][ERR]"}) {
        EXPECT_EQ(ground.logged(failure), 0) << failure;
    }
}

} // namespace
} // namespace qm
