// The client changes its character while the server does too, and each hears of the other late.
#include <fmt/format.h>
#include <gtest/gtest.h>

#include "characters/equipment.h"
#include "characters/snapshot.h"
#include "model/item_catalogue.h"
#include "net/network_client.h"
#include "server/handlers/quests.h"
#include "server/table.h"
#include "tools/playground.h"

namespace qm {
namespace {

constexpr std::int64_t STOCK = 5'000;
constexpr const char *HELM = "Iron Helm", *QUEST = "rep_slime_cleaner";
constexpr std::int64_t QUEST_GOLD = 25, NIGHT = 25;

// When nothing matches, the result equals stacks.size(), which is no valid index. carried() checks
// for that; the calls in client_does_something() pass it on as it is.
std::size_t place_of(const Player& player, std::string_view name) {
    const auto& bag = player.inventory.stacks;
    return std::size_t(std::find_if(bag.begin(), bag.end(), [&](auto& one) { return one.item.name == name; }) -
                       bag.begin());
}

// Counts the first stack of that name only, and gives 0 when there is none.
std::int64_t carried(const Player& player, std::string_view name) {
    const std::size_t place = place_of(player, name);
    return place < player.inventory.stacks.size() ? player.inventory.stacks[place].quantity : 0;
}

struct Purse {
    std::int64_t gold = STOCK, potions = STOCK;
};

// Two ledgers keep the expected purse. What the client does goes into both at once. What the
// server is asked to do goes into all when it is sent, and into known when its player_change
// arrives. Between the two moments the screen must follow known; at the end everything must equal
// all.
class SlowLine : public testing::Test {
protected:
    SlowLine() {
        // The numbers in a player_change are differences, so they are added and not assigned. The
        // first item is counted as potions without a look at its name, which fits as long as the
        // server's changes here move no other item.
        ann.net().on("player_change", [this](const json::object& change) {
            known.gold += int_or(change, "gold", 0);
            if (const json::array* items = find_array(change, "items")) {
                known.potions += items->at(0).at("quantity").to_number<std::int64_t>();
            }
        });
    }

    void client_does_something() {
        // The draws are made outside the change, so that the ledgers below can book the same
        // values that the change applies.
        const std::int64_t gold = random.whole(-9, 9);
        const bool drinks = random.whole(0, 1), dresses = random.whole(0, 3) == 0;
        ann.net().change_character([&](Player& me) {
            me.gold += gold;
            if (drinks) me.inventory.take_one(place_of(me, "Potion"));
            if (!dresses) return;
            const bool wears = me.gear[GearSlot::helmet].has_value();
            // She takes the helm off if she wears it and puts it on from the bag if not. Either
            // way there is one helm, in the bag or on her head, which the end of the test counts.
            EXPECT_TRUE((wears ? unequip_slot(me, GearSlot::helmet) : equip_item(me, place_of(me, HELM))).done);
        });
        // Her own act is known to her without delay, so both purses move together. drinks counts
        // as 0 or 1 potion.
        for (Purse* purse : {&all, &known}) *purse = {purse->gold + gold, purse->potions - drinks};
    }

    // Only all is booked here. Booking known as well would count the change twice, as the
    // player_change handler adds it on arrival.
    void server_does_something() {
        const auto command = [&](const std::string& text) { ann.net().send({{"type", "command"}, {"text", text}}); };
        const std::int64_t count = random.whole(1, 5);
        switch (random.whole(0, 3)) {
            case 0:
                all.potions += count;
                return command(fmt::format("/give me Potion {}", count));
            case 1:
                all.potions -= count;
                return command(fmt::format("/take me Potion {}", count));
            case 2:
                // The season costs nothing, so no ledger moves. An odd count gives summer, an even
                // one winter.
                return command(count % 2 ? "/season summer" : "/season winter");
            default:
                // While rests is false this draw does nothing at all, neither the message nor the
                // 25 gold, so that the walk out of the inn isn't held up.
                if (!rests) return;
                all.gold -= NIGHT;
                return ann.net().send({{"type", "inn_rest"}});
        }
    }

    // Goes in steps of 50 ms: 2s are 40 acts of the client, with a server act in about one step of
    // six. The comparison after each step catches a late answer that puts an older state back on
    // the screen, even if a later one would repair it.
    void play(std::chrono::milliseconds time) {
        for (; time > 0ms; time -= 50ms) {
            client_does_something();
            if (random.whole(0, 5) == 0) server_does_something();
            ground.pass(50ms);
            ASSERT_EQ(ann.me().gold, known.gold) << "it has jumped";
            ASSERT_EQ(carried(ann.me(), "Potion"), known.potions) << "it has jumped";
        }
    }

    Playground ground;
    Guest& ann = ground.join(Playground::MASTER, [](Player& her) {
        her.level = 30;
        her.jobclass = "Warrior";
        her.gold = STOCK;
        her.inventory.add(*find_item(HELM));
        // Tops up what she already carries, so that she starts with exactly STOCK potions, as both
        // purses assume.
        her.inventory.add(*find_item("Potion"), STOCK - carried(her, "Potion"));
    });
    Random random{12};
    Purse all, known; // the sum of all that was done, and of what the client has heard of
    bool rests = false;
};

// Ten rounds of 2s and 4s make the minute. A failed ASSERT inside play() leaves only play(), so
// the loop has to ask HasFatalFailure() itself.
TEST_F(SlowLine, AMinuteOfCrossingChangesLosesNothingAndDoublesNothing) {
    // Taken before she has ever worn the helm. The expected stats at the end are built on it.
    const Tally bare = ann.me().stats;
    ann.delay = 200ms;
    ann.jitter = 50ms;
    int doors = 0;
    for (int round = 0; round < 10 && !HasFatalFailure(); ++round) {
        // A night holds her up, so she walks out of the inn first.
        rests = false;
        ann.go_to("wendlemoorinn", {10, 10});
        while (ann.grip() != Grip::fixture) ann.press(Key::app_back);
        ann.net().send({{"type", "quest_accept"}, {"quest_id", QUEST}});
        ann.key_down(Key::down);
        play(2s);
        ann.key_up(Key::down);
        // Counts the rounds in which holding the key down took her through the door. Without the
        // check below, the test could pass although she never changed maps.
        doors += MapId(ann.me().map) == MapId("wendlemoor");

        rests = true;
        Table& table = ground.table();
        // The ten kills are credited straight to the server's record, without a fight, so that the
        // quest can be turned in at once. Its gold goes into all only; known gets it from the
        // player_change.
        credit_kills(*table.server, *table.server->players.find(ann.me().id), {{"Slime", 10}}, table.now);
        ann.net().send({{"type", "quest_turnin"}, {"quest_id", QUEST}});
        all.gold += QUEST_GOLD;
        play(4s);
    }
    // The last messages need up to about 250 ms each way. They must have landed before the copies
    // below are taken, or the three views would differ for no other reason than the delay.
    ground.pass(1s);
    EXPECT_GE(doors, 5);

    // Copies, because the new login comes next. The loop below then compares the screen before it,
    // the server's record before it, and the screen after it.
    const Player on_screen = ann.me(), in_record = player_from_dict(ann.record());
    ann.log_in_again();
    Tally stats = bare;
    // If the helm is worn, its bonus must be in the stats exactly once; if not, it must have left
    // no trace.
    if (on_screen.gear[GearSlot::helmet]) stats.add_all(find_item(HELM)->stat_bonus());
    for (const Player* her : {&on_screen, &in_record, &ann.me()}) {
        EXPECT_EQ(her->gold, all.gold);
        EXPECT_EQ(carried(*her, "Potion"), all.potions);
        EXPECT_EQ(carried(*her, HELM) + her->gear[GearSlot::helmet].has_value(), 1);
        EXPECT_EQ(her->stats, stats);
        EXPECT_EQ(her->gear, on_screen.gear);
    }
}

// What a client says before it hears where the server has put its player is void, also before he was ever moved.
class FreshLogin : public testing::Test {
protected:
    // This runs after the members are set up, so both guests have joined before Ann's line becomes
    // slow. The master's delay is left alone.
    FreshLogin() { ann.delay = 300ms; }

    // Two seconds are several times the 300 ms delay, so both sides have settled by then. The map
    // is checked against the expected one, the tile only for agreement between screen and record.
    void expect_same_place(Guest& guest, std::string_view map) {
        ground.pass(2s);
        const json::object record = guest.record();
        EXPECT_EQ(MapId(text_or(record, "map", "")), MapId(map));
        EXPECT_EQ(MapId(guest.me().map), MapId(map));
        EXPECT_EQ(tile_of(guest.me()), (Tile{int_or(record, "x", 0), int_or(record, "y", 0)}));
    }

    Playground ground;
    Guest &master = ground.join(Playground::MASTER), &ann = ground.join("Ann");
};

// The key is down for 50 ms, less than the delay of 300 ms, so news of the step is still under way
// when the season changes.
TEST_F(FreshLogin, AStepThatCrossesANewSeasonIsNotTaken) {
    ann.key_down(Key::down);
    ground.pass(50ms);
    ann.key_up(Key::down);
    master.command("/season fall");
    expect_same_place(ann, "wendlemoor");
}

// The fight starts on the client before she can have heard of the teleport. It must outlast the
// news, and its end must leave her on route1 and not where she began it.
TEST_F(FreshLogin, AFightThatCrossesATeleportTakesNobodyBack) {
    master.command("/teleport Ann 5 20 route1");
    ASSERT_TRUE(ann.net().start_encounter({Monster("Slime", 1, 0, 0, 1)}, {}));
    ground.pass(2s);
    EXPECT_TRUE(ann.net().in_fight());
    // The limit keeps a fight that never ends from hanging the test; the check after the loop
    // tells the two outcomes apart.
    for (int rounds = 0; ann.net().in_fight() && rounds < 100; ++rounds) {
        ann.press(Key::enter);
        ground.pass(500ms);
    }
    EXPECT_FALSE(ann.net().in_fight());
    expect_same_place(ann, "route1");
}

TEST_F(FreshLogin, AClassThatIsChosenDuringATeleportIsKept) {
    Guest& ben = ground.join("Ben", [](Player& him) {
        him.level = him.skill_points_total = 10;
        him.skill_tree_ranks.set("lightningline:bluespark", 1); // of a class that he won't have
    });
    ben.delay = 300ms;
    master.command("/teleport Ben 5 20 route1");
    ben.press(Key::enter);
    ben.press(Key::enter);
    // Kept as a copy before any time is passed on, so that the record is compared with what he
    // chose and not with what the server made of it.
    const std::string chosen = ben.me().jobclass;
    EXPECT_NE(chosen, "");
    expect_same_place(ben, "route1");
    EXPECT_EQ(text_or(ben.record(), "jobclass", ""), chosen);
    // Whatever becomes of the rank from the other class, client and server must have come to the
    // same result.
    EXPECT_EQ(ben.record().at("skill_tree_ranks"), to_json(ben.me().skill_tree_ranks));
}

} // namespace
} // namespace qm
