/*
 * Covers parties from the invitation to the kick, with two guests who stand face to face.
 * FaceToFace uses the playground's server for both sides, so an action of Ann's shows on Bob's
 * screen and in both lists of members. AnInvitation builds on it but delays Bob's server by an
 * hour and feeds him invitations by hand, so that only his own client decides what happens. As
 * with friend requests, reads() gives an invitation the time it needs before keys count as
 * answers.
 */
#include <gmock/gmock.h>

#include <set>

#include "net/network_client.h"
#include "tools/playground.h"

namespace qm {
namespace {

using testing::IsEmpty;
using testing::SizeIs;

// The guests are members with initialisers, so both have joined by the time the constructor places
// them.
class FaceToFace : public testing::Test {
protected:
    FaceToFace() { meet(); }
    // Puts them on neighbouring tiles, each looking at the other, so that a key to speak reaches
    // the other player. Called again when a test needs them back in that position.
    void meet() {
        ann.go_to("wendlemoor", {12, 6}, Direction::right);
        bob.go_to("wendlemoor", {13, 6}, Direction::left);
    }

    Playground ground;
    Guest &ann = ground.join("Ann"), &bob = ground.join("Bob");
};

TEST_F(FaceToFace, InviteAcceptAndKick) {
    ann.press(Key::space);
    ann.photograph("party_menu");
    ann.click("Invite to Party");
    EXPECT_TRUE(ann.shows("Invite sent to Bob."));
    EXPECT_TRUE(bob.reads("Party invite from Ann."));
    bob.photograph("invitation");
    bob.press(Key::enter);
    EXPECT_EQ(bob.grip(), Grip::fixture) << "the key that accepts also spoke to Ann";
    EXPECT_THAT(ann.net().party().members(), SizeIs(2));

    meet();
    bob.press(Key::space);
    EXPECT_EQ(bob.grip(), Grip::fixture) << "only who leads can kick";
    ann.press(Key::space);
    EXPECT_TRUE(ann.shows("Kick from Party"));
    ann.press(Key::space);
    EXPECT_TRUE(ann.shows("Kicked Bob from party."));
    EXPECT_THAT(bob.net().party().members(), SizeIs(1));
}

TEST_F(FaceToFace, OnOnesOwnTileAStrangerIsMeantAndAFriendIsnt) {
    for (Guest* guest : {&ann, &bob}) guest->go_to("wendlemoor", {12, 6}, Direction::right);
    ann.press(Key('e'));
    ann.click("Invite to Party");
    bob.reads("Party invite from Ann.");
    bob.press(Key::enter);
    ASSERT_THAT(ann.net().party().members(), SizeIs(2));
    // Without a party, the other one on the same tile was addressed and the menu came up. Now that
    // he is a member, the same key must do nothing.
    ann.press(Key('e'));
    EXPECT_EQ(ann.grip(), Grip::fixture) << "the next press would kick him";
}

TEST_F(FaceToFace, TheMenuHoldsThePlayerUntilTheOtherOneLeaves) {
    ann.press(Key('e'));
    // With the menu open, Down moves the choice instead of the player, and O does not open the
    // online list.
    ann.press(Key::down);
    ann.press(Key('o'));
    EXPECT_THAT(ann.sent("move"), IsEmpty());
    EXPECT_FALSE(ann.shows("Online"));
    bob.go_to("wendlemoorinn", {8, 8});
    EXPECT_EQ(ann.grip(), Grip::fixture);
}

TEST_F(FaceToFace, TheServersWordsAreAllThatTheInviterReads) {
    // The second round invites him again while the first invitation is still open, so the server
    // gives its other answer.
    for (const char* answer : {"Invite sent to Bob.", "Invite already sent to Bob. ("}) {
        ann.press(Key::space);
        ann.press(Key::enter);
        EXPECT_TRUE(ann.shows(answer));
        EXPECT_FALSE(ann.shows("Invited Bob"));
        ground.pass(300ms); // nobody is spoken to twice within that time
    }
}

TEST_F(FaceToFace, WhoKicksOneMemberKicksNoOtherOneInHisPlace) {
    Guest& cid = ground.join("Cid");
    for (Guest* follower : {&bob, &cid}) ann.lead(*follower);
    ann.open_menu("PARTY");
    // The list changes only when the server has answered. By then Cid has moved up into Bob's row,
    // while K is still being struck.
    ann.delay = 150ms;
    for (int press = 0; press < 10; ++press) {
        ann.key_down(Key('k'));
        ann.key_up(Key('k'));
        ground.pass(110ms);
    }
    // A set, because several strikes may each have sent a packet for Bob. As sent() gives out
    // packets once, the second call sees only what followed the first.
    const auto kicked = [&] {
        std::set<std::string> names;
        for (const json::object& packet : ann.sent("party_kick")) names.emplace(packet.at("target").as_string());
        return names;
    };
    EXPECT_THAT(kicked(), testing::ElementsAre("Bob"));
    // The pause ends the series of strikes, so the next K is a new decision and counts for Cid.
    ground.pass(400ms);
    ann.press(Key('k'));
    EXPECT_THAT(kicked(), testing::ElementsAre("Cid"));
}

// Bob is invited, and the server is an hour away.
class AnInvitation : public FaceToFace {
protected:
    // The delay is set before the invitation, after the base class has placed both guests.
    AnInvitation() {
        bob.delay = 1h;
        invite("Ann");
    }
    void invite(const char* inviter) {
        bob.hears({{"type", "party_invite_request"}, {"from", inviter}, {"expires_in", 30}});
    }
    using Answers = std::pair<std::size_t, std::size_t>; // yes and no
    // Reading takes the packets away, so each call tells only of the answers since the last one.
    // Tests also call it just to clear the count.
    Answers answers() { return {bob.sent("party_invite_accept").size(), bob.sent("party_invite_decline").size()}; }
};

TEST_F(AnInvitation, IsAnsweredByItsKeysAndButtonsAndByNothingElse) {
    constexpr Answers YES{1, 0}, NO{0, 1}, NOTHING{0, 0};
    const std::pair<Key, Answers> KEYS[] = {
        {Key('y'), YES},      {Key::enter, YES},        {Key::space, YES},   {Key('n'), NO},      {Key::escape, NO},
        {Key::backspace, NO}, {Key::app_back, NOTHING}, {Key('m'), NOTHING}, {Key('q'), NOTHING}, {Key::left, NOTHING}};
    for (const auto& [key, answer] : KEYS) {
        SCOPED_TRACE(key_name(key));
        // Ann's first invitation is still open in the first round. A second from her does not
        // queue behind it, or the text would still be there after the answer.
        invite("Ann");
        bob.reads("Party invite from Ann.");
        bob.press(key);
        EXPECT_EQ(answers(), answer);
        EXPECT_EQ(bob.shows("Party invite from Ann."), answer == NOTHING);
        EXPECT_FALSE(bob.shows("LOGOUT"));
    }
    // The left key in the last round moved him, though the invitation was on his screen.
    EXPECT_FALSE(bob.sent("move").empty()) << "he walks on";
    bob.click("Decline");
    EXPECT_EQ(answers(), NO);
    invite("Ann");
    bob.reads("Party invite from Ann.");
    bob.click("Accept");
    EXPECT_EQ(answers(), YES);

    // An invitation without a sender could not be answered, so it is logged and dropped.
    bob.hears({{"type", "party_invite_request"}});
    EXPECT_EQ(bob.grip(), Grip::fixture);
    EXPECT_EQ(ground.logged("from nobody"), 1);
}

TEST_F(AnInvitation, StaysAsLongAsItCanBeAccepted) {
    // Ann's invitation lasts 30 s. At 20 s Cyd's comes in front of it and is declined; at 28 s
    // Ann's is still there, and at 31 s it has run out. Being covered does not prolong it.
    ground.pass(20s);
    invite("Cyd");
    EXPECT_TRUE(bob.reads("Party invite from Cyd."));
    bob.press(Key('n'));
    EXPECT_TRUE(bob.shows("Party invite from Ann.")) << "nobody has answered her";
    ground.pass(8s);
    EXPECT_TRUE(bob.shows("Party invite from Ann."));
    ground.pass(3s);
    EXPECT_FALSE(bob.shows("Accept"));
    EXPECT_TRUE(bob.shows("Ann's party invite has run out."));
}

TEST_F(AnInvitation, WaitsBehindWhateverHasTheKeys) {
    // Opens the menu. An invitation does not take the keys from it but announces itself with a
    // notice, and Enter and both Escapes still belong to the menu.
    bob.press(Key('x'));
    EXPECT_FALSE(bob.shows("Accept"));
    invite("Cyd");
    bob.frame();
    EXPECT_TRUE(bob.shows("Party invite from Cyd. You can answer when you are done here."));
    bob.photograph("invitation_behind_the_menu");
    bob.press(Key::enter); // the status
    for (int i = 0; i < 2; ++i) bob.press(Key::escape);
    EXPECT_EQ(answers(), Answers());
    // The newer invitation comes first. A friend request waits until both invitations have been
    // answered.
    EXPECT_TRUE(bob.shows("Accept") && bob.shows("Party invite from Cyd."));

    bob.hears({{"type", "friend_request"}, {"from", "Dot"}});
    EXPECT_TRUE(bob.reads("Party invite from Cyd.") && !bob.shows("Friend request from Dot")) << "that can wait";
    bob.press(Key('n'));
    EXPECT_TRUE(bob.reads("Party invite from Ann."));
    bob.press(Key('n'));
    EXPECT_EQ(answers(), Answers(0, 2));
    EXPECT_TRUE(bob.reads("Friend request from Dot"));
}

TEST_F(AnInvitation, WhatWasMeantForTheMapAnswersNothing) {
    bob.reads("Party invite from Ann.");
    bob.press(Key('n'));
    // Clears the decline of the first invitation from the count.
    answers();
    bob.go_to("wendlemoor", {13, 6}, Direction::left);
    invite("Ann");
    // Struck right after the invitation came, with no time to read it, so Space goes to the map
    // and opens the menu for Ann.
    bob.key_down(Key::space); // he wants to speak to her
    bob.key_up(Key::space);
    bob.frame();
    EXPECT_EQ(answers(), Answers());
    EXPECT_TRUE(bob.shows("Invite to Party"));
}

TEST_F(FaceToFace, WhoeverAcceptsTooLateReadsSo) {
    ann.sends({{"type", "party_invite"}, {"target", "Bob"}});
    bob.delay = 1s;
    // He says yes at 29.5 s, while the invitation is still on his screen, but with a second of
    // delay the answer comes after the 30 s are over. The server's refusal must then be told to
    // him.
    ground.pass(29'500ms);
    bob.press(Key('y'));
    ground.pass(3s);
    EXPECT_TRUE(bob.shows("Ann's party invite has run out."));
    EXPECT_THAT(bob.net().party().members(), SizeIs(1));
}

} // namespace
} // namespace qm
