/*
 * Checks the SKILLS view, where a class's abilities are drawn as stars that are chosen by keys,
 * pointer or finger and bought with skill points. Helpers join a character with a given class and
 * points, turn a star's place into a point on the screen, find the keys that lead to each star,
 * and buy a whole tree in an order that its requirements allow. The tests compare what the view
 * writes with the character's ranks, the packets sent and the stored record. One test looks at the
 * computed chart directly, without opening the view, and two put a catalogue of their own in place
 * of the usual one.
 */
#include <fmt/format.h>
#include <gmock/gmock.h>

#include <map>
#include <set>

#include "characters/actions.h"
#include "characters/skill_points.h"
#include "model/item_catalogue.h"
#include "net/network_client.h"
#include "panels/menu/layout_check.h"
#include "panels/menu/skills/star_chart.h"
#include "play/play.h"
#include "rules/constellation.h"
#include "rules/fighters.h"
#include "tools/playground.h"

namespace qm {
namespace {

using testing::IsEmpty;
using testing::SizeIs;

// The part of the screen that the view may fill. Its bottom is at 100 + 660 = 760, the limit that
// the layout checks use.
constexpr Rect ROOM{390, 100, 860, 660};

// The character is altered before the login, so the view opens with class, level and points in
// place. Without a class she stays at level 1.
Guest& scholar(Playground& ground, const std::string& job, std::int64_t points) {
    Guest& ann = ground.join("Ann", [&](Player& her) {
        her.jobclass = job;
        her.level = job.empty() ? 1 : 10;
        her.skill_points_total = points;
    });
    ann.open_menu("SKILLS");
    return ann;
}

// The tree lies between the two texts.
Point on_screen(Guest& guest, Spot spot) {
    // The tree begins 8 pixels below the title's line and ends 16 above "Selected:", so both texts
    // must be on the screen. Spots run from 0 to 1 in both directions: with 26 pixels off each
    // side, x = 0.5 gives 418 + 402 = 820, the middle of ROOM.
    const int top = guest.place_of("Unified Tree").value().y + guest.play().type.small.line_step() + 8;
    const Rect inner =
        Rect{ROOM.x + 2, top, ROOM.w - 4, guest.place_of("Selected:").value().y - 16 - top}.inset(26, 18);
    return {int(inner.x + spot.x * inner.w), int(inner.y + spot.y * inner.h)};
}

// The arrow keys that lead from the first star to each.
std::map<std::size_t, std::vector<Key>> ways_through(const Constellation& sky) {
    // Two directions go by arrows and two by letters, so that both kinds of key are tried.
    constexpr std::pair<Key, Spot> ARROWS[] = {
        {Key::left, {-1, 0}}, {Key('d'), {1, 0}}, {Key::up, {0, -1}}, {Key('s'), {0, 1}}};
    std::map<std::size_t, std::vector<Key>> ways{{0, {Key::home}}};
    std::vector<std::size_t> reached{0};
    // A breadth-first search, so each way is a shortest one. The list grows while it is read,
    // which is why the loop counts by index. Every way begins with Home and therefore works from
    // whichever star is chosen.
    for (std::size_t i = 0; i < reached.size(); ++i) {
        for (const auto& [key, way] : ARROWS) {
            // emplace() copies the way to the present star and does nothing if the neighbour is
            // known already, which also covers an arrow that leads nowhere new.
            const auto [to, is_new] = ways.emplace(star_towards(sky, reached[i], way), ways[reached[i]]);
            if (!is_new) continue;
            to->second.push_back(key);
            reached.push_back(to->first);
        }
    }
    return ways;
}

// A first rank of each, in an order that their requirements allow.
void buy_all(Guest& guest, const Constellation& sky, const std::function<void(std::size_t star)>& buy) {
    // Goes through all stars again as long as the last round bought something, since a star may
    // depend on one that comes later in the list. A round without a purchase ends it.
    for (bool bought = true; std::exchange(bought, false);) {
        for (std::size_t star = 0; star < sky.stars.size(); ++star) {
            const SkillTreeNode& node = sky.stars[star].node;
            const Tally& ranks = guest.me().skill_tree_ranks;
            if (ranks[node.id] > 0 || !prerequisites_met(node, ranks).met) continue;
            buy(star);
            // Since ranks refers to the live character, it shows the purchase at once. A failure
            // leaves this function but not the test that called it.
            ASSERT_EQ(ranks[node.id], 1) << node.name;
            bought = true;
        }
    }
    // Catches stars whose requirements were never met and which the loop therefore passed over.
    EXPECT_EQ(guest.me().skill_tree_ranks.size(), sky.stars.size());
}

TEST(SkillsView, ExplainsTheStatusesThatAnAbilityNames) {
    Playground ground;
    Guest& ann = scholar(ground, "Mage", 0);
    for (const auto& [star, keys] : ways_through(constellation_of("Mage"))) {
        // If no star has this name, no key is pressed and the check of the selected name fails.
        if (constellation_of("Mage").stars[star].node.name != "Paper Gale") continue;
        for (const Key key : keys) ann.press(key);
    }
    EXPECT_TRUE(ann.shows("Selected: Paper Gale"));
    EXPECT_TRUE(ann.shows("Windshear: Counts as wind"));
    EXPECT_TRUE(ann.shows(" MP, damage "));
}

TEST(SkillsView, OnAPhoneItsTextsEndBesideTheRoundButtons) {
    for (const Size screen : {Size{1280, 768}, {1920, 1080}, {1920, 1200}, {1080, 2340}}) {
        Playground ground;
        ground.use_phones(screen);
        Guest& ann = scholar(ground, "Mage", 0);
        const Rect buttons = ann.play().layout.right_thumb;
        // With an empty area nothing could overlap it, and the checks below would pass without
        // testing anything.
        ASSERT_FALSE(buttons.empty());
        for (const Key key : {Key::home, Key::right, Key::right, Key::down, Key::end}) {
            ann.press(key);
            for (const auto& [text, place] : ann.written()) {
                if (text.size() == 1) continue; // on a button
                EXPECT_TRUE(place.cut(buttons).empty()) << text << " on " << screen.w << " x " << screen.h;
            }
        }
    }
}

class EveryClass : public testing::TestWithParam<std::string> {};
INSTANTIATE_TEST_SUITE_P(SkillsView, EveryClass,
                         testing::Values("Warrior", "Mage", "Cleric", "Thief", "Archer", "Beast Master"));

// Buys the whole tree twice: first by keys, then, after a tome has given the points back and a new
// login, by clicks. In between it checks that descriptions fit and that the layout stays where it
// was.
TEST_P(EveryClass, BuysEachStarByKeysAndAfterTheTomeByClicks) {
    Playground ground;
    Guest& ann = scholar(ground, GetParam(), 400);
    const Constellation sky = constellation_of(GetParam());
    const auto ways = ways_through(sky);
    const int details_top = ann.place_of("Selected:").value().y;
    ann.photograph("skills " + GetParam());
    for (const Key key : {Key::end, Key::left, Key::up, Key::right, Key::home}) {
        ann.press(key);
        test::expect_tidy(ann, "SKILLS", ROOM.bottom());
    }
    // He plans by the stars that he can't buy yet.
    for (const auto& [star, keys] : ways) {
        for (const Key key : keys) ann.press(key);
        // The hint about scrolling appears when a description is longer than its space, so its
        // absence means that the whole text is in sight.
        EXPECT_FALSE(ann.shows("PgUp/PgDn")) << "not all of " << sky.stars[star].node.name << " is in sight";
    }

    buy_all(ann, sky, [&](std::size_t star) {
        for (const Key key : ways.at(star)) {
            ann.key_down(key);
            ann.key_up(key);
        }
        // The description is the last thing that the view writes, and the first that would be lost.
        const std::string told =
            find_workup_ability(sky.stars[star].node.name, sky.stars[star].node.section)->description;
        EXPECT_LE(ann.place_of(told.substr(0, 20)).value().bottom(), ROOM.bottom() - 8) << told;
        ann.press(Key::enter);
        // Taken right after the twelfth purchase. A tree with fewer stars gets no such picture.
        if (ann.me().skill_tree_ranks.size() == 12) ann.photograph("skills begun " + GetParam());
    });
    // Buying must not move the details, because the tree's height is measured from them.
    EXPECT_EQ(ann.place_of("Selected:").value().y, details_top);
    EXPECT_EQ(ann.record().at("skill_tree_ranks").as_object().size(), sky.stars.size());
    ann.photograph("skills learned " + GetParam());

    ann.net().change_character([](Player& her) {
        her.inventory.add(*find_item("Skill Respec Tome"));
        // The tome was added just now and is taken to be the last stack.
        use_item(her, her.inventory.stacks.size() - 1);
    });
    ann.frame();
    ann.log_in_again();
    ann.open_menu("SKILLS");
    EXPECT_TRUE(ann.shows("SP: 400/400"));
    // The two corners are measured once, and each star is placed between them in proportion, so
    // the texts need not be looked up for every click.
    const Point first = on_screen(ann, {0, 0}), last = on_screen(ann, {1, 1});
    buy_all(ann, sky, [&](std::size_t star) {
        const Spot place = sky.stars[star].place;
        const Point at = first + Point{int(place.x * (last.x - first.x)), int(place.y * (last.y - first.y))};
        // The frame lets the view choose the star under the pointer first, so that the click
        // already buys it.
        ann.point(at);
        ann.frame();
        ann.click(at);
    });
}

TEST_P(EveryClass, SeesWhichBranchIsWhichAndInAFullSkyMostlyTheChosenOne) {
    Playground ground;
    const Font& font = ground.join("Ann").play().type.small;
    const Constellation sky = constellation_of(GetParam());
    for (std::size_t selected = 0; selected < sky.stars.size(); ++selected) {
        const StarChart chart = chart_of(sky, {.tree = {392, 152, 856, 410}, .points = 30, .selected = selected}, font);
        for (std::size_t star = 0; star < sky.stars.size(); ++star) {
            // A star is aside when it belongs to another branch and has no link to the chosen one.
            // With seven branches such stars are dimmed but keep their size; from eight on they
            // shrink as well.
            const bool aside = sky.stars[star].branch != sky.stars[selected].branch && !sky.are_linked(star, selected);
            EXPECT_EQ(chart.stars[star].look == StarLook::dimmed, aside && sky.branches.size() >= 7);
            EXPECT_EQ(chart.stars[star].radius < 8, aside && sky.branches.size() >= 8);
        }
        std::set<std::string> names;
        // insert() reports false for a text that is there already, so no two labels may read the
        // same.
        for (const StarChart::Label& tag : chart.tags) EXPECT_TRUE(names.insert(tag.text).second) << tag.text;
    }
}

TEST(SkillsView, AFingersFirstTapChoosesAStarAndTheSecondBuysIt) {
    Playground ground;
    Guest& ann = scholar(ground, "Mage", 10);
    const Constellation sky = constellation_of("Mage");
    // The search skips the first star, which is chosen from the start, and takes one that needs no
    // other skill, so that the second tap can buy it.
    const auto other = std::find_if(sky.stars.begin() + 1, sky.stars.end(), [](const Constellation::Star& star) {
        return prerequisites_met(star.node, {}).met;
    });
    ASSERT_NE(other, sky.stars.end());
    const Point at = on_screen(ann, other->place);
    const auto tap = [&] { // no pointer comes before it
        ann.point(at);
        ann.press_with([&] { ann.button_down(at); }, [&] { ann.button_up(at); });
    };
    tap();
    EXPECT_TRUE(ann.shows("Selected: " + other->node.base_name));
    EXPECT_TRUE(ann.me().skill_tree_ranks.empty());
    tap();
    EXPECT_EQ(ann.me().skill_tree_ranks, (Tally{{other->node.id, 1}}));
}

TEST(SkillsView, ALockedStarSaysWhyAndAHeldKeyBuysOnce) {
    Playground ground;
    Guest& ann = scholar(ground, "Mage", 10);
    const Constellation sky = constellation_of("Mage");
    // An edge leads from the skill that is required to the one that requires it.
    const Constellation::Star &needed = sky.stars[sky.edges.at(0).from], &locked = sky.stars[sky.edges.at(0).to];
    ann.sent("player_update");

    ann.point(on_screen(ann, locked.place));
    EXPECT_TRUE(ann.shows("Selected: " + locked.node.base_name));
    for (const char* words : {"Prereq skills: ", "Missing skills: ", "Locked: missing "})
        EXPECT_TRUE(ann.shows(words + needed.node.base_name)) << words;
    ann.press(Key::space);
    EXPECT_TRUE(ann.shows("Cannot unlock " + locked.node.base_name));
    EXPECT_THAT(ann.sent("player_update"), IsEmpty());

    ann.point(on_screen(ann, needed.place));
    ann.key_down(Key::enter);
    // With the key still down, the pointer moves to the star that the purchase has just unlocked.
    // It could be bought now, so a repeat that counted as a press would send a second packet.
    ann.point(on_screen(ann, locked.place));
    ann.key_repeats(Key::enter);
    EXPECT_TRUE(ann.shows("Press Enter/Space to spend"));
    EXPECT_THAT(ann.sent("player_update"), SizeIs(1));
    EXPECT_EQ(ann.me().skill_tree_ranks, (Tally{{needed.node.id, 1}}));
}

// There is no login between the purchase and the spell, so the MAGIC view has to follow the ranks
// as they change.
TEST(SkillsView, ASpellThatWasJustBoughtHealsAMemberOfTheParty) {
    Playground ground;
    Guest& bob = ground.join("Bob", [](Player& him) { him.hp = 5; });
    Guest& ann = ground.join("Ann", [](Player& her) { her.jobclass = "Cleric"; });
    ann.lead(bob);
    ann.open_menu("SKILLS");
    ann.press(Key::enter);
    ann.click("MAGIC");
    EXPECT_TRUE(ann.shows("Warm Hands"));
    ann.press(Key::enter);
    ann.open_menu("PARTY");
    for (const Key key : {Key::down, Key::enter}) ann.press(key);
    EXPECT_GT(bob.me().hp, 5);
}

TEST(SkillsView, ShowsAllLinesWithoutAClassAndFollowsTheChoiceOfOne) {
    Playground ground;
    Guest& ann = scholar(ground, "", 1);
    EXPECT_TRUE(ann.shows(fmt::format("Class Unified Tree ({} lines)", sections_for_jobclass("").size())));
    ann.photograph("skills none");
    test::expect_tidy(ann, "SKILLS", ROOM.bottom());
    // The choice is moved off the first star, so that the change of class has to bring it back to
    // the first of the new tree.
    ann.press(Key::end);
    ann.net().change_character([](Player& her) { her.jobclass = "Thief"; });
    EXPECT_TRUE(ann.shows("Thief Unified Tree"));
    EXPECT_TRUE(ann.shows("Selected: " + constellation_of("Thief").stars.at(0).node.base_name));
}

TEST(SkillsView, ALongDescriptionScrollsAndBeginsAnewWithTheNextStar) {
    Playground ground;
    std::string words;
    // Numbered words make a text far too long for its space, and the last, word699, shows whether
    // its end can be reached.
    for (int i = 0; i < 700; ++i) words += fmt::format("word{} ", i);
    const OwnCatalogue catalogue("***Mage Tree***\nFire Line;\nName: Spark\nDescription: " + words +
                                 "\nName: Flame\nDescription: " + words + "\nRequires: 1 SP, Spark\n");
    Guest& ann = scholar(ground, "Mage", 10);
    const auto first_line = [&] {
        for (const std::string& text : ann.texts()) {
            // The hint begins with the number of the first visible line, and stoi() stops at the
            // first character that is no digit. Zero means that there is no hint.
            if (text.ends_with("PgUp/PgDn or Wheel")) return std::stoi(text);
        }
        return 0;
    };
    ann.press(Key::page_down);
    ann.wheel(-1);
    EXPECT_EQ(first_line(), 6);
    // Far more than the text has, so the scrolling must stop where the last word stands just above
    // the hint.
    ann.wheel(-500);
    EXPECT_LE(ann.place_of("word699").value().bottom(), ann.place_of("PgUp").value().y + 2);
    const int last = first_line();
    ann.press(Key::page_up);
    EXPECT_EQ(first_line(), last - 3);
    ann.press(Key::end);
    EXPECT_EQ(first_line(), 1);
}

TEST(SkillsView, SaysSoWhenThereIsNoCatalogue) {
    Playground ground;
    const OwnCatalogue catalogue("");
    Guest& ann = scholar(ground, "Mage", 10);
    // Moving, buying and clicking where there is no star must leave the notice standing and write
    // no menu lines to the log.
    for (const Key key : {Key::end, Key::left, Key::enter}) ann.press(key);
    ann.click(ROOM.centre());
    EXPECT_TRUE(ann.shows("No skill tree available for this class."));
    EXPECT_EQ(ground.logged("[MENU]["), 0);
}

} // namespace
} // namespace qm
