// The views that tell of the character and his party: status, magic, professions, party.
#include <gmock/gmock.h>

#include "characters/skill_points.h"
#include "panels/menu/layout_check.h"
#include "play/play.h"
#include "rules/field_spells.h"
#include "rules/skilltree_system.h"
#include "rules/status.h"
#include "rules/status_list.h"

namespace qm {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Gives the first statuses of the table a value of 3 each, under their canonical names. Nothing is
// cleared beforehand, so a later call with a smaller count would leave the earlier statuses
// standing.
void afflict(Player& player, std::size_t count) {
    for (const StatusInfo& status : status_table().first(count)) player.statuses.set(status.canonical, 3);
}

// With all that his class can learn.
std::function<void(Player&)> master_of(const char* jobclass) {
    // The lambda keeps the bare pointer, so the class name must outlive it, as a string literal
    // does. The abilities are rebuilt last, because they follow from the ranks set in the loop.
    return [jobclass](Player& player) {
        player.jobclass = jobclass;
        player.level = 60;
        player.mp = 100;
        player.skill_points_total = 2000;
        for (const SkillTreeNode* node : list_nodes()) {
            if (section_allowed_for_jobclass(node->section, jobclass)) player.skill_tree_ranks.set(node->id, 1);
        }
        rebuild_skill_tree_abilities(player);
    };
}

TEST(StatusList, EachStatusStandsOnceInTheOrderOfTheTable) {
    // Two spellings of one status give a single entry: poisoned 3 and poison 2 come out as Poison
    // 3, not 5. Values of zero and below drop out, and so does bleed_stacks in spite of its 4.
    const Tally statuses{{"poisoned", 3},     {"poison", 2}, {"bleed_stacks", 4}, {"sleep", 0},
                         {"plasma-burst", 1}, {"aura", 9},   {"stunned", 2},      {"blind", -1}};
    EXPECT_THAT(active_statuses(statuses), ElementsAre(ActiveStatus{"Poison", 3}, ActiveStatus{"Stun", 2},
                                                       ActiveStatus{"Plasma Burst", 1}, ActiveStatus{"Aura", 9}));
}

TEST(StatusView, GrowsWithTheStatusesAndNeverLeavesTheScreen) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    ann.open_menu("STATUS");
    // The counts rise because afflict takes nothing away. Confused stands beyond the first three
    // statuses but within the first ten, so its line must appear from the third round on.
    for (const std::size_t count : {0u, 3u, 10u, 37u}) {
        afflict(*ann.net().roster().local(), count);
        test::expect_tidy(ann, "STATUS", count == 0 ? 630 : 760);
        EXPECT_EQ(ann.shows("Confused: 3T"), count >= 10);
        ann.photograph(fmt::format("status_{}", count));
    }
}

TEST(ProfessionsView, ShowsWhatIsLeftOfEachLevel) {
    Playground ground;
    Guest& ann = ground.join("Ann", [](Player& her) { her.professions["Fishing"] = {5, xp_to_next(5) - 17}; });
    ann.open_menu("PROFESSIONS");
    EXPECT_TRUE(ann.shows("Mining: Lv 1 (0 xp)"));
    EXPECT_TRUE(ann.shows("Smithing requires a smithing hammer. Corl the blacksmith sells one."));
    EXPECT_NEAR(ann.place_of("17 xp to next").value().y, ann.place_of("Fishing: Lv 5").value().bottom(), 4);
    test::expect_tidy(ann, "PROFESSIONS", 580);
    ann.photograph("professions");
}

TEST(MagicView, EverySpellOfAMageIsReachedAndRead) {
    Playground ground;
    Guest& ann = ground.join("Ann", master_of("Mage"));
    ASSERT_GE(ann.me().magic.size(), 25u);
    ann.open_menu("MAGIC");
    // Walks a copy of the list while the cursor moves down in step, so that a spell further down
    // has to be scrolled into sight by the time its turn comes.
    for (const AbilityPtr& spell : std::vector(ann.me().magic)) {
        EXPECT_TRUE(ann.shows(fmt::format("{}  (MP {})", spell->name(), spell->facts().cost)));
        test::expect_tidy(ann, "MAGIC", 580);
        ann.press(Key::down);
    }
    ann.photograph("magic");
    ann.press(Key::home);
    ann.press(Key::enter);
    EXPECT_TRUE(ann.shows("That spell can't be used outside of combat."));
    EXPECT_EQ(ann.grip(), Grip::modal);
}

TEST(MagicView, AHealingGoesFromThereToAMemberOfTheParty) {
    Playground ground;
    Guest &ann = ground.join("Ann", master_of("Cleric")), &bob = ground.join("Bob", [](Player&him) { him.hp = 5; });
    ann.lead(bob);
    bob.open_menu("MAGIC");
    EXPECT_TRUE(bob.shows("No spells learned."));

    ann.open_menu("MAGIC");
    // Row and cursor start together at the top. If the spell were absent, at() would throw instead
    // of letting the loop run on.
    for (std::size_t row = 0; ann.me().magic.at(row)->name() != "Warm Hands"; ++row) ann.press(Key::down);
    ann.press(Key::enter);
    // LOGOUT belongs to the menu's list, so its absence shows that choosing the spell closed the
    // menu. The aim outlasts that and is still there when PARTY is opened.
    EXPECT_FALSE(ann.shows("LOGOUT"));
    ann.open_menu("PARTY");
    ann.press(Key('l')); // means nothing while she aims
    ann.click({900, 540});
    EXPECT_TRUE(ann.shows("Select a party member to cast."));

    Player& her = *ann.net().roster().local();
    // Without mana the cast is refused, yet the aim stays: once the mana is back, a click on Bob
    // casts without the spell being chosen anew.
    const std::int64_t mana = std::exchange(her.mp, 0);
    for (const Key key : {Key::down, Key::enter}) ann.press(key);
    EXPECT_TRUE(ann.shows("doesn't have enough MP!"));
    her.mp = mana;
    ann.click("Bob   ");
    ground.pass(100ms);
    EXPECT_GT(bob.me().hp, 5);
    EXPECT_TRUE(ann.shows(fmt::format("HP: {}/", bob.me().hp)));
    EXPECT_EQ(ann.me().mp, mana - known_spell(ann.me(), "Warm Hands")->facts().cost);
    EXPECT_FALSE(ann.play().aim());
}

TEST(PartyView, TheLeaderKicksWhomHeChoseWhoeverLeavesMeanwhile) {
    Playground ground;
    Guest &zoe = ground.join("Zoe"), &dan = ground.join("Dan"), &bob = ground.join("bob"), &cat = ground.join("Cat");
    for (Guest* follower : {&dan, &bob, &cat}) zoe.lead(*follower);
    for (const PlayerPtr& member : zoe.net().party().members()) afflict(*member, 10);
    zoe.open_menu("PARTY");
    EXPECT_TRUE(zoe.shows("Party Leader: Zoe"));
    for (const Key key : {Key::up, Key::down}) zoe.press(key); // to Cat
    test::expect_tidy(zoe, "PARTY", 760);
    zoe.photograph("party");

    bob.open_menu("PARTY");
    // He follows Zoe, so his K sends nothing, while his L shrinks the party from four to three.
    bob.press(Key('k'));
    EXPECT_THAT(bob.sent("party_kick"), IsEmpty());
    bob.press(Key('l'));
    ASSERT_EQ(zoe.net().party().members().size(), 3u);

    // K is held through five frames with repeats. It must cost Cat her place, though bob's leaving
    // may have shifted her row, and must not go on to Dan afterwards.
    zoe.key_down(Key('k'));
    for (int i = 0; i < 5; ++i) {
        zoe.frame();
        zoe.key_repeats(Key('k'));
    }
    EXPECT_TRUE(zoe.shows("Dan   "));
    EXPECT_FALSE(zoe.shows("Cat   "));
}

TEST(PartyView, ItsLinesAreClicked) {
    Playground ground;
    Guest &zoe = ground.join("Zoe"), &dan = ground.join("Dan"), &bob = ground.join("bob");
    for (Guest* follower : {&dan, &bob}) zoe.lead(*follower);
    zoe.open_menu("PARTY");
    zoe.click("Dan   ");
    zoe.click("[K] Kick Member");
    EXPECT_TRUE(zoe.shows("bob   ") && !zoe.shows("Dan   "));
    bob.open_menu("PARTY");
    bob.click("[L] Leave Party");
    EXPECT_TRUE(bob.shows("Party Leader: bob") && bob.shows("[L] Leave Party"));
    test::expect_tidy(bob, "PARTY", 580);
    bob.photograph("party_alone");
}

TEST(PartyView, ALargePartyScrollsWithTheCursor) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    json::array names{"Ann"};
    // Fifteen kids and Ann make sixteen. Numbers from 10 to 24 keep the names equally long and in
    // the same order by text as by number.
    for (int i = 10; i < 25; ++i) {
        const std::string name = fmt::format("Kid{}", i);
        ann.net().roster().add(std::make_shared<Player>(0, 0, name));
        names.emplace_back(name);
    }
    ann.hears({{"type", "party_update"}, {"leader", "Ann"}, {"members", names}});
    ann.open_menu("PARTY");
    EXPECT_TRUE(ann.shows("Kid10") && !ann.shows("Kid24"));
    // Twenty steps are more than the fifteen from first to last, so the cursor must stop at the
    // end rather than come round to the top.
    for (int i = 0; i < 20; ++i) ann.key_repeats(Key::down);
    EXPECT_TRUE(!ann.shows("Kid10") && ann.shows("Kid24"));
    test::expect_tidy(ann, "PARTY", 760);
}

} // namespace
} // namespace qm
