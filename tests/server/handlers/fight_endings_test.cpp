// However a fight ends, everybody gets what is his once, and stands on the map again.
#include "characters/stored_bag.h"
#include "model/boss_cooldown.h"
#include "server/handlers/fight_table.h"
#include "server/realm/loot.h"

namespace qm {
namespace {

void expect_free(FightTable& t, Seat& seat) {
    EXPECT_EQ(t.server->fights.of(seat.name), nullptr) << seat.name;
    EXPECT_FALSE(seat.record().flag("in_combat")) << seat.name;
    EXPECT_GT(seat.record().hp(), 0) << seat.name;
}

TEST(FightEndings, AVictoryIsSharedOnce) {
    FightTable t;
    t.cid.says({{"type", "quest_accept"}, {"quest_id", "story_a"}});
    t.turn("Ann", R"("target_id":"Cid","damage":99)");
    json::array beaten = t.enemies();
    beaten.push_back(parse_json(R"({"name":"Wolf","exp":5,"gold":1,"is_reinforcement":true,
                                    "drops":[{"item":{"name":"Fang"},"chance":1}]})"));
    t.win(beaten);

    const json::object first = t.bob.last("broadcast_battle_victory");
    EXPECT_EQ(first.at("exp"), 103);
    EXPECT_EQ(first.at("gold"), 13);
    EXPECT_EQ(first.at("exp_by_member"), parse_json(R"({"Ann":104,"Bob":102,"Cid":102})")) << "two stand";
    EXPECT_EQ(first.at("loot"), parse_json(R"([{"name":"Fang"}])"));
    EXPECT_EQ(first.at("monster_kills"), parse_json(R"({"Slime":1,"Wolf":2})"));
    EXPECT_FALSE(first.contains("loot_by_member"));
    EXPECT_EQ(t.ann.last("broadcast_battle_victory").at("loot_by_member").as_object().size(), 3u);

    t.forget();
    t.win();
    EXPECT_EQ(t.bob.last("broadcast_battle_victory"), first);
    EXPECT_EQ(t.cid.record().whole("kills"), 3);
    EXPECT_EQ(t.cid.record().fields().at("quests").at("active").at("story_a").at("counters"), parse_json(R"({"0":1})"));

    // The fallen report their share, too.
    t.cid.writes(R"({"type":"player_update","data":{"progress_only":true,"hp":1,"exp":99}})");
    EXPECT_EQ(t.cid.record().whole("exp"), 99);

    t.ann.says({{"type", "victory_dismiss"}});
    EXPECT_TRUE(t.ann.heard("victory_dismiss").empty());
    EXPECT_EQ(t.bob.last("victory_dismiss").at("battle_id"), "b_1");
    EXPECT_EQ(t.ann.last("battle_end").at("defeat"), false);
    for (Seat* seat : {&t.ann, &t.bob, &t.cid}) expect_free(t, *seat);
}

TEST(FightEndings, WhoGoesBeforeHeCouldReportHisShareHasItAllTheSame) {
    FightTable t;
    json::array beaten = t.enemies();
    beaten.push_back(parse_json(R"({"name":"Wolf","drops":[{"item":{"name":"Potion"},"chance":1}]})"));
    t.win(beaten);
    const std::int64_t gold = t.bob.record().whole("gold");
    t.bob.writes(R"({"type":"player_update","data":{"progress_only":true,"exp":66,"gold":504,"inventory":[]}})");
    for (Seat* seat : {&t.bob, &t.cid}) seat->leaves();
    EXPECT_EQ(t.join("Bob").record().whole("exp"), 66) << "he has reported it";

    const PlayerRecord& cid = t.join("Cid").record();
    EXPECT_EQ(cid.whole("exp"), 66);
    EXPECT_EQ(cid.whole("gold"), gold + 4);
    EXPECT_EQ(count_in_bag(*find_array(cid.fields(), "inventory"), "Potion"), 1);
}

TEST(FightEndings, ADefeatWakesEverybodyAtTheInn) {
    FightTable t;
    for (const std::int64_t deaths : {1, 2}) {
        t.forget();
        t.report("Ann", R"("target_id":"Ann","damage":999)");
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
    const char* const ways[] = {R"({"type":"battle_flee"})", R"({"type":"party_leave"})", R"({"type":"party_disband"})",
                                R"({"type":"party_promote","target":"Bob"})", ""};
    for (const std::string_view way : ways) {
        SCOPED_TRACE(way);
        FightTable t;
        t.ann.record().stand_at(3, 4);
        t.report("Ann", R"("target_id":"Cid","damage":99)");
        t.forget();
        way.empty() ? t.ann.leaves() : t.ann.writes(way);
        t.pass(1s);
        for (Seat* seat : {&t.bob, &t.cid}) {
            expect_free(t, *seat);
            EXPECT_EQ(seat->last("broadcast_battle_flee").at("x"), 3);
            EXPECT_TRUE(seat->heard("battle_active_turn").empty());
        }
        EXPECT_TRUE(t.server->fights.empty());
    }

    FightTable t;
    t.win();
    t.ann.leaves();
    EXPECT_EQ(t.bob.last("battle_end").at("defeat"), false) << "once it is won, as his dismissal";
    expect_free(t, t.bob);
}

TEST(FightEndings, AFollowerGoesAloneAndNobodyComes) {
    FightTable t;
    t.turn("Ann", R"("target_id":"Cid","damage":99)");
    t.turn("wolf");
    t.bob.record().stand_at(8, 9);
    t.bob.says({{"type", "party_leave"}});
    EXPECT_EQ(t.order(t.ann), "Ann wolf [slime]");
    EXPECT_EQ(t.bob.last("broadcast_battle_flee").at("x"), 8);
    EXPECT_TRUE(t.ann.heard("broadcast_battle_flee").empty());
    expect_free(t, t.bob);

    t.ann.says({{"type", "party_kick"}, {"target", "Cid"}});
    expect_free(t, t.cid);
    t.turn("slime");
    EXPECT_EQ(t.order(t.ann), "[Ann] wolf slime");

    t.ann.says({{"type", "battle_flee"}});
    t.ann.says({{"type", "party_invite"}, {"target", "Dan"}});
    t.ann.says(t.start_packet("b_2"));
    t.dan.says({{"type", "party_invite_accept"}, {"to", "Ann"}});
    EXPECT_EQ(t.dan.last("chat").at("message"), "Ann is in combat.");
    EXPECT_FALSE(t.server->parties.together("Ann", "Dan"));
}

TEST(FightEndings, OfAllThatTheStaffDoOnlyTheJailEndsOne) {
    ServerSettings settings;
    settings.gm_ids = "Dan";
    FightTable t(settings);
    t.report("Ann", R"("turn_continues":true,"target_id":"Cid","damage":99)");
    t.dan.says({{"type", "command"}, {"text", "/summonall"}});
    EXPECT_FALSE(t.cid.heard("teleport").empty());
    EXPECT_TRUE(t.cid.record().flag("in_combat"));
    EXPECT_EQ(t.cid.record().hp(), 0);

    t.dan.says({{"type", "command"}, {"text", "/jail Cid"}});
    expect_free(t, t.cid);
    EXPECT_EQ(t.cid.heard("broadcast_battle_flee").size(), 1u);
    EXPECT_EQ(t.order(t.bob), "[Ann] wolf Bob slime");
}

TEST(Loot, TheServersTableDecides) {
    Table table;
    fs::create_directories(table.folder / "data");
    write_atomically(table.folder / "data/monsters.json", R"({
        "Rat": {"drops": ["a", "b", "c", "d", "e", "f", "g", "h", "i", "j", {"item": "never", "chance": 0}]},
        "King": {"ai_tags": ["Boss"], "loot": [{"item": "crown", "chance": 0.03}, {"item": "bone", "chance": 0.01}]}})");
    const struct {
        const char *enemies, *item;
        double multiplier, share; // of the rolls that hold the item
    } cases[] = {
        {R"([{"name":"Rat","drops":["own"]}])", "own", 1.5, 0},
        {R"([{"name":"Rat"}])", "never", 9, 0},
        {R"([{"name":"Rat"}])", "a", 1.5, 0.45},
        {R"([{"name":"Rat"},{"name":"Other","tier":"World Boss"}])", "a", 1.5, 0.3},
        {R"([{"name":"King"}])", "crown", 1.5, 0.75},
        {R"([{"name":"King"}])", "bone", 1.5, 0.25},
        {R"([{"name":"Other","drops":[{"item":"own","chance":0.5}]}])", "own", 1, 0.5},
    };
    constexpr int ROLLS = 1000;
    Random random(3);
    for (const auto& [enemies, item, multiplier, share] : cases) {
        const Loot loot(parse_json(enemies).as_array(), table.server->monsters, multiplier, table.now.tick);
        int found = 0;
        for (int i = 0; i < ROLLS; ++i) {
            for (const json::value& got : loot.roll("Ann", random)) found += got.at("name") == item;
        }
        EXPECT_NEAR(found, share * ROLLS, share * 100) << enemies << ' ' << item;
    }
}

TEST(BossCooldowns, AreSharedAndShort) {
    Table table;
    Seat &ann = table.join("Ann"), &bob = table.join("Bob");
    const std::int64_t now = table.now.ms();
    const auto set = [&](const std::string& key, std::int64_t from_now) {
        ann.says({{"type", "boss_cooldown_set"}, {"key", key}, {"expire_ms", now + from_now}});
    };
    set("king", 1'000'000'000);
    set("king", 10);
    set("dog", 500);
    set(std::string(201, 'x'), 500);
    EXPECT_EQ(bob.last("boss_cooldown_sync").at("cooldowns"),
              (json::object{{"king", now + BOSS_COOLDOWN_MS}, {"dog", now + 500}}));

    table.pass(500ms);
    bob.says({{"type", "boss_cooldown_request"}});
    EXPECT_EQ(bob.last("boss_cooldown_sync").at("cooldowns").as_object().size(), 1u);
    for (int i = 0; i < 1100; ++i) table.server->boss_cooldowns.set(std::to_string(i), now + 9000, now);
    EXPECT_EQ(table.server->boss_cooldowns.size(), 1000u);
}

TEST(LevelUp, IsShownToEverybodyUnderTheSendersName) {
    Table table;
    Seat &ann = table.join("Ann"), &bob = table.join("Bob");
    ann.says({{"type", "level_up_fx"}, {"player_id", "Bob"}, {"level", 4}});
    const json::object shown = bob.last("level_up_fx");
    EXPECT_EQ(shown.at("player_id"), "Ann");
    EXPECT_EQ(shown.at("level"), 4);
    EXPECT_EQ(shown.at("x"), ann.record().x());
    EXPECT_EQ(ann.last("level_up_fx"), shown);
}

} // namespace
} // namespace qm
