/*
 * Checks how player records become leaderboards. The rank helper turns raw JSON records into
 * entries with snapshot_player and passes pointers to them to compute_leaderboard, and names
 * flattens one list into a string for comparing orders. One test covers the orders and odd
 * records, the other the size of the result.
 */
#include "rules/leaderboard.h"

#include <gtest/gtest.h>

#include <vector>

#include "base/text.h"

namespace qm {
namespace {

// The entries are complete before the first pointer is taken. Doing both in one loop would leave
// pointers dangling whenever the vector grows.
json::object rank(const json::array& records) {
    std::vector<LeaderboardEntry> entries;
    for (const json::value& record : records) entries.push_back(snapshot_player(record.as_object()));
    std::vector<const LeaderboardEntry*> players;
    for (const LeaderboardEntry& entry : entries) players.push_back(&entry);
    return compute_leaderboard(players);
}

std::string names(const json::value& list) {
    std::vector<std::string> all;
    for (const json::value& entry : list.as_array()) all.push_back(text_or(entry.as_object(), "name", ""));
    return join(all, " ");
}

TEST(Leaderboard, EachListHasItsOwnOrder) {
    // B has 0 kills although kill_count says 99, so kills goes first, and a total_exp of 0 is
    // likewise believed. Playtime is read under either name. A level that isn't a number, or a
    // profession that isn't an object, counts for nothing, and players who tie keep the order of
    // the records.
    const json::value lists = rank(parse_json(R"([
        {"name": "A", "level": 3, "exp": 50, "kill_count": 7, "professions": {"mining": {"level": 4}}},
        {"name": "B", "level": 10, "exp": 1, "total_exp": 0, "kills": 0, "kill_count": 99, "playtime": 5},
        {"name": "C", "level": 10, "exp": 2, "deaths": 1, "professions": {"Mining": {"level": 9}, "Cooking": 5}},
        {"level": "many", "time_played": 6, "professions": []}])")
                                       .as_array());
    for (const auto& [list, order] : {std::pair{"/levels", "C B A Unknown"},
                                      {"/exp", "C A B Unknown"},
                                      {"/kills", "A B C Unknown"},
                                      {"/deaths", "C A B Unknown"},
                                      {"/time_played", "Unknown B A C"},
                                      {"/professions/Mining", "C A B Unknown"},
                                      {"/professions/Cooking", "A B C Unknown"}}) {
        EXPECT_EQ(names(lists.at_pointer(list)), order) << list;
    }
    // Second by experience is A, whose total is worked out from level 3 with 50 points, since the
    // record doesn't give one.
    EXPECT_EQ(lists.at_pointer("/exp/1/total_exp"), 370);
}

TEST(Leaderboard, StaysSmallWhateverTheRecordsHold) {
    json::object professions;
    // Far more professions than the game has, none with a known name. The result must hold the
    // known ones alone.
    for (int i = 0; i < 200; ++i) professions[std::to_string(i)] = json::object{{"level", i}};
    json::array records;
    for (int i = 0; i < 150; ++i) {
        records.push_back({{"name", i}, {"jobclass", std::string(5000, 'x')}, {"professions", professions}});
    }
    const json::object lists = rank(records);
    EXPECT_EQ(lists.at("professions").as_object().size(), SKILLS.size());
    const json::array& kills = lists.at("kills").as_array();
    ASSERT_EQ(kills.size(), TOP_N);
    // With equal records the first ones in are kept, in order, and a name that is a number is
    // shown as text.
    for (std::size_t i = 0; i < TOP_N; ++i) EXPECT_EQ(text_or(kills[i].as_object(), "name", ""), std::to_string(i));
    // The job class alone has 5000 characters, so it can't have been copied whole.
    EXPECT_LT(write_json(kills.front()).size(), 500U);

    // Without players the lists are still there, only empty.
    EXPECT_EQ(write_json(rank({})),
              R"({"levels":[],"exp":[],"kills":[],"deaths":[],"time_played":[],"professions":{}})");
}

} // namespace
} // namespace qm
