/*
 * Drives the auction house from the menu and by raw packets: listing through a draft, bidding,
 * buying out, and what happens when answers are late, refused or damaged. A draft is opened on an
 * item of the bag and set with sliders or keys; posting it sends auction_list, while both bids and
 * buyouts go out as auction_bid. The answers change the listings, the bag and the gold.
 * Guest::delay holds traffic back, so that a test can act between a request and its answer.
 */
#include <gmock/gmock.h>

#include "model/item_catalogue.h"
#include "net/network_client.h"
#include "panels/menu/layout_check.h"
#include "tools/devices.h"
#include "tools/playground.h"

namespace qm {
namespace {

using testing::IsEmpty;
using testing::SizeIs;

constexpr Rect ROOM{390, 100, 860, 660};

// Level 10 is enough to enter, and 1000 gold is what the sums below start from. With 0 potions the
// bag is empty.
Guest& trader(Playground& ground, const std::string& name, int potions) {
    return ground.join(name, [=](Player& who) {
        who.level = 10;
        who.jobclass = "Thief";
        who.gold = 1000;
        who.inventory = {};
        if (potions > 0) who.inventory.add(*find_item("Potion"), potions);
    });
}

// Looks at the first stack alone, so it holds while Potions are the first thing in the bag.
std::int64_t potions_of(Guest& guest) {
    const auto& stacks = guest.me().inventory.stacks;
    return stacks.empty() ? 0 : stacks.at(0).quantity;
}

// In the open menu, of what the bag's cursor is on.
void begin_draft(Guest& guest) {
    guest.click("AUCTION");
    guest.press(Key('l'));
}

// On the track of the slider whose label begins so; `part` is from 0 to 1.
Point on_slider(Guest& guest, std::string_view label, double part) {
    // A track is 500 pixels long: a part of 0.5 lies 250 from its left end, and a part above 1
    // lies beyond its right end.
    return {ROOM.x + int(500 * part), guest.place_of(label).value().y + 23};
}

// Goes past the view and its limits straight to the server. A null buyout means that there is none
// and is shown as BUY:-.
void lists(Guest& seller, int quantity, int bid, json::value buyout) {
    seller.sends({{"type", "auction_list"},
                  {"item_id", "Potion"},
                  {"quantity", quantity},
                  {"starting_bid", bid},
                  {"buyout", std::move(buyout)}});
}

TEST(AuctionView, OpensFromLevelTen) {
    Playground ground;
    Guest& ann = trader(ground, "Ann", 0);
    ann.net().change_character([](Player& her) { her.level = 9; });
    ann.open_menu("AUCTION (LV10)");
    ann.press(Key::enter);
    EXPECT_FALSE(ann.shows("AUCTION HOUSE"));
    ann.click("STATUS");
    ann.click("AUCTION (LV10)");
    EXPECT_TRUE(ann.shows("Equipment:")); // the open view stays
    ann.press(Key::escape);
    EXPECT_EQ(ann.net().panels().market.message, "Auction unlocks at lv10 (current lv9).");
    EXPECT_TRUE(ann.shows("Auction unlocks at lv10 (current lv9).")) << "where he can read it";
    EXPECT_THAT(ann.sent("auction_snapshot"), IsEmpty());
    ground.pass(6s);

    ann.net().change_character([](Player& her) { her.level = 10; });
    ground.pass(6s);       // the news of it go
    ann.press(Key::enter); // she keeps her class
    ann.press(Key::enter);
    ann.press(Key('r'));
    EXPECT_THAT(ann.sent("auction_snapshot"), SizeIs(2));
    test::expect_tidy(ann, "AUCTION", ROOM.bottom());
}

TEST(AuctionView, AnnListsThreePotionsAndBobBidsAndBuysThemOut) {
    Playground ground;
    Guest &ann = trader(ground, "Ann", 5), &bob = trader(ground, "Bob", 0);
    ann.press(Key('x'));
    begin_draft(ann);
    EXPECT_TRUE(ann.shows("Draft: 1x Potion  Bid: 100  Buyout: 200") && ann.shows("BUYOUT: 200 (x2)"));
    // Five potions spread from 1 to 5 along the track, so its middle is 1 + 0.5 * 4 = 3.
    ann.drag(on_slider(ann, "QTY:", 0), on_slider(ann, "QTY:", 0.5));
    // The factor runs from 1 to 10: 0.11 is near 1/9, the place of x2. Pulled past the end it
    // stops at x10, or 1000.
    ann.drag(on_slider(ann, "BUYOUT:", 0.11), on_slider(ann, "BUYOUT:", 1.3));
    EXPECT_TRUE(ann.shows("BUYOUT: 1000 (x10)"));
    // Near 2/9, which is x3 and so 300.
    ann.click(on_slider(ann, "BUYOUT:", 0.22));
    EXPECT_TRUE(ann.shows("Draft: 3x Potion  Bid: 100  Buyout: 300") && ann.shows("Qty: 3   Bid: 100   Buyout: 300"));
    ann.press(Key::enter);
    EXPECT_FALSE(ann.shows("Draft:"));
    EXPECT_EQ(potions_of(ann), 2);

    bob.open_menu("AUCTION");
    EXPECT_TRUE(bob.shows("3x Potion  BID:100  BUY:300  TOP:-  ENDS:59"));
    bob.press(Key('b'));
    EXPECT_TRUE(ann.shows("BID:111  BUY:300  TOP:Bob")); // the house raises it by a tenth
    bob.press(Key('b'));
    EXPECT_TRUE(bob.shows("Error: you are already the highest bidder") && bob.shows("You lead the bidding"));
    EXPECT_EQ(bob.sent("auction_bid").back().at("amount"), 112);
    // The highest bidder has to be outbid before he can buy.
    trader(ground, "Cid", 0)
        .sends({{"type", "auction_bid"},
                {"auction_id", bob.net().panels().market.listings.at(0).auction_id},
                {"amount", 120}});
    bob.press(Key('p'));
    ground.pass(100ms);
    EXPECT_TRUE(bob.shows("No active listings."));
    // The second round reads the same sums after a new login. Ann has 1000 + 300 less a fee of 6;
    // Bob paid 300, and his earlier bid came back to him.
    for (int login = 0; login < 2; ++login) {
        EXPECT_EQ(std::pair(potions_of(ann), ann.me().gold), std::pair(2L, 1294L)); // less the fee
        EXPECT_EQ(std::pair(potions_of(bob), bob.me().gold), std::pair(3L, 700L));
        ann.log_in_again();
        bob.log_in_again();
    }
}

TEST(AuctionView, WhoeverBidsPaysWhatHeHasRead) {
    Playground ground;
    Guest &ann = trader(ground, "Ann", 0), &bob = trader(ground, "Bob", 1), &cid = trader(ground, "Cid", 0);
    for (Guest* one : {&ann, &cid}) one->net().change_character([](Player& who) { who.gold = 20'000; });
    lists(bob, 1, 100, nullptr);
    ann.delay = 150ms;
    ann.open_menu("AUCTION");
    ground.pass(2min);
    const std::string id = ann.net().panels().market.listings.at(0).auction_id;
    const auto cid_bids = [&](int amount) {
        cid.sends({{"type", "auction_bid"}, {"auction_id", id}, {"amount", amount}});
    };
    cid_bids(9'000);
    // Her bid is made for the price she has read, so it is refused with the new one; pressed again
    // it counts for 9000 and becomes 9900.
    ann.press(Key('b')); // she still reads 100
    ground.pass(1s);
    EXPECT_TRUE(ann.shows("BID:9000  BUY:-  TOP:Cid") && ann.shows("Error: The highest bid is 9000 gil by now."));
    ann.press(Key('b'));
    ground.pass(1s);
    EXPECT_TRUE(ann.shows("BID:9900  BUY:-  TOP:Ann"));

    cid_bids(12'000);
    // A key that follows a change of price so closely must not put her in the lead at the new
    // price.
    ground.pass(200ms); // it is on her screen, and her finger already on its way
    ann.press(Key('b'));
    ground.pass(1s);
    EXPECT_TRUE(ann.shows("TOP:Cid"));
}

TEST(AuctionView, AListingThatIsNotHeardOrRefusedCostsNothing) {
    Playground ground;
    Guest& ann = trader(ground, "Ann", 5);
    ann.press(Key('x'));
    begin_draft(ann);
    // No answer comes before the refusal below, which is told by hand.
    ann.delay = 1h;
    ann.press(Key('l'));
    EXPECT_THAT(ann.sent("auction_list"), SizeIs(1));
    ann.hears({{"type", "auction_error"}, {"message", "The auction house has no room for that."}});
    EXPECT_TRUE(ann.shows("Error: The auction house has no room for that."));
    EXPECT_EQ(potions_of(ann), 5);
    ann.delay = 0ms;
    ann.log_in_again();
    EXPECT_EQ(potions_of(ann), 5);
}

TEST(AuctionView, TheMenuGoesOnWhileAListingIsOnItsWay) {
    Playground ground;
    Guest& ann = trader(ground, "Ann", 1);
    ann.press(Key('x'));
    begin_draft(ann);
    ann.delay = 300ms;
    ann.press(Key('l'));
    ann.press(Key::escape);
    EXPECT_FALSE(ann.shows("AUCTION HOUSE"));
    ann.click("AUCTION");
    ground.pass(2s);
    EXPECT_TRUE(ann.shows("AUCTION HOUSE") && ann.shows("1x Potion"));
    EXPECT_EQ(potions_of(ann), 0);
}

TEST(AuctionView, KeysAndWheelReachAnyPrice) {
    Playground ground;
    Guest& ann = trader(ground, "Ann", 5);
    ann.press(Key('x'));
    begin_draft(ann);
    EXPECT_TRUE(ann.shows("Enter/L: post listing") && !ann.shows("min bid"));
    // The cursor begins on the bid. Forty steps of 10 lead from 100 to 500, and the buyout keeps
    // its factor of 2.
    for (int i = 0; i < 40; ++i) ann.press(Key::right);
    EXPECT_TRUE(ann.shows("Draft: 1x Potion  Bid: 500  Buyout: 1000"));
    // Down to the buyout and one step left to x1, then up past the bid to the quantity and two
    // steps right, from 1 to 3.
    for (const Key key : {Key::down, Key::left, Key::up, Key::up, Key::right, Key::right}) ann.press(key);
    EXPECT_TRUE(ann.shows("Draft: 3x Potion  Bid: 500  Buyout: 500"));
    ann.point(on_slider(ann, "BID:", 0.5));
    // Forty notches of 10 bring 500 to 100, and three of 1 bring it to 97; the buyout follows at
    // x1.
    ann.wheel(-43);
    ann.press(Key('l'));
    EXPECT_TRUE(ann.shows("3x Potion  BID:97  BUY:97") && ann.shows("Enter/B: min bid"));
}

TEST(AuctionView, WhatTheServerRefusesStaysInTheBag) {
    Playground ground;
    Guest& ann = trader(ground, "Ann", 5);
    ann.open_menu("AUCTION");
    lists(ann, 3, 100, 50);
    EXPECT_TRUE(ann.shows("Error: buyout must be >= starting_bid"));
    EXPECT_EQ(potions_of(ann), 5);
    ann.log_in_again();
    EXPECT_EQ(potions_of(ann), 5);
}

TEST(AuctionView, ADraftFollowsTheBagAndWithoutOneReturnBids) {
    Playground ground;
    Guest &ann = trader(ground, "Ann", 5), &bob = trader(ground, "Bob", 1);
    lists(bob, 1, 50, 90);
    ann.press(Key('x'));
    begin_draft(ann);
    // With a draft open, B and P must not bid on Bob's listing.
    for (const Key key : {Key('b'), Key('p'), Key::backspace}) ann.press(key);
    EXPECT_TRUE(ann.shows("Listing cancelled.") && !ann.shows("Draft:"));
    ann.key_down(Key::enter);
    ann.key_repeats(Key::enter);
    ann.key_up(Key::enter);
    ann.frame();
    // Kept in a variable because sent hands out a packet once: asked again it would give what went
    // out since.
    const auto bids = ann.sent("auction_bid");
    ASSERT_THAT(bids, SizeIs(1));
    EXPECT_EQ(bids[0].at("amount"), 50);
    EXPECT_THAT(ann.sent("auction_list"), IsEmpty());

    begin_draft(ann);
    const Point far_end = on_slider(ann, "QTY:", 0.99);
    // A drag that doesn't move is a plain press: 1 + 0.99 * 4 is nearest to 5.
    ann.drag(far_end, far_end);
    EXPECT_TRUE(ann.shows("Draft: 5x Potion"));
    // Three of the five leave the bag behind the draft's back, so it shrinks to the two that
    // remain; when they go too, it closes.
    lists(ann, 3, 10, nullptr);
    EXPECT_TRUE(ann.shows("Draft: 2x Potion"));
    lists(ann, 2, 10, nullptr);
    EXPECT_FALSE(ann.shows("Draft:"));
}

TEST(AuctionView, NobodySellsWhatHeDidNotChoose) {
    Playground ground;
    Guest& ann = trader(ground, "Ann", 5);
    ann.net().change_character([](Player& her) { her.inventory.add(*find_item("Crystal Staff")); });
    ann.open_menu("AUCTION");
    ann.press(Key('l'));
    EXPECT_TRUE(ann.shows("Draft: 1x Potion"));
    // Leaving the view drops the draft, so Enter on return can't post it.
    ann.click("STATUS");
    ann.click("AUCTION");
    ann.press(Key::enter);
    EXPECT_THAT(ann.sent("auction_list"), IsEmpty());

    // However the bag's cursor got there, and from the bag itself.
    ann.click("INVENTORY");
    ann.click("Crystal Staff x1");
    ann.press(Key('n'));
    ann.click("AUCTION");
    EXPECT_TRUE(ann.shows("Selected for listing: Crystal Staff"));
    ann.press(Key('i'));
    ann.press(Key::home);
    ann.press(Key('l'));
    EXPECT_TRUE(ann.shows("Draft: 1x Potion"));
    ann.press(Key::escape);
    EXPECT_TRUE(ann.shows("AUCTION HOUSE") && !ann.shows("Draft:"));
    EXPECT_THAT(ann.sent("auction_list"), IsEmpty());
}

// ---- With whatever one has in one's hands ---------------------------------------------------------------------------

enum class Device { keys, mouse, controller, fingers };

// One story told with four kinds of input; the parameter says which, and does() turns a step into
// a key, a click, a tap or moves of the controller.
class AMarketDay : public testing::TestWithParam<Device> {
protected:
    Guest& join() {
        if (GetParam() == Device::fingers) ground.use_phones({1366, 768});
        return trader(ground, "Ann", 5);
    }
    // By its key, by its button, or by so many steps to that button.
    void does(Key key, const char* button, int steps) {
        switch (GetParam()) {
            case Device::keys:
                return ann.press(key);
            case Device::mouse:
                return ann.click(button);
            case Device::fingers:
                return glass.tap(button);
            case Device::controller:
                for (int i = 0; i < steps; ++i) pad->press(Controller::right);
                return pad->press(Controller::a);
        }
    }

    // ground stands first because join needs it to make ann, and glass needs ann.
    Playground ground;
    Guest& ann = join();
    Touchscreen glass{ann};
    std::optional<Controller> pad;
};
INSTANTIATE_TEST_SUITE_P(With, AMarketDay,
                         testing::Values(Device::keys, Device::mouse, Device::controller, Device::fingers));

TEST_P(AMarketDay, SheListsCancelsBidsAndBuysOut) {
    Guest& bob = trader(ground, "Bob", 2);
    lists(bob, 1, 50, 90);
    lists(bob, 1, 60, 80);
    if (GetParam() == Device::controller) pad.emplace(ann);
    ann.open_menu("AUCTION");

    does(Key('l'), "L: list an item", 2);
    EXPECT_TRUE(ann.shows("Draft: 1x Potion"));
    GetParam() == Device::controller ? pad->press(Controller::b) : does(Key::backspace, "Backspace: cancel", 0);
    EXPECT_TRUE(ann.shows("Listing cancelled."));
    EXPECT_THAT(ann.sent("auction_list"), IsEmpty());
    does(Key('l'), "L: list an item", 2);
    ground.pass(300ms);
    ann.photograph(fmt::format("auction_draft_{}", int(GetParam())));
    does(Key::enter, "Enter/L: post listing", 0);
    EXPECT_THAT(ann.sent("auction_list"), SizeIs(1));
    EXPECT_EQ(potions_of(ann), 4);

    ground.pass(300ms); // or it would be the second half of a double click
    does(Key::enter, "Enter/B: min bid", 0);
    EXPECT_EQ(ann.sent("auction_bid").at(0).at("amount"), 50);
    switch (GetParam()) {
        case Device::controller:
            pad->press(Controller::down);
            break;
        case Device::fingers:
            glass.tap("BID:60");
            break;
        case Device::mouse:
            ann.click("BID:60");
            break;
        case Device::keys:
            ann.press(Key::down);
    }
    does(Key('p'), "P: buyout", 1);
    // A buyout is a bid at the full price. The earlier bid was already handed out, so this one is
    // again at index 0.
    EXPECT_EQ(ann.sent("auction_bid").at(0).at("amount"), 80);
    // Four were left after listing one, and the one bought makes five.
    EXPECT_EQ(potions_of(ann), 5);
}

// Rows from first up to but not including end. Row 9 has the id 9, a bid of 19 and a buyout of
// 509, so a row can be told by its numbers wherever it moves.
json::object snapshot_of(int first, int end) {
    json::array rows;
    for (int i = first; i < end; ++i) {
        rows.push_back({{"auction_id", std::to_string(i)},
                        {"item_id", item_catalogue().at(std::size_t(7 * i)).item->name},
                        {"starting_bid", 10 + i},
                        {"buyout", 500 + i}});
    }
    return {{"type", "auction_snapshot"}, {"auctions", rows}};
}

TEST(AuctionView, TheCursorStaysOnItsListingInALongListThatChanges) {
    Playground ground;
    Guest& ann = trader(ground, "Ann", 5);
    ann.open_menu("AUCTION");
    EXPECT_THAT(ann.sent("auction_snapshot"), SizeIs(1));
    // From here the lists come by hand; the server's own would arrive after the test.
    ann.delay = 1h;
    ann.hears(snapshot_of(0, 25));
    // Up from the first row goes round to the last, 24; twenty rows fit, hence 6-25.
    ann.press(Key::up);
    EXPECT_TRUE(ann.shows("Showing 6-25 of 25"));
    test::expect_tidy(ann, "AUCTION", ROOM.bottom());

    const auto bought_after = [&](const json::object& snapshot) {
        ann.key_down(Key('p')); // in the same frame as the packet
        ann.key_up(Key('p'));
        ann.hears(snapshot);
        ann.hears({{"type", "auction_result"}});
        return ann.sent("auction_bid").at(0).at("auction_id");
    };
    // Now on 23. In the new list it stands at index 20 instead of 23, and the bid must still name
    // it.
    ann.press(Key::up);
    EXPECT_EQ(bought_after(snapshot_of(3, 28)), "23");
    // Whoever wants what has just gone doesn't get its neighbour.
    ann.key_down(Key('p'));
    ann.key_up(Key('p'));
    // This list ends at 9, so 23 is gone and the key must do nothing.
    ann.hears(snapshot_of(3, 10));
    ann.hears({{"type", "auction_result"}});
    EXPECT_THAT(ann.sent("auction_bid"), IsEmpty());

    ann.hears(snapshot_of(0, 25));
    begin_draft(ann);
    ann.point(ann.place_of("BID:19").value().centre());
    ann.photograph("auction");
    EXPECT_TRUE(ann.shows("BID:19") && ann.shows("Draft: 1x Potion"));
    test::expect_tidy(ann, "AUCTION", ROOM.bottom());
}

TEST(AuctionView, DamagedListingsAreShownAsFarAsTheyGo) {
    Playground ground;
    Guest& ann = trader(ground, "Ann", 0);
    ann.open_menu("AUCTION");
    const std::string endless(5000, 'W');
    // The 7 is no object and is dropped; the empty object stays, so four rows make three listings.
    const json::array rows{
        7,
        json::object{},
        {{"item_id", endless}, {"current_bidder", endless}, {"starting_bid", 31}, {"ends_at", 1e300}},
        {{"item_id", "Oak Wand"}, {"item_rarity", "epic"}, {"item_payload", {{"name", "?"}, {"type", 3}}}},
    };
    ann.hears({{"type", "auction_snapshot"}, {"auctions", rows}});
    const auto& listings = ann.net().panels().market.listings;
    ASSERT_THAT(listings, SizeIs(3));
    // The damaged payload gives way to the catalogue's item, while the rarity is kept.
    EXPECT_EQ(listings[2].item, *find_item("Oak Wand"));
    EXPECT_EQ(listings[2].rarity, "epic");
    // The long names are cut short and the far end time stops at 1000000000 s.
    EXPECT_TRUE(ann.shows("...  BID:31  BUY:-  TOP:WWW") && ann.shows("ENDS:1000000000s"));
    test::expect_tidy(ann, "AUCTION", ROOM.bottom());
    ann.point(ann.place_of("Oak Wand").value().centre());
    EXPECT_TRUE(ann.shows("SLOT: WEAPON"));

    ann.hears({{"type", "auction_snapshot"}, {"auctions", nullptr}});
    for (const Key key : {Key::down, Key::enter, Key('p')}) ann.press(key);
    EXPECT_TRUE(ann.shows("No active listings."));
    EXPECT_THAT(ann.sent("auction_bid"), IsEmpty());
    EXPECT_EQ(ground.logged("[MENU]["), 0);
}

} // namespace
} // namespace qm
