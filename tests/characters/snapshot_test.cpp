/*
 * Checks how a player becomes a JSON record with to_dict, comes back with player_from_dict and is
 * changed in place by apply_player_update. Loading builds a whole character and fills gaps with
 * defaults, whereas an update touches only fields that are present and readable. Several tests
 * therefore write the player out again and compare records key by key. The thousand rounds and the
 * mutated records check that a player, once loaded, no longer changes by being saved and loaded
 * again.
 */
#include "characters/snapshot.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "base/log.h"
#include "characters/actions.h"
#include "characters/small_trees.h"

namespace qm {
namespace {

// The keys under which two snapshots differ.
std::vector<std::string> differences(const json::object& a, const json::object& b) {
    std::vector<std::string> keys;
    // A key that b lacks or that holds another text there counts as different; the second loop
    // adds the keys found only in b, so no key is listed twice.
    for (const auto& [key, value] : a) {
        // As text, because NaN differs from itself.
        if (!b.contains(key) || write_json(b.at(key)) != write_json(value)) keys.emplace_back(key);
    }
    for (const auto& [key, value] : b) {
        if (!a.contains(key)) keys.emplace_back(key);
    }
    std::sort(keys.begin(), keys.end());
    return keys;
}
const std::vector<std::string> NONE;

class Snapshot : public test::SmallTreesTest {
protected:
    static json::object read(std::string_view text) { return parse_json(text).as_object(); }
    static Player load(std::string_view text) { return player_from_dict(read(text)); }
};

TEST_F(Snapshot, ChangesNothingInAThousandRoundsOfSavingAndLoading) {
    const Player first = test::veteran();
    // Without skills and set bonuses the rounds below could pass without having tested either.
    ASSERT_FALSE(first.skills.empty());
    ASSERT_FALSE(first.active_set_bonuses.empty());
    const json::object written = to_dict(first);
    Player player = first;
    for (int round = 0; round < 1000; ++round) {
        player = player_from_dict(parse_json(write_json(to_dict(player))).as_object());
        // Applying a player's own snapshot to him must change nothing. The comparison is with the
        // very first record, so a change made in one round cannot become the standard for the
        // next.
        apply_player_update(player, to_dict(player));
        ASSERT_EQ(differences(to_dict(player), written), NONE) << "in round " << round;
    }
    EXPECT_EQ(player.gear, first.gear);
    EXPECT_EQ(player.inventory, first.inventory);
    EXPECT_EQ(player.active_set_bonuses, first.active_set_bonuses);

    unequip_slot(player, GearSlot::helmet);
    EXPECT_EQ(player.stats["DEF"], first.stats["DEF"] - 3 - 8) << "the helm and its set";
}

TEST_F(Snapshot, KeepsWhatNobodyCanReadAndLoadsTheRest) {
    const std::string unknown = R"({"item":{"name":"Glass Eel","colour":[1,2]},"quantity":"some"})";
    const Player player =
        load(R"({"username":"ann","level":12,"hp":"x","mp":7,"gold":40,"inventory":[)" + unknown +
             R"(,{"item":{"name":"Potion"},"quantity":3},{"item":{"name":"Antidote","type":1,"effect":0}}],
                                  "boots":{"name":"Cloud Shoes"},"helmet":{"name":"Iron Helm"}})");
    EXPECT_EQ(player.hp, player.max_hp);
    EXPECT_EQ(player.mp, 7);
    EXPECT_EQ(player.gold, 40);
    ASSERT_EQ(player.inventory.stacks.size(), 2u);
    EXPECT_EQ(player.inventory.stacks[0].item, *find_item("Potion"));
    EXPECT_EQ(player.inventory.stacks[0].quantity, 3);
    EXPECT_EQ(player.inventory.stacks[1].quantity, 1);
    EXPECT_EQ(player.gear[GearSlot::helmet], *find_item("Iron Helm"));

    // The bag in memory holds two readable stacks, but four entries are written: those two, then
    // the eel exactly as it came, odd quantity included, and the unknown boots, moved to the bag
    // as a single piece. Thus a save does not destroy items that the catalogue does not know.
    const json::array written = to_dict(player).at("inventory").as_array();
    ASSERT_EQ(written.size(), 4u);
    EXPECT_EQ(write_json(written[2]), unknown);
    EXPECT_EQ(write_json(written[3]), R"({"item":{"name":"Cloud Shoes"},"quantity":1})") << "worn, but unknown";
}

TEST_F(Snapshot, ReadsANewCharacterTolerantly) {
    struct Case {
        const char *snapshot, *key, *value;
    };
    // Each case loads one record and looks at one key of what is written back. Missing total
    // experience is worked out: level 3 with 50 exp gives 370, so the two levels below cost 320.
    // Colours are clamped to 0 to 255; an overlay without a fourth value gets 220 and one with 0
    // there counts as none, while chat text keeps just three values. Known weaknesses are trimmed,
    // put in lower case and rid of duplicates, and an enemy with an empty list is left out.
    for (const Case& c : {
             Case{R"({"username":"ann","level":12,"jobclass":"Mage"})", "hp", "99"},
             Case{R"({"name":"ann"})", "player_id", R"("ann")"},
             Case{R"({})", "username", R"("Hero")"},
             Case{R"({})", "exp", "0"},
             Case{R"({"level":3,"exp":50})", "total_exp", "370"},
             Case{R"({"hp":500})", "hp", "50"},
             Case{R"({"":1,"gold":5})", "gold", "5"},
             Case{R"({"hp":-3})", "hp", "0"},
             Case{R"({"hp":"x","mp":3})", "mp", "3"},
             Case{R"({"in_combat":true})", "in_combat", "false"},
             Case{R"({"in_combat":true,"in_battle":true})", "in_combat", "true"},
             Case{R"({"direction":9})", "direction", "3"},
             Case{R"({"color_overlay":[10,20,30]})", "color_overlay", "[10,20,30,220]"},
             Case{R"({"color_overlay":[10,999,-30,7]})", "color_overlay", "[10,255,0,7]"},
             Case{R"({"color_overlay":[10,20,30,0]})", "color_overlay", "null"},
             Case{R"({"chat_text_color":[300,-5,7,9]})", "chat_text_color", "[255,0,7]"},
             Case{R"({"sprite_path":"../../etc/passwd"})", "sprite_path", "null"},
             Case{R"({"aura_style":" BLUE "})", "aura_style", R"("blue")"},
             Case{R"({"boost_max":"x"})", "boost_max", "5"},
             Case{R"({"boost_max":0})", "boost_max", "5"},
             Case{R"({"stats":null})", "stats", R"({"DEF":5,"INT":5,"LCK":5,"MDEF":5,"SPD":5,"STR":5})"},
             Case{R"({"status_burned":"2","status_sleep":"x"})", "status_burned", "2"},
             Case{R"({"status_burned":"2","status_sleep":"x"})", "status_sleep", "0"},
             Case{R"({"level":5,"skill_points_total":2})", "skill_points_available", "5"},
             Case{R"({"known_enemy_weaknesses":{" Slime ":["Fire","fire",""],"bat":"Bow","x":[]}})",
                  "known_enemy_weaknesses", R"({"slime":["fire"],"bat":["bow"]})"},
         }) {
        EXPECT_EQ(write_json(to_dict(load(c.snapshot)).at(c.key)), c.value) << c.snapshot;
    }
}

TEST_F(Snapshot, ReadsTheSlotsOfOldRecords) {
    const std::string jacket = write_json(find_item("Old Jacket")->to_dict());
    const std::string sword = write_json(find_item("Broken Sword")->to_dict());
    const std::string bow = write_json(find_item("Short Bow")->to_dict());
    const Player old = load(R"({"chest":null,"armor":)" + jacket + R"(,"vanity_weapon":)" + sword + "}");
    EXPECT_EQ(old.gear[GearSlot::chest], *find_item("Old Jacket"));
    // With no weapon in the record, the vanity weapon is mirrored into the weapon slot. The check
    // tells such a mirror from a weapon of its own, like the bow further down.
    EXPECT_TRUE(old.gear.weapon_is_vanity_weapon());
    EXPECT_EQ(old.stats["STR"], 5) << "stats are taken as they came";

    // Whoever wears only one ring, in the second place, has it once after a login.
    Player ringed(0, 0);
    ringed.gear[GearSlot::accessory2] = *find_item("Mana Ring");
    EXPECT_EQ(player_from_dict(to_dict(ringed)).gear, ringed.gear);

    Player armed = load(R"({"weapon":)" + bow + R"(,"vanity_weapon":)" + sword + "}");
    EXPECT_EQ(armed.gear[GearSlot::weapon], *find_item("Short Bow"));
    apply_player_update(armed, read(R"({"armor":)" + jacket + "}"));
    EXPECT_EQ(armed.gear[GearSlot::chest], *find_item("Old Jacket"));
    // A null under the old key empties nothing; that takes a null under chest itself, as in the
    // next update.
    apply_player_update(armed, read(R"({"armor":null})"));
    EXPECT_EQ(armed.gear[GearSlot::chest], *find_item("Old Jacket"));
    // Once the bow is gone, the vanity sword that is still there is mirrored into the weapon slot.
    apply_player_update(armed, read(R"({"chest":null,"weapon":null})"));
    EXPECT_FALSE(armed.gear[GearSlot::chest]);
    EXPECT_TRUE(armed.gear.weapon_is_vanity_weapon());
    apply_player_update(armed, read(R"({"vanity_weapon":null})"));
    EXPECT_FALSE(armed.gear[GearSlot::weapon]) << "the mirror went with its original";
}

TEST_F(Snapshot, UpdatesOnlyWhatIsThereAndGood) {
    const Player before = test::veteran();
    struct Case {
        const char* update;
        std::vector<std::string> changed;
    };
    // A value of the wrong type leaves its field alone without spoiling the good ones beside it,
    // as with gold next to an unreadable level. player_id, race and boss_cooldowns are ignored
    // even when well formed, and name arrives as username.
    for (const Case& c : {
             Case{R"({"gold":40})", {"gold"}},
             Case{R"({"gold":"much","level":[],"exp":null,"stats":7,"boots":{"x":1},"inventory":"all","uuid":"u"})",
                  {}},
             Case{R"({"level":"x","gold":41,"stats":null})", {"gold"}},
             Case{R"({"hp":1000000,"mp":-5})", {"hp", "mp"}},
             Case{R"({"player_id":"tam","race":"Elf","boss_cooldowns":{},"x":99})", {}},
             Case{R"({"status_burned":3,"total_exp":5})", {"status_burned", "total_exp"}},
             Case{R"({"name":"Mira the Old","sprite_rev":"x"})", {"username"}},
         }) {
        Player player = before;
        apply_player_update(player, read(c.update));
        EXPECT_EQ(differences(to_dict(before), to_dict(player)), c.changed) << c.update;
    }
}

TEST_F(Snapshot, GivesStaffTheirTitles) {
    Player master = load(R"({"is_gm":true,"is_mod":true})");
    // With both flags set, game master wins and is_mod ends up false. The update that follows must
    // not grant the other role either.
    EXPECT_EQ(master.staff, (StaffRole{true, false, "gm", "Game Master", "[GM]"}));
    apply_player_update(master, read(R"({"is_mod":true})"));
    EXPECT_FALSE(master.staff.is_mod);
    EXPECT_FALSE(to_dict(master).contains("is_gm")) << "a client could make itself a game master";
}

// Puts something else in the place of a random value, often deep inside.
void mutate(json::value& value, Random& random) {
    static constexpr std::string_view OTHERS[] = {"null",
                                                  "-1",
                                                  "1e99",
                                                  "-9223372036854775808",
                                                  "18446744073709551615",
                                                  "9007199254740992",
                                                  "0.5",
                                                  "NaN",
                                                  "[]",
                                                  "{}",
                                                  "0",
                                                  "\"x\"",
                                                  "\"12\"",
                                                  "[1,2,3]",
                                                  "{\"name\":\"Potion\"}"};
    // Picks an index from 0 to count - 1, so count must not be 0; the checks for emptiness below
    // see to that.
    const auto any = [&random](std::size_t count) {
        return static_cast<std::size_t>(random.whole(0, static_cast<std::int64_t>(count) - 1));
    };
    // Nine times in ten this goes one step further down, otherwise it replaces the value right
    // here with everything below it. An empty or simple value can only be replaced, which ends the
    // descent.
    if (value.is_object() && !value.get_object().empty() && random.chance(0.9)) {
        json::object& object = value.get_object();
        auto* member = object.begin() + any(object.size());
        if (random.chance(0.05)) {
            object.erase(member);
        } else {
            mutate(member->value(), random);
        }
    } else if (value.is_array() && !value.get_array().empty() && random.chance(0.9)) {
        json::array& array = value.get_array();
        mutate(array[any(array.size())], random);
    } else {
        value = parse_json(OTHERS[any(std::size(OTHERS))]);
    }
}

TEST_F(Snapshot, SurvivesMutatedRecords) {
    const char* wish = std::getenv("QM_FUZZ_ROUNDS");
    const int rounds = wish ? std::atoi(wish) : 3000;
    // The fixed seed makes a failing round repeatable, however many rounds the environment asks
    // for.
    Random random(11);
    const Surroundings alone{random};
    const Player veteran = test::veteran();
    Player target = veteran;
    json::value record;
    for (int round = 0; round < rounds; ++round) {
        // The faults of a few rounds add up.
        if (round % 8 == 0) record = to_dict(veteran);
        for (int i = 0; i < 3; ++i) mutate(record, random);
        // The top of the record may itself have been replaced, by a number for instance, and the
        // next line needs an object.
        if (!record.is_object()) record = to_dict(veteran);
        const json::object& snapshot = record.get_object();
        // target is not reset between rounds, so the updates pile up in it, while player is loaded
        // anew each time.
        apply_player_update(target, snapshot);
        Player player = player_from_dict(snapshot);
        // The record may be nonsense, but what was loaded from it has to be stable: written and
        // read once more, it may not change again.
        ASSERT_EQ(differences(to_dict(player), to_dict(player_from_dict(to_dict(player)))), NONE) << "in " << round;
        // The results from here on are not looked at; the calls only have to get through with
        // whatever was loaded, even with bag indexes up to 28 that may lie past the end.
        for (std::size_t slot = 0; slot < GEAR_SLOT_COUNT; ++slot) unequip_slot(player, static_cast<GearSlot>(slot));
        for (std::size_t i = 0; i < 5; ++i) equip_item(player, i * 7);
        if (player.level < 1000) gain_exp(player, 500, alone);
        use_item(player, 0);
        player.attack(target, random);
    }
}

TEST_F(Snapshot, APacketChangesTheMaximaOnlyWithLevelOrClass) {
    for (const auto& [packet, stay] : {
             std::pair{R"({"direction":2,"progress_only":true})", true},
             {R"({"weapon":null,"helmet":null,"stats":{"STR":40}})", true},
             {R"({"level":3,"max_hp":900,"max_mp":800})", true}, // its handler takes those
             {R"({"level":3,"max_hp":900})", false},
             {R"({"jobclass":"Thief"})", false},
         }) {
        Player player = test::veteran();
        // 7777 serves as a mark that stays as long as nothing recalculates the maxima. A new level
        // or class does so unless the packet brings both max_hp and max_mp; gear and stats alone
        // do not.
        player.hp = player.max_hp = 7'777;
        apply_player_update(player, read(packet));
        EXPECT_EQ(player.max_hp == 7'777 && player.hp == 7'777, stay) << packet;
    }
}

TEST_F(Snapshot, WhoHearsLateWhatAFriendWearsCountsHimFullAllTheSame) {
    Player ben = player_from_dict(read(R"({"level":3,"hp":900,"mp":900})"));
    const std::int64_t hp = ben.max_hp, mp = ben.max_mp;
    // Loading has cut 900 down to Ben's own maxima. The stats in this packet carry 9 HP and 4 MP
    // more, and they have to count towards the limit before hp and mp are cut, or he would lose
    // them because his gear was not sent along.
    apply_player_update(ben, {{"hp", hp + 9}, {"mp", mp + 4}, {"stats", {{"HP", 9}, {"MP", 4}}}});
    EXPECT_EQ(ben.hp, hp + 9);
    EXPECT_EQ(ben.mp, mp + 4);
}

TEST_F(Snapshot, ItemsInAPacketKeepAllThatItSays) {
    Player player(0, 0);
    apply_player_update(player, read(R"({"boots":{"name":"Cloud Shoes","slot":"boots"},"inventory":[
        {"item":{"name":"Potion","type":"consumable","price":777,"level_req":4},"quantity":3},
        {"item_id":"eel","effect":9},{"item":{}},"Pebble"]})"));
    std::vector<std::string> bag;
    for (const auto& [item, quantity] : player.inventory.stacks) {
        bag.push_back(item.name + " " + item.type + " " +
                      write_json(json::array{item.effect, item.price, item.level_req, quantity}));
    }
    // A packet is taken at its word: the Potion keeps its price of 777, and its missing effect
    // becomes 0 instead of being looked up. An item_id or a bare string serves as the name, and
    // what is not given becomes equipment with price 0, level 1 and quantity 1.
    EXPECT_EQ(bag, (std::vector<std::string>{"Potion consumable [0,777,4,3]", "eel equipment [9,0,1,1]",
                                             "Unknown Item equipment [0,0,1,1]", "Pebble equipment [0,0,1,1]"}));
    EXPECT_EQ(player.gear[GearSlot::boots].value().name, "Cloud Shoes");
}

} // namespace
} // namespace qm
