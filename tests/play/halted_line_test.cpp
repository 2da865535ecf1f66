// The line stands still while the server trades with a player, who goes on using what he has. Every coin and thing is
// counted afterwards, at him and at everybody else.
#include <fmt/format.h>
#include <gtest/gtest.h>

#include "characters/actions.h"
#include "characters/equipment.h"
#include "characters/snapshot.h"
#include "characters/stored_bag.h"
#include "characters/trade.h"
#include "characters/work.h"
#include "model/item_catalogue.h"
#include "net/network_client.h"
#include "server/handlers/quests.h"
#include "server/table.h"
#include "tools/playground.h"

namespace qm {
namespace {

constexpr std::int64_t BUYOUT = 100;
constexpr auto HELM = "Iron Helm", POTION = "Potion", ORE = "Iron Ore", ROPE = "Twine", QUEST = "rep_slime_cleaner";

using Wealth = Tally; // "gold", and each thing by its name

Wealth wealth_of(const Player& who) {
    Wealth wealth{{"gold", who.gold}};
    for (const StackedItem& stack : who.inventory.stacks) wealth.add(stack.item.name, stack.quantity);
    for (std::size_t slot = 0; slot < GAMEPLAY_SLOT_COUNT; ++slot) {
        if (const auto& worn = who.gear[static_cast<GearSlot>(slot)]) wealth.add(worn->name, 1);
    }
    return wealth;
}

Wealth sum(Wealth one, const Wealth& other, std::int64_t sign = 1) {
    one.add_all(other, sign);
    Wealth rest;
    for (const auto& [name, count] : one) {
        if (count != 0) rest.set(name, count);
    }
    return rest;
}

bool is_possible(const Wealth& wealth) {
    return std::all_of(wealth.begin(), wealth.end(), [](const auto& entry) { return entry.second >= 0; });
}

std::size_t place_of(const Player& player, std::string_view name) {
    const auto& bag = player.inventory.stacks;
    return std::size_t(std::ranges::find(bag, name, [](const StackedItem& one) { return one.item.name; }) -
                       bag.begin());
}

// What she does at her client.
struct Deed {
    const char* name;
    void (*run)(Player& her);
};
const Deed DEEDS[] = {
    {"wears the helm", [](Player& her) { equip_item(her, place_of(her, HELM)); }},
    {"sells the helm", [](Player& her) { sell(her, HELM, 1, Sale::single); }},
    {"drinks the potion", [](Player& her) { use_item(her, place_of(her, POTION)); }},
    {"makes nails",
     [](Player& her) {
         craft(her, "Smithing", {.item = "Nails", .ingredients = {{{ORE}, 1}}});
     }},
    {"buys a candle", [](Player& her) { buy(her, {.name = "Candle", .type = "material", .price = 20}); }},
};

class HaltedLine : public testing::Test {
protected:
    // What the server does for her, and the gold that she has for it.
    struct Service {
        const char* name;
        std::int64_t gold;
        std::function<void()> prepare, ask;
    };

    void offer(Guest& seller, const char* item) {
        seller.net().send({{"type", "auction_list"},
                           {"item_id", item},
                           {"quantity", 1},
                           {"starting_bid", BUYOUT / 2},
                           {"buyout", BUYOUT},
                           {"duration_sec", 30}});
    }
    json::array on_offer() {
        return parse_json(ground.table().server->auctions.snapshot().line).at("auctions").as_array();
    }
    void bid(std::int64_t amount) {
        const json::array listings = on_offer();
        ASSERT_EQ(listings.size(), 1U);
        ann.net().send({{"type", "auction_bid"}, {"auction_id", listings[0].at("auction_id")}, {"amount", amount}});
    }
    void earn_reward() {
        ann.net().send({{"type", "quest_accept"}, {"quest_id", QUEST}});
        ground.pass(1s);
        Table& table = ground.table();
        credit_kills(*table.server, *table.server->players.find("Ann"), {{"Slime", 10}}, table.now);
    }

    void begin_anew(std::int64_t gold) {
        AuctionHouse& house = ground.table().server->auctions;
        while (!house.ended().empty()) house.remove(house.ended().front());
        for (const json::value& row : on_offer()) house.remove(row.at("auction_id").as_string());
        for (Guest* guest : {&ann, &bob}) {
            guest->net().change_character([&](Player& who) {
                if (who.gear[GearSlot::helmet]) unequip_slot(who, GearSlot::helmet);
                who.inventory = {};
                for (const char* item : {HELM, POTION, ORE, ROPE}) who.inventory.add(*item_named(item));
                who.gold = gold;
            });
        }
        ground.pass(1s);
    }
    static std::optional<Item> item_named(const char* name) { return read_item(item_or_stub(name)); }

    // Everything that isn't hers.
    Wealth elsewhere() {
        Wealth wealth = wealth_of(player_from_dict(bob.record()));
        for (const json::value& row : on_offer()) {
            wealth.add(as_text(row.at("item_id")).value(), row.at("quantity").as_int64());
        }
        return wealth;
    }

    // What became of her and of the others. `halt` is when the line halts, counted from her asking.
    struct Outcome {
        Wealth hers, others, deed;
    };
    Outcome play(const Service& service, const Deed* deed, std::chrono::milliseconds halt) {
        begin_anew(service.gold);
        service.prepare();
        ground.pass(1s);
        if (halt <= 0ms) ann.hears_nothing_for(6s);
        service.ask();
        ground.pass(halt);
        if (halt > 0ms) ann.hears_nothing_for(6s);
        Outcome outcome;
        if (deed) {
            const Wealth before = wealth_of(ann.me());
            ann.net().change_character(deed->run);
            outcome.deed = sum(wealth_of(ann.me()), before, -1);
        }
        ground.pass(8s);
        const Player in_record = player_from_dict(ann.record());
        EXPECT_EQ(wealth_of(ann.me()), wealth_of(in_record));
        EXPECT_EQ(ann.me().gear, in_record.gear);
        Tally stats = bare;
        stats.add_all(gear_bonus(in_record.gear));
        EXPECT_EQ(ann.me().stats, stats);
        EXPECT_EQ(in_record.stats, stats);
        outcome.hers = sum(wealth_of(in_record), {});
        outcome.others = elsewhere();
        return outcome;
    }

    // Whatever she did meanwhile counts if she could do it after the service too, and else not at all.
    void expect_fair(const Service& service) {
        const Outcome usual = play(service, nullptr, 0ms);
        int counted = 0, undone = 0;
        for (const Deed& deed : DEEDS) {
            for (const auto halt : {0ms, 100ms, 250ms}) {
                SCOPED_TRACE(
                    fmt::format("{}: {} while the line halts after {} ms", service.name, deed.name, halt.count()));
                const Outcome outcome = play(service, &deed, halt);
                const Wealth both = sum(usual.hers, outcome.deed);
                EXPECT_EQ(outcome.hers, is_possible(both) ? both : usual.hers);
                EXPECT_EQ(outcome.others, usual.others);
                ++(is_possible(both) ? counted : undone);
            }
        }
        EXPECT_GT(counted, 0);
        std::cout << service.name << ": " << counted << " deeds counted, " << undone << " were undone\n";
    }

    Playground ground;
    Guest& ann = ground.join("Ann", [](Player& her) { her.level = 30; });
    Guest& bob = ground.join("Bob", [](Player& him) { him.level = 30; });
    const Tally bare = ann.me().stats;
};

TEST_F(HaltedLine, NothingIsLostOrDoubled) {
    ground.play_unseen(50ms);
    ann.delay = 200ms;
    const auto nothing = [] {};
    const auto bob_offers = [this] { offer(bob, ROPE); };
    const Service services[] = {
        {"she lists the helm", 50, nothing, [this] { offer(ann, HELM); }},
        {"she lists the potion", 50, nothing, [this] { offer(ann, POTION); }},
        {"she lists the ore", 50, nothing, [this] { offer(ann, ORE); }},
        {"she buys out", BUYOUT, bob_offers, [this] { bid(BUYOUT); }},
        {"her bid wins", 60, [&] { bob_offers(), ground.pass(1s), bid(1), ground.pass(28s); }, nothing},
        {"she is paid", 0, [this] { earn_reward(); },
         [this] {
             ann.net().send({{"type", "quest_turnin"}, {"quest_id", QUEST}});
         }},
        {"she rests", 25, nothing,
         [this] {
             ann.net().send({{"type", "inn_rest"}});
         }},
    };
    for (const Service& service : services) expect_fair(service);
}

} // namespace
} // namespace qm
