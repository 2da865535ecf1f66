// Whatever happens in a fight, somebody who lives is named next, and everybody counts the same hit points.
#include <fmt/format.h>

#include <ranges>

#include "server/handlers/fight_table.h"
#include "server/lines/pacing.h"

namespace qm {
namespace {

// The action id is "c1" in each choice made here, so a report can answer it by that id. Members
// send the default type, "battle_action_forward"; the leader's own choice goes out as
// "battle_action".
json::object choice(std::string_view actor, std::string_view type = "battle_action_forward") {
    return {{"type", type}, {"actor_id", actor}, {"action", json::object{{"type", "attack"}, {"action_id", "c1"}}}};
}

TEST(FightTurns, TheLeaderBeginsAndTheFastestFollow) {
    FightTable t;
    EXPECT_EQ(t.order(t.cid), "[Ann] wolf Bob Cid slime");
    EXPECT_EQ(t.cid.last("battle_turn_queue").at("battle_id"), "b_1");
    EXPECT_EQ(t.cid.last("battle_enemies").at("enemies"), t.enemies()) << "his client couldn't show the fight";
    EXPECT_TRUE(t.cid.record().flag("in_combat"));
    EXPECT_TRUE(t.dan.heard("battle_turn_queue").empty());

    // Alone, as fast as two enemies, and with one that has his name. Nobody else is his to speak of.
    t.dan.writes(R"({"type":"battle_start","enemies":[{"id":"b"},{"id":"DAN"},{"id":"a"},{"id":"z","speed":6}],
                     "party_members":[{"id":"Bob","hp":1}]})");
    // "DAN" equals his own name when case is ignored, so that enemy is dropped. z is ahead with
    // speed 6, and a and b, which tie, stand by id although b was sent first.
    EXPECT_EQ(t.order(t.dan), "[Dan] z a b");
    // Both hit points come from the server's records. Dan's packet claimed 1 for Bob, who isn't in
    // his party, so Bob keeps his 40 and no party comes of it.
    EXPECT_EQ(t.dan.last("battle_turn_queue").at("party_members").at(0).at("hp"), t.dan.record().hp());
    EXPECT_EQ(t.bob.record().hp(), 40);
    EXPECT_TRUE(t.server->parties.members("Dan").empty());
}

// Clients know an enemy by his "id", and would take one who has a member's for that member.
TEST(FightTurns, AnEnemyIsTheSameOneForAll) {
    FightTable t;
    // Each row holds the enemies as sent and the ids that come out, sorted. "player_id" goes
    // before "id", a name stands in for a lacking id, and the number 7 becomes "7". Ids are
    // compared without outer spaces and case, so three elks are one. In the last row two enemies
    // clash with Bob and Cid and the third has nothing to be called by, so no fight is announced.
    for (const auto& [told, known] : {std::pair{R"({"player_id":"elk","id":"Bob"})", "elk"},
                                      {R"({"name":"Elk"},{"id":7})", "7 Elk"},
                                      {R"({"id":" elk "},{"id":"ELK"},{"id":"elk","speed":9})", "elk"},
                                      {R"({"id":" BOB "},{"player_id":"cid","id":"elk"},{"hp":5})", ""}}) {
        SCOPED_TRACE(told);
        t.forget();
        // The battle id has to be new in each round, because a start with the id of the running
        // fight is ignored.
        t.ann.writes(fmt::format(R"({{"type":"battle_start","battle_id":"{}","enemies":[{}]}})", new_uuid(), told));
        // In the third row the elk stays behind Bob and Cid, although its last entry has speed 9,
        // which puts the wolf ahead of them elsewhere. The first entry with an id is the one that
        // counts.
        EXPECT_EQ(t.order(t.bob), *known ? fmt::format("[Ann] Bob Cid {}", known) : "");
        if (!*known) continue;
        std::vector<std::string> ids;
        const json::array enemies = t.bob.last("battle_enemies").at("enemies").as_array();
        for (const json::value& enemy : enemies) {
            ids.push_back(json::value_to<std::string>(enemy.at("id")));
        }
        std::ranges::sort(ids);
        EXPECT_EQ(join(ids, " "), known);
    }
}

TEST(FightTurns, OnlyTheAnnouncementWaitsForThePause) {
    FightTable t;
    t.turn("Ann");
    t.turn("wolf");
    t.forget();
    t.report("Bob");
    t.pass(t.PAUSE - 5ms);
    // This has to be checked before Bob speaks again, as the answer to his stale choice is itself
    // a "battle_active_turn".
    EXPECT_TRUE(t.bob.heard("battle_active_turn").empty());
    // 645 of the 650 ms have passed. The turn left Bob with his report, not with the announcement,
    // so a second choice doesn't reach the leader and he is told it came too late.
    t.bob.says(choice("Bob"));
    EXPECT_TRUE(t.ann.heard("battle_action").empty()) << "he would act twice";
    EXPECT_EQ(t.bob.last("battle_active_turn").at("stale_action"), true);

    t.forget();
    // 645 + 5 makes the full 650 ms, and now Cid is announced. Without the forget() above, the
    // packets from before would still be read.
    t.pass(5ms);
    EXPECT_EQ(t.order(t.bob), "Ann wolf Bob [Cid] slime");
}

TEST(FightTurns, ALongLineShortensThePause) {
    // A round trip of 80 takes 28 ms off 650, which is 35 percent of it. Of four members the one
    // with 300 decides: 105 off leaves 545, where the mean of 250 would leave about 562. The cut
    // has a floor: 1100 would take 385 and leave 265, but 292 remain, and a base of 200 doesn't
    // sink below 120. A base of 0 stays 0.
    const struct {
        std::int64_t base;
        std::vector<double> rtts;
        std::int64_t pause;
    } cases[] = {{650, {0, 0}, 650}, {650, {80}, 622},   {650, {400, 100, 300, 200}, 545},
                 {650, {1100}, 292}, {200, {1000}, 120}, {0, {80}, 0}};
    for (const auto& [base, rtts, pause] : cases) {
        ServerSettings settings;
        settings.battle_action_delay_ms = base;
        EXPECT_EQ(turn_pause_ms(rtts, settings), pause);
    }
}

TEST(FightTurns, TheOrderHoldsTheLiving) {
    FightTable t;
    // A blow at all: the turn stays until its last report.
    t.turn("Ann", R"("target_id":"slime","target_hp":0,"turn_continues":true)");
    EXPECT_EQ(t.order(t.bob), "[Ann] wolf Bob Cid slime");
    // This report lacks "turn_continues", so it closes Ann's turn, and the slime felled by the
    // first one leaves the order. Cid is in "drop_ids" too, but the server still counts 40 hit
    // points for him.
    t.turn("Ann", R"("target_id":"wolf","target_hp":3,"drop_ids":["slime","Cid"])");
    EXPECT_EQ(t.order(t.bob), "Ann [wolf] Bob Cid") << "Cid stands, whatever the leader says";

    // The leader falls, and still reports.
    t.turn("wolf", R"("target_id":"Ann","damage":500)");
    // Ann goes from 40 to 0 and out of the order. She remains the leader, so the reports below,
    // which she sends for Bob and Cid, still count.
    EXPECT_EQ(t.order(t.bob), "wolf [Bob] Cid");
    // A "status_tick" doesn't use up the turn of the one who suffers it. Bob goes from 40 to 30
    // and is still to act.
    t.turn("Bob", R"("action_type":"status_tick","target_id":"Bob","damage":10)");
    EXPECT_EQ(t.order(t.bob), "wolf [Bob] Cid");
    // The same kind of tick takes the last 30. The dead can't hold a turn, so it passes to Cid at
    // once.
    t.turn("Bob", R"("action_type":"status_tick","target_id":"Bob","damage":30)");
    EXPECT_EQ(t.order(t.bob), "wolf [Cid]") << "he died in his own turn";

    // Negative damage heals: Ann rises from 0 to 25 and comes back at the end of the order. The
    // turn still goes to the wolf, not to her, though she now stands right behind Cid.
    t.turn("Cid", R"("target_id":"Ann","damage":-25)");
    EXPECT_EQ(t.order(t.bob), "[wolf] Cid Ann");

    t.ann.writes(R"({"type":"battle_reinforce","enemies":[{"id":"cub","speed":1}],
                     "all_enemies":[{"id":"wolf","speed":9},{"id":"cub","speed":1}]})");
    // Reinforcements have the order built anew: Ann is first and has the turn, the rest follow by
    // speed, and the cub with speed 1 is last. Bob and the slime are dead and stay out.
    EXPECT_EQ(t.order(t.bob), "[Ann] wolf Cid cub");
    // Members are told of the one newcomer in "enemies", not of the two in "all_enemies". The
    // leader, who sent it, gets no copy.
    EXPECT_EQ(t.bob.last("battle_reinforce").at("enemies").as_array().size(), 1u);
    EXPECT_EQ(t.bob.last("battle_turn_queue").at("battle_id"), "b_1");
    EXPECT_TRUE(t.ann.heard("battle_reinforce").empty());
}

TEST(FightTurns, TheWatchdogPassesOverAChoiceWithoutAnOutcome) {
    FightTable t;
    t.ann.says(choice("Ann", "battle_action"));
    // "c1:wolf" is the id of Ann's choice with a suffix. The report settles that choice, so
    // nothing is left of it to run out during the long wait below.
    t.turn("Ann", R"("action_id":"c1:wolf")");
    t.turn("wolf");
    t.pass(9s);
    EXPECT_EQ(t.order(t.bob), "Ann wolf [Bob] Cid slime") << "nobody has chosen, so nobody is hurried";

    t.forget();
    t.bob.says(choice("Bob"));
    EXPECT_EQ(t.ann.heard("battle_action").size(), 1u);
    EXPECT_TRUE(t.bob.heard("battle_action").empty());
    // Bob's choice starts the clock. After 6.9 s he still has his turn; after 16.9 s without a
    // report it has gone to Cid, and the packet says that the watchdog did it.
    t.pass(6900ms);
    EXPECT_TRUE(t.bob.heard("battle_active_turn").empty());
    t.pass(10s);
    EXPECT_EQ(t.order(t.bob), "Ann wolf Bob [Cid] slime");
    EXPECT_EQ(t.bob.last("battle_active_turn").at("watchdog"), true);

    // The outcome comes after the turn has passed on. It must not hurt Cid any more, and the
    // leader is told that her report is stale.
    t.report("Bob", R"("target_id":"Cid","damage":5)");
    EXPECT_EQ(t.cid.record().hp(), 40);
    EXPECT_EQ(t.ann.last("battle_active_turn").at("stale_resolve"), true);
}

TEST(FightTurns, AnEnemysChoiceIsItsOutcome) {
    FightTable t;
    t.turn("Ann");
    t.bob.record().set("godmode", true);
    // For an enemy the leader sends one packet instead of a choice and a report. The others hear
    // it as a "battle_resolved_action", and it ends the wolf's turn.
    t.ann.writes(R"({"type":"battle_action","actor_id":"wolf",
                     "action":{"type":"attack","target_id":"Bob","damage":9,"target_hp":31,"dead_ids":["slime"]}})");
    const json::object outcome = t.cid.last("battle_resolved_action");
    // The packet claims 31, but godmode keeps Bob at 40, and the echo carries the server's number.
    // The slime in "dead_ids" is gone from the next order.
    EXPECT_EQ(outcome.at("target_hp"), 40);
    EXPECT_EQ(outcome.at("note"), "IMMUNE");
    t.pass(t.PAUSE);
    EXPECT_EQ(t.order(t.cid), "Ann wolf [Bob] Cid");
}

TEST(FightOutcomes, TheServerCountsTheHitPoints) {
    // Bob has 40 of 100 before each row. Healing stops at 100 (40 + 75), loss at 0, yet the echo
    // keeps the full 500. A spell name with "Heal" turns 30 into -30; the same letters in
    // "result_text" don't. Without damage, the loss follows from "target_hp": 40 - 0 = 40. Numbers
    // may be text or stand inside "action", and what can't be read counts as 0.
    const struct {
        const char* fields;
        std::int64_t hp, damage;
    } cases[] = {
        {R"("damage":30)", 10, 30},
        {R"("damage":500)", 0, 500},
        {R"("damage":-75)", 100, -75},
        {R"("damage":30,"spell_name":"Greater Heal")", 70, -30},
        {R"("damage":30,"target_hp":10,"result_text":"Wolf bites Healer")", 10, 30},
        {R"("damage":0,"target_hp":0)", 0, 40},
        {R"("action":{"amount":"7"})", 33, 7},
        {R"("damage":"much","target_hp":null)", 40, 0},
    };
    FightTable t;
    for (const auto& [fields, hp, damage] : cases) {
        SCOPED_TRACE(fields);
        t.bob.record().set("hp", 40);
        // "turn_continues" keeps Ann's turn open, so that the next row isn't stale. The target is
        // written "bob" and has to come back as "Bob".
        t.report("Ann", std::string(R"("turn_continues":true,"target_id":"bob",)") + fields);
        const json::object echo = t.cid.last("battle_resolved_action");
        EXPECT_EQ(t.bob.record().hp(), hp);
        EXPECT_EQ(echo.at("target_hp"), hp);
        EXPECT_EQ(echo.at("damage"), damage);
        EXPECT_EQ(echo.at("target_id"), "Bob");
    }
    t.cid.record().set("godmode", true);
    t.report("Ann", R"("target_id":"Cid","damage":30,"target_hp":10)");
    EXPECT_EQ(t.bob.last("battle_resolved_action").at("target_hp"), 40);
}

TEST(FightOutcomes, ARepeatedReportCountsOnce) {
    FightTable t;
    const std::int64_t gold = t.bob.record().whole("gold");
    // The second report has the same "action_id". It is echoed again with the same total, but blow
    // and gold count once: 35 hit points, not 30, and 12 gold, not 24. The leader's own total of
    // 9999 is ignored.
    for (int i = 0; i < 2; ++i) {
        t.report("Ann", R"("action_id":"x","turn_continues":true,"target_id":"Bob","damage":5,
                           "gold_delta":12,"gold_target_id":"Bob","gold_total":9999)");
        EXPECT_EQ(t.bob.last("battle_resolved_action").at("gold_total"), gold + 12);
    }
    EXPECT_EQ(t.bob.record().hp(), 35);
    EXPECT_EQ(t.bob.record().whole("gold"), gold + 12);
}

TEST(FightOutcomes, TheEndOfASecondStunIsNews) {
    FightTable t;
    const auto stun_ends = [&] { t.ann.writes(R"({"type":"status_update","actor_id":"wolf","clear":["stun"]})"); };
    stun_ends();
    stun_ends();
    EXPECT_EQ(t.bob.heard("status_update").size(), 1u);
    // The second "clear" was swallowed as a repetition. After a report on the wolf the same packet
    // is passed on again, so the count rises from 1 to 2.
    t.report("Ann", R"("target_id":"wolf")");
    stun_ends();
    EXPECT_EQ(t.bob.heard("status_update").size(), 2u);
}

TEST(FightOutcomes, TheFallenStayDownAndInTheFight) {
    FightTable t;
    for (const char* name : {"Ann", "Bob", "Cid"}) {
        // 99 damage against 40 leaves each of them at 0. Ann falls first, and "turn_continues"
        // keeps her the actor so that the other two blows still count.
        t.report("Ann", fmt::format(R"("turn_continues":true,"target_id":"{}","damage":99)", name));
    }
    // Bob's client may report his experience during a fight, but not hit points or the end of the
    // combat. Otherwise he could stand up again by himself.
    t.bob.writes(R"({"type":"player_update","data":{"progress_only":true,"hp":50,"in_combat":false,"exp":3}})");
    t.bob.says({{"type", "move"}, {"dx", 1}});
    EXPECT_EQ(t.bob.record().whole("exp"), 3);
    EXPECT_EQ(t.bob.record().hp(), 0);
    EXPECT_TRUE(t.bob.record().flag("in_combat"));
    EXPECT_TRUE(t.bob.heard("teleport").empty()) << "the defeat has not been counted yet";
}

TEST(FightPackets, OfThoseWhoHaveNoSayChangeNothing) {
    // The order of this list matters: the loops below skip the first two, and the late packets are
    // picked by index, from 2 for the reinforcement to 11 for the end.
    const std::vector<std::string> of_the_leader{
        write_json(FightTable::start_packet("b_2")),
        R"({"type":"battle_enemies","enemies":[{"id":"x"}]})",
        R"({"type":"battle_reinforce","enemies":[{"id":"x"}]})",
        R"({"type":"battle_active_turn","current_actor":"Ann"})",
        R"({"type":"battle_action","actor_id":"Ann","action":{}})",
        R"({"type":"battle_action_forward","actor_id":"Ann","action":{}})",
        R"({"type":"battle_resolved_action","actor_id":"Ann","target_id":"Cid","damage":9,"gold_delta":5})",
        R"({"type":"status_update","actor_id":"Cid","effects":{"stun":9}})",
        R"({"type":"battle_sync","enemies":[]})",
        R"({"type":"battle_victory","final_enemies":[{"name":"Slime","exp":9}]})",
        R"({"type":"victory_dismiss"})",
        R"({"type":"battle_end","defeat":true})",
    };
    FightTable t;
    // Cid is the witness. He must receive no bytes at all, and the change counter of his record
    // must stand still, which also shows changes he isn't told of.
    const auto unheard = [&](Seat& sender, const std::string& packet) {
        const std::uint64_t changes = t.cid.record().changes();
        t.forget();
        sender.writes(packet);
        EXPECT_EQ(*t.cid.bytes, "") << sender.name << ": " << packet;
        EXPECT_EQ(t.cid.record().changes(), changes) << sender.name << ": " << packet;
    };
    for (const std::string& packet : of_the_leader) unheard(t.bob, packet);
    // The first packet gives Dan a fight of his own and the last one ends it. The names of Ann,
    // Bob and Cid in his start must not draw them in.
    for (const std::string& packet : of_the_leader) unheard(t.dan, packet); // in a fight of his own, to its end
    // The start is left out here, since it would give him a fight again.
    for (const std::string& packet : of_the_leader | std::views::drop(2)) unheard(t.dan, packet); // and without one
    unheard(t.dan, R"({"type":"battle_flee"})");
    unheard(t.dan, R"({"type":"battle_log","message":"boo"})");
    // The running fight is "b_1", so a packet that names "b_0" belongs to another one and is
    // dropped, even when the leader sends it as below.
    unheard(t.bob, R"({"type":"battle_flee","battle_id":"b_0"})");
    unheard(t.ann, write_json(FightTable::start_packet("b_1")));
    unheard(t.ann, R"({"type":"victory_dismiss"})");
    unheard(t.ann, R"({"type":"battle_end"})");
    unheard(t.ann, R"({"type":"battle_victory","battle_id":"b_0"})");
    // Not even the leader may name the next actor; the turn moves by reports and by the watchdog.
    unheard(t.ann, R"({"type":"battle_active_turn","current_actor":"wolf"})");

    // One list has too many enemies, the other a single one whose name of 101 characters is too
    // long. Both are refused whole, with one error to the sender.
    const json::array horde(100'000, json::object{{"id", "x"}});
    const json::array long_name{json::value(json::object{{"id", "x"}, {"name", std::string(101, 'x')}})};
    for (const char* type : {"battle_enemies", "battle_start", "battle_reinforce"}) {
        for (const json::array* enemies : {&horde, &long_name}) {
            unheard(t.ann, write_json(json::object{{"type", type}, {"enemies", *enemies}}));
            EXPECT_EQ(t.ann.heard("error").size(), 1u) << type;
        }
    }

    const std::int64_t dans_hp = t.dan.record().hp(), dans_gold = t.dan.record().whole("gold");
    // Dan isn't in this fight, so he loses no hit points and gains no gold. The report still
    // closes Ann's turn.
    t.turn("Ann", R"("target_id":"Dan","damage":9,"gold_delta":5,"gold_target_id":"Dan")");
    EXPECT_EQ(t.dan.record().hp(), dans_hp);
    EXPECT_EQ(t.dan.record().whole("gold"), dans_gold);
    EXPECT_EQ(t.order(t.cid), "Ann [wolf] Bob Cid slime");

    t.win();
    // After the victory these can't reopen or change the fight: reinforcement, active turn, both
    // kinds of choice, report and end. Once it is dismissed, the rest of the list has no effect
    // either.
    for (const std::size_t late : {2u, 3u, 4u, 5u, 6u, 11u}) unheard(t.ann, of_the_leader[late]);
    unheard(t.bob, R"({"type":"battle_flee"})");
    t.ann.says({{"type", "victory_dismiss"}});
    for (const std::string& packet : of_the_leader | std::views::drop(2)) unheard(t.ann, packet);
}

TEST(FightPackets, WhoeverFloodsTheMembersHasToPause) {
    const std::string text(15'000, 'x');
    const auto report = [&](std::string_view actor, std::string_view id) {
        return fmt::format(R"({{"type":"battle_resolved_action","actor_id":"{}","action_id":"{}","result_text":"{}",
                               "turn_continues":true}})",
                           actor, id, id == "1" && actor == "Ann" ? text : "");
    };
    // In each row the first packet sets the scene and the second is repeated. "{}" has no type and
    // stands where nothing has to be prepared. The wolf's report comes in Ann's turn, so it is out
    // of order.
    const struct {
        std::string first, again;
    } cases[] = {
        {report("Ann", "1"), report("Ann", "1")}, // its echo is repeated
        {"{}", report("wolf", "2")},              // the order is
        {R"({"type":"battle_victory"})", R"({"type":"battle_victory"})"},
        {"{}", R"({"type":"battle_sync","text":")" + text + "\"}"},
    };
    for (const auto& [first, again] : cases) {
        SCOPED_TRACE(again.substr(0, 100));
        FightTable t;
        t.forget();
        t.ann.writes(first);
        // The loop ends when the server stops listening to Ann; 5'000 is there so that it ends in
        // any case. Bob's limit of 2.6 million bytes is about 173 copies of the long text. A
        // second of silence gives her the word back.
        for (int i = 0; i < 5'000 && t.reception->may_speak(t.ann.id); ++i) t.ann.writes(again);
        EXPECT_FALSE(t.reception->may_speak(t.ann.id));
        EXPECT_LT(t.bob.bytes->size(), 2'600'000U);
        t.pass(1s);
        EXPECT_TRUE(t.reception->may_speak(t.ann.id));
    }

    FightTable t;
    t.forget();
    // A single packet of this size isn't cut but refused, and the members get nothing of it.
    t.ann.writes(R"({"type":"battle_sync","text":")" + std::string(200'000, 'x') + "\"}");
    EXPECT_EQ(t.ann.last("error").at("message"), "server exception in 'battle_sync'");
    EXPECT_EQ(*t.bob.bytes, "");
}

TEST(FightPackets, ALineOfTheFightIsCutAndStaysInIt) {
    FightTable t;
    t.forget();
    t.bob.says({{"type", "battle_log"}, {"message", std::string(10'000, 'x')}});
    EXPECT_EQ(t.cid.last("battle_log").at("message").as_string().size(), 2'000U);
    EXPECT_EQ(*t.dan.bytes, "");
    for (int i = 0; i < 50; ++i) t.bob.says({{"type", "battle_log"}, {"message", "x"}});
    // The long line and the 50 short ones make 51, of which Cid hears 20.
    EXPECT_EQ(t.cid.heard("battle_log").size(), 20U);
    t.cid.record().set("muted", true);
    t.forget();
    t.cid.says({{"type", "battle_log"}, {"message", "x"}});
    EXPECT_EQ(*t.ann.bytes, "");
}

TEST(FightStart, NobodyHasLessThanHeHasBeenGiven) {
    FightTable t;
    // The 100 is what the table has put into each member's record. The leader's 1 and 0 must lower
    // neither the record nor what the members are shown.
    const Maxima usual{100, compute_max_hp_mp(1, "").mp};
    t.forget();
    t.ann.writes(R"({"type":"battle_start","battle_id":"b_2","enemies":[{"id":"wolf"}],
                     "party_members":[{"id":"Bob","hp":5,"max_hp":1,"max_mp":0}]})");
    EXPECT_EQ(t.bob.record().whole("max_hp"), usual.hp);
    EXPECT_EQ(t.bob.record().whole("max_mp"), usual.mp);
    for (const json::object& packet : t.bob.heard("battle_turn_queue")) {
        if (const json::array* members = find_array(packet, "party_members")) {
            EXPECT_EQ(members->front().at("max_hp"), usual.hp);
        }
    }
}

TEST(FightPackets, OfTheLeaderStayWithinBoundsWhateverStandsInAField) {
    const char* const packets[] = {
        R"({"type":"battle_start","battle_id":"x","enemies":[{"id":"wolf","hp":9,"speed":1,"stats":{"SPD":2}}],
            "party_members":[{"id":"Bob","hp":5,"mp":5,"max_hp":9,"max_mp":9}]})",
        R"({"type":"battle_reinforce","enemies":[{"id":"cub"}],"all_enemies":[{"id":"cub","speed":3}]})",
        R"({"type":"battle_action","actor_id":"Ann","action":{"action_id":"1"}})",
        R"({"type":"battle_resolved_action","actor_id":"Ann","action_id":"1","target_id":"Bob","damage":0,"target_hp":9,
            "gold_delta":1,"gold_target_id":"Bob","drop_ids":["wolf"],"action":{"type":"x"},"result_text":"x"})",
        R"({"type":"status_update","actor_id":"Bob","effects":{"stun":1},"clear":["blind"]})",
        R"({"type":"battle_victory","final_enemies":[{"name":"x","exp":1,"gold":1,"tier":3,"drops":[{"item":{},"chance":1}]}]})",
    };
    const json::array strange =
        parse_json(R"([9007199254740992, -9007199254740992, 1e308, "x", null, [[]], {}])").as_array();
    constexpr std::int64_t MOST = 2'000'000'000;
    FightTable t;
    // This has to be written before the first victory, when the server reads the monsters. The
    // rewards are then as extreme as the fields of the packets.
    t.write("monsters.json", R"({"x": {"exp": 9007199254740992, "gold": 9007199254740992, "tier": 3, "drops": [{}]}})");
    int fights = 0;
    const auto play = [&](const json::value& packet) {
        SCOPED_TRACE(write_json(packet));
        // Each packet gets a fresh fight under a new id, since the one before may have won or
        // changed the last. Gold is set back too, so that it can't add up over the rounds.
        t.ann.says(t.start_packet(std::to_string(++fights)));
        t.bob.record().set("gold", 0);
        t.forget();
        t.ann.writes(write_json(packet));
        for (const char* key : {"hp", "mp", "max_hp", "gold"}) {
            EXPECT_THAT(t.bob.record().whole(key), testing::AllOf(testing::Ge(0), testing::Le(MOST))) << key;
        }
        for (const json::object& victory : t.bob.heard("broadcast_battle_victory")) {
            EXPECT_THAT(victory.at("gold").as_int64(), testing::AllOf(testing::Ge(0), testing::Le(MOST)));
        }
        // A spoiled packet may not end the fight or leave it without an actor. Even a victory
        // keeps it until it is dismissed.
        const Fight* fight = t.server->fights.of("Bob");
        ASSERT_TRUE(fight);
        EXPECT_NE(fight->actor(), "");
    };
    for (const char* text : packets) {
        json::value packet = parse_json(text);
        // It goes through the packet from the outside in and puts each strange value in place of
        // one field. It is a std::function because it has to call itself. "field" refers into
        // "packet", so play() sends the whole packet with that one change.
        const std::function<void(json::value&)> spoil = [&](json::value& field) {
            const json::value sound = field;
            for (const json::value& value : strange) {
                field = value;
                play(packet);
            }
            // The sound value has to be back before the descent. Otherwise the last strange value,
            // {}, would hide the fields inside, and more than one would be spoiled at a time.
            field = sound;
            if (json::object* object = field.if_object()) {
                for (auto& member : *object) spoil(member.value());
            } else if (json::array* list = field.if_array()) {
                // The first element stands for the list. front() needs one to be there, so a list
                // in the packets above must not be empty.
                spoil(list->front());
            }
        };
        for (auto& member : packet.as_object()) spoil(member.value());
    }
}

} // namespace
} // namespace qm
