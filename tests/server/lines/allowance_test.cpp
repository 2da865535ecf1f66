#include "server/lines/allowance.h"

#include <gtest/gtest.h>

#include <vector>

namespace qm {
namespace {

// Twenty of one address who say as much as they can, and one beside them who plays.
TEST(Allowance, AFloodHoldsUpThoseWhoMakeItAndNoNeighbour) {
    Purses purses;
    const auto shared = purses.of("10.0.0.1", Purses::FOR_ADDRESS);
    const auto newcomer = [&](const std::string& name) {
        return Allowance(purses.of(name, Purses::FOR_ONE), shared, purses.of("aside " + name, Purses::SET_ASIDE));
    };
    std::vector<Allowance> flood;
    for (int i = 0; i < 20; ++i) flood.push_back(newcomer(std::to_string(i)));
    Allowance ann = newcomer("ann");

    constexpr int SECONDS = 300;
    std::size_t said = 0;
    for (int tenth = 0; tenth < SECONDS * 10; ++tenth, purses.refill()) {
        for (Allowance& one : flood) {
            for (; !one.is_spent(); said += 50'000) one.spend(50'000);
        }
        ASSERT_FALSE(ann.is_spent()) << "after " << tenth / 10 << " s";
        ann.spend(1'500);
    }
    EXPECT_LT(said / SECONDS, 1'000'000U) << "bytes a second, which is half of what they could say from afar";

    for (int i = 0; i < 1'000; ++i) flood[0].spend(1'000'000);
    flood.clear();
    for (int tenth = 0; tenth < 51; ++tenth) purses.refill();
    EXPECT_GT(shared->left, 0) << "nobody pays for long when they have gone";
}

} // namespace
} // namespace qm
