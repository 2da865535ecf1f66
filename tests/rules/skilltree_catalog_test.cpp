/*
 * Parses small handwritten texts, the game's own text and damaged or huge ones, and checks the
 * catalogue that comes out. A text becomes statuses, sections and abilities, which are then looked
 * up by name, optionally narrowed by section and kind. The later tests go through the catalogue
 * the game has in use, which is shared by the whole process, as are the current folder and the log
 * sink. Tests that move the folder or silence the log put them back at the end.
 */
#include "rules/skilltree_catalog.h"

#include <gmock/gmock.h>

#include "base/files.h"
#include "base/mutations.h"
#include "base/temp_folder.h"
#include "checkout.h"
#include "fighters.h"
#include "rules/status.h"
#include "rules/workup_ability.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Nearly each line here probes a rule of the format: a status given twice, a note, a header
// between stars that names no tree, a field that runs over two lines, and numbers with words
// behind them. Changing a line shifts the expectations of the first two tests.
constexpr std::string_view SMALL_CATALOGUE = R"(Be kind.
Status effects:
Plasma Burst - One blinding explosion.
plasma burst - Two of them.
*Note* They end.
Anything else is a rule.
***Skill Trees***
***Warrior Trees***
Name: First Step
passive skill
** no header **
Shield/Wall Combo ;
STR Scaled
Name: Power Strike X 3
Base Damage: 12*2 blunt
Mana cost: -4 or so
Physical cast time: 1
Range: 1 enemy
Description: Hits 1 target enemy.
 and this line is lost
Range hint: none
Required: 1/2 SP
_____
INT Scaled
Name: Warm Hands
Base heal: 20%
Divinity cost: 7
Range: all allies
***Mage Tree***
Name: Spark
Base dmg: 9 magic
Empty Line;
Cursed Form- it bites
Name: Bite
Charge time: soon
)";

} // namespace

TEST(SkilltreeCatalog, ReadsStatusesAndSections) {
    const qm::SkilltreeCatalog catalog = qm::parse_skilltree_workup_text(SMALL_CATALOGUE);
    // Both spellings of Plasma Burst shrink to the key "plasmaburst", and the later description
    // replaces the earlier one. The note and the line after it add no status.
    ASSERT_EQ(catalog.statuses.size(), 1u);
    EXPECT_EQ(catalog.statuses.at("plasmaburst").description, "Two of them.");

    std::vector<std::string> sections;
    for (const qm::CatalogSection& section : catalog.sections) {
        sections.push_back(section.name + ": " + qm::join(section.ability_ids, " "));
    }
    // First Step comes before any section line, so it lands in a section named after its tree. The
    // Mage heading opens no section: Spark still joins the combo above it. A section without
    // abilities is kept.
    EXPECT_THAT(sections, ElementsAre("Warrior: warrior:firststep",
                                      "Shield/Wall Combo: shieldwallcombo:powerstrikex3 shieldwallcombo:warmhands "
                                      "shieldwallcombo:spark",
                                      "Empty Line: ", "Cursed Form: cursedform:bite"));
}

TEST(SkilltreeCatalog, ReadsAnAbility) {
    const qm::SkilltreeCatalog catalog = qm::parse_skilltree_workup_text(SMALL_CATALOGUE);
    // The lookup ignores case and accepts the name without its rank suffix: "X 3" is cut off into
    // max_ranks, which leaves "Power Strike" as the base name.
    const qm::AbilitySpec& strike = *catalog.find("power STRIKE");
    EXPECT_EQ(strike.name, "Power Strike X 3");
    EXPECT_EQ(strike.base_name, "Power Strike");
    EXPECT_EQ(strike.max_ranks, 3);
    // For "12*2 blunt" this is the value of one hit, 12, not the product 24.
    EXPECT_EQ(strike.base_damage_value, 12);
    EXPECT_EQ(strike.damage_channel, "physical");
    // The number at the start is read with its sign, and the words behind it are ignored.
    EXPECT_EQ(strike.resource_cost, -4);
    EXPECT_EQ(strike.cast_kind, "physical");
    EXPECT_EQ(strike.cast_time, 1);
    // A field ends with its line, so the indented line after it is not joined on.
    EXPECT_EQ(strike.description, "Hits 1 target enemy.");
    EXPECT_EQ(strike.requirements, "1/2 SP");
    // "Range hint" must not be taken for "Range". Its text stays available under the field's name
    // in lower case.
    EXPECT_EQ(strike.raw_fields.at("range hint"), "none");
    EXPECT_EQ(strike.scale_hint, "STR Scaled");
    EXPECT_EQ(strike.section_type, "combo");

    const qm::AbilitySpec& first = *catalog.find("First Step");
    EXPECT_TRUE(first.passive);
    EXPECT_EQ(first.section_type, "tree");
    // The section is compared without regard to case or punctuation, so the slash in "Shield/Wall
    // Combo" may be a space here.
    const qm::AbilitySpec& hands = *catalog.find("Warm Hands", "shield wall COMBO", "spell");
    EXPECT_EQ(hands.scale_hint, "INT Scaled"); // the line of underscores ended the block before it
    EXPECT_EQ(hands.resource_type, "divinity");
    EXPECT_EQ(hands.target_group, "all_allies");
    // The owner comes from the latest tree heading, even though Spark sits in a section that was
    // opened under the Warrior heading.
    EXPECT_EQ(catalog.find("Spark")->tree_owner, "Mage");

    // A section or kind that doesn't fit gives null. This lookup does not fall back to the same
    // name elsewhere.
    EXPECT_EQ(catalog.find("Spark", "Empty Line"), nullptr);
    EXPECT_EQ(catalog.find("Spark", "", "passive"), nullptr);
    EXPECT_EQ(catalog.find("Nothing"), nullptr);
}

TEST(SkilltreeCatalog, GuessesKindAndTargets) {
    struct Case {
        const char *lines, *kind, *target_group;
    };
    // Mana, a magic cast time or true damage make a spell, slash damage leaves a skill, and
    // "passive skill" wins over a magic cast time. Without a range the description decides the
    // target. "up to 3 enemy targets" means several, while "Look up to the enemy target" has no
    // number and means one. "This unit" is the user, unless an enemy is mentioned too.
    for (const Case& c : {
             Case{"Range: self or ally", "skill", "ally"},
             Case{"Range: self\nMana cost: 1", "spell", "self"},
             Case{"Range: 1 ally\nBase dmg: 1 true", "spell", "ally"},
             Case{"Range: all allies\nBase dmg: 1 slash", "skill", "all_allies"},
             Case{"Range: 3 allies\nMagic cast time: 0", "spell", "enemy"},
             Case{"Range: all enemies", "skill", "all_enemies"},
             Case{"Description: Heal 1 target ally and hit 1 enemy.", "skill", "all_any"},
             Case{"Description: Hit a row of enemies.", "skill", "enemy_row"},
             Case{"Description: Hit up to 3 enemy targets.", "skill", "all_enemies"},
             Case{"Description: Look up to the enemy target.", "skill", "enemy"},
             Case{"Description: Bless your team.", "skill", "all_allies"},
             Case{"Description: Blind all units.", "skill", "all_any"},
             Case{"Description: Comfort an ally.", "skill", "ally"},
             Case{"Description: This unit grows.", "skill", "self"},
             Case{"Description: This unit scares the enemy.", "skill", "enemy"},
             Case{"passive skill\nMagic cast time: 1", "passive", "enemy"},
         }) {
        const auto catalog = qm::parse_skilltree_workup_text(std::string("Name: Test\n") + c.lines);
        // Stops the test here on a wrong count, because the next lines read the first ability.
        ASSERT_EQ(catalog.abilities.size(), 1u) << c.lines;
        EXPECT_EQ(catalog.abilities[0].kind, c.kind) << c.lines;
        EXPECT_EQ(catalog.abilities[0].target_group, c.target_group) << c.lines;
    }
}

TEST(SkilltreeCatalog, LinesEndInManyWays) {
    std::string text;
    const std::vector<std::string> ends{"\r\n", "\r", "\v", "\x1e", "\xc2\x85", "\xe2\x80\xa8", "\xe2\x80\xa9"};
    // The names are all the same, so the count also shows that equal names are not merged. An
    // ending in the middle that went unnoticed would join two lines and make the count too small.
    for (const std::string& end : ends) text += "  Name: Leap  " + end;
    EXPECT_EQ(qm::parse_skilltree_workup_text(text).abilities.size(), ends.size());
}

// The game's own text: what it promises must be what its abilities do.
TEST(SkilltreeCatalog, TheGamesAbilitiesAreUnderstood) {
    const qm::SkilltreeCatalog catalog = qm::parse_skilltree_workup_text(game_text());
    EXPECT_GT(catalog.abilities.size(), 150u);
    // A status described in the text but missing from the status table, or the other way round,
    // shows up as a difference here.
    EXPECT_EQ(catalog.statuses.size(), qm::status_table().size());
    for (const qm::AbilitySpec& spec : catalog.abilities) {
        SCOPED_TRACE(spec.name + ": " + spec.description);
        const qm::AbilityWording& does = spec.wording;
        const bool harms = does.damage.base > 0 || does.rolls.any();
        const bool helps = spec.base_heal_value > 0 || does.barrier_gain.any() || !does.cleansed.empty();
        // An ability that isn't passive must have some effect that the parser understood;
        // otherwise its wording promises something the fight won't do.
        EXPECT_TRUE(spec.passive || harms || helps || !does.statuses.empty());
        EXPECT_FALSE(spec.tree_owner.empty());
        // Compares addresses, not contents: if two abilities shared name, section and kind, the
        // lookup could reach just one of them.
        EXPECT_EQ(catalog.find(spec.name, spec.section, spec.kind), &spec);
        // Harm is asked about first, because an ability that both strikes and heals is aimed at an
        // enemy. "enem" fits enemy, enemy_row and all_enemies alike.
        if (harms || !does.statuses.empty()) {
            EXPECT_THAT(spec.target_group, testing::HasSubstr("enem"));
        } else if (helps) {
            EXPECT_THAT(spec.target_group, testing::AnyOf("self", "ally", "all_allies"));
        }
        // "burned for 2 turns" in the text, two turns in the fight
        for (const qm::AppliedStatus& status : does.statuses) {
            // The pattern stops before the plural, so it fits "for 1 turn" as well as "for 2
            // turns".
            EXPECT_THAT(spec.description, testing::HasSubstr(fmt::format("for {} turn", status.duration)));
        }
    }
}

TEST(SkilltreeCatalog, LooksAtFilesOnlyWhenForced) {
    const qm::test::TempFolder folder;
    const std::string path = (folder / "skills.txt").string();
    folder.write("skills.txt", "Name: Old Trick");
    EXPECT_NE(qm::load_skilltree_catalog(path)->find("Old Trick"), nullptr);
    folder.write("skills.txt", "Name: New Trick");
    // The file has changed, but without force the catalogue read earlier is returned.
    EXPECT_NE(qm::load_skilltree_catalog(path)->find("Old Trick"), nullptr);
    EXPECT_EQ(qm::load_skilltree_catalog(path, true)->find("Old Trick"), nullptr);
    folder.write("skills.txt", "Name: Caf\xe9"); // not UTF-8
    // A file that can't be decoded gives an empty catalogue, not null and not an exception, so the
    // caller can use the result as usual.
    EXPECT_THAT(qm::load_skilltree_catalog(path, true)->abilities, IsEmpty());
}

TEST(SkilltreeCatalog, TheGameFindsItsOwn) {
    const qm::fs::path before = qm::fs::current_path();
    qm::fs::current_path(QM_SOURCE_DIR);
    // Drops the catalogue in use, so that the next lookup has to load one, now with the source
    // folder as current folder.
    qm::use_skilltree_catalog(nullptr);
    EXPECT_NE(qm::find_workup_ability("Rim Knock"), nullptr);
    EXPECT_EQ(qm::find_workup_ability(""), nullptr);
    qm::fs::current_path(before);
    EXPECT_NE(qm::find_workup_ability("Rim Knock"), nullptr); // and remembers it
    // Leaves no catalogue behind for the tests that follow.
    qm::use_skilltree_catalog(nullptr);
}

TEST(SkilltreeCatalog, AnEndlessFileIsReadInOneGo) {
    std::string text = "Some Line;\n";
    // Trick 19999 asks for Trick 9999, as 19999 / 2 is rounded down. The bare "Trick" at the end
    // matches no ability and must not become a prerequisite.
    for (int i = 0; i < 20'000; ++i) text += fmt::format("Name: Trick {}\nRequires: 1 SP, Trick {}, Trick\n", i, i / 2);
    // Long runs of spaces, stars and near matches are what makes a backtracking pattern slow or
    // lets it recurse too deeply.
    text += "x" + std::string(200'000, ' ') + "\n" + std::string(100'000, '*') + "a\n";
    for (int i = 0; i < 100'000; ++i) text += "xscaled";
    // This number is far too long for 64 bits. Reading it has to end without an error, and its
    // value isn't checked.
    text += "\nName: Last\nBase dmg: " + std::string(300'000, '7') + "\nRequires: ";
    for (int i = 0; i < 100'000; ++i) text += "1/ ";
    const OwnCatalogue catalogue(text);
    EXPECT_EQ(qm::find_node("Trick 19999")->prerequisite_names, std::vector<std::string>{"Trick 9999"});
    EXPECT_EQ(qm::find_node("Last")->sp_cost, 1);
}

// Whatever a damaged text says, using its abilities ends with sane numbers.
TEST(SkilltreeCatalog, DamagedTextsDoNoHarm) {
    qm::set_log_sink([](std::string_view) {});
    const std::string whole = game_text();
    // The fragments are things the parser reacts to, joined with numbers at or beyond the 64-bit
    // range and a UTF-8 sequence that breaks off. The two literals about magic barriers have no
    // comma between them and form one fragment.
    qm::test::Mutator damage(20, {"999999999999999999999",
                                  "-9223372036854775808",
                                  "*",
                                  "#",
                                  " bleed",
                                  "%",
                                  "/",
                                  " SP",
                                  "\n",
                                  "Name: ",
                                  "Base dmg: ",
                                  "Base heal: ",
                                  "Description: ",
                                  "Mana cost: ",
                                  " x9999999999",
                                  "Base chance: 50",
                                  "Jackpot: 9*9",
                                  "***",
                                  " Line;",
                                  "cleanse all debuffs",
                                  "gain 9999999999 "
                                  "magic barriers",
                                  " for 99999999999 turns",
                                  "\xe2\x80"});
    qm::Random random(3);
    for (std::int64_t round = qm::test::fuzz_rounds(); round > 0; --round) {
        // A piece of the file is enough, and quick.
        const std::size_t start = whole.find("\nName: ", static_cast<std::size_t>(random.whole(0, 30'000)));
        // The piece begins with the newline before its first name, and that newline ends the "STR
        // Scaled" line.
        const OwnCatalogue catalogue(damage("Odd Line;\nSTR Scaled" + whole.substr(start, 900)));
        // Beyond 2^53 a double no longer holds each whole number, so 2^53 + 1 shows whether sums
        // that pass through doubles stay within bounds.
        Dummy ann = fighter("Ann", {{"STR", 1 + random.whole(0, 1) * (std::int64_t{1} << 53)}, {"SPD", -5}});
        Dummy tam = fighter("Tam", {{"DEF", -(std::int64_t{1} << 53)}});
        tam.statuses.set("bleed_stacks", std::int64_t{1} << 53);
        for (const qm::SkillTreeNode* node : qm::list_nodes()) {
            const qm::AbilityPtr ability = qm::create_workup_ability(node->base_name, 2, node->section, node->kind);
            // Creation may fail just for a name of which nothing is left after normalizing.
            ASSERT_TRUE(ability || qm::normalize_name(node->base_name).empty()) << node->name;
            if (!ability) continue;
            // Filled up before each use, so that a high cost doesn't keep the ability from
            // running.
            ann.mp = 1'000'000'000;
            ability->use(ann, &tam, random);
            ASSERT_GE(tam.hp, 0);
            ASSERT_GE(ann.mp, 0);
            // An absurd rank must be cut down before prices are added up, or the sum would
            // overflow and could turn negative.
            ASSERT_GE(qm::spent_points({{node->id, INT64_MAX}}), 1);
            // The answer doesn't matter here; the call just has to come back.
            qm::prerequisites_met(*node, {{node->name, 1}});
        }
    }
    qm::set_log_sink({});
}
