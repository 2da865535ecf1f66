// From the first sight of a monster to the fight, and what the map is like afterwards.
#include <fmt/format.h>
#include <gmock/gmock.h>

#include <set>

#include "base/settings.h"
#include "battle/battle.h"
#include "checkout.h"
#include "world/monsters/encounters.h"
#include "world/small_town.h"

namespace {

using namespace qm;
using testing::ElementsAre;

// The tier comes as a number, as text and as "boss", and hp is missing from some, so that reading
// the catalog meets each form. The key bat_1 differs from its name Bat, which shows whether a test
// looks at keys or names.
constexpr const char* MONSTERS = R"({
    "Slime": {"name": "Slime", "tier": 0, "hp": 20}, "bat_1": {"name": "Bat", "tier": 1},
    "Imp": {"name": "Imp", "tier": "2"}, "King": {"name": "King", "tier": "boss", "hp": 500}})";

// A client alone with one map, where its player has been for a while; the test plays the server.
struct Wilds : SmallTown {
    // The text in habitat is pasted in behind the last value of the entry, so it has to begin with
    // a comma. It may name "monsters" or "ambush_chance" a second time; the later value is the one
    // that counts.
    Wilds(const std::vector<std::string>& rows, Tile start, std::string_view habitat = "") {
        write("monsters.json", MONSTERS);
        // A chance of 0 would be read as 0.35, as the test of the habitats shows, so a negative
        // one stands for no ambush.
        write("map_monsters.json",
              fmt::format(R"({{"wilds": {{"monsters": ["Slime"], "ambush_chance": -1 {}}}}})", habitat));
        write("maps/wilds.json", map_text("wilds", rows));
        enter("wilds", start);
        put_me({1'000, 0}); // far from all monsters
        // Whoever has just entered a map meets no monsters until he has moved and a moment has
        // gone by. This uses up that time, so a test starts with the monsters in place.
        pass(4s);
        put_me(start);
        // One frame lets the world see her at the start. A monster near enough may wake in it
        // already.
        pass(16ms);
    }

    std::span<const MapMonster> monsters() const { return world->encounters()->monsters(); }
    // Needs at least one monster, since front() of an empty span is undefined.
    const MapMonster& monster() const { return monsters().front(); }
    // Sets her down without a walk, through walls if need be. The world notices with the next
    // frame.
    void put_me(Tile tile) {
        me->x = tile.x;
        me->y = tile.y;
    }
    // The enemies of the fight that is asked for within this time; none when there is none.
    json::array fight_within(std::chrono::milliseconds time, std::optional<Direction> held = std::nullopt) {
        // Runs whole frames, so 1s becomes 63 of them, or 1008 ms. Old packets are dropped first,
        // so that only a start asked for during this call is returned. If a fight is already on,
        // no frame runs and the result is empty.
        for (sent.clear(); time > 0ms && !net.in_fight(); time -= 16ms) pass(16ms, held);
        const auto starts = packets("battle_start");
        return starts.empty() ? json::array() : starts.back().at("enemies").as_array();
    }
    // Answers as the server does: first the enemies, then the turn queue with a new battle id. It
    // also works without a request from the client, which some tests use for fights that no
    // monster on the map began.
    void begin_fight(const json::array& enemies) {
        net.receive({{"type", "battle_enemies"}, {"enemies", enemies}, {"leader_id", "Ann"}});
        hear(fmt::format(R"({{"type":"battle_turn_queue","battle_id":"{}","party":["Ann"],"turn_queue":["Ann"]}})",
                         new_uuid()));
    }
    // The order matters: the victory opens the recap, the key closes it a second later, and only
    // then does the server end the battle. The clock moves by that second without a frame of the
    // world.
    void win() {
        hear(R"({"type":"broadcast_battle_victory","leader_id":"Ann"})");
        now += 1s;
        net.battle()->press(MenuKey::confirm, now); // she has read what it brought
        hear(R"({"type":"battle_end","defeat":false})");
        net.update();
    }
    // Sends back the place where she already stands, so the flight itself doesn't take her away
    // from the monster.
    void flee() { net.receive({{"type", "broadcast_battle_flee"}, {"map", me->map}, {"x", me->x}, {"y", me->y}}); }
};

// The monster lives at x 0, so its x is also its distance from home.
const std::vector<std::string> ROAD{"m.............................."};

TEST(Habitats, NameTheMonstersOfEachMap) {
    SmallTown town;
    town.write("monsters.json", MONSTERS);
    // The keys and names are untidy on purpose. A path with capitals still belongs to "forest1",
    // an unknown tier or name is left out, and names are matched without regard to case or outer
    // spaces, with repeats dropped. In "b" the names win over the tiers; in "c" no name is known,
    // so the tiers are used.
    town.write("map_monsters.json", R"({
        "Maps/Forest1.JSON": [1, "2", "x"],
        "b": {"tiers": [2], "monsters": [" slime", {"name": "bat"}, "Nobody", "SLIME"]},
        "c": {"tiers": [2], "monsters": ["Nobody"], "count": [4, 2], "chase_range": 2, "ambush_chance": 0},
        "d": {"monsters": ["Slime"], "count": 2, "roaming": 5}})");
    const MonsterCatalog catalog(town.sheets);
    const Habitats habitats(town.assets, catalog);
    // The last three maps have no entry, and their pools follow from the map's id alone.
    const std::pair<const char*, const char*> cases[] = {
        {"forest1", "bat_1 Imp "}, {"b", "Slime bat_1 "},       {"c", "Imp "},
        {"old_ruins", "Imp "},     {"mountain_pass", "bat_1 "}, {"meadow", "Slime King "}};
    for (const auto& [map, expected] : cases) {
        std::string pool;
        // Each key is followed by a space, so the comparison also covers the order of the pool.
        for (const MonsterKind* kind : habitats.of(MapId(map)).pool) pool += kind->key + ' ';
        EXPECT_EQ(pool, expected) << map;
    }

    Random random(1);
    const Habitat usual = habitats.of(MapId("b")), counted = habitats.of(MapId("c"));
    // Without a number in the entry, the size of the ground decides: no tiles give no monster, a
    // single one gives one, 200 give four and 900 give six.
    for (const auto& [tiles, number] : {std::pair(0u, 0u), {1, 1}, {100, 2}, {200, 4}, {900, 6}}) {
        EXPECT_EQ(usual.draw_number_on_map(tiles, random), number) << tiles;
    }
    std::set<std::size_t> drawn;
    // The bounds were written as [4, 2] and are put in order. Fifty draws from a fixed seed bring
    // up each of 2, 3 and 4, and nothing outside them.
    for (int i = 0; i < 50; ++i) drawn.insert(counted.draw_number_in_fight(0, random));
    EXPECT_THAT(drawn, ElementsAre(2, 3, 4));
    // One enemy for each person in the group, but a group of six still meets only four.
    for (const auto& [friends, number] : {std::pair(0u, 1u), {2, 3}, {5, 4}}) {
        EXPECT_EQ(usual.draw_number_in_fight(friends, random), number) << friends;
    }
    // Here both numbers are given: "roaming" holds for the map, where 900 tiles would otherwise
    // give six, and "count" for a fight.
    const Habitat crowded = habitats.of(MapId("d"));
    EXPECT_EQ(crowded.draw_number_on_map(900, random), 5);
    EXPECT_EQ(crowded.draw_number_in_fight(0, random), 2);
    EXPECT_EQ(counted.senses.trigger, 2);
    // The entry says 0, which is taken as if no chance had been given.
    EXPECT_EQ(counted.ambush_chance, 0.35);
}

TEST(MapMonsters, WakeChaseAndGoHome) {
    Wilds wilds(ROAD, {3, 0});
    wilds.pass(1s);
    // Three tiles are too far to wake it.
    EXPECT_EQ(wilds.monster().spot().x, 0);

    wilds.put_me({2, 0});
    wilds.pass(16ms);
    // She is now well beyond the distance that wakes a monster, but once awake it follows. The
    // frame before and the 984 ms after make one second, in which it gets about 2.1 tiles far.
    wilds.put_me({7, 0});
    wilds.pass(984ms);
    EXPECT_NEAR(wilds.monster().spot().x, 2.1, 0.07);
    EXPECT_EQ(wilds.monster().shown_facing(), Direction::right);

    // Always within its sight, until the leash ends.
    double farthest = 0;
    // Eight seconds with her four tiles ahead of it. The farthest point is kept, not the last,
    // because the monster turns round at the end of its leash, ten tiles from home.
    for (int frame = 0; frame < 500; ++frame) {
        wilds.put_me({wilds.monster().tile().x + 4, 0});
        wilds.pass(16ms);
        farthest = std::max(farthest, wilds.monster().spot().x);
    }
    EXPECT_NEAR(farthest, 10, 0.05);

    wilds.put_me({30, 0});
    wilds.pass(6s);
    // Four tiles were near enough while it was chasing. After six seconds for the way home it
    // sleeps again, and only a smaller distance would wake it.
    wilds.put_me({4, 0});
    wilds.pass(1s);
    EXPECT_NEAR(wilds.monster().spot().x, 0, 0.05) << "at home it calms down";
}

TEST(MapMonsters, FindTheWayRoundButOpenNoDoorAndStepOnNoPad) {
    // The door at (1, 0) shuts the direct way. The pad at (1, 2) lies on ways just as short as the
    // expected one, so a monster that ignored pads could take either.
    const std::vector<std::string> yard{"mD..", //
                                        "..#.", //
                                        ".1#.", //
                                        "....", //
                                        "####"};
    Wilds wilds(yard, {2, 0});
    std::vector<Tile> way;
    while (!wilds.net.in_fight() && way.size() < 12) {
        // A tile is noted only when it changes, so the list holds steps and not frames. The
        // expected way has eleven tiles, and the limit of twelve leaves room to see one too many.
        if (way.empty() || way.back() != wilds.monster().tile()) way.push_back(wilds.monster().tile());
        wilds.pass(16ms);
    }
    EXPECT_EQ(way, (std::vector<Tile>{
                       {0, 0}, {0, 1}, {0, 2}, {0, 3}, {1, 3}, {2, 3}, {3, 3}, {3, 2}, {3, 1}, {3, 0}, {2, 0}}));

    Wilds opened(yard, {2, 0});
    // The last frame of the constructor ran with the door shut. Through the open door it is two
    // steps, which fit into a second; the ten steps of the way round don't.
    opened.hear(R"({"type":"door_state","map":"wilds","x":1,"y":0,"open":true})");
    EXPECT_FALSE(opened.fight_within(1s).empty()) << "it keeps to the way that it had found before";
}

TEST(MapMonsters, NeverShareATile) {
    // The farthest home is six steps from her, so a trigger range of 7 reaches all six monsters.
    Wilds wilds({"m.m.m.", "......", "m.m.m."}, {5, 1}, R"(, "count": 6, "trigger_range": 7)");
    // No fight begins while she talks, so the frames below aren't cut short by one.
    wilds.world->set_attention(Attention::talking);
    for (int frame = 0; frame < 300; ++frame) {
        wilds.pass(16ms);
        std::set<std::pair<std::int64_t, std::int64_t>> tiles;
        for (const MapMonster& monster : wilds.monsters()) tiles.emplace(monster.tile().x, monster.tile().y);
        // The set swallows equal tiles: two monsters on one tile would leave five.
        ASSERT_EQ(tiles.size(), 6u);
    }
    wilds.world->set_attention(Attention::free);
    // The entry asks for six, but the fight gets four.
    EXPECT_EQ(wilds.fight_within(1s).size(), 4u);
}

TEST(MapMonsters, ShareTheMapEvenly) {
    // The names here take the place of the single Slime in the constructor. Six homes, six
    // monsters and three kinds leave two of each; a free draw for each monster would often give
    // another split.
    Wilds wilds({"mmmmmm.....", "..........."}, {10, 0}, R"(, "monsters": ["Slime", "Bat", "Imp"], "roaming": 6)");
    std::map<std::string, int> homes;
    for (const MapMonster& monster : wilds.monsters()) ++homes[monster.kind().name];
    EXPECT_THAT(homes, ElementsAre(testing::Pair("Bat", 2), testing::Pair("Imp", 2), testing::Pair("Slime", 2)));
}

TEST(MapMonsters, JumpOutOfCover) {
    // The wall below its home is the cover. In the last map of this test no wall touches the home,
    // and even a chance of 1 hides nobody.
    Wilds wilds({"m...", "#..."}, {3, 0}, R"(, "ambush_chance": 1)");
    // Counts all pixels with much red in them, bright ones included, so the ground itself has to
    // stay dark.
    const auto red_squares = [&] {
        SoftwareCanvas canvas(wilds.screen);
        wilds.world->draw(canvas);
        const Image picture = canvas.take();
        int red = 0;
        for (int y = 0; y < picture.height(); ++y) {
            for (int x = 0; x < picture.width(); ++x) red += to_rgba(picture.at(x, y)).r > 140;
        }
        return red;
    };
    // Two across and one down is still too far to rouse it; two tiles in a straight line are near
    // enough.
    wilds.put_me({2, 1});
    wilds.pass(1s);
    EXPECT_LT(red_squares(), 100);
    wilds.put_me({2, 0});
    wilds.pass(16ms);
    EXPECT_GT(red_squares(), 2000);
    EXPECT_FALSE(Wilds({"m...", "...#"}, {3, 0}, R"(, "ambush_chance": 1)").monster().hidden());
}

TEST(MapMonsters, LeaveAloneWhoIsBusyAndRunAfterWhoeverLeadsHim) {
    Wilds wilds(ROAD, {2, 0});
    wilds.world->set_attention(Attention::served);
    // The monster may have moved in the constructor's last frame, so its place is read here and
    // not taken to be 0.
    const double x = wilds.monster().spot().x;
    EXPECT_TRUE(wilds.fight_within(3s).empty());
    EXPECT_EQ(wilds.monster().spot().x, x);

    wilds.world->set_attention(Attention::free);
    // As a member Ann asks for no fight herself. The monster still comes for her, but stops on the
    // tile beside her, at x 1.
    wilds.net.roster().add(wilds.add_player("Bob", "wilds", {2, 0}));
    wilds.hear(R"({"type":"party_update","leader":"Bob","members":["Bob","Ann"],"party_epoch":1})");
    EXPECT_TRUE(wilds.fight_within(3s).empty());
    EXPECT_NEAR(wilds.monster().spot().x, 1, 0.05) << "his leader may be busy, and isn't touched here";

    // An empty list of members ends the party, and the higher epoch marks it as newer than the
    // first message.
    wilds.hear(R"({"type":"party_update","leader":"Bob","members":[],"party_epoch":2})");
    // Switching the encounters off takes the monsters from the map; switching them on brings one
    // back, which finds her still at x 2.
    wilds.hear(R"({"type":"encounter_state","enabled":false})");
    EXPECT_TRUE(wilds.fight_within(3s).empty());
    EXPECT_TRUE(wilds.monsters().empty());
    wilds.hear(R"({"type":"encounter_state","enabled":true})");
    EXPECT_EQ(wilds.fight_within(3s).size(), 1u);
}

TEST(MapMonsters, GoHomeAfterAFlightAndStayAwayAfterAVictory) {
    Wilds wilds(ROAD, {2, 0});
    wilds.begin_fight(wilds.fight_within(2s));
    // The rest after a flight counts from its end, so this long fight uses up none of it. After
    // 9.9 seconds it still holds, and three more are enough for the next fight.
    wilds.now += 1min;
    wilds.flee();
    EXPECT_TRUE(wilds.fight_within(9900ms).empty());

    const json::array again = wilds.fight_within(3s);
    ASSERT_EQ(again.size(), 1u);
    // The request is out but unanswered, and a held key doesn't move her.
    wilds.pass(1s, Direction::right);
    EXPECT_EQ(wilds.me->x, 2) << "he stands still until the server answers";
    wilds.begin_fight(again);
    // The map is loaded between the start and the victory, so who was beaten has to be remembered
    // apart from the loaded map.
    wilds.hear(R"({"type":"weather_state","season":"spring","mode":"none"})"); // loads the map anew
    wilds.win();
    ASSERT_FALSE(wilds.net.in_fight());

    wilds.pass(43900ms);
    EXPECT_TRUE(wilds.monsters().empty());
    wilds.put_me({0, 0});
    wilds.pass(1s);
    EXPECT_TRUE(wilds.monsters().empty()) << "not under his feet";
    // One frame is enough now: the time had run out before, and only her standing on its home kept
    // it away.
    wilds.put_me({9, 0});
    wilds.pass(16ms);
    EXPECT_EQ(wilds.monsters().size(), 1u);
}

TEST(MapMonsters, LetAPartyReadItsRecapsToTheEnd) {
    for (const bool reads_for_ever : {false, true}) {
        SCOPED_TRACE(reads_for_ever);
        Wilds wilds(ROAD, {2, 0});
        const PlayerPtr bob = wilds.add_player("Bob", "wilds", {2, 0});
        wilds.net.roster().add(bob);
        wilds.hear(R"({"type":"party_update","leader":"Ann","members":["Ann","Bob"],"party_epoch":1})");
        wilds.begin_fight(json::array{json::object{{"id", "enemy_1"}, {"name", "Slime"}, {"hp", 5}}});
        // Bob's flag stands for a recap he is still reading. It holds off fights for the whole
        // party, Ann included.
        bob->in_combat = true;
        wilds.win();
        ASSERT_FALSE(wilds.net.in_fight());
        EXPECT_TRUE(wilds.fight_within(reads_for_ever ? 19s : 5s).empty());
        bob->in_combat = reads_for_ever;
        // In the endless case the left side is already true, so no time passes here. The last
        // check then shows that the wait for Bob ends between 19 and about 25 seconds even if his
        // flag stays.
        EXPECT_TRUE(reads_for_ever || wilds.fight_within(1150ms).empty()) << "then he has the usual moment";
        EXPECT_FALSE(wilds.fight_within(6s).empty());
    }
}

TEST(MapMonsters, AreTheSameForFriendsAndNobodysCompanyFillsAnEmptyHome) {
    // All homes lie in the top row, so kind and x are enough to tell the monsters apart.
    const auto all = [](const Wilds& wilds) {
        std::vector<std::pair<std::string, std::int64_t>> monsters;
        for (const MapMonster& one : wilds.monsters()) monsters.emplace_back(one.kind().name, one.home().x);
        return monsters;
    };
    // Ten homes for six monsters: two clients agree only if they choose the same homes and the
    // same kinds.
    const std::vector<std::string> road{"..............m.m.m.m.m.m.m.m.m.m.", std::string(34, '.')};
    constexpr const char* HABITAT = R"(, "monsters": ["Slime", "Bat", "Imp"], "roaming": 6)";
    Wilds ann(road, {0, 0}, HABITAT), bob(road, {0, 0}, HABITAT);
    const auto at_first = all(ann);
    ASSERT_EQ(at_first.size(), 6u);
    EXPECT_EQ(all(bob), at_first);

    ann.put_me(ann.monster().home());
    ann.begin_fight(ann.fight_within(1s));
    ann.win();
    ann.put_me({0, 0});
    ann.net.roster().add(ann.add_player("Bob", "wilds", {0, 0}));
    for (const char* members : {R"(["Ann","Bob"])", "[]", R"(["Ann","Bob"])"}) {
        // Set to 0 only once, so the three messages carry the epochs 1, 2 and 3.
        static int epoch = 0;
        ann.hear(
            fmt::format(R"({{"type":"party_update","leader":"Ann","members":{},"party_epoch":{}}})", members, ++epoch));
        ann.pass(10s);
        // One of six was beaten. Founding or ending a party must not draw the monsters again, or
        // the gap would be filled too early.
        EXPECT_EQ(ann.monsters().size(), 5u) << members;
    }
    // Together with the three rounds this makes 45 seconds, and the missing one is back at its old
    // home as the same kind.
    ann.pass(15s);
    EXPECT_THAT(all(ann), testing::UnorderedElementsAreArray(at_first));
}

TEST(MapMonsters, LetWhoeverWakesUpBesideThemReadBeforeHeGoesOn) {
    Wilds wilds(ROAD, {2, 0});
    // Undoes the waiting of the constructor. As long as she stands still there are no monsters at
    // all, even after a minute.
    wilds.enter("wilds", {2, 0}); // she has logged in anew
    EXPECT_TRUE(wilds.fight_within(1min).empty());
    EXPECT_TRUE(wilds.monsters().empty());
    EXPECT_TRUE(wilds.fight_within(3s, Direction::right).empty()) << "with the first step she has the usual moment";
    EXPECT_EQ(wilds.monsters().size(), 1u);
    wilds.put_me({2, 0});
    EXPECT_FALSE(wilds.fight_within(2s).empty());
}

TEST(MapMonsters, LiveWhereEverybodyGetsPastThem) {
    // Only the middle of the glade is no narrow place.
    Wilds wilds({"####mmm####", "1mmmmmmmmm.", "####mmm####"}, {10, 1}, R"(, "roaming": 9)");
    // Without this the loop would also pass on an empty map.
    EXPECT_THAT(wilds.monsters(), testing::Not(testing::IsEmpty()));
    for (const MapMonster& one : wilds.monsters()) {
        EXPECT_TRUE(one.home().x >= 4 && one.home().x <= 6) << one.home().x;
    }
}

// What somebody can reach from a tile. He goes around monsters, and no further than onto a pad.
std::set<std::pair<std::int64_t, std::int64_t>> reached(const MapDocument& map, Tile from,
                                                        const std::vector<Tile>& monsters) {
    // A flood fill with a stack. The order of the visits doesn't matter, since only the set is
    // returned; it is empty if the start is blocked or taken by a monster.
    std::set<std::pair<std::int64_t, std::int64_t>> seen;
    for (std::vector<Tile> open{from}; !open.empty();) {
        const Tile tile = open.back();
        open.pop_back();
        if (!map.contains(tile.x, tile.y) || map.collision(tile.x, tile.y)) continue;
        if (std::ranges::find(monsters, tile) != monsters.end() || !seen.emplace(tile.x, tile.y).second) continue;
        // A pad counts as reached, but nothing is searched from it.
        if (!is_pad(map, tile)) std::ranges::copy(neighbours(tile), std::back_inserter(open));
    }
    return seen;
}

TEST(MapMonsters, CloseNoWayOnAnyMapOfTheGame) {
    const Assets game(text_setting("QM_ASSET_DIR", QM_SOURCE_DIR "/data"));
    SheetStore sheets(game, {});
    const MonsterCatalog catalog(sheets);
    MapShelf shelf(game);
    WorldMirror mirror;
    const DoorStates doors(mirror);
    const Townspeople people(game, sheets);
    const json::value habitats = game.read_json("map_monsters.json");
    for (const auto& entry : habitats.as_object()) {
        for (const bool winter : {false, true}) {
            SCOPED_TRACE(fmt::format("{}{}", std::string_view(entry.key()), winter ? " in winter" : ""));
            // The order counts: the map is loaded, the ground is worked out from it, and only then
            // are monsters placed on that ground. The seed gets a place off the map, so no home is
            // passed over for a player's sake.
            MapState state(shelf);
            state.load(MapId(entry.key()), winter);
            Collision ground;
            ground.refresh(state, doors, people);
            MapMonsters monsters(game, catalog, ground);
            monsters.map_shown(state.id(), state.document());
            monsters.seed({-9, -9}, false, Tick(1h));
            std::vector<Tile> homes;
            for (const MapMonster& one : monsters.all()) homes.push_back(one.home());
            EXPECT_EQ(std::int64_t(homes.size()), monsters.habitat().roaming);

            const MapDocument& map = state.document();
            for (const auto& [x, y, pad] : map.teleports()) {
                for (const Tile arrival : neighbours({x, y})) {
                    // Monsters can only take places away. So if as many are left as without them,
                    // less their own homes, they are the same places: of 50 with three homes among
                    // them, 47 must remain. A home right beside a pad would leave none.
                    auto places = reached(map, arrival, {});
                    for (const Tile home : homes) places.erase({home.x, home.y});
                    EXPECT_EQ(reached(map, arrival, homes).size(), places.size()) << "from " << x << ", " << y;
                }
            }
        }
    }
}

TEST(MapMonsters, GiveWhoeverHasJustLostHisLeaderTimeToReadIt) {
    Wilds wilds(ROAD, {2, 0});
    wilds.net.roster().add(wilds.add_player("Bob", "wilds", {2, 0}));
    wilds.hear(R"({"type":"party_update","leader":"Bob","members":["Bob","Ann"],"party_epoch":1})");
    // Bob leads, so the server starts this fight without a request from her client. When the party
    // ends right after the flight, she has at least five seconds of quiet.
    wilds.begin_fight(json::array{json::object{{"id", "enemy_1"}, {"name", "Slime"}, {"hp", 5}}});
    wilds.flee();
    wilds.hear(R"({"type":"party_update","leader":"Bob","members":[],"party_epoch":2})");
    EXPECT_TRUE(wilds.fight_within(5s).empty());
    EXPECT_FALSE(wilds.fight_within(8s).empty());
}

TEST(MapMonsters, AreBeatenAlsoInAFightWhoseStartWasAnsweredLate) {
    for (const bool boss : {false, true}) {
        // Each map holds only a monster or only a boss, so one of the two lists checked at the end
        // is empty from the start. The boss has to be walked onto, hence the held key.
        Wilds wilds = boss ? Wilds({".K"}, {0, 0}) : Wilds(ROAD, {2, 0});
        wilds.hear(R"({"type":"boss_cooldown_sync","cooldowns":{}})");
        const json::array enemies = wilds.fight_within(2s, boss ? std::optional(Direction::right) : std::nullopt);
        // After a little more than five seconds the client has given up its request. The answer
        // that follows must still be linked to whoever she had met.
        wilds.pass(5100ms);
        wilds.net.update();
        ASSERT_FALSE(enemies.empty() || wilds.net.in_fight());
        wilds.begin_fight(enemies);
        wilds.win();
        EXPECT_TRUE(wilds.monsters().empty() && wilds.world->encounters()->bosses().empty()) << boss;
    }
}

TEST(World, AfterAFightNobodyStillSwingsWhoWorkedMeanwhile) {
    Wilds wilds(ROAD, {2, 0});
    wilds.net.roster().add(wilds.add_player("Bob", "wilds", {9, 0}));
    wilds.begin_fight(wilds.fight_within(2s));
    wilds.hear(R"({"type":"prof_anim","player_id":"Bob","skill":"woodcutting","tool":"axe"})");
    const Walker& bob = wilds.world->crowd().find("Bob")->walker;
    EXPECT_TRUE(bob.work());
    // No frame runs during this minute, so Bob's old swing has to be gone once the flight is
    // handled, before the world moves on.
    wilds.now += 1min;
    wilds.flee();
    EXPECT_FALSE(bob.work());
}

TEST(Bosses, AreMetOnceTheServerHasSaidWhoIsAway) {
    // The key is made of map, boss and tile, and the value is the time in epoch milliseconds until
    // which he is away. With -1 that time is already over.
    const auto told = [](Wilds& wilds, std::int64_t away_for) {
        const json::object cooldowns{{"wilds:king:1:0", to_epoch_ms(wall_now()) + away_for}};
        wilds.net.receive({{"type", "boss_cooldown_sync"}, {"cooldowns", cooldowns}});
    };
    Wilds wilds({".K..."}, {1, 0});
    EXPECT_EQ(wilds.packets("boss_cooldown_request").size(), 1u);
    wilds.put_me({3, 0});
    // She walks across his tile, but until the list of cooldowns has come no boss is met.
    EXPECT_TRUE(wilds.fight_within(2s, Direction::left).empty());
    told(wilds, -1);
    wilds.put_me({3, 0});
    json::array enemies = wilds.fight_within(2s, Direction::left);
    ASSERT_EQ(enemies.size(), 1u);
    EXPECT_TRUE(enemies[0].at("id").as_string().starts_with("enemy_boss_"));

    // A fight that ends on his tile is not begun again, and leaves no cooldown.
    wilds.begin_fight(enemies);
    wilds.flee();
    // She still stands on his tile. Only coming to it anew, as below, starts another fight.
    EXPECT_TRUE(wilds.fight_within(2s).empty());
    EXPECT_EQ(wilds.world->encounters()->bosses().size(), 1u);

    wilds.put_me({3, 0});
    enemies = wilds.fight_within(2s, Direction::left);
    EXPECT_EQ(wilds.me->x, 1) << "no step is planned behind him";
    wilds.begin_fight(enemies);
    wilds.win();
    EXPECT_EQ(wilds.packets("boss_cooldown_set").at(0).at("key"), "wilds:king:1:0");
    EXPECT_TRUE(wilds.me->boss_cooldowns.contains("wilds:king:1:0"));
    EXPECT_TRUE(wilds.world->encounters()->bosses().empty());

    Wilds other({".K..."}, {3, 0});
    told(other, 60'000);
    EXPECT_TRUE(other.fight_within(2s, Direction::left).empty());
    // For these sixty seconds he is away, so she walks over his tile to the edge.
    EXPECT_EQ(other.me->x, 0);

    told(other, 48 * 3'600'000); // by a clock that was wrong for a moment
    // The minute told before would be over by now, so the new time has replaced it. The 48 hours
    // are cut to no more than five minutes, and the list follows the clock without a frame.
    other.now += 4min;
    EXPECT_TRUE(other.world->encounters()->bosses().empty());
    other.now += 1min;
    EXPECT_EQ(other.world->encounters()->bosses().size(), 1u);
}

TEST(Bosses, FightWhoComesToWhereTheyStandAndNobodyWhoOnlySpeaksToThem) {
    for (const bool on_his_tile : {true, false}) {
        // The constructor sets her down from far away, so standing on his tile counts as coming to
        // it. From the tile beside him she faces him, and speaking to him does nothing.
        Wilds wilds({".K..."}, {on_his_tile ? 1 : 2, 0});
        wilds.hear(R"({"type":"boss_cooldown_sync","cooldowns":{}})");
        wilds.me->direction = Direction::left;
        EXPECT_TRUE(std::holds_alternative<std::monostate>(wilds.world->interact()));
        EXPECT_EQ(wilds.fight_within(1s).size(), on_his_tile ? 1u : 0u);
    }
}

} // namespace
