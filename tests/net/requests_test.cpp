/*
 * Checks what a client reports of its player's progress, and when the application's own handlers
 * get their turn. Two tests drive a whole client through Screen, where packets go in with hear(),
 * outgoing ones gather in sent and time moves only with pass(). The other calls progress_data
 * directly.
 */
#include <gmock/gmock.h>

#include "net/screen.h"

namespace qm {
namespace {

TEST(Requests, TheSameProgressIsReportedOnceInAWhile) {
    Screen screen;
    const PlayerPtr ann = screen.log_in("Ann");
    const auto reports = [&] {
        screen.client.report_progress({.stats = true});
        return std::exchange(screen.sent, {}).size();
    };
    EXPECT_EQ(reports(), 1);
    // Only an unchanged report has to wait: new gold goes out at once, and 151 ms after that the
    // same state is sent again.
    screen.pass(100ms);
    EXPECT_EQ(reports(), 0);
    ann->gold += 1;
    EXPECT_EQ(reports(), 1);
    screen.pass(151ms);
    EXPECT_EQ(reports(), 1);
}

TEST(Requests, AReportTellsWhatItIsAskedForAndNeverAPlace) {
    Player ann(3, 4, "Ann");
    ann.statuses.set("poison", 2);
    const auto keys = [&](const ReportParts& parts) {
        std::set<std::string> found;
        for (const auto& member : progress_data(ann, parts, 0)) found.emplace(member.key());
        return found;
    };
    // These five come unasked, which leaves 18 keys for the equipment below. ElementsAre can rely
    // on the order because the set sorts them.
    EXPECT_THAT(keys({}),
                testing::ElementsAre("progress_only", "status_blind", "status_poison", "status_sleep", "status_stun"));
    EXPECT_EQ(keys({.equipment = true}).size(), 5 + 18);
    const auto everything = keys(ReportParts::everything());
    for (const char* key : {"x", "y", "map", "player_id", "uuid", "map_epoch"})
        EXPECT_FALSE(everything.contains(key)) << key;
    EXPECT_EQ(progress_data(ann, {.in_combat = false}, 7).at("in_combat"), false);
    EXPECT_EQ(progress_data(ann, {}, 7).at("map_epoch"), 7);
}

TEST(Requests, ApplicationHandlersComeAfterThePictureAndMayFail) {
    Screen screen;
    screen.hear(R"({"type":"player_joined","player_id":"Ben","data":{"level":2}})");
    std::vector<std::string> heard;
    screen.client.on("player_left", [&](const json::object&) {
        heard.push_back(screen.client.roster().find("Ben") ? "still there" : "gone");
    });
    screen.client.on("chat", [&](const json::object& packet) {
        heard.push_back(text_or(packet, "message", ""));
        // The handler removes itself while it is running and then throws. Neither may disturb
        // hear(), and the second chat finds no handler.
        screen.client.on("chat", {});
        throw std::runtime_error("a panel that fails");
    });
    screen.hear(R"({"type":"player_left","player_id":"Ben"})");
    screen.hear(R"({"type":"chat","message":"hello"})");
    screen.hear(R"({"type":"chat","message":"anybody?"})");
    EXPECT_THAT(heard, testing::ElementsAre("gone", "hello"));
}

} // namespace
} // namespace qm
