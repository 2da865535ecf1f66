/*
 * Checks quests at two levels. The first fixture feeds definitions and states straight into a
 * QuestLog and compares the rows built from it. The second plays through the menu at Reke's with a
 * guest whose line can be slowed, and looks at her screen, her packets and her record. Delays
 * matter there: they hold the server's answers back, so that a test sees what the menu does before
 * they arrive.
 */
#include <gmock/gmock.h>

#include "battle/battle.h"
#include "model/job_class.h"
#include "net/network_client.h"
#include "panels/town/quest_rows.h"
#include "play/play.h"
#include "rules/quest_table.h"
#include "tools/playground.h"
#include "world/world.h"

namespace qm {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::Not;

// A fixed instant, so that no result depends on the day of the run. Adding 24h to it gives the
// same hour of the next day.
const WallTime NOON{400'000h};

class QuestRows : public testing::Test {
protected:
    // The definition "broken" is a number where an object belongs. It goes into each list heard
    // here, so every test that calls this also shows that one bad entry spoils neither the others
    // nor the tabs.
    void hear_list(const std::string& date) {
        json::object defs{{"broken", 7}};
        for (const Quest& quest : default_quest_defs()) defs[quest.id] = quest.to_dict();
        log.read_definitions(
            {{"quest_defs", defs}, {"daily_quest_ids", {"daily_wolves_1", "daily_hawk_1"}}, {"daily_date", date}});
    }
    // Works before or after hear_list; the test of the dailies hears the state first.
    void hear_state(const std::string& text) {
        const json::value state = parse_json(text);
        log.read_state(&state);
    }
    std::vector<std::string> labels(QuestTab tab, WallTime now = NOON) const {
        std::vector<std::string> all;
        // The rows are built anew from the log at each call, so labels taken earlier do not follow
        // later messages.
        for (const QuestRow& row : build_quest_menu_items(log, tab, now)) all.push_back(row.label);
        return all;
    }

    QuestLog log;
};

TEST_F(QuestRows, EachTabListsItsOwnInItsOrder) {
    EXPECT_THAT(labels(QuestTab::available), ElementsAre("[Loading quests...]"));
    EXPECT_THAT(labels(QuestTab::completed), ElementsAre("[No completed quests yet]"));
    hear_list("2030-01-01");
    // Some entries are odd on purpose. "unknown" has neither a definition nor an object as its
    // value, yet it is listed under its id. "story_c" is already turned in and so is missing among
    // the active ones. Of the completed, the text "x" counts as one time and 0 as not at all.
    hear_state(R"({"active": {"story_e": {"counters": {"1": 5}}, "unknown": 3, "daily_hawk_1": {},
                              "rep_wolf_cull": {"completed": true}, "story_c": {"completed": true, "turned_in": true}},
                   "completed": {"story_b": "x", "rep_slime_cleaner": 2, "story_a": 1, "story_d": 0}})");
    // What can be turned in comes first and the daily last, whatever their order in the state.
    EXPECT_THAT(labels(QuestTab::active), ElementsAre("[TURN-IN] Wolf Cull", "[Active] Webs of the Dead",
                                                      "[Active] unknown", "[Active] [Daily] Talon Tally"));
    EXPECT_THAT(labels(QuestTab::completed),
                ElementsAre("A Strange Beginning [1]", "Gelatinous Cleanup [2]", "Growing Pains [1]"));
    const std::vector<std::string> available = labels(QuestTab::available);
    // Dailies stand before the story, and repeatables after it. Talon Tally is missing because it
    // is active, while Gelatinous Cleanup is offered again although it was done twice.
    ASSERT_EQ(available.size(), 14U);
    EXPECT_EQ(available[0], "[Daily] Wolf Watch");
    EXPECT_EQ(available[1], "[Story] Rattle in the Crypt");
    EXPECT_EQ(available[12], "[Repeatable] Gelatinous Cleanup");

    // A copy, since the list it is taken from is gone at the end of the statement.
    const QuestRow webs = build_quest_menu_items(log, QuestTab::active, NOON)[1];
    EXPECT_EQ(webs.tags, "Story · Lv 8-999 · Active");
    EXPECT_EQ(webs.goal_line(), "1/2 goals complete");
    // The counter "1" belongs to the second goal. It may run past what is needed and is shown as
    // it is: 5 of 3 still makes one goal complete, and the first, without a counter, stays open.
    EXPECT_EQ(webs.goals[1].text, "Defeat 3x Poison Spider (5/3)");
    EXPECT_EQ(build_quest_menu_items(log, QuestTab::completed, NOON)[1].tags, "Repeatable · Lv 1-999 · Done ×2");
}

TEST_F(QuestRows, ABeginnerIsOfferedTheWholeStory) {
    hear_list("2030-01-01");
    hear_state("{}");
    // Later parts of the story are offered at once, to someone who has completed nothing.
    EXPECT_THAT(labels(QuestTab::available), Contains("[Story] Skyfire"));
    EXPECT_EQ(log.sign(NOON), QuestSign::something_new);
    EXPECT_EQ(first_tab(log, NOON), QuestTab::available);
}

TEST_F(QuestRows, ADailyIsDoneByTheServersCalendar) {
    const std::string today = quest_day(NOON), wolves = "[Daily] Wolf Watch";
    hear_state(R"({"daily_done": {"daily_wolves_1": ")" + today + R"("}})");
    hear_list("");
    EXPECT_THAT(labels(QuestTab::available), Not(Contains(wolves)));
    hear_list(today);
    // The list's date beats the clock given: a day later by the clock, the quest is still done
    // while the list is dated today. In the next step the clock is back at NOON, but the list is
    // dated tomorrow, and the quest is open again.
    EXPECT_THAT(labels(QuestTab::available, NOON + 24h), Not(Contains(wolves)));
    hear_list(quest_day(NOON + 24h));
    EXPECT_THAT(labels(QuestTab::available), Contains(wolves));
}

class QuestMenuTest : public testing::Test {
protected:
    // Whether a marker of this colour floats above her, where Reke stands.
    bool marker_shows(Rgb colour) {
        const Image picture = ann.picture();
        const Rect her = *ann.play().world.on_screen("Ann", picture.size());
        // Only the 120 pixels over her own rectangle are searched, so the same colour elsewhere on
        // the screen does not count. One pixel of exactly this colour is enough; a blended one is
        // not.
        const Image above = picture.part({her.x, her.y - 120, her.w, 120});
        for (int y = 0; y < above.height(); ++y) {
            for (int x = 0; x < above.width(); ++x) {
                if (above.at(x, y) == to_pixel(colour)) return true;
            }
        }
        return false;
    }
    void beat_a_slime() {
        ASSERT_TRUE(ann.net().start_encounter({Monster("Slime", 1, 0, 0, 1)}, {}));
        for (int rounds = 0; ann.net().in_fight(); ++rounds) {
            // The limit ends a fight that never finishes. A failed ASSERT leaves only this helper,
            // and the calling test goes on.
            ASSERT_LT(rounds, 100);
            ann.press(Key::enter);
            ground.pass(500ms);
        }
        // Gives the outcome of the fight time to arrive, as the callers read the new count right
        // afterwards.
        ground.pass(500ms);
    }

    // Must stand before ann, because members are initialised in this order and she joins this
    // ground.
    Playground ground;
    // She lacks 45 EXP for the next level, so the 100 EXP of her first quest are enough to lift
    // her to level 2.
    Guest& ann = ground.join("Ann", [](Player& her) { her.exp = exp_to_next_level_for(1) - 45; });
};

TEST_F(QuestMenuTest, SheTakesAQuestCountsAlongAndIsPaidOnce) {
    constexpr Rgb ORANGE{255, 165, 0}, YELLOW{255, 255, 0};
    EXPECT_FALSE(ann.shows("Level 1!"));
    ann.talk_to("Reke");
    ann.click("Active");
    EXPECT_TRUE(ann.shows("Quests - Reke") && ann.shows("No quests available.") && ann.shows("[Esc] Close"));
    ann.click("Available");
    ann.click("[Story] A Strange Beginning");
    // Pointing shows another quest's reward without choosing it: Accept still takes the one that
    // was clicked.
    ann.point(ann.place_of("[Story] A Hawk-To-Ya")->centre());
    EXPECT_THAT(ann.texts(), testing::IsSupersetOf({"EXP: 100 | GOLD: 20", "EXP: 240", "Next: Growing Pains"}));
    ann.photograph("quest_menu");
    ann.click("Accept");
    EXPECT_TRUE(ann.shows("Accepted: A Strange Beginning.") && ann.shows("[Story] A Strange Beginning"));
    ground.pass(1s);
    // A second Enter on the quest she has just accepted must not ask for it again.
    ann.press(Key::enter);
    EXPECT_THAT(ann.sent("quest_accept"), testing::SizeIs(1));
    ann.press(Key('q'));
    ann.press(Key::escape);
    EXPECT_TRUE(marker_shows(ORANGE) && !marker_shows(YELLOW));
    EXPECT_FALSE(ann.shows("Kill Slime"));

    ann.press(Key('q'));
    // Each count is read before the next slime falls, so the three rounds see 0, 1 and 2, and the
    // check after them sees 3.
    for (const char* count : {"Kill Slime: 0/3", "Kill Slime: 1/3", "Kill Slime: 2/3"}) {
        EXPECT_TRUE(ann.shows(count) && ann.shows("Wendlemoor Route 1, past the east gate")) << count;
        beat_a_slime();
    }
    EXPECT_TRUE(ann.shows("Kill Slime: 3/3") && ann.shows("Ready to turn in!"));
    EXPECT_TRUE(ann.shows("A Strange Beginning is done! Reke waits for you."));
    EXPECT_TRUE(marker_shows(YELLOW) && !marker_shows(ORANGE));
    ann.photograph("quest_ready");

    const std::int64_t gold = ann.me().gold;
    ann.talk_to("Reke");
    EXPECT_FALSE(ann.shows("Reke: ")) << "his list says enough";
    ann.photograph("quest_turn_in");
    // Both presses leave before the first answer is back. The reward must come once all the same:
    // 20 gold, not 40, on her side and in her record, and a single level-up.
    ann.delay = 200ms;
    ann.press(Key::enter);
    ann.press(Key::enter);
    ground.pass(600ms);
    EXPECT_EQ(ann.me().gold, gold + 20);
    EXPECT_EQ(ann.record().at("gold"), gold + 20);
    EXPECT_EQ(ann.play().world.overheads().level_ups().size(), 1U);
    EXPECT_TRUE(ann.shows("Level 2!"));
    beat_a_slime();
    EXPECT_TRUE(ann.shows("Level 2!"));
    EXPECT_FALSE(ann.shows("Kill Slime"));
}

TEST_F(QuestMenuTest, TheCursorStaysOnItsQuestWhenTheDayChanges) {
    ann.talk_to("Reke");
    ann.hears({{"type", "quest_list"}, {"daily_quest_ids", {"daily_slime_1"}}});
    for (const Key key : {Key::up, Key::up, Key::up, Key::down}) ann.press(key); // past the daily
    // From here on no real answer arrives during the test, only what she is made to hear.
    ann.delay = 1h;
    // Without the daily the rows below it move up by one. A cursor kept as a row number would now
    // accept the quest after story_a.
    ann.hears({{"type", "quest_list"}, {"daily_quest_ids", json::array()}});
    ann.press(Key::enter);
    EXPECT_EQ(ann.sent("quest_accept").at(0).at("quest_id"), "story_a");
}

TEST_F(QuestMenuTest, OnASlowLineEachPressHandsInTheNextOne) {
    ann.talk_to("Reke");
    ann.delay = 1h;
    ann.hears(
        {{"type", "quest_state"}, {"state", parse_json(R"({"active": {"story_a": {"completed": true}, "story_b": {},
                                                   "rep_slime_cleaner": {"completed": true}}})")}});
    // No answer comes, so the state still calls both quests completed. Each Enter must therefore
    // pass over what is already handed in, and the third sends nothing, as story_b is not ready.
    for (const Key key : {Key::left, Key::enter, Key::enter, Key::enter}) ann.press(key);
    std::vector<std::string> handed_in;
    for (const json::object& packet : ann.sent("quest_turnin")) handed_in.push_back(text_or(packet, "quest_id", ""));
    EXPECT_THAT(handed_in, ElementsAre("story_a", "rep_slime_cleaner"));
}

TEST_F(QuestMenuTest, WithoutDefinitionsItAsksOnceASecondWhileItIsOpen) {
    ann.talk_to("Reke");
    ann.delay = 1h;
    // Takes away the requests made so far, so that the count below starts here.
    ann.sent("quest_list");
    ann.hears({{"type", "quest_list"}, {"quest_defs", {{"broken", 7}}}});
    ground.pass(2500ms);
    EXPECT_TRUE(ann.shows("[Loading quests...]"));
    ann.press(Key::enter);
    ann.press(Key::app_back);
    ground.pass(2s);
    // Two come from the 2.5 seconds in which the menu is open. The 2 seconds after it is closed
    // add none.
    EXPECT_EQ(ann.sent("quest_list").size(), 2U);
    EXPECT_THAT(ann.sent("quest_accept"), testing::IsEmpty());
}

} // namespace
} // namespace qm
