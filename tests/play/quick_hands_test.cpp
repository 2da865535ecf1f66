// Whoever is quick gets what somebody slow gets, on a good line and on a bad one. And an Enter that is hammered accepts
// nothing that came by itself.
#include <fmt/format.h>

#include "base/text.h"
#include "battle/choice.h"
#include "characters/skill_points.h"
#include "characters/snapshot.h"
#include "panels/professions/workers.h"
#include "rules/status_list.h"
#include "server/handlers/quests.h"
#include "server/table.h"

namespace qm {
namespace {

// Ann, who has a bit of everything, and Bob, who has nothing to do.
struct Evening {
    Playground ground;
    // Her values are the starting points that the tasks count from, such as 500 gold, 40 mp and
    // six potions. With hp at 20 a healing has something to do.
    Guest& ann = ground.join("Ann", [](Player& her) {
        her.level = her.skill_points_total = 12;
        her.jobclass = "Cleric";
        spend_skill_point(her, "Warm Hands");
        her.hp = 20;
        her.mp = 40;
        her.gold = 500;
        her.stats.set("SPD", 90);
        her.stats.set("DEF", 900);
        // Empties the bag first, so that the rows counted in the menu by "down*2" and the like
        // depend on this list alone.
        her.inventory = {};
        // Only the first pair names its type; the other braces take theirs from it. The result of
        // find_item is dereferenced unchecked, so each name must be that of a known item.
        for (const auto& [item, count] :
             {std::pair{"Iron Helm", 1}, {"Potion", 6}, {"Copper Ore", 3}, {"Charcoal", 1}, {"Smithing Hammer", 1}}) {
            her.inventory.add(*find_item(item), count);
        }
    });
    Guest& bob = ground.join("Bob", [](Player& him) {
        // Low enough that a healing shows up in his record as "Bob hp: 5 -> ".
        him.hp = 5;
        him.level = 10;
        him.jobclass = "Thief";
        him.inventory.add(*find_item("Iron Ore"), 2);
    });
};

// ---- Where an evening begins ----------------------------------------------------------------------------------------

using Beginning = std::function<void(Evening&)>;

void on_the_green(Evening& e) { e.ann.go_to("wendlemoor", {10, 9}); }
Beginning before(const char* townsman) {
    // Keeps the pointer and not a copy of the text, so it has to be given a string that lives as
    // long as the table, such as a literal.
    return [=](Evening& e) { e.ann.stand_before(townsman); };
}
// The two stand on neighbouring tiles and look at each other, so that a key for whoever Ann faces
// finds Bob.
void facing_bob(Evening& e) {
    e.ann.go_to("wendlemoor", {12, 6}, Direction::right);
    e.bob.go_to("wendlemoor", {13, 6}, Direction::left);
}
void leading_bob(Evening& e) {
    e.ann.lead(e.bob);
    facing_bob(e);
}
void at_the_anvil(Evening& e) { go_to_node(e.ann, "wm_blacksmith", "smithing"); }
void with_a_quest_done(Evening& e) {
    e.ann.sends({{"type", "quest_accept"}, {"quest_id", "story_a"}});
    Table& table = e.ground.table();
    // Credits the kills on the server itself. No fight is needed, and only the turning in is left
    // to Ann's keys.
    credit_kills(*table.server, *table.server->players.find("Ann"), {{"Slime", 3}}, table.now);
    e.ann.stand_before("Reke");
}
void poisoned_at_the_inn(Evening& e) {
    // One ailment to cure. The tasks show its price: a plain night brings 500 gold down to 475,
    // this one to 465.
    e.ann.net().change_character([](Player& her) { her.statuses.set("poison", 5); });
    e.ann.stand_before("Hesta");
}
void at_the_auction(Evening& e) {
    // One of his two ores. Ann can bid from 50 or buy it outright for 90, and either way Bob has
    // one left in his bag.
    e.bob.sends(
        {{"type", "auction_list"}, {"item_id", "Iron Ore"}, {"quantity", 1}, {"starting_bid", 50}, {"buyout", 90}});
}
// The scarecrow's strength is set by the task: with 1 hp the fight is won in passing, with 900 it
// lasts long enough for a spell, an item or a flight.
Beginning against_a_scarecrow(std::int64_t hp) {
    return [=](Evening& e) {
        on_the_green(e);
        // The same seed each time, set before the fight begins. Slow and quick evenings are
        // compared line by line, so chance must not make the difference.
        e.ann.net().seed(1);
        e.ann.net().start_encounter({Monster("Scarecrow", hp, 0, 0, 1)}, {});
        e.ground.pass(200ms);
    };
}
// Level 10 without a class is what brings up the choice of one. Clearing the class is needed
// because Ann begins as a Cleric.
void grown_up(Evening& e) {
    e.ann.net().change_character([](Player& her) {
        her.level = 10;
        her.jobclass.clear();
    });
}

// ---- What is done, and what comes of it -----------------------------------------------------------------------------

struct Task {
    // GoogleTest finds this by the type of its argument and prints the keys of a failing task
    // instead of its raw bytes.
    friend void PrintTo(const Task& task, std::ostream* out) { *out << task.hands; }

    // Becomes part of the test's name, so it has to be unique in the table and consist of letters
    // and digits.
    const char* name;
    Beginning begins;
    // Ann's keys, one after the other. "down*3" is pressed three times, what stands in 'quotes' is typed, and what in
    // [brackets] clicked. She waits until she has read what stands in <these>, and only until she sees (these), which
    // she knows to come. "Bob:" goes on with his.
    const char* hands;
    // What changes by it, or stands on her screen in the end.
    const char* ends_in;
};

// clang-format off
const Task TASKS[] = {
    {"BuysAPotion",           before("Yva"),       "e enter enter",                          "Ann gold: 500 -> 400"},
    {"BuysAPotionByMouse",    before("Yva"),       "e [Buy] [Potion - 100]",                 "Ann gold: 500 -> 400"},
    {"SellsHerHelm",          before("Yva"),       "e down enter enter",                     "Ann - 1 Iron Helm"},
    {"SellsThreePotions",     before("Yva"),       "e down enter down enter down*3 enter",   "- 3 Potion"},
    {"WearsAHelm",            on_the_green,        "x down*2 enter enter y",                 "Ann helmet: null -> Iron Helm"},
    {"WearsAHelmByMouse",     on_the_green,        "x [INVENTORY] [Iron Helm x1] [Yes]",     "Ann helmet: null -> Iron Helm"},
    {"DrinksFromHerBag",      on_the_green,        "x down*2 enter down enter enter",        "- 1 Potion"},
    {"DrinksFromTheBar",      on_the_green,        "1",                                      "- 1 Potion"},
    {"SmithsAnIngot",         at_the_anvil,        "e enter",                                "+ 1 Copper Ingot"},
    {"TakesAQuest",           before("Reke"),      "e enter",                                "Ann quests"},
    {"TakesTwoQuests",        before("Reke"),      "e enter down enter",                     "Ann quests"},
    {"TurnsAQuestIn",         with_a_quest_done,   "e enter",                                "Ann gold: 500 -> 520"},
    {"BuysAStar",             on_the_green,        "x down*4 enter down enter",              "Ann skill_tree_ranks"},
    {"HealsHerself",          on_the_green,        "4 enter",                                "Ann mp: 40 -> "},
    {"HealsBobFromHerMenu",   leading_bob,         "x down*3 enter enter right enter",       "Bob hp: 5 -> "},
    {"WinsAFight",            against_a_scarecrow(1),  "(Your turn!) enter*2 <PRESS ANY KEY> enter*4", "Ann finished_battle: false -> true"},
    {"HealsHerselfInAFight",  against_a_scarecrow(900), "(Your turn!) down enter*3",             "Ann chooses spell Warm Hands"},
    {"DrinksInAFight",        against_a_scarecrow(900), "(Your turn!) down*3 enter*3",           "Ann chooses item Potion"},
    {"Flees",                 against_a_scarecrow(900), "(Your turn!) up enter",                 "MENU"},
    {"SleepsAtTheInn",        before("Hesta"),     "e enter",                                "Ann gold: 500 -> 475"},
    {"SleepsAndIsCured",      poisoned_at_the_inn, "e y <total for> y",                   "Ann gold: 500 -> 465"},
    {"ListsAPotion",          on_the_green,        "x down*2 enter down l enter",            "- 1 Potion"},
    {"Bids",                  at_the_auction,      "x down*8 enter (BID:50) b",              "TOP:Ann"},
    {"BuysOut",               at_the_auction,      "x down*8 enter (BID:50) p",              "+ 1 Iron Ore"},
    {"Chats",                 on_the_green,        "t 'hello Bob' enter",                    "Ann says hello Bob"},
    {"Whispers",              on_the_green,        "t '/whisper Bob psst' enter",                  "Ann says psst"},
    {"FindsAFriend",          on_the_green,        "t '/friend Bob' enter Bob: <Friend request from Ann> y", "Bob friends"},
    {"InvitesBob",            facing_bob,          "e enter Bob: <Party invite from Ann> y", "party: Ann, Bob"},
    {"LeavesBob",             leading_bob,         "x down*6 enter l",                       "party: alone"},
    {"SendsBobAway",          leading_bob,         "e enter",                                "party: alone"},
    {"GetsAHaircut",          before("Odo"),       "e down enter",                           "Ann gold: 500 -> 400"},
    {"TurnsThePagesOfBooks",  on_the_green,        "l d escape b right",                     "Monster Codex  (2/"},
    {"ChoosesAClass",         grown_up,            "<Choose Your Class> right enter enter",  "Ann jobclass: "},
    {"LogsOut",               on_the_green,        "x down*11 enter enter",                  "has left"},
};
// clang-format on

using Account = std::vector<std::string>;

// What goes on by itself.
constexpr std::string_view UNSTEADY[] = {"_last_seen_ts", "time_played"};

// An item by its name, all else as it is written in the record.
std::string words_of(const json::value* value) {
    // Neither a missing entry nor a null has an object, and both read "null". A thing put on where
    // nothing was thus gives "helmet: null -> Iron Helm".
    const json::object* object = value ? value->if_object() : nullptr;
    if (!object) return value ? write_json(*value) : "null";
    if (object->contains("name")) return text_or(*object, "name", "");
    // A copy, because the record is const and something is taken out. The time at which a quest
    // was accepted depends on the pace, and would make equal evenings look different.
    json::object quests = *object;
    if (json::value* active = quests.if_contains("active")) {
        for (auto& [id, progress] : active->as_object()) progress.as_object().erase("accepted_at");
    }
    return write_json(quests);
}

// Adds up by name, so one stack of six potions and two stacks of three are the same bag.
Tally bag_of(const json::object& record) {
    Tally bag;
    for (const StackedItem& stack : player_from_dict(record).inventory.stacks) bag.add(stack.item.name, stack.quantity);
    return bag;
}

// Writes one line for each difference between two records of the same player. It goes through the
// keys of the later record, and leaves the inventory to the comparison of the bags, where the
// order of the stacks plays no part.
void tell_changes(Account& account, const std::string& name, const json::object& before, const json::object& after) {
    Tally bag = bag_of(after);
    // Takes the old bag from the new one. Six potions before and three after leave -3, which is
    // told as "Ann - 3 Potion". An item that is entirely gone comes out negative as well.
    bag.add_all(bag_of(before), -1);
    for (const auto& [item, count] : bag) {
        if (count != 0)
            account.push_back(fmt::format("{} {} {} {}", name, count > 0 ? '+' : '-', std::abs(count), item));
    }
    for (const auto& [key, value] : after) {
        if (key == "inventory" || std::ranges::count(UNSTEADY, std::string_view(key)) > 0) continue;
        const std::string was = words_of(before.if_contains(key)), is = words_of(&value);
        if (was != is) account.push_back(fmt::format("{} {}: {} -> {}", name, std::string_view(key), was, is));
    }
}

// Plays one task of the table several times over, each time in a new Evening, and boils the
// outcome down to sorted lines. Two runs have done the same if their lines are the same.
class QuickHands : public testing::TestWithParam<Task> {
protected:
    struct Line {
        const char* name;
        std::chrono::milliseconds delay;
    };
    // The delay counts for each direction, so on the bad line an answer takes 300 ms to come back,
    // longer than the gap between two presses at 110 or 200 ms.
    static constexpr Line GOOD{"a good line", 0ms}, BAD{"a line of 150 ms each way", 150ms};

    // What has become of everybody.
    static Account spend(std::chrono::milliseconds pace, const Line& line) {
        // Each run has a world of its own. Nothing bought, learned or said at one pace is left
        // over for the next.
        Evening e;
        GetParam().begins(e);
        Guest* const both[] = {&e.ann, &e.bob};
        std::vector<json::object> before;
        for (Guest* guest : both) {
            // Recorded after the beginning, so that what the beginning itself changes, like an
            // accepted quest or an ore put up for auction, isn't told as Ann's doing.
            before.push_back(guest->record());
            guest->pace = {pace, pace};
            guest->delay = line.delay;
            guest->sent("chat");
        }
        use_hands(e, GetParam().hands);
        // The last packets may still be on their way, and need 300 ms for both directions on the
        // bad line. Only then are the records compared.
        e.ground.pass(3s);

        Account account;
        for (std::size_t i = 0; i < 2; ++i) tell_changes(account, i ? "Bob" : "Ann", before[i], both[i]->record());
        for (const char* way : {"chat", "whisper"}) {
            for (const json::object& said : e.ann.sent(way))
                account.push_back("Ann says " + text_or(said, "message", ""));
        }
        // Tells what was chosen and not just what came of it. A key that lands on the wrong row of
        // the battle menu shows up here by the name of the spell or item.
        for (const json::object& turn : e.ann.sent("battle_action")) {
            const Choice choice = read_choice(turn.at("action").as_object());
            account.push_back(fmt::format("Ann chooses {} {}", name_of(choice.type), choice.name));
        }
        const std::vector<std::string> party = e.ground.table().server->parties.members("Ann");
        // A party that lists one member or none counts as being alone.
        account.push_back("party: " + (party.size() > 1 ? join(party, ", ") : "alone"));
        if (e.ann.has_left()) account.emplace_back("has left");
        if (e.ann.sees_fight()) account.emplace_back("fights");
        // Relies on the order of Grip, in which a panel that can be closed ranks above a fixture.
        // A quick run that leaves something open differs from a slow one that doesn't.
        if (e.ann.grip() > Grip::fixture) account.emplace_back("has a panel open");
        // Some tasks change no record but leave words on the screen, like "TOP:Ann". They enter
        // the account only if they can be seen at the end.
        if (e.ann.shows(GetParam().ends_in)) account.emplace_back(GetParam().ends_in);
        // The comparison by set_difference needs both accounts in order.
        std::ranges::sort(account);
        return account;
    }

private:
    // Reads the little language of Task::hands from left to right. Each round takes one word or
    // one bracketed text off the front and acts on it at once, so the time that passes lies
    // between the rounds.
    static void use_hands(Evening& e, std::string_view hands) {
        // The two strings belong together by position: the number of the opening mark finds its
        // closing one and tells below what to do, 0 for typing, 1 for a click, 2 for reading and 3
        // for waiting.
        constexpr std::string_view OPENING = "'[<(", CLOSING = "']>)";
        Guest* who = &e.ann;
        for (std::size_t end = 0; !(hands = trim(hands)).empty();
             hands.remove_prefix(std::min(hands.size(), end + 1))) {
            const std::size_t kind = OPENING.find(hands[0]);
            if (kind == std::string_view::npos) {
                // The last word has no blank behind it, and then find returns npos. The limit
                // turns that into the length of what is left.
                end = std::min(hands.size(), hands.find(' '));
                const std::vector<std::string> word = split(hands.substr(0, end), '*');
                // From here on all keys are Bob's. The word is no key, and the loop below presses
                // nothing for Key::none.
                if (word[0] == "Bob:") who = &e.bob;
                const Key key = word[0] == "enter" ? Key::enter : key_named(word[0]);
                // "down*3" is split into "down" and "3" and pressed three times. A word without a
                // star is pressed once.
                for (int left = word.size() > 1 ? std::stoi(word[1]) : 1; left > 0 && key != Key::none; --left)
                    who->press(key);
                continue;
            }
            // The search starts behind the opening mark because a quote opens and closes with the
            // same character. Each mark has to be closed within the string.
            end = hands.find(CLOSING[kind], 1);
            const std::string_view text = hands.substr(1, end - 1);
            if (kind == 0) who->type(text);
            if (kind == 1) who->click(text);
            const bool came = kind < 2 || (kind == 2 ? who->reads(text) : who->awaits(text));
            EXPECT_TRUE(came) << text;
            // Having seen what she waited for, she still needs the time of one press before her
            // next key. Without it the key would come faster than her pace allows.
            if (kind == 3) who->pass(who->pace.quickest);
        }
    }
};

TEST_P(QuickHands, GetWhatSlowOnesGet) {
    const auto tells_of_it = [](const std::string& line) { return contains(line, GetParam().ends_in); };
    // The measure for all the others: 700 ms between presses, and no delay.
    const Account slow = spend(700ms, GOOD);
    // Stops the test if even the slow run fails to reach its end. Otherwise runs in which nothing
    // happens would agree with each other and pass.
    ASSERT_TRUE(std::ranges::any_of(slow, tells_of_it)) << join(slow, "\n");
    for (const Line& line : {GOOD, BAD}) {
        // With two lines and three paces that makes six quick evenings for each task.
        for (const auto pace : {110ms, 200ms, 330ms}) {
            const Account quick = spend(pace, line);
            Account missing, besides;
            // Both directions are needed. Buying two potions instead of one would put "Ann gold:
            // 500 -> 400" among the missing and "Ann gold: 500 -> 300" among what came besides.
            std::ranges::set_difference(slow, quick, std::back_inserter(missing));
            std::ranges::set_difference(quick, slow, std::back_inserter(besides));
            EXPECT_TRUE(missing.empty() && besides.empty())
                << "a press every " << pace.count() << " ms, on " << line.name << ", doesn't come to\n    "
                << join(missing, "\n    ") << "\nbut to\n    " << join(besides, "\n    ");
        }
    }
}

// Names each test after its task, where GoogleTest would otherwise only number them.
INSTANTIATE_TEST_SUITE_P(Of, QuickHands, testing::ValuesIn(TASKS),
                         [](const auto& task) { return std::string(task.param.name); });

// ---- What comes by itself -------------------------------------------------------------------------------------------

struct Surprise {
    // Shows the packet when a test fails, since that is what sets one surprise apart from another.
    friend void PrintTo(const Surprise& surprise, std::ostream* out) { *out << write_json(surprise.packet); }

    const char* name;
    Beginning begins;
    int steps_back; // after which she is asked
    json::object packet;
    const char* question; // as she reads it
    const char* accepted; // the packet that says yes
};
// Handed to Ann's side as if they came from the server, so Bob needn't do anything. They stand
// above the table because objects in one file are built in order, and the table copies them.
const json::object INVITATION{{"type", "party_invite_request"}, {"from", "Bob"}},
    REQUEST{{"type", "friend_request"}, {"from", "Bob"}},
    PRIEST{{"type", "inn_rest_offer"}, {"status_count", 1}, {"per_heal_cost", 10}};
// With the menu open, what comes by itself lies behind it at first. She sees it after the steps
// back given in the table, and must not accept it then either.
void in_the_menu(Evening& e) {
    on_the_green(e);
    e.ann.press(Key('x'));
}

// clang-format off
const Surprise SURPRISES[] = {
    {"AnInvitation",            on_the_green, 0, INVITATION, "Accept",       "party_invite_accept"},
    {"AnInvitationBehindAMenu", in_the_menu,  2, INVITATION, "Accept",       "party_invite_accept"},
    {"ARequest",                on_the_green, 0, REQUEST,    "Accept",       "friend_accept"},
    {"ARequestBehindAMenu",     in_the_menu,  2, REQUEST,    "Accept",       "friend_accept"},
    {"APriest",                 on_the_green, 0, PRIEST,     "gil per heal", "inn_rest"},
};
// clang-format on

class HammeredEnter : public testing::TestWithParam<Surprise> {};

// Enter is pressed before the question comes, while it comes, and after the menu is left. None of
// these presses may say yes, at any of five paces.
TEST_P(HammeredEnter, AnswersNothing) {
    for (const auto pace : {70ms, 110ms, 200ms, 270ms, 330ms}) {
        SCOPED_TRACE(fmt::format("every {} ms", pace.count()));
        Evening e;
        GetParam().begins(e);
        e.ann.pace = {pace, pace};
        const auto hammer = [&](Key key, int times) {
            for (int i = 0; i < times; ++i) e.ann.press(key);
        };
        hammer(Key::enter, 5);
        e.ann.net().receive(GetParam().packet);
        hammer(Key::enter, 10);
        // Presses nothing for the surprises on the open map, where the number is 0.
        hammer(Key::escape, GetParam().steps_back);
        hammer(Key::enter, 10);
        EXPECT_TRUE(e.ann.sent(GetParam().accepted).empty());
        // Here she stops hammering and takes the time to read. The single Enter that follows has
        // to count, which shows that the question was only held back and not lost.
        EXPECT_TRUE(e.ann.reads(GetParam().question));
        e.ann.press(Key::enter);
        EXPECT_EQ(e.ann.sent(GetParam().accepted).size(), 1u) << "when she has read it";
    }
}

INSTANTIATE_TEST_SUITE_P(To, HammeredEnter, testing::ValuesIn(SURPRISES),
                         [](const auto& surprise) { return std::string(surprise.param.name); });

// The class is for good.
TEST(HammeredEnterAtLevelTen, ChoosesNoClass) {
    for (const auto pace : {70ms, 110ms, 200ms, 270ms, 330ms}) {
        Evening e;
        on_the_green(e);
        e.ann.pace = {pace, pace};
        for (int i = 0; i < 3; ++i) e.ann.press(Key::enter);
        grown_up(e);
        // The class choice arrives between two presses. Even at the fastest pace the twenty that
        // follow go on for 1.4 seconds, and none of them may choose.
        for (int i = 0; i < 20; ++i) e.ann.press(Key::enter);
        EXPECT_EQ(e.ann.me().jobclass, "") << pace.count();
    }
}

// Blanks and letters are answers, too, for whoever isn't writing.
TEST(ASentenceAtLevelTen, ChoosesNoClass) {
    Evening e;
    on_the_green(e);
    e.ann.press(Key('t'));
    e.ann.type("Just");
    // Brings up the choice in the middle of the sentence, after "Just" and before the blank.
    grown_up(e);
    e.ann.pace = {500ms, 500ms};
    // The blanks and the y would be answers to a question. At half a second per press they aren't
    // hammered either, so it is the writing that has to keep them. The whole sentence must stand
    // in the line afterwards.
    e.ann.type(" a moment, yes");
    EXPECT_TRUE(e.ann.shows("Just a moment, yes"));
    EXPECT_EQ(e.ann.me().jobclass, "");
    e.ann.press(Key::enter);
    // The choice has waited behind the writing, and the Enter that ended the sentence hasn't
    // answered it.
    EXPECT_TRUE(e.ann.reads("Choose Your Class"));
}

// Enter answers nothing either that comes behind a fight through which it was hammered.
TEST(HammeredEnterInAFight, AnswersNothingBehindTheRecap) {
    for (const auto pace : {110ms, 340ms, 370ms, 400ms}) {
        for (const bool levels_up : {true, false}) {
            SCOPED_TRACE(fmt::format("every {} ms, {}", pace.count(), levels_up ? "to level 10" : "on the map"));
            Evening e;
            facing_bob(e);
            if (levels_up) {
                e.ann.net().change_character([](Player& her) {
                    her.level = 9;
                    her.jobclass.clear();
                    // One point short of level 10. The slime brings 5, so this fight is certain to
                    // lift her, and without a class she then has to choose one.
                    her.exp = exp_to_next_level_for(9) - 1;
                });
            }
            Monster prey("Slime", 1, 0, 0, 1);
            prey.exp = 5;
            e.ann.net().start_encounter({prey}, {});
            e.ground.pass(200ms);
            // Comes while the fight goes on, so that the question is waiting when the recap
            // closes.
            e.ann.net().receive(INVITATION);
            e.ann.pace = {pace, pace};
            for (int presses = 0; e.ann.sees_fight(); ++presses) {
                // A fight that doesn't end fails the test after 200 presses instead of keeping it
                // running for good.
                ASSERT_LT(presses, 200);
                e.ann.press(Key::enter);
            }
            for (int i = 0; i < 10; ++i) e.ann.press(Key::enter);
            // Without the change above she is still the Cleric of level 12 that the evening began
            // with.
            EXPECT_EQ(e.ann.me().level, levels_up ? 10 : 12);
            EXPECT_EQ(e.ann.me().jobclass, levels_up ? "" : "Cleric");
            // She stands before Bob, so a stray Enter on the map could also invite him herself.
            // Neither that nor a yes to his invitation may have been sent.
            EXPECT_TRUE(e.ann.sent("party_invite").empty() && e.ann.sent("party_invite_accept").empty());
        }
    }
}

// ---- What was meant for somebody else -------------------------------------------------------------------------------

// Somebody asks while Ann is on her way to Bob, who then walks off under her fingers.
TEST(AKeyForSomebodyOnTheMap, MakesNoStrangerAFriend) {
    for (const auto delay : {0ms, 150ms}) {
        for (const auto pace : {110ms, 200ms, 330ms}) {
            SCOPED_TRACE(fmt::format("a press every {} ms, and a line of {} ms", pace.count(), delay.count()));
            Evening e;
            e.ann.go_to("wendlemoor", {6, 10}, Direction::right);
            e.bob.go_to("wendlemoor", {12, 10});
            e.ann.net().receive(REQUEST);
            // Read before the pace is set, so the question is no longer new. What keeps the later
            // keys from answering it must be something other than the first moment.
            ASSERT_TRUE(e.ann.reads("Friend request"));
            e.ann.pace = {pace, pace};
            e.ann.delay = e.bob.delay = delay;
            for (int steps = 0; steps < 4; ++steps) {
                e.ann.press(Key::right);
                e.ann.press(Key::space); // too early
            }
            // Puts her right beside Bob, who stands at 12, however far the four steps have taken
            // her at this pace and on this line.
            e.ann.go_to("wendlemoor", {11, 10}, Direction::right);
            e.ground.pass(1s);
            ASSERT_FALSE(e.ann.play().world.faces_nothing());
            // Held down and not released, so that he walks off. His going reaches Ann only by way
            // of the server and, in the second half of the cases, the slow line.
            e.bob.key_down(Key::right);
            // Looks after each frame of 16 ms, so that the next key comes as soon as she faces
            // nobody. The limit of 200 frames is a little over three seconds.
            for (int frames = 0; !e.ann.play().world.faces_nothing(); ++frames) {
                ASSERT_LT(frames, 200);
                e.ground.pass(16ms);
            }
            e.ann.press(Key::space); // too late
            // The blank was meant for Bob on the map, but he has just gone. It must not turn into
            // a yes to the request, which still stands there unanswered.
            EXPECT_TRUE(e.ann.sent("friend_accept").empty());
            EXPECT_TRUE(e.ann.shows("Friend request"));
        }
    }
}

} // namespace
} // namespace qm
