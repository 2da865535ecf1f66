// The long lists are late when many ask, and never refused.
#include "server/table.h"

namespace qm {
namespace {

// Two answers bear another name than the question: request_player_list brings player_list and
// leaderboard_request brings leaderboard_data, so the tests count those.
constexpr const char* TYPES[] = {"request_player_list", "auction_snapshot", "leaderboard_request"};

struct Lists : testing::Test {
    Seat& comes(const std::string& name, const char* ip = "10.0.0.1") {
        Seat& seat = table.join(name);
        // The address is set after the join, so only what is counted by address from here on falls
        // on it.
        table.server->sessions.find(seat.id)->ip = ip;
        return seat;
    }
    // How many lists of the players came, with their looks or without.
    static std::int64_t heard(Seat& seat, bool with_looks) {
        // The first player of a list stands for all the others, so somebody else must be in the
        // game: at(0) throws on an empty list.
        const auto lists = seat.heard("player_list");
        return std::ranges::count_if(lists, [&](const json::object& list) {
            return list.at("players").at(0).at("data").as_object().contains("hair_style") == with_looks;
        });
    }
    void other_accounts_ask_without_end(Seat& ann);
    Table table;
};

TEST_F(Lists, AClassThatComesAtOnceGetsAllListsAtOnce) {
    std::vector<Seat*> kids;
    for (int i = 0; i < 30; ++i) kids.push_back(&comes(fmt::format("Kid{}", i)));
    for (Seat* kid : kids) {
        kid->clear();
        for (const char* type : TYPES) kid->says({{"type", type}});
        EXPECT_EQ(heard(*kid, true), 1) << kid->name;
        EXPECT_EQ(kid->heard("auction_snapshot").size(), 1U) << kid->name;
        EXPECT_EQ(kid->heard("leaderboard_data").size(), 1U) << kid->name;
    }
}

// They wear as much as they may, so that all lists are long.
void Lists::other_accounts_ask_without_end(Seat& ann) {
    constexpr int ACCOUNTS = 30, SECONDS = 20;
    // Two gowns of 2'500 letters make 5'000 for each account, so the looks of 30 accounts take
    // some 150'000 bytes in one list.
    const json::object gown{{"name", "Gown"}, {"type", "equipment"}, {"effect", 0}, {"text", std::string(2'500, 'x')}};
    std::vector<Seat*> crowd;
    for (int i = 0; i < ACCOUNTS; ++i) {
        crowd.push_back(&comes(fmt::format("Eve{}", i)));
        crowd.back()->says({{"type", "player_update"}, {"data", {{"chest", gown}, {"legs", gown}}}});
    }
    std::size_t bytes = 0;
    std::optional<int> all_came; // in tenths of a second
    for (int tenth = 0; tenth < SECONDS * 10; ++tenth, table.pass(100ms)) {
        for (Seat* eve : crowd) {
            for (const char* type : TYPES) eve->says({{"type", type}});
            bytes += eve->bytes->size();
            eve->clear();
        }
        // Ann asks once, after ten seconds of crowding. Some list of the players must come at
        // once, even one without looks; the full lists may still be on their way.
        if (tenth == 100) {
            ann.clear();
            for (const char* type : TYPES) ann.says({{"type", type}});
            EXPECT_FALSE(ann.heard("player_list").empty()) << "she sees who is there";
        }
        const auto has = [&](const char* type) { return !ann.heard(type).empty(); };
        if (tenth >= 100 && !all_came && heard(ann, true) > 0 && has("auction_snapshot") && has("leaderboard_data")) {
            all_came = tenth - 100;
        }
    }
    // Over 20 seconds the crowd may get 25'000'000 bytes at most and must get 10'000'000 at least,
    // or the limit was never reached.
    EXPECT_LE(bytes, SECONDS * 1'250'000U) << "half of a host's line at home";
    EXPECT_GE(bytes, SECONDS * 500'000U) << "too little to try the limit";
    // Twenty tenths are two seconds. INT_MAX stands for lists that never all came, so that this
    // fails too.
    EXPECT_LE(all_came.value_or(INT_MAX), 20);
}

TEST_F(Lists, WhoeverAsksWithoutEndLeavesHisNeighboursTheirTurn) { other_accounts_ask_without_end(comes("Ann")); }

TEST_F(Lists, ManyAccountsOfOneAddressHaveNoMoreTurnsThanATrader) {
    Seat& ann = comes("Ann", "10.0.0.2");
    table.server->sessions.purses.of("lists of Ann", Purses::LISTS_OF_ONE)->take(1'500'000); // she has looked often
    other_accounts_ask_without_end(ann);
}

} // namespace
} // namespace qm
