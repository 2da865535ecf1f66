// Two players on a real server, over a line that is as bad as they come.
#include <gtest/gtest.h>

#include <boost/asio/co_spawn.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/write.hpp>
#include <cmath>
#include <deque>

#include "base/random.h"
#include "tools/server_process.h"
#include "world/small_town.h"

namespace {

using namespace qm;
using namespace std::chrono_literals;
using asio::ip::tcp;

// Passes on what a client and the server say to each other, late, and sometimes not for a while. Nothing is lost or
// overtakes anything, as with any TCP line.
class SlowLine {
public:
    explicit SlowLine(int server_port)
        : server_port_(server_port), door_(io_, tcp::endpoint(asio::ip::address_v4::loopback(), 0)) {
        door_.non_blocking(true);
    }
    int port() const { return door_.local_endpoint().port(); }
    void cut(std::chrono::milliseconds time) { silent_until_ = tick_now() + time; }

    void poll() {
        boost::system::error_code nobody;
        tcp::socket client(io_);
        door_.accept(client, nobody);
        if (!nobody) {
            ends_[0].emplace(std::move(client));
            ends_[1].emplace(io_);
            ends_[1]->connect({asio::ip::address_v4::loopback(), static_cast<std::uint16_t>(server_port_)});
            for (auto& end : ends_) end->non_blocking(true);
        }
        for (const int from : {0, 1}) {
            if (ends_[from]) pass_on(*ends_[from], *ends_[1 - from], late_[from]);
        }
    }

private:
    struct Chunk {
        Tick due;
        std::string bytes;
    };

    void pass_on(tcp::socket& from, tcp::socket& to, std::deque<Chunk>& late) {
        std::string bytes(65536, '\0');
        boost::system::error_code error;
        bytes.resize(from.read_some(asio::buffer(bytes), error));
        if (!bytes.empty()) {
            const Tick due = std::max(tick_now() + std::chrono::milliseconds(random_.whole(75, 125)), silent_until_);
            late.push_back({late.empty() ? due : std::max(due, late.back().due), std::move(bytes)});
        }
        for (; !late.empty() && late.front().due <= tick_now(); late.pop_front()) {
            asio::write(to, asio::buffer(late.front().bytes), error);
        }
    }

    int server_port_;
    asio::io_context io_;
    tcp::acceptor door_;
    std::array<std::optional<tcp::socket>, 2> ends_; // the client's and the server's
    std::array<std::deque<Chunk>, 2> late_;
    Random random_{5};
    Tick silent_until_{};
};

class Client {
public:
    Client(const ServerProcess& server, SmallTown& town, std::string name)
        : name_(std::move(name)), line(server.port()), net(io, settings(server, line.port())), town_(town) {}

    void frame(std::optional<Direction> held = std::nullopt) {
        line.poll();
        io.restart();
        io.poll();
        net.update();
        if (world) world->update(tick_now(), {320, 256}, held);
    }
    template <class Result>
    Result finish(asio::awaitable<Result> task) {
        std::optional<Result> result;
        asio::co_spawn(io, std::move(task), [&](std::exception_ptr, Result value) { result = std::move(value); });
        for (const Tick end = tick_now() + 60s; !result && tick_now() < end; frame()) std::this_thread::sleep_for(1ms);
        return result.value_or(Result{});
    }
    std::string enter() {
        if (const auto connected = finish(net.connect()); !connected.ok()) return connected.reason;
        finish(net.register_account({.username = name_, .password = "a long password"}));
        if (const auto inside = finish(net.login(name_, "a long password")); !inside.ok()) return inside.reason;
        world.emplace(WorldParts{town_.assets, town_.maps, town_.sheets, town_.wardrobe, town_.frame, net});
        return "";
    }
    // Where this client shows somebody.
    std::optional<PointF> seen(const std::string& who) const {
        const PlayerFigure* figure = world->crowd().find(who);
        if (!figure) return std::nullopt;
        return PointF{float(figure->player->x), float(figure->player->y)} + figure->walker.offset(1);
    }

    const std::string name_;
    SlowLine line;
    asio::io_context io;
    NetworkClient net;
    std::optional<World> world;

private:
    static NetworkSettings settings(const ServerProcess& server, int port) {
        NetworkSettings settings;
        settings.hosts = {{"localhost", port}};
        settings.authority = server.certificate();
        settings.version = "9999";
        return settings;
    }
    SmallTown& town_;
};

TEST(WalkingTogether, EndsOnTheSameTilesForEverybody) {
    SmallTown town;
    std::vector<std::string> rows(24, "#......................................#");
    rows.front() = rows.back() = std::string(40, '#');
    rows[8] = "#....######........####................#";
    town.write("maps/wendlemoor.json", map_text("wendlemoor", rows));
    ServerProcess server({{"QM_ASSET_DIR", town.folder.string()}});
    Client ann(server, town, "Ann"), ben(server, town, "Ben");
    ASSERT_EQ(ann.enter(), "");
    ASSERT_EQ(ben.enter(), "");

    Random random(3);
    std::map<std::string, PointF> before;
    const auto frames = [&](std::chrono::milliseconds time, std::optional<Direction> a, std::optional<Direction> b) {
        for (const Tick end = tick_now() + time; tick_now() < end; std::this_thread::sleep_for(5ms)) {
            ann.frame(a);
            ben.frame(b);
            for (const auto& [watcher, other] : {std::pair(&ann, "Ben"), std::pair(&ben, "Ann")}) {
                const std::optional<PointF> now = watcher->seen(other);
                if (!now) continue;
                const PointF last = before.try_emplace(other, *now).first->second;
                EXPECT_LT(std::abs(now->x - last.x) + std::abs(now->y - last.y), 1) << other << " skips a tile";
                before[other] = *now;
            }
        }
    };
    frames(1s, {}, {});
    for (int round = 0; round < 2; ++round) {
        for (int leg = 0; leg < 5; ++leg) {
            const auto way = [&] { return static_cast<Direction>(random.whole(0, 3)); };
            if (leg == 3) ann.line.cut(700ms);
            frames(std::chrono::milliseconds(random.whole(100, 700)), way(), way());
        }
        const auto stands = [](const Client& client, const std::string& who) {
            const PlayerPtr player = client.net.roster().find(who);
            const auto seen = client.seen(who);
            return player && seen == PointF{float(player->x), float(player->y)} ? tile_of(*player) : Tile{-1, -1};
        };
        // A second is enough on a machine that has nothing else to do.
        const auto agree = [&] {
            return stands(ann, "Ann") == stands(ben, "Ann") && stands(ann, "Ben") == stands(ben, "Ben") &&
                   stands(ann, "Ann") != Tile{-1, -1} && stands(ben, "Ben") != Tile{-1, -1};
        };
        frames(400ms, {}, {});
        for (const Tick end = tick_now() + 5s; !agree() && tick_now() < end;) frames(50ms, {}, {});
        EXPECT_TRUE(agree()) << "round " << round;
        frames(300ms, {}, {});
        EXPECT_TRUE(agree()) << "a late correction in round " << round;
    }
}

} // namespace
