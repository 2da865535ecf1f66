// Several players in one town, each with a client and a line of his own.
#include <cmath>

#include "world/small_town.h"
#include "world/village.h"

namespace qm {
namespace {

// The starting town, with an inn whose door is its pad.
class Together : public testing::Test {
protected:
    // Runs after the member data has been set, so the folder is already there to be added to. The
    // log is silenced for the whole test, and the destructor has to undo that.
    Together() {
        set_log_sink([](std::string_view) {});
        std::vector<std::string> rows(96, "#......................................#");
        rows.front() = rows.back() = std::string(40, '#');
        // The wall above the door at (8,9) leaves the tile below it, (8,10), as the way straight
        // out.
        rows[8] = "#....######........####................#";
        rows[9] = "#....###E##............................#";
        write_below(data, "maps/wendlemoor.json", map_text("wendlemoor", rows));
        // The winter map has the same id and differs in this row only, where water or ice may be
        // drawn differently without moving the door.
        rows[8] = "#....######~~~~~~~~####................#";
        write_below(data, "maps/wendlemoor_winter.json", map_text("wendlemoor", rows));
        // A key is the map's name followed by the character of its pad. The two links lead to each
        // other's pads, so that one comes out where one went in.
        write_below(data, "teleport_links.json", R"({"wendlemoorE": {"target": {"map": "inn", "position": [4, 3]}},
                                         "inn1": {"target": {"map": "wendlemoor", "position": [8, 9]}}})");
        write_below(data, "npcs.json", R"([
            {"name": "Tam", "map_name": "data/maps/wendlemoor.json", "x": 12, "y": 14, "sprite": "npcs/boy.png",
             "stationary": false, "dialogue": ["Hello."]},
            {"name": "Lio", "map_name": "data/maps/wendlemoor.json", "x": 20, "y": 20, "sprite": "npcs/boy.png",
             "stationary": false, "dialogue": ["Hello."]}])");
    }
    ~Together() override {
        set_log_sink({});
        fs::remove_all(data);
    }

    // Everybody there stands still on a tile, and it is the same one to both clients and the server.
    static testing::AssertionResult agree(Villager& ann, Villager& ben) {
        // Four comparisons, since each client is asked about its own player as well as about the
        // other.
        for (Villager* who : {&ann, &ben}) {
            const Place place = who->on_server();
            for (const Villager* watcher : {&ann, &ben}) {
                const auto seen = watcher->sees(who->seat.name);
                // The exact comparison is meant: halfway through a step the offset is a fraction
                // of a tile, so this also shows that he stands still.
                if (!seen || *seen != PointF{float(place.tile.x), float(place.tile.y)}) {
                    return testing::AssertionFailure()
                           << who->seat.name << " is at " << place.tile.x << "," << place.tile.y << " to the server, "
                           << watcher->seat.name << " sees him at " << (seen ? seen->x : -1) << ","
                           << (seen ? seen->y : -1);
                }
            }
        }
        return testing::AssertionSuccess();
    }

    const fs::path data = small_town_data();
};

TEST_F(Together, GoIntoTheInnAndOutAgain) {
    Village village(data);
    Villager &ann = village.add("Ann"), &ben = village.add("Ben");
    // The 400 ms without a key let a begun step of 320 ms end and the news of it get round.
    const auto walk = [&](Villager& who, Direction way, std::chrono::milliseconds time) {
        who.held = way;
        village.pass(time);
        who.held.reset();
        village.pass(400ms);
    };
    // Puts somebody down without walking. The server learns of it only through report_arrival(),
    // and the others need the time after it to hear.
    const auto at_the_door = [&](Villager& who, Tile tile) {
        who.me->x = tile.x;
        who.me->y = tile.y;
        who.net.report_arrival();
        village.pass(600ms);
    };
    const Tile door{8, 9};
    // Asks one client's own ground, so that each can be checked for having heard of the door.
    const auto door_is_open = [&](const Villager& who) { return !who.world->ground().blocked(door); };

    for (const char* season : {"winter", "summer"}) {
        SCOPED_TRACE(season);
        // The village keeps its people in a std::list, so ann and ben stay valid when another is
        // added.
        Villager& visitor = village.add(); // nobody looks at the form for hours without a word
        ASSERT_EQ(ann.net.mirror().weather()->season, season);
        ASSERT_EQ(ann.world->map().winter(), std::string_view(season) == "winter");
        at_the_door(ann, {8, 11});
        at_the_door(ben, {9, 11});
        // One step, from (8,11) to (8,10), which leaves her facing the shut door.
        walk(ann, Direction::up, 300ms);
        EXPECT_FALSE(door_is_open(ann));
        EXPECT_TRUE(std::holds_alternative<TouchedDoor>(ann.world->interact()));
        village.pass(100ms);
        EXPECT_TRUE(door_is_open(ann));
        EXPECT_TRUE(door_is_open(ben));
        EXPECT_TRUE(door_is_open(visitor));

        // The step onto (8,9) brings her to the inn's pad at (4,3), and straight on from there is
        // (4,2).
        walk(ann, Direction::up, 300ms);
        EXPECT_EQ(place_of(*ann.me), (Place{MapId("inn"), {4, 2}}));
        EXPECT_EQ(ann.on_server(), place_of(*ann.me));
        EXPECT_FALSE(ben.sees("Ann")) << "she has gone in";
        walk(ben, Direction::left, 300ms);
        // Two steps take 640 ms: to (8,10) and onto the pad at (8,9).
        walk(ben, Direction::up, 700ms);
        EXPECT_EQ(ben.me->map, "data/maps/inn.json");
        EXPECT_TRUE(agree(ann, ben));

        walk(ann, Direction::down, 300ms);
        EXPECT_EQ(place_of(*ann.me), (Place{MapId("wendlemoor"), {8, 10}}));
        EXPECT_FALSE(door_is_open(ann)) << "it closes behind her";
        // She steps aside to (7,10) before Ben walks down.
        walk(ann, Direction::left, 300ms);
        walk(ben, Direction::down, 300ms);
        EXPECT_TRUE(agree(ann, ben));
        visitor.net.request_player_list(); // as the form does all the time
        village.pass(1s);
        // Both sides are optional, so somebody whom neither client shows counts as equal too.
        for (const char* name : {"Ann", "Ben"}) EXPECT_EQ(visitor.sees(name), ann.sees(name)) << name;

        // Moves the server's clock on by six hours in all, which brings the season that the next
        // round asks for. The second after each jump lets the clients hear of it.
        for (int quarters = 0; quarters < 2; ++quarters) {
            village.table.now = village.table.now + 3h;
            village.pass(1s);
        }
    }
}

TEST_F(Together, AFollowerComesInLookingAsHisLeaderDoes) {
    Village village(data);
    Villager &ann = village.add("Ann"), &ben = village.add("Ben");
    // Ann starts right below the door and Ben four tiles to her right, so up is not simply the way
    // that he was heading.
    for (const auto& [who, tile] : {std::pair{&ann, Tile{8, 10}}, {&ben, Tile{12, 10}}}) {
        who->me->x = tile.x;
        who->me->y = tile.y;
        who->net.report_arrival();
    }
    village.pass(600ms);
    // Joins on the server directly, without a request from Ben. The clients are then handed the
    // party_update past their lines, so both know their leader before she moves.
    village.table.server->parties.join("Ben", "Ann");
    for (Villager* who : {&ann, &ben}) {
        who->net.receive(
            {{"type", "party_update"}, {"leader", "Ann"}, {"members", {"Ann", "Ben"}}, {"party_epoch", 1}});
    }
    ann.held = Direction::up; // against the door, which is shut
    village.pass(300ms);
    ann.world->interact();
    // The key is still held, so she walks in as soon as the door is open; one step of 320 ms fits
    // into this.
    village.pass(500ms);
    ann.held.reset();
    village.pass(400ms);

    ASSERT_EQ(ann.on_server().map, MapId("inn"));
    ASSERT_EQ(ben.on_server().map, MapId("inn"));
    ASSERT_TRUE(ann.sees("Ben"));
    // Ben has pressed no key. His direction is kept in three places, and they must not differ
    // after he was taken along.
    EXPECT_EQ(ben.me->direction, Direction::up) << "on his own screen";
    EXPECT_EQ(ann.world->crowd().find("Ben")->player->direction, Direction::up) << "on his leader's";
    EXPECT_EQ(ben.seat.record().direction(), std::int64_t(Direction::up)) << "to whoever asks the server";
}

TEST_F(Together, MeetTheSamePeopleAtTheSamePlaces) {
    Village village(data);
    while (village.table.server->world_clock.is_night()) village.table.pass(1s);
    // The clients join only when the loop above has brought the server to daytime.
    Villager &ann = village.add("Ann"), &visitor = village.add();
    // Gives the townspeople time to leave their first tiles, so that Ben must be told where they
    // are now and can't go by npcs.json alone.
    village.pass(20s);
    Villager& ben = village.add("Ben"); // who comes later
    const auto where = [](const Townsman& one) {
        // An offset for tiles of size 1 is a fraction of a tile, so positions in mid-step can be
        // compared too.
        return PointF{float(one.place.tile.x), float(one.place.tile.y)} + one.offset(1);
    };
    std::set<std::pair<std::int64_t, std::int64_t>> tiles;
    for (int i = 0; i < 40; ++i) {
        village.pass(500ms);
        for (std::size_t who = 0; who < 2; ++who) {
            // The index stands for the same townsman in each client, so all of them must keep the
            // people in the same order.
            const Townsman& townsman = ann.world->people().all()[who];
            tiles.insert({townsman.place.tile.x, townsman.place.tile.y});
            for (const Villager* other : {&ben, &visitor}) {
                const Townsman& same = other->world->people().all()[who];
                EXPECT_EQ(same.place.map, townsman.place.map) << townsman.name;
                EXPECT_NEAR(where(same).x, where(townsman).x, 0.1) << townsman.name;
                EXPECT_NEAR(where(same).y, where(townsman).y, 0.1) << townsman.name;
                EXPECT_EQ(same.hidden, townsman.hidden) << townsman.name;
            }
        }
    }
    // Two people who stand still would already give two tiles; a third proves that somebody has
    // walked.
    EXPECT_GT(tiles.size(), 2u) << "nobody walks";
}

TEST_F(Together, AnItemComesBackWholeFromTheServer) {
    Village village(data);
    Villager& ann = village.add("Ann");
    // Fills many fields with values of their own, so that one lost on the way to the server and
    // back shows in the comparison.
    const Item axe{.name = "Old Axe",
                   .type = "equipment",
                   .slot = "weapon",
                   .bonus = {{"strength", 3}},
                   .level_req = 7,
                   .set_id = "woodcutter",
                   .set_size = 3,
                   .set_bonus = {{"vitality", 2}},
                   .tags = {"tool", "woodcutting"}};
    ann.me->inventory.add(axe, 2);
    for (int i = 0; i < 20; ++i) {
        // Changes something in each round, so that no report is the same as the one before.
        ++ann.me->gold;
        ann.net.report_progress(ReportParts::everything());
        village.pass(200ms);
    }
    // Only the server's time goes on here, which lets it write the file that is read next.
    village.table.pass(2s);
    const json::value saved = parse_json(read_file(village.table.folder / "players" / "Ann.json").value());
    const json::array& rows = saved.at("inventory").as_array();
    EXPECT_EQ(StackedItem::from_dict(rows.at(rows.size() - 1).as_object()), (StackedItem{axe, 2}));
    ASSERT_FALSE(ann.me->inventory.stacks.empty());
    // The client's own stack must have come through the twenty reports unchanged as well.
    EXPECT_EQ(ann.me->inventory.stacks.back(), (StackedItem{axe, 2}));
}

// Inside this unnamed namespace the name hides the BadLine that Villager derives from; this one
// only holds the numbers of a case.
struct BadLine {
    std::chrono::milliseconds delay, jitter, cut; // of each way
    std::chrono::milliseconds rest;               // until everybody must agree
};

TEST_F(Together, EndOnTheSameTilesForEverybodyWhateverTheLine) {
    for (const auto& [delay, jitter, cut, rest] :
         {BadLine{100ms, 25ms, 700ms, 1s}, BadLine{200ms, 50ms, 700ms, 1500ms}}) {
        SCOPED_TRACE(fmt::format("{} ms away", delay.count()));
        Village village(data);
        Villager &ann = village.add("Ann"), &ben = village.add("Ben");
        village.pass(1s);
        // The line turns bad only after a good second, in which both have come to see each other.
        // A step passes two lines, up from the one and down to the other, so it is seen about 200
        // ms late with a delay of 100.
        for (Villager* one : {&ann, &ben}) {
            one->delay = delay;
            one->jitter = jitter;
        }
        Random random(3);
        std::map<std::string, PointF> before;
        std::map<std::string, std::int64_t> corrected;
        const auto watch = [&] {
            for (const auto& [watcher, other] : {std::pair(&ann, "Ben"), std::pair(&ben, "Ann")}) {
                const PointF now = watcher->sees(other).value();
                // At first sight this stores the present place and returns it, so the first
                // distance is 0.
                const PointF last = before.try_emplace(other, now).first->second;
                // The watch runs after each frame of 10 ms, in which a step of 320 ms covers about
                // 0.03 tiles. A failed ASSERT leaves only this lambda; the test itself goes on.
                ASSERT_LT(std::abs(now.x - last.x) + std::abs(now.y - last.y), 0.5) << other << " skips a tile";
                before[other] = now;
            }
            // One's own figure never jumps either.
            for (const Villager* one : {&ann, &ben}) {
                const PointF now = one->sees(one->seat.name).value();
                const PointF last = before.try_emplace("own " + one->seat.name, now).first->second;
                // An entry arises only when somebody jumps, so the empty map at the end means that
                // no client had to put its own player back.
                if (std::abs(now.x - last.x) + std::abs(now.y - last.y) > 0.5) ++corrected[one->seat.name];
                before["own " + one->seat.name] = now;
            }
        };
        for (int round = 0; round < 12; ++round) {
            for (int leg = 0; leg < 6; ++leg) {
                for (Villager* one : {&ann, &ben}) {
                    one->held = static_cast<Direction>(random.whole(0, 3));
                }
                // Only Ann's line is cut, and the walking goes on meanwhile. The last four legs
                // may take as little as 400 ms together, so up to 300 of the 700 can reach into
                // the rest.
                if (leg == 2) ann.cut_line(cut);
                village.pass(std::chrono::milliseconds(random.whole(100, 900)), watch);
            }
            ann.held = ben.held = std::nullopt;
            // Both have let go, and what is still on the line must arrive within this time. The
            // watch goes on, since a late correction would show here.
            village.pass(rest, watch);
            ASSERT_TRUE(agree(ann, ben)) << "round " << round;
        }
        EXPECT_THAT(corrected, testing::IsEmpty());
    }
}

} // namespace
} // namespace qm
