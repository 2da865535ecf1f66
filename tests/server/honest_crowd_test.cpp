// Honest people, as many as may share an address and as quick as they are: none of the limits comes near them.
#include "server/table.h"

namespace qm {
namespace {

constexpr const char* ROUTER = "10.0.0.1";

struct HonestCrowd : testing::Test {
    ~HonestCrowd() override {
        EXPECT_THAT(table.left_of_limits(), testing::Each(testing::Pair(testing::_, testing::Ge(Table::HONEST))));
    }

    Seat& asks(const json::object& packet, std::string_view answer) {
        Seat& seat = table.connect(ROUTER);
        seat.says(packet);
        is_let_in = bool_or(seat.last(answer), "success", false);
        return seat;
    }
    Seat& comes(const std::string& name, const std::string& password = "secret") {
        Seat& seat =
            asks({{"type", "login"}, {"username", name}, {"password", password}, {"version", "9999"}}, "login_result");
        seat.name = name;
        return seat;
    }

    Table table;
    bool is_let_in = false;
};

// They register together, and come back together after a restart.
TEST_F(HonestCrowd, ASchoolClassPlaysBehindOneRouter) {
    std::vector<std::string> names;
    for (int i = 0; i < 30; ++i) names.push_back(fmt::format("Kid_{}", i));
    for (const std::string& name : names) {
        asks({{"type", "register"}, {"username", name}, {"password", "secret"}}, "register_result").leaves();
        EXPECT_TRUE(is_let_in) << name;
    }
    table.start();
    std::vector<Seat*> kids;
    for (const std::string& name : names) {
        kids.push_back(&comes(name));
        ASSERT_TRUE(is_let_in) << name;
    }
    json::array bag;
    for (int i = 0; i < 60; ++i) {
        const json::object thing{{"name", fmt::format("Thing {}", i)}, {"type", "material"}, {"price", 5}};
        bag.push_back(json::object{{"item", thing}, {"quantity", 9}});
    }
    Random random(1);
    for (int seq = 1; seq <= 300; ++seq, table.pass(150ms)) {
        for (Seat* kid : kids) {
            kid->says({{"type", "move"}, {"dx", random.chance(0.5) ? 1 : -1}, {"seq", seq}});
            if (random.chance(0.06)) {
                kid->says(
                    {{"type", "player_update"},
                     {"data", {{"progress_only", true}, {"gold", seq}, {"hp", seq % 50 + 1}, {"inventory", bag}}}});
            }
            if (random.chance(0.1)) {
                kid->says({{"type", "prof_anim"}, {"skill", "Woodcutting"}, {"tool", "Beginner Axe"}});
            }
            if (random.chance(0.02)) kid->says({{"type", "chat"}, {"message", "Who has seen the dragon?"}});
            if (random.chance(0.04)) kid->says({{"type", "request_player_list"}, {"brief", true}});
            kid->clear();
        }
    }
}

// One has forgotten which of his five passwords it was, and mistypes another time.
TEST_F(HonestCrowd, AClassLogsInAtOnceAndMistypes) {
    for (int kid = 0; kid < 30; ++kid) {
        const std::string name = fmt::format("Kid_{}", kid);
        asks({{"type", "register"}, {"username", name}, {"password", "secret"}}, "register_result").leaves();
        for (int slip = 0; slip < kid % 6; ++slip) comes(name, fmt::format("secret{}", slip)).leaves();
        comes(name);
        EXPECT_TRUE(is_let_in) << name;
    }
}

// A laptop slept, or a phone has changed its network. The client tries again every second.
TEST_F(HonestCrowd, WhoeverWasCutOffIsSoonBack) {
    table.join("Ann").leaves();
    for (int evening = 0; evening < 3; ++evening, table.pass(10min)) {
        Seat& cut = comes("Ann");
        ASSERT_TRUE(is_let_in);
        cut.says({{"type", "ping"}, {"seq", 1}});
        int tries = 0;
        do {
            table.pass(1s);
            comes("Ann");
        } while (!is_let_in && ++tries < 10);
        EXPECT_TRUE(is_let_in);
        table.server->sessions.of_player("Ann")->channel->close();
        table.reception->disconnected(table.server->sessions.of_player("Ann")->id, table.now);
    }
}

} // namespace
} // namespace qm
