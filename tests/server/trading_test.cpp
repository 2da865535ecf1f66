// Trades on real connections, with a server that may die at any moment.
#include <fmt/format.h>
#include <gtest/gtest.h>

#include <csignal>
#include <iostream>

#include "base/settings.h"
#include "characters/stored_bag.h"
#include "tools/play_script.h"

namespace qm {
namespace {

class Trading : public testing::Test {
protected:
    static void SetUpTestSuite() { std::signal(SIGPIPE, SIG_IGN); }
    ServerProcess server_;
};

TEST_F(Trading, TwoPlayersListOutbidAndBuyOut) {
    PlayScript script(server_);
    ASSERT_EQ(script.run(R"(
        Ann joins
        Ben joins
        Ann sends player_update data={"inventory":[{"item":"Potion","quantity":3}]}
        Ann sends auction_list item_id=Potion quantity=2 starting_bid=100 buyout=300
        Ben expects announce message="Ann listed 2x Potion starting at 100 gil"
        Ben sends auction_snapshot
    )"),
              "");
    const json::value id =
        script.person("Ben").expect("auction_snapshot").value().at("auctions").at(0).at("auction_id");
    EXPECT_EQ(script.run(replace_all(R"(
        Ben sends auction_bid auction_id=@ amount=100
        Ben expects auction_result auction.current_bid=111
        Ann sends auction_bid auction_id=@ amount=100
        Ann expects auction_result auction.current_bid=123
        Ben sends auction_bid auction_id=@ amount=500
        Ben expects player_change gold=-300
        Ben expects auction_result auction.status=sold
        Ann expects player_change gold=294
        Ann expects announce message="2x Potion sold for 300 gil (buyout) to Ben"
    )",
                                     "@", write_json(id))),
              "");
}

const std::vector<std::string> TRADERS{"Ann", "Ben", "Cid"};
constexpr std::int64_t PRICE = 50, PAYOUT = 49;
// What each of them has of his own: one piece of everything.
const std::vector<std::string> GEMS[] = {
    {"Copper Ore", "Iron Ore", "Wild Herb", "Oak Log", "Raw Fish", "Silver Ore"},
    {"Copper Ingot", "Iron Ingot", "Silver Ingot", "Gold Ingot", "Steel Ingot", "Gold Ore"},
    {"Leather", "Fur", "Thread", "Wax", "Scale", "Twine"}};

// Everything of value, as the disk has it.
struct Ledger {
    struct Gem {
        std::string owner, auction_id; // empty: it is in his bag
    };
    std::map<std::string, Gem> gems;
    std::map<std::string, std::int64_t> gold;

    explicit Ledger(const fs::path& root) {
        const auto note = [this](const json::value& name, Gem gem) {
            EXPECT_TRUE(gems.emplace(*as_text(name), std::move(gem)).second) << name << " is there twice";
        };
        for (const std::string& trader : TRADERS) {
            const json::value record = parse_json(read_file(root / "players" / (trader + ".json")).value());
            gold[trader] = record.at("gold").as_int64();
            for (const json::value& stack : record.at("inventory").as_array()) {
                EXPECT_EQ(stack.at("quantity"), 1);
                note(stack.at("item").at("name"), {trader, ""});
            }
        }
        const json::value listings = parse_json(read_file(root / "auctions.json").value_or("[]"));
        for (const json::value& listing : listings.as_array()) {
            note(listing.at("item_id"), {*as_text(listing.at("seller_id")), *as_text(listing.at("auction_id"))});
        }
    }
};

void hand_out_gems(ServerProcess& server) {
    for (std::size_t trader = 0; trader < TRADERS.size(); ++trader) {
        json::array bag;
        for (const std::string& gem : GEMS[trader])
            bag.push_back(json::object{{"item", item_or_stub(gem)}, {"quantity", 1}});
        PlayerClient client(server.port(), server.certificate());
        client.join(TRADERS[trader], "secret");
        client.send({{"type", "player_update"}, {"data", json::object{{"gold", 100'000}, {"inventory", bag}}}});
        ASSERT_TRUE(client.expect("player_update", 30s));
    }
    ASSERT_TRUE(server.end(SIGTERM));
    server.start();
}

// Two of the three come, list what they have and buy what is on offer; the server dies in the middle of it.
void trade_until_killed(ServerProcess& server, const Ledger& ledger, std::size_t absent, Random& random) {
    std::map<std::string, PlayerClient> present;
    for (const std::string& trader : TRADERS) {
        if (trader == TRADERS[absent]) continue;
        present.try_emplace(trader, server.port(), server.certificate()).first->second.join(trader, "secret");
    }
    PlayerClient* busy = nullptr;
    for (const auto& [name, gem] : ledger.gems) {
        for (auto& [trader, client] : present) {
            if (gem.auction_id.empty() != (trader == gem.owner)) continue;
            if (gem.auction_id.empty()) {
                client.send({{"type", "auction_list"},
                             {"item_id", name},
                             {"quantity", 1},
                             {"starting_bid", PRICE},
                             {"buyout", PRICE},
                             {"duration_sec", 86'400}});
            } else {
                client.send({{"type", "auction_bid"}, {"auction_id", gem.auction_id}, {"amount", PRICE}});
            }
            busy = &client;
        }
    }
    if (busy) busy->expect("auction_result", 30s);
    std::this_thread::sleep_for(std::chrono::microseconds(random.whole(0, 1 << random.whole(10, 19))));
    server.end(SIGKILL);
}

// QM_KILL_ROUNDS=200 makes it thorough.
TEST_F(Trading, AKilledServerLosesNoItemAndNoCoin) {
    hand_out_gems(server_);
    Random random(11);
    std::int64_t sales = 0, broken_off = 0;
    for (std::int64_t round = int_setting("QM_KILL_ROUNDS", 9); round > 0 && !HasFailure(); --round) {
        const Ledger before(server_.folder());
        trade_until_killed(server_, before, static_cast<std::size_t>(round) % TRADERS.size(), random);
        broken_off += fs::exists(server_.folder() / "unfinished_write.json");
        server_.start();

        const Ledger after(server_.folder());
        ASSERT_EQ(after.gems.size(), before.gems.size());
        std::map<std::string, std::int64_t> due = before.gold;
        for (const auto& [name, gem] : after.gems) {
            const std::string& seller = before.gems.at(name).owner;
            if (gem.owner == seller) continue;
            due[gem.owner] -= PRICE;
            due[seller] += PAYOUT;
            ++sales;
        }
        EXPECT_EQ(after.gold, due);
    }
    EXPECT_GT(sales, 0);
    std::cout << sales << " sales, " << broken_off << " deaths in the middle of a write\n";
}

} // namespace
} // namespace qm
