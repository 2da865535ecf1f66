#include <gmock/gmock.h>

#include "net/network_client.h"
#include "tools/playground.h"

namespace qm {
namespace {

using testing::IsEmpty;
using testing::SizeIs;

class FaceToFace : public testing::Test {
protected:
    FaceToFace() { meet(); }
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
    EXPECT_TRUE(ann.shows("Invited Bob to party."));
    EXPECT_TRUE(bob.shows("Party invite from Ann."));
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

TEST_F(FaceToFace, TheMenuHoldsThePlayerUntilTheOtherOneLeaves) {
    ann.press(Key('e'));
    ann.press(Key::down);
    ann.press(Key('o'));
    EXPECT_THAT(ann.sent("move"), IsEmpty());
    EXPECT_FALSE(ann.shows("Online"));
    bob.go_to("wendlemoorinn", {8, 8});
    EXPECT_EQ(ann.grip(), Grip::fixture);
}

TEST_F(FaceToFace, TheNextNewKeyAnswersAnInvitation) {
    const struct {
        Key key;
        std::size_t accepted, declined;
    } CASES[] = {{Key('y'), 1, 0}, {Key('n'), 0, 1}, {Key::escape, 0, 1}, {Key::app_back, 0, 1}, {Key('m'), 0, 0}};
    for (const auto& one : CASES) {
        SCOPED_TRACE(key_name(one.key));
        bob.key_down(Key('q'));
        bob.frame();
        bob.hears({{"type", "party_invite_request"}, {"from", "Ann"}});
        bob.key_repeats(Key('q'));
        bob.key_up(Key('q'));
        bob.press(one.key);
        EXPECT_THAT(bob.sent("party_invite_accept"), SizeIs(one.accepted));
        EXPECT_THAT(bob.sent("party_invite_decline"), SizeIs(one.declined));
        EXPECT_EQ(bob.grip(), Grip::fixture);
        EXPECT_FALSE(bob.shows("LOGOUT"));
    }
    EXPECT_TRUE(bob.shows("Mini-map OFF"));

    bob.hears({{"type", "party_invite_request"}});
    EXPECT_EQ(bob.grip(), Grip::fixture);
    EXPECT_EQ(ground.logged("from nobody"), 1);
}

} // namespace
} // namespace qm
