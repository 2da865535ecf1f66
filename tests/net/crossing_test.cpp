// Through doors on a long line: what a player does before the server's answer reaches him counts as well.
#include <deque>

#include "net/screen.h"
#include "server/table.h"

namespace qm {
namespace {

// A client and a real server, and between them a line that takes its time. Both clocks go together.
class FarPlayer {
public:
    explicit FarPlayer(std::chrono::milliseconds delay) : delay_(delay) {
        table_.server->players.go_to_map(seat_.record(), "town", 10, 10);
        me->map = seat_.record().map();
    }

    void pass(std::chrono::milliseconds time) {
        for (; time.count() > 0; time -= STEP) {
            for (const json::object& packet : std::exchange(screen_.sent, {})) {
                up_.push_back({screen_.now + delay_, write_json(json::value(packet))});
            }
            for (const json::object& packet : seat_.heard()) {
                down_.push_back({screen_.now + delay_, write_json(json::value(packet))});
            }
            seat_.clear();
            for (; !up_.empty() && up_.front().due <= screen_.now; up_.pop_front()) seat_.writes(up_.front().line);
            for (; !down_.empty() && down_.front().due <= screen_.now; down_.pop_front()) {
                screen_.hear(down_.front().line);
            }
            table_.pass(STEP);
            screen_.pass(STEP);
        }
    }
    void walk(Direction way) {
        const Tile from = tile_of(*me);
        screen_.client.step(from, way);
        me->x = next_tile(from, way).x;
        me->y = next_tile(from, way).y;
        pass(300ms);
    }
    void cross(const char* map, Tile exit) {
        me->map = MapId(map).wire_path();
        me->x = exit.x;
        me->y = exit.y;
        screen_.client.report_arrival();
        pass(200ms);
    }
    // What became of him without his own doing.
    std::vector<std::string> surprises() { return screen_.world.notes(); }
    Place on_server() { return {MapId(seat_.record().map()), {seat_.record().x(), seat_.record().y()}}; }

private:
    struct Late {
        Tick due;
        std::string line;
    };
    static constexpr std::chrono::milliseconds STEP{10};

    Table table_;
    Seat& seat_ = table_.join("Ann");
    Screen screen_;
    std::chrono::milliseconds delay_;
    std::deque<Late> up_, down_;

public:
    const PlayerPtr me = screen_.log_in("Ann");
};

TEST(Crossing, HeWalksOnBehindADoorWhateverTheLine) {
    for (const auto delay : {0ms, 100ms, 200ms, 600ms}) {
        FarPlayer ann(delay);
        ann.walk(Direction::up);
        ann.walk(Direction::up);
        ann.cross("inn", {4, 6});
        ann.walk(Direction::up);
        ann.walk(Direction::up);
        ann.walk(Direction::left);
        ann.pass(2s);
        EXPECT_THAT(ann.surprises(), testing::IsEmpty()) << delay.count() << " ms";
        EXPECT_EQ(place_of(*ann.me), (Place{MapId("inn"), {3, 4}})) << delay.count() << " ms";
        EXPECT_EQ(ann.on_server(), place_of(*ann.me)) << delay.count() << " ms";
    }
}

TEST(Crossing, HeTurnsRoundInTheDoor) {
    for (const auto delay : {0ms, 100ms, 200ms, 600ms}) {
        FarPlayer ann(delay);
        for (int times = 0; times < 3; ++times) {
            ann.walk(Direction::up);
            ann.cross("inn", {4, 6});
            ann.walk(Direction::down);
            ann.cross("town", {10, 10});
        }
        ann.walk(Direction::down);
        ann.pass(2s);
        EXPECT_THAT(ann.surprises(), testing::IsEmpty()) << delay.count() << " ms";
        EXPECT_EQ(place_of(*ann.me), (Place{MapId("town"), {10, 11}})) << delay.count() << " ms";
        EXPECT_EQ(ann.on_server(), place_of(*ann.me)) << delay.count() << " ms";
    }
}

} // namespace
} // namespace qm
