/*
 * Buys and sells at several townspeople by keys, mouse, wheel and touch, and checks gold and bag
 * after it. Most tests make a customer with a known purse and bag, talk to a keeper, and go
 * through the choice of Buy or Sell, the list and, for more than one piece, the prompt for the
 * number. A slow line, a second guest or a game master then changes things while the shop is open.
 * The last test drives a Shop directly.
 */
#include <gmock/gmock.h>

#include "model/item_catalogue.h"
#include "net/network_client.h"
#include "panels/town/shop.h"
#include "tools/devices.h"
#include "tools/playground.h"
#include "world/townspeople.h"

namespace qm {
namespace {

using Bag = std::vector<std::pair<std::string, std::int64_t>>;

class ShopTest : public testing::Test {
protected:
    Guest& customer(std::int64_t gold, const Bag& bag, const std::string& name = "Ann") {
        return ground.join(name, [&](Player& her) {
            her.gold = gold;
            // Whatever a new player carries is thrown away, so that a bag can be compared as a
            // whole. Each name must be in the catalogue, because the result of find_item is
            // dereferenced unchecked.
            her.inventory = {};
            for (const auto& [item, quantity] : bag) her.inventory.add(*find_item(item), quantity);
        });
    }
    // Keeps the order of the stacks, so comparing two bags also compares their order.
    static Bag bag_of(Guest& guest) {
        Bag bag;
        for (const auto& [item, quantity] : guest.me().inventory.stacks) bag.emplace_back(item.name, quantity);
        return bag;
    }
    static void press(Guest& guest, std::initializer_list<Key> keys) {
        for (const Key key : keys) guest.press(key);
    }

    Playground ground;
};

TEST_F(ShopTest, ByKeysSheBuysAndSellsAndHasItAfterALogin) {
    Guest& ann = customer(110, {{"Potion", 6}});
    ann.talk_to("Yva");
    ann.key_down(Key::enter);
    ann.frame();
    ann.key_repeats(Key::enter); // the key that chose "Buy" buys nothing
    ann.key_up(Key::enter);
    ann.frame();
    EXPECT_EQ(ann.me().gold, 110);

    press(ann, {Key::up, Key('s'), Key::space}); // around the end and back
    EXPECT_TRUE(ann.shows("Bought Potion for 100G"));
    // Empties the record of the purchase, so that the check below sees only what the refused one
    // sends, which is nothing.
    ann.sent("player_update");
    ann.press(Key::enter);
    EXPECT_TRUE(ann.shows("Not enough gold."));
    EXPECT_THAT(ann.sent("player_update"), testing::IsEmpty());
    ground.pass(2s);
    EXPECT_FALSE(ann.shows("Not enough gold."));

    press(ann, {Key::escape, Key::down, Key::enter});
    EXPECT_TRUE(ann.shows("Potion x7 - 50G"));
    // The prompt starts at the whole stack, and up does not go beyond it.
    press(ann, {Key::enter, Key::up});
    EXPECT_TRUE(ann.shows("7 / 7"));
    // Backspace leaves the prompt without a sale. Enter opens it again at 7, and three steps down
    // by three different keys give 4. Four at 50G bring the 10G left to 210G and leave 3 potions.
    press(ann, {Key::backspace, Key::enter, Key::down, Key::left, Key('s')});
    ann.photograph("shop_prompt");
    ann.press(Key::enter);
    EXPECT_TRUE(ann.shows("Sold 4x Potion for 200G"));
    press(ann, {Key::escape, Key::escape});
    EXPECT_EQ(ann.grip(), Grip::fixture);

    ann.log_in_again();
    EXPECT_EQ(ann.me().gold, 210);
    EXPECT_EQ(bag_of(ann), (Bag{{"Potion", 3}}));
}

TEST_F(ShopTest, ByMouseSheDragsTheSliderAndSellsHerLastThing) {
    Guest& ann = customer(0, {{"Potion", 3}});
    ann.talk_to("Corl");
    ann.click("Sell");
    ann.click("Potion x3");
    const Point middle{640, 382};
    for (const auto& [x, count] : {std::pair{0, "1 / 3"}, {1279, "3 / 3"}, {650, "2 / 3"}}) {
        // Each drag starts at the same point, wherever the slider was left, and ends far above it:
        // only the sideways position counts, and both ends hold at 1 and 3.
        ann.drag(middle, {x, 100});
        EXPECT_TRUE(ann.shows(count)) << count;
    }
    ann.click("Confirm");
    // The last drag left 2, so one potion remains. A single piece is sold at the click, without a
    // prompt: 100G and 50G make the 150G in her record.
    ann.click("Potion x1");
    EXPECT_TRUE(ann.shows("Sold Potion for 50G") && ann.shows("Nothing here."));
    EXPECT_EQ(ann.record().at("gold"), 150);
    ann.press(Key::enter);
    EXPECT_FALSE(ann.shows("Selling"));
    ann.click(middle, 3);
    EXPECT_EQ(ann.grip(), Grip::fixture);
}

TEST_F(ShopTest, QuickClicksOnASlowLineBuyWhatSheCanPayAndAnAuctionAddsItsSum) {
    // The first round is without a buyer, the second with one. Both share one ground, hence the
    // other names.
    for (const std::int64_t paid_out : {0, 30}) {
        Guest& ann = customer(1200, {{"Iron Ore", 1}}, paid_out ? "Ann" : "Amy");
        Guest& bob = customer(100, {}, paid_out ? "Bob" : "Ben");
        json::value auction;
        ann.net().on("auction_result",
                     [&](const json::object& result) { auction = result.at("auction").at("auction_id"); });
        // Listed before the line is slowed, so that the auction's id is known when Bob bids.
        ann.sends(
            {{"type", "auction_list"}, {"item_id", "Iron Ore"}, {"quantity", 1}, {"starting_bid", 30}, {"buyout", 30}});
        ann.talk_to("Yva");
        ann.click("Buy");
        ann.delay = 200ms;
        const Point potion = ann.place_of("Potion - 100G")->centre();
        for (int click = 0; click < 20; ++click) {
            ann.click(potion);
            // The bid equals the buyout and pays her 30G in the middle of her purchases. Neither
            // change may overwrite the other: 1200G pay for 12 of the 20 clicks, and the 30G
            // remain.
            if (click == 5 && paid_out) bob.sends({{"type", "auction_bid"}, {"auction_id", auction}, {"amount", 30}});
        }
        ground.pass(1s);
        // The first pass looks at her as she is, the second after a new login, which runs between
        // them.
        for (int login = 0; login < 2; ++login, ann.log_in_again()) {
            EXPECT_EQ(ann.me().gold, paid_out);
            EXPECT_EQ(bag_of(ann), (Bag{{"Potion", 12}}));
        }
    }
}

TEST_F(ShopTest, StaysInTownWhenSheIsLedAway) {
    Guest& ann = customer(100, {{"Potion", 2}});
    ann.talk_to("Yva");
    press(ann, {Key::down, Key::enter, Key::enter});
    EXPECT_TRUE(ann.shows("2 / 2"));
    // She is moved with the prompt still open; prompt, list and shop must all be gone afterwards.
    ann.go_to("route1", {20, 18});
    ground.pass(1s);
    EXPECT_EQ(ann.grip(), Grip::fixture);
}

TEST_F(ShopTest, ThePromptSellsItsOwnItemWhateverHappensToTheBag) {
    Guest& ann = customer(0, {{"Iron Ore", 2}, {"Potion", 9}, {"Copper Ore", 5}, {"Charcoal", 4}});
    Guest& master = ground.join(Playground::MASTER);
    ann.talk_to("Tilda");
    ann.click("Sell");
    ann.click("Potion x9");
    // With the ore gone the potions move up a place, and the prompt must follow them, not the
    // place. Then three are taken and its limit falls from 9 to 6. One step down sells 5 and
    // leaves 1.
    master.command("/take Ann Iron Ore 2");
    master.command("/take Ann Potion 3");
    EXPECT_TRUE(ann.shows("6 / 6"));
    ann.press(Key::down);
    ann.press(Key::enter);
    EXPECT_EQ(bag_of(ann), (Bag{{"Potion", 1}, {"Copper Ore", 5}, {"Charcoal", 4}}));

    ann.click("Copper Ore x5");
    // Nothing is left to sell, so the prompt closes by itself, and the 250G from the five potions
    // stay as they are.
    master.command("/take Ann Copper Ore 5");
    EXPECT_FALSE(ann.shows("How many"));
    EXPECT_EQ(ann.me().gold, 250);
}

TEST_F(ShopTest, TheWheelGoesAroundTheLongestList) {
    Guest& ann = customer(100'000, {{"Quickfinger Gloves", 999}});
    ann.talk_to("Lena");
    ann.photograph("shop_menu");
    ann.click("Buy");
    EXPECT_TRUE(ann.shows("Ripped Shirt - 90G"));
    // One notch from the first row leads around to the end of the list, which puts the first row
    // out of sight; the notch back returns to it.
    ann.wheel(1);
    EXPECT_FALSE(ann.shows("Ripped Shirt - 90G"));
    ann.press(Key::enter);
    ann.photograph("shop_buying");
    ann.wheel(-1);
    EXPECT_TRUE(ann.shows("Ripped Shirt - 90G"));
    EXPECT_TRUE(ann.shows(fmt::format("GIL: {}", ann.me().gold)));
}

TEST_F(ShopTest, AHeldKeyGoesSlowlyThroughAListAndFastThroughANumber) {
    Guest& ann = customer(0, {{"Potion", 99}});
    ann.talk_to("Yva");
    ann.press(Key::enter);
    // Four steps in 900 ms here, against twenty in one second at the prompt below, where 99 falls
    // to 79.
    ann.hold(Key::down, 900ms);
    EXPECT_TRUE(ann.shows("Cures poison")) << "the fifth of eight";
    press(ann, {Key::escape, Key::down, Key::enter, Key::enter});
    ann.hold(Key::down, 1s);
    EXPECT_TRUE(ann.shows("79 / 99"));
}

TEST_F(ShopTest, SheReadsWhatItIsAndWhatItCostsBeforeSheBuys) {
    Guest& ann = customer(500, {});
    ann.talk_to("Brod");
    ann.click("Buy");
    EXPECT_TRUE(ann.shows("STR:") && ann.shows("2 (+2)") && ann.shows("COSTS 120 GIL"));
    ann.point(ann.place_of("Bow (lvl 3+) - 180G").value().centre());
    EXPECT_TRUE(ann.shows("LEVEL REQ: 3") && ann.shows("COSTS 180 GIL"));
    ann.photograph("shop_card");
    for (int i = 0; i < 5; ++i) ann.press(Key::up);
    EXPECT_FALSE(ann.shows("Broken Sword - 120G")); // the best stands at the end
    EXPECT_EQ(ann.me().gold, 500);

    // Before Bob joins, so that he gets the small screen.
    ground.use_phones({1366, 768});
    Guest& bob = customer(500, {}, "Bob");
    Touchscreen glass{bob};
    bob.talk_to("Yva");
    glass.tap("Buy");
    // The first tap on a row only shows its card; the second one buys, and 500G become 420G.
    glass.tap("Antidote - 80G");
    EXPECT_TRUE(bob.shows("Cures poison") && bob.shows("COSTS 80 GIL"));
    EXPECT_EQ(bob.me().gold, 500);
    glass.tap("Antidote - 80G");
    EXPECT_EQ(bob.me().gold, 420);
}

TEST_F(ShopTest, AShopWithoutStockHasNothing) {
    Guest& ann = customer(100, {});
    Townsman keeper;
    // A name the catalogue does not know gives no row. The first Enter chooses Buy, and the others
    // meet an empty list.
    keeper.stock = {"No Such Thing"};
    Shop shop(ann.play());
    shop.open(keeper);
    Event enter;
    enter.kind = Event::Kind::key_down;
    enter.key = Key::enter;
    for (int i = 0; i < 3; ++i) shop.handle(enter, {});
    EXPECT_EQ(ann.me().gold, 100);
    EXPECT_EQ(shop.attention(), Attention::served);
}

} // namespace
} // namespace qm
