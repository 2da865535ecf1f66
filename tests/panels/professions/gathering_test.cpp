/*
 * Checks the gathering at nodes on the map: mining, woodcutting and the refusals of other work. A
 * guest stands before a node and presses a key; the swing takes about two seconds, after which the
 * yield and the experience come and the node rests. Other guests see the work, its sparks and
 * falling trees through packets, so most checks compare what two clients believe at the same
 * moment. Tests that need a certain node plant it in altered map data before the playground is
 * made, and loaded dice decide whether the work succeeds.
 */
#include "rules/gathering.h"
#include "panels/professions/workers.h"
#include "tools/altered_data.h"

namespace qm {
namespace {

using testing::IsEmpty;
using testing::SizeIs;

constexpr auto TOWN = "wendlemoor";
// A guest on GREEN who faces right has BEFORE_HER in front of her, so nodes are planted there.
constexpr Tile GREEN{12, 6}, BEFORE_HER{13, 6};

bool looks_ready(Guest& guest, Tile tile) {
    World& world = guest.play().world;
    // The tile must hold a node, since the result is used without a check.
    const NodeCell& node = *world.map().document().interactive().at(int(tile.x), int(tile.y))->node();
    // Asks this guest's own world by her own clock, so two guests can disagree about one node. The
    // season is fixed here, whatever it is in the game.
    return world.nodes().looks_ready({world.map().id(), tile}, node, "spring", guest.play().now());
}

const std::optional<Walker::Work>& work_of(Guest& watcher, std::string_view who) {
    // The person must be in the watcher's crowd. The result refers to the live walker and changes
    // as the work goes on.
    return watcher.play().world.crowd().find(who)->walker.work();
}

TEST(Gatherer, OthersSeeHerMineAndTheOreOutlastsALogin) {
    Playground ground;
    Guest& ann = ground.join("Ann", carrying({{"Beginner Pickaxe", 1}}));
    Guest& bob = ground.join("Bob", carrying({{"Beginner Pickaxe", 1}}));
    const Tile rock = go_to_node(ann, TOWN, "mining"), stands = tile_of(ann.me());
    go_to_node(bob, TOWN, "mining");
    ann.pace = bob.pace = {16ms, 16ms}; // all of it happens during one swing
    ann.sent("player_update");
    load_dice(ann, true);
    ann.press(Key('e'));
    ground.pass(16ms); // until he hears of it
    EXPECT_EQ(work_of(bob, "Ann").value().tool, "pickaxe");
    // For the one who works the rock is still full, while for everyone else it is taken from the
    // moment they hear of it.
    EXPECT_TRUE(looks_ready(ann, rock));
    EXPECT_FALSE(looks_ready(bob, rock));

    // A second press, another's press and a held arrow key must all change nothing during the
    // swing: one animation is sent, and she stays on her tile.
    ann.press(Key('e'));
    bob.press(Key('e'));
    ann.key_down(Key::left);
    ground.pass(1200ms);
    ann.key_up(Key::left);
    EXPECT_THAT(ann.play().world.traces().bursts(), SizeIs(1));
    EXPECT_EQ(tile_of(ann.me()), stands);
    EXPECT_THAT(ann.sent("prof_anim"), SizeIs(1));
    EXPECT_THAT(bob.sent("prof_anim"), IsEmpty());
    EXPECT_EQ(count_of(ann, "Copper Ore"), 0);

    // The waits add up to 16 + 1200 + 900 = 2116 ms, a little more than the work takes. Ore and
    // experience come together in one packet.
    ground.pass(900ms);
    EXPECT_THAT(ann.texts(), testing::IsSupersetOf({"Mining +18 XP (lvl 1)", "Copper Ore x1"}));
    EXPECT_THAT(bob.play().world.traces().bursts().at(0).sparks, SizeIs(3));
    EXPECT_FALSE(looks_ready(ann, rock) || work_of(ann, "Ann") || work_of(bob, "Ann"));
    EXPECT_LT(ann.grip(), Grip::halts);
    EXPECT_THAT(ann.sent("player_update"), SizeIs(1));

    ann.log_in_again();
    EXPECT_EQ(count_of(ann, "Copper Ore"), 1);
    EXPECT_EQ(xp_of(ann, "Mining"), 18);
    // The rest of the node outlasts the login as well, so logging in again doesn't fill it.
    EXPECT_FALSE(looks_ready(ann, rock));
}

TEST(Gatherer, AnOaksOwnCrownFallsAndGrowsBackForAllAtOnce) {
    const AlteredData data;
    data.plant(
        {{BEFORE_HER,
          {{"skill", "Woodcutting"}, {"item", "Oak Log"}, {"min_level", 1}, {"ore_icon", 0}, {"respawn_ms", 4000}}}});
    Playground ground;
    Guest& ann = ground.join("Ann", carrying({{"Sturdy Axe", 1}}));
    Guest& bob = ground.join("Bob");
    ann.delay = bob.delay = 100ms;
    ann.go_to(TOWN, GREEN, Direction::right);
    load_dice(ann, true);
    ann.pace = {16ms, 16ms}; // the times count from her press
    ann.press(Key('e'));
    for (auto passed = 0ms; passed < 2500ms; passed += 50ms) {
        // At each step Bob must see either the crown or the falling tree. Otherwise there would be
        // a moment in which the tree is simply gone.
        ASSERT_TRUE(looks_ready(bob, BEFORE_HER) || !bob.play().world.traces().falls().empty())
            << "the crown is gone before it falls, after " << passed.count() << " ms";
        ground.pass(50ms);
    }
    const FallingTree tree = bob.play().world.traces().falls().at(0).tree;
    EXPECT_EQ(std::tie(tree.tile, tree.icon, tree.angle, tree.vx), std::tuple(BEFORE_HER, 0, -90.0, -1.0));
    const Tick felled = ann.play().now();
    EXPECT_FALSE(looks_ready(ann, BEFORE_HER)); // or a second crown would stand over the falling one
    // The work is done, but she is held until the tree has come down, which the next second
    // covers.
    EXPECT_EQ(ann.grip(), Grip::halts);
    ground.pass(1s);
    EXPECT_LT(ann.grip(), Grip::halts);
    EXPECT_THAT(bob.play().world.traces().falls(), IsEmpty());

    // Cid comes after the tree was felled, so he can know of the empty node just from what he is
    // told at his login.
    Guest& cid = ground.join("Cid");
    // Nobody may see the crown before Ann does. After it the others get 333 ms, more than their
    // delay of 100 ms, to see it too.
    while (!looks_ready(ann, BEFORE_HER)) {
        for (Guest* guest : {&bob, &cid}) ASSERT_FALSE(looks_ready(*guest, BEFORE_HER)) << guest->me().name;
        ann.frame();
    }
    EXPECT_GE(ann.play().now() - felled, 4s);
    ground.pass(333ms);
    for (Guest* guest : {&ann, &bob, &cid}) EXPECT_TRUE(looks_ready(*guest, BEFORE_HER)) << guest->me().name;
}

TEST(Gatherer, ARefusalSaysWhyAndChangesNothing) {
    const AlteredData data;
    const struct {
        json::object node;
        const char* says;
    } cases[] = {
        {{{"skill", "Fishing"}}, "Fishing is unavailable during winter."},
        {{{"skill", "Foraging"}, {"item", "Wild Herb"}}, "No berries or herbs can be foraged during winter."},
        {{{"skill", "Mining"}}, "Mining requires a pickaxe. Corl the blacksmith sells one."},
        {{{"skill", "Woodcutting"}, {"item", "Oak Log"}}, "Woodcutting requires level 5+."},
        {{{"skill", "Smithing"}}, "You need a blacksmith nearby to work on smithing."},
        {{{"skill", "Cooking"}}, "Cooking requires a cooking pot. Tilda the artisan sells one."},
    };
    std::vector<std::pair<Tile, json::object>> nodes;
    // The nodes stand side by side from (10, 7) to (15, 7), since the list's size grows with each
    // one. She visits them from the row above.
    for (const auto& c : cases) nodes.emplace_back(Tile{10 + std::ssize(nodes), 7}, c.node);
    data.plant(nodes);
    Playground ground;
    // With axe and hammer in her bag, the oak is refused for her level and the smithing for the
    // missing blacksmith, not for a tool.
    Guest& ann = ground.join("Ann", carrying({{"Sturdy Axe", 1}, {"Smithing Hammer", 1}}));
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        ann.go_to(TOWN, {nodes[i].first.x, 6});
        ann.sent("player_update");
        ann.press(Key('e'));
        EXPECT_THAT(ann.texts(), testing::Contains(std::string(cases[i].says)));
        EXPECT_LT(ann.grip(), Grip::halts);
        EXPECT_THAT(ann.sent("player_update"), IsEmpty());
        EXPECT_THAT(ann.sent("prof_cooldown"), IsEmpty());
    }
}

TEST(Gatherer, ATreeThatGivesNothingSaysHowToKnowOneThatDoes) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    // From the same tile there is nothing to the right but a tree above, and just the tree may
    // bring the advice.
    for (const auto& [facing, is_tree] : {std::pair{Direction::right, false}, {Direction::up, true}}) {
        ann.go_to(TOWN, GREEN, facing);
        ann.press(Key('e'));
        EXPECT_EQ(ann.shows("What you can work at shows its name when you are near."), is_tree);
    }
}

TEST(Gatherer, NothingIsWorkedBeforeTheListOfEmptyNodesHasCome) {
    Playground ground;
    Guest& ann = ground.join("Ann", carrying({{"Beginner Pickaxe", 1}}));
    go_to_node(ann, TOWN, "mining");
    ann.delay = 200ms;
    // Travelling to the place where she already stands makes her client wait for the list of empty
    // nodes again. With the delay it can't have come when she presses the key, and after a second
    // it has.
    ann.play().world.travel({MapId(TOWN), tile_of(ann.me())}, Arrival::teleport);
    ann.press(Key('e'));
    EXPECT_THAT(ann.sent("prof_anim"), IsEmpty());
    ground.pass(1s);
    ann.press(Key('e'));
    EXPECT_THAT(ann.sent("prof_anim"), SizeIs(1));
}

TEST(Gatherer, AFailureTeachesALittleAndHasItsOwnRest) {
    const AlteredData data;
    data.plant({{BEFORE_HER, {{"skill", "Mining"}, {"fail_cd_ms", 1000}}}});
    Playground ground;
    Guest& ann = ground.join("Ann", carrying({{"Beginner Pickaxe", 1}}));
    ann.go_to(TOWN, GREEN, Direction::right);
    load_dice(ann, false);
    ann.press(Key('e'));
    ground.pass(2100ms);
    // A failure gives 6 XP, a third of the 18 for a success, and bursts of two sparks instead of
    // three.
    EXPECT_TRUE(ann.shows("Mining failed. +6 XP (lvl 1)"));
    EXPECT_EQ(count_of(ann, "Copper Ore"), 0);
    EXPECT_EQ(ann.record().at("professions").at("Mining").at("xp"), 6);
    EXPECT_EQ(
        std::ranges::count_if(ann.play().world.traces().bursts(), [](auto& one) { return one.sparks.size() == 2; }), 2);
    EXPECT_EQ(ann.sent("prof_spark").at(0).at("strength"), 1);
    EXPECT_FALSE(looks_ready(ann, BEFORE_HER));
    // The node rests for its fail_cd_ms of 1000, counted from the failure, and not for its usual
    // time.
    ground.pass(1s);
    EXPECT_TRUE(looks_ready(ann, BEFORE_HER));
}

TEST(Gatherer, OnlyAnothersUseOfTheNodeEndsHerWork) {
    Playground ground;
    Guest& ann = ground.join("Ann", carrying({{"Beginner Pickaxe", 1}}));
    const std::string key = node_key({MapId(TOWN), go_to_node(ann, TOWN, "mining")});
    ann.press(Key('e'));
    // Neither her own request, nor a lock on her node, nor the rest of another node may interrupt
    // her.
    ann.sends({{"type", "prof_cooldown_req"}});
    ann.hears({{"type", "prof_lock"}, {"key", key}, {"duration", 2000}});
    ann.hears({{"type", "prof_cooldown"}, {"key", "wendlemoor:1:1"}, {"duration", 2000}});
    EXPECT_EQ(ann.grip(), Grip::halts);

    ann.hears({{"type", "prof_cooldown"}, {"key", key}, {"duration", 2000}});
    EXPECT_LT(ann.grip(), Grip::halts);
    EXPECT_FALSE(work_of(ann, "Ann"));
    // Longer than the work would have taken, so a yield still on its way would show in her
    // experience.
    ground.pass(3s);
    EXPECT_EQ(xp_of(ann, "Mining"), 0);
}

TEST(Gatherer, NobodysWordClosesANodeForLongerThanTheMapSays) {
    const AlteredData data;
    data.plant({{BEFORE_HER, {{"skill", "Mining"}, {"respawn_ms", 20'000}}}});
    Playground ground;
    Guest& ann = ground.join("Ann");
    ann.go_to(TOWN, GREEN, Direction::right);
    // There is no node on GREEN, so the second key names something that the map doesn't have.
    const std::string node = node_key({MapId(TOWN), BEFORE_HER}), invented = node_key({MapId(TOWN), GREEN});
    for (const char* type : {"prof_lock", "prof_cooldown"}) {
        for (const std::string& key : {node, invented}) ann.hears({{"type", type}, {"key", key}, {"duration", 1e9}});
    }
    const WorldMirror& mirror = ann.play().net.mirror();
    // Both durations are cut down, a lock to the longest work and a rest to the node's own 20 s.
    // Keys without a node are not kept at all.
    EXPECT_LE(mirror.node_taken_until(node).value(), ann.play().now() + LONGEST_WORK);
    EXPECT_LE(mirror.node_empty_until(node).value(), ann.play().now() + 20s);
    EXPECT_EQ(mirror.node_taken_until(invented), std::nullopt);
    EXPECT_EQ(mirror.node_empty_until(invented), std::nullopt);
}

TEST(Gatherer, SentAwayInMidSwingSheGetsHerLogAndNoTreeFallsThere) {
    Playground ground;
    Guest& ann = ground.join("Ann", carrying({{"Sturdy Axe", 1}}));
    go_to_node(ann, TOWN, "woodcutting");
    load_dice(ann, true);
    ann.press(Key('e'));
    ann.go_to("wendlemoorinn", {8, 8});
    // Her figure stops working at once, yet the log still arrives when the swing would have ended.
    // The fall is left out, since she is no longer beside the tree.
    EXPECT_FALSE(work_of(ann, "Ann"));
    ground.pass(1700ms);
    EXPECT_EQ(count_of(ann, "Pine Log"), 1);
    EXPECT_THAT(ann.sent("prof_fall"), IsEmpty());
    EXPECT_THAT(ann.play().world.traces().falls(), IsEmpty());
}

TEST(Gatherer, ALogoutInMidSwingLosesNothing) {
    Playground ground;
    Guest& ann = ground.join("Ann", carrying({{"Beginner Pickaxe", 1}}));
    const Tile rock = go_to_node(ann, TOWN, "mining");
    const Inventory before = ann.me().inventory;
    ann.press(Key('e'));
    ann.open_menu("LOGOUT");
    ann.press(Key::enter);
    EXPECT_TRUE(ann.has_left());
    ann.log_in_again();
    // Had the swing gone on after the login, its ore would have come by now. The rock counts as
    // used all the same.
    ground.pass(3s);
    EXPECT_EQ(ann.me().inventory, before);
    EXPECT_LT(ann.grip(), Grip::halts);
    EXPECT_FALSE(looks_ready(ann, rock));
}

TEST(Gatherer, OddNodesAndUnreadableSheetsStillGiveTheirYield) {
    const AlteredData data;
    data.plant({{BEFORE_HER,
                 {{"skill", "Woodcutting"},
                  {"difficulty", "abc"},
                  {"xp", "abc"},
                  {"ore_icon", 99},
                  {"item", "Driftwood"},
                  {"rarity", "rare"},
                  {"respawn_ms", 9e15}}}});
    data.write("tiles/professions/treesheet.png", "");
    Playground ground;
    Guest& ann = ground.join("Ann", carrying({{"Sturdy Axe", 1}}));
    ann.go_to(TOWN, GREEN, Direction::right);
    load_dice(ann, true);
    ann.press(Key('e'));
    ground.pass(2100ms);
    // Unreadable numbers are replaced, so the work still runs, here with difficulty 9 and 16 XP.
    EXPECT_EQ(ground.logged("item=Driftwood diff=9"), 1);
    EXPECT_EQ(ann.me().inventory.stacks.back().item.rarity, "rare");
    EXPECT_EQ(xp_of(ann, "Woodcutting"), 16);
    EXPECT_LT(ann.grip(), Grip::halts); // no crown, so nothing to watch
    // The huge respawn time must leave the node empty and not wrap round to a moment in the past.
    EXPECT_FALSE(looks_ready(ann, BEFORE_HER));
    // The sheet is wanted for many frames, but the warning is written once.
    EXPECT_EQ(ground.logged("[PROF][ICON][TREE][WARN]"), 1);
}

TEST(WorkTraces, AFloodOfThemIsSmallAndSoonOver) {
    Playground ground;
    Guest& bob = ground.join("Bob");
    // Sends 20,000 packets whose numbers are far outside the usual ranges. A double that doesn't
    // fit an int has no defined conversion in C++, so such values must be limited before they are
    // converted.
    for (int i = 0; i < 10'000; ++i) {
        json::object packet{{"tx", i % 2 ? 9e15 : 12.0},
                            {"ty", 7},
                            {"strength", 9e15},
                            {"duration", 9e15},
                            {"angle", 1e300},
                            {"vx", 1e300},
                            {"vy", -1e300},
                            {"icon_idx", -9e15}};
        for (const char* type : {"prof_spark", "prof_fall"}) {
            // The same packet serves for both types, and fields that one of them doesn't use do no
            // harm.
            packet["type"] = type;
            bob.net().receive(packet);
        }
    }
    ground.pass(100ms);
    const WorkTraces& traces = bob.play().world.traces();
    ASSERT_THAT(traces.bursts(), SizeIs(WorkTraces::MOST));
    // The strength is limited too: even 9e15 gives no more than nine sparks.
    EXPECT_THAT(traces.bursts().back().sparks, SizeIs(9));
    EXPECT_THAT(traces.falls(), SizeIs(WorkTraces::MOST));
    // The durations of 9e15 are cut as well, so 6.6 s after the flood no trace is left.
    ground.pass(6500ms);
    EXPECT_TRUE(traces.bursts().empty() && traces.falls().empty());
}

} // namespace
} // namespace qm
