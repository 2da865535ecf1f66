// A fight pays through the client and the services pay through the server. On a slow line the two cross.
#include <gtest/gtest.h>

#include "battle/battle.h"
#include "characters/snapshot.h"
#include "characters/stored_bag.h"
#include "model/item_catalogue.h"
#include "net/network_client.h"
#include "tools/playground.h"

namespace qm {
namespace {

// Of the 100 that a buyer pays, 98 reach the seller.
constexpr std::int64_t STOCK = 1'000, PRICE = 100, PAYOUT = 98, STOLEN = 13, SLIME_GOLD = 7, QUEST_GOLD = 20;

// One trade takes a potion from Ann and gives her two, so once Bob has bought she is up by 1
// potion and 98 gold, and he is down by 100 gold. The final sums therefore need only the number of
// trades. Bob starts with 100'000 gold, enough for 1'000 purchases.
class TradingFighter : public testing::Test {
protected:
    // Half a round trip, in which she lists a potion and gets two, and Bob buys what he sees.
    void trade() {
        ann.net().send({{"type", "auction_list"},
                        {"item_id", "Potion"},
                        {"quantity", 1},
                        {"starting_bid", PRICE},
                        {"buyout", PRICE}});
        ann.net().send({{"type", "command"}, {"text", "/give me Potion 2"}});
        ++trades;
        buy_all();
    }
    // Bob bids on the listings he was last shown and then asks for a new list, so a potion is
    // bought in a later call than the one that offered it. A row still on his screen may get a
    // second bid; his gold at the end shows that he paid once.
    void buy_all() {
        for (const AuctionRow& row : bob.net().panels().market.listings) {
            bob.net().send({{"type", "auction_bid"}, {"auction_id", row.auction_id}, {"amount", PRICE}});
        }
        bob.net().send({{"type", "auction_snapshot"}});
        ground.pass(200ms);
    }
    const BattleMenu* menu() { return ann.net().battle() ? ann.net().battle()->menu() : nullptr; }
    // Trading is also what lets time pass here, 200 ms a round. The limit of 200 rounds ends a
    // wait that would never be over.
    void trade_until(const std::function<bool()>& done) {
        for (int rounds = 0; !done(); ++rounds) {
            ASSERT_LT(rounds, 200);
            trade();
        }
    }
    // She trades until it is her turn, and takes these entries and whoever is aimed at.
    void choose(std::initializer_list<std::string_view> entries) {
        // A battle must exist when this is called, as the recap is asked for without a check.
        trade_until([&] { return menu() || ann.net().battle()->recap(); });
        ground.pass(300ms); // the map may still be on its way out
        // The menu is fetched anew before each use, because a key press may close or replace it.
        // Ten presses are the limit for finding an entry.
        for (const std::string_view entry : entries) {
            for (int tries = 0; tries < 10 && menu() && !menu()->entries()[menu()->cursor()].starts_with(entry);
                 ++tries) {
                ann.press(Key::down);
            }
            if (menu()) ann.press(Key::enter);
        }
        // A menu that is still open now asks for the target, and the one under the cursor is
        // taken.
        if (menu()) ann.press(Key::enter);
    }

    Playground ground;
    Guest& ann = ground.join(Playground::MASTER, [](Player& her) {
        her.gold = STOCK;
        her.hp = 30; // a potion helps her
        her.inventory = {};
        her.inventory.add(*find_item("Potion"), STOCK);
    });
    Guest& bob = ground.join("Bob", [](Player& him) { him.gold = STOCK * PRICE; });
    std::int64_t trades = 0;
};

TEST_F(TradingFighter, SalesAndGiftsCrossATheftAPotionAndTheVictory) {
    ann.net().seed(1);
    ann.sends({{"type", "quest_accept"}, {"quest_id", "story_a"}});
    ann.delay = 200ms;
    ann.jitter = 50ms;
    std::vector<Monster> slimes;
    while (slimes.size() < 3) slimes.emplace_back("Slime", 1, 0, 0, 1).gold = SLIME_GOLD;
    // Leaves listings and gifts on the line when the fight begins.
    for (int before = 0; before < 3; ++before) trade();
    ASSERT_TRUE(ann.net().start_encounter(slimes, {}));
    trade_until([&] { return menu(); });
    for (int transition = 0; transition < 10; ++transition) trade();

    // She is both the actor and the one who gets the gold, so the 13 are added to her sum.
    ann.net().send({{"type", "battle_resolved_action"},
                    {"actor_id", Playground::MASTER},
                    {"gold_delta", STOLEN},
                    {"gold_target_id", Playground::MASTER},
                    {"turn_continues", true}});
    choose({"Item", "Potion"});
    for (int turn = 0; turn < 20 && !ann.net().battle()->recap(); ++turn) choose({"Attack"});
    ASSERT_TRUE(ann.net().battle()->recap());
    // The loot is left to chance, so the potions in it are counted and not assumed.
    const auto found = std::ranges::count(ann.net().battle()->recap()->loot, "Potion", &Item::name);
    trade_until([&] {
        ann.press(Key::space);
        return !ann.net().in_fight();
    });
    ann.net().send({{"type", "quest_turnin"}, {"quest_id", "story_a"}});
    // Gives the last listings 1.6 seconds to be seen and bought. The sum below expects a payout
    // for each trade.
    for (int rest = 0; rest < 8; ++rest) buy_all();

    const Player on_screen = ann.me(), in_record = player_from_dict(ann.record());
    ann.log_in_again();
    for (const Player* her : {&on_screen, &in_record, &ann.me()}) {
        // After 50 trades, for example, that is 1'000 + 4'900 + 13 + 21 + 20 = 5'954 gold.
        EXPECT_EQ(her->gold, STOCK + trades * PAYOUT + STOLEN + 3 * SLIME_GOLD + QUEST_GOLD);
        // Each trade leaves one potion more, and the one that she drank in the fight is taken off.
        EXPECT_EQ(count_in_bag(to_dict(*her).at("inventory").as_array(), "Potion"), STOCK + trades - 1 + found);
        EXPECT_EQ(std::pair(her->level, her->exp), std::pair(on_screen.level, on_screen.exp));
    }
    EXPECT_EQ(bob.me().gold, (STOCK - trades) * PRICE);
}

} // namespace
} // namespace qm
