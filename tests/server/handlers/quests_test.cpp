// Quests and the inn: what the server pays, and what it takes.
#include "server/handlers/quests.h"

#include "model/job_class.h"
#include "server/table.h"

namespace qm {
namespace {

// Ann does the asking here, while Bob is the bystander or the second member of her party. The
// helpers send packets through her seat, and the tests then read what the seats heard or look
// straight into the server's records.
struct Services : testing::Test {
    // Her seat forgets what it has heard before the packet goes out, so a later look at it finds
    // the answers to this request and no older ones.
    void asks(const char* type, const char* quest) {
        ann.clear();
        ann.says({{"type", type}, {"quest_id", quest}});
    }
    // The kills are credited on the server directly, without a battle. The turn-in clears her seat
    // again, so what the accept and the kills sent is gone when this returns. With too few kills
    // it simply ends in a refusal, which the first test uses.
    void earns(const char* quest, const Tally& kills) {
        asks("quest_accept", quest);
        credit_kills(*table.server, ann.record(), kills, table.now);
        asks("quest_turnin", quest);
    }
    static std::string notice(Seat& seat) { return text_or(seat.last("chat"), "message", ""); }
    // The second name is the leader's: Bob joins Ann, and so it is she who pays for a rest.
    void form_party() {
        table.server->parties.join("Bob", "Ann");
        ann.clear();
    }

    // The seats come from calls on the table, so it has to be declared before them; members are
    // built in this order.
    Table table;
    Seat &ann = table.join("Ann"), &bob = table.join("Bob");
};

TEST_F(Services, AStoryQuestPaysOnce) {
    earns("story_a", {{"Slime", 2}});
    EXPECT_EQ(notice(ann), "That quest is not ready to turn in.");
    // The two slimes from before the failed turn-in still count: 2 + 1 completes the quest without
    // a new accept.
    credit_kills(*table.server, ann.record(), {{"Slime", 1}}, table.now);
    table.settle();
    EXPECT_EQ(ann.last("quest_state").at("state").at("active").at("story_a").at("completed"), true);

    asks("quest_turnin", "story_a");
    std::vector<std::string> order;
    for (const json::object& packet : ann.heard()) order.push_back(text_or(packet, "type", ""));
    // The match covers order and number, so a packet more or less fails too. The quest state comes
    // twice, before and after the chat line.
    EXPECT_THAT(order, testing::ElementsAre("player_change", "level_up_fx", "player_update", "quest_state", "chat",
                                            "quest_state"));
    EXPECT_EQ(notice(ann), "Turned in 'A Strange Beginning' (EXP 100, GOLD 20)");
    // Bob had no part in the quest, yet the rise in level is shown to him as well.
    EXPECT_EQ(bob.last("level_up_fx").at("level"), 2);

    asks("quest_turnin", "story_a");
    EXPECT_EQ(notice(ann), "No such active quest.");
    asks("quest_accept", "story_a");
    EXPECT_EQ(notice(ann), "You have already completed this quest.");
    asks("quest_accept", "story_z");
    EXPECT_EQ(notice(ann), "Unknown quest 'story_z'");
    asks("quest_accept", "");
    EXPECT_EQ(ann.last("error").at("code"), "BAD_REQUEST");

    // The server starts anew and she logs in by hand, so the figures below come from what was
    // saved: 500 gold at the start and 20 for the quest make 520.
    ann.leaves();
    table.start();
    Seat& again = table.connect();
    again.says({{"type", "login"}, {"username", "Ann"}, {"password", "secret"}, {"version", "1.0"}});
    const json::value data = again.last("login_result").at("data");
    EXPECT_EQ(data.at("player").at("gold"), 520);
    EXPECT_EQ(data.at("player").at("total_exp"), 100);
    EXPECT_EQ(data.at("quests").at("completed").at("story_a"), 1);
    EXPECT_EQ(data.at("quest_defs").as_object().size(), 28U);
    EXPECT_EQ(data.at("daily_quest_ids").as_array().size(), 2U);
}

TEST_F(Services, LevelsFromAQuestBringTheGrowthOfTheClass) {
    ann.says({{"type", "player_update"}, {"data", json::object{{"level", 10}, {"exp", 0}, {"jobclass", "Warrior"}}}});
    earns("story_o", {{"Dragon", 1}}); // 4000: levels 10 and 11 cost 1305 and 1450
    const PlayerRecord& record = ann.record();
    EXPECT_EQ(record.whole("level"), 12);
    // 4000 - 1305 - 1450 leaves 1245, which she keeps as progress within level 12.
    EXPECT_EQ(record.whole("exp"), 1245);
    EXPECT_EQ(record.whole("max_hp"), compute_max_hp_mp(12, "Warrior").hp + 5);
    EXPECT_EQ(record.hp(), record.whole("max_hp"));
    EXPECT_THAT(ann.last("player_change").at("stats").at("STR").as_int64(), testing::AnyOf(4, 5, 6));
}

TEST_F(Services, TheDayTurnsByItself) {
    earns("daily_hawk_1", {{"Hawk", 6}});
    asks("quest_accept", "daily_hawk_1");
    EXPECT_EQ(notice(ann), "You’ve already completed this daily today.");
    // The dates are compared as text below, so they have to be written in a form that sorts by
    // time.
    const std::string yesterday = table.server->quests.today();

    // 25 hours reach a later date whatever the hour at which the test begins. She does not log in
    // again in between.
    table.now = table.now + 25h;
    earns("daily_hawk_1", {{"Hawk", 6}});
    // A turn-in pays 38, so two days make 576. Had the new day not opened the quest again, she
    // would stand at 538.
    EXPECT_EQ(ann.record().whole("gold"), 500 + 2 * 38);
    asks("quest_accept", "daily_hawk_1");
    EXPECT_EQ(notice(ann), "You’ve already completed this daily today.");
    asks("quest_list", "");
    EXPECT_GT(text_or(ann.last("quest_list"), "daily_date", ""), yesterday);
}

TEST_F(Services, YesterdaysDailyTakesNothingOfToday) {
    asks("quest_accept", "daily_hawk_1");
    credit_kills(*table.server, ann.record(), {{"Hawk", 6}}, table.now);
    // The date changes while the quest is done but not yet turned in.
    table.now = table.now + 24h;
    asks("quest_turnin", "daily_hawk_1");
    EXPECT_EQ(ann.record().whole("gold"), 500 + 38);
    // The late turn-in must not use up today's. If it did, this accept would be refused and her
    // gold would stay at 538 instead of reaching 576.
    earns("daily_hawk_1", {{"Hawk", 6}});
    EXPECT_EQ(ann.record().whole("gold"), 500 + 2 * 38);
    asks("quest_accept", "daily_hawk_1");
    EXPECT_EQ(notice(ann), "You’ve already completed this daily today.");
}

TEST_F(Services, APartyPaysThePriestAndWakesWhereItRested) {
    form_party();
    table.server->players.go_to_map(ann.record(), "data/maps/roadhouse.json", 3, 4);
    // Poison at 2 and a bleed with 3 stacks are two ailments, not five. The priest takes 10 for
    // each and the rest costs 25, hence the 45 in the offer.
    ann.record().set("status_poison", 2);
    bob.record().set("status_bleed", 1);
    bob.record().set("status_bleed_stacks", 3);
    bob.record().set("hp", 4);
    // Consent has to be a real boolean. The text "yes" counts as no answer, so she gets the offer
    // and keeps her 500.
    ann.says({{"type", "inn_rest"}, {"cleanse_statuses", "yes"}});
    EXPECT_EQ(ann.last("inn_rest_offer").at("total_with_rest"), 45);
    EXPECT_EQ(ann.record().whole("gold"), 500);

    ann.says({{"type", "inn_rest"}, {"cleanse_statuses", true}});
    EXPECT_EQ(ann.last("inn_rest_apply").at("gold"), 455);
    EXPECT_EQ(ann.last("player_change").at("gold"), -45);
    // The packet is compared as text, so the order of its keys counts too. Bob's copy has null for
    // the gold, while Ann's has the 455 left to her.
    EXPECT_EQ(write_json(bob.last("inn_rest_apply")),
              R"({"type":"inn_rest_apply","leader":"Ann","gold":null,"cleansed":true,"status_count":2,)"
              R"("message":"You feel rested. The Priest removed 2 ailment(s) for 20 gil."})");
    EXPECT_EQ(bob.record().hp(), compute_max_hp_mp(1, "").hp);
    EXPECT_EQ(bob.record().whole("status_bleed_stacks"), 0);
    EXPECT_EQ(bob.record().whole("gold"), 500);

    ann.record().set("status_poison", 2);
    ann.says({{"type", "inn_rest"}});
    // The first cleansing cost 10 an ailment; now that she has paid for one, the offer says 11.
    EXPECT_EQ(ann.last("inn_rest_offer").at("per_heal_cost"), 11);
    ann.says({{"type", "inn_rest"}, {"cleanse_statuses", false}});
    // A plain no buys the rest alone: 455 - 25 = 430, and the poison stays.
    EXPECT_EQ(ann.record().whole("gold"), 430);
    EXPECT_EQ(ann.record().whole("status_poison"), 2);

    // Bob paid nothing, yet he wakes at the inn where the party rested. Both have to be down,
    // since a member who still stands would keep the other waiting.
    table.server->players.go_to_map(bob.record(), "data/maps/cave.json", 9, 9);
    for (Seat* seat : {&ann, &bob}) seat->record().set("hp", 0);
    bob.says({{"type", "move"}, {"dx", 1}});
    EXPECT_EQ(bob.record().map_key(), "roadhouse");
    EXPECT_EQ(bob.record().x(), 3);
}

TEST_F(Services, OneWakesOnlyWhereThereIsAnInn) {
    fs::create_directories(table.folder / "data");
    write_atomically(table.folder / "data/npcs.json",
                     R"([{"name": "Hesta", "map": "roadhouse", "x": 1, "y": 1, "role": "innkeeper"}])");
    // The server is already running when the file is written, so it has to be told to read the
    // residents again.
    table.server->residents.reload(table.now);
    // The order matters: the roadhouse gets into her record first, and the rest in the cave then
    // has to leave it there.
    for (const char* map : {"roadhouse", "cave"}) {
        table.server->players.go_to_map(ann.record(), map, 3, 4);
        ann.says({{"type", "inn_rest"}});
        EXPECT_TRUE(contains(ann.record().text("last_inn_map"), "roadhouse")) << map;
    }
}

TEST_F(Services, WhoeverPaysThePriestIsAskedAgainWhenItCostsMore) {
    form_party();
    // Gives the price of the cleansing in the offer, or 0 if no offer came. Clearing the seat
    // first keeps an earlier offer from being taken for a new one.
    const auto asked = [&](json::object packet) {
        ann.clear();
        packet["type"] = "inn_rest";
        ann.says(packet);
        return ann.heard("inn_rest_offer").empty() ? 0 : ann.last("inn_rest_offer").at("cleanse_total_cost").as_int64();
    };
    ann.record().set("status_poison", 2);
    EXPECT_EQ(asked({}), 10);
    // These ninety invented ailments must not raise the price. Ann's poison and Bob's bleed count,
    // so it is 20 and not 920.
    for (int i = 0; i < 90; ++i) bob.record().set("status_x" + std::to_string(i), 1);
    bob.record().set("status_bleed", 1);
    // Her yes was to a price of 10, which has since become 20, so it brings a new offer and takes
    // nothing. The same yes once more, now to the price she has seen, pays 20 + 25.
    EXPECT_EQ(asked({{"cleanse_statuses", true}}), 20) << "one of his is real";
    EXPECT_EQ(ann.record().whole("gold"), 500);
    EXPECT_EQ(asked({{"cleanse_statuses", true}}), 0);
    EXPECT_EQ(ann.record().whole("gold"), 455);
}

TEST_F(Services, ARefusedRestChangesNothing) {
    form_party();
    // 30 would cover the rest at 25 but not the cure for 10 on top, so the refusal names 35.
    ann.record().set("gold", 30);
    ann.record().set("status_poison", 2);
    // Both records are compared whole, so a refusal that took gold, healed or cured either of them
    // would fail here.
    const auto refusal = [&](Seat& seat) {
        const std::string before = ann.record().to_text() + bob.record().to_text();
        seat.says({{"type", "inn_rest"}, {"cleanse_statuses", true}});
        EXPECT_EQ(ann.record().to_text() + bob.record().to_text(), before);
        return notice(seat);
    };
    EXPECT_EQ(refusal(bob), "Only the party leader can pay for an inn rest.");
    EXPECT_EQ(refusal(ann), "Not enough gil. You need 35 gil.");
    ann.says({{"type", "battle_start"}, {"enemies", json::array{json::object{{"id", "rat"}}}}});
    // She still has too little gold, so this also shows that combat is looked at before the price.
    EXPECT_EQ(refusal(ann), "Cannot rest while a party member is in combat.");

    ann.says({{"type", "battle_flee"}});
    bob.record().set("in_combat", true); // by his own word
    // The flag in Bob's record has no battle behind it and does not stop the rest: 100 - 25 = 75.
    ann.record().set("gold", 100);
    ann.says({{"type", "inn_rest"}, {"cleanse_statuses", false}});
    EXPECT_EQ(ann.record().whole("gold"), 75);
}

} // namespace
} // namespace qm
