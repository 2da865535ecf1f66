/*
 * Checks that a Party takes its first member for leader and copes with having none, and that
 * membership goes by the object while leadership goes by the id.
 */
#include "characters/party.h"

#include <gtest/gtest.h>

using qm::Party;

namespace {

qm::PlayerPtr player(const char* name) { return std::make_shared<qm::Player>(0, 0, name); }

} // namespace

TEST(Party, HasALeaderAsLongAsItHasMembers) {
    const auto anna = player("Anna"), ben = player("Ben");
    EXPECT_EQ(Party({anna, ben}).leader(), anna);
    EXPECT_EQ(Party().leader(), nullptr);
    EXPECT_FALSE(Party().is_leader("Ben"));
}

TEST(Party, KnowsMembersAsObjectsAndItsLeaderById) {
    const auto anna = player("Anna"), same_anna = player("Anna");
    Party party({anna});
    EXPECT_TRUE(party.is_member(anna));
    EXPECT_FALSE(party.is_member(same_anna));
    // Another object with the id Anna counts as leader without being a member.
    EXPECT_TRUE(party.is_leader(*same_anna));
    EXPECT_TRUE(party.is_leader("Anna"));
    EXPECT_FALSE(party.is_leader("anna"));
}
