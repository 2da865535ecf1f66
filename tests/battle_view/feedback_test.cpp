// The numbers that rise and the effects that play.
#include <gtest/gtest.h>

#include "base/assets.h"
#include "battle/action.h"
#include "battle_view/animations.h"
#include "battle_view/popups.h"
#include "battle_view/signs.h"
#include "characters/skill_points.h"
#include "model/item_catalogue.h"
#include "rules/skilltree_system.h"
#include "rules/status.h"
#include "tools/ringside.h"

namespace qm::battle_view {
namespace {

using Names = std::vector<std::string>;
using enum Popup::Kind;

TEST(Popups, AreWrittenByWhatTheyMean) {
    constexpr Rgb RED{255, 0, 0}, GREEN{0, 168, 107}, BLUE{30, 144, 255};
    for (const auto& [popup, wanted] : std::vector<std::pair<Popup, PopupStyle>>{
             {{"", damage, 35}, {"35", RED, 1.9}},
             {{"", damage, 0}, {"0", RED, 1.85}},
             {{"", damage, std::int64_t(1) << 53}, {"9007199254740992", RED, 2.75}},
             {{"", damage, -35}, {"35", GREEN, 1.5}},
             {{"", mana, 12}, {"MP+12", BLUE, 1.4}},
             {{"", mana, -5}, {"MP-5", BLUE, 1.4}},
             {{"", word, 0, "MISS"}, {"MISS", RED, 1.3}},
             {{"", word, 0, "Critical!"}, {"Critical!", RED, 1.7}},
         }) {
        const PopupStyle style = style_of(popup);
        EXPECT_EQ(style.text, wanted.text);
        EXPECT_EQ(style.colour, wanted.colour) << wanted.text;
        EXPECT_DOUBLE_EQ(style.scale, wanted.scale) << wanted.text;
    }
}

TEST(Popups, RiseApartAndLeaveNothingBehind) {
    const Assets assets = Ringside::games_data();
    Fonts fonts(assets);
    Popups popups;
    popups.add({"orc", damage, 35}, {100, 310}, fonts.get(14), Tick());
    popups.add({"orc", word, 0, "BLOCK"}, {100, 310}, fonts.get(14), Tick());
    EXPECT_GT(popups.all()[1].start.y - popups.all()[0].start.y, 14);
    const std::weak_ptr pixels = popups.all()[0].picture.sheet();

    popups.update(Tick() + 1s);
    ASSERT_EQ(popups.all().size(), 1u);
    EXPECT_EQ(popups.all()[0].middle, (Point{100, 226}));
    EXPECT_EQ(popups.all()[0].alpha, 43);
    popups.update(Tick() + 1200ms);
    EXPECT_TRUE(pixels.expired());
}

TEST(Animations, AreLookedForUnderTheirLikelyNames) {
    for (const auto& [wanted, names] : std::vector<std::pair<std::string, Names>>{
             {"ether", {"mana", "ether", "heal"}},
             {"mp_potion", {"mana", "mp_potion", "mp potion", "heal"}},
             {"holy_impact", {"holy_impact", "holy impact"}},
             {" blood rend ", {"blood rend", "blood_rend", "bleed"}},
             {"", {}},
         }) {
        EXPECT_EQ(effect_candidates(wanted), names);
    }
}

TEST(Animations, EveryAbilityAndItemOfTheGamePlaysOneThatEnds) {
    Ringside side;
    std::vector<Choice> choices{{.type = ActionType::attack}};
    const auto add_abilities_of = [&](const Actor& actor) {
        for (const auto* abilities : {&actor.magic, &actor.skills}) {
            for (const AbilityPtr& ability : *abilities) {
                if (!ability->facts().passive) choices.push_back(choice_of(*ability));
            }
        }
    };
    for (const std::string& name : Sparring::monster_names()) add_abilities_of(side.ring.monster(name));
    Player master(0, 0);
    for (const SkillTreeNode* node : list_nodes()) master.skill_tree_ranks.set(node->id, 1);
    rebuild_skill_tree_abilities(master);
    ASSERT_GE(std::ssize(master.magic) + std::ssize(master.skills),
              std::ranges::count(list_nodes(), false, &SkillTreeNode::passive));
    add_abilities_of(master);
    for (const CatalogueEntry& entry : item_catalogue()) {
        if (is_usable_in_battle(*entry.item) && refusal(*entry.item).empty()) {
            choices.push_back({.type = ActionType::item, .name = entry.item->name});
        }
    }

    Animations animations(side.effects);
    const auto play = [&](const std::string& effect) {
        return animations.play({"ann", "orc", ActionType::spell, effect}, false, {}, Tick());
    };
    for (const Choice& choice : choices) {
        EXPECT_NE(play(effect_name(choice.anim, choice.type, choice.name)), "") << choice.label();
        animations.update(Tick() + 5s);
        EXPECT_FALSE(animations.is_busy()) << choice.label();
    }
    EXPECT_EQ(play("holy_impact"), "holy_impact");
    EXPECT_EQ(play("../../x"), "");
}

TEST(Signs, EveryStatusHasOneThatLasts) {
    Ringside side;
    for (const StatusInfo& status : status_table()) {
        Player player(0, 0);
        apply_status(player, {std::string(status.key)});
        const std::vector<std::string_view> signs = signs_of(player);
        ASSERT_EQ(signs.size(), 1u) << status.key;
        const EffectSheetPtr sheet = side.effects.get(signs.front());
        EXPECT_TRUE(sheet && sheet->loop) << status.key;
    }
}

} // namespace
} // namespace qm::battle_view
