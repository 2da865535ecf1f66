#include "characters/party.h"

#include <gmock/gmock.h>

using qm::Party;
using testing::ElementsAre;

namespace {

qm::PlayerPtr player(const char* name) { return std::make_shared<qm::Player>(0, 0, name); }

} // namespace

TEST(Party, HasALeaderAsLongAsItHasMembers) {
    const auto anna = player("Anna"), ben = player("Ben"), cleo = player("Cleo");
    Party party({anna, ben, cleo});
    EXPECT_EQ(party.leader(), anna);
    party.promote_leader(cleo);
    EXPECT_THAT(party.members(), ElementsAre(cleo, anna, ben));
    party.promote_leader(player("Dora"));
    party.remove_member(anna);
    EXPECT_EQ(party.leader(), cleo);
    party.remove_member(cleo);
    EXPECT_EQ(party.leader(), ben);
    party.remove_member(ben);
    EXPECT_EQ(party.leader(), nullptr);
    EXPECT_FALSE(party.is_leader("Ben"));
}

TEST(Party, KnowsMembersAsObjectsAndItsLeaderById) {
    const auto anna = player("Anna"), same_anna = player("Anna");
    Party party({anna});
    party.add_member(anna);
    EXPECT_EQ(party.members().size(), 1u);
    EXPECT_FALSE(party.is_member(same_anna));
    EXPECT_TRUE(party.is_leader(*same_anna));
    EXPECT_TRUE(party.is_leader("Anna"));
    EXPECT_FALSE(party.is_leader("anna"));
    party.add_member(same_anna);
    EXPECT_EQ(party.members().size(), 2u);

    anna->hp = 0;
    EXPECT_THAT(party.alive_members(), ElementsAre(same_anna));
}
