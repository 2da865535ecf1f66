// What monsters cost the client's map, and fights the server.
#include <malloc.h>

#include "base/log.h"
#include "best_time.h"
#include "server/table.h"
#include "world/monsters/encounters.h"
#include "world/small_town.h"

namespace {

using namespace qm;

// Somebody who walks through a maze for ever, with his right hand on the wall. Nobody starts a fight with him.
class Maze {
public:
    static constexpr int FRAMES = 4000;

    // Builds the same maze with or without monsters, so that the two differ in nothing else. It
    // then walks 8,000 frames before anything is timed; these also supply the count behind
    // running().
    explicit Maze(bool with_monsters) {
        town_.write("monsters.json", R"({"Slime": {"hp": 20}})");
        town_.write("map_monsters.json", R"({"maze": {"count": 6, "chase_range": 20, "trigger_range": 20,
                                                       "ambush_chance": -1}})");
        town_.write("maps/maze.json", map_text("maze", {"###############", //
                                                        "#.....#.......#", //
                                                        "#.###.#.#####.#", //
                                                        "#.#..m.m..#...#", //
                                                        "#.#.#####.#.###", //
                                                        "#...#m..#m#...#", //
                                                        "###.#.#.#.###.#", //
                                                        "#...#m#..m..#.#", //
                                                        "#.###.#####.#.#", //
                                                        "#.........#...#", //
                                                        "###############"}));
        town_.net.watch_sending({});
        town_.enter("maze", {1, 1}).set_attention(Attention::talking);
        town_.net.receive({{"type", "encounter_state"}, {"enabled", with_monsters}});
        for (int frame = 0; frame < 2 * FRAMES; ++frame) {
            // A new way is chosen once for each tile, on arrival. Until he has left it, `way_`
            // stays as it is.
            if (tile_of(*town_.me) != chosen_at_) choose_way();
            town_.pass(16ms, way_);
            for (const MapMonster& monster : town_.world->encounters()->monsters()) running_ += monster.hop() > 0;
        }
    }

    // Of the six, in an average frame.
    double running() const { return running_ / (2.0 * FRAMES); }

    // The part that is timed. It calls update() directly and counts no monsters, so that the
    // counting of the constructor doesn't add to the time.
    void frames() {
        for (int frame = 0; frame < FRAMES; ++frame) {
            if (tile_of(*town_.me) != chosen_at_) choose_way();
            town_.now += 16ms;
            town_.world->update(town_.now, town_.screen, way_);
        }
    }

private:
    void choose_way() {
        constexpr Direction CLOCKWISE[] = {Direction::up, Direction::right, Direction::down, Direction::left};
        chosen_at_ = tile_of(*town_.me);
        const auto was = std::find(std::begin(CLOCKWISE), std::end(CLOCKWISE), way_) - std::begin(CLOCKWISE);
        // Steps around CLOCKWISE: to the right, straight on, to the left, and back. When he goes
        // right (index 1), he tries down, right, up and left in that order. Turning back comes
        // last, so he does it only in a dead end.
        for (const int turn : {1, 0, 3, 2}) {
            way_ = CLOCKWISE[(was + turn) % 4];
            if (!town_.world->ground().blocked(next_tile(chosen_at_, way_))) return;
        }
    }

    SmallTown town_;
    Direction way_ = Direction::right;
    Tile chosen_at_;
    int running_ = 0;
};

// Players who each fight a wolf. Their lines are handed over as the listener does it.
class Arena {
public:
    explicit Arena(int players) {
        for (int i = 0; i < players; ++i) {
            Seat& seat = table_.join("player" + std::to_string(i));
            // The two reports of a fighter are written once, with "@" for the number of the
            // action, so that building JSON stays out of the timed turns. No name may contain an
            // "@", as turns() replaces the first one it finds.
            const auto report = [&](const std::string& actor, const std::string& target) {
                return write_json(json::object{{"type", "battle_resolved_action"},
                                               {"actor_id", actor},
                                               {"action_id", "@"},
                                               {"target_id", target},
                                               {"result_text", "Somebody misses somebody!"}});
            };
            fighters_.push_back({&seat, {report(seat.name, "wolf"), report("wolf", seat.name)}});
        }
        for (Fighter& fighter : fighters_) start(fighter);
    }

    // One after the other, and each turn until its announcement has been written.
    void turns(int count) {
        for (int i = 0; i < count; ++i) {
            // Takes the fighters in a circle. `next_` has grown by the time it is written into the
            // report below, so the numbers begin at 1 and never repeat within an Arena.
            Fighter& fighter = fighters_[next_++ % fighters_.size()];
            // A copy, because the stored text must keep its "@" for later turns. The remainder
            // lets the player and the wolf take turns.
            std::string report = fighter.reports[fighter.turns++ % 2];
            say(fighter, report.replace(report.find('@'), 1, std::to_string(next_)));
            // Keeps the pace of each fight alike whatever their number. With 200 fighters a turn
            // takes 700 / 200 + 1 = 4 ms, so each acts every 800 ms; a single one acts every 701
            // ms.
            table_.now = table_.now + std::chrono::milliseconds(700 / fighters_.size() + 1);
            table_.reception->flush(table_.now.tick);
        }
    }

    // Meant for an Arena of one: turns() goes around all fighters, but the victory and the new
    // start belong to the first. Four turns are an even number, so each fight begins with the
    // player's own report.
    void whole_fights(int count) {
        for (int i = 0; i < count; ++i) {
            turns(4);
            say(fighters_.front(), R"({"type":"battle_victory","final_enemies":[{"name":"Wolf","drops":["Fang"]}]})");
            say(fighters_.front(), R"({"type":"victory_dismiss"})");
            start(fighters_.front());
        }
        table_.pass(1s);
    }

private:
    struct Fighter {
        Seat* seat;
        std::array<std::string, 2> reports;
        std::size_t turns = 0;
    };

    // Flushing at once makes the writing of the answers part of what the line costs.
    void say(Fighter& fighter, std::string_view line) {
        fighter.seat->clear();
        table_.reception->received(fighter.seat->id, line, table_.now);
        table_.reception->flush(table_.now.tick);
    }
    void start(Fighter& fighter) { say(fighter, R"({"type":"battle_start","enemies":[{"id":"wolf"}]})"); }

    Table table_;
    std::vector<Fighter> fighters_;
    std::size_t next_ = 0;
};

} // namespace

int main() {
    // Drops the log, so that writing it doesn't count in the times.
    set_log_sink([](std::string_view) {});

    Maze chased(true), alone(false);
    double with = 1e12, without = 1e12;
    // The two mazes take turns, so that a slow spell of the machine hits both and not just one
    // side of the ratio.
    for (int run = 0; run < 40; ++run) {
        with = std::min(with, best_time([&] { chased.frames(); }, 1));
        without = std::min(without, best_time([&] { alone.frames(); }, 1));
    }
    report("4000 updates with six monsters in a maze", with, "without them", without, 2);
    fmt::print("  of which {:.1f} were on their feet in an average frame\n", chased.running());

    // Both sides do 400 turns: two for each of the 200 players, or all for one. A ratio near 1
    // means that a turn doesn't cost more because others fight too.
    Arena crowded(200), lonely(1);
    report("400 turns among 200 fights", best_time([&] { crowded.turns(400); }), "of the only one",
           best_time([&] { lonely.turns(400); }), 1.5);

    Arena endless(1);
    // The first hundred fights let tables and buffers grow to their usual size before the heap is
    // read.
    endless.whole_fights(100);
    const auto early = static_cast<std::int64_t>(mallinfo2().uordblks);
    // Had each of these fights left 16 bytes behind, the difference would be 158,400. It is
    // signed, since the heap may also have shrunk.
    endless.whole_fights(9'900);
    fmt::print("after 10,000 fights the server holds {:+} bytes against after 100\n",
               static_cast<std::int64_t>(mallinfo2().uordblks) - early);
}
