/*
 * Checks the lines people speak and the questions they ask, as a player meets them. Ann talks to
 * somebody or is handed a server message through hears, then keys and time go by, and the tests
 * read the screen, the messages she sent and her grip. The grip tells how far the game is held:
 * halts while a line stands, modal while a question waits, fixture when she is free again.
 */
#include <gmock/gmock.h>

#include "tools/playground.h"

namespace qm {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class DialogueTest : public testing::Test {
protected:
    Playground ground;
    Guest& ann = ground.join("Ann");
};

TEST_F(DialogueTest, ALineHoldsThePlayerUntilItIsReadOrDismissed) {
    ann.talk_to("Corin");
    EXPECT_TRUE(ann.shows("Corin") && ann.shows("Who falls out there wakes up here"));
    ann.photograph("dialogue");
    ann.press(Key('e'));
    EXPECT_TRUE(ann.shows("For 25 gil"));
    ann.take_in();

    ann.key_down(Key::down);
    ann.frame();
    ann.key_down(Key::enter);
    ann.frame();
    // Enter has ended the line and both keys are still held. Their repeats must neither start the
    // talk anew nor make her walk.
    ann.key_repeats(Key::enter);
    ann.key_repeats(Key::down);
    ground.pass(500ms);
    EXPECT_EQ(ann.grip(), Grip::fixture);
    EXPECT_THAT(ann.sent("move"), IsEmpty());

    ann.press(Key('e')); // 89 characters
    // A line of this length stands for more than 5.9 and less than 6.3 seconds, so the two waits
    // close in on its end from both sides.
    ground.pass(5900ms);
    EXPECT_EQ(ann.grip(), Grip::halts);
    ground.pass(400ms);
    EXPECT_EQ(ann.grip(), Grip::fixture);
    EXPECT_FALSE(ann.shows("Two monsters"));

    // The first Escape is swallowed because the line went only a moment ago; the second opens the
    // menu.
    ann.press(Key::escape); // which was meant for the line that has just gone
    EXPECT_FALSE(ann.shows("LOGOUT"));
    ann.press(Key::escape);
    EXPECT_TRUE(ann.shows("LOGOUT"));
}

TEST_F(DialogueTest, ASpaceThatComesTooLateForALineBringsTheNextOne) {
    ann.talk_to("Corin");
    while (ann.grip() == Grip::halts) ann.frame();
    ann.press(Key::space);
    EXPECT_TRUE(ann.shows("For 25 gil"));
}

TEST_F(DialogueTest, WhoHasWalkedOntoHerTileIsSpokenToThere) {
    ann.go_to("wendlemoor", {12, 25});
    // Tam is moved onto Ann's own tile, so looking only at the tile in front of her would miss
    // him.
    ann.hears({{"type", "npc_state"},
               {"npc", {{"id", "Tam"}, {"rev", 1'000'000}, {"map_id", "wendlemoor"}, {"x", 12}, {"y", 25}}}});
    ann.press(Key('e'));
    EXPECT_TRUE(ann.shows("To get somebody into your party"));
}

TEST_F(DialogueTest, AClosedDoorIsExplainedOnce) {
    constexpr Tile BEFORE_THE_INN{22, 10}, BESIDE{24, 10};
    for (const bool first : {true, false}) {
        ann.go_to("wendlemoor", BEFORE_THE_INN, Direction::up);
        ann.frame();
        // Arriving at the door is enough to bring the explanation, without a key, and only on the
        // first visit.
        EXPECT_EQ(ann.shows("This door is closed"), first);
        ann.press(Key('e'));
        EXPECT_FALSE(ann.shows("This door is closed"));
        ann.photograph("open door");
        ann.press(Key('e'));
        // She steps away so that the second round is a fresh arrival at the door.
        ann.go_to("wendlemoor", BESIDE);
        ground.pass(6s);
    }
}

TEST_F(DialogueTest, EachAnswerSendsWhatItMeansOnce) {
    const json::object rest{{"type", "inn_rest"}};
    // To the priest both Yes and No are answers that go to the server, and they differ only in
    // this flag.
    const auto cleanse = [](bool yes) { return json::object{{"type", "inn_rest"}, {"cleanse_statuses", yes}}; };
    const struct {
        bool priest;
        std::vector<Key> keys;
        std::vector<json::object> sent;
    } CASES[] = {
        {false, {Key('n')}, {}},
        {false, {Key::tab, Key::space}, {}},
        {false, {Key::app_back}, {}},
        {false, {Key::escape, Key('x'), Key('d'), Key::left, Key::enter}, {rest}},
        {true, {Key('y')}, {cleanse(true)}},
        {true, {Key::escape, Key('s'), Key::enter}, {cleanse(false)}},
        {true, {Key::app_back}, {}}, // since even No would pay for the night
    };
    ann.talk_to("Hesta");
    ann.press(Key('n'));
    ann.delay = 1h; // the server's answers are another test's
    for (const auto& one : CASES) {
        ann.press(Key('e'));
        if (one.priest) ann.hears({{"type", "inn_rest_offer"}});
        for (const Key key : one.keys) ann.press(key);
        // Reading the messages empties them, so an answer sent twice or left over from an earlier
        // case would show here.
        EXPECT_EQ(ann.sent("inn_rest"), one.sent);
        EXPECT_EQ(ann.grip(), Grip::fixture);
        EXPECT_FALSE(ann.shows("LOGOUT"));
    }
}

TEST_F(DialogueTest, WhoIsTakenOutOfTheInnIsAskedNoMore) {
    ann.talk_to("Hesta");
    ASSERT_EQ(ann.grip(), Grip::modal);
    ann.go_to("route1", {2, 16});
    // The grips are ordered, so this allows anything that holds her no more than fixture does.
    EXPECT_LE(ann.grip(), Grip::fixture);
    ann.press(Key('y'));
    EXPECT_TRUE(ann.sent("inn_rest").empty());
}

TEST_F(DialogueTest, ThePriestsQuestionIsPutTogetherAndWaits) {
    // A count and a price of the wrong kind must not break the question: the count becomes 0 and
    // the price 10.
    ann.hears({{"type", "inn_rest_offer"}, {"status_count", "many"}, {"per_heal_cost", json::array()}});
    EXPECT_TRUE(ann.shows("Priest") && ann.shows("10 gil per heal (0 total for 0)?"));
    ann.press(Key('n'));
    ground.pass(5s); // she sleeps

    ann.talk_to("Hesta");
    ann.hears({{"type", "inn_rest_offer"}, {"status_count", 3}, {"per_heal_cost", 12}});
    // This is longer than a spoken line would stay, but a question waits for its answer.
    ground.pass(13s);
    EXPECT_TRUE(ann.shows("Hesta") && ann.shows("12 gil per heal (36 total for 3)?"));
    // A ready prompt replaces the one put together from count and price, and its key hint is cut
    // off.
    ann.hears({{"type", "inn_rest_offer"}, {"prompt", "Shall I? (Y/N)"}, {"speaker", "Brother Ode"}});
    EXPECT_THAT(ann.texts(), testing::IsSupersetOf({"Brother Ode", "Shall I?"}));
    ann.click("MENU");
    EXPECT_FALSE(ann.shows("LOGOUT"));
}

TEST_F(DialogueTest, AnErrorOfTheServerIsShownInThreeLinesAtMost) {
    // One word of a million letters has no space to break at, so it must be split and then cut
    // short.
    ann.hears({{"type", "error"}, {"code", "BUSY"}, {"message", "oh " + std::string(1'000'000, 'w')}});
    EXPECT_TRUE(ann.shows("[Network Error BUSY] oh"));
    std::vector<bool> cut;
    for (const std::string& text : ann.texts()) {
        if (text.starts_with("www")) cut.push_back(text.ends_with("..."));
    }
    // The first line ends with oh, so two lines of w remain, and only the last of them carries the
    // dots.
    EXPECT_THAT(cut, ElementsAre(false, true));
}

} // namespace
} // namespace qm
