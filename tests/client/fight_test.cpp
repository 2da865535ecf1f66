// A fight as the second state of the play screen.
#include <gmock/gmock.h>

#include "battle/balance.h"
#include "battle/battle.h"
#include "model/job_class.h"
#include "net/network_client.h"
#include "play/play.h"
#include "server/game/numbered_change.h"
#include "server/realm/experience.h"
#include "server/table.h"
#include "tools/playground.h"

namespace qm {
namespace {

class FightOnScreen : public testing::Test {
protected:
    // The hit points decide how a test goes: 1 falls to the first blow that lands, 5000 outlast
    // the test. Without atk nobody is in danger; with 500 the guest falls.
    static Monster slime(std::int64_t hp, std::int64_t atk = 0) { return Monster("Slime", hp, 0, atk, 1); }

    // He attacks whenever he may.
    void fight_until(Guest& leader, const std::function<bool()>& done) {
        for (int rounds = 0; !done(); ++rounds) {
            // Ends a fight that never gets done after 300 rounds of 250 ms, or 75 s of the
            // ground's time. ASSERT_LT returns from this helper alone, so the calling test goes on
            // after such a failure.
            ASSERT_LT(rounds, 300);
            // The menu is there only when it's the leader's turn. One Enter a round leads through
            // the menu and the choice of the target in turn, without a look at the state.
            if (leader.net().battle() && leader.net().battle()->menu()) leader.press(Key::enter);
            ground.pass(250ms);
        }
    }
    // Gives the press and the release a frame each, so that the client sees them one after the
    // other and the next strike is a new press, not a repeat.
    static void strike(Guest& guest, Key key) {
        guest.key_down(key);
        guest.frame();
        guest.key_up(key);
        guest.frame();
    }
    static void give(Guest& guest, Event::Kind kind) {
        Event event;
        event.kind = kind;
        guest.give(event);
        guest.frame();
    }

    Playground ground;
};

TEST_F(FightOnScreen, ItTakesTheScreenAndTheKeysAndGivesThemBack) {
    Guest& ann = ground.join("Ann");
    // Ben lacks a single point, so his share of the teacher's 10 brings him to level 2, which the
    // recap and then the map must tell him.
    Guest& ben = ground.join("Ben", [](Player& him) { him.exp = exp_to_next_level_for(1) - 1; });
    ann.lead(ben);
    ann.press(Key('o'));
    // Ben has his menu open and Ann holds Down when the fight begins. It must close the menu, and
    // the held key must not move the cursor once her turn comes.
    ben.press(Key::escape);
    ann.key_down(Key::down);
    ann.frame();
    Monster teacher = slime(1);
    teacher.exp = 10;
    ASSERT_TRUE(ann.net().start_encounter({teacher}, {}));
    ground.pass(100ms);
    EXPECT_FALSE(ben.shows("LOGOUT"));
    EXPECT_LE(ann.grip(), Grip::fixture);
    EXPECT_FALSE(ben.shows("HP ")); // the map is still on its way out

    // Enter comes while the transition still runs, so it must be lost: 400 ms later the state is
    // still the menu and no target is being chosen.
    ann.press(Key::enter); // the transition
    ground.pass(400ms);
    ann.key_repeats(Key::down); // held since the map
    ann.frame();
    EXPECT_TRUE(ann.shows("Your turn!") && ben.sees_fight());
    EXPECT_EQ(ann.net().battle()->state(), BattleState::menu);
    EXPECT_EQ(ann.net().battle()->menu()->cursor(), 0u);
    ann.key_up(Key::down);
    ann.hears({{"type", "announce"}, {"message", "Hear, hear"}});
    ann.frame();
    EXPECT_TRUE(ann.shows("Hear, hear"));
    ann.photograph("fight_menu");

    give(ann, Event::Kind::close_window);
    EXPECT_THAT(ann.texts(), testing::Contains("The game can't close during a fight.")); // nobody flees from a boss
    ben.press(Key::escape);
    EXPECT_FALSE(ann.has_left() || ben.shows("LOGOUT"));

    fight_until(ann, [&] {
        // fight_until acts for the leader only, so Ben's turns are taken here, or the fight would
        // wait for each of them to run out.
        if (ben.net().battle()->menu()) ben.press(Key('y'));
        return ann.shows("PRESS ANY KEY");
    });
    ground.pass(700ms);
    ben.photograph("fight_recap");
    ben.press(Key::space);
    ben.frame();
    EXPECT_FALSE(ben.sees_fight());
    // Ben's recap closes for him alone. He is back on the map but stays bound to Ann until she has
    // closed hers.
    EXPECT_TRUE(ben.shows("Waiting for Ann, who still reads.") && ann.shows("PRESS ANY KEY"));
    EXPECT_TRUE(ben.shows("Level 2! HP +"));
    ben.photograph("fight_waits_for_leader");
    // A follower doesn't walk by himself: Down brings only the hint, while Left below still turns
    // him.
    ben.key_down(Key::down);
    ground.pass(300ms);
    EXPECT_TRUE(ben.shows("Ann leads, and you walk along."));
    ben.key_up(Key::down);
    ben.key_down(Key::left);
    ground.pass(300ms);
    ben.key_up(Key::left);
    EXPECT_EQ(ben.me().direction, Direction::left) << "he may still turn to whom he wants to speak to";
    ann.press(Key('q'));
    ground.pass(300ms);
    EXPECT_FALSE(ann.sees_fight() || ben.sees_fight());
    EXPECT_EQ(tile_of(ben.me()), tile_of(ann.me()));
    // The server's record must agree with the place that the client shows, or he would stand
    // elsewhere for the others.
    EXPECT_EQ(ben.record().at("y"), ann.me().y);

    ASSERT_TRUE(ann.net().start_encounter({slime(1)}, {}));
    // Unlike close_window above, quit ends the game at once, even in a fight.
    give(ann, Event::Kind::quit);
    EXPECT_TRUE(ann.has_left());
}

TEST_F(FightOnScreen, FriendsReadForWhomTheyWaitAndHowToGoOnWithoutHim) {
    Guest &ann = ground.join("Ann"), &ben = ground.join("Ben"), &cid = ground.join("Cid");
    for (Guest* follower : {&ben, &cid}) ann.lead(*follower);
    ASSERT_TRUE(ann.net().start_encounter({slime(5000)}, {}));
    ground.pass(12s);
    // After 12 s the count stands at 9 s, so the 13 s that follow run past its end, and the turn
    // goes to one of the followers.
    EXPECT_TRUE(ann.shows("Your turn! Choose soon, or it passes.") && ann.shows("9 s"));
    EXPECT_TRUE(ben.shows("Waiting for Ann..."));
    ann.photograph("fight_hurries");
    ben.photograph("fight_waits");
    ground.pass(13s);
    EXPECT_TRUE(ben.shows("Your turn!") || cid.shows("Your turn!"));

    // Ann's line falls silent but she isn't gone, so the fight stands still. After 35 s the
    // friends must be told how to leave it.
    ann.hears_nothing_for(1min);
    ground.pass(35s);
    EXPECT_TRUE(ben.shows("Press Escape or Back twice to leave the fight."));
    ben.photograph("fight_stands_still");
    // The first attempt only warns. Escape then counts as the second, though the first was the
    // window's button: either way of leaving confirms the other.
    give(ben, Event::Kind::close_window);
    EXPECT_TRUE(ben.shows("Close the game once more to leave the fight."));
    ben.photograph("fight_left_at_second_press");
    ASSERT_TRUE(ben.sees_fight() && !ben.has_left());
    ben.press(Key::escape);
    ground.pass(100ms);
    EXPECT_FALSE(ben.sees_fight());
    EXPECT_TRUE(ben.shows("You have left the fight.") && cid.shows("Ben has left the fight."));
    ben.photograph("fight_left");
    cid.photograph("fight_goes_on");
}

// He takes his follower's turns himself, and begins the next fight as soon as one is over.
TEST_F(FightOnScreen, NoLeaderKeepsAnybodyFromClosingTheGame) {
    ground.play_unseen(50ms);
    Guest& vic = ground.join("Vic");
    // Eve has only a seat, without a client of her own: she writes her messages herself and so can
    // do what the usual client wouldn't.
    Seat& eve = ground.table().join("Eve");
    const GameServer& server = *ground.table().server;
    eve.says({{"type", "party_invite"}, {"target", "Vic"}});
    ground.pass(1s);
    vic.sends({{"type", "party_invite_accept"}, {"to", "Eve"}});
    ground.pass(1s);
    ASSERT_TRUE(server.parties.together("Eve", "Vic"));
    int answers = 0;
    // A reference to the table's clock, which moves on with each pass; began is a copy and stays.
    const Tick& now = ground.table().now.tick;
    const Tick began = now;
    while (now - began < 60s && !vic.has_left()) {
        for (int tenth = 0; tenth < 10; ++tenth) {
            // Looked up anew each tenth of a second, as the fight may have ended since. Eve then
            // either starts another or acts for whoever's turn it is, Vic included, so he never
            // gets to choose. The counter gives each message an id of its own.
            const Fight* fight = server.fights.of("Vic");
            const std::string id = std::to_string(++answers);
            if (!fight) {
                const json::array enemies{json::object{{"id", "e"}, {"name", "Slime"}, {"hp", 5000}}};
                eve.says({{"type", "battle_start"}, {"battle_id", id}, {"enemies", enemies}});
            } else if (fight->turn.announced) {
                eve.says({{"type", "battle_resolved_action"}, {"actor_id", fight->actor()}, {"action_id", id}});
            }
            eve.clear();
            // Vic hammers Escape and Enter by turns and tries to close the window once in ten
            // rounds. He must get out within 60 s, but not before 25 s have passed.
            vic.press(tenth % 2 ? Key::enter : Key::escape);
            ground.pass(100ms);
        }
        give(vic, Event::Kind::close_window);
    }
    EXPECT_TRUE(vic.has_left());
    EXPECT_GT(now - began, 25s) << "a fight is no game that one closes when it goes badly";
}

// Her leader's client is his own work, and names an enemy like her.
TEST_F(FightOnScreen, NoEnemyWithAFollowersNameEndsHerGame) {
    Guest& ann = ground.join("Ann");
    Seat& eve = ground.table().join("Eve");
    ground.table().server->parties.join("Ann", "Eve");
    // The first enemy carries her name as id beside another player_id; in the second pair it
    // differs from hers only by case and a blank. In both rounds the first enemy must come out as
    // "elk".
    for (const char* enemy : {R"({"player_id":"elk","id":"Ann"})", R"({"id":"elk"},{"id":"ann "})"}) {
        eve.writes(fmt::format(R"({{"type":"battle_start","battle_id":"{}","enemies":[{}]}})", new_uuid(), enemy));
        ground.pass(2s);
        ASSERT_TRUE(ann.sees_fight()) << enemy;
        EXPECT_EQ(ann.net().battle()->fighters().enemies().front().id(), "elk");
    }
    // And so does the server itself.
    ann.hears({{"type", "battle_start"},
               {"battle_id", "b_2"},
               {"party", {"Eve", "Ann"}},
               {"enemies", {json::object{{"id", "Ann"}}}}});
    ground.pass(1s);
    EXPECT_FALSE(ann.has_left());
}

// What he says of her outlasts the fight.
TEST_F(FightOnScreen, NoLeaderFreezesAFollowerForGood) {
    Guest& ann = ground.join("Ann");
    Seat& eve = ground.table().join("Eve");
    ground.table().server->parties.join("Ann", "Eve");
    // Three ways by which a leader's message can set a status: a status_update, the status_fields
    // of an action, whose "status_silence" arrives as "silence", and its list of applied_statuses.
    const std::pair<const char*, const char*> words[] = {
        {"frozen", R"({"type":"status_update","actor_id":"Ann","effects":{"frozen":999999}})"},
        {"silence", R"({"type":"battle_resolved_action","actor_id":"Eve","action_id":"1","target_id":"Ann",
                        "status_fields":{"status_silence":999999}})"},
        {"paralyzed", R"({"type":"battle_resolved_action","actor_id":"Eve","action_id":"2","target_id":"Ann",
                          "applied_statuses":[{"name":"paralyzed","duration":999999}]})"},
    };
    for (const auto& [status, word] : words) {
        SCOPED_TRACE(word);
        eve.writes(R"({"type":"battle_start","enemies":[{"id":"elk","speed":1}]})");
        ground.pass(1s);
        ASSERT_TRUE(ann.sees_fight());
        eve.writes(word);
        ground.pass(500ms);
        eve.writes(R"({"type":"battle_flee"})");
        ground.pass(3s);
        EXPECT_FALSE(ann.sees_fight());
        // The status must outlast the fight, or the limit would prove nothing. Of the 999999 that
        // Eve asked for, at most 20 may be left.
        EXPECT_GT(ann.me().statuses[status], 0);
        EXPECT_LE(ann.me().statuses[status], 20);
    }
}

TEST_F(FightOnScreen, WhoReadsLongerThanHisLeaderCatchesUpWithHim) {
    Guest &ann = ground.join("Ann"), &ben = ground.join("Ben");
    ann.lead(ben);
    ASSERT_TRUE(ann.net().start_encounter({slime(1)}, {}));
    fight_until(ann, [&] { return ann.shows("PRESS ANY KEY"); });
    ground.pass(700ms);
    // Ann closes her recap and walks for 2 s while Ben still reads. The 500 ms after it let her
    // last step end before the tiles are compared.
    ann.press(Key::space);
    const Tile before = tile_of(ann.me());
    ann.key_down(Key::down);
    ground.pass(2s);
    ann.key_up(Key::down);
    ground.pass(500ms);
    ASSERT_NE(tile_of(ann.me()), before);
    EXPECT_TRUE(ben.shows("PRESS ANY KEY"));
    // With the 2.5 s above, it is now 11.5 s since Ann went on, and Ben's recap says that it will
    // close by itself.
    ground.pass(9s);
    EXPECT_TRUE(ben.shows("PRESS ANY KEY (closes in "));
    ben.photograph("fight_recap_closes_soon");
    ben.press(Key::space);
    ground.pass(500ms);
    EXPECT_FALSE(ben.sees_fight());
    // He doesn't walk the way after her but stands on her tile at once, and the server must know
    // it too.
    EXPECT_EQ(tile_of(ben.me()), tile_of(ann.me()));
    EXPECT_EQ(ben.record().at("y"), ben.me().y);
}

TEST_F(FightOnScreen, AKeyThatWasMeantForTheMapChoosesNothing) {
    Guest& ann = ground.join("Ann");
    ASSERT_TRUE(ann.net().start_encounter({slime(50)}, {}));
    ground.pass(300ms);
    // She runs on and on, and hasn't seen yet that she fights.
    for (const Key key : {Key::down, Key::enter, Key::right, Key::down, Key::right}) {
        strike(ann, key);
        ground.pass(200ms);
    }
    EXPECT_EQ(ann.net().battle()->menu()->cursor(), 0u);
    EXPECT_EQ(ann.net().battle()->menu()->boost(), 0);
    EXPECT_EQ(ann.net().battle()->state(), BattleState::menu);
    ground.pass(300ms);
    strike(ann, Key::down);
    EXPECT_EQ(ann.net().battle()->menu()->cursor(), 1u);
}

TEST_F(FightOnScreen, OfKeysInOneGoEachCountsOrNone) {
    // Keys struck from the turn on all count. If the first came too early, the whole run is
    // dropped, lest the rest choose something else than was meant: Down, Enter, Enter would become
    // two Enters. Only a run of one and the same key still counts, as nothing in it can be
    // mistaken.
    const struct {
        const char* what;
        std::vector<Key> keys;
        // How long before the turn the first key is struck; -16ms is one frame after it. With 50ms
        // the first key comes too early, while the second, after two frames and another 50 ms,
        // falls into the turn.
        std::chrono::milliseconds before_turn;
        BattleState leads_to;
    } CASES[] = {
        {"at once", {Key::down, Key::enter}, -16ms, BattleState::spell_select},
        {"too early", {Key::down, Key::enter, Key::enter}, 50ms, BattleState::menu},
        {"hammered", {Key::enter, Key::enter}, 50ms, BattleState::target_select},
        {"hammered and more", {Key::enter, Key::down, Key::enter}, 50ms, BattleState::menu},
    };
    for (const auto& one : CASES) {
        SCOPED_TRACE(one.what);
        // Each case gets a guest and a fight of its own, Ann0 to Ann3, so that no key of one run
        // is remembered in the next.
        Guest& ann = ground.join("Ann" + std::to_string(&one - CASES));
        ASSERT_TRUE(ann.net().start_encounter({slime(50)}, {}));
        while (!ann.net().battle()) ann.frame();
        const Tick turn = ann.net().battle()->began() + balance::TRANSITION;
        while (ann.play().now() < turn - one.before_turn) ann.frame();
        EXPECT_EQ(ann.net().battle()->state(), BattleState::menu);
        for (const Key key : one.keys) {
            strike(ann, key);
            ground.pass(50ms);
        }
        EXPECT_EQ(ann.net().battle()->state(), one.leads_to);
    }
}

TEST_F(FightOnScreen, AHammeredKeyClosesTheRecapAndInvitesNobody) {
    Guest &ann = ground.join("Ann"), &bob = ground.join("Bob");
    bob.go_to("wendlemoor", {10, 15});
    // Ann faces Bob on the next tile, so one Enter too many after the recap would open the
    // question whether to invite him.
    ann.go_to("wendlemoor", {10, 16}, Direction::up);
    ASSERT_TRUE(ann.net().start_encounter({slime(1)}, {}));
    const auto hammer = [&](std::chrono::milliseconds time) {
        // A round counts 110 ms: the two frames of a strike, 16 ms each, and 78 ms of waiting. For
        // 8 s that makes 73 strikes, through the whole fight, the recap and on to the map.
        for (auto passed = 0ms; passed < time; passed += 110ms) {
            strike(ann, Key::enter);
            ground.pass(78ms);
        }
    };
    hammer(8s);
    EXPECT_FALSE(ann.sees_fight());
    EXPECT_LE(ann.grip(), Grip::fixture);
    EXPECT_THAT(ann.sent("party_invite"), testing::IsEmpty());
    // After a pause the same key is a new wish: now Enter does open the invitation, which shows
    // that Bob was in reach all the time.
    ground.pass(400ms);
    strike(ann, Key::enter);
    EXPECT_TRUE(ann.shows("Invite to Party"));
}

TEST_F(FightOnScreen, APressAnywhereClosesTheRecap) {
    Guest& ann = ground.join("Ann");
    ASSERT_TRUE(ann.net().start_encounter({slime(1)}, {}));
    fight_until(ann, [&] { return ann.shows("PRESS ANY KEY"); });
    ground.pass(700ms);
    ann.click("PRESS ANY KEY");
    ground.pass(100ms);
    EXPECT_FALSE(ann.sees_fight());

    ASSERT_TRUE(ann.net().start_encounter({slime(1)}, {}));
    fight_until(ann, [&] { return ann.shows("PRESS ANY KEY"); });
    // The fight is decided once the recap shows, so the window closes at the first attempt,
    // without the refusal given during a fight.
    give(ann, Event::Kind::close_window);
    EXPECT_TRUE(ann.has_left()) << "what she has won is hers already";
}

TEST_F(FightOnScreen, ItsBeginningAnswersNoQuestion) {
    Guest& ann = ground.join("Ann");
    ann.hears({{"type", "party_invite_request"}, {"from", "Bob"}});
    // Two questions wait when the fight begins. It must take them away without a word to the
    // server: a decline would turn Bob down, and an inn_rest would take the offer for her.
    ann.hears({{"type", "inn_rest_offer"}});
    ann.frame();
    ASSERT_EQ(ann.grip(), Grip::modal);
    ASSERT_TRUE(ann.net().start_encounter({slime(1)}, {}));
    ground.pass(100ms);
    EXPECT_TRUE(ann.sees_fight());
    EXPECT_LE(ann.grip(), Grip::fixture);
    EXPECT_TRUE(ann.sent("party_invite_decline").empty());
    EXPECT_TRUE(ann.sent("inn_rest").empty());
}

TEST_F(FightOnScreen, ADefeatFadesIntoTheDeathScreenWhichTheNextFightCloses) {
    Guest& ann = ground.join("Ann");
    // The second round begins with the death screen of the first still open, so the check after
    // 100 ms shows that a new fight closes it.
    for (const int deaths : {1, 2}) {
        ann.net().start_encounter({slime(5000, 500)}, {});
        ground.pass(100ms);
        EXPECT_FALSE(ann.shows("You have fallen..."));
        fight_until(ann, [&] { return !ann.net().in_fight(); });
        // 1 s after the end the fight is still fading; 3 s after it the death screen must be
        // there.
        ground.pass(1s);
        EXPECT_TRUE(ann.sees_fight() && !ann.shows("You have fallen..."));
        ann.photograph("fight_fade");
        ground.pass(2s);
        EXPECT_TRUE(ann.shows("You have fallen..."));
        EXPECT_EQ(ann.record().at("deaths"), deaths);
    }
    ann.press(Key::space);
    ground.pass(100ms);
    EXPECT_FALSE(ann.shows("You have fallen...") || ann.sees_fight());
    EXPECT_EQ(ann.me().hp, ann.me().max_hp);
    ann.photograph("fight_woken");
}

TEST_F(FightOnScreen, TheClassIsAskedForWhenTheRecapHasClosed) {
    Guest& ann = ground.join("Ann", [](Player& her) {
        her.level = 9;
        // One point short of level 10, and the prey brings 5. The level is hers while the recap
        // still shows, but the question must wait until that has closed, or the two would lie over
        // each other.
        her.exp = exp_to_next_level_for(9) - 1;
    });
    Monster prey = slime(1);
    prey.exp = 5;
    ann.net().start_encounter({prey}, {});
    fight_until(ann, [&] { return ann.shows("PRESS ANY KEY"); });
    ground.pass(1s);
    EXPECT_EQ(ann.me().level, 10);
    EXPECT_FALSE(ann.shows("Warrior"));
    ann.press(Key::enter);
    ground.pass(200ms);
    EXPECT_TRUE(ann.shows("Warrior"));
}

TEST_F(FightOnScreen, TheClassIsAskedForAlsoWhenAQuestBringsTheLevel) {
    Guest& ann = ground.join("Ann", [](Player& her) {
        her.jobclass = "Warrior";
        her.level = 9;
        her.exp = exp_to_next_level_for(9) - 1;
    });
    GameServer& server = *ground.table().server;
    PlayerRecord& record = *server.players.find("Ann");
    // The point is given on the server directly, without a fight, so there is no recap whose
    // closing could bring up the question.
    apply_change(server, record, change_by_exp(record, 1, server.random));
    ground.pass(500ms);
    EXPECT_TRUE(ann.shows("Keep Warrior as your class?"));
    ann.press(Key::enter);
    ground.pass(500ms);
    EXPECT_FALSE(ann.shows("Keep Warrior as your class?"));
}

// Whatever has kept the question of level 10 from her.
TEST_F(FightOnScreen, TheClassIsAskedForUntilThereIsAnAnswer) {
    constexpr const char* QUESTION = "Keep Mage as your class?";
    const auto at_level = [](std::int64_t level) {
        return [=](Player& one) {
            one.jobclass = "Mage";
            one.level = level;
            one.exp = exp_to_next_level_for(level) - 1;
        };
    };
    // Ann is one point short of level 10. Old has it from the start and is one short of the next,
    // so logging in must not ask him.
    Guest &ann = ground.join("Ann", at_level(9)), &old = ground.join("Old", at_level(10));
    ground.pass(1s);
    // Her share of a victory, which her line was too slow for.
    ground.table().server->unreported_winnings.add("Ann", {.exp = 1}, 0);
    // She gives no answer, so each login must ask again. After the Enter below it must stop.
    for (int logins = 0; logins < 3; ++logins) {
        ann.log_in_again();
        ASSERT_EQ(ann.me().level, 10);
        EXPECT_TRUE(ann.reads(QUESTION)) << logins;
    }
    ann.press(Key::enter);
    ground.pass(1s);
    for (Guest* guest : {&ann, &old}) {
        guest->log_in_again();
        EXPECT_FALSE(guest->reads(QUESTION)) << guest->me().name;
    }
}

// She wakes where she has paid for a bed, and stands as close to the innkeeper as she did then.
TEST_F(FightOnScreen, WhoeverHammersAKeyAfterADefeatBuysNoBed) {
    Guest& ann = ground.join("Ann", [](Player& her) { her.gold = 500; });
    ann.talk_to("Hesta");
    ann.click("Yes");
    ground.pass(15s);
    // The bed has cost 25 of her 500. A second one would leave 450, which the last check would
    // notice.
    ASSERT_EQ(ann.record().at("gold"), 475);
    ann.net().start_encounter({slime(5000, 500)}, {});
    fight_until(ann, [&] { return !ann.net().in_fight(); });
    // With its two frames a round takes about 332 ms, so 60 of them last some 20 s: through the
    // fade and the death screen and on, when she stands before Hesta again.
    for (int presses = 0; presses < 60; ++presses) {
        strike(ann, Key::space);
        ground.pass(300ms);
    }
    EXPECT_FALSE(ann.shows("You have fallen..."));
    EXPECT_EQ(ann.record().at("gold"), 475);
}

} // namespace
} // namespace qm
