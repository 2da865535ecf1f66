/*
 * Checks monsters as they come out of records, go back into them and fight. The reading tests feed
 * JSON to Monster::from_dict: missing or unreadable values get defaults, readable ones are put
 * into a standard form, and a complete record must return from to_dict letter for letter. The
 * wounded wolf is that complete record and also the raw material for the tests of huge numbers and
 * of copies. Fights use a seeded Random, so their rolls repeat.
 */
#include "characters/monster.h"

#include <gmock/gmock.h>

#include <map>

using qm::Monster;
using testing::ElementsAre;
using testing::StartsWith;
namespace json = qm::json;

namespace {

Monster read(std::string_view text) { return Monster::from_dict(qm::parse_json(text).as_object()); }

constexpr std::string_view WOUNDED_WOLF =
    R"({"id":"enemy_7","name":"Wolf","hp":12,"max_hp":30,"mp":1,"max_mp":4,)"
    R"("atk":6,"exp":9,"gold":5,"speed":11,"tier":1,"stats":{"DEF":3,"STR":8},"sprite_path":"data/monsters/wolf.png",)"
    R"("battle_sprite_index":8,"battle_frame_w":64,"battle_frame_h":null,"weaknesses":["fire"],)"
    R"("shield_max":5,"shield":0,"physical_barrier_max":2,"magic_barrier_max":1,"physical_barrier":0,)"
    R"("magic_barrier":1,"broken_turns":2,"drops":[{"item":{"name":"Fur","type":"material","effect":0,"slot":null,)"
    R"("bonus":{},"price":14,"rarity":"common","level_req":1,"set_id":null,"set_size":0,"set_bonus":{},"tags":[]},)"
    R"("chance":0.4}],"magic":[],"skills":[],"ai_tags":["pack"],"ai_profile":{"mood":"bad"},"_kit_autofilled":true})";

} // namespace

// The comparison is of text, so the order of the keys counts too, and the zeros of shield and
// physical_barrier must not be refilled from their maxima.
TEST(MonsterDict, KeepsEverythingOnTheWay) { EXPECT_EQ(qm::write_json(read(WOUNDED_WOLF).to_dict()), WOUNDED_WOLF); }

TEST(MonsterDict, FillsInWhatIsMissing) {
    const Monster nobody = read("{}");
    EXPECT_EQ(nobody.hp, 10);
    EXPECT_EQ(nobody.max_hp, 10);
    EXPECT_THAT(nobody.id, StartsWith("enemy_"));
    // The prefix enemy_ takes 6 characters, and the part that makes each id new takes the other
    // 32.
    EXPECT_EQ(nobody.id.size(), 38u);
    EXPECT_EQ(nobody.stats, (qm::Tally{{"STR", 1}, {"DEF", 2}, {"MDEF", 2}, {"SPD", 8}, {"LCK", 5}, {"INT", 1}}));
    EXPECT_NE(read("{}").id, nobody.id);

    const Monster ghost =
        read(R"({"name":"Ghost","max_hp":40,"shield":6,"magic_barrier_max":3,"magic_barrier":null,)"
             R"("sprite":"monsters\\ghost.png","frame_w":48,"tier":" Boss ","weaknesses":[" Light ",""],)"
             R"("skills":["Bash",null,{"name":"Howl"}]})");
    // With only max_hp given, hp starts full. Likewise a shield of 6 without a maximum sets
    // shield_max to 6, and a null magic_barrier is filled to its maximum of 3.
    EXPECT_EQ(ghost.hp, 40);
    EXPECT_EQ(ghost.shield_max, 6);
    EXPECT_EQ(ghost.barriers, (qm::Barriers{0, 0, 3, 3}));
    EXPECT_EQ(ghost.sprite_path, "monsters/ghost.png");
    EXPECT_EQ(ghost.battle_frame.width, 48);
    EXPECT_EQ(ghost.tier, Monster::BOSS_TIER);
    EXPECT_THAT(ghost.weaknesses, ElementsAre("light"));
    ASSERT_EQ(ghost.skills.size(), 2u);
    EXPECT_EQ(ghost.skills[1]->name(), "Howl");
}

TEST(MonsterDict, KnowsAbilitiesByLooseNames) {
    const Monster imp =
        read(R"({"magic":[{"name":"iceshard","cost":1,"damage":2},{"name":"Dark Glare","cost":3,"damage":4}],)"
             R"("skills":[" tail SWIPE ","Fireball",{"name":"Sulk"}]})");
    const auto names = [](const std::vector<qm::AbilityPtr>& abilities) {
        std::vector<std::string> list;
        for (const qm::AbilityPtr& ability : abilities) {
            list.push_back(fmt::format("{} {}", ability->name(), ability->facts().cost));
        }
        return list;
    };
    // A name the game knows brings its own facts, so the cost of 1 in the record gives way to 5
    // for Ice Shard. Dark Glare and Sulk are unknown and keep what the record says, or cost 0
    // where it says nothing.
    EXPECT_THAT(names(imp.magic), ElementsAre("Ice Shard 5", "Dark Glare 3"));
    EXPECT_THAT(names(imp.skills), ElementsAre("Tail Swipe 4", "Fireball 15", "Sulk 0"));
    EXPECT_TRUE(imp.skills[1]->is_spell());
}

TEST(MonsterDict, SurvivesNonsense) {
    const Monster odd = read(R"({"id":7,"name":["x"],"hp":"many","atk":{},"stats":[],"sprite_path":"../../etc/passwd",)"
                             R"("drops":[3,{"item":{"name":"Fur"}},{"chance":1}],"magic":{"a":1},"shield":"full",)"
                             R"("shield_max":4,"ai_profile":[]})");
    EXPECT_EQ(odd.hp, 10);
    EXPECT_THAT(odd.id, StartsWith("enemy_"));
    EXPECT_EQ(odd.sprite_path, "");
    // A drop needs both an item and a chance; the three here are a bare number and two halves.
    EXPECT_TRUE(odd.drops.empty());
    EXPECT_EQ(odd.shield, 4);
}

TEST(MonsterDict, SurvivesNumbersOfAnySize) {
    const json::object wolf = qm::parse_json(WOUNDED_WOLF).as_object();
    qm::Random random(3);
    for (const std::int64_t huge : {std::int64_t{1} << 53, -(std::int64_t{1} << 53), INT64_MAX, INT64_MIN}) {
        json::object record = wolf;
        for (auto& member : record) {
            // Only numbers directly in the record are replaced here, so the nested stats are set
            // by hand below.
            if (member.value().is_int64()) member.value() = huge;
        }
        record["stats"] = {{"STR", huge}, {"DEF", huge}, {"LCK", huge}};
        Monster attacker = Monster::from_dict(record), target = attacker.clone_for_record();
        EXPECT_GE(attacker.attack(target, random).damage, 1) << huge;
        EXPECT_GE(target.hp, 0) << huge;
        // Reading may cut a huge number down, but what the monster then holds must be written and
        // read again without further change.
        EXPECT_EQ(Monster::from_dict(attacker.to_dict()).to_dict(), attacker.to_dict()) << huge;
    }
}

TEST(Monster, TierIsANumberOrAWord) {
    const std::map<std::string, std::int64_t> tiers{
        {R"(" World Boss ")", 4},
        {R"("2.9")", 2},
        {R"("-1.5")", -1},
        {R"("fierce")", 0},
        {"3.7", 3},
        {"null", 0},
        {"1e300", 0},
    };
    // Fractions are cut towards zero, 2.9 to 2 and -1.5 to -1. A word that names no tier and a
    // number too large for one, such as 1e300, give 0.
    for (const auto& [value, tier] : tiers) EXPECT_EQ(qm::coerce_tier(qm::parse_json(value)), tier) << value;
}

TEST(Monster, CopiesForAFightAreFreshAndIndependent) {
    Monster wolf = read(WOUNDED_WOLF);
    wolf.statuses.set("poison", 3);
    wolf.known_weaknesses = {"fire"};
    const Monster copy = wolf.clone_for_record(true);
    EXPECT_EQ(copy.id, wolf.id);
    EXPECT_EQ(copy.hp, 30);
    EXPECT_EQ(copy.mp, 4);
    EXPECT_FALSE(copy.has_status("poison"));
    // hp, mp and statuses start fresh, but the barriers are copied as they stand: the physical one
    // remains at 0 of 2.
    EXPECT_EQ(copy.barriers, wolf.barriers);
    EXPECT_EQ(copy.known_weaknesses, wolf.known_weaknesses);
    EXPECT_EQ(copy.drops, wolf.drops);
    EXPECT_NE(wolf.clone_for_record().id, wolf.id);
}

TEST(Monster, HitsHarderThanArmourAllows) {
    qm::Random random(7);
    Monster wolf("Wolf", 30, 0, 15);
    Monster target("Shell", 1000, 0, 1);
    wolf.stats = {{"LCK", 0}}; // without STR the attack value counts
    target.stats = {{"DEF", 7}};
    // At least 15 damage a blow makes 3000 over 200 blows against 1000 hp, so the target is sure
    // to fall and the later blows show that hp stays at 0.
    for (int i = 0; i < 200; ++i) {
        const std::int64_t before = target.hp;
        const qm::ActionResult hit = wolf.attack(target, random);
        ASSERT_GE(hit.damage, 15); // 20 x 0.85 - 2
        ASSERT_LE(hit.damage, 21); // 20 x 1.15 - 2
        ASSERT_EQ(target.hp, std::max<std::int64_t>(0, before - hit.damage));
    }
    EXPECT_EQ(target.hp, 0);

    wolf.stats = {{"STR", 5}, {"LCK", 100}};
    target.stats = {{"DEF", 400}};
    EXPECT_EQ(wolf.attack(target, random).text, "Wolf hits Shell for 1! (CRITICAL!)");
}
