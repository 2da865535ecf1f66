// Real people on real connections to the real program.
#include <gtest/gtest.h>

#include <boost/asio/io_context.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <csignal>
#include <cstdlib>
#include <random>
#include <thread>

#include "base/settings.h"
#include "tools/key_changer.h"
#include "tools/play_script.h"

namespace qm {
namespace {

// Each test gets a server process of its own. Most of the play is written as script lines for
// play(); what a script can't say goes through a PlayerClient, a KeyChanger or a bare socket.
class Connection : public testing::Test {
protected:
    static void SetUpTestSuite() {
        // Writing to a connection that the server has closed raises SIGPIPE, which would end the
        // whole test program. Ignored, it leaves only a failed write.
        std::signal(SIGPIPE, SIG_IGN);
        std::signal(SIGHUP, SIG_DFL); // the servers inherit it, also when nohup runs the tests
    }
    void play(const std::string& script) { EXPECT_EQ(play_.run(script), "") << server_.log(); }

    // play_ is built on server_, so server_ must be declared first.
    ServerProcess server_;
    PlayScript play_{server_};
};

TEST_F(Connection, CarriesALifeAcrossARestart) {
    // One step takes Ann from x=12 to 13, and the login after the restart must give 13 again, so
    // her place has gone through the disk. Her password is sent on the way, which gives the check
    // of the log something to find.
    play(R"(
        Ann joins
        Ben joins
        Ann expects player_joined player_id=Ben
        Ben expects player_joined player_id=Ann
        Ann sends move dx=1 seq=1
        Ann expects player_move player_id=Ann x=13 client_seq=1
        Ben expects player_move player_id=Ann x=13
        Ben unplugs
        Ann expects player_left player_id=Ben
        server ends
        Ann is closed
        server starts
        Ann connects
        Ann sends login username=ann password="password of Ann" version=9999
        Ann expects login_result data.player.x=13
    )");
    EXPECT_FALSE(contains(server_.log(), "password of"));
}

TEST_F(Connection, EndsInOrderWithItsTerminal) {
    play("Ann joins");
    // SIGHUP is what a program gets when its terminal closes.
    EXPECT_TRUE(server_.end(SIGHUP)) << server_.log();
}

TEST_F(Connection, KeepsEverybodyInOneParty) {
    // Cid's leaving puts Ben alone in his party, and Ann's invitation must take him out of it into
    // hers. Her step from 12 to 13 then draws Ben onto the tile she left, x=12, marked as driven
    // by the server. Cid is in no party any more and still sees both move.
    play(R"(
        Ann joins
        Ben joins
        Cid joins
        Ben sends party_invite target=Cid
        Cid expects party_invite_request from=Ben
        Cid sends party_invite_accept to=Ben
        Ben expects party_update leader=Ben members=["Ben","Cid"]
        Cid expects party_update leader=Ben members=["Ben","Cid"]
        Cid sends party_leave
        Ben expects party_update members=["Ben"]
        Ann sends party_invite target=Ben
        Ben expects party_invite_request from=Ann
        Ben sends party_invite_accept to=Ann
        Ann expects party_update leader=Ann members=["Ann","Ben"]
        Ben expects party_update leader=Ann members=["Ann","Ben"]
        Ann sends move dx=1 seq=1
        Ben expects player_move player_id=Ben x=12 server_drive=true
        Cid expects player_move player_id=Ben x=12
        Cid expects player_move player_id=Ann x=13
    )");
}

TEST_F(Connection, SurvivesWhatIsNoPacket) {
    // Eve's first line breaks off inside a password, so a complaint that quoted it would carry the
    // password into the log; the check at the end of the test looks for that. Eve is closed after
    // three broken lines, Bob after one that is good JSON but no object.
    play(R"(
        Ann joins
        Eve connects from 127.0.0.2
        Eve writes {"type":"login","username":"Ann","password":"password of Ann
        Eve writes rubbish
        Eve writes {"a":1,}
        Eve is closed
        Bob connects
        Bob writes [1,2]
        Bob is closed
        Ann sends ping seq=1
        Ann expects pong seq=1
    )");
    PlayerClient deep(server_.port(), server_.certificate());
    // 60,000 opening brackets count as one malformed line, and the request behind them must still
    // be answered.
    deep.write(std::string(60'000, '[') + "\n{\"type\":\"version_request\"}\n");
    EXPECT_TRUE(deep.expect("version_info").has_value()) << "one malformed line is forgiven";
    PlayerClient endless(server_.port(), server_.certificate());
    // A line without an end has to be cut off and not collected for ever. The server may close
    // while the client is still writing, and that must not throw here.
    EXPECT_NO_THROW(endless.write(std::string(3'000'000, 'x')));
    EXPECT_TRUE(endless.sees_end(5s));

    play(R"(
        Ann sends ping seq=2
        Ann expects pong seq=2
    )");
    for (const fs::path& file : {server_.folder() / "server.txt", server_.folder() / "log.log"}) {
        EXPECT_FALSE(contains(read_file(file).value(), "password of")) << file;
    }
}

// They would take the files that the others need.
TEST_F(Connection, LetsNobodyFillTheDoorWithLinesThatNeverSpeak) {
    using boost::asio::ip::tcp;
    const auto place = [](const char* address, int port) {
        return tcp::endpoint(boost::asio::ip::make_address(address), static_cast<std::uint16_t>(port));
    };
    boost::asio::io_context io;
    std::vector<tcp::socket> silent;
    // Port 0 lets the system choose a free port on 127.0.0.2. The sockets connect and then send
    // nothing at all.
    for (int i = 0; i < 110; ++i)
        silent.emplace_back(io, place("127.0.0.2", 0)).connect(place("127.0.0.1", server_.port()));
    // Both must get in: one from the very address that holds the silent lines, and one from
    // another.
    for (const char* from : {"127.0.0.2", "127.0.0.1"}) {
        PlayerClient client(server_.port(), server_.certificate(), from);
        EXPECT_TRUE(
            client.join(from == std::string_view("127.0.0.1") ? "Ann" : "Eve", "secret").at("success").as_bool());
    }
    for (std::size_t i = 0; i < 10; ++i) {
        boost::system::error_code end;
        char byte = 0;
        // This read blocks, and the server has nothing to say to a silent line. So it returns with
        // an error when the server has closed the line, and would hang on one that is still held.
        silent[i].read_some(boost::asio::buffer(&byte, 1), end);
        EXPECT_TRUE(end) << "the oldest have made room";
    }
    // The newest line must still be open. Without blocking, a read then reports would_block, as
    // neither data nor an end has arrived.
    silent.back().non_blocking(true);
    boost::system::error_code nothing_yet;
    char byte = 0;
    silent.back().read_some(boost::asio::buffer(&byte, 1), nothing_yet);
    EXPECT_EQ(nothing_yet, boost::asio::error::would_block);
}

TEST_F(Connection, NobodyIsHeldUpByOneWhoOnlyChangesHisKeys) {
    PlayerClient ann(server_.port(), server_.certificate());
    ann.join("Ann", "secret");
    // Both come from the same address, so throwing eve out must not take cautious along.
    KeyChanger cautious(server_.port(), "127.0.0.2"), eve(server_.port(), "127.0.0.2");
    // A plain bool will do: until join() only the thread touches it, and the test reads it
    // afterwards.
    bool is_thrown_out = false;
    std::thread flood([&] {
        for (const Tick over = tick_now() + 5s; !is_thrown_out && tick_now() < over;) {
            is_thrown_out = !eve.change_keys(1'000);
        }
    });
    // The checks in this loop are EXPECT and not ASSERT, since an early return would destroy a
    // thread that is not joined, and that ends the program. cautious asks for 10 changes before
    // each line, eve for 1,000 at a time without saying anything.
    for (int i = 0; i < 20; ++i) {
        ann.send({{"type", "ping"}, {"seq", i}});
        EXPECT_TRUE(ann.expect("pong", 1s)) << server_.log();
        EXPECT_TRUE(cautious.change_keys(10) && cautious.say("{\"type\":\"world_time_request\"}\n"))
            << "who has something to say may change them now and then";
    }
    flood.join();
    EXPECT_TRUE(is_thrown_out);
}

TEST_F(Connection, TakesTheLastReportOfSomebodyWhomItCanNoLongerAnswer) {
    PlayerClient ann(server_.port(), server_.certificate()), ben(server_.port(), server_.certificate());
    ann.join("Ann", "secret");
    ben.join("Ben", "secret");
    // With this answer unread, the end of her line is a reset.
    ann.send({{"type", "ping"}, {"seq", 1}});
    // Gives the first pong time to arrive and lie unread before the server is stopped.
    std::this_thread::sleep_for(200ms);
    ::kill(server_.process(), SIGSTOP);
    // The stopped server reads nothing, so this ping and the report wait in the system's buffers.
    // When it wakes, Ann has gone: its answer to the ping can't reach her, and the report behind
    // it must count all the same.
    ann.send({{"type", "ping"}, {"seq", 2}});
    ann.send({{"type", "player_update"},
              {"padding", std::string(40'000, 'x')},
              {"data", json::object{{"gold", 777}, {"progress_only", true}}}});
    ann.unplug();
    ::kill(server_.process(), SIGCONT);
    // Ben hears this once the server is done with Ann's line. Only then does her next login show
    // what was kept.
    ASSERT_TRUE(ben.expect("player_left", 30s));

    PlayerClient again(server_.port(), server_.certificate());
    EXPECT_EQ(again.join("Ann", "secret").at("data").at("player").at("gold"), 777);
}

// Steps, registrations and saves go on while the server is killed, again and again: QM_KILLS says how often, and
// QM_KILLS_SEED repeats the moments. Whoever earns something with each step is saved with it, and so is his place.
TEST_F(Connection, LosesNothingOlderThanASecondWhenTheServerIsKilled) {
    const std::int64_t kills = int_setting("QM_KILLS", 3);
    constexpr int WALKERS = 12;
    // The process id gives each run other moments, and the trace names the seed in every failure
    // so that it can be repeated.
    const auto seed = static_cast<unsigned>(int_setting("QM_KILLS_SEED", ::getpid(), 1));
    SCOPED_TRACE("QM_KILLS_SEED=" + std::to_string(seed));
    std::minstd_rand chance(seed);
    std::vector<std::string> accounts;
    std::map<std::string, std::size_t> due; // how far each one had come a second before the last kill

    // A way over a country without walls on which every tile has one number, so that a place tells how new it is.
    server_.end(SIGTERM);
    fs::remove(server_.folder() / "data");
    server_.start();
    constexpr std::size_t WIDTH = 50, TILES = WIDTH * WIDTH;
    // Even rows count to the right and odd ones to the left: (49,0) is 49, (49,1) is 50, (0,1) is
    // 99 and (0,2) is 100. So each next number lies one step away.
    const auto number_of = [](std::size_t x, std::size_t y) { return y * WIDTH + (y % 2 == 0 ? x : WIDTH - 1 - x); };

    for (std::int64_t round = 0; round < kills; ++round) {
        std::vector<std::unique_ptr<PlayerClient>> walkers;
        std::vector<std::vector<std::pair<Tick, std::size_t>>> echoes(WALKERS);
        for (int i = 0; i < WALKERS; ++i) {
            const std::string name = "walker_" + std::to_string(i);
            walkers.push_back(std::make_unique<PlayerClient>(server_.port(), server_.certificate()));
            const json::object answer = walkers.back()->join(name, "secret");
            ASSERT_TRUE(bool_or(answer, "success", false)) << name << write_json(json::value(answer)) << server_.log();
            const json::object& player = answer.at("data").at("player").as_object();
            const std::size_t place = number_of(static_cast<std::size_t>(int_or(player, "x", 0)),
                                                static_cast<std::size_t>(int_or(player, "y", 0)));
            ASSERT_GE(place, due[name]) << name << " in round " << round;
            // An update carries the place before the step, so gold is one behind: the step from 4
            // to 5 reports 4. Hence the + 1.
            ASSERT_GE(int_or(player, "gold", 0) + 1, static_cast<std::int64_t>(due[name])) << name;
            // A first entry from long ago. It gives the walk a place to start from, and it is what
            // counts if no later echo is old enough.
            echoes[static_cast<std::size_t>(i)].emplace_back(Tick{}, place);
        }

        // The round lasts 1,100 to 1,599 ms, longer than the second that may be lost, so that some
        // steps have to survive.
        const Tick end = tick_now() + 1100ms + std::chrono::milliseconds(chance() % 500);
        for (int step = 0; tick_now() < end; ++step) {
            for (std::size_t i = 0; i < walkers.size(); ++i) {
                const std::size_t place = echoes[i].back().second;
                const std::size_t x = place % WIDTH, row = place / WIDTH;
                // x is the number of steps done in this row and not the column. At 49 the row is
                // done and the step goes down; otherwise even rows go right and odd ones left.
                const int dx = x == WIDTH - 1 ? 0 : row % 2 == 0 ? 1 : -1;
                walkers[i]->send(
                    {{"type", "player_update"}, {"data", json::object{{"gold", place}, {"progress_only", true}}}});
                walkers[i]->send({{"type", "move"}, {"dx", place == TILES - 1 ? 0 : dx}, {"dy", dx == 0 ? 1 : 0}});
            }
            for (std::size_t i = 0; i < walkers.size(); ++i) {
                const std::string name = "walker_" + std::to_string(i);
                // Each walker also hears the others, so he waits for the move with his own name.
                // The next step starts from the place that the server confirmed.
                const auto echo = walkers[i]->expect_that(
                    [&](const json::object& packet) {
                        return text_or(packet, "type", "") == "player_move" && text_or(packet, "player_id", "") == name;
                    },
                    5s);
                ASSERT_TRUE(echo.has_value()) << name << server_.log();
                echoes[i].emplace_back(tick_now(), number_of(static_cast<std::size_t>(int_or(*echo, "x", 0)),
                                                             static_cast<std::size_t>(int_or(*echo, "y", 0))));
                walkers[i]->forget();
            }
            if (step % 8 == 0) {
                const std::string name = "new_" + std::to_string(round) + "_" + std::to_string(step);
                walkers[0]->send({{"type", "register"}, {"username", name}, {"password", "secret"}});
                const auto result = walkers[0]->expect("register_result");
                ASSERT_TRUE(result && bool_or(*result, "success", false)) << name;
                // Noted only after the server has said yes; from then on the account must outlast
                // every kill. The half_ names further down are not noted, as they may end either
                // way.
                accounts.push_back(name);
            }
        }
        // In the middle of a registration.
        walkers[1]->send({{"type", "register"}, {"username", "half_" + std::to_string(round)}, {"password", "secret"}});
        std::this_thread::sleep_for(std::chrono::microseconds(chance() % 3'000));
        // Taken before the kill. A later time would move the limit of one second and ask for steps
        // that may be lost.
        const Tick killed = tick_now();
        server_.end(SIGKILL);

        // Read before the next start, so these are the files just as the kill left them.
        const json::value users = parse_json(read_file(server_.folder() / "users.json").value());
        for (const std::string& name : accounts) {
            ASSERT_TRUE(users.as_object().contains(name)) << name;
            ASSERT_TRUE(fs::exists(server_.folder() / "players" / (name + ".json"))) << name;
        }
        for (const auto& file : fs::directory_iterator(server_.folder() / "players")) {
            if (file.path().extension() == ".json") {
                ASSERT_NO_THROW(parse_json(read_file(file.path()).value())) << file.path();
            }
        }
        // Where each one must be at least; the next login tells.
        for (std::size_t i = 0; i < walkers.size(); ++i) {
            // Echoes are in order of time, so the last one that passes the test stays: the newest
            // place that is at least a second old.
            for (const auto& [when, where] : echoes[i]) {
                if (when <= killed - 1s) due["walker_" + std::to_string(i)] = where;
            }
        }
        server_.start();
    }
}

} // namespace
} // namespace qm
