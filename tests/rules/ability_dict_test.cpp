/*
 * Turns stored JSON records into abilities, describes them as text and checks that writing and
 * reading them again gives the same text. Name and cost come from a small catalogue, from the
 * fixed abilities or from the record, in that order. A plain spell known only from its record is
 * then cast, to check its damage, its healing and its refusal without MP. At last, records are
 * damaged at random, and whatever still parses as an object must give an ability that can be used
 * and written.
 */
#include "rules/ability_dict.h"

#include <gmock/gmock.h>

#include "base/mutations.h"
#include "fighters.h"
#include "rules/fixed_abilities.h"
#include "rules/workup_ability.h"

namespace {

// Returned by value, because the parsed document is gone after the call.
qm::json::object object(std::string_view text) { return qm::parse_json(text).as_object(); }

constexpr std::string_view CATALOGUE = R"(Holy Line;
Name: Glow x4
Magic cast time: 0
Mana cost: 9
Sly Line;
Name: Bash
Mana cost: 1
Physical cast time: 0
Name: Calm
passive skill
)";

} // namespace

TEST(AbilityDict, TheCatalogueWinsThenTheFixedOnesThenTheRecord) {
    // Never named again, but it has to stay in scope: the readers below find their catalogue
    // entries through it.
    const OwnCatalogue catalogue(CATALOGUE);
    struct Case {
        bool spell;
        const char *record, *comes_back_as;
    };
    // Glow costs the catalogue's 9 and not the record's 99, and a rank of "x" or -2 becomes 1. It
    // stays a spell even when read as a skill. Bite takes 4 from the fixed ones although its
    // record says 9, while Juggle is known nowhere and keeps its 9. The catalogue finds "glow" in
    // lower case, but the fixed Thunder isn't found as "thunder", which therefore costs 0.
    for (const Case& c : std::vector<Case>{
             {true, R"({"name": "glow", "rank": 3, "cost": 99})", "Glow x4 spell 9 rank 3"},
             {true, R"({"name": "Gone", "base_name": "Glow", "rank": "x"})", "Glow x4 spell 9 rank 1"},
             {false, R"({"name": "Glow", "rank": -2})", "Glow x4 spell 9 rank 1"},
             {false, R"({"name": "Bash", "spec_id": "slyline:bash"})", "Bash skill 1 rank 1"},
             {false, R"({"name": "Calm"})", "Calm skill 0 rank 1"},
             {false, R"({"name": "Bite", "cost": 9})", "Bite skill 4"},
             {false, R"({"name": "Juggle", "cost": 9, "skill_type": "passive"})", "Juggle skill 9"},
             {false, R"({"cost": 9})", "Unknown Skill skill 0"},
             {true, R"({"name": "Fireball"})", "Fireball spell 15 damage 30"},
             {true, R"({"name": "Heal", "cost": 12, "damage": -60})", "Heal spell 12 damage 60"},
             {true, R"({"name": "Thunder", "damage": 41})", "Thunder spell 20 damage 41"},
             {true, R"({"name": "thunder", "damage": 41})", "thunder spell 0 damage 41"},
             {true, R"({"damage": {}})", "Spell spell 0"},
         }) {
        const auto read = c.spell ? qm::spell_from_dict : qm::skill_from_dict;
        const auto describe = [](const qm::Ability& ability) {
            const qm::AbilityFacts& facts = ability.facts();
            std::string text = fmt::format("{} {} {}", facts.name, ability.is_spell() ? "spell" : "skill", facts.cost);
            if (facts.damage != 0) text += fmt::format(" damage {}", facts.damage);
            // Only an ability from the catalogue has a rank, so the rank in the text also shows
            // which type was built.
            const auto* learned = dynamic_cast<const qm::WorkupAbility*>(&ability);
            return learned ? text + fmt::format(" rank {}", learned->rank()) : text;
        };
        const qm::AbilityPtr ability = read(object(c.record));
        EXPECT_EQ(describe(*ability), c.comes_back_as) << c.record;
        // What is written is read as the same again.
        EXPECT_EQ(describe(*read(ability->to_dict())), c.comes_back_as) << c.record;
    }
    // An ability that moved to another section is not found under its old one.
    EXPECT_EQ(qm::skill_from_dict(object(R"({"name": "Bash", "section": "Holy Line"})"))->facts().cost, 4);
}

TEST(AbilityDict, APlainSpellStillWorks) {
    struct Case {
        std::int64_t damage, intelligence, hp, hp_after;
        const char* text;
    };
    for (const Case& c :
         {Case{10, 8, 100, 88, "Ann casts Odd for 12 damage!"}, Case{10, 2, 7, 0, "Ann casts Odd for 10 damage!"},
          Case{10, -99, 100, 100, "Ann casts Odd for 0 damage!"},
          Case{-30, 8, 95, 100, "Ann casts Odd and heals Tam for 5 HP!"},
          Case{-30, 8, 100, 130, "Ann casts Odd and heals Tam for 30 HP!"}}) {
        const qm::AbilityPtr odd = qm::spell_from_dict({{"name", "Odd"}, {"cost", 6}, {"damage", c.damage}});
        Dummy ann = fighter("Ann", {{"INT", c.intelligence}}), tam = fighter("Tam", {}, c.hp);
        qm::Random random(1);
        const qm::ActionResult result = odd->use(ann, &tam, random);
        EXPECT_EQ(result.text, c.text);
        EXPECT_EQ(tam.hp, c.hp_after) << c.text;
        // The result reports the full blow: 10 damage against 7 HP leave 0 HP, and 7 - 0 + 3 = 10.
        // Healing is negative damage, as in 95 - 100 = -5.
        EXPECT_EQ(result.damage, c.hp - c.hp_after + (c.hp == 7 ? 3 : 0)) << c.text;
        // One less than the cost of 6, the closest case that must be refused.
        ann.mp = 5;
        EXPECT_EQ(odd->use(ann, &tam, random).text, "Ann doesn't have enough MP!");
    }
}

// Records come from other players' programs. Reading one and using what it gives must always work.
TEST(AbilityDict, HostileRecordsDoNoHarm) {
    // Damaged records may fill the log, so it is silenced until the end of the test.
    qm::set_log_sink([](std::string_view) {});
    std::vector<std::string> records{
        R"({"name": "Rim Knock", "rank": 2, "section": "Shield Line", "spec_id": "a:b"})",
        R"({"name": "Odd", "cost": 6, "damage": -5, "description": "", "skill_type": "x"})"};
    for (const qm::AbilityPtr& ability : qm::fixed_abilities()) records.push_back(qm::write_json(ability->to_dict()));
    // The snippets are chosen to hurt: numbers at and beyond the limits, values of the wrong type,
    // and bare punctuation that shifts the structure. The fixed seed makes a failure repeatable.
    qm::test::Mutator damage(8, {"9007199254740992", "-9007199254740992", "1e300", "null", "[]", "\"\"", "true", "-0",
                                 "9223372036854775807", "-1", "\"name\"", ":", ","});
    qm::Random random(9);
    std::int64_t read = 0;
    for (std::int64_t round = qm::test::fuzz_rounds(); round > 0; --round) {
        const auto pick = random.whole(0, static_cast<std::int64_t>(records.size()) - 1);
        qm::json::value record;
        try {
            record = qm::parse_json(damage(records[static_cast<std::size_t>(pick)]));
        } catch (const qm::JsonError&) {
            // Text that is no JSON is expected and skipped. Only JsonError is caught, so another
            // exception fails the test.
            continue;
        }
        if (!record.is_object()) continue;
        ++read;
        // Both readers get the same record, whatever kind it was written as.
        for (const qm::AbilityPtr& ability :
             {qm::spell_from_dict(record.get_object()), qm::skill_from_dict(record.get_object())}) {
            // Stats of 2^53 in both directions drive the damage sums to extremes, where an
            // overflow could make the HP negative.
            Dummy ann = fighter("Ann", {{"INT", std::int64_t{1} << 53}, {"LCK", -(std::int64_t{1} << 53)}});
            Dummy tam = fighter("Tam", {{"DEF", -(std::int64_t{1} << 53)}});
            ability->use(ann, &tam, random);
            ASSERT_GE(tam.hp, 0) << ability->name();
            ASSERT_FALSE(ability->to_dict().empty());
        }
    }
    // Guards the test itself: if nearly all the records were too broken to read, the loop would
    // have proved nothing.
    EXPECT_GT(read, qm::test::fuzz_rounds() / 10);
    qm::set_log_sink({});
}
