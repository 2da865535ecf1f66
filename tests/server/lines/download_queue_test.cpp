#include "server/lines/download_queue.h"

#include <gmock/gmock.h>

namespace qm {
namespace {

using testing::ElementsAre;

TEST(DownloadQueue, ThreeOfAnAddressBeginAtOnceAndNobodyWaitsForSlowOnes) {
    DownloadQueue queue;
    std::vector<std::uint32_t> begun;
    Tick now(1h);
    const auto asks = [&](std::uint32_t who, const char* ip) {
        Session session;
        session.id = {who, 1};
        session.ip = ip;
        queue.add(session, now, [&begun, who] { begun.push_back(who); });
    };
    for (const std::uint32_t who : {1, 2, 3, 4, 5, 6}) asks(who, "10.0.0.1");
    asks(7, "10.0.0.2");
    EXPECT_THAT(begun, ElementsAre(1, 2, 3, 7));
    queue.update(now += 30s);
    queue.remove({2, 1});
    EXPECT_THAT(begun, ElementsAre(1, 2, 3, 7, 4));
    queue.update(now += 29s);
    EXPECT_EQ(begun.size(), 5U);
    queue.update(now += 1s);
    EXPECT_THAT(begun, ElementsAre(1, 2, 3, 7, 4, 5, 6)) << "the first have taken a minute, and go on";
}

} // namespace
} // namespace qm
