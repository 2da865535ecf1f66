#include "world/remote_moves.h"

#include <gtest/gtest.h>

#include <cmath>
#include <deque>

#include "base/random.h"
#include "world/small_town.h"

namespace {

using namespace qm;
using namespace std::chrono_literals;

// Somebody else on the same map, whose steps arrive as the line lets them.
struct Other {
    Other(SmallTown& there, Tile tile) : town(there), player(there.add_player("Ben", "town", tile)), real(tile) {
        town.net.roster().add(player);
    }
    void tell(Tile tile, Direction facing) {
        town.hear(fmt::format(R"({{"type":"player_move","player_id":"Ben","x":{},"y":{},"direction":{},)"
                              R"("map":"data/maps/town.json","seq":{},"map_epoch":1}})",
                              tile.x, tile.y, static_cast<int>(facing), ++seq));
    }
    PointF seen() const {
        const PlayerFigure* figure = town.world->crowd().find("Ben");
        const PointF here{static_cast<float>(player->x), static_cast<float>(player->y)};
        return figure ? here + figure->walker.offset(1) : here;
    }

    SmallTown& town;
    PlayerPtr player;
    Tile real;
    int seq = 0;
};

TEST(RemoteMoves, OthersWalkSmoothlyOnABadLine) {
    for (const std::uint64_t seed : {1, 2, 3, 4}) {
        SmallTown town;
        town.enter("town", {1, 1});
        Other ben(town, {4, 2});
        town.pass(16ms);

        Random random(seed);
        struct Packet {
            Tick arrives;
            Tile tile;
            Direction facing;
        };
        std::deque<Packet> line;
        const Tick start = town.now;
        Tick next_step = start, last_arrival = start;
        Direction way = Direction::right;
        PointF before = ben.seen();
        int rests = 0, rest_frames = 0;
        while (town.now < start + 60s) {
            if (town.now >= next_step && town.now < start + 59s) {
                next_step += 320ms;
                if (random.chance(0.25)) way = static_cast<Direction>(random.whole(0, 3));
                const Tile to = next_tile(ben.real, way);
                if (!town.world->map().document().collision(to.x, to.y) && to.x < 19 && to.y < 8) {
                    ben.real = to;
                    auto arrives = town.now + 200ms + std::chrono::milliseconds(random.whole(-50, 50));
                    // Now and then the line is cut.
                    if (const auto cut = (arrives - start) % 10s; cut < 700ms) arrives += 700ms - cut;
                    last_arrival = std::max(last_arrival, arrives);
                    // The server sends the newest of those that wait.
                    if (!line.empty() && line.back().arrives == last_arrival) line.pop_back();
                    line.push_back({last_arrival, to, way});
                }
            }
            while (!line.empty() && line.front().arrives <= town.now) {
                ben.tell(line.front().tile, line.front().facing);
                line.pop_front();
            }
            town.pass(16ms);
            const PointF now = ben.seen();
            const float moved = std::abs(now.x - before.x) + std::abs(now.y - before.y);
            ASSERT_LE(moved, 0.25f) << "jumps after " << (town.now - start) / 1ms << " ms, seed " << seed;
            const Tile on{std::lround(now.x), std::lround(now.y)};
            ASSERT_FALSE(town.world->map().document().collision(on.x, on.y)) << "walks through a wall";
            rest_frames = moved == 0 ? rest_frames + 1 : 0;
            rests += rest_frames == 1;
            before = now;
        }
        EXPECT_EQ(tile_of(*ben.player), ben.real) << "seed " << seed;
        EXPECT_FALSE(town.world->crowd().find("Ben")->walker.is_walking());
        RecordProperty("rests" + std::to_string(seed), rests);
    }
}

TEST(RemoteMoves, AnEvenWalkHasNoPauses) {
    for (const std::uint64_t seed : {1, 2, 3, 4, 5}) {
        SmallTown town;
        town.enter("town", {1, 1});
        Other ben(town, {1, 2});
        town.pass(16ms);
        Random random(seed);
        const Tick start = town.now;
        PointF before = ben.seen();
        int still = 0;
        for (int step = 0; step < 16; ++step) {
            ben.tell({2 + step, 2}, Direction::right);
            const Tick next = start + (step + 1) * 320ms + std::chrono::milliseconds(random.whole(-30, 30));
            while (town.now < next) {
                town.pass(16ms);
                if (step > 0 && ben.seen() == before) ++still;
                before = ben.seen();
            }
        }
        EXPECT_EQ(still, 0) << "seed " << seed;
    }
}

TEST(RemoteMoves, TakeTheWayThatIsLeft) {
    struct Case {
        const char* what;
        std::vector<std::pair<Tile, Direction>> heard;
        Tile seen_after_one_frame, at_the_end;
    };
    for (const Case& c : {
             Case{"a lost step round a corner", {{{5, 3}, Direction::down}}, {4, 2}, {5, 3}},
             Case{"four tiles are walked", {{{8, 2}, Direction::right}}, {4, 2}, {8, 2}},
             Case{"five are not", {{{9, 2}, Direction::right}}, {9, 2}, {9, 2}},
             Case{"there and back at once is no way",
                  {{{5, 2}, Direction::right}, {{4, 2}, Direction::left}},
                  {4, 2},
                  {4, 2}},
         }) {
        SmallTown town;
        town.enter("town", {1, 1});
        Other ben(town, {4, 2});
        town.pass(16ms);
        for (const auto& [tile, facing] : c.heard) ben.tell(tile, facing);
        town.pass(16ms);
        EXPECT_EQ((Tile{std::lround(ben.seen().x), std::lround(ben.seen().y)}), c.seen_after_one_frame) << c.what;
        town.pass(2s);
        EXPECT_EQ(tile_of(*ben.player), c.at_the_end) << c.what;
        EXPECT_EQ(ben.player->direction, c.heard.back().second) << c.what;
    }
}

TEST(RemoteMoves, AFollowerIsLedBehindHisLeader) {
    SmallTown town;
    town.enter("town", {4, 2});
    Other ben(town, {5, 2});
    town.hear(R"({"type":"party_update","leader":"Ben","members":["Ben","Ann"],"party_epoch":1})");
    town.pass(400ms, Direction::down);
    EXPECT_EQ(tile_of(*town.me), (Tile{4, 2})) << "walks by his own keys";

    town.hear(R"({"type":"player_move","player_id":"Ann","x":5,"y":2,"direction":2,"map":"data/maps/town.json",)"
              R"("seq":1,"map_epoch":1,"server_drive":true,"server_follow":true})");
    town.pass(160ms);
    EXPECT_NEAR(town.world->crowd().find("Ann")->walker.offset(32).x, -16, 4) << "he walks there";
    town.pass(200ms);
    EXPECT_EQ(tile_of(*town.me), (Tile{5, 2}));
    EXPECT_TRUE(town.packets("move").empty());
}

} // namespace
