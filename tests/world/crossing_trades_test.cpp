// Clients on slow lines report what they spend and find, while the server pays, takes and gives.
#include <set>

#include "characters/stored_bag.h"
#include "model/item_catalogue.h"
#include "server/handlers/quests.h"
#include "world/small_town.h"
#include "world/village.h"

namespace qm {
namespace {

// A buyer pays 100 and the seller gets 98 of it; a finished quest brings 25.
constexpr std::int64_t PRICE = 100, PAYOUT = 98, BOUNTY = 25;

// A player, and the sum of all that happened to him.
struct Trader {
    Villager& who;
    // Holds the start and what the player spent or found himself. Trades, gifts and bounties
    // aren't added here but in expect_record.
    std::int64_t gold = 50'000, ore = 2'000;

    // The stack must exist, as the result of the search is used unchecked. 2'000 pieces see to
    // that: 150 turns cost at most 300 in reports and 450 in sales.
    StackedItem& stack() {
        auto& stacks = who.me->inventory.stacks;
        return *std::find_if(stacks.begin(), stacks.end(), [](const auto& one) { return one.item.name == "Iron Ore"; });
    }
    void spends_or_finds(Random& random) {
        const std::int64_t coins = random.whole(-9, 9), pieces = random.whole(-2, 2);
        // The sum and the client change by the same amounts, which may be negative or zero, before
        // the client reports its new totals.
        gold += coins;
        ore += pieces;
        who.me->gold += coins;
        stack().quantity += pieces;
        who.net.report_progress(ReportParts::everything());
    }
    void earns_bounty(Table& table) {
        who.seat.says({{"type", "quest_accept"}, {"quest_id", "rep_slime_cleaner"}});
        // The kills are credited in the server's own record at once, while the turn-in goes out
        // over the slow line and crosses the reports.
        credit_kills(*table.server, who.seat.record(), {{"Slime", 10}}, table.now);
        who.net.send({{"type", "quest_turnin"}, {"quest_id", "rep_slime_cleaner"}});
    }
    void expect_record(const json::object& record, std::int64_t more_gold, std::int64_t more_ore) {
        // The number of bounties is read from the record and not from the calls made. More than
        // three are asked for, so that the sum below really has some in it.
        const std::int64_t bounties = int_or(record.at("quests").at("completed").as_object(), "rep_slime_cleaner", 0);
        EXPECT_GT(bounties, 3);
        EXPECT_EQ(record.at("gold"), gold + more_gold + bounties * BOUNTY);
        EXPECT_EQ(count_in_bag(record.at("inventory").as_array(), "Iron Ore"), ore + more_ore);
    }
};

struct CrossingTrades : testing::Test {
    CrossingTrades() {
        set_log_sink([](std::string_view) {});
        write_below(data, "maps/wendlemoor.json",
                    map_text("wendlemoor", std::vector<std::string>(20, std::string(20, '.'))));
    }
    ~CrossingTrades() override {
        set_log_sink({});
        fs::remove_all(data);
    }
    // Members are set up before the constructor's body runs, so the path is there when the map is
    // written below it.
    const fs::path data = small_town_data();
};

TEST_F(CrossingTrades, ClientRecordAndTheSumOfAllThatHappenedAgree) {
    ServerSettings settings;
    settings.gm_ids = "Ben";
    Village village(data, settings);
    Trader ann{village.add("Ann")}, ben{village.add("Ben")};
    for (Trader* one : {&ann, &ben}) {
        one->who.me->gold = one->gold;
        one->who.me->inventory.add(*find_item("Iron Ore"), one->ore);
        // Both sides start from the same totals, because this report goes out before the line is
        // made slow.
        one->who.net.report_progress(ReportParts::everything());
        one->who.delay = 180ms;
        one->who.jitter = 80ms;
    }
    // Ann sells, Ben buys.
    std::int64_t listed = 0, bought = 0, given = 0;
    std::set<std::string> bid_on;
    const auto buy_all = [&] {
        for (const AuctionRow& listing : ben.who.net.panels().market.listings) {
            // A listing can still be in the panel while the bid for it is on its way; the set
            // keeps Ben from bidding and counting twice.
            if (!bid_on.insert(listing.auction_id).second) continue;
            ben.who.net.send({{"type", "auction_bid"}, {"auction_id", listing.auction_id}, {"amount", PRICE}});
            ++bought;
        }
        ben.who.net.send({{"type", "auction_snapshot"}});
    };
    Random random(3);
    // A turn lasts 50 ms and a message about 180, so several turns' reports and payments are under
    // way at the same time.
    for (int turn = 0; turn < 150; ++turn) {
        for (Trader* one : {&ann, &ben}) {
            if (random.chance(0.6)) one->spends_or_finds(random);
            if (random.chance(0.1)) one->earns_bounty(village.table);
        }
        if (random.chance(0.2)) {
            ann.who.net.send({{"type", "auction_list"},
                              {"item_id", "Iron Ore"},
                              {"quantity", 3},
                              {"starting_bid", PRICE},
                              {"buyout", PRICE}});
            ++listed;
        }
        if (random.chance(0.1)) {
            ben.who.net.send({{"type", "command"}, {"text", "/give Ann iron_ore 2"}});
            given += 2;
        }
        buy_all();
        village.pass(50ms);
    }
    // Gives the last messages time to arrive and goes on buying, since the sums below hold when
    // every listing has been bought.
    village.pass(2s, buy_all);
    ASSERT_EQ(bought, listed);
    for (Trader* one : {&ann, &ben}) {
        const PlayerRecord& record = one->who.seat.record();
        EXPECT_EQ(one->who.me->gold, record.whole("gold"));
        EXPECT_EQ(one->stack().quantity, count_in_bag(record.find("inventory")->as_array(), "Iron Ore"));
        EXPECT_EQ(one->who.me->level, record.whole("level"));
        EXPECT_EQ(one->who.me->stats, numbers_of(record.find("stats")->as_object()));
    }
    // With 30 purchases, for example, Ben's record must show 3000 less gold and 90 more ore than
    // his own doings explain. His gifts to Ann take nothing from his bag.
    ben.expect_record(ben.who.seat.record().fields(), -bought * PRICE, bought * 3);

    // Her last report leaves before she can hear of her last reward.
    ann.who.jitter = 0ms;
    const std::int64_t before = ann.who.me->gold;
    ann.earns_bounty(village.table);
    ann.who.net.report_progress(ReportParts::everything());
    // After 180 ms the turn-in and the report are at the server, but news of the reward needs as
    // long again, so Ann leaves at 200 ms without it.
    village.pass(200ms);
    ann.who.seat.leaves();
    EXPECT_EQ(ann.who.me->gold, before);
    const json::value saved = parse_json(read_file(village.table.folder / "players" / "Ann.json").value());
    // Her last report still named the old total, and yet the saved gold keeps the 25: a report
    // mustn't undo what she couldn't know of.
    EXPECT_EQ(saved.at("gold"), before + BOUNTY);
    ann.expect_record(saved.as_object(), bought * PAYOUT, given - listed * 3);
}

} // namespace
} // namespace qm
