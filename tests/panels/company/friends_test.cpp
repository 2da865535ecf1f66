/*
 * Follows a friend request from the asking to the answer, and the list of friends that results.
 * Requests are typed as /friend in the chat, sent as packets or fed straight into a client. Much
 * of it is about timing: a request takes keys only after it has been in sight for a while, so the
 * tests call Guest::reads() where the player is to have read it and leave it out where a key comes
 * too early. friend_entries is also tested alone, on a roster without a screen.
 */
#include "panels/company/friends.h"

#include <gtest/gtest.h>

#include "net/picture/roster.h"
#include "tools/playground.h"

namespace {

using namespace qm;

// Asks through the chat, as a player would. The asker must be free to type, because T does not
// reach the box from behind another panel.
void ask(Guest& asker, const std::string& whom) {
    asker.press(Key('t'));
    asker.type("/friend " + whom);
    asker.press(Key::enter);
}

TEST(Friends, ThoseOnlineComeFirstAndNobodyTwice) {
    Roster roster;
    for (const char* name : {"Ann", "zed", "Yan"}) {
        auto player = std::make_shared<Player>(0, 0, name);
        player->id = name;
        roster.add(player);
    }
    roster.log_in(roster.find("Ann"));
    // Ann herself, the empty name and the null are left out, and " zed " counts as the zed already
    // there. Yan and zed are in the roster and so come first; Abe is not.
    roster.local()->friends = {"zed", "Abe", "Ann", "", " zed ", nullptr, "Yan"};
    EXPECT_EQ(friend_entries(roster), (std::vector<FriendEntry>{{"Yan", true}, {"zed", true}, {"Abe", false}}));
}

TEST(Friends, AreMadeByKeyOrByClick) {
    Playground ground;
    Guest &ann = ground.join("Ann"), &bob = ground.join("Bob"), &cyd = ground.join("Cyd");
    ann.press(Key('f'));
    ann.photograph("friends_none");
    ann.press(Key('f'));
    ask(bob, "Ann");
    ask(cyd, "Ann");
    EXPECT_TRUE(ann.reads("Friend request from Bob"));
    ann.photograph("friends_request");

    ann.key_down(Key('y'));
    ann.frame();
    // Y is still down from the answer to Bob. Its repeat must not accept Cyd, whose request comes
    // up next.
    ann.key_repeats(Key('y'));
    ann.frame();
    EXPECT_TRUE(ann.reads("Friend request from Cyd")) << "a held key answers only once";
    ann.click("Accept");
    for (Guest* guest : {&ann, &bob, &cyd}) {
        guest->press(Key('f'));
        // Ann now has two friends online, and the others have only her.
        EXPECT_EQ(std::ranges::count(guest->texts(), "Online"), guest == &ann ? 2 : 1);
    }
    ann.photograph("friends_list");
}

TEST(Friends, OneAnswerIsEnoughForTwoWhoHaveAskedEachOther) {
    Playground ground;
    Guest &ann = ground.join("Ann"), &bob = ground.join("Bob");
    ask(ann, "Bob");
    // Bob sends the packet directly, so that no key of his can answer the request already on his
    // screen.
    bob.sends({{"type", "friend_request"}, {"target", "Ann"}});
    ASSERT_TRUE(ann.reads("Friend request from Bob") && bob.shows("Friend request from Ann"));
    ann.click("Accept");
    for (Guest* guest : {&ann, &bob}) {
        EXPECT_FALSE(guest->shows("Friend request from"));
        EXPECT_LE(guest->grip(), Grip::beside);
    }
}

TEST(Friends, ASecondPressAnswersNoSecondPlayer) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    for (const char* name : {"Anna", "Ann-Marie"}) ann.hears({{"type", "friend_request"}, {"from", name}});
    ann.reads("Friend request from Anna");
    ann.press(Key::enter);
    // Five hurried strikes within 200 ms, as by someone who hammers on Enter. The request that
    // moves up must outlast them, so just one acceptance is sent.
    for (int i = 0; i < 5; ++i) {
        ann.key_down(Key::enter);
        ann.key_up(Key::enter);
        ground.pass(40ms);
    }
    EXPECT_EQ(ann.sent("friend_accept").size(), 1u);
    EXPECT_TRUE(ann.shows("Friend request from Ann-Marie"));
}

TEST(Friends, ARequestTakesNoKeyThatWasMeantForTheChat) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    const auto strikes = [&](Key key, int times) {
        for (int i = 0; i < times; ++i) {
            ann.key_down(key);
            ann.key_up(key);
            ground.pass(110ms);
        }
    };
    for (const Key key : {Key::backspace, Key::enter}) { // she deletes all that she wrote, or sends it
        ann.press(Key('t'));
        ann.type("hey");
        ann.hears({{"type", "friend_request"}, {"from", "Bob"}});
        ground.pass(2s);
        // "hey" has three letters, so of eight strokes on backspace the last five find nothing to
        // delete; of the Enters only the first has a line to send. The strokes left over must not
        // answer Bob, although his request has been there for two seconds.
        strikes(key, 8);
        EXPECT_EQ(ann.sent("friend_decline").size() + ann.sent("friend_accept").size(), 0u);
    }
    EXPECT_TRUE(ann.reads("Friend request from Bob"));
    ann.press(Key('n'));
    EXPECT_EQ(ann.sent("friend_decline").size(), 1u);
}

TEST(Friends, WhoIsAskedAgainAndAgainWalksOn) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    for (const char* name : {"Bob", "Cyd", "Dot"}) ann.hears({{"type", "friend_request"}, {"from", name}});
    ann.reads("Friend request from Bob");
    // Three requests are waiting, yet a held S still walks, since it is not one of the answering
    // keys.
    ann.hold(Key('s'), 1s);
    EXPECT_FALSE(ann.sent("move").empty());
    EXPECT_TRUE(ann.shows("Friend request from Bob"));
}

TEST(Friends, NoNoticeHidesWhoIsAsking) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    ann.hears({{"type", "friend_request"}, {"from", "Bob"}});
    ann.hears({{"type", "announce"}, {"message", "The server restarts soon."}});
    ann.press(Key('m'));
    ann.photograph("friends_below_notices");
    // Notices are stacked above the request, so its text has to begin below the last of them.
    EXPECT_GT(ann.place_of("request from Bob").value().y, ann.place_of("Mini-map OFF").value().bottom());
}

TEST(Friends, EscapeDeclinesFirstAndThenCloses) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    json::array many;
    // Fifteen names, from friend_a to friend_o.
    for (char letter = 'a'; letter <= 'o'; ++letter) many.emplace_back(std::string("friend_") + letter);
    ann.hears({{"type", "friend_list"}, {"friends", many}});
    ann.press(Key('f'));
    EXPECT_FALSE(ann.shows("friend_m"));
    ann.wheel(-1);
    for (int i = 0; i < 4; ++i) ann.press(Key::down);
    // Twelve rows are in sight, first a to l. Five steps down are asked for, but the list stops
    // after three, where it shows d to o.
    EXPECT_TRUE(ann.shows("friend_d") && ann.shows("friend_o"));

    ann.hears({{"type", "friend_request"}, {"from", "Bob"}});
    ann.reads("Friend request from Bob");
    ann.photograph("friends_both");
    // The request lies over the list and gets Escape first; only the next one closes the list.
    ann.press(Key::escape);
    EXPECT_EQ(ann.sent("friend_decline").at(0).at("from"), "Bob");
    EXPECT_TRUE(ann.shows("Friends (15)"));
    ann.press(Key::escape);
    EXPECT_EQ(ann.grip(), Grip::fixture);
}

TEST(Friends, AnEscapeThatComesTooEarlyToDeclineClosesTheList) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    ann.press(Key('f'));
    ann.hears({{"type", "friend_request"}, {"from", "Bob"}});
    // There was no time to read the request, so Escape passes it by and goes to the list behind.
    ann.press(Key::escape);
    EXPECT_TRUE(ann.sent("friend_decline").empty());
    EXPECT_TRUE(ann.shows("Friend request from Bob"));
    EXPECT_FALSE(ann.shows("Friends (0)"));
}

} // namespace
