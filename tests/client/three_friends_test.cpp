// An evening in company: whole clients on slow lines, each played with what its player has in his hands. Everybody does
// only what he reads on his screen.
#include <gmock/gmock.h>

#include "app/client_context.h"
#include "client/phone_controls.h"
#include "net/network_client.h"
#include "tools/devices.h"
#include "world/world.h"

namespace qm {
namespace {

using testing::SizeIs;

class ThreeFriends : public testing::Test {
protected:
    ThreeFriends() {
        for (Guest* guest : everybody) guest->delay = 150ms;
    }
    Guest& join_on_a_phone() {
        ground.use_phones({2400, 1080});
        Guest& guest = ground.join("Pia");
        ground.use_phones({});
        return guest;
    }

    // Devices go through SDL, which only one client of a process can listen to. So her fingers come as events.
    void tap(Point at) {
        const Point window = pia.context().window.viewport().to_window({at.x, at.y, 1, 1}).centre();
        pia.press_with([&] { pia.give({.kind = Event::Kind::finger_down, .at = window, .device = 1}); },
                       [&] { pia.give({.kind = Event::Kind::finger_up, .at = window, .device = 1}); });
    }
    void tap(std::string_view text) { tap(pia.place_of(text).value().centre()); }

    std::size_t party_of(Guest& guest) { return guest.net().party().members().size(); }

    // Ann takes the last step, from wherever there is room for it.
    void walk_up_to(Guest& other) {
        constexpr std::pair<Direction, Key> WAYS[] = {
            {Direction::right, Key::right}, {Direction::left, Key::left}, {Direction::up, Key::up}};
        const Tile goal = tile_of(other.me());
        for (const auto& [way, key] : WAYS) {
            const Tile step = next_tile({}, way), beside{goal.x - step.x, goal.y - step.y},
                       before{beside.x - step.x, beside.y - step.y};
            if (ann.play().world.ground().blocked(beside) || ann.play().world.ground().blocked(before)) continue;
            ann.go_to(other.me().map, before, way);
            ann.press(key);
            ground.pass(800ms);
            if (tile_of(ann.me()) == beside) return;
        }
        FAIL() << "nobody gets near him";
    }

    void meet_two_slimes() {
        ASSERT_TRUE(ann.net().start_encounter({Monster("Slime", 40, 0, 1, 1), Monster("Slime", 40, 0, 1, 1)}, {}));
        ground.pass(2s);
        for (Guest* guest : everybody) ASSERT_TRUE(guest->sees_fight());
    }
    // Until nobody of those who play is held in it any more.
    void fight(bool pia_plays) {
        const auto goes_on = [&] { return ann.sees_fight() || ben.sees_fight() || (pia_plays && pia.sees_fight()); };
        for (int rounds = 0; goes_on(); ++rounds) {
            ASSERT_LT(rounds, 300);
            if (ann.sees_fight()) ann.press(Key::enter);
            if (ben.sees_fight()) pad.press(Controller::a);
            if (pia_plays && pia.sees_fight()) tap(place_of(pia, TouchButton::interact));
            ground.pass(400ms);
        }
    }

    Playground ground;
    Guest &ann = ground.join("Ann"), &ben = ground.join("Ben"), &pia = join_on_a_phone();
    Guest* const everybody[3] = {&ann, &ben, &pia};
    Controller pad{ben};
};

TEST_F(ThreeFriends, FindEachOtherWhileOneShopsAndFightTogether) {
    ben.go_to("wendlemoor", {13, 15});
    pia.talk_to("Corl");
    ASSERT_TRUE(pia.reads("What would you like to do?"));

    ann.press(Key('o'));
    for (const char* name : {"Ben", "Pia"}) ASSERT_TRUE(ann.reads(name));
    ann.press(Key('o'));
    walk_up_to(ben);
    ann.press(Key::space);
    ASSERT_TRUE(ann.shows("Invite to Party"));
    ann.press(Key::space);
    EXPECT_TRUE(ann.reads("Invite sent to Ben."));
    ASSERT_TRUE(ben.reads("Party invite from Ann."));
    ASSERT_TRUE(ben.shows("Accept"));
    pad.press(Controller::a);
    EXPECT_TRUE(ben.reads("You have joined Ann's party."));
    EXPECT_TRUE(ann.reads("Ben has joined your party."));

    // Pia is asked while she shops. Her buttons go on meaning what the shop says.
    walk_up_to(pia);
    ann.press(Key::space);
    ASSERT_TRUE(ann.shows("Invite to Party"));
    ann.press(Key::enter);
    ASSERT_TRUE(pia.reads("Party invite from Ann. You can answer when you are done here."));
    const std::int64_t gold = pia.me().gold;
    tap(place_of(pia, TouchButton::interact)); // "Buy"
    EXPECT_TRUE(pia.shows("Buying"));
    tap(place_of(pia, TouchButton::interact));
    EXPECT_LT(pia.me().gold, gold);
    EXPECT_EQ(party_of(pia), 1u);
    for (int i = 0; i < 2; ++i) tap(place_of(pia, TouchButton::menu));
    ASSERT_TRUE(pia.reads("Party invite from Ann."));
    pia.photograph("invited_on_a_phone");
    tap("Accept");
    EXPECT_TRUE(pia.reads("You have joined Ann's party."));
    ground.pass(500ms);
    for (Guest* guest : everybody) ASSERT_EQ(party_of(*guest), 3u);

    meet_two_slimes();
    fight(true);
    ground.pass(1s);
    for (Guest* guest : everybody) {
        EXPECT_NE(guest->me().monster_kills, Tally());
        EXPECT_EQ(party_of(*guest), 3u);
        EXPECT_LE(guest->grip(), Grip::fixture);
    }

    // Pia's doorbell rings. Nobody waits for her for long, and she still belongs to them when she is back.
    for (int fights = 0; fights < 2; ++fights) {
        meet_two_slimes();
        const std::int64_t kills = pia.me().monster_kills["Slime"];
        fight(false);
        ground.pass(25s);
        EXPECT_FALSE(pia.sees_fight());
        EXPECT_EQ(pia.me().monster_kills["Slime"], kills + 2);
    }
    EXPECT_EQ(party_of(pia), 3u);
    meet_two_slimes();
    fight(true);
    EXPECT_LE(pia.grip(), Grip::fixture);
}

} // namespace
} // namespace qm
