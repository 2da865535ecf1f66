/*
 * Plays an evening of two to four careless people on one server and throws an EveningFault when
 * something that must hold doesn't. The constructor seats them and picks a scene; play() draws
 * weighted deeds, notes each in the diary and calls look_around() after it. From time to time, and
 * in end(), calm_down() quiets the lines, ends fights and closes menus, and then compares what the
 * clients show with what the server holds. Two deeds kill the server and check what people own
 * afterwards. The choices here come from random_, so adding, dropping or reordering a draw changes
 * what a seed plays.
 */
#include "tools/careless_evening.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "app/client_context.h"
#include "base/text.h"
#include "battle/battle.h"
#include "characters/class_choice.h"
#include "characters/equipment.h"
#include "characters/levelling.h"
#include "characters/skill_points.h"
#include "characters/snapshot.h"
#include "characters/stored_bag.h"
#include "model/item_catalogue.h"
#include "model/job_class.h"
#include "net/network_client.h"
#include "play/play.h"
#include "rules/skilltree_system.h"
#include "server/table.h"
#include "tools/dying_disk.h"
#include "world/monsters/encounters.h"
#include "world/world.h"

namespace qm {
namespace {

// invite() takes these in order and brings at most four, so a higher count there needs more names
// here. Some of WORDS speak to these people by name.
constexpr const char* NAMES[] = {"Ann", "Ben", "Cid", "Dot"};
// Who gets none of these keeps an empty Size, and an empty phone is how the rest of the code knows
// that he sits at a desktop.
constexpr Size PHONES[] = {{2400, 1080}, {1920, 1080}, {1136, 640}, {1600, 1200}};
constexpr const char* WILDS[] = {"route1", "route2", "route3", "forest", "caveroute1", "cave1"};
// The zero stands twice, so two draws in seven give a line without delay. The jitter is set to a
// third of the delay: 200 ms gets 66.
constexpr int DELAYS[] = {0, 0, 30, 80, 200, 500, 1'500}; // of each way, in ms
// Nobody finds it, makes it or buys it in a shop.
constexpr const char* HEIRLOOM = "Sap";
// The number matters less than the sum over all bags and auctions, which count_heirlooms() doesn't
// let grow. A few for each leave something to offer in several sales.
constexpr std::int64_t HEIRLOOMS_EACH = 5;

// What people press, from the most to the least often.
constexpr Key MOST_KEYS[] = {Key::enter, Key::enter,  Key::enter, Key::up,        Key::down, Key::left,
                             Key::right, Key::escape, Key('e'),   Key::backspace, Key('x'),  Key::space};
// Each character is turned into a Key by its own code, so this has to stay plain ASCII.
constexpr std::string_view LETTERS = "abcdefghijklmnopqrstuvwxyz0123456789-=+/.,;'[]";
constexpr Key RARE_KEYS[] = {Key::tab,  Key::del, Key::home, Key::end,          Key::page_up,   Key::page_down,
                             Key::f1,   Key::f2,  Key::f3,   Key::keypad_enter, Key::app_back,  Key::left_shift,
                             Key::left, Key::f5,  Key::f11,  Key::insert,       Key::caps_lock, Key::keypad_5};
// These are held down rather than tapped, which is why letters stand beside the arrows: both kinds
// have to survive being held while something else happens.
constexpr Key ARROWS[] = {Key::up, Key::down, Key::left, Key::right, Key('w'), Key('a'), Key('s'), Key('d')};

// Ordinary chat, commands with and without sense, a number too large for 64 bits, format braces
// and bytes that are no valid UTF-8. They go into the diary as arguments of fmt::format and never
// as its format, so the braces do no harm there.
constexpr const char* WORDS[] = {
    "hello",
    "1",
    "25",
    "999999999999999999999",
    "-5",
    "0",
    "Ann",
    "ben",
    "/whisper Ann psst",
    "/emote waves",
    "/friend Cid",
    "/aura on blue",
    "/textcolor #12ab9f",
    "/bubblecolor 999 -1 x",
    "/help",
    "/nothing at all",
    "/",
    " ",
    "\xF0\x9F\x98\x80 :) :/ <3",
    "\xC3\xA4\xC3\xB6\xC3\xBC\xE2\x82\xAC {} {0} %s \\n",
    "\xFF\xFE\x80",
    "a_very_long_word_that_says_nothing_new_and_says_it_again_and_again_and_again_and_again"};
// What asks for a decision, and what comes of one: a packet, or the beginning of a line in the log.
struct Decision {
    // A deed that starts with '[' is counted among the lines of the log, another one among the
    // packets that the guest has sent. press_twice() tells them apart by that first character
    // alone.
    std::string_view question, deed;
    // True for questions that other people or the game can bring up without the player's doing.
    // These count against a second key press too; the others count only against a second click.
    bool comes_by_itself = false;
};
// A question with several possible outcomes has a row for each, because each deed is counted on
// its own. The question is looked for anywhere within a text on the screen, the deed at the place
// that Decision names.
constexpr Decision DECISIONS[] = {
    {"Friend request from ", "friend_accept", true},
    {"Friend request from ", "friend_decline", true},
    {"Party invite from ", "party_invite_accept", true},
    {"Party invite from ", "party_invite_decline", true},
    {"gil per heal", "inn_rest", true},
    {"Invite to Party", "party_invite"},
    {"Kick from Party", "party_kick"},
    {"[L] Leave Party", "party_leave"},
    {"Do you wish to sleep", "inn_rest"},
    {"Quests - ", "quest_accept"},
    {"Quests - ", "quest_turnin"},
    {"AUCTION HOUSE", "auction_bid"},
    {"AUCTION HOUSE", "auction_list"},
    {"Buying", "[SHOP][BUY]"},
    {"Selling", "[SHOP][SELL]"},
    {"How many would you like to sell?", "[SHOP][SELL]"},
    {" Recipes", "[CRAFT][DONE]"},
    {"Yes", "[INV][USE]"},
    {"Yes", "[INV][EQUIP]"},
};

// What staff does to people meanwhile; {} is one of them.
constexpr const char* ORDERS[] = {"/season winter",   "/season summer",
                                  "/season spring",   "/season fall",
                                  "/seasontimer 1",   "/give {} Potion",
                                  "/take {} Potion",  "/give {} Iron Helm",
                                  "/announce Listen", "/setlevel {} 12",
                                  "/respec {}",       "/gotonpc Hesta",
                                  "/reload_npcs",     "/reload",
                                  "/setexp {} 50",    "/mute {}",
                                  "/unmute {}",       "/bring {}",
                                  "/summonall",       "/jail {}",
                                  "/unjail {}",       "/teleport {} 5 20 route1"};

// What a login must bring back as it was on the screen.
const std::vector<std::string> OWNED = split(
    "gold inventory level exp total_exp stats jobclass skill_tree_ranks skill_points_total magic skills professions "
    "monster_kills hair_style weapon offhand helmet chest gloves legs boots lantern accessory1 accessory2 "
    "vanity_head vanity_body vanity_legs vanity_weapon vanity_offhand vanity_cape",
    ' ');

// These tell of what people do, and of no step that failed.
constexpr std::string_view HARMLESS[] = {
    "[NET][AUCTION][ERROR]",                           // he bids more than he has, or for what is sold
    "[SERVER][WARN] clamping negative HP",             // a blow that was harder than it had to be
    "[STAFF][WARN]",                                   // the master has not come yet
    "[BATTLE][START][WARN] no answer from the server", // on a line that was cut
};

// The same for the same possessions, in whatever order they lie in the bag.
json::object owned_in(const json::object& record) {
    // Built in the order of OWNED and not in that of the record, so two records with the same
    // possessions give the same text. A key that the record lacks is left out instead of becoming
    // null.
    json::object owned;
    for (const std::string& key : OWNED) {
        const json::value* value = record.if_contains(key);
        if (!value) continue;
        // Written and read again, so that a value from a living record and one from a file have
        // both come through the same parser before they are compared.
        owned[key] = parse_json(write_json(*value));
        if (key != "inventory") continue;
        // JSON values have no order of their own, so the stacks are sorted by their text. Potions
        // before Sap and Sap before potions become equal, but a stack of 5 still differs from
        // stacks of 2 and 3.
        std::ranges::sort(owned[key].as_array(), {}, [](const json::value& stack) { return write_json(stack); });
    }
    // Only the bag is sorted. Any other list in a record keeps its order, and a change of that
    // order counts as a difference.
    return owned;
}
std::string owned_by(const PlayerRecord& record) { return write_json(owned_in(record.fields())); }

std::string words_of(const json::value* value) { return value ? write_json(*value) : "nothing"; }

} // namespace

// ---- The beginning --------------------------------------------------------------------------------------------------

CarelessEvening::CarelessEvening(std::uint64_t seed, std::function<void(std::string_view)> diary)
    : random_(seed), diary_(std::move(diary)), begin_(ground_.table().now.tick) {
    // begin_ reads the clock of ground_, so ground_ must be declared before it in the class. The
    // heirlooms are counted before the first scene, so that nothing that happens in it can slip
    // into the number that later counts are held against.
    ground_.play_unseen(20ms);
    ground_.table().join(Playground::MASTER);
    invite();
    count_heirlooms();
    begin_somewhere();
    look_around();
}

CarelessEvening::~CarelessEvening() = default;

std::chrono::milliseconds CarelessEvening::length() const {
    // Measured by the table's clock, which moves as the game is passed along, and not by the time
    // that the program takes. The cast is there to reach table() from a const method; nothing is
    // changed through it.
    return std::chrono::duration_cast<std::chrono::milliseconds>(const_cast<Playground&>(ground_).table().now.tick -
                                                                 begin_);
}

// Brings the people one by one, each with a random level, bag, equipment and skills. Level,
// experience, maxima and points are set to fit together, so that a later complaint is about the
// game and not about an impossible player.
void CarelessEvening::invite() {
    const std::int64_t count = random_.whole(2, 4);
    for (std::int64_t i = 0; i < count; ++i) {
        Somebody& who = players_.emplace_back();
        who.name = NAMES[i];
        // The phone has to be chosen before join(), because use_phones() tells the ground what
        // screen the next client gets. It is called for those without one as well, or they would
        // inherit the size of the person before.
        if (random_.chance(0.3)) who.phone = one_of(PHONES);
        constexpr std::int64_t LEVELS[] = {1, 1, 4, 9, 10, 14, 20, 20};
        // Levels 1 and 20 stand twice in the list and come up in a quarter of the draws each; the
        // other four share the rest.
        const std::int64_t level = one_of(LEVELS);
        const std::int64_t pieces = one_of(std::array{0, 3, 12, 80});
        note(fmt::format("{} comes, of level {}, with {} things{}", who.name, level, pieces,
                         who.phone.empty() ? "" : ", on a phone"));
        ground_.use_phones(who.phone);
        who.guest = &ground_.join(who.name, [&](Player& player) {
            player.level = player.skill_points_total = level;
            // Who has none is asked for it.
            if (level >= CLASS_CHOICE_LEVEL && random_.chance(0.8)) player.jobclass = one_of(OFFERED_CLASSES);
            // At most one point short of the next level: where 100 are needed, the draw is 0 to
            // 99. Otherwise he would begin with a level that is already due.
            player.exp = random_.whole(0, exp_to_next_level_for(level) - 1);
            player.total_exp = total_exp_from_level_exp(level, player.exp);
            // The maxima depend on the class, so this must follow the choice of it. Hit points and
            // mana are then filled from the same numbers.
            const Maxima most = compute_max_hp_mp(level, player.jobclass);
            player.max_hp = most.hp;
            player.max_mp = most.mp;
            // One in five begins with a single hit point, so that dying comes up early in an
            // evening.
            player.hp = random_.chance(0.2) ? 1 : most.hp;
            player.mp = most.mp;
            player.gold = one_of(std::array<std::int64_t, 4>{0, 60, 5'000, 1'000'000});
            // Each round adds one to nine of a random item, so "80 things" in the diary means 80
            // draws and may be several hundred pieces.
            for (std::int64_t thing = 0; thing < pieces; ++thing) {
                const Item& what = *one_of(item_catalogue()).item;
                player.inventory.add(what, random_.whole(1, 9));
            }
            // The result of find_item() is used without a test, so HEIRLOOM must name an item of
            // the catalogue.
            player.inventory.add(*find_item(HEIRLOOM), HEIRLOOMS_EACH);
            // The size is asked again in each round, because putting something on may change the
            // bag that is being walked through. Whether a thing could be worn at all doesn't
            // matter here.
            for (std::size_t place = 0; place < player.inventory.stacks.size(); ++place) {
                if (random_.chance(0.4)) equip_item(player, place, nullptr);
            }
            // Leaves three in ten with all their points unspent. The return ends only the setup of
            // this player, not the loop over the people.
            if (!random_.chance(0.7)) return;
            for (const SkillTreeNode* node : list_nodes()) {
                // Tries about one node in five, and a refusal, such as for a lack of points, is
                // simply passed over.
                if (random_.chance(0.2)) spend_skill_point(player, node->id);
            }
        });
    }
    // Only the first player gets more than keys and mouse. Without a phone he has a controller
    // half of the time; with one he always has the touchscreen. So pad_ and glass_ are never both
    // set, and both may be empty.
    if (players_[0].phone.empty() ? random_.chance(0.5) : false) {
        note("Ann plugs in a controller");
        pad_ = std::make_unique<Controller>(*players_[0].guest);
    } else if (!players_[0].phone.empty()) {
        glass_ = std::make_unique<Touchscreen>(*players_[0].guest);
    }
}

void CarelessEvening::begin_somewhere() {
    Somebody &first = players_[0], &second = players_[1];
    // Six equally likely draws for five written cases: 5 goes to default, and 4 falls through into
    // it after forming the party. A fight is therefore the beginning in two of six evenings.
    switch (random_.whole(0, 5)) {
        case 0:
            note("all begin where they are");
            return;
        case 1: {
            std::vector<std::string> roles;
            for (const Townsman& one : first.guest->play().world.people().all()) {
                // People without a role are left out, since this scene is about what opens when
                // somebody with one is spoken to.
                if (!one.role.empty()) roles.push_back(one.name);
            }
            if (roles.empty()) return;
            const std::string whom = one_of(roles);
            note(fmt::format("Ann begins before {}", whom));
            return first.guest->talk_to(whom);
        }
        case 2: {
            note("Ann begins in the menu");
            first.guest->press(Key('x'));
            return;
        }
        case 3:
            note("Ann leads Ben into the wild");
            // The party is formed before anybody travels, so that the walk into the wild already
            // happens with a leader and a follower.
            first.guest->lead(*second.guest);
            for (Somebody* who : {&first, &second}) who->guest->go_to("route1", {2, 16});
            return;
        case 4:
            note("Ann leads Ben, and meets slimes");
            first.guest->lead(*second.guest);
            [[fallthrough]];
        default:
            note("Ann begins in a fight");
            first.guest->net().start_encounter({Monster("Slime", 30, 0, 3, 1), Monster("Slime", 10, 0, 3, 1)},
                                               {Monster("Slime", 10, 0, 3, 1)});
            // Gives the request half a second to go to the server and back before the constructor
            // looks around for the first time.
            return ground_.pass(500ms);
    }
}

// ---- What they do ---------------------------------------------------------------------------------------------------

Point CarelessEvening::somewhere(Somebody& who) {
    const Size size = who.guest->context().window.canvas().size();
    // Reaches 5 pixels beyond each edge, so a window 1920 wide gives x from -5 to 1925 and points
    // outside are tried too. The braces fix the order of the two draws, x before y, which an
    // ordinary function call would leave to the compiler.
    return {int(random_.whole(-5, size.w + 5)), int(random_.whole(-5, size.h + 5))};
}

CarelessEvening::Somebody& CarelessEvening::other_than(const Somebody& who) {
    // The place comes from the address, so who must be an element of players_ and not a copy. The
    // draw moves on by at least one and by less than a full round: of three people, the one at 2
    // gets (2+1)%3 = 0 or (2+2)%3 = 1, never himself. There must be at least two people.
    const auto place = std::size_t(&who - players_.data());
    return players_[(place + std::size_t(random_.whole(1, std::ssize(players_) - 1))) % players_.size()];
}

// Whatever is open: somebody who wants something goes through it with these.
std::string CarelessEvening::use_lists(Somebody& who) {
    // Enter has three places in ten and down two, so that he gets deeper into a list more often
    // than he merely wanders about in it.
    constexpr Key WANTED[] = {Key::enter, Key::enter, Key::enter, Key::down, Key::down,
                              Key::up,    Key::right, Key::left,  Key::tab,  Key::space};
    std::vector<std::string> pressed;
    // It may draw zero, and then whatever was opened just stays open for the next deed.
    for (std::int64_t left = random_.whole(0, 9); left > 0; --left) {
        const Key key = one_of(WANTED);
        who.guest->press(key);
        pressed.push_back(key_name(key));
    }
    return "and presses " + join(pressed, ", ");
}

// A double click, or a key pressed twice. The second click decides nothing that only the first one has brought up, and
// the second press nothing that has come by itself meanwhile.
std::string CarelessEvening::press_twice(Somebody& who) {
    // Presses, waits a moment, notes which questions are new on the screen, and presses again at
    // the same place or with the same key. If the count of a deed that belongs to a new question
    // changes with the second press, he has decided something unread.
    Guest& guest = *who.guest;
    const std::vector<std::string> before = guest.texts();
    const auto written = guest.written();
    // With nothing written on the screen there is nothing to aim at, so he uses a key. For clicks,
    // the spot is fixed before the first one and not looked up again, as a hand doesn't move
    // within a double click.
    const bool clicks = !written.empty() && random_.chance(0.5);
    const Key key = one_of(MOST_KEYS);
    const Point at = clicks ? one_of(written).place.centre() : Point{};
    const auto press = [&] {
        clicks ? guest.button_down(at) : guest.key_down(key);
        clicks ? guest.button_up(at) : guest.key_up(key);
        guest.frame();
    };
    const auto decided = [&](std::string_view deed) {
        // Lines of the log are counted over the whole evening, while the packets asked for are
        // taken out of the guest's list. So the two need different starting numbers below.
        return deed.starts_with('[') ? std::size_t(ground_.logged(deed)) : guest.sent(deed).size();
    };

    press();
    // Long enough for an answer from the server to bring up a question on a quick line, and short
    // enough to pass for one double press.
    ground_.pass(std::chrono::milliseconds(random_.whole(1, 200)));
    std::vector<std::pair<std::string_view, std::size_t>> open; // with how often it has been decided before
    for (const std::string& text : guest.texts()) {
        // What was there before the first press could be read, so deciding it with the second is
        // allowed.
        if (std::ranges::count(before, text) > 0) continue;
        for (const auto& [question, deed, comes_by_itself] : DECISIONS) {
            // Somebody at the keys may open a menu and confirm in it with two quick presses, so
            // for keys only questions that come by themselves are watched. For clicks all of them
            // are.
            if (!contains(text, question) || !(clicks || comes_by_itself)) continue;
            const std::size_t so_far = decided(deed); // of the packets this takes those away
            // With 3 lines of a sale in the log the second press must leave 3. Of packets the
            // first press may have sent one; it has just been taken away, so the second must leave
            // 0.
            open.emplace_back(deed, deed.starts_with('[') ? so_far : 0);
        }
    }
    press();
    for (const auto& [deed, so_far] : open) {
        if (decided(deed) != so_far) {
            throw EveningFault(
                fmt::format("{} presses twice, and the second time decides what he has not seen: {}", who.name, deed));
        }
    }
    return clicks ? fmt::format("clicks twice at {}, {}", at.x, at.y) : "presses twice " + key_name(key);
}

// Each order gets a connection of its own that logs in, gives the command and leaves. So it works
// at whatever point of the evening it comes, even after the server has been restarted.
void CarelessEvening::master_types(std::string_view command) {
    Table& table = ground_.table();
    Seat& seat = table.connect();
    seat.says({{"type", "login"}, {"username", Playground::MASTER}, {"password", "secret"}, {"version", "9999"}});
    seat.says({{"type", "command"}, {"text", command}});
    seat.leaves();
}

// A weight, and what is done; it returns the words for the diary.
struct CarelessEvening::Deed {
    // Counts in relation to the sum of all weights, so raising one makes all the others rarer. A
    // weight of 0 would switch the deed off.
    int weight;
    // The words follow the person's name in the diary, so they begin with a verb. They are
    // returned after the deed is done and can tell how it went.
    std::function<std::string(CarelessEvening& evening, Somebody& who)> act;
};

const std::vector<CarelessEvening::Deed>& CarelessEvening::deeds() {
    using Evening = CarelessEvening;
    // Built once and shared by all evenings. That works because the lambdas capture nothing and
    // get the evening and the person handed in.
    static const std::vector<Deed> DEEDS{
        {40,
         [](Evening& e, Somebody& who) {
             const Key key = e.one_of(MOST_KEYS);
             who.guest->press(key);
             return "presses " + key_name(key);
         }},
        {12,
         [](Evening& e, Somebody& who) {
             const Key key = Key(e.one_of(LETTERS));
             who.guest->press(key);
             return "presses " + key_name(key);
         }},
        {4,
         [](Evening& e, Somebody& who) {
             const Key key = e.one_of(RARE_KEYS);
             who.guest->press(key);
             return "presses " + key_name(key);
         }},
        {8,
         [](Evening& e, Somebody& who) {
             const Key key = e.one_of(ARROWS);
             const std::chrono::milliseconds time(e.random_.whole(100, 2'000));
             who.guest->key_down(key);
             // Time passes for everybody while the key is down, so he may walk into a monster or
             // onto another map before he lets go.
             e.ground_.pass(time);
             who.guest->key_repeats(key);
             who.guest->key_up(key);
             who.guest->frame();
             return fmt::format("holds {} for {} ms", key_name(key), time.count());
         }},
        {2,
         [](Evening& e, Somebody& who) {
             const Key key = e.random_.chance(0.7) ? e.one_of(ARROWS) : e.one_of(MOST_KEYS);
             // The key stays down through later deeds, his own and those of others, until let_go()
             // or a login empties the list.
             who.held.push_back(key);
             who.guest->key_down(key);
             who.guest->frame();
             return "holds down " + key_name(key);
         }},
        {2,
         [](Evening& e, Somebody& who) {
             e.let_go(who);
             return "lets go of all keys";
         }},
        {15, [](Evening& e, Somebody& who) { return e.press_twice(who); }},
        {30,
         [](Evening& e, Somebody& who) {
             const auto written = who.guest->written();
             if (written.empty()) return std::string("sees nothing to click");
             // What lies on top was drawn last.
             const double depth = std::pow(e.random_.unit(), 3);
             const Hands::Written what = written[written.size() - 1 - std::size_t(depth * double(written.size()))];
             const int button = e.random_.chance(0.9) ? 1 : 3;
             const Point at = what.place.centre();
             // Only the first player can have a touchscreen. Everybody else clicks, even those
             // whose window has the size of a phone.
             who.phone.empty() || !e.glass_ || &who != &e.players_[0] ? who.guest->click(at, button)
                                                                      : e.glass_->tap(at);
             return fmt::format("clicks \"{}\" with {}", escape_control(what.text.substr(0, 40)), button);
         }},
        {5,
         [](Evening& e, Somebody& who) {
             const Point at = e.somewhere(who);
             who.guest->click(at, int(e.random_.whole(1, 3)));
             return fmt::format("clicks at {}, {}", at.x, at.y);
         }},
        {4,
         [](Evening& e, Somebody& who) {
             const Point from = e.somewhere(who), to = e.somewhere(who);
             who.guest->drag(from, to);
             return fmt::format("drags from {}, {} to {}, {}", from.x, from.y, to.x, to.y);
         }},
        {3,
         [](Evening& e, Somebody& who) {
             who.guest->point(e.somewhere(who));
             const int steps = int(e.random_.whole(-5, 5));
             who.guest->wheel(steps);
             return fmt::format("turns the wheel by {}", steps);
         }},
        {5,
         [](Evening& e, Somebody& who) {
             const std::string text = e.one_of(WORDS);
             if (e.random_.chance(0.5)) who.guest->press(Key('t'));
             who.guest->type(text);
             // In three of ten cases the text is left standing unsent, and the next deeds have to
             // cope with a half-written line.
             if (e.random_.chance(0.7)) who.guest->press(Key::enter);
             return "types " + escape_control(text);
         }},
        {10,
         [](Evening& e, Somebody&) {
             const std::chrono::milliseconds time(e.random_.whole(16, 4'000));
             e.ground_.pass(time);
             return fmt::format("waits for {} ms", time.count());
         }},
        {6,
         [](Evening& e, Somebody& who) {
             constexpr const char* VIEWS[] = {"AUCTION", "AUCTION", "INVENTORY", "SKILLS", "MAGIC",
                                              "PARTY",   "VANITY",  "OPTIONS",   "STATUS", "PROFESSIONS"};
             const std::string view = e.one_of(VIEWS);
             who.guest->press(Key('x'));
             // The view may not be on the screen, for instance when the key has closed a menu
             // instead of opening it. Then nothing is clicked, and the keys go to whatever is
             // there.
             if (const auto place = who.guest->place_of(view)) who.guest->click(place->centre());
             return fmt::format("opens {}, {}", view, e.use_lists(who));
         }},
        {5,
         [](Evening& e, Somebody& who) {
             if (e.fights(who)) return std::string("has no time to shop");
             const auto& people = who.guest->play().world.people().all();
             if (people.empty()) return std::string("finds nobody");
             // The name is copied, because the list of people belongs to the world and may change
             // while he speaks.
             const std::string whom = e.one_of(people).name;
             who.guest->talk_to(whom);
             return fmt::format("speaks to {}, {}", whom, e.use_lists(who));
         }},
        {3,
         [](Evening& e, Somebody& who) {
             const PlayerRecord* record = e.ground_.table().server->players.find(who.name);
             // The master's orders can jail somebody, and the server knows that before the client
             // does, so its record is asked. There may be no record, which counts as not jailed.
             if (e.fights(who) || (record && record->flag("jailed"))) return std::string("can't travel");
             const std::string map = e.one_of(WILDS);
             who.guest->go_to(map, {2, 16});
             // Asked for after the journey, since the monsters belong to the map that he is on by
             // then.
             const Encounters* wild = who.guest->play().world.encounters();
             const bool is_there = MapId(who.guest->me().map) == MapId(map); // as far as he has heard
             // On a slow line he may still be on the old map as far as his client knows. The homes
             // of its monsters would then be places on the wrong map, so he stays where he
             // arrived.
             if (is_there && wild && !wild->monsters().empty() && !e.fights(who)) {
                 who.guest->go_to(map, e.one_of(wild->monsters()).home());
             }
             return "travels to the monsters of " + map;
         }},
        {3,
         [](Evening& e, Somebody& who) {
             const Encounters* wild = who.guest->play().world.encounters();
             std::vector<Monster> foes;
             const bool boss = e.random_.chance(0.1);
             for (std::int64_t left = e.random_.whole(1, 4); left > 0; --left) {
                 // The draw for a boss is made once for the whole group, so one meeting in ten
                 // consists entirely of strong ones.
                 foes.emplace_back("Slime", boss ? 900 : 12, 5, boss ? 60 : 4, 2).exp = boss ? 500 : 30;
             }
             // wild is empty where the map has no monsters, and start_encounter() is not even
             // tried there or in the middle of a fight.
             const bool begun = wild && !e.fights(who) && who.guest->net().start_encounter(foes, {});
             e.ground_.pass(100ms);
             return begun ? "meets monsters" : "meets nobody";
         }},
        {4,
         [](Evening& e, Somebody& who) {
             Somebody& other = e.other_than(who);
             who.guest->sends({{"type", "party_invite"}, {"target", other.name}});
             // Nobody checks that the question has arrived yet. On a slow line the key may come
             // too early and mean something else, which is part of the carelessness.
             if (e.random_.chance(0.7)) other.guest->press(Key('y'));
             return "invites " + other.name;
         }},
        {1,
         [](Evening& e, Somebody& who) {
             who.guest->sends({{"type", e.random_.chance(0.5) ? "party_leave" : "friend_request"},
                               {"target", e.other_than(who).name}});
             return "leaves a party, or wants a friend";
         }},
        {5,
         [](Evening& e, Somebody& who) {
             const auto& bag = who.guest->me().inventory.stacks;
             if (bag.empty()) return std::string("has nothing to sell");
             const StackedItem& what = e.one_of(bag);
             const std::string name = what.item.name;
             const std::int64_t price = e.random_.whole(1, 200);
             who.guest->sends({{"type", "auction_list"},
                               {"item_id", name},
                               {"quantity", e.random_.whole(1, what.quantity)},
                               {"starting_bid", price},
                               {"buyout", e.random_.chance(0.8) ? price : 2 * price}});
             return fmt::format("offers {} for {}", name, price);
         }},
        {5,
         [](Evening& e, Somebody& who) {
             who.guest->sends({{"type", "auction_snapshot"}});
             const auto& listings = who.guest->net().panels().market.listings;
             if (listings.empty()) return std::string("finds nothing to buy");
             const std::string id = e.one_of(listings).auction_id;
             // Offers begin at 1 to 200 and bids go from 1 to 500, so some are too low and some
             // are more than he owns. The refusals are among the HARMLESS lines.
             who.guest->sends({{"type", "auction_bid"}, {"auction_id", id}, {"amount", e.random_.whole(1, 500)}});
             return std::string("bids for something");
         }},
        {4,
         [](Evening& e, Somebody& who) {
             who.guest->delay = std::chrono::milliseconds(e.one_of(DELAYS));
             // Integer division: 80 ms gives a jitter of 26, and no delay gives none. It lasts
             // until another draw or calm_down() changes it.
             who.guest->jitter = who.guest->delay / 3;
             return fmt::format("has a line of {} ms", who.guest->delay.count());
         }},
        {3,
         [](Evening& e, Somebody& who) {
             const std::chrono::milliseconds time(e.random_.whole(100, 9'000));
             who.guest->hears_nothing_for(time);
             return fmt::format("hears nothing for {} ms", time.count());
         }},
        {2,
         [](Evening& e, Somebody& who) {
             const bool in_new_client = e.random_.chance(0.5);
             e.log_in(who, in_new_client);
             return fmt::format("loses the line, and logs in {}", in_new_client ? "with a new client" : "again");
         }},
        {1,
         [](Evening&, Somebody& who) {
             // Nothing brings him back here. If he really leaves, look_around() finds that out
             // right after the deed and logs him in again.
             who.guest->log_out();
             return std::string("wants to log out");
         }},
        {2,
         [](Evening& e, Somebody& who) {
             // The order is chosen at run time, so fmt can't check it while compiling. Orders
             // without {} simply ignore the name.
             const std::string order = fmt::format(fmt::runtime(e.one_of(ORDERS)), who.name);
             e.master_types(order);
             e.ground_.pass(50ms);
             return "is there when the master types " + order;
         }},
        {1,
         [](Evening& e, Somebody&) {
             if (!e.random_.chance(0.4)) return std::string("looks at the sky");
             e.ground_.restart_server();
             return std::string("sees the server restart");
         }},
        {1,
         [](Evening& e, Somebody& who) {
             if (e.random_.chance(0.5)) {
                 e.kill_amid_the_game();
                 return std::string("sees the server die");
             }
             return e.kill_amid_a_sale(who);
         }},
        {4,
         [](Evening& e, Somebody&) {
             // All players take part, whoever drew this. The 0.3 is the chance for each of them to
             // log in again and compare what he owns.
             e.calm_down(0.3);
             return std::string("calms down, and so do all");
         }},
        {12,
         [](Evening& e, Somebody& who) {
             // Only the first player may own a pad or a touchscreen, so for the others this draw
             // is a pause.
             if (&who != &e.players_[0]) return std::string("thinks");
             if (e.pad_) {
                 const auto side = e.random_.chance(0.6) ? Controller::left_side : Controller::right_side;
                 switch (e.random_.whole(0, 5)) {
                     case 0: {
                         const double x = e.random_.real(-1, 1), y = e.random_.real(-1, 1);
                         // The stick stays where it was pushed until it is moved again, so he may
                         // walk on through the deeds that follow.
                         e.pad_->stick(side, float(x), float(y));
                         return std::string("moves a stick");
                     }
                     case 1:
                         e.pad_->stick(side, 0, 0);
                         return std::string("lets the stick go");
                     case 2:
                         e.pad_->trigger(side, float(e.random_.whole(0, 1)));
                         return std::string("uses a trigger");
                     default: {
                         const int button = int(e.random_.whole(0, 14));
                         e.pad_->press(button);
                         return fmt::format("presses the pad's button {}", button);
                     }
                 }
             }
             if (!e.glass_) return std::string("has only keys");
             // Fingers 1 to 9, the same that calm_down() lifts. Down, move and up are drawn apart
             // from each other, so a finger may move or be lifted without having touched the
             // glass.
             const int finger = int(e.random_.whole(1, 9));
             const Point at = e.somewhere(who);
             switch (e.random_.whole(0, 5)) {
                 case 0:
                     e.glass_->down(finger, at);
                     break;
                 case 1:
                     e.glass_->move(finger, at);
                     break;
                 case 2:
                     e.glass_->up(finger, at);
                     break;
                 case 3: {
                     const Point other = e.somewhere(who);
                     e.glass_->pinch({at.x, at.y, 50, 50}, {other.x, other.y, 200, 100});
                     break;
                 }
                 default:
                     e.glass_->tap(at);
             }
             return fmt::format("'s finger {} is at {}, {}", finger, at.x, at.y);
         }},
        {2,
         [](Evening& e, Somebody& who) {
             if (&who != &e.players_[0]) return std::string("looks at the window");
             constexpr WindowChange CHANGES[] = {WindowChange::background, WindowChange::foreground,
                                                 WindowChange::focus_lost, WindowChange::close};
             const WindowChange change = e.one_of(CHANGES);
             change_window(*who.guest, change);
             // Remembered for look_around(): who has left by closing the window comes back with a
             // new client, who has left otherwise with the same one.
             who.has_closed_window = who.guest->has_left();
             return fmt::format("changes the window ({})", int(change));
         }},
    };
    return DEEDS;
}

void CarelessEvening::do_something(Somebody& who) {
    // The weights add up to 204, so the draw is 0 to 203, and each deed takes its weight off until
    // the rest is negative. A draw of 39 ends at the first deed; 45 leaves 5 after it and -7 after
    // the second, which is then done.
    int all = 0;
    for (const Deed& deed : deeds()) all += deed.weight;
    std::int64_t left = random_.whole(0, all - 1);
    for (const Deed& deed : deeds()) {
        left -= deed.weight;
        if (left >= 0) continue;
        // The deed is done before its line is written. One that throws never reaches the diary, so
        // the fault itself has to say who did what.
        return note(fmt::format("{} {}", who.name, deed.act(*this, who)));
    }
}

void CarelessEvening::play(int steps) {
    // steps is the total for the evening and not a number to add: play(100) followed by play(150)
    // does 50 more.
    while (step_ < steps) {
        // One after the other does a few things, so that something comes of it.
        Somebody& who = one_of(players_);
        for (std::int64_t more = random_.whole(1, 12); more > 0 && step_ < steps; --more) {
            ++step_;
            do_something(who);
            // Looks after every single deed, so that a fault comes right behind the deed that
            // caused it.
            look_around();
        }
    }
}

void CarelessEvening::end() {
    // A chance of 1 makes everybody who is not in a fight log in again and compare his
    // possessions.
    calm_down(1);
    look_around();
}

void CarelessEvening::photograph() {
    for (const Somebody& who : players_) who.guest->photograph(who.name);
}

void CarelessEvening::note(std::string_view what) { diary_(fmt::format("{:4} {}", step_, what)); }

void CarelessEvening::let_go(Somebody& who) {
    // The list is emptied before the first key goes up, and the loop walks through what was taken
    // out. A key that was pressed down twice is also let go twice.
    for (const Key key : std::exchange(who.held, {})) who.guest->key_up(key);
    who.guest->frame();
}

void CarelessEvening::log_in(Somebody& who, bool in_new_client) {
    // The ground keeps one setting for the next client, and it may still be that of somebody else,
    // so it comes before the login. The held keys are forgotten rather than let go, since they
    // belonged to the time before.
    ground_.use_phones(who.phone);
    who.held.clear();
    who.has_closed_window = false;
    in_new_client ? who.guest->log_in_again() : who.guest->log_in_here();
}

// ---- What must be true ----------------------------------------------------------------------------------------------

std::string CarelessEvening::reads(Somebody& who) { return escape_control(join(who.guest->texts(), " | ")); }

bool CarelessEvening::fights(const Somebody& who) const {
    // Either is enough: the connection may already know of a fight that the screen doesn't show
    // yet, or the screen may still show one that is over for the connection.
    return who.guest->net().in_fight() || who.guest->sees_fight();
}

// The cheap checks, fit for any moment, even with slow lines and open menus. What needs quiet is
// left to calm_down().
void CarelessEvening::look_around() {
    std::vector<std::string> complaints = ground_.complaints();
    // A complaint is dropped if it contains one of the harmless parts anywhere. A new kind of
    // expected warning has to be added there, or it ends the evening.
    std::erase_if(complaints, [](const std::string& line) {
        return std::ranges::any_of(HARMLESS, [&](std::string_view part) { return contains(line, part); });
    });
    if (!complaints.empty()) throw EveningFault("the log complains:\n    " + join(complaints, "\n    "));
    for (Somebody& who : players_) {
        // Leaving is the player's own doing and is put right below. A line closed while he is
        // still there is the server's doing, and a fault.
        if (who.guest->is_thrown_out() && !who.guest->has_left()) {
            throw EveningFault("the server has closed the line of " + who.name);
        }
        if (who.guest->has_left()) {
            note(who.name + " has left, and comes back");
            // The flag is handed over by value, so it still counts although log_in() clears it.
            log_in(who, who.has_closed_window);
        }
        // Multiplying before the next hash goes in makes the order count, so the same records seen
        // in another order give another result. std::hash may differ between standard libraries
        // and builds, so fingerprints should be compared only within one program.
        fingerprint_ = fingerprint_ * 1'099'511'628'211 ^ std::hash<std::string>()(write_json(who.guest->record()));
    }
}

// The order matters. The lines get quick and all keys, sticks and fingers are let go first, or
// they would go on causing things. Then the traffic runs out, fights end and menus close, and only
// then is anything compared. logs_in is the chance for each person to log in again at the end.
void CarelessEvening::calm_down(double logs_in) {
    for (Somebody& who : players_) {
        who.guest->delay = who.guest->jitter = 0ms;
        who.guest->hears_nothing_for(0ms);
    }
    if (pad_) {
        for (const auto side : {Controller::left_side, Controller::right_side}) {
            pad_->stick(side, 0, 0);
            pad_->trigger(side, 0);
        }
    }
    if (glass_) {
        // Lifts all nine fingers without asking which are down, because nobody keeps a list of
        // them.
        for (int finger = 1; finger < 10; ++finger) glass_->up(finger, {1, 1});
    }
    change_window(*players_[0].guest, WindowChange::foreground);
    for (Somebody& who : players_) let_go(who);
    wait_for_the_lines();
    end_fights();
    for (Somebody& who : players_) go_back_to_the_map(who);
    // Closing the last menus may have sent something more, so the servers and clients get two
    // seconds to agree before they are compared.
    ground_.pass(2s);
    count_heirlooms();
    for (Somebody& who : players_) sees_what_is_there(who);
    for (Somebody& who : players_) {
        // A monster may have caught somebody since the fights ended, and he is passed over, for a
        // login amid a fight is another matter.
        if (!fights(who) && random_.chance(logs_in)) own_the_same_after_a_login(who);
    }
}

void CarelessEvening::wait_for_the_lines() {
    // Waits for all lines at the same moment, in frames of 16 ms. After a thousand of them, some
    // 16 seconds, it gives up, for by then the delays have long been zero.
    for (int frames = 0; !std::ranges::all_of(players_, [](auto& who) { return who.guest->line_is_quiet(); });
         ++frames) {
        if (frames > 1'000) throw EveningFault("a line never falls quiet");
        ground_.pass(16ms);
    }
    ground_.pass(1s);
}

// One key for each call, decided by where the menu stands. From a list he goes back; among the
// actions he moves up until the cursor is at 0, then confirms. A cursor at 2 takes two calls to
// get there and a third for enter.
void CarelessEvening::attack(Somebody& who) {
    const Battle* battle = who.guest->net().battle();
    const BattleMenu* menu = battle ? battle->menu() : nullptr;
    // Some things can't be aimed at anybody who is there.
    const bool at_a_list =
        menu && menu->page() != BattleMenu::Page::actions && menu->page() != BattleMenu::Page::target;
    // One call in ten goes back although nothing seems to be wrong. Without it he could stay
    // forever before a target that can't be chosen.
    if (at_a_list || random_.chance(0.1)) return who.guest->press(Key::escape);
    const bool aside = menu && menu->page() == BattleMenu::Page::actions && menu->cursor() != 0;
    who.guest->press(aside ? Key::up : Key::enter);
}

// Everybody only attacks until it is over, however that is.
void CarelessEvening::end_fights() {
    // The limit counts rounds rather than time: each takes 1 s off the 20 minutes but plays 500
    // ms. That allows about 1,200 rounds, some ten minutes of fighting.
    for (std::chrono::seconds left = 20min; std::ranges::any_of(players_, [this](auto& who) { return fights(who); });
         left -= 1s) {
        for (Somebody& who : players_) {
            const bool is_on = ground_.table().server->fights.of(who.name) != nullptr;
            if (who.guest->net().in_fight() && !is_on) {
                // The news that the fight is over may still be on its way or being shown. The
                // server is asked again after the ten seconds, as a new fight may have begun in
                // them.
                ground_.pass(10s);
                if (who.guest->net().in_fight() && !ground_.table().server->fights.of(who.name)) {
                    throw EveningFault(who.name + " is in a fight that has ended");
                }
            }
            if (fights(who)) attack(who);
        }
        ground_.pass(500ms);
        if (left > 0s) continue;
        Somebody& who = *std::ranges::find_if(players_, [this](auto& one) { return fights(one); });
        throw EveningFault(fmt::format("a fight of {} never ends; he reads: {}", who.name, reads(who)));
    }
}

void CarelessEvening::go_back_to_the_map(Somebody& who) {
    Guest& guest = *who.guest;
    // The game hears F3 only when nothing lies above it; a question at level 10 must be answered.
    const auto reaches_the_game = [&guest] {
        // Finds out who gets the keys by trying: if F3 switches the option, the game heard it. The
        // second press switches it back, so the player's setting stays as it was.
        const Options& options = guest.context().options;
        const bool before = options.is_on(option::SHOW_FPS);
        guest.press(Key::f3);
        const bool after = options.is_on(option::SHOW_FPS);
        guest.press(Key::f3);
        return before != after;
    };
    // Each round closes at most one thing. Enter answers a question that keeps the keys from the
    // game, and going back closes what merely lies above the map. Both get 300 ms to take effect
    // before the next look.
    for (int presses = 0; presses < 30; ++presses) {
        if (fights(who)) return; // a monster was quicker
        if (!reaches_the_game()) {
            guest.press(Key::enter);
            ground_.pass(300ms);
        } else if (guest.grip() > Grip::fixture) {
            guest.press(Key::app_back);
            ground_.pass(300ms);
        } else {
            return;
        }
    }
    throw EveningFault(fmt::format("{} can't get back to the map, and reads: {}", who.name, reads(who)));
}

// His own place, his party, and where the others stand.
void CarelessEvening::sees_what_is_there(Somebody& viewer) {
    GameServer& server = *ground_.table().server;
    // Both sides are written as map, x and y, with the map's name brought through MapId, so that
    // two spellings of the same map don't look like a difference.
    const auto place_of = [](const json::object& record) {
        return fmt::format("{} {} {}", MapId(text_or(record, "map", "")).text(), int_or(record, "x", 0),
                           int_or(record, "y", 0));
    };
    const std::string own_map = MapId(viewer.guest->me().map).text();
    for (Somebody& seen : players_) {
        const PlayerPtr player = viewer.guest->net().roster().find(seen.name);
        const json::object record = seen.guest->record();
        // Others are compared only if they are on the viewer's map. He himself is always compared,
        // even when his client and his record name different maps, for that is just the fault to
        // be found.
        if (&seen != &viewer && MapId(text_or(record, "map", "")).text() != own_map) continue;
        if (!player) throw EveningFault(fmt::format("{} doesn't know of {}", viewer.name, seen.name));
        const std::string shown = fmt::format("{} {} {}", MapId(player->map).text(), player->x, player->y);
        if (shown != place_of(record)) {
            throw EveningFault(
                fmt::format("{} sees {} at {}, who is at {}", viewer.name, seen.name, shown, place_of(record)));
        }
    }
    std::vector<std::string> shown;
    for (const PlayerPtr& member : viewer.guest->net().party().members()) shown.push_back(member->id);
    std::vector<std::string> real = server.parties.members(viewer.name);
    for (auto* party : {&shown, &real}) {
        if (party->size() < 2) party->clear(); // who is left alone in one is alone
    }
    // The lists are compared in order, so the same members in another order count as a fault too.
    if (shown != real) {
        throw EveningFault(
            fmt::format("{} sees a party of [{}], which is [{}]", viewer.name, join(shown, ", "), join(real, ", ")));
    }
    // The opposite case, a client that still fights when the server doesn't, is dealt with in
    // end_fights().
    if (server.fights.of(viewer.name) && !viewer.guest->net().in_fight()) {
        throw EveningFault(viewer.name + " is in a fight that he doesn't see");
    }
}

void CarelessEvening::own_the_same_after_a_login(Somebody& who) {
    // Taken from what his own client knows, not from the server. So the lines must have been quiet
    // before, or news that was still on its way would look like a change by the login.
    const json::object before = owned_in(to_dict(who.guest->me()));
    log_in(who, random_.chance(0.3));
    const json::object after = owned_in(to_dict(who.guest->me()));
    std::vector<std::string> differences;
    for (const std::string& key : OWNED) {
        const json::value *was = before.if_contains(key), *is = after.if_contains(key);
        // With both present the values are compared. Otherwise the pointers are: two nulls are
        // equal, and one null against a value is a difference, so a key that appears or vanishes
        // is reported.
        if ((was && is) ? *was != *is : was != is) {
            differences.push_back(fmt::format("{}: {} became {}", key, words_of(was), words_of(is)));
        }
    }
    if (!differences.empty()) {
        throw EveningFault(
            fmt::format("{} logs in and owns something else:\n    {}", who.name, join(differences, "\n    ")));
    }
}

// Kills the server at some moment of the game and demands that everybody still owns what he had,
// as long as that had a second to reach the disk.
void CarelessEvening::kill_amid_the_game() {
    const auto state_of = [this](const Somebody& who) {
        const PlayerRecord* record = ground_.table().server->players.find(who.name);
        return record ? std::pair(record->revision(), owned_by(*record)) : std::pair(std::uint64_t{0}, std::string());
    };
    std::vector<std::pair<std::uint64_t, std::string>> before;
    for (const Somebody& who : players_) before.push_back(state_of(who));
    ground_.pass(1s);
    for (std::size_t i = 0; i < players_.size(); ++i) {
        // A new revision within the second means that the disk may hold the older state or the
        // newer one. His text is emptied and he is not checked: revision 7 before and 8 after
        // tells nothing. Who had no record is skipped in the same way.
        if (state_of(players_[i]).first != before[i].first) before[i].second.clear();
    }
    ground_.kill_server();
    for (std::size_t i = 0; i < players_.size(); ++i) {
        if (!before[i].second.empty()) has_again(players_[i], before[i].second);
    }
    count_heirlooms();
}

// Sells one heirloom while the disk gives out after a few files, and then kills the server.
// Afterwards either the whole sale must have happened or none of it, for the buyer, the seller and
// the offer together.
std::string CarelessEvening::kill_amid_a_sale(Somebody& buyer) {
    Somebody& seller = other_than(buyer);
    Table& table = ground_.table();
    // Goes straight to the server under the session of the player, past his client and his line.
    // So the delay or silence of a line can't move the sale to a later moment.
    const auto says = [&table](const Somebody& who, const json::object& packet) {
        const PlayerRecord* record = table.server->players.find(who.name);
        if (record) table.reception->received(record->session, write_json(packet), table.now);
        table.settle();
    };
    const auto on_offer = [&table] { return table.server->auctions.snapshot().line; };
    const std::string offers = on_offer();
    says(seller,
         {{"type", "auction_list"}, {"item_id", HEIRLOOM}, {"quantity", 1}, {"starting_bid", 1}, {"buyout", 1}});
    // The seller may have no heirloom left or may not be able to offer one now. If the offers
    // haven't changed, there is no sale to interrupt.
    if (on_offer() == offers) return "would like an heirloom";
    const json::value listings = parse_json(on_offer()).at("auctions");
    // Takes the last offer in the list for the one that was just added.
    const json::value id = listings.as_array().back().at("auction_id");

    // What the disk has of them now, and what it would have after the sale.
    std::vector<std::string> stored, sold;
    // Read from the files themselves before the disk begins to fail, since this is what must come
    // back if the sale is lost.
    for (const Somebody& who : players_) {
        const json::value file = parse_json(read_file(table.folder / "players" / (who.name + ".json")).value());
        stored.push_back(write_json(owned_in(file.as_object())));
    }
    // From none to four replaced files, so the disk can fail before, between or after the files
    // that a sale touches.
    const std::int64_t replacements = random_.whole(0, 4);
    {
        // Lives only in this block. The disk has to work again before the server is killed and
        // what it left behind is read.
        const DyingDisk disk(replacements);
        says(buyer, {{"type", "auction_bid"}, {"auction_id", id}, {"amount", 1}});
        for (const Somebody& who : players_) {
            const PlayerRecord* record = table.server->players.find(who.name);
            const bool trades = &who == &buyer || &who == &seller;
            // The two traders are taken as the server has them after the sale, all others as they
            // are on the disk. sold grows by one in each round, so its size is the index of the
            // person at hand.
            sold.push_back(record && trades ? owned_by(*record) : stored[sold.size()]);
        }
    }
    // Takes the complaints away, as the failing disk was ordered here; otherwise the next
    // look_around() would throw because of them.
    ground_.complaints(); // about the disk
    ground_.kill_server();
    // The offer decides which state is right: if it is gone, all must match sold, else stored.
    // Gold that was paid for an offer that still stands, or an heirloom in two places, matches
    // neither.
    const bool is_sold = !contains(on_offer(), as_text(id).value());
    for (std::size_t i = 0; i < players_.size(); ++i) has_again(players_[i], is_sold ? sold[i] : stored[i]);
    count_heirlooms();
    return fmt::format("buys an heirloom of {}, and the server dies after writing {} files: it is {}", seller.name,
                       replacements, is_sold ? "sold" : "not sold");
}

void CarelessEvening::has_again(const Somebody& who, std::string_view owned) {
    // Without a record the text can't equal what he should own, so a player who vanished is
    // reported the same way as one who lost something.
    const PlayerRecord* record = ground_.table().server->players.find(who.name);
    const std::string has = record ? owned_by(*record) : "nothing, for he isn't there";
    if (has != owned) {
        throw EveningFault(
            fmt::format("the server has died, and {} should have\n    {}\nbut has\n    {}", who.name, owned, has));
    }
}

// They can be sold and lost, but never become more.
void CarelessEvening::count_heirlooms() {
    // Adds up bags and open offers, because putting one up for sale moves it from the one to the
    // other: 5 in the bag become 4 and 1 on offer, still 5.
    GameServer& server = *ground_.table().server;
    std::int64_t count = 0;
    for (const Somebody& who : players_) {
        count += count_in_bag(who.guest->record().at("inventory").as_array(), HEIRLOOM);
    }
    const json::value snapshot = parse_json(server.auctions.snapshot().line);
    for (const json::value& listing : snapshot.at("auctions").as_array()) {
        if (text_or(listing.as_object(), "item_id", "") == HEIRLOOM) {
            count += int_or(listing.as_object(), "quantity", 0);
        }
    }
    // The lower number becomes the new limit. If 20 have become 19, a later count of 20 is a
    // fault, although there were once that many.
    if (count > heirlooms_) throw EveningFault(fmt::format("{} heirlooms have become {}", heirlooms_, count));
    heirlooms_ = count;
}

} // namespace qm
