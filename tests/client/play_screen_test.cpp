// What holds only with all panels together.
#include <gmock/gmock.h>

#include "characters/monster.h"
#include "characters/skill_points.h"
#include "panels/professions/workers.h"

namespace qm {
namespace {

using testing::IsEmpty;
using testing::SizeIs;

TEST(PlayScreen, BackClosesWhatIsOpenOneThingAtATime) {
    Playground ground;
    Guest& ann = ground.join("Ann", [](Player& her) {
        her.jobclass = "Cleric";
        spend_skill_point(her, "Warm Hands");
    });
    ann.talk_to("Corin");
    ann.press(Key('o'));
    ASSERT_TRUE(ann.play().prepare_spell("Warm Hands"));
    ann.hears({{"type", "party_invite_request"}, {"from", "Bob"}});
    ann.hears({{"type", "announce"}, {"message", "The fair opens at noon."}});
    ASSERT_TRUE(ann.reads("Party invite"));
    ann.photograph("all_at_once");
    EXPECT_GT(ann.place_of("Online").value().y, ann.place_of("Party invite").value().bottom());

    const auto still_open = [&] {
        // The order of these four is what the indexes below refer to.
        return std::vector<bool>{ann.shows("Who falls out there"), ann.shows("Party invite"),
                                 ann.play().aim().has_value(), ann.shows("Online")};
    };
    std::vector<bool> expected(4, true);
    // The talk goes first, then the spell, then the list. Index 1, the invitation, is left out: it
    // came from Bob, and going back must not answer it for her.
    for (const std::size_t next : {0, 2, 3}) {
        EXPECT_EQ(still_open(), expected);
        ann.press(Key::app_back);
        expected[next] = false;
    }
    ann.press(Key::app_back);
    EXPECT_EQ(still_open(), expected) << "she hasn't opened the invitation herself";
    EXPECT_EQ(ann.grip(), Grip::fixture);
}

TEST(PlayScreen, SpaceAndEnterAnswerOnlyWhereTheyHaveNothingElseToDo) {
    Playground ground;
    Guest& ann = ground.join("Ann", [](Player& her) {
        her.jobclass = "Cleric";
        spend_skill_point(her, "Warm Hands");
        her.mp = 40;
    });
    Guest& bob = ground.join("Bob");
    const auto on_the_green = [&] { ann.go_to("wendlemoor", {10, 9}); };
    const auto with_a_key = [&](Key key) {
        // The key is copied because the parameter is gone when the case begins; the rest lives as
        // long as the test.
        return [&, key] {
            on_the_green();
            ann.press(key);
        };
    };
    const struct {
        const char* where;
        std::function<void()> begins;
        bool answers;
    } CASES[] = {
        {"on the green", on_the_green, true},
        {"with the list of players", with_a_key(Key('o')), true},
        {"with the list of friends", with_a_key(Key('f')), true},
        {"before a townsman", [&] { ann.stand_before("Corin"); }, false},
        {"while he speaks", [&] { ann.talk_to("Corin"); }, false},
        {"before another player",
         [&] {
             // She faces right, towards the tile where Bob is put, so the key is meant for him.
             ann.go_to("wendlemoor", {12, 6}, Direction::right);
             bob.go_to("wendlemoor", {13, 6});
         },
         false},
        {"at a rock", [&] { go_to_node(ann, "wendlemoor", "mining"); }, false},
        {"with a spell that waits for a key", with_a_key(Key('4')), false},
        {"with a spell that waits for a click",
         [&] {
             on_the_green();
             ASSERT_TRUE(ann.play().prepare_spell("Warm Hands"));
         },
         false},
    };
    for (const auto& one : CASES) {
        for (const Key key : {Key::space, Key::enter}) {
            SCOPED_TRACE(fmt::format("{} {}", key_name(key), one.where));
            one.begins();
            ann.hears({{"type", "friend_request"}, {"from", "Cyd"}});
            ASSERT_TRUE(ann.reads("Friend request from Cyd"));
            ann.press(key);
            EXPECT_THAT(ann.sent("friend_accept"), SizeIs(one.answers ? 1 : 0));
            // More presses than any case has things open, so the next one starts clean; a press
            // too many does no harm.
            for (int i = 0; i < 3; ++i) ann.press(Key::app_back);
            ground.pass(400ms);
            // Refuses a request that is still waiting. Without this the next case would begin with
            // two of them.
            ann.press(Key('n'));
            EXPECT_FALSE(ann.shows("Friend request"));
        }
    }
}

TEST(PlayScreen, OnlyOneListOfPeopleIsOpenAndBooksCoverIt) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    const auto open = [&] { return std::pair(ann.shows("Online (1)"), ann.shows("Friends (0)")); };
    // The f replaces the first list, the o brings it back, and a second o closes it.
    for (const auto& [key, expected] :
         {std::pair('o', std::pair(true, false)), {'f', {false, true}}, {'o', {true, false}}, {'o', {false, false}}}) {
        ann.press(Key(key));
        EXPECT_EQ(open(), expected) << key;
    }
    for (const char list : {'o', 'f'}) {
        ann.press(Key(list));
        ann.press(Key('l'));
        ann.photograph(std::string("book_over_") + list);
        const std::vector<std::string> texts = ann.texts();
        const auto place = [&](std::string_view text) {
            // The texts come in the order they are drawn, so a smaller index lies underneath. A
            // text that is missing gets the index past the end, which makes an absent list fail.
            return std::ranges::find_if(texts, [&](const std::string& one) { return one.starts_with(text); }) -
                   texts.begin();
        };
        EXPECT_LT(place(list == 'o' ? "Online (" : "Friends ("), place("Leaderboards"));
        ann.press(Key::escape);
        ann.press(Key(list));
    }
}

TEST(PlayScreen, OnlyWhatHoldsThePlayerEndsHisWalk) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    ann.go_to("wendlemoor", {5, 21});
    ann.key_down(Key::right);
    ann.press(Key('o'));
    ann.hears({{"type", "party_invite_request"}, {"from", "Bob"}});
    ann.sent("move");
    ground.pass(1s);
    // The key is held and neither the list nor the invitation interrupts it, so at least three
    // steps fit into the second.
    EXPECT_GE(ann.sent("move").size(), 3u);

    ann.hears({{"type", "inn_rest_offer"}});
    ground.pass(400ms); // she reads the question
    // Moves from before the question don't count. The right key has been down since the start and
    // must not set her off again later.
    ann.sent("move");
    ann.delay = 1h;
    ann.key_down(Key('d')); // chooses No, and is still down when the question has gone
    ann.press(Key::enter);
    ann.key_repeats(Key('d'));
    ground.pass(1s);
    // Enter answers the question and nothing else: the waiting invitation stays unanswered. The
    // repeats of d belong to a press that chose an answer, so they don't start a walk.
    EXPECT_THAT(ann.sent("inn_rest"), SizeIs(1));
    EXPECT_THAT(ann.sent("party_invite_accept"), IsEmpty());
    EXPECT_THAT(ann.sent("move"), IsEmpty());
}

TEST(PlayScreen, AFightClosesThePanelsAndOnlyWhatHasToGoOnWaitsForItsEnd) {
    Playground ground;
    Guest& ann = ground.join("Ann", carrying({{"Beginner Pickaxe", 1}}));
    go_to_node(ann, "wendlemoor", "mining");
    load_dice(ann, true);
    ann.press(Key('o'));
    // Begins to mine just before the fight, so there is work under way when it starts.
    ann.press(Key('e'));
    ann.hears({{"type", "friend_request"}, {"from", "Bob"}});
    ASSERT_TRUE(ann.shows("Online (") && ann.shows("Friend request"));

    ASSERT_TRUE(ann.net().start_encounter({Monster("Slime", 1, 0, 0, 1)}, {}));
    for (int rounds = 0; ann.net().in_fight(); ++rounds) {
        ASSERT_LT(rounds, 100);
        ann.press(Key::enter);
        ground.pass(500ms);
    }
    ground.pass(500ms);
    // The list was hers to open again, so it stays closed. The request still needs an answer and
    // comes back.
    EXPECT_FALSE(ann.shows("Online ("));
    EXPECT_TRUE(ann.shows("Friend request from Bob"));
    // The ore of the work begun before the fight arrives after all, and only once.
    EXPECT_EQ(count_of(ann, "Copper Ore"), 1);
}

} // namespace
} // namespace qm
