/*
 * Builds abilities from a few lines of text, uses them on fighters and checks the message, the hit
 * points and the record for the fight. The text goes through the catalogue parser first, so these
 * tests cover the way from wording to effect. Using an ability checks for enough MP, spends it,
 * and then may still fail by chance; passive abilities just report themselves.
 */
#include "rules/workup_ability.h"

#include <gmock/gmock.h>

#include "fighters.h"

using testing::ElementsAre;

namespace {

constexpr std::int64_t ANY = -999;

// An ability written by its lines.
qm::AbilityPtr ability(std::string_view lines, std::string_view name = "Test", std::int64_t rank = 1) {
    const auto catalogue = std::make_shared<const qm::SkilltreeCatalog>(
        qm::parse_skilltree_workup_text(fmt::format("Odd Line;\nSTR Scaled\nName: {}\n{}", name, lines)));
    // The pointer to the ability shares ownership of the whole catalogue. Without that, the
    // catalogue would die at the end of this function and leave the ability pointing at nothing.
    return std::make_shared<const qm::WorkupAbility>(
        std::shared_ptr<const qm::AbilitySpec>(catalogue, &catalogue->abilities.at(0)), rank);
}

} // namespace

TEST(WorkupAbility, DoesWhatItsWordsSay) {
    struct Case {
        const char *name, *lines, *text;
        std::int64_t damage, user_hp = 50, target_hp = ANY;
    };
    // The first row makes 12 + 2 - 4 = 10 for each of its 3 hits: 2 is added for the user and 4
    // taken off for the target's defence. True damage skips the defence, 12 + 2 = 14. "4*# bleed"
    // hits once for each of the 5 stacks, 5 * 2 = 10. A heal of 50% is half of the 20 damage
    // dealt. The damage told may exceed what the target had left, but hit points stop at 0, and
    // healing stops at 100.
    for (const Case& c : std::vector<Case>{
             {"Cut", "Base dmg: 12*3", "Ann uses Cut on Tam for 30 damage!", 30, 50, 20},
             {"Cut", "Base dmg: 5 slash", "Ann uses Cut on Tam for 3 damage!", 3, 50, 47},
             {"Cut", "Base dmg: 12 true", "Ann uses Cut on Tam for 14 damage!", 14, 50, 36},
             {"Cut", "Base dmg: 4*# bleed", "Ann uses Cut on Tam for 10 damage!", 10, 50, 40},
             {"Cut", "Base dmg: 900 true", "Ann uses Cut on Tam for 902 damage!", 902, 50, 0},
             // What a striking ability restores belongs to the one who strikes.
             {"Sip", "Base dmg: 18 true\nBase heal: 50%", "Ann uses Sip on Tam for 20 damage!", 20, 60, 30},
             {"Sip", "Base dmg: 18 true\nBase heal: 7", "Ann uses Sip on Tam for 20 damage!", 20, 58, 30},
             {"Mend", "Base heal: 10", "Ann uses Mend and heals Tam for 11 HP!", -11, 50, 61},
             {"Mend", "Base heal: 90", "Ann uses Mend and heals Tam for 50 HP!", -50, 50, 100},
             {"Tea", "Description: Good for your health.", "Ann uses Tea and heals Tam for 1 HP!", -1, 50, 51},
             {"Healing Light", "Description: Heals.", "Ann uses Healing Light and heals Tam for 42 HP!", -42, 50, 92},
             {"Wave", "Description: Hello.", "Ann uses Wave!", 0, 50, 50},
             {"Wash", "Description: Cleanse all debuffs.", "Ann uses Wash and cleanses Tam!", 0, 50, 50},
             {"Sing", "Description: Leaves 1 enemy drowsy.", "Ann uses Sing! Tam is affected.", 0, 50, 50},
             {"Rub", "Base heal: 4\nDescription: Removes poison.",
              "Ann uses Rub and heals Tam for 5 HP! Tam is cleansed.", -5, 50, 55},
             {"Miss", "Base dmg: 9\nBase chance: -5", "Ann uses Miss, but it fails!", 0, 50, 50},
             {"Hit", "Low roll: 6 \nBase chance: 100", "Ann uses Hit on Tam for 4 damage! (Low Roll)", 4, 50, 46},
         }) {
        Dummy ann = fighter("Ann", {{"STR", 10}, {"INT", 12}}, 50), tam = fighter("Tam", {{"DEF", 8}}, 50);
        // The stacks feed the row that counts bleeding, and the poison gives the cleansing rows
        // something to remove. The fighters are new in each row, so nothing carries over.
        tam.statuses = {{"poison", 2}, {"bleed_stacks", 5}};
        qm::Random random(4);
        const qm::ActionResult result = ability(c.lines, c.name)->use(ann, &tam, random);
        EXPECT_EQ(result.text, c.text);
        // Healing is told as negative damage, so -11 means 11 hit points restored.
        EXPECT_EQ(result.damage, c.damage) << c.text;
        EXPECT_EQ(ann.hp, c.user_hp) << c.text;
        EXPECT_EQ(tam.hp, c.target_hp) << c.text;
        EXPECT_TRUE(result.extras.workup_ability) << c.text;
    }
}

TEST(WorkupAbility, TellsTheFightWhatElseHappened) {
    Dummy ann = fighter("Ann"), tam = fighter("Tam");
    qm::Random random(1);
    const qm::ActionResult result =
        ability(
            "Base dmg: 3*2 true\nCharge time: 2\nDescription: Destroy 2 magic barriers, gain 1 physical barrier and "
            "leave 1 target enemy stunned for 2 turns and burned for 4 turns.")
            ->use(ann, &tam, random);
    EXPECT_EQ(qm::write_json(to_json(result.extras)),
              R"({"special":"stun","duration":2,"applied_statuses":[{"name":"stunned","duration":2,"stacks":1},)"
              R"({"name":"burned","duration":4,"stacks":1}],"cast_time":2,"hit_count":2,)"
              R"("barrier_break":{"physical":0,"magic":2},"workup_ability":true})");
    EXPECT_EQ(tam.statuses["stun"], 2);
    EXPECT_EQ(ann.barriers.physical, 1);
    // Breaking two barriers of a target that has none leaves zero, not a negative count.
    EXPECT_EQ(tam.barriers, qm::Barriers{});

    const qm::AbilityPtr wall = ability("Description: All allies gain 2 physical barriers and 1 magic barrier.");
    wall->use(ann, &tam, random);
    EXPECT_EQ(tam.barriers, (qm::Barriers{.physical = 2, .magic = 1}));
    tam.statuses.set("brittle", 1);
    wall->use(ann, &tam, random);
    // While brittle the target gains no barriers; otherwise there would be 4 and 2 now.
    EXPECT_EQ(tam.barriers, (qm::Barriers{.physical = 2, .magic = 1}));
}

TEST(WorkupAbility, ManaIsSpentEvenWhenItFails) {
    const qm::AbilityPtr gamble = ability("Base dmg: 5 true\nStamina cost: 7\nBase chance: 70 percent", "Gamble");
    Dummy ann = fighter("Ann"), tam = fighter("Tam");
    qm::Random random(2);
    int failures = 0;
    for (int i = 0; i < 2000; ++i) {
        // Exactly the cost, so a try that fails must also bring it down to 0. A stamina cost is
        // paid from MP too.
        ann.mp = 7;
        failures += gamble->use(ann, &tam, random).text == "Ann uses Gamble, but it fails!";
        ASSERT_EQ(ann.mp, 0);
    }
    // A chance of 70 fails about 600 times in 2000. The margin of 80 is nearly four standard
    // deviations.
    EXPECT_NEAR(failures, 600, 80);
    ann.mp = 6;
    EXPECT_EQ(gamble->use(ann, &tam, random).text, "Ann doesn't have enough MP for Gamble!");
    // A refusal for lack of MP takes nothing.
    EXPECT_EQ(ann.mp, 6);

    const qm::AbilityPtr vow = ability("passive skill\nMana cost: 3\nBase dmg: 5", "Vow");
    // Neither the cost nor the damage in the lines of a passive ability has an effect when it is
    // used.
    EXPECT_EQ(vow->use(ann, &tam, random).text, "Ann has Vow (Passive).");
    EXPECT_EQ(ann.mp, 6);
}

TEST(WorkupAbility, WithoutATargetItIsForTheUser) {
    Dummy ann = fighter("Ann", {}, 50);
    qm::Random random(1);
    // Without a target the user takes that place, in the message as well as in the healing.
    EXPECT_EQ(ability("Base heal: 10")->use(ann, nullptr, random).text, "Ann uses Test and heals Ann for 10 HP!");
    EXPECT_EQ(ann.hp, 60);
}

TEST(WorkupAbility, KeepsItsRecord) {
    EXPECT_EQ(qm::write_json(ability("Mana cost: 3\nRange: 1 enemy", "Rim-Knock Blow x3", 2)->to_dict()),
              R"({"name":"Rim-Knock Blow x3","description":"","cost":3,"skill_type":"active","source":"workup",)"
              R"("spec_id":"oddline:rimknockblowx3","base_name":"Rim-Knock Blow","section":"Odd Line","tree_owner":"",)"
              R"("rank":2,"kind":"skill","target_group":"enemy"})");
    // A rank below 1 is raised to 1, as the record further down shows.
    const qm::AbilityPtr spell = ability("Magic cast time: 1\nBase dmg: 8 magic", "Hot Air", -3);
    EXPECT_TRUE(spell->is_spell());
    EXPECT_EQ(spell->facts().anim, "hot_air");
    // Unlike the skill above, a spell's record has a damage entry and no skill_type.
    EXPECT_EQ(qm::write_json(spell->to_dict()),
              R"({"name":"Hot Air","description":"","cost":0,"damage":8,"source":"workup","spec_id":"oddline:hotair",)"
              R"("base_name":"Hot Air","section":"Odd Line","tree_owner":"","rank":1,"kind":"spell",)"
              R"("target_group":"enemy"})");
}
