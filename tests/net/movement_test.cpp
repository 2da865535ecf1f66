/*
 * Plays the server's movement packets to a client on a Screen and checks who ends up where.
 * Packets go in through hear(), time goes on through pass(), and the outcome is read from the
 * world's notes and from what the client has sent. Both readings use up what they return, so a
 * read added or taken away changes what the later checks see. The local player walks ahead of the
 * server, and its answers either confirm his steps or put him elsewhere.
 */
#include <gmock/gmock.h>

#include "base/text.h"
#include "net/screen.h"

namespace qm {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The last argument is pasted in as it stands and must hold at least one whole JSON member; with
// none, the comma before it would spoil the packet. Doubled braces are how fmt writes a single
// one.
std::string move(std::string_view who, Tile tile, std::string_view more) {
    return fmt::format(R"({{"type":"player_move","player_id":"{}","x":{},"y":{},"map":"data/maps/town.json",{}}})", who,
                       tile.x, tile.y, more);
}

TEST(Movement, OthersWalkOnByEachNewStepAndByNoOldOne) {
    Screen screen;
    screen.log_in("Ann");
    screen.hear(move("Ben", {5, 5}, R"("seq":10,"map_epoch":2)"));
    EXPECT_THAT(screen.world.notes(), ElementsAre("Ben walks to 5,5"));
    EXPECT_EQ(screen.last_sent("request_player_list").size(), 1) << "to learn who he is";

    struct Case {
        const char* count;
        bool walks;
    };
    // The next tile to Ben's right. It goes on only after an accepted step, so each packet asks
    // for a walk of one tile.
    std::int64_t x = 6;
    // Within epoch 2 the count must rise: 11 is taken once, 9 is too old, and 99 fails because it
    // belongs to epoch 1. Without an epoch, 12 still follows 11. Epoch 3 may start again at 1, a
    // move without a count is dropped, and a count written as text is read as a number.
    for (const Case& c :
         {Case{R"("seq":11,"map_epoch":2)", true}, Case{R"("seq":11,"map_epoch":2)", false},
          Case{R"("seq":9,"map_epoch":2)", false}, Case{R"("seq":99,"map_epoch":1)", false}, Case{R"("seq":12)", true},
          Case{R"("seq":1,"map_epoch":3)", true}, Case{R"("map_epoch":3)", false}, Case{R"("seq":"2")", true}}) {
        screen.hear(move("Ben", {x, 5}, c.count));
        EXPECT_EQ(screen.world.notes().size(), c.walks ? 1 : 0) << c.count;
        x += c.walks ? 1 : 0;
    }
    // The count of 50 is new, but the map is another one, so he is placed there and doesn't walk.
    screen.hear(R"({"type":"player_move","player_id":"Ben","x":1,"y":1,"map":"inn","seq":50})");
    EXPECT_THAT(screen.world.notes(), ElementsAre("Ben stands on inn 1,1"));
    screen.hear(move("Cid", {5, 5}, R"("seq":1)"));
    EXPECT_TRUE(screen.last_sent("request_player_list").empty()) << "the first request is still to be answered";
}

// The local player's steps and what the server answers. Between them he walks on: "r" is a step to the right from
// where he stands, "l" one to the left.
TEST(Movement, ADifferentAnswerPutsHimWhereTheServerHasHim) {
    struct Case {
        const char* what;
        const char* story;
        Tile ends;
        // How many notes the whole story leaves. A confirmed step leaves none.
        std::size_t corrections;
    };
    // "2@11" is an answer to his second step, with the tile (11, 10); "-@11" one to none of them.
    for (const Case& c : {
             // An answer is held against the tile that its own step led to, not against where he
             // stands now. With "r r r 1@11 2@11 3@11" he is at 13 when the first answer fits; the
             // second says 11 where 12 was expected and puts him back, and the third then changes
             // nothing: one correction.
             Case{"all is well", "r r 1@11 r 2@12 3@13", {13, 10}, 0},
             Case{"answers are joined", "r r r 3@13", {13, 10}, 0},
             Case{"the second is refused, and with it the third", "r r r 1@11 2@11 3@11", {11, 10}, 1},
             Case{"he walks on before he hears of it", "r r r 2@11 r 3@11 4@12", {12, 10}, 1},
             Case{"the last one is refused", "r 1@10", {10, 10}, 1},
             Case{"moved without a step", "r 1@11 -@15", {15, 10}, 1},
             Case{"moved while a step is on its way", "r -@15 1@15", {15, 10}, 1},
             Case{"the server stalls, and then takes all", "r r r wait 1@11 2@12 3@13", {13, 10}, 3},
             Case{"it stalls, and he walks on", "r r wait r 1@11 2@12 3@13", {13, 10}, 0},
             Case{"there and back", "r l 1@11 2@10", {10, 10}, 0},
         }) {
        Screen screen;
        const PlayerPtr ann = screen.log_in("Ann");
        int seq = 0;
        for (const std::string& word : split(c.story, ' ')) {
            // Seven seconds without an answer. If no step follows them, each late answer moves
            // him, from 13 to 11, 12 and 13 again, which makes three corrections. If he has
            // stepped on since, the same answers still match their steps and leave no note.
            if (word == "wait") {
                screen.pass(7s);
                continue;
            }
            if (word == "r" || word == "l") {
                const Direction way = word == "r" ? Direction::right : Direction::left;
                // The client is told first, because it needs the tile that the step leaves. Moving
                // the character is the caller's part, so the test does it on the next line.
                screen.client.step(tile_of(*ann), way);
                ann->x = next_tile(tile_of(*ann), way).x;
                continue;
            }
            // The step is a single character and the tile begins at index 2, so a story can't
            // number its steps beyond 9. A minus leaves client_seq out, which makes the packet an
            // answer to no step.
            const std::string to_step = word[0] == '-' ? "" : fmt::format(R"(,"client_seq":{})", word[0]);
            screen.pass(50ms);
            // The server's own count is separate from client_seq and rises with each packet, so
            // that none is dropped as old.
            screen.hear(move("Ann", {std::stoi(word.substr(2)), 10}, fmt::format(R"("seq":{}{})", ++seq, to_step)));
        }
        EXPECT_EQ(tile_of(*ann), c.ends) << c.what;
        EXPECT_EQ(screen.world.notes().size(), c.corrections) << c.what;
    }
}

TEST(Movement, AStepSaysWhereItBegins) {
    Screen screen;
    screen.log_in("Ann");
    // He stands on 10,10 already; this only teaches the client epoch 4, which his step must then
    // carry.
    screen.hear(move("Ann", {10, 10}, R"("seq":1,"map_epoch":4)"));
    screen.client.step({10, 10}, Direction::up);
    EXPECT_EQ(write_json(screen.last_sent("move")),
              R"({"type":"move","dx":0,"dy":-1,"seq":1,"map_epoch":4,"x":10,"y":10,"map":"data/maps/town.json"})");
    screen.pass(90ms);
    // This answers the step sent 90 ms ago. As the first sample it becomes the round trip without
    // smoothing.
    screen.hear(move("Ann", {10, 9}, R"("seq":2,"client_seq":1)"));
    EXPECT_EQ(screen.client.latency().round_trip(), 90);
}

TEST(Movement, AFollowerWalksByTheServersSteps) {
    Screen screen;
    screen.log_in("Ann");
    // He took no step to this tile himself, yet with these marks it is noted as a walk behind the
    // leader and not as a correction.
    screen.hear(move("Ann", {10, 11}, R"("seq":1,"server_drive":true,"server_follow":true)"));
    EXPECT_THAT(screen.world.notes(), ElementsAre("Ann walks to 10,11 behind the leader"));
}

TEST(Movement, TeleportsCountOnceAndNeverLeadNowhere) {
    Screen screen;
    const PlayerPtr ann = screen.log_in("Ann");
    ann->max_hp = 50;
    ann->hp = 0;
    const auto teleport = [&](std::string_view fields) {
        screen.hear(fmt::format(R"({{"type":"teleport","player_id":"Ann",{}}})", fields));
        return screen.world.notes();
    };
    const std::string to_inn = R"("map":"data/maps/inn.json","x":3,"y":4,"map_epoch":5,"reason":"respawn")";
    EXPECT_THAT(teleport(to_inn), ElementsAre("goes to inn to wake", "Ann stands on inn 3,4"));
    // Waking on a respawn fills hp from 0 up to max_hp.
    EXPECT_EQ(ann->hp, 50);
    // One tile off the target, so that he isn't simply there already when the packet comes again.
    ann->x = 4;
    screen.pass(1s);
    EXPECT_THAT(teleport(to_inn), IsEmpty()) << "the same packet again";
    // Three seconds after the first packet, the same one no longer passes for a repeat.
    screen.pass(2s);
    EXPECT_THAT(teleport(to_inn), ElementsAre("goes to inn to wake", "Ann stands on inn 3,4"));
    EXPECT_THAT(teleport(R"("map":"town","x":1,"y":1,"map_epoch":4)"), IsEmpty()) << "from before the last one";
    EXPECT_THAT(teleport(R"("map":"inn","x":3,"y":4,"map_epoch":5)"), IsEmpty()) << "he is there";
    EXPECT_THAT(teleport(R"("map":"nowhere","x":1,"y":1,"map_epoch":6)"), ElementsAre("goes to nowhere"));
    // The move to a map that can't be entered is noted, but he keeps his old place.
    EXPECT_EQ(place_of(*ann), (Place{MapId("inn"), {3, 4}}));
    // The fields may also lie under "data", and a coordinate may be text.
    EXPECT_THAT(teleport(R"("data":{"map":"town","x":"7","y":8})"),
                ElementsAre("goes to town", "Ann stands on town 7,8"));
    EXPECT_THAT(teleport(R"("map":"town","x":null,"y":8)"), IsEmpty());

    screen.hear(R"({"type":"teleport","player_id":"Stranger","map":"town","x":1,"y":1})");
    EXPECT_FALSE(screen.last_sent("request_player_list").empty());
}

} // namespace
} // namespace qm
