// Ann follows Ben, whose packets the server passes on unread. The test is the server.
#include <gtest/gtest.h>

#include "base/log.h"
#include "base/mutations.h"
#include "battle/battle.h"
#include "model/item_catalogue.h"
#include "net/screen.h"
#include "wire/wire.h"

namespace qm {
namespace {

constexpr std::string_view ENEMIES = R"({"type":"battle_enemies","enemies":[{"id":"enemy_1","name":"Orc","hp":90,"mp":9,
    "atk":4,"tier":1,"stats":{"SPD":3},"physical_barrier":1,"sprite_path":"monsters/orc.png","skills":["Bash"]}]})";

std::string start(std::string_view id, std::string_view party = R"("Ben","Ann")") {
    return fmt::format(R"({{"type":"battle_turn_queue","battle_id":"{0}","party":[{1}],"turn_queue":[{1},"enemy_1"],
        "party_members":[{{"id":"Ann","hp":30,"mp":5,"max_hp":50,"status_sleep":2,"status_poison":1}}]}})",
                       id, party);
}

class FightPackets : public testing::Test, protected BattleEvents {
protected:
    FightPackets() {
        set_log_sink([](std::string_view) {});
        ann->inventory.add(*find_item("Potion"), 2);
        screen.client.watch_fights(this);
        screen.hear(R"({"type":"party_update","leader":"Ben","members":["Ben","Ann"]})");
        screen.hear(ENEMIES);
        screen.hear(start("b_1"));
    }
    ~FightPackets() override { set_log_sink({}); }
    void action_begins(const ActionSight& sight) override { effects.push_back(sight.effect); }

    const Battle* battle() { return screen.client.battle(); }
    void report(std::string_view fields) {
        screen.hear(fmt::format(R"({{"type":"battle_resolved_action",{}}})", fields));
    }

    Screen screen;
    const PlayerPtr ann = screen.log_in("Ann");
    std::vector<std::string> effects;
};

TEST_F(FightPackets, TheFightersAreCopiesThatOnlyTheFightChanges) {
    ASSERT_TRUE(battle());
    EXPECT_EQ(screen.last_sent("player_update").at("data").at("in_combat"), true);
    EXPECT_EQ(battle()->local()->statuses, (Tally{{"poison", 1}, {"sleep", 0}, {"stun", 0}}));
    screen.hear(R"({"type":"player_update","player_id":"Ann","data":{"hp":3,"in_combat":false}})");
    screen.hear(R"({"type":"teleport","player_id":"Ann","map":"inn","x":1,"y":1,"map_epoch":9})");
    EXPECT_EQ(battle()->local()->hp, 30);
    EXPECT_TRUE(ann->in_combat);
}

TEST_F(FightPackets, AReportCountsOnceAndByItsNumbers) {
    for (const auto& [fields, hp] : std::vector<std::pair<const char*, int>>{
             {R"("action_id":"1","damage":4)", 26},
             {R"("action_id":"2","damage":4)", 22},
             {R"("action_id":"1","damage":4)", 22},
             {R"("action_id":"3","damage":2,"target_hp":20,"result_text":"Orc heals nobody and bites Healer")", 20},
             {R"("action_id":"4","action_type":"item","item_name":"Potion","result_text":"Orc2 gives 7, not 9")", 27},
             {R"("action_id":"4a","result_text":"Orc restores 2 HP")", 29},
             {R"("action_id":"4b","damage":1,"result_text":"Orc bites Healer for 1")", 28},
             {R"("damage":3)", 25},
             {R"("damage":3)", 25},
             {R"("action":{"action_id":"5","result_hp":11})", 11},
             {R"("action_id":"6","target_hp":9007199254740992)", 50},
             {R"("action_id":"7","target_hp":"many","drop_ids":["Ann"])", 50}}) {
        report(fmt::format(R"("actor_id":"enemy_1","target_id":"Ann",{})", fields));
        EXPECT_EQ(battle()->local()->hp, hp) << fields;
    }
}

TEST_F(FightPackets, AReportWithoutNumbersGoesByItsWords) {
    screen.hear(R"({"type":"battle_reinforce","enemies":[{"id":"enemy_2","hp":1,"max_hp":100,"stats":{"INT":21}}]})");
    const Fighter& monk = *battle()->fighters().find("enemy_2");
    const auto does = [&](std::string_view fields) {
        screen.pass(1500ms);
        report(fmt::format(R"("actor_id":"ENEMY_2","target_id":"Enemy_2",{})", fields));
    };
    for (const std::int64_t hp : {1 + 50 + 10, 100}) {
        does(R"("action_type":"spell","spell_name":"Heal")");
        EXPECT_EQ(monk->hp, hp);
    }
    does(R"("result_text":"He resists, and isn't affected by sleep.")");
    does(R"("result_text":"He is affected by nothing.")");
    does(R"("result_text":"He is affected by Poison!")");
    EXPECT_EQ(monk->statuses["poison"], 3);
    EXPECT_FALSE(monk->has_status("sleep") || monk->has_status("nothing"));

    does(R"("action_type":"skip_charge","charge_remaining":2,"charge_action":{"type":"spell","spell_name":"Meteor"})");
    does(R"("action_type":"skip_charge")");
    ASSERT_TRUE(monk.charge);
    EXPECT_EQ(monk.charge->remaining, 1);
    EXPECT_EQ(monk.charge->label, "Meteor");
}

TEST_F(FightPackets, ATurnIsNewOnlyForAnotherNameOrAfterItsLastReport) {
    const auto name_her = [&] {
        screen.hear(R"({"type":"battle_active_turn","current_actor":"Ann"})");
        return battle()->local().boost_points;
    };
    EXPECT_EQ(name_her(), 1);
    screen.client.battle()->press(MenuKey::confirm, screen.now);
    EXPECT_EQ(battle()->state(), BattleState::menu); // the transition isn't over
    screen.client.battle()->press(MenuKey::confirm, screen.now + 400ms);
    report(R"("actor_id":"Ann","action_type":"status_tick","target_id":"Ann","target_hp":27)");
    report(R"("actor_id":"Ann","action_type":"attack","action_id":"1","turn_continues":true)");
    EXPECT_EQ(name_her(), 1);
    EXPECT_EQ(battle()->state(), BattleState::target_select);
    report(R"("actor_id":"Ann","action_type":"pass")");
    EXPECT_EQ(battle()->state(), BattleState::waiting);
    EXPECT_EQ(name_her(), 2);
    screen.hear(start("b_1"));
    EXPECT_EQ(name_her(), 3);

    screen.sent.clear();
    screen.pass(7s);
    screen.client.update();
    EXPECT_FALSE(screen.last_sent("party_sync_request").empty());
}

TEST_F(FightPackets, AHostileLeaderGetsNeitherAtHerBagNorAtHerFiles) {
    screen.hear(R"({"type":"battle_active_turn","current_actor":"Ann"})");
    report(R"("actor_id":"Ann","action_type":"item","item_name":"Potion","target_id":"Ann","anim":"../../x",
              "gold_delta":-5,"status_fields":{"status_../y":4,"status_bleed":9007199254740992})");
    EXPECT_EQ(ann->inventory.stacks.at(0).quantity, 2);
    EXPECT_EQ(ann->gold, 1);
    EXPECT_TRUE(effects.empty());
    EXPECT_FALSE(battle()->local()->statuses.has("../y"));

    for (int i = 0; i < 300; ++i) {
        screen.hear(fmt::format(R"({{"type":"battle_reinforce","enemies":[{{"id":"Ann"}},{{"id":"enemy_x{}"}}]}})", i));
    }
    EXPECT_EQ(battle()->fighters().enemies().size(), 50u);
    EXPECT_TRUE(battle()->local().is_member());

    screen.hear(R"({"type":"broadcast_battle_flee","player_id":"Ben","map":"town","x":3,"y":4})");
    EXPECT_FALSE(screen.client.in_fight());
    EXPECT_EQ(screen.last_sent("player_update").at("data").at("x"), 3);

    const json::object horde{{"type", "battle_enemies"}, {"enemies", json::array(100'000, json::object{{"hp", 1}})}};
    const json::object friends{{"type", "battle_enemies"}, {"enemies", {{{"id", "Ann"}}, {{"id", "Ben"}}}}};
    for (const json::object& enemies : {horde, friends}) {
        screen.client.receive(enemies);
        screen.hear(start("b_2"));
        EXPECT_FALSE(screen.client.in_fight()) << "against nobody";
    }
}

TEST_F(FightPackets, OnlyTheEndOfTheRunningFightCountsAndOnlyOnce) {
    const char* victory =
        R"({{"type":"broadcast_battle_victory","battle_id":"{}","exp":9,"gold":11,"exp_by_member":{{"Ann":8}}}})";
    screen.hear(fmt::format(fmt::runtime(victory), "b_0"));
    screen.hear(R"({"type":"battle_end","battle_id":"b_0","defeat":true})");
    screen.hear(R"({"type":"victory_dismiss","battle_id":"b_1"})");
    ASSERT_TRUE(battle() && !battle()->recap());
    for (int i = 0; i < 2; ++i) screen.hear(fmt::format(fmt::runtime(victory), "b_1"));
    EXPECT_EQ(std::pair(ann->total_exp, ann->gold), std::pair(std::int64_t{1 + 8}, std::int64_t{1 + 5}));

    // The next fight closes what is left of this one, and this one never begins again.
    screen.hear(ENEMIES);
    screen.hear(start("b_2"));
    EXPECT_TRUE(battle()->id() == "b_2" && !battle()->recap() && ann->in_combat);
    screen.hear(R"({"type":"battle_end","battle_id":"b_2","defeat":true})");
    screen.hear(ENEMIES);
    screen.hear(start("b_2"));
    screen.hear(fmt::format(fmt::runtime(victory), "b_2"));
    EXPECT_FALSE(battle());
    EXPECT_EQ(ann->gold, 6);
}

TEST_F(FightPackets, ARecapStaysOpenWhenItsLeaderHasClosedHis) {
    screen.hear(R"({"type":"broadcast_battle_victory","exp":9})");
    screen.pass(2s);
    screen.hear(R"({"type":"victory_dismiss","leader_id":"Ben","battle_id":"b_1"})");
    screen.hear(R"({"type":"battle_end","defeat":false,"battle_id":"b_1"})");
    screen.client.update();
    ASSERT_TRUE(battle() && battle()->recap());
    screen.client.battle()->press(MenuKey::other, screen.now);
    screen.client.update();
    EXPECT_FALSE(battle());
    EXPECT_FALSE(screen.last_sent("victory_dismiss").empty()) << "the server waits for it";
}

TEST_F(FightPackets, LootMayComeByItsNameAlone) {
    ann->inventory = {};
    screen.hear(R"({"type":"broadcast_battle_victory","loot":[{"name":"Fur"},{"item":{"name":"Wax"}},{"name":"?"}]})");
    EXPECT_EQ(ann->inventory.stacks, (std::vector<StackedItem>{{*find_item("Fur")}, {*find_item("Wax")}}));
}

TEST_F(FightPackets, OtherServersMaySayItAllInOnePacket) {
    screen.hear(
        R"({"type":"battle_start","id":"b_2","leader_id":"Ben","current_actor":"Ann","enemies":[{"id":"enemy_7","hp":5}],
        "party_members":[{"id":"Ann","hp":120,"max_hp":100},{"id":"Ben"}],"turn_queue":[{"type":"party","id":"Ben"},"enemy_7","Ann"]})");
    EXPECT_EQ(battle()->leader_id(), "Ben");
    EXPECT_EQ(battle()->state(), BattleState::menu);
    EXPECT_EQ(battle()->local()->max_hp, 120);
    screen.hear(
        R"({"type":"battle_update_state","enemies":[{"id":"enemy_8","hp":6}],"party":[{"player_id":"Ann","hp":4}]})");
    ASSERT_EQ(battle()->fighters().living_enemies().size(), 1u);
    EXPECT_EQ(battle()->fighters().living_enemies()[0]->id(), "enemy_8");
    EXPECT_EQ(battle()->local()->hp, 4);
}

// She follows in one fight and leads in the next. Whatever comes, the fight's end lets her go.
TEST_F(FightPackets, DamagedOnesNeverKeepHerInAFight) {
    const std::vector<std::string> packets{
        R"({"type":"battle_active_turn","current_actor":"Ben","turn_queue":["Ben",{"id":"Ann"},"enemy_1"]})",
        R"({"type":"battle_action","actor_id":"Ben","action":{"type":"item","item_name":"Potion","target":1,"boost":2}})",
        R"({"type":"battle_active_turn","current_actor":"Ann"})",
        R"({"type":"battle_action","actor_id":"Ann","action":{"type":"attack","target_id":"enemy_1","target":0,"boost":1}})",
        R"({"type":"status_update","actor_id":"Ann","effects":{"poison":2,"confused":1},"clear":["stun"]})",
        R"({"type":"battle_resolved_action","actor_id":"Ben","action_type":"skill","skill_name":"Dent","target_id":"enemy_1",
            "damage":5,"target_hp":60,"target_mp":3,"actor_mp":2,"actor_bp":1,"shadowstep_turns":2,"gold_delta":3,
            "gold_target_id":"Ann","status_fields":{"status_bleed":2,"status_bleed_stacks":3,"status_taunted":1,
            "status_taunt_target_id":"Ben"},"words":["BLOCK"],"target_physical_barrier":1,"drop_ids":["x"]})",
        R"({"type":"battle_active_turn","current_actor":"enemy_1"})",
        R"({"type":"battle_resolved_action","actor_id":"enemy_1","action_type":"skip_charge","charge_remaining":1,
            "charge_action":{"type":"skill","skill_name":"Bash","target":3},"applied_statuses":[{"name":"bleed","duration":2}]})",
        R"({"type":"battle_sync","victory":false,"enemies":[{"id":"enemy_1","hp":50}],"party":[{"id":"Ann","hp":20,"max_hp":70}]})",
        R"({"type":"battle_reinforce","all_enemies":[{"id":"enemy_2","name":"Bat","hp":9,"max_hp":9,"stats":{"SPD":4}}]})",
        R"({"type":"battle_update_state","enemies":[{"id":"enemy_1","hp":40}],"party":[{"player_id":"Ben","mp":1}]})",
        R"({"type":"battle_active_turn","current_actor":"Ann"})",
        R"({"type":"broadcast_battle_victory","exp":9,"gold":4,"exp_by_member":{"Ann":8},"monster_kills":{"Orc":1},
            "loot":[{"name":"Potion","type":"healing","effect":5}]})",
        R"({"type":"victory_dismiss","leader_id":"Ben"})",
        R"({"type":"broadcast_battle_flee","player_id":"Ben","map":"town","x":3,"y":4})",
    };
    test::Mutator damage(11, {"null", "-1", "0", "1e308", "9007199254740992", "-9007199254740992", "NaN", "[]", "{}",
                              "\"../../x.png\"", "\"Ann\"", "\"enemy_1\"", "true"});
    Random random(2);
    const auto hear = [&](std::string_view packet) {
        const DecodedLine decoded =
            decode_line(random.chance(0.6) ? damage(std::string(packet)) : packet, BadBytes::replace);
        if (decoded.kind == DecodedLine::Kind::packet) screen.client.receive(decoded.packet);
        screen.pass(800ms);
        screen.client.update();
        if (Battle* running = screen.client.battle())
            running->press(static_cast<MenuKey>(random.whole(0, 9) % 7), screen.now);
    };
    for (std::int64_t round = 0; round < test::fuzz_rounds() / 5; ++round) {
        screen.hear(ENEMIES);
        hear(ENEMIES);
        hear(start(fmt::format("b_{}", round), round % 2 ? R"("Ben","Ann")" : R"("Ann","Ben")"));
        for (const std::string& packet : packets) hear(packet);
        screen.hear(R"({"type":"battle_end"})");
        screen.pass(2s);
        if (Battle* won = screen.client.battle())
            won->press(MenuKey::other, screen.now); // what it brought, she may read
        screen.client.update();
        ASSERT_FALSE(screen.client.in_fight() || ann->in_combat) << round;
        ASSERT_TRUE(ann->hp >= 1 && ann->hp <= ann->max_hp) << round;
        screen.sent.clear();
        screen.world.notes();
    }
    for (const std::string& effect : effects) EXPECT_EQ(effect.find_first_of("./\\"), std::string::npos) << effect;
}

} // namespace
} // namespace qm
