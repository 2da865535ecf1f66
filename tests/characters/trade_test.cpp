/*
 * Checks buying and selling directly on a player, by the gold and the stacks that are left and by
 * the answer given for each trade.
 */
#include "characters/trade.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

Item ware(std::int64_t price) { return {.name = "Cup", .type = "material", .price = price}; }

TEST(Trade, BuyingTakesTheWholePriceOrNothing) {
    Player ann(0, 0);
    ann.gold = 100;
    EXPECT_EQ(buy(ann, ware(50)), (Trade{true, "Bought Cup for 50G"}));
    // With 50 gold left a price of 51 is refused and takes nothing, so the next cup at 50 can
    // still be paid and brings the gold to exactly 0.
    EXPECT_EQ(buy(ann, ware(51)), (Trade{false, "Not enough gold."}));
    EXPECT_TRUE(buy(ann, ware(50)).done);
    EXPECT_EQ(ann.gold, 0);
    EXPECT_EQ(ann.inventory.stacks, (std::vector<StackedItem>{{ware(50), 2}}));
}

TEST(Trade, SellingPaysHalfForWhatIsThere) {
    constexpr std::int64_t HUGE_NUMBER = std::int64_t{1} << 53;
    // The half is rounded down before it is multiplied: a price of 5 pays 2, so 4 pieces bring 8
    // and not 10. In the last case 2^52 times 2^53 is far beyond 64 bits, and 2^53 is expected.
    const struct {
        const char* what;
        std::int64_t price, held, asked, gold, left;
    } CASES[] = {
        {"the remainder is dropped for each piece", 5, 7, 4, 8, 3},
        {"what pays nothing still goes", 1, 1, 1, 0, 0},
        {"more than he has", 10, 2, 9, 10, 0},
        {"a price below nothing", -10, 2, 1, 0, 1},
        {"numbers whose product doesn't fit", HUGE_NUMBER, HUGE_NUMBER, HUGE_NUMBER, HUGE_NUMBER, 0},
    };
    for (const auto& one : CASES) {
        SCOPED_TRACE(one.what);
        Player ann(0, 0);
        ann.gold = 0;
        ann.inventory.add(ware(one.price), one.held);
        EXPECT_FALSE(sell(ann, "Plate", 1, Sale::single).done);
        EXPECT_TRUE(sell(ann, "Cup", one.asked, Sale::counted).done);
        EXPECT_EQ(ann.gold, one.gold);
        ASSERT_EQ(ann.inventory.stacks.size(), one.left > 0 ? 1U : 0U);
        for (const StackedItem& stack : ann.inventory.stacks) EXPECT_EQ(stack.quantity, one.left);
    }
}

} // namespace
} // namespace qm
