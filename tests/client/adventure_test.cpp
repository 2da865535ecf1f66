// Fights from beginning to end as players meet them, in the game's own world.
#include <gtest/gtest.h>

#include <set>

#include "app/client_context.h"
#include "base/asset_pack.h"
#include "base/assets.h"
#include "base/temp_folder.h"
#include "battle/battle.h"
#include "characters/stored_bag.h"
#include "engine/noted_mixer.h"
#include "model/item_catalogue.h"
#include "play/play.h"
#include "server/table.h"
#include "tools/playground.h"
#include "world/monsters/encounters.h"
#include "world/world.h"

namespace qm {
namespace {

// Loudspeakers for a guest, who has none, with the sounds of a fight.
class Ears {
public:
    // Each sound file has its own name as its content, so a note of the mixer can be told by the
    // name it begins with. The guest's own assets are remembered for the destructor.
    explicit Ears(Guest& guest) : audio_(guest.context().audio), own_(guest.context().assets) {
        for (const char* name : {"intro", "victory"}) folder_.write(fmt::format("in/sounds/{}.ogg", name), name);
        write_asset_pack(folder_ / "in", folder_ / "assets.pak", "pass");
        sounds_.emplace(fs::path(), std::make_shared<AssetPack>(folder_ / "assets.pak", "pass"));
        connect(*sounds_, std::make_unique<NotedMixer>(notes_));
    }
    // Gives the guest an audio manager on his own assets again while sounds_ and notes_ still
    // exist, since the one built here was given both. An Ears must therefore go before its guest
    // does.
    ~Ears() { connect(own_, nullptr); }

    std::ptrdiff_t heard(std::string_view name) const {
        return std::ranges::count_if(notes_, [name](const std::string& note) { return note.starts_with(name); });
    }

private:
    // In its place, for the whole client refers to it.
    void connect(const Assets& assets, std::unique_ptr<Mixer> mixer) {
        std::destroy_at(&audio_);
        std::construct_at(&audio_, assets, Loudspeakers(std::move(mixer)));
    }

    AudioManager& audio_;
    const Assets& own_;
    test::TempFolder folder_;
    std::optional<Assets> sounds_;
    std::vector<std::string> notes_;
};

class Adventure : public testing::Test {
protected:
    // A fixed seed for the server, and in join() one for each guest, let the dice fall alike in
    // each run. The guests' seeds are 1, 2, 3 in the order of joining, so another order changes
    // the fights.
    Adventure() { ground.table().server->random = Random(1); }

    Guest& join(const std::string& name, const std::function<void(Player&)>& prepare = {}) {
        Guest& guest = ground.join(name, prepare);
        guest.net().seed(++seed_);
        return guest;
    }

    // False when it isn't so within two minutes.
    bool until(
        const std::function<bool()>& done, const std::function<void()>& meanwhile = [] {}) {
        // Two minutes are at most 600 steps of 200ms of the playground's time. `meanwhile` runs
        // before each step, and `done` is asked before each and once more at the end, so it must
        // bear being called again and again.
        for (auto left = 120'000ms; left > 0ms && !done(); left -= 200ms) {
            meanwhile();
            ground.pass(200ms);
        }
        return done();
    }

    // Null outside a battle and also while the battle offers no menu. Ask anew after each key, as
    // the key may have closed the menu.
    static const BattleMenu* menu_of(Guest& guest) {
        return guest.net().battle() ? guest.net().battle()->menu() : nullptr;
    }
    // When it is his turn: these entries, one after the other, and then whoever is aimed at, or `target`.
    static void choose(Guest& guest, std::initializer_list<std::string_view> entries, std::string_view target = "") {
        // Goes down until the wanted entry is under the cursor, ten times at most, and then
        // presses Enter on whatever is there. A list with more than eleven entries needs more
        // tries. If the menu vanishes on the way, no Enter follows.
        const auto walk_to = [&](const std::function<bool(const BattleMenu&)>& is_there) {
            for (int tries = 0; tries < 10 && menu_of(guest) && !is_there(*menu_of(guest)); ++tries) {
                guest.press(Key::down);
            }
            if (menu_of(guest)) guest.press(Key::enter);
        };
        if (!menu_of(guest)) return;
        guest.frame(300ms); // the map may still be on its way out
        for (const std::string_view entry : entries) {
            walk_to([&](const BattleMenu& menu) { return menu.entries()[menu.cursor()].starts_with(entry); });
        }
        // Some entries need no target, and then the menu aims at nobody and this step is left out.
        if (menu_of(guest) && menu_of(guest)->aimed_at()) {
            walk_to([&](const BattleMenu& menu) { return target.empty() || menu.aimed_at()->id() == target; });
        }
    }
    void close_recap(Guest& leader) {
        ground.pass(2s);
        leader.press(Key::space);
        ground.pass(100ms);
    }

    // In his bag, as the server has it.
    static std::int64_t stored(Guest& guest, std::string_view item) {
        return count_in_bag(guest.record().at("inventory").as_array(), item);
    }

    static const Encounters& wilds_of(Guest& guest) { return *guest.play().world.encounters(); }
    // A monster is known by its home, which stays the same while it walks about and when it comes
    // back after a defeat. Null while no monster with this home is on the guest's map.
    static const MapMonster* monster_of(Guest& guest, Tile home) {
        const auto monsters = wilds_of(guest).monsters();
        const auto found = std::ranges::find(monsters, home, &MapMonster::home);
        return found == monsters.end() ? nullptr : &*found;
    }
    // The home of a slime with no other monster near.
    static Tile lonely_slime(Guest& guest) {
        const auto monsters = wilds_of(guest).monsters();
        for (const MapMonster& one : monsters) {
            // The slime is counted as near itself, so a count of 1 means that there is no other.
            // The two tiles to its left must be open because the tests put their guests at home.x
            // - 2.
            const auto is_near = [&](const MapMonster& other) { return (other.spot() - one.spot()).is_within(5); };
            const Collision& ground = guest.play().world.ground();
            const auto [x, y] = one.home();
            const bool open = !ground.blocked({x - 1, y}) && !ground.blocked({x - 2, y});
            if (one.kind().name == "Slime" && open && std::ranges::count_if(monsters, is_near) == 1) return one.home();
        }
        throw std::runtime_error("no slime lives alone");
    }

    // Three who can beat the Skeleton King, two steps before him.
    std::array<Guest*, 3> party_in_the_throne_room() {
        std::array<Guest*, 3> party{};
        for (std::size_t i = 0; i < party.size(); ++i) {
            party[i] = &join(std::array{"Ann", "Bob", "Cid"}[i], [](Player& hero) {
                // At level 10 a character without a class is asked to choose one, and monsters
                // leave him alone until he has. Level 9 keeps that question out of the fight.
                hero.level = 9;
                // The level was set by hand, so the health that belongs to it has to be worked out
                // here.
                hero.hp = hero.max_hp = compute_max_hp_mp(hero.level, "").hp;
                hero.stats.set("STR", 60);
                hero.stats.set("DEF", 40);
                hero.inventory.add(*find_item("Phoenix Down"));
            });
            party[i]->go_to("cave1", BEFORE_THE_KING, Direction::up);
            // Given to the client as if the server had said it. It doesn't hold the king back:
            // walking up to him still begins the fight.
            party[i]->hears({{"type", "encounter_state"}, {"enabled", false}});
            if (i > 0) party[0]->lead(*party[i]);
        }
        return party;
    }
    // The frames after the key goes down and after it comes up let the client notice both. One
    // second is enough to get from BEFORE_THE_KING to the king's tile, two steps further up.
    void walk_up(Guest& guest) {
        guest.key_down(Key::up);
        guest.frame();
        ground.pass(1s);
        guest.key_up(Key::up);
        guest.frame();
    }

    static constexpr Tile BEFORE_THE_KING{10, 8};
    Playground ground;

private:
    std::uint64_t seed_ = 0;
};

TEST_F(Adventure, ASlimeOnTheRoadIsTheFirstVictory) {
    Guest& ann = join("Ann");
    ann.sends({{"type", "quest_accept"}, {"quest_id", "story_a"}});
    const std::int64_t gold = ann.me().gold;
    ann.go_to("wendlemoor", {61, 22}, Direction::right);
    ann.key_down(Key::right);
    ann.frame();
    ASSERT_TRUE(until([&] { return MapId(ann.me().map) == MapId("route1"); }));
    ann.key_up(Key::right);

    const Tile home = lonely_slime(ann);
    ann.go_to("route1", {home.x - 2, home.y});
    ann.photograph("chased");
    ASSERT_TRUE(until([&] { return ann.net().battle(); }));
    ASSERT_TRUE(until([&] { return ann.net().battle()->recap(); }, [&] { choose(ann, {"Attack"}); }));
    // Noted as soon as the recap is there, for the time until the slime's return is counted from
    // here.
    const Tick won = ground.table().now.tick;
    // A copy, since the battle that owns the recap ends when it is closed.
    const std::vector<Item> loot = ann.net().battle()->recap()->loot;
    close_recap(ann);
    ASSERT_FALSE(ann.net().in_fight());

    ann.go_to("route1", {2, 16});
    ASSERT_TRUE(until([&] { return monster_of(ann, home); }));
    // Both moments are seen only in steps of 200ms, so the measured time can be off by a step at
    // either end. The half second allows for that.
    EXPECT_NEAR((ground.table().now.tick - won) / 1.0s, 45, 0.5);

    // After a new login the numbers below come from what the server kept, not from what this
    // client reckoned during the fight.
    ann.log_in_again();
    EXPECT_EQ(ann.me().exp, 10);
    EXPECT_EQ(ann.me().gold, gold + 9);
    EXPECT_EQ(ann.me().monster_kills["Slime"], 1);
    for (const Item& item : loot) EXPECT_GT(stored(ann, item.name), 0);
    EXPECT_EQ(ann.record().at("quests").at("active").at("story_a").at("counters").at("0"), 1);
    EXPECT_EQ(ann.record().at("in_combat"), false);
}

TEST_F(Adventure, BothPartnersHearTheMapGoAndTheVictoryOnce) {
    Guest &ann = join("Ann"), &ben = join("Ben", [](Player&him) {
        him.look.hair_style = "4-Curly-Hair";
        him.look.hair_color = Rgb{60, 90, 160};
    });
    for (Guest* guest : {&ben, &ann}) guest->go_to("route1", {2, 16});
    ann.lead(ben);
    // Each Ears is built in its place in the array. It must not be moved or copied, because its
    // mixer writes into its own notes_.
    Ears ears[] = {Ears(ann), Ears(ben)};
    const Tile home = lonely_slime(ann);
    ann.go_to("route1", {home.x - 2, home.y}, Direction::right);
    ann.key_down(Key::right);
    // Goes frame by frame and not with until(), whose steps of 200ms would blur the moments that
    // are checked next. Only Ann walks: Ben gets into the battle as her follower.
    for (int frames = 0; !ben.net().battle(); ++frames) {
        ASSERT_LT(frames, 600);
        ann.frame();
    }
    ann.key_up(Key::right);
    for (const Ears& one : ears) EXPECT_EQ(one.heard("intro"), 1);

    ground.pass(200ms);
    // At 200ms the map is still on its way out and no health is shown. At 450ms, after the next
    // wait, the fight must be there for both.
    EXPECT_FALSE(ann.shows("HP ") || ben.shows("HP "));
    ann.photograph("slime_intro");
    ben.photograph("slime_intro_follower");
    ground.pass(250ms);
    EXPECT_TRUE(ann.shows("HP ") && ben.shows("HP "));
    ann.photograph("slime_fight");
    ben.photograph("slime_fight_follower");

    ASSERT_TRUE(until([&] { return ben.net().battle()->recap(); },
                      [&] {
                          for (Guest* guest : {&ann, &ben}) choose(*guest, {"Attack"});
                      }));
    // The sound may come later than Ben's recap, so it is waited for. The two seconds after it
    // give a second playing the time to be noticed by the counts below.
    EXPECT_TRUE(until([&] { return ears[0].heard("victory") > 0 && ears[1].heard("victory") > 0; }));
    ground.pass(2s);
    ben.photograph("slime_recap_follower");
    close_recap(ann);
    for (const Ears& one : ears) {
        EXPECT_EQ(one.heard("intro"), 1);
        EXPECT_EQ(one.heard("victory"), 1);
    }
}

TEST_F(Adventure, FriendsSeeTheSameMonsters) {
    const auto strong = [](Player& hero) {
        hero.stats.set("STR", 60);
        hero.stats.set("DEF", 40);
    };
    Guest &ann = join("Ann", strong), &ben = join("Ben", strong);
    const auto go_to = [&](Tile tile) {
        for (Guest* guest : {&ann, &ben}) guest->go_to("route1", tile);
        ground.pass(100ms);
    };
    // Lists each monster by kind and home, with a mark if it isn't hidden, so two guests agree
    // only if they also see the same ones. Being a set, it doesn't depend on the order of the
    // monsters.
    const auto seen_by = [](Guest& guest) {
        std::set<std::string> seen;
        for (const MapMonster& one : wilds_of(guest).monsters())
            seen.insert(
                fmt::format("{} at {},{}{}", one.kind().key, one.home().x, one.home().y, one.hidden() ? "" : "!"));
        return seen;
    };
    constexpr Tile QUIET{2, 16};
    go_to(QUIET);
    ann.lead(ben);
    go_to(QUIET);
    const std::size_t all = seen_by(ann).size();
    ASSERT_GT(all, 0u);

    for (int fights = 0; fights < 3; ++fights) {
        SCOPED_TRACE(fights);
        ASSERT_EQ(seen_by(ann), seen_by(ben));
        const MapMonster& next = wilds_of(ann).monsters().front();
        // Copied before anybody moves, as `next` refers into a list that changes with the map and
        // the fight.
        const Tile home = next.home();
        go_to({home.x, home.y});
        ASSERT_TRUE(until([&] { return ben.net().battle(); }));
        ASSERT_TRUE(until([&] { return ann.net().battle()->recap(); },
                          [&] {
                              for (Guest* guest : {&ann, &ben}) choose(*guest, {"Attack"});
                          }));
        close_recap(ann);
        go_to(QUIET);
        // The beaten one is missing for both. The 45s at the end of the round bring it back, so
        // the next round starts from the full number and `all - 1` holds again.
        EXPECT_EQ(seen_by(ann).size(), all - 1);
        ASSERT_EQ(seen_by(ann), seen_by(ben));
        ground.pass(45s);
    }
    ben.sends({{"type", "party_leave"}});
    ground.pass(100ms);
    EXPECT_EQ(seen_by(ann), seen_by(ben)) << "nobody vanishes because friends part";
}

TEST_F(Adventure, WhoFleesIsCaughtAgainAndWakesAtTheInn) {
    Guest& ann = join("Ann", [](Player& her) {
        her.stats.set("SPD", 40);
        her.hp = 12;
    });
    ann.go_to("route1", {2, 16});
    const Tile home = lonely_slime(ann);
    ann.go_to("route1", {home.x - 2, home.y});
    ASSERT_TRUE(until([&] { return ann.net().battle(); }));
    // An attempt to flee may fail, so Flee is chosen on each of her turns until she is out.
    ASSERT_TRUE(until([&] { return !ann.net().in_fight(); }, [&] { choose(ann, {"Flee"}); }));
    // She stands still near the slime, so what keeps it off for these 2.8 seconds is the respite
    // after a flight. The next wait shows that it ends.
    ground.pass(2800ms);
    EXPECT_FALSE(ann.net().in_fight()) << "she has time to get away";

    ASSERT_TRUE(until([&] { return ann.net().battle(); }));
    // She does nothing but let her turns go by.
    ASSERT_TRUE(until([&] { return !ann.net().in_fight(); },
                      [&] {
                          if (!menu_of(ann)) return;
                          // Sent past the menu, straight to the server, and just while the menu
                          // shows that it is her turn. Each pass has an action_id of its own.
                          ann.sends({{"type", "battle_action"},
                                     {"actor_id", "Ann"},
                                     {"action", json::object{{"type", "pass"}, {"action_id", new_uuid()}}}});
                      }));
    ASSERT_TRUE(until([&] { return ann.shows("You have fallen..."); }));
    // The fall is seen on both sides: her client has her at the inn with full health, and the
    // server's record counts one death.
    EXPECT_EQ(MapId(ann.me().map), MapId("wendlemoorinn"));
    EXPECT_EQ(ann.me().hp, ann.me().max_hp);
    EXPECT_EQ(ann.record().at("deaths"), 1);
}

TEST_F(Adventure, ThreeBeatTheSkeletonKingForEverybody) {
    const auto party = party_in_the_throne_room();
    Guest &ann = *party[0], &bob = *party[1], &cid = *party[2], &dan = join("Dan");
    // Dan stands in the same room but belongs to no party. What he sees shows what the fight means
    // for the others on the map.
    dan.go_to("cave1", {12, 8});
    dan.hears({{"type", "encounter_state"}, {"enabled", false}});
    walk_up(ann);
    ASSERT_TRUE(until([&] { return menu_of(ann); }));
    dan.photograph("king");
    EXPECT_TRUE(dan.net().roster().find("Cid")->in_combat);
    choose(ann, {"Flee"});
    EXPECT_TRUE(menu_of(ann)) << "there is no escape, and the turn is kept";

    // The leader falls by a blow of her own.
    ann.sends({{"type", "battle_resolved_action"}, {"actor_id", "Ann"}, {"target_id", "Ann"}, {"damage", 9999}});
    // Whoever has fallen is missing from the order of turns and is in it again once revived. It is
    // read from Cid's client, so the news must have reached him too.
    const auto ann_has_turns = [&] {
        const auto& order = cid.net().battle()->fighters().order();
        return std::ranges::find(order, "Ann") != order.end();
    };
    ASSERT_TRUE(until([&] { return !ann_has_turns(); }));
    // Bob attacks so that his turns don't hold up the fight, while Cid goes through Item to his
    // Phoenix Down and aims it at Ann. The wait ends once she has turns again.
    ASSERT_TRUE(until(ann_has_turns, [&] {
        choose(bob, {"Attack"});
        choose(cid, {"Item", "Phoenix Down"}, "Ann");
    }));
    ASSERT_TRUE(until([&] { return ann.net().battle()->recap(); },
                      [&] {
                          for (Guest* guest : party) choose(*guest, {"Attack"});
                      }));
    ground.pass(100ms);
    for (Guest* guest : party) {
        const std::vector<Item>& loot = guest->net().battle()->recap()->loot;
        ASSERT_EQ(loot.size(), 1u);
        EXPECT_GT(stored(*guest, loot.front().name), 0);
    }
    for (Guest* guest : party) close_recap(*guest);
    // Where they stand after the fight must agree in four places: Ann's client, each one's own
    // client, the server's record and the roster of Dan, who only watched. Of the three Phoenix
    // Downs just Cid's is used up.
    for (Guest* guest : party) {
        EXPECT_FALSE(guest->net().in_fight());
        EXPECT_EQ(guest->me().y, ann.me().y);
        EXPECT_EQ(guest->record().at("y"), ann.me().y);
        EXPECT_EQ(dan.net().roster().find(guest->me().id)->y, ann.me().y);
        EXPECT_EQ(guest->record().at("monster_kills").at("Skeleton King"), 1);
        EXPECT_EQ(guest->record().at("in_combat"), false);
        EXPECT_EQ(stored(*guest, "Phoenix Down"), guest == &cid ? 0 : 1);
    }

    EXPECT_TRUE(wilds_of(dan).bosses().empty());
    dan.go_to("cave1", BEFORE_THE_KING);
    // The same walk that began the fight for Ann now leads over an empty tile.
    walk_up(dan);
    dan.photograph("no_king");
    EXPECT_FALSE(dan.net().in_fight());
    ground.table().now.wall += 1h; // a clock that is set brings nobody back
    EXPECT_TRUE(wilds_of(dan).bosses().empty());
    // Asks the server what it would say at a later time, without letting that time pass. The king
    // is still away 270 seconds from now and no longer away after 300.
    const auto away_in = [&](std::chrono::seconds time) {
        return ground.table().server->boss_cooldowns.packet(ground.table().now + time).at("cooldowns").as_object();
    };
    EXPECT_EQ(away_in(270s).size(), 1u);
    EXPECT_EQ(away_in(300s).size(), 0u);
}

TEST_F(Adventure, ABossLeavesWhoeverWakesOnHisTileAloneUntilHeComesBack) {
    Guest& ann = join("Ann", [](Player& her) {
        // This is the king's own tile, two steps above BEFORE_THE_KING, so she enters the world
        // standing on him.
        her.map = "cave1";
        her.x = 10, her.y = 6;
    });
    ann.hears({{"type", "encounter_state"}, {"enabled", false}});
    ASSERT_EQ(wilds_of(ann).bosses().size(), 1u);
    ground.pass(5s);
    EXPECT_FALSE(ann.net().in_fight());
    // Stepping off the tile starts no fight either. It takes the step back onto it, which
    // walk_up() makes.
    ann.hold(Key::down, 300ms);
    ground.pass(1s);
    ASSERT_FALSE(ann.net().in_fight());
    walk_up(ann);
    EXPECT_TRUE(ann.net().in_fight());
}

TEST_F(Adventure, MonstersWaitForWhoeverChoosesAClass) {
    Guest& ann = join("Ann", [](Player& her) { her.level = 10; });
    ann.go_to("route1", {2, 16});
    const Tile home = lonely_slime(ann);
    ann.go_to("route1", {home.x - 2, home.y});
    ASSERT_TRUE(ann.reads("Choose Your Class"));
    // Without the open question a slime this near would have attacked long before 20 seconds are
    // over. The first Enter then picks a class, the second confirms it, and the slime may come.
    ground.pass(20s);
    EXPECT_FALSE(ann.net().in_fight());
    ann.press(Key::enter);
    ann.press(Key::enter);
    EXPECT_TRUE(until([&] { return ann.net().in_fight(); }));
}

TEST_F(Adventure, WhenTheLeadersLineIsCutTheOthersStandOnTheMapAndCanFightAgain) {
    const auto party = party_in_the_throne_room();
    Guest &ann = *party[0], &bob = *party[1], &cid = *party[2];
    walk_up(ann);
    // Waits for Bob's menu, so that the fight is well under way for the followers when the
    // leader's line is cut.
    ASSERT_TRUE(until([&] { return menu_of(bob); }, [&] { choose(ann, {"Attack"}); }));
    ann.log_in_again();
    ground.pass(500ms);
    for (Guest* guest : {&bob, &cid}) {
        EXPECT_FALSE(guest->net().in_fight());
        // They are left on the king's tile, and the server has them there as well. That is why Bob
        // has to go back before he walks up again: whoever merely stands on the tile is left
        // alone.
        EXPECT_EQ(tile_of(guest->me()), (Tile{10, 6}));
        EXPECT_EQ(guest->record().at("y"), 6);
    }

    bob.go_to("cave1", BEFORE_THE_KING);
    walk_up(bob);
    // Cid did nothing himself, so being in the battle shows that he still belongs to Bob's party.
    EXPECT_TRUE(cid.net().battle());
}

} // namespace
} // namespace qm
