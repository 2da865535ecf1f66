#include <fmt/format.h>

#include "rules/professions.h"
#include "server/staffed_table.h"

namespace qm {
namespace {

struct TopList : StaffedTable {
    static json::value asks(Seat& seat) {
        seat.says(json::object{{"type", "leaderboard_request"}});
        return seat.last("leaderboard_data").at("data");
    }
    static std::string ids(const json::value& list) {
        std::vector<std::string> all;
        for (const json::value& entry : list.as_array()) all.push_back(text_or(entry.as_object(), "player_id", ""));
        return join(all, " ");
    }
};

TEST_F(TopList, RanksOnlineAndStoredWithoutStaffAndWithoutTheDisk) {
    gia.record().set("level", 99);
    table.pass(1s);
    write_atomically(table.folder / "players/Old.json", R"({"username": "Gia", "level": 7})");
    write_atomically(table.folder / "players/Torn.json", R"({"level": 9)");
    table.start();
    Seat &zoe = table.join("Zoe"), &leaver = table.join("Annabel");
    leaver.record().set("level", 8);
    leaver.leaves();
    table.pass(5s);
    fs::remove_all(table.folder / "players");

    const std::uint64_t changes = zoe.record().changes();
    const json::value lists = asks(zoe);
    EXPECT_EQ(ids(lists.at("levels")), "Annabel Old Zoe Ann");
    EXPECT_EQ(ids(lists.at("kills")), "Zoe Ann Annabel Old");
    EXPECT_EQ(lists.at_pointer("/time_played/0/time_played"), 5);
    EXPECT_EQ(zoe.record().changes(), changes);
}

TEST_F(TopList, AnOpenPanelNeverPausesItsPlayer) {
    for (int i = 0; i < 100; ++i) {
        const std::string name = fmt::format("Veteran_of_old_{:05}", i);
        json::object record{{"level", 60}, {"exp", 8'000}, {"kills", 25'000}, {"time_played", 3'000'000}};
        json::object& professions = record["professions"].emplace_object();
        for (const std::string_view skill : SKILLS) professions[skill] = {{"level", 99}, {"xp", 1'000'000}};
        write_atomically(table.folder / "players" / (name + ".json"), write_json(record));
    }
    table.start();
    Seat& zoe = table.join("Zoe");
    const auto is_heard_after_asking = [&] {
        zoe.clear();
        zoe.says(json::object{{"type", "leaderboard_request"}});
        table.pass(100ms);
        return table.reception->may_speak(zoe.id);
    };
    for (int asked = 0; asked < 80; ++asked) {
        ASSERT_TRUE(is_heard_after_asking()) << asked;
        table.pass(5s);
    }
    EXPECT_GT(zoe.bytes->size(), 528'000U) << "too small to wear the allowance down in that time";
}

TEST_F(TopList, StaffWhoAreAloneSeeThemselves) {
    for (const char* file : {"players/Ann.json", "players/Annabel.json"}) fs::remove(table.folder / file);
    table.start();
    const json::value lists = asks(table.join("Moe"));
    EXPECT_EQ(ids(lists.at("deaths")), "Moe");
    EXPECT_EQ(lists.at("professions").at("Mining"), json::array());
}

} // namespace
} // namespace qm
