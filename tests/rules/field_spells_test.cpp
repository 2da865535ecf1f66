/*
 * Checks which abilities spell_ok_outside lets through. Short made-up texts pin the decision
 * itself, and then the permitted spells of the game's own text are cast on a hurt and poisoned
 * friend to see that they do help.
 */
#include "rules/field_spells.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include "fighters.h"
#include "rules/workup_ability.h"

namespace {

using namespace qm;

// Each pointer shares ownership of the whole catalogue while pointing at one spec inside it, so
// the specs outlive this function's own pointer.
std::vector<WorkupAbility> abilities_of(std::string_view text) {
    const auto catalogue = std::make_shared<const SkilltreeCatalog>(parse_skilltree_workup_text(text));
    std::vector<WorkupAbility> all;
    for (const AbilitySpec& spec : catalogue->abilities) {
        all.emplace_back(std::shared_ptr<const AbilitySpec>(catalogue, &spec));
    }
    return all;
}

TEST(FieldSpells, AKindWordInItsDescriptionIsNotEnough) {
    // The refused texts include the words heal and cure, so finding such a word can't be what
    // decides. Draining an enemy to heal oneself is refused even with a base heal.
    const std::pair<const char*, bool> cases[] = {
        {"Base heal: 10", true},
        {"Description: Cleanse all debuffs from 1 target ally.", true},
        {"Base heal: 9\nDescription: Heals all allies, who gain 1 magic barrier.", true},
        {"Description: 1 target ally gains 2 physical barriers.", false},
        {"Base dmg: 18\nBase heal: 50%\nDescription: Drain 1 enemy to heal yourself.", false},
        {"Low roll: 6\nDescription: Throw a shield.", false},
        {"Description: No cure helps: leaves 1 enemy drowsy.", false},
        {"Description: Hello.", false},
    };
    for (const auto& [lines, allowed] : cases) {
        const auto spells = abilities_of(fmt::format("Odd Line;\nINT Scaled\nName: Test\n{}", lines));
        EXPECT_EQ(spell_ok_outside(spells.at(0)), allowed) << lines;
    }
}

TEST(FieldSpells, EachOfTheGameHelpsASickFriend) {
    Random random(1);
    int allowed = 0;
    for (const WorkupAbility& spell : abilities_of(game_text())) {
        if (!spell.is_spell() || !spell_ok_outside(spell)) continue;
        ++allowed;
        Dummy ann = fighter("Ann"), tam = fighter("Tam", {}, 50);
        tam.statuses = {{"poison", 2}};
        const ActionResult result = spell.use(ann, &tam, random);
        EXPECT_GE(tam.hp, 50) << result.text;
        // A spell that merely cleanses leaves the 50 hit points as they are, so a cleared status
        // counts as help as well.
        EXPECT_TRUE(tam.hp > 50 || !result.extras.cleared_statuses.empty()) << result.text;
        EXPECT_TRUE(result.extras.applied_statuses.empty()) << result.text;
    }
    // Without this the test would pass if the loop skipped every spell.
    EXPECT_GE(allowed, 5);
}

} // namespace
