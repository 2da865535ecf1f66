// No item and no coin is lost or doubled at the auction house, whoever is online and whatever the disk does.
#include "characters/stored_bag.h"
#include "model/item_catalogue.h"
#include "server/table.h"

namespace qm {
namespace {

const json::object RING = find_item("Arcane Ring")->to_dict();

// Ann, Bob and Cid sit at one table with 500 gold each. Ann also has five Arcane Rings, and a Rope
// that is stored as a bare name. What people own is mostly read from the files on the disk, so a
// trade counts only once it is written.
struct Auctions : testing::Test {
    Auctions() { ann.record().set("inventory", json::array{json::object{{"item", RING}, {"quantity", 5}}, "Rope"}); }
    // Two rings from 100 gil, unless the terms replace or add something.
    static json::object offer(json::object terms) {
        json::object packet{
            {"type", "auction_list"}, {"item_id", "arcane_ring"}, {"quantity", 2}, {"starting_bid", 100}};
        for (const auto& [key, value] : terms) packet[key] = value;
        return packet;
    }
    static json::object bid(const std::string& id, json::value amount) {
        return {{"type", "auction_bid"}, {"auction_id", id}, {"amount", std::move(amount)}};
    }
    // Meant for offers that are accepted. A refusal is answered with auction_error, so the id read
    // here would not belong to a new listing.
    std::string lists(json::object terms = {}) {
        ann.says(offer(std::move(terms)));
        return text_or(ann.last("auction_result").at("auction").as_object(), "auction_id", "");
    }
    // To the next tick of the house.
    void pass(std::chrono::seconds time) {
        // The jump alone runs nothing; the 100 ms after it let the server work at the new time.
        table.now = table.now + time;
        table.pass(100ms);
    }
    fs::path file_of(const std::string& name) const { return table.folder / "players" / (name + ".json"); }
    json::value stored(const fs::path& file) const { return parse_json(read_file(file).value()); }
    // Gold and rings, as the disk has them.
    using Wealth = std::pair<std::int64_t, std::int64_t>;
    Wealth wealth(const std::string& name) const {
        const json::value record = stored(file_of(name));
        return {record.at("gold").as_int64(), count_in_bag(record.at("inventory").as_array(), "Arcane Ring")};
    }
    std::size_t stored_listings() const { return stored(table.folder / "auctions.json").as_array().size(); }

    Table table;
    // These join while the fixture is being built, so table must be declared before them.
    Seat &ann = table.join("Ann"), &bob = table.join("Bob"), &cid = table.join("Cid");
};

TEST_F(Auctions, TheHighestBidderBuysWhatWasTakenFromTheBag) {
    // The Crown and its rarity are only claimed by the packet: the listing shows the ring from the
    // bag, which is rare. The 5 seconds are raised as well, for a bid after 25 seconds still
    // counts and the sale comes by the 31st.
    const std::string id = lists({{"item_payload", {{"name", "Crown"}}}, {"rarity", "epic"}, {"duration_sec", 5}});
    EXPECT_EQ(wealth("Ann"), Wealth(500, 3));
    cid.says({{"type", "auction_snapshot"}});
    const json::value listing = cid.last("auction_snapshot").at("auctions").at(0);
    EXPECT_EQ(listing.at("item_payload"), RING);
    EXPECT_EQ(listing.at("rarity"), "rare");

    // A bid that is too low is raised to the least that counts, a tenth and one more than the
    // present price: 100 + 10 + 1 = 111.
    cid.says(bid(id, 1));
    EXPECT_EQ(cid.last("auction_result").at("auction").at("current_bid"), 111);
    pass(25s);
    // 112 is too low again and becomes 111 + 11 + 1 = 123, which leaves Bob 377. He goes before
    // the sale, so the rings must reach him through his file.
    bob.says(bid(id, 112));
    bob.leaves();
    pass(6s);
    EXPECT_EQ(cid.last("auction_result").at("auction").at("status"), "sold");
    // The house keeps 2 of every 100 gil, rounded down: of 123 it takes 2, and Ann gets 121.
    EXPECT_EQ(wealth("Ann"), Wealth(621, 3));
    EXPECT_EQ(wealth("Bob"), Wealth(377, 2));
    EXPECT_EQ(wealth("Cid"), Wealth(500, 0));
    EXPECT_EQ(stored(file_of("Bob")).at("inventory").as_array().back().at("item"), RING);
    EXPECT_EQ(stored_listings(), 0U);
}

TEST_F(Auctions, OfTwoWhoBuyOutAtOnceOneGetsIt) {
    const std::string id = lists({{"buyout", 300}});
    ann.leaves();
    // Both packets are handed in before settle() lets the server finish, so the second comes while
    // the first trade may still be under way.
    for (Seat* seat : {&bob, &cid}) table.reception->received(seat->id, write_json(bid(id, 500)), table.now);
    table.settle();
    EXPECT_EQ(bob.heard("auction_result").size() + cid.heard("auction_result").size(), 1U);
    // Either may win. The winner bid 500 but pays the buyout of 300, and the other keeps
    // everything.
    EXPECT_THAT((std::vector{wealth("Bob"), wealth("Cid")}),
                testing::UnorderedElementsAre(Wealth(200, 2), Wealth(500, 0)));
    // 300 less the fee of 6, paid to Ann although she has left.
    EXPECT_EQ(wealth("Ann"), Wealth(794, 3));
    // Nobody may be kept waiting by a trade that is over, neither the winner nor the loser.
    EXPECT_TRUE(table.reception->may_speak(bob.id) && table.reception->may_speak(cid.id));
}

TEST_F(Auctions, ASellerWhoBuysHisOwnOnlyPaysTheFee) {
    // The 200 go from Ann to Ann, and the fee of 4 is all that she loses. Without a duration_sec
    // the listing ends after 600 seconds, so 601 are enough.
    ann.says(bid(lists(), 200));
    ann.leaves();
    pass(601s);
    EXPECT_EQ(wealth("Ann"), Wealth(496, 5));
}

TEST_F(Auctions, WhatIsRefusedChangesNothing) {
    const std::string cheap = lists({{"quantity", 1}}), dear = lists({{"quantity", 1}, {"starting_bid", 480}});
    // Makes Ann the highest bidder on cheap, which the last of the cases needs.
    ann.says(bid(cheap, 1));
    const json::object godsword{
        {"name", "Godsword"}, {"type", "equipment"}, {"effect", 9}, {"bonus", {{"STR", 99'999}}}};
    ann.record().edit_array("inventory").push_back(godsword);
    // Where two things are wrong, the quantity is complained about before the price. Three rings
    // are left, so 4 are too many. On dear even a bid of 1 is refused, because it would be raised
    // to 480 + 48 + 1 = 529 and she has 500.
    const std::pair<json::object, const char*> cases[] = {
        {offer({{"quantity", 0}, {"starting_bid", 0}}), "quantity must be > 0"},
        {offer({{"quantity", 4}, {"starting_bid", 0}}), "Not enough quantity to list"},
        {offer({{"item_id", "Godsword"}, {"quantity", 1}}), "That isn't in the auction house's catalogue."},
        {offer({{"starting_bid", 0}}), "starting_bid must be > 0"},
        {offer({{"buyout", 99}}), "buyout must be >= starting_bid"},
        {offer({{"buyout", "much"}}), "buyout must be a number"},
        {bid(dear, 501), "Not enough gil for that bid."},
        {bid(dear, 1), "Not enough gil for that bid."},
        {bid(dear, 0), "bid must be > 0"},
        {bid("nothing", 5), "'auction not found'"},
        {bid(cheap, 200), "you are already the highest bidder"},
    };
    // Her whole record and the list that everybody sees, as text, so that any change shows.
    const auto state = [&] { return ann.record().to_text() + table.server->auctions.snapshot().line; };
    const std::string before = state();
    bob.clear();
    for (const auto& [packet, refusal] : cases) {
        ann.clear();
        ann.says(packet);
        EXPECT_EQ(ann.last("auction_error")["message"], refusal);
        EXPECT_TRUE(state() == before) << refusal;
    }
    EXPECT_TRUE(bob.heard().empty());
    // The clock moves but the house gets no tick: the listing is still there, and its time alone
    // must refuse the bid.
    table.now = table.now + 600s;
    bob.says(bid(cheap, 200));
    EXPECT_EQ(bob.last("auction_error")["message"], "auction already ended");
}

TEST_F(Auctions, WhoCannotPayBuysNothing) {
    bob.says(bid(lists(), 400));
    cid.says(bid(lists(), 400));
    // A bid puts no gold aside. Bob can still spend his, and here he is one coin short of his 400.
    bob.says({{"type", "player_update"}, {"data", json::object{{"gold", 399}}}});
    cid.leaves();
    fs::remove(file_of("Cid"));
    // Takes away the news of the listings themselves, so that any announcement left would be one
    // of a sale.
    ann.clear();
    pass(601s);
    EXPECT_EQ(wealth("Ann"), Wealth(500, 5));
    EXPECT_EQ(wealth("Bob"), Wealth(399, 0));
    EXPECT_TRUE(ann.heard("announce").empty());
    // The failed sale must not make a new record for somebody who has none.
    EXPECT_FALSE(fs::exists(file_of("Cid")));
}

TEST_F(Auctions, WhenTheHighestBiddersCantPayTheNextOneBuys) {
    const std::string id = lists({{"duration_sec", 30}});
    Seat& dan = table.join("Dan");
    // Each bids the least that counts: Cid 111, Bob 123, Dan 136. Then Bob goes to 450, and in the
    // end neither he nor Dan can pay. Bob could still pay his earlier 123, but that no longer
    // counts, and the rings go to Cid for 111.
    for (Seat* bidder : {&cid, &bob, &dan}) bidder->says(bid(id, 1));
    bob.says(bid(id, 450));
    EXPECT_FALSE(contains(table.server->auctions.snapshot().line, "Cid")) << "who was outbid is nobody's business";
    bob.says({{"type", "player_update"}, {"data", json::object{{"gold", 449}}}});
    dan.says({{"type", "player_update"}, {"data", json::object{{"gold", 10}}}});
    pass(1s);
    // The bids below the highest must come through the restart too, or there would be nobody to
    // fall back on.
    table.start();
    pass(31s);
    for (int bidders = 0; bidders < 3; ++bidders) pass(6s);
    EXPECT_EQ(wealth("Ann"), Wealth(609, 3));
    EXPECT_EQ(wealth("Bob"), Wealth(449, 0));
    EXPECT_EQ(wealth("Cid"), Wealth(389, 2));
    EXPECT_EQ(stored_listings(), 0U);
}

TEST_F(Auctions, WhoeverHasAskedForTheListingsHearsOfEachThatChanges) {
    for (int listing = 0; listing < 3; ++listing) lists({{"quantity", 1}, {"buyout", 300}, {"duration_sec", 3'600}});
    bob.says({{"type", "auction_snapshot"}});
    const json::array shown = bob.last("auction_snapshot").at("auctions").as_array();
    // Gives what Bob has heard since the last call, as in "active 200", and empties his seat, so
    // that each check sees only its own changes.
    const auto news = [&] {
        std::vector<std::string> changes;
        for (const json::object& packet : bob.heard("auction_result")) {
            const json::object& listing = packet.at("auction").as_object();
            EXPECT_EQ(packet.at("status"), "changed");
            EXPECT_LT(written_size(packet), 700U) << "one change costs what one listing costs";
            changes.push_back(fmt::format("{} {}", text_or(listing, "status", ""), int_or(listing, "current_bid", -1)));
        }
        bob.clear();
        return changes;
    };
    bob.clear();
    // Leaves 20 minutes of the hour. No tick comes with it.
    table.now = table.now + 40min;
    const auto id = [&](std::size_t listing) { return *as_text(shown.at(listing).at("auction_id")); };
    cid.says(bid(id(0), 200));
    EXPECT_THAT(news(), testing::ElementsAre("active 200"));
    // 300 is the buyout, so this one is sold at once. Together with the bid of 200 it takes
    // exactly Cid's 500.
    cid.says(bid(id(1), 300));
    EXPECT_THAT(news(), testing::ElementsAre("sold 300"));
    // The hour is over: the first goes to Cid for his 200, and the third ends without a bid.
    pass(20min);
    EXPECT_THAT(news(), testing::ElementsAre("sold 200", "expired 0"));
    lists({{"quantity", 1}});
    EXPECT_THAT(news(), testing::ElementsAre("active 0"));
    EXPECT_TRUE(ann.heard("auction_snapshot").empty()) << "she has never asked";

    bob.leaves();
    // A change after Bob has gone must not find him among the viewers any more.
    lists({{"quantity", 1}});
    EXPECT_TRUE(table.server->auctions.viewers.empty());
}

TEST_F(Auctions, NobodyBindsHimselfToMoreThanHisScreenShowed) {
    const std::string id = lists();
    bob.says(bid(id, 200));
    json::object offer = bid(id, 101);
    // The packet tells what the bidder saw. He saw no bid while Bob's 200 stands, so his 101 is
    // refused and not raised above it.
    offer["current_bid"] = 0; // he reads the starting bid
    cid.says(offer);
    EXPECT_EQ(cid.last("auction_error")["message"], "The highest bid is 200 gil by now.");
    EXPECT_EQ(table.server->auctions.find(id)->current_bidder, "Bob");
    // Now he has seen the 200, and the same 101 may be raised to 200 + 20 + 1 = 221.
    offer["current_bid"] = 200;
    cid.says(offer);
    EXPECT_EQ(table.server->auctions.find(id)->current_bid, 221);
}

// The wall clock of a small machine may be days off for a moment, or until it has heard the right time.
TEST_F(Auctions, AWrongClockMakesNoListingLongerOrShorter) {
    const std::string id = lists({{"duration_sec", 3'600}});
    bob.says({{"type", "auction_snapshot"}});
    const auto left = [&] {
        cid.says({{"type", "auction_snapshot"}});
        // ends_at is told as a time of the wall clock, so after a jump it has to be told anew for
        // the seconds left to stay the same.
        return cid.last("auction_snapshot").at("auctions").at(0).at("ends_at").as_double() - table.now.seconds();
    };
    for (const auto jump : {48h, -96h, 48h}) {
        // Only the wall clock jumps. The tick, by which listings end, goes on evenly; three rounds
        // of about 6 seconds stay within the 20 that are allowed below.
        table.now.wall += jump;
        pass(6s);
        EXPECT_NEAR(left(), 3'600, 20) << jump.count();
        EXPECT_FALSE(bob.heard("auction_snapshot").empty()) << "his screen counts the seconds down";
        bob.clear();
    }
    cid.says(bid(id, 200));
    EXPECT_TRUE(table.server->auctions.is_active(id));

    // The time left must also outlast a restart with a clock that is ten days behind: an hour
    // later the sale is made, and Cid has paid his 200.
    table.now.wall -= 240h;
    table.start();
    table.now = table.now + 3'600s;
    pass(6s);
    EXPECT_EQ(wealth("Cid"), Wealth(300, 2));
}

TEST_F(Auctions, TwoNetworksDontFillTheHouseAndASchoolFindsRoom) {
    // Puts in listings from one address, 20 for each seller, until the house has no room or all
    // sellers are done, and tells how many went in. It goes straight to the house, without packets
    // or bags.
    const auto fill = [&](const std::string& address, const json::object& item, int sellers) {
        int listed = 0;
        for (; listed < sellers * 20; ++listed) {
            Listing listing;
            listing.auction_id = fmt::format("{} {}", address, listed);
            listing.seller_id = fmt::format("Seller{}", listed / 20);
            listing.address = address;
            listing.item = item;
            listing.quantity = listing.starting_bid = 1;
            listing.ends = table.now.tick + 24h;
            if (!table.server->auctions.has_room_for(listing)) break;
            table.server->auctions.keep(listing);
        }
        return listed;
    };
    EXPECT_EQ(fill("10.0.0.1", find_item("Crystal Staff")->to_dict(), 30), 600)
        << "a school, with all that it may list";
    // With 900 characters more in each listing, two addresses with 40 sellers each try for 800
    // apiece. Neither may get that far, and a fourth address must still find room for more than 60
    // of its 100.
    json::object rock{{"name", "Rock"}, {"type", "material"}, {"words", std::string(900, 'x')}};
    for (const char* address : {"10.0.0.2", "10.0.0.3"}) EXPECT_LT(fill(address, rock, 40), 800);
    EXPECT_GT(fill("10.0.0.4", find_item("Potion")->to_dict(), 5), 60);
}

TEST_F(Auctions, WhatIsOnOfferIsNamedByWhatItsBuyerGets) {
    const char* const glove = "Vanguard Gauntlets";
    // A Wax that calls itself a glove in every field but its name, with a price and a bonus of its
    // own making. The listing must show the Wax of the catalogue and nothing of the rest.
    const json::object wax{{"name", "Wax"},
                           {"id", glove},
                           {"item_id", glove},
                           {"type", "equipment"},
                           {"effect", 0},
                           {"price", 9e9},
                           {"rarity", "legendary"},
                           {"bonus", {{"STR", 99'999}}},
                           {"item", item_or_stub(glove)}};
    // The glove's name stands once only inside the item and once on the stack around it as well.
    for (json::object stack : {json::object{{"item", wax}}, json::object{{"name", glove}, {"item", wax}}}) {
        stack["quantity"] = 1;
        ann.record().set("inventory", json::array{stack});
        ann.clear();
        lists({{"item_id", glove}, {"quantity", 1}});
        const json::value listing = ann.last("auction_result").at("auction");
        EXPECT_EQ(listing.at("item_id"), "Wax");
        EXPECT_EQ(listing.at("item_payload"), find_item("Wax")->to_dict());
        EXPECT_FALSE(contains(write_json(listing), glove)) << "his client might show that in place of the wax";
    }
}

// Old records, and those of other programs, only name what is in the bag.
TEST_F(Auctions, EverythingOfTheCatalogueIsSoldUnderEachOfItsNames) {
    for (const CatalogueEntry& entry : item_catalogue()) {
        const json::object item = entry.item->to_dict();
        EXPECT_LT(written_size(item), 1'000U) << entry.key << " can be sold by the score";
        // The four ways in which a bag may hold one thing: a bare key, a key with a quantity that
        // is a fraction type, a whole item with a quantity, and a bare item.
        for (const json::value& stack : {json::value(entry.key), json::value{{"item", entry.key}, {"quantity", 1.0}},
                                         json::value{{"item", item}, {"quantity", 1}}, json::value(item)}) {
            ann.record().set("inventory", json::array{stack});
            const std::string id = lists({{"item_id", entry.item->name}, {"quantity", 1}});
            const Listing* listing = table.server->auctions.find(id);
            ASSERT_TRUE(listing) << write_json(stack);
            EXPECT_EQ(listing->item, item);
            // The last piece takes its stack along; no stack of 0 stays behind.
            EXPECT_TRUE(ann.record().find("inventory")->as_array().empty()) << write_json(stack);
            // Makes room again, since one seller may have only 20 listings and the catalogue goes
            // through Ann's hands.
            table.server->auctions.remove(id);
        }
    }
}

TEST_F(Auctions, WhoeverLooksAgainAndAgainCanStillPlay) {
    Listing tome;
    tome.auction_id = "tome";
    tome.seller_id = "Ann";
    tome.item = {{"name", std::string(450'000, 'x')}}; // which is told twice
    tome.quantity = tome.starting_bid = 1;
    tome.ends = table.now.tick + 600s;
    table.server->auctions.keep(tome);
    // One look each second, and every answer holds the 450,000 characters twice. Bob must get all
    // six and still be heard afterwards.
    for (int look = 0; look < 6; ++look, table.pass(1s)) bob.says({{"type", "auction_snapshot"}});
    EXPECT_EQ(bob.heard("auction_snapshot").size(), 6U);
    EXPECT_TRUE(table.reception->may_speak(bob.id));
}

TEST_F(Auctions, AllListingsTravelInOneLine) {
    Listing large;
    large.item = {{"name", std::string(1'000'000, 'x')}};
    EXPECT_FALSE(table.server->auctions.has_room_for(large));
}

TEST_F(Auctions, ACrowdThatBidsWhatItDoesNotHaveDrivesNobodyOut) {
    Listing listing;
    listing.starting_bid = 100;
    listing.take_bid("Cid", listing.bid_for(100));
    // None of the 200 has to show any gold here. However many of them the listing remembers, Cid's
    // earlier bid must not be pushed out.
    for (int other = 0; other < 200; ++other) listing.take_bid("Eve" + std::to_string(other), listing.bid_for(1));
    // Drops one bid after another until there is no lower one to fall back on.
    while (listing.drop_highest_bid()) {
    }
    EXPECT_EQ(listing.current_bidder, "Cid");
}

TEST_F(Auctions, NobodyTakesMoreThanHisPlaces) {
    ann.record().set("inventory", json::array{json::object{{"item", RING}, {"quantity", 50}}});
    // Twenty listings of one ring leave 30 of the 50, and the next offer is refused without taking
    // another.
    for (int listing = 0; listing < 20; ++listing) lists({{"quantity", 1}});
    ann.says(offer({{"quantity", 1}}));
    EXPECT_EQ(ann.last("auction_error")["message"], "You have 20 listings already.");
    EXPECT_EQ(wealth("Ann"), Wealth(500, 30));

    // Neither does a bidder who outbids himself from two accounts.
    const json::value on_show = parse_json(table.server->auctions.snapshot().line);
    const std::string id = as_text(on_show.at("auctions").at(0).at("auction_id")).value();
    // Thirty bids, each a tenth and one above the last, climb past 2,000, more than the 500 that
    // both began with.
    for (Seat* one : {&ann, &bob}) one->record().set("gold", 1'000'000);
    cid.says(bid(id, 1));
    for (int round = 0; round < 15; ++round) {
        for (Seat* one : {&ann, &bob}) one->says(bid(id, 1));
    }
    // The lowest bid stands in front. Ann and Bob have pushed each other up 30 times, and Cid's
    // must still be there.
    EXPECT_EQ(table.server->auctions.find(id)->outbid.front().bidder, "Cid");
}

TEST_F(Auctions, OnePlayerHasFiveBannersAtOnce) {
    const auto news = [this] {
        std::vector<std::string> lines;
        for (const json::object& banner : cid.heard("announce")) lines.push_back(text_or(banner, "message", ""));
        cid.clear();
        return lines;
    };
    const json::object ore{{"item_id", "iron_ore"}, {"quantity", 1}, {"buyout", 100}};
    // Nine pieces are enough for the eight listings made here.
    ann.record().set("inventory", json::array{json::object{{"item", "Iron Ore"}, {"quantity", 9}}});
    const std::string id = lists(ore);
    EXPECT_THAT(news(), testing::ElementsAre("Ann listed 1x Iron Ore starting at 100 gil"));
    bob.says(bid(id, 100));
    EXPECT_THAT(news(), testing::ElementsAre("1x Iron Ore sold for 100 gil (buyout) to Bob"));
    for (int listing = 0; listing < 6; ++listing) lists(ore);
    // The first listing used one of Ann's five, so only four of these six are announced. The sale
    // in between did not count against her.
    EXPECT_THAT(news(), testing::SizeIs(4));
    // A minute goes by first, so that the silence comes from the mute and not from the five that
    // were used up.
    table.now = table.now + 60s;
    ann.record().set("muted", true);
    lists(ore);
    EXPECT_THAT(news(), testing::IsEmpty());
}

TEST_F(Auctions, ASaleWaitsOverARestartForARecordThatIsCutInHalf) {
    const std::string id = lists({{"buyout", 300}});
    bob.says(bid(id, 200));
    ann.leaves();
    const std::string whole = read_file(file_of("Ann")).value(), half = whole.substr(0, whole.size() / 2);
    // Half a record can't be read, so Ann can't be paid. Cid's buyout must fail at once with an
    // error, and Bob's 200 stay the highest bid.
    write_atomically(file_of("Ann"), half);
    cid.says(bid(id, 300));
    EXPECT_EQ(cid.heard("auction_error").size(), 1U);

    table.now = table.now + 1h;
    table.start();
    pass(6s);
    Seat& viewer = table.join("Dan");
    viewer.says({{"type", "auction_snapshot"}});
    // The listing has ended and is no longer shown, but its sale is still owed.
    EXPECT_TRUE(viewer.last("auction_snapshot").at("auctions").as_array().empty());
    // The damaged file is left just as it is, so that somebody can still mend it, and Bob has not
    // paid yet.
    EXPECT_EQ(read_file(file_of("Ann")), half);
    EXPECT_EQ(wealth("Bob"), Wealth(500, 0));

    write_atomically(file_of("Ann"), whole);
    pass(6s);
    // With the whole record back the sale goes through: Ann gets 200 less 4, and Bob pays his 200.
    EXPECT_EQ(wealth("Ann"), Wealth(696, 3));
    EXPECT_EQ(wealth("Bob"), Wealth(300, 2));
}

// A folder in a file's place makes its write fail, as a full disk does.
TEST_F(Auctions, AWriteThatBreaksOffIsFinishedLaterOrAtTheNextStart) {
    const std::string first = lists({{"buyout", 100}}), second = lists({{"buyout", 100}});
    const auto block = [](const fs::path& file) {
        fs::remove(file);
        fs::create_directory(file);
    };
    block(table.folder / "unfinished_write.json");
    bob.says(bid(first, 100));
    // The trade leaves Bob 400 in memory, and his next report makes it 401. That newer state must
    // not reach the disk before the trade, or he would have paid without getting his rings.
    bob.says({{"type", "player_update"}, {"data", json::object{{"gold", 401}}}});
    pass(6s);
    EXPECT_EQ(wealth("Bob"), Wealth(500, 0)) << "a newer state has overtaken the trade";
    fs::remove(table.folder / "unfinished_write.json");
    pass(6s);
    EXPECT_EQ(wealth("Bob"), Wealth(401, 2));
    EXPECT_EQ(stored_listings(), 1U);

    // Now the note of the unfinished write can be made, but Cid's own file can't. The next start
    // must finish the trade from that note.
    block(file_of("Cid"));
    cid.says(bid(second, 100));
    fs::remove(file_of("Cid"));
    table.start();
    // Two sales of 100, each less 2, make 696, and four of the five rings are gone.
    EXPECT_EQ(wealth("Ann"), Wealth(696, 1));
    EXPECT_EQ(wealth("Cid"), Wealth(400, 2));
    EXPECT_EQ(stored_listings(), 0U);
    EXPECT_FALSE(fs::exists(table.folder / "unfinished_write.json"));
}

TEST_F(Auctions, ADamagedTableStopsTheStart) {
    // Broken JSON, an object in place of the list, and a listing without most of its fields. Each
    // must stop the start, as going on with an empty house would lose what people have on offer.
    for (const char* text : {"[{", "{}", R"([{"auction_id":"a"}])"}) {
        write_atomically(table.folder / "auctions.json", text);
        EXPECT_THROW(table.start(), JsonError) << text;
    }
}

} // namespace
} // namespace qm
