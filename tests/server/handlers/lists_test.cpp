// The long lists are late when many ask, and never refused.
#include "server/table.h"

namespace qm {
namespace {

struct Lists : testing::Test {
    Seat& comes(const std::string& name) {
        Seat& seat = table.join(name);
        table.server->sessions.find(seat.id)->ip = "10.0.0.1";
        return seat;
    }
    // How many lists of the players came, with their looks or without.
    static std::int64_t heard(Seat& seat, bool with_looks) {
        const auto lists = seat.heard("player_list");
        return std::ranges::count_if(lists, [&](const json::object& list) {
            return list.at("players").at(0).at("data").as_object().contains("hair_style") == with_looks;
        });
    }
    Table table;
};

TEST_F(Lists, AClassThatComesAtOnceSeesAllLooksAtOnce) {
    std::vector<Seat*> kids;
    for (int i = 0; i < 30; ++i) kids.push_back(&comes(fmt::format("Kid{}", i)));
    for (Seat* kid : kids) {
        kid->clear();
        kid->says({{"type", "request_player_list"}});
        EXPECT_EQ(heard(*kid, true), 1) << kid->name;
    }
}

TEST_F(Lists, WhoeverAsksWithoutEndLeavesHisNeighboursTheirTurn) {
    constexpr int ACCOUNTS = 10, SECONDS = 60;
    std::vector<Seat*> crowd;
    for (int i = 0; i < ACCOUNTS; ++i) crowd.push_back(&comes(fmt::format("Eve{}", i)));
    Seat& ann = comes("Ann");
    std::map<std::string, std::int64_t> got;
    std::optional<int> looks_came;
    for (int tenth = 0; tenth < SECONDS * 10; ++tenth, table.pass(100ms)) {
        for (Seat* eve : crowd) {
            for (const char* type : {"request_player_list", "auction_snapshot", "leaderboard_request"}) {
                eve->says({{"type", type}});
            }
            got["looks"] += heard(*eve, true);
            for (const char* type : {"auction_snapshot", "leaderboard_data"}) got[type] += std::ssize(eve->heard(type));
            got["brief"] += heard(*eve, false);
            eve->clear();
        }
        if (tenth == 300) {
            ann.clear();
            ann.says({{"type", "request_player_list"}});
            EXPECT_EQ(heard(ann, false), 1) << "she sees who is there";
        }
        if (tenth > 300 && !looks_came && heard(ann, true) > 0) looks_came = tenth - 300;
    }
    EXPECT_THAT(got, testing::Each(testing::Pair(testing::_, testing::Ge(SECONDS / 2))));
    EXPECT_LE(got["looks"] + got["auction_snapshot"], 30 + SECONDS);
    EXPECT_LE(got["leaderboard_data"], 30 + SECONDS);
    EXPECT_LE(got["brief"], 60 + 10 * SECONDS + ACCOUNTS * SECONDS / 3);
    EXPECT_LE(looks_came.value_or(INT_MAX), 10 * 2 * (ACCOUNTS + 1));
}

} // namespace
} // namespace qm
