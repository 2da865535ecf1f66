// However a fight ends, everybody gets what is his once, and stands on the map again.
#include "characters/stored_bag.h"
#include "model/boss_cooldown.h"
#include "model/patience.h"
#include "server/handlers/fight_table.h"
#include "server/realm/loot.h"

namespace qm {
namespace {

// Plays fights of a party to each of their ends: victory, defeat, flight, a follower's departure
// and the jail. Ann leads, Bob and Cid follow, and Dan stands outside the party. Ann's packets
// drive the fight, while the server decides what they are worth and tells the others. The checks
// read the packets each seat has got and the records afterwards, often after a leave and a new
// join. Further down, the rolls of loot, the cooldown of bosses and the level-up effect are
// checked as well. Being free again means having no fight, no combat flag and some health, so the
// fallen must have been revived.
void expect_free(FightTable& t, Seat& seat) {
    EXPECT_EQ(t.server->fights.of(seat.name), nullptr) << seat.name;
    EXPECT_FALSE(seat.record().flag("in_combat")) << seat.name;
    EXPECT_GT(seat.record().hp(), 0) << seat.name;
}

TEST(FightEndings, AVictoryIsSharedOnce) {
    FightTable t;
    t.write("monsters.json", R"({"Slime": {"exp": 60, "gold": 9},
                                 "Wolf": {"exp": 41, "gold": 4, "drops": [{"item": {"name": "Fang"}, "chance": 0.5}]}})");
    t.cid.says({{"type", "quest_accept"}, {"quest_id", "story_a"}});
    // Cid falls before the end, to show that the fallen get their share as well.
    t.turn("Ann", R"("target_id":"Cid","damage":99)");
    // The cub is called in during the fight and goes by the wolf's name, so it has to count as a
    // second wolf among the kills.
    const json::object cub = parse_json(R"({"id":"cub","name":"Wolf","exp":5,"gold":1})").as_object();
    json::array all = t.enemies();
    all.push_back(cub);
    t.ann.says({{"type", "battle_reinforce"}, {"enemies", json::array{cub}}, {"all_enemies", all}});
    t.win();

    const json::object first = t.bob.last("broadcast_battle_victory");
    // Slime and wolf make 60 + 41 = 101, so the cub adds just 2 of its 5. To the 9 + 4 gold it
    // adds nothing.
    EXPECT_EQ(first.at("exp"), 103);
    EXPECT_EQ(first.at("gold"), 13);
    EXPECT_EQ(first.at("exp_by_member"), parse_json(R"({"Ann":104,"Bob":102,"Cid":102})")) << "two stand";
    EXPECT_EQ(first.at("loot"), parse_json(R"([{"name":"Fang"}])"));
    EXPECT_EQ(first.at("monster_kills"), parse_json(R"({"Slime":1,"Wolf":2})"));
    // The list of who gets which loot goes to the leader alone.
    EXPECT_FALSE(first.contains("loot_by_member"));
    EXPECT_EQ(t.ann.last("broadcast_battle_victory").at("loot_by_member").as_object().size(), 3u);

    // The messages are cleared, so what Bob hears next must be the answer to the second claim. It
    // repeats the first victory word for word, and the kills stay at 3: one slime and two wolves.
    t.forget();
    t.win();
    EXPECT_EQ(t.bob.last("broadcast_battle_victory"), first);
    EXPECT_EQ(t.cid.record().whole("kills"), 3);
    EXPECT_EQ(t.cid.record().fields().at("quests").at("active").at("story_a").at("counters"), parse_json(R"({"0":1})"));

    // The fallen report their share, too.
    t.cid.writes(R"({"type":"player_update","data":{"progress_only":true,"hp":1,"exp":99}})");
    EXPECT_EQ(t.cid.record().whole("exp"), 99);
}

TEST(FightEndings, EverybodyClosesHisOwnRecapAndAnAbsentOneHoldsNobody) {
    FightTable t;
    t.win();
    // The leader's dismissal frees her alone. The others learn of it but stay in combat until they
    // close their own recap or its time runs out.
    t.ann.says({{"type", "victory_dismiss"}});
    expect_free(t, t.ann);
    EXPECT_TRUE(t.ann.heard("victory_dismiss").empty());
    for (Seat* seat : {&t.bob, &t.cid}) {
        EXPECT_EQ(seat->last("victory_dismiss").at("leader_id"), "Ann");
        EXPECT_TRUE(seat->record().flag("in_combat")) << "he reads on";
    }
    for (Seat* seat : {&t.ann, &t.bob, &t.cid}) {
        // Compared as text, so this also fixes the order of the fields and that nothing else is in
        // the packet.
        EXPECT_EQ(write_json(seat->last("battle_end")), R"({"type":"battle_end","defeat":false,"battle_id":"b_1"})");
    }
    t.forget();
    t.bob.says({{"type", "victory_dismiss"}});
    expect_free(t, t.bob);
    EXPECT_EQ(t.bob.heard("battle_end").size(), 1u);
    EXPECT_EQ(*t.cid.bytes, "") << "a follower closes his own alone";
    // One second short of the limit Cid is still held; the two seconds below carry him past it,
    // and he is freed without having closed anything.
    t.pass(LONGEST_RECAP - 1s);
    EXPECT_TRUE(t.cid.record().flag("in_combat"));
    t.pass(2s);
    EXPECT_EQ(t.cid.last("battle_end").at("defeat"), false);
    expect_free(t, t.cid);

    t.ann.says(t.start_packet("b_2"));
    t.win();
    // The leader goes while the recap is open. That is no flight, and Bob reads on until he closes
    // it himself.
    t.ann.leaves();
    EXPECT_TRUE(t.bob.record().flag("in_combat")) << "he reads on";
    t.bob.says({{"type", "victory_dismiss"}});
    expect_free(t, t.bob);

    // Dan fights without a party, so the limit on the recap doesn't apply to him.
    t.dan.says({{"type", "battle_start"}, {"battle_id", "b_3"}, {"enemies", t.enemies()}});
    t.dan.says({{"type", "battle_victory"}, {"final_enemies", t.enemies()}});
    t.pass(LONGEST_RECAP + 10s);
    EXPECT_TRUE(t.dan.record().flag("in_combat")) << "nobody waits for him";
}

TEST(FightEndings, NoLeaderTakesAVictoryAway) {
    for (const std::string_view what : {"is silent", "leaves", "kicks"}) {
        SCOPED_TRACE(what);
        FightTable t;
        // Slime and wolf fall and Cid with them, but Ann doesn't claim the victory. The server has
        // to find out by itself that no enemy is left.
        t.turn("Ann", R"("target_id":"slime","target_hp":0)");
        t.turn("wolf", R"("target_id":"Cid","damage":99)");
        t.turn("Bob", R"("target_id":"wolf","target_hp":0)");
        if (what == "is silent") t.pass(7s);
        if (what == "leaves") t.ann.leaves();
        // Even Bob, who is thrown out of the party at this moment, gets the victory and not a
        // flight.
        if (what == "kicks") t.ann.says({{"type", "party_kick"}, {"target", "Bob"}});
        const json::object victory = t.bob.last("broadcast_battle_victory");
        // 101 is 60 for the slime and 41 for the wolf, the same as if Ann had claimed it.
        EXPECT_EQ(victory.at("exp"), 101);
        EXPECT_EQ(victory.at("gold"), 13);
        EXPECT_EQ(t.cid.record().whole("kills"), 2);
        EXPECT_TRUE(t.bob.heard("broadcast_battle_flee").empty());
        // The other two ways have changed the party, so the late claim is tried only where Ann has
        // merely been silent.
        if (what != "is silent") continue;
        t.win();
        EXPECT_EQ(t.bob.last("broadcast_battle_victory"), victory) << "her own word comes late";
        EXPECT_EQ(t.cid.record().whole("kills"), 2);
    }
}

TEST(FightEndings, WhereNothingMovesEachFollowerMayGoAndTheOthersGoOn) {
    FightTable t;
    t.turn("Ann");
    // Two seconds too early, so Bob's wish to leave is refused; the next two seconds reach the
    // limit.
    t.pass(STANDSTILL - 2s);
    t.bob.says({{"type", "battle_leave"}});
    EXPECT_TRUE(t.bob.record().flag("in_combat"));
    t.pass(2s);
    // The leader can't leave in this way: she is still in combat below.
    t.ann.says({{"type", "battle_leave"}});
    t.bob.says({{"type", "battle_leave"}});
    EXPECT_EQ(t.bob.last("broadcast_battle_flee").at("has_left"), true);
    expect_free(t, t.bob);
    for (Seat* seat : {&t.ann, &t.cid}) {
        EXPECT_EQ(seat->last("battle_member_left").at("player_id"), "Bob");
        EXPECT_TRUE(seat->record().flag("in_combat"));
    }
    // The brackets mark whose turn it is. Ann has had hers, so it is the wolf's, and Bob is gone
    // from the order.
    EXPECT_EQ(t.order(t.cid), "Ann [wolf] Cid slime");
    // Who leaves a standstill leaves the party, too, and has no share in the victory that follows.
    EXPECT_FALSE(t.server->parties.together("Ann", "Bob"));
    t.win();
    EXPECT_TRUE(t.bob.heard("broadcast_battle_victory").empty());
    EXPECT_EQ(t.cid.heard("broadcast_battle_victory").size(), 1u);
}

TEST(FightEndings, WhoseLeaderAnswersForHimMayGoAndIsTakenIntoNoOther) {
    FightTable t;
    // Takes turn after turn until the given time has passed; the loop ends because each turn moves
    // the clock on. Cid sends his own action when it is his turn, whereas Bob sends none, so Ann's
    // report stands in for him.
    const auto play = [&](std::chrono::seconds time) {
        for (const Tick end = t.now.tick + time; t.now.tick < end;) {
            const std::string actor = t.server->fights.of("Ann")->actor();
            if (actor == "Cid")
                t.cid.says({{"type", "battle_action_forward"}, {"actor_id", actor}, {"action", json::object()}});
            t.turn(actor);
        }
    };
    play(STANDSTILL);
    t.bob.says({{"type", "battle_leave"}});
    EXPECT_TRUE(t.bob.record().flag("in_combat")) << "in the first round all was well";
    // The few seconds more lead past the first round. Now Bob may go, since others have been
    // acting for him, and Cid may not.
    play(5s);
    for (Seat* seat : {&t.bob, &t.cid}) seat->says({{"type", "battle_leave"}});
    expect_free(t, t.bob);
    EXPECT_TRUE(t.cid.record().flag("in_combat")) << "he has chosen for himself";
    // The next fight takes in Cid again but leaves Bob out.
    t.ann.says(t.start_packet("b_2"));
    EXPECT_TRUE(t.cid.record().flag("in_combat"));
    EXPECT_FALSE(t.bob.record().flag("in_combat"));
}

TEST(FightEndings, WhoGoesBeforeHeCouldReportHisShareHasItAllTheSame) {
    FightTable t;
    t.write("monsters.json",
            R"({"Slime": {"exp": 60, "gold": 9, "drops": ["Potion"]}, "Wolf": {"exp": 41, "gold": 4}})");
    t.win();
    // Read after the victory, yet still without the share: that reaches the record with a report
    // or when the player leaves. Bob's amount also serves for Cid, as both begin with the same
    // gold.
    const std::int64_t gold = t.bob.record().whole("gold");
    // Bob has counted his share in, so leaving must not add it again: 66 stays 66.
    t.bob.writes(R"({"type":"player_update","data":{"progress_only":true,"exp":66,"gold":504,"inventory":[]}})");
    for (Seat* seat : {&t.bob, &t.cid}) seat->leaves();
    EXPECT_EQ(t.join("Bob").record().whole("exp"), 66) << "he has reported it";

    const PlayerRecord& cid = t.join("Cid").record();
    EXPECT_EQ(cid.whole("exp"), 66);
    // Each gets a third of the 13 gold, rounded down to 4.
    EXPECT_EQ(cid.whole("gold"), gold + 4);
    EXPECT_EQ(count_in_bag(*find_array(cid.fields(), "inventory"), "Potion"), 1);
}

TEST(FightEndings, AVictoryGivesNothingThatNoFightHas) {
    // Fifty wolves of 41 each, of which no more than six may count: 246 experience and 6 kills.
    std::string horde = "[";
    for (int i = 0; i < 50; ++i) horde += fmt::format(R"({}{{"id":"{}","name":"Wolf","exp":41}})", i ? "," : "", i);
    horde += "]";
    // What the packet says of a monster counts only up to the server's table: a wolf said to be
    // worth 1000000000 gives 41, and one said to be worth 1 gives 1. A monster the table doesn't
    // know gives nothing, nor does loot the table doesn't list for it. One that is dead from the
    // start isn't counted, and of two dragons of tier 3 just one is. Where two entries share a
    // name, as with Grey Bat, the richer one is the limit.
    const struct {
        std::string beaten;
        std::int64_t exp, gold, kills;
        const char* loot;
    } cases[] = {
        {R"([{"name":"Wolf","exp":41,"gold":4}])", 41, 4, 1, "[]"},
        {R"([{"name":"Wolf","exp":1000000000,"gold":1000000000,"drops":["Crown"]}])", 41, 4, 1, "[]"},
        {R"([{"name":"God","exp":9,"gold":9,"drops":["Crown"]},{"name":"wolf","exp":1}])", 1, 0, 1, "[]"},
        {R"([{"name":"Grey Bat","exp":8,"gold":8}])", 7, 6, 1, R"([{"name":"Wing"}])"},
        {R"([{"name":"bat_2","exp":8,"gold":8}])", 7, 6, 1, R"([{"name":"Wing"}])"},
        {R"([{"name":"Wolf"},{"id":"dead","name":"Wolf","hp":0}])", 0, 0, 1, "[]"},
        {R"([{"id":"1","name":"Dragon","exp":99},{"id":"2","name":"Dragon","exp":99},{"name":"Wolf"}])", 99, 0, 2,
         "[]"},
        {horde, 6 * 41, 0, 6, "[]"},
    };
    for (const auto& [beaten, exp, gold, kills, loot] : cases) {
        SCOPED_TRACE(beaten);
        FightTable t;
        t.write("monsters.json", R"({"Wolf": {"exp": 41, "gold": 4}, "bat_1": {"name": "Grey Bat", "exp": 2},
                                     "bat_2": {"name": "Grey Bat", "exp": 7, "gold": 6, "drops": ["Wing"]},
                                     "Dragon": {"exp": 99, "tier": 3}})");
        // Replaces the table's usual fight with one against the enemies of this case.
        t.ann.says(t.start_packet("b_2", parse_json(beaten).as_array()));
        t.win();
        const json::object victory = t.bob.last("broadcast_battle_victory");
        EXPECT_EQ(victory.at("exp"), exp);
        EXPECT_EQ(victory.at("gold"), gold);
        EXPECT_EQ(victory.at("loot"), parse_json(loot));
        EXPECT_EQ(t.bob.record().whole("kills"), kills);
    }
}

TEST(FightEndings, OnlyWhoHasFallenIsBeaten) {
    FightTable t;
    // The claim itself lists both enemies as still there, so it ends the fight but earns nothing.
    t.ann.says({{"type", "battle_victory"}, {"final_enemies", t.enemies()}});
    EXPECT_EQ(t.bob.last("broadcast_battle_victory").at("exp"), 0) << "nobody has struck a blow";
    t.ann.says(t.start_packet("b_2"));
    // Ann reports the slime as dropped in her turn, which counts as beaten.
    t.turn("Ann", R"("drop_ids":["slime"])");
    // The new list names just the rat. Missing from a list isn't the same as beaten, so the wolf
    // must not be paid for.
    t.ann.writes(R"({"type":"battle_reinforce","enemies":[{"id":"rat"}],"all_enemies":[{"id":"rat"}]})");
    t.ann.says({{"type", "battle_victory"}, {"final_enemies", t.enemies()}});
    EXPECT_EQ(t.bob.last("broadcast_battle_victory").at("exp"), 60) << "the wolf was only left out";
}

// Each victory brings Bob 20 experience, 4 gold and a potion.
TEST(FightEndings, WhatIsNotReportedYetAddsUpAndNothingIsPaidTwice) {
    // changes_seen tells how many of the two victories the report already includes, and the server
    // adds the rest. With 1 seen and 504 gold, one share of 4 is missing, which gives 508. With
    // both seen the report stands as it is, even at 8 gold and an empty bag. If it says nothing of
    // the bag, the potions owed are still kept.
    const struct {
        const char* report; // that comes after the second victory
        std::int64_t exp, gold, potions;
    } cases[] = {
        {"", 40, 508, 2},
        {R"("changes_seen":0,"exp":0,"gold":500,"inventory":[])", 40, 508, 2}, // from before both
        {R"("changes_seen":1,"exp":20,"gold":504,"inventory":[{"name":"Potion"}])", 40, 508, 2},
        {R"("changes_seen":2,"exp":40,"gold":508,"inventory":[{"name":"Potion"},{"name":"Potion"}])", 40, 508, 2},
        {R"("changes_seen":2,"exp":40,"gold":508)", 40, 508, 2},
        {R"("changes_seen":2,"exp":40,"gold":8,"inventory":[])", 40, 8, 0}, // he has bought and drunk
    };
    for (const auto& [report, exp, gold, potions] : cases) {
        SCOPED_TRACE(report);
        FightTable t;
        t.write("monsters.json", R"({"Slime": {"exp": 30, "gold": 12, "drops": ["Potion"]}})");
        t.bob.record().set("inventory", json::array());
        const json::array slime = parse_json(R"([{"name":"Slime","exp":30,"gold":12}])").as_array();
        t.ann.says(t.start_packet("b_2", slime));
        // Each round wins the running fight and starts the next, so b_2 and b_3 are won and b_4 is
        // still going on when the report comes.
        for (const char* next : {"b_3", "b_4"}) {
            t.win();
            t.ann.says({{"type", "victory_dismiss"}});
            t.ann.says(t.start_packet(next, slime));
        }
        if (*report) {
            t.bob.writes(fmt::format(R"({{"type":"player_update","data":{{"progress_only":true,{}}}}})", report));
        }
        // Leaving settles what is still owed, so the record is read after he has come back.
        t.bob.leaves();
        const PlayerRecord& bob = t.join("Bob").record();
        EXPECT_EQ(bob.whole("exp"), exp);
        EXPECT_EQ(bob.whole("gold"), gold);
        EXPECT_EQ(count_in_bag(*find_array(bob.fields(), "inventory"), "Potion"), potions);
    }
}

TEST(FightEndings, ADefeatWakesEverybodyAtTheInn) {
    FightTable t;
    // The second round shows that a further defeat counts again, while the doubled packet within a
    // round doesn't.
    for (const std::int64_t deaths : {1, 2}) {
        t.forget();
        t.report("Ann", R"("target_id":"Ann","damage":999)");
        // The defeat is announced twice, but there must be one death and one battle_end for each
        // seat.
        for (int twice = 0; twice < 2; ++twice) t.ann.says({{"type", "battle_end"}, {"defeat", true}});
        for (Seat* seat : {&t.ann, &t.bob, &t.cid}) {
            expect_free(t, *seat);
            EXPECT_EQ(seat->heard("battle_end").size(), 1u);
            EXPECT_EQ(seat->record().whole("deaths"), deaths);
            EXPECT_EQ(seat->record().hp(), 100);
            EXPECT_EQ(seat->record().map_key(), "wendlemoorinn");
        }
        t.ann.says(t.start_packet("b_2"));
    }
}

TEST(FightEndings, WithoutItsLeaderAFightEndsAsAFlightToHim) {
    // The empty string stands for a lost connection; the others are packets that Ann sends.
    const char* const ways[] = {R"({"type":"battle_flee"})", R"({"type":"party_leave"})", R"({"type":"party_disband"})",
                                R"({"type":"party_promote","target":"Bob"})", ""};
    for (const std::string_view way : ways) {
        SCOPED_TRACE(way);
        FightTable t;
        // A tile to recognise her by: the followers are told to flee to the leader's place, so x
        // must be 3.
        t.ann.record().stand_at(3, 4);
        // Cid has fallen, so being free again also means that he gets some health back.
        t.report("Ann", R"("target_id":"Cid","damage":99)");
        t.forget();
        way.empty() ? t.ann.leaves() : t.ann.writes(way);
        t.pass(1s);
        for (Seat* seat : {&t.bob, &t.cid}) {
            expect_free(t, *seat);
            EXPECT_EQ(seat->last("broadcast_battle_flee").at("x"), 3);
            // Once the leader is gone, no further turn may be announced to those left behind.
            EXPECT_TRUE(seat->heard("battle_active_turn").empty());
        }
        EXPECT_TRUE(t.server->fights.empty());
    }
}

TEST(FightEndings, AFollowerGoesAloneAndNobodyComes) {
    FightTable t;
    t.turn("Ann", R"("target_id":"Cid","damage":99)");
    t.turn("wolf");
    // Bob goes by his own choice, so he flees from where he stands himself, not from Ann's place.
    t.bob.record().stand_at(8, 9);
    t.bob.says({{"type", "party_leave"}});
    // It was Bob's turn when he left, so it passes on. Cid lies fallen and is skipped, which makes
    // it the slime's.
    EXPECT_EQ(t.order(t.ann), "Ann wolf [slime]");
    EXPECT_EQ(t.bob.last("broadcast_battle_flee").at("x"), 8);
    EXPECT_TRUE(t.ann.heard("broadcast_battle_flee").empty());
    expect_free(t, t.bob);

    t.ann.says({{"type", "party_kick"}, {"target", "Cid"}});
    expect_free(t, t.cid);
    t.turn("slime");
    EXPECT_EQ(t.order(t.ann), "[Ann] wolf slime");

    t.ann.says({{"type", "battle_flee"}});
    // The invitation is sent between two fights and accepted during the second, so it is the
    // acceptance that has to be refused.
    t.ann.says({{"type", "party_invite"}, {"target", "Dan"}});
    t.ann.says(t.start_packet("b_2"));
    t.dan.says({{"type", "party_invite_accept"}, {"to", "Ann"}});
    EXPECT_EQ(t.dan.last("chat").at("message"), "Ann is in combat.");
    EXPECT_FALSE(t.server->parties.together("Ann", "Dan"));
}

TEST(FightEndings, OfAllThatTheStaffDoOnlyTheJailEndsOne) {
    ServerSettings settings;
    // Dan has to be named as staff before the table is set up with these settings.
    settings.gm_ids = "Dan";
    FightTable t(settings);
    // Ann keeps her turn while Cid falls, so the order at the end shows whether the jail has
    // disturbed it.
    t.report("Ann", R"("turn_continues":true,"target_id":"Cid","damage":99)");
    t.dan.says({{"type", "command"}, {"text", "/summonall"}});
    // The summons reaches Cid, but it neither takes him out of the fight nor revives him.
    EXPECT_FALSE(t.cid.heard("teleport").empty());
    EXPECT_TRUE(t.cid.record().flag("in_combat"));
    EXPECT_EQ(t.cid.record().hp(), 0);

    t.dan.says({{"type", "command"}, {"text", "/jail Cid"}});
    expect_free(t, t.cid);
    EXPECT_EQ(t.cid.heard("broadcast_battle_flee").size(), 1u);
    EXPECT_EQ(t.order(t.bob), "[Ann] wolf Bob slime");
}

TEST(Loot, FallsByTheChancesOfTheTable) {
    Table table;
    fs::create_directories(table.folder / "data");
    write_atomically(table.folder / "data/monsters.json", R"({
        "Rat": {"drops": ["a", "b", "c", "d", "e", "f", "g", "h", "i", "j", {"item": "never", "chance": 0}]},
        "King": {"ai_tags": ["Boss"], "loot": [{"item": "crown", "chance": 0.03}, {"item": "bone", "chance": 0.01}]},
        "Titan": {"tier": "World Boss"}, "Cat": {"drops": [{"item": "fur", "chance": 0.5}]}})");
    // A plain drop such as "a" has a chance of 0.3, and 1.5 times that is 0.45; with the world
    // boss among the beaten the multiplier has no effect. A boss drops one thing, chosen by
    // weight: 0.03 against 0.01 gives the crown in 0.75 of the rolls and the bone in 0.25.
    const struct {
        std::vector<const char*> beaten;
        const char* item;
        double multiplier, share; // of the rolls that hold the item
    } cases[] = {
        {{"Rat"}, "never", 9, 0},       {{"Rat"}, "a", 1.5, 0.45},     {{"Rat", "Titan"}, "a", 1.5, 0.3},
        {{"King"}, "crown", 1.5, 0.75}, {{"King"}, "bone", 1.5, 0.25}, {{"Cat"}, "fur", 1, 0.5},
    };
    constexpr int ROLLS = 1000;
    // A fixed seed, so every run sees the same rolls.
    Random random(3);
    for (const auto& [beaten, item, multiplier, share] : cases) {
        std::vector<const Bounty*> bounties;
        for (const char* name : beaten) bounties.push_back(table.server->monsters.find(name, table.now.tick));
        const Loot loot(bounties, multiplier);
        int found = 0;
        for (int i = 0; i < ROLLS; ++i) {
            for (const json::value& got : loot.roll("Ann", random)) found += got.at("name") == item;
        }
        // A tenth of the expected count is allowed either way, such as 450 give or take 45. For a
        // share of 0 that leaves no room: the item may not turn up once.
        EXPECT_NEAR(found, share * ROLLS, share * 100) << beaten.front() << ' ' << item;
    }
}

TEST(BossCooldowns, BeginWithTheVictoryOverHimAndNotByAnybodysWord) {
    FightTable t;
    t.write("monsters.json", R"({"King": {"tier": 3, "exp": 9}, "Wolf": {}})");
    t.write("maps/cave.json",
            R"({"width": 9, "height": 9, "boss": [[0, 0, "King"], [], [], [], [], [], [0, 0, "King"]]})");
    t.pass(5s); // the server sees the new map
    // Dan asks, who isn't in the party, so this is what an outsider sees.
    const auto away = [&] {
        t.dan.says({{"type", "boss_cooldown_request"}});
        return t.dan.last("boss_cooldown_sync").at("cooldowns").as_object();
    };
    // Closes the last recap, puts Ann on the given tile and starts a new fight there. The messages
    // are cleared after the wait and just before the victory, so what is heard afterwards comes
    // from the victory alone.
    const auto beat = [&](const char* enemy, Tile stands, std::chrono::milliseconds time = 2s) {
        t.ann.says({{"type", "victory_dismiss"}});
        t.server->players.go_to_map(t.ann.record(), "data/maps/Cave.json", stands.x, stands.y);
        t.ann.says(t.start_packet(new_uuid(), json::array{json::object{{"name", enemy}}}));
        t.pass(time);
        t.forget();
        t.win();
    };
    // A player's word sets nothing, whether the time he names lies ahead or has already passed.
    for (const std::int64_t from_now : {300'000, -1}) {
        t.dan.says({{"type", "boss_cooldown_set"}, {"key", "cave:King:2:0"}, {"expire_ms", t.now.ms() + from_now}});
        EXPECT_TRUE(away().empty()) << "he was only spoken of";
    }
    // She stands on the King's own tile but beats a wolf: the place alone isn't enough.
    beat("Wolf", {2, 0});
    EXPECT_TRUE(away().empty());
    beat("King", {2, 0}, 500ms);
    EXPECT_TRUE(away().empty()) << "nobody is as quick";

    // Two Kings stand on this map, at 2,0 and at 2,6. From 5,1 the first is the nearer, so the
    // cooldown is his although she isn't on his tile.
    beat("King", {5, 1}); // her last steps were refused
    const json::object king{{"cave:King:2:0", t.now.ms() + BOSS_COOLDOWN.count()}};
    EXPECT_EQ(t.dan.last("boss_cooldown_sync").at("cooldowns"), king) << "everybody is told";
    t.pass(1s);
    // A victory during the cooldown neither announces it anew nor makes it longer.
    beat("King", {2, 0});
    EXPECT_TRUE(t.dan.heard("boss_cooldown_sync").empty());
    // Nor can a player end it early by naming a time long past.
    t.dan.says({{"type", "boss_cooldown_set"}, {"key", "cave:King:2:0"}, {"expire_ms", 1}});
    EXPECT_EQ(away(), king);

    // The time left doesn't hang on the wall clock. If that jumps by 48 hours, the announced end
    // moves with it, and returns when the clock is set back.
    t.now.wall += 48h; // for a moment
    EXPECT_EQ(away().at("cave:King:2:0"), king.at("cave:King:2:0").as_int64() + std::chrono::milliseconds(48h).count());
    t.now.wall -= 48h;
    EXPECT_EQ(away(), king);
    t.now = t.now + BOSS_COOLDOWN;
    EXPECT_TRUE(away().empty());

    // The same party wins again as soon as the cooldown is over. Now it holds for them, while Dan
    // isn't told of any.
    beat("King", {2, 0});
    EXPECT_TRUE(t.dan.heard("boss_cooldown_sync").empty()) << "it is the others' turn";
    EXPECT_TRUE(t.bob.last("boss_cooldown_sync").at("cooldowns").as_object().contains("cave:King:2:0"));
    t.now = t.now + 1h;
    // An hour later a victory of the same party holds for Dan, too.
    beat("King", {2, 0});
    EXPECT_FALSE(away().empty());
}

TEST(LevelUp, IsShownToEverybodyAsTheServerKnowsIt) {
    Table table;
    Seat &ann = table.join("Ann"), &bob = table.join("Bob");
    ann.record().set("level", 4);
    // The lower of the level said and the level on record is shown: 3 stays 3, but 99 becomes 4.
    for (const auto& [said, level] : {std::pair(3, 3), {4, 4}, {99, 4}}) {
        ann.says({{"type", "level_up_fx"}, {"player_id", "Bob"}, {"level", said}, {"map", "cave"}, {"x", 1}});
        const json::object shown = bob.last("level_up_fx");
        // Name, map and place come from the sender's record, so nobody can show the effect on
        // another player or elsewhere.
        EXPECT_EQ(shown.at("player_id"), "Ann");
        EXPECT_EQ(shown.at("level"), level);
        EXPECT_EQ(text_or(shown, "map", ""), ann.record().map());
        EXPECT_EQ(shown.at("x"), ann.record().x());
        EXPECT_EQ(ann.last("level_up_fx"), shown);
    }
    // A flood sent in a single moment: at most ten may reach the others.
    for (int i = 0; i < 1'000; ++i) ann.says({{"type", "level_up_fx"}, {"level", 4}});
    EXPECT_LE(bob.heard("level_up_fx").size(), 10U);
}

} // namespace
} // namespace qm
