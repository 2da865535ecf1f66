// Registration, login, and what people hear of each other when they come and go.
#include "base/digest.h"
#include "base/text.h"
#include "server/store/login_key.h"
#include "server/store/updates.h"
#include "server/table.h"
#include "tools/kept_log.h"

namespace qm {
namespace {

// Each refusal is compared by its whole text, so a packet that is refused for another reason than
// the intended one fails too. The requests come from another address than the host's, which
// matters for the reserved names.
TEST(Registration, RefusesWithAReason) {
    Table table({.gm_ids = "Gia", .mod_ids = "Moe"});
    table.join("Alice").leaves();
    // A character without an account: its name must count as taken, and in any casing, as
    // "leftover" shows below.
    write_atomically(table.folder / "players/LEFTOVER.json", "{}");
    table.start();
    const std::string password = "secret";
    struct Case {
        json::object fields;
        std::string_view reason;
    };
    // The password " abc " has five characters but is refused as shorter than four, so spaces at
    // its ends do not count. "aLICE" meets Alice, and "gia" meets the configured Gia, because
    // names are compared without regard to casing.
    for (const Case& c : {
             Case{{{"username", "Bob"}}, "Username and password are required."},
             Case{{{"username", "Bo"}, {"password", password}}, "Username must be 3-20 chars [A-Z a-z 0-9 _]."},
             Case{{{"username", "../users"}, {"password", password}}, "Username must be 3-20 chars [A-Z a-z 0-9 _]."},
             Case{{{"username", "Bob"}, {"password", " abc "}}, "Password must be at least 4 characters."},
             Case{{{"username", "Bob"}, {"password", password}, {"jobclass", "lancer"}}, "Invalid class selection."},
             Case{{{"username", "Bob"}, {"password", password}, {"hair_style", "bald"}},
                  "Invalid hairstyle selection."},
             Case{{{"username", "Bob"}, {"password", password}, {"hair_color", {1, 2}}},
                  "Invalid hair color selection."},
             Case{{{"username", "aLICE"}, {"password", password}}, "Username already exists"},
             Case{{{"username", "leftover"}, {"password", password}}, "Username already exists"},
             Case{{{"username", "Server"}, {"password", password}}, "Username already exists"},
             Case{{{"username", "Announcement"}, {"password", password}}, "Username already exists"},
             Case{{{"username", "gia"}, {"password", password}}, "This name is reserved."},
             Case{{{"username", "Moe"}, {"password", password}}, "This name is reserved."},
         }) {
        Seat& seat = table.connect("10.0.0.1");
        json::object packet = c.fields;
        packet["type"] = "register";
        seat.says(packet);
        const json::object result = seat.last("register_result");
        EXPECT_EQ(result.at("success"), false) << c.reason;
        EXPECT_EQ(text_or(result.at("data").as_object(), "reason", ""), c.reason);
    }
    table.join("Gia"); // the host himself, on the server's machine
}

// The server must remember which hairstyles it found when it started. The picture 7-Curls.png is
// offered as "7_curls", and that choice must still be accepted six seconds after the whole data
// folder has gone.
TEST(Registration, OffersTheSameHairWhileTheDataAreAway) {
    Table table;
    const fs::path pictures = table.folder / "data/tiles/player/hair";
    fs::create_directories(pictures);
    write_atomically(pictures / "7-Curls.png", "");
    table.start();
    fs::rename(table.folder / "data", table.folder / "elsewhere");
    table.pass(6s);
    Seat& seat = table.connect();
    seat.says({{"type", "register"}, {"username", "Bob"}, {"password", "secret"}, {"hair_style", "7_curls"}});
    EXPECT_EQ(seat.last("register_result").at("success"), true);
}

// What the client sends is brought into the server's own terms before it is kept. In the colour
// 300 is cut to 255, -5 is raised to 0 and 40.9 loses its fraction; the class and the hairstyle
// are given under other names and come back as the ones the game uses.
TEST(Registration, MakesTheCharacterThatWasChosen) {
    Table table;
    Seat& seat = table.connect();
    seat.says({{"type", "register"},
               {"username", "Bob_2"},
               {"password", "secret"},
               {"jobclass", "beastmaster"},
               {"hair_style", "male_hair_01"},
               {"hair_color", {300, -5, 40.9}}});
    const json::object result = seat.last("register_result");
    ASSERT_EQ(result.at("success"), true);
    const json::object& player = result.at("data").at("player").as_object();
    EXPECT_EQ(player.at("jobclass"), "Beast Master");
    EXPECT_EQ(player.at("hair_style"), "1_buzz_cut_hair");
    EXPECT_EQ(write_json(player.at("hair_color")), "[255,0,40]");
    EXPECT_EQ(player.at("vanity_body").at("name"), "Grey Shirt");
    EXPECT_EQ(player.at("gold"), 500);
    // It was on the disk before the answer.
    EXPECT_EQ(parse_json(read_file(table.folder / "players/Bob_2.json").value()), json::value(player));
}

TEST(Registration, GivesANameToOneOfTwo) {
    Table table;
    Seat &first = table.connect(), &second = table.connect();
    // Hands the packet to the reception without waiting for an answer. With says() the first
    // registration could be over before the second began, and the two would not compete.
    const auto ask = [&](Seat& seat, const char* name) {
        const json::object packet{{"type", "register"}, {"username", name}, {"password", "secret"}};
        table.reception->received(seat.id, write_json(json::value(packet)), table.now);
    };
    ask(first, "Twin");
    ask(second, "tWIN");
    table.settle();
    // Either may win, but not both and not neither. The names differ only in casing, so they are
    // one name.
    EXPECT_NE(first.last("register_result").at("success"), second.last("register_result").at("success"));
}

TEST(Login, RefusesWithAReason) {
    Table table;
    // The server is gone before its files are replaced, so it cannot write its own accounts over
    // them; the next one reads them when it starts.
    table.server.reset();
    write_atomically(table.folder / "users.json",
                     R"({"Alice": "secret", "Bob": "secret", "bob": "secret", "../users": "secret"})");
    write_atomically(table.folder / "version.txt", "1.10\n");
    table.start();
    table.server->accounts.remove("nobody");
    struct Case {
        const char *name, *password, *version, *reason;
    };
    // "BOB" fits both Bob and bob but is neither, so the server must not choose between them.
    // Version "1.2" is older than "1.10" because 2 is less than 10, though as text it would sort
    // behind, and an empty version counts as old. The other cases send "2", so that the version is
    // not what stops them.
    for (const Case& c :
         {Case{"", "x", "2", "Username and password are required."}, Case{"Eve", "x", "2", "User not registered"},
          Case{"BOB", "secret", "2", "Username case conflict. Use exact casing."},
          Case{"Alice", "wrong", "2", "Invalid username/password"},
          Case{"Alice", "secret", "1.2", "Client out of date. Click Repatch and patch to version 1.10."},
          Case{"Alice", "secret", "", "Client out of date. Click Repatch and patch to version 1.10."}}) {
        Seat& seat = table.connect();
        seat.says({{"type", "login"}, {"username", c.name}, {"password", c.password}, {"version", c.version}});
        const json::object result = seat.last("login_result");
        EXPECT_EQ(result.at("success"), false) << c.reason;
        EXPECT_EQ(text_or(result.at("data").as_object(), "reason", ""), c.reason);
        // A refusal leaves the line open, so that the player can try again on it.
        EXPECT_FALSE(seat.closed());
    }
    EXPECT_EQ(table.server->players.all().size(), 0U);
}

// What somebody has spent holds up only him.
class Allowances : public testing::Test {
protected:
    // Makes one attempt on a fresh line and ends it again. The member key is overwritten each
    // time, and a login that brings none leaves it empty, so a test that needs a key must copy it
    // before the next call.
    std::string login(const std::string& ip, const char* name, const char* password = "secret",
                      const std::string& with_key = "") {
        Seat& seat = table.connect(ip);
        seat.says({{"type", "login"},
                   {"username", name},
                   {"password", password},
                   {"version", "1.0"},
                   {"login_key", with_key}});
        key = text_or(seat.last("login_result").at("data").as_object(), "login_key", "");
        return answer(seat, "login_result");
    }
    std::string sign_up(const std::string& ip, const std::string& name) {
        Seat& seat = table.connect(ip);
        seat.says({{"type", "register"}, {"username", name}, {"password", "secret"}});
        return answer(seat, "register_result");
    }
    // "in" or why not.
    static std::string answer(Seat& seat, const char* type) {
        const json::object result = seat.last(type);
        // The seat leaves before the answer is returned, or the next login to the same account
        // would be refused because somebody is still in it.
        seat.leaves();
        return bool_or(result, "success", false) ? "in" : text_or(result.at("data").as_object(), "reason", "");
    }
    Table table;
    std::string key; // that the last login has brought
};

// Ten wrong passwords are allowed for one name from one address: six "a", then "b", "c", "d" and
// "e". The spellings "ann" and "ANN" draw on the same allowance, and the right password in between
// neither costs a guess nor gives any back. After that even the right password is refused there,
// while Ben, and Ann from another address, still get in.
TEST_F(Allowances, GuessingIsHeldUpForThatNameFromThatAddress) {
    for (const char* name : {"Ann", "Ben"}) table.join(name).leaves();
    struct Case {
        const char *ip, *name, *password, *answer;
        // Time that passes before the case. Sixty seconds give back one guess: "g" uses it up, so
        // the right password is refused straight after and accepted only when another sixty
        // seconds have gone by.
        std::chrono::seconds before{0};
        int times = 1;
    };
    constexpr const char *WRONG = "Invalid username/password",
                         *TOO_MANY = "Too many wrong passwords for this name. Please try again in ";
    for (const Case& c : {
             Case{"10.0.0.1", "Ann", "a", WRONG, 0s, 6},
             Case{"10.0.0.1", "Ann", "b", WRONG},
             Case{"10.0.0.1", "ann", "c", WRONG},
             Case{"10.0.0.1", "Ann", "secret", "in"},
             Case{"10.0.0.1", "Ann", "secret", "in"},
             Case{"10.0.0.1", "ANN", "d", WRONG},
             Case{"10.0.0.1", "Ann", "e", WRONG},
             Case{"10.0.0.1", "Ann", "f", TOO_MANY},
             Case{"10.0.0.1", "Ann", "secret", TOO_MANY},
             Case{"10.0.0.1", "Ben", "secret", "in"},
             Case{"10.0.0.2", "Ann", "secret", "in"},
             Case{"10.0.0.1", "Ann", "g", WRONG, 60s},
             Case{"10.0.0.1", "Ann", "secret", TOO_MANY},
             Case{"10.0.0.1", "Ann", "secret", "in", 60s},
         }) {
        table.now = table.now + c.before;
        for (int i = 0; i < c.times; ++i) {
            // Only the beginning is compared, since the refusal ends with a waiting time.
            EXPECT_THAT(login(c.ip, c.name, c.password), testing::StartsWith(c.answer)) << c.ip << c.name << c.password;
        }
    }
}

// A key from an earlier login gives its holder an allowance of his own, apart from the one that
// strangers at the same address use up. The keys are fetched first, then the server starts anew,
// so they must outlive a restart.
TEST_F(Allowances, NobodysGuessesKeepOutWhoeverHasPlayedTheAccount) {
    const KeptLog log;
    for (const char* name : {"Ann", "Eve"}) table.join(name).leaves();
    const auto key_after = [&](const char* name) {
        EXPECT_EQ(login("10.0.0.1", name), "in");
        return key;
    };
    const std::string pc = key_after("Ann"), phone = key_after("Ann"), eves = key_after("Eve");
    table.start();
    // Without a key these forty guesses fall on the common allowance of name and address and use
    // it up.
    for (int i = 0; i < 40; ++i) login("10.0.0.1", "Ann", "wrong");

    constexpr const char *WRONG = "Invalid username/password", *TOO_MANY = "Too many wrong passwords for this name.";
    std::string forged = phone;
    // The last character is changed to one that surely differs, so the key keeps its length and
    // its owner part and is wrong in one place only.
    forged.back() = forged.back() == '0' ? '1' : '0';
    struct Case {
        std::string key;
        const char *password, *answer;
        int times = 1;
    };
    // Another account's key, a changed key and the first 32 characters alone are worth no more
    // than no key at all. Ten wrong passwords with the key of the pc then use up that key's
    // allowance, and the phone, which has its own, still gets in.
    for (const Case& c :
         {Case{"", "secret", TOO_MANY}, Case{eves, "secret", TOO_MANY}, Case{forged, "secret", TOO_MANY},
          Case{phone.substr(0, 32), "secret", TOO_MANY}, Case{pc, "secret", "in"}, Case{phone, "secret", "in"},
          Case{pc, "wrong", WRONG, 10}, Case{pc, "secret", TOO_MANY}, Case{phone, "secret", "in"}}) {
        for (int i = 0; i < c.times; ++i) {
            EXPECT_THAT(login("10.0.0.1", "Ann", c.password, c.key), testing::StartsWith(c.answer)) << c.key;
        }
    }
    // A key lets its holder past the common limit, so it must not stand in the log.
    EXPECT_EQ(log.count(pc), 0);
    // The first 32 characters name the key's owner, and they are returned only if the rest fits
    // the account's stored entry.
    EXPECT_EQ(owner_of_login_key(pc, table.server->accounts.find("Ann").entry), pc.substr(0, 32));
    EXPECT_EQ(owner_of_login_key(pc, hash_password("secret", 1'000)), "") << "it ends with the stored password";
}

TEST_F(Allowances, NobodyComesAndGoesWithoutEnd) {
    table.join("Ann").leaves();
    // The count follows the account and not the address: nine logins from nine addresses pass, and
    // the next is refused although its address has been used only once.
    for (int i = 0; i < 9; ++i) ASSERT_EQ(login("10.0.0." + std::to_string(i), "Ann"), "in") << i;
    EXPECT_EQ(login("10.0.0.1", "Ann"), "You have logged in too often. Please try again in 20 seconds.");

    // New characters are counted by address: sixty pass, the next is refused, and the same name is
    // accepted from another address.
    for (int i = 0; i < 60; ++i) ASSERT_EQ(sign_up("10.0.0.1", "Player_" + std::to_string(i)), "in") << i;
    EXPECT_EQ(sign_up("10.0.0.1", "Ben"),
              "Too many new characters come from your network. Please try again in 120 seconds.");
    EXPECT_EQ(sign_up("10.0.0.2", "Ben"), "in");
    // Ninety logins over thirty accounts are three for each, well below the nine that Ann was
    // allowed. What runs out here is therefore the allowance of the address, and the answers on
    // the way do not matter.
    for (int i = 0; i < 90; ++i) login("10.0.0.1", ("Player_" + std::to_string(i % 30)).c_str());
    EXPECT_EQ(login("10.0.0.1", "Player_1"), "You have logged in too often. Please try again in 2 seconds.");
    // Ben was registered from another address and has not logged in yet. A crowded address holds
    // up the accounts that made the crowd, not one that comes for the first time.
    EXPECT_EQ(login("10.0.0.1", "Ben"), "in") << "he has only neighbours who come and go";
}

// An address may hold a hundred lines that have not logged in. With the busy one and 99 idle ones
// it is full, and each newcomer closes the oldest idle line: the first closes idle[0], the second
// idle[1]. The busy line is older than all of them but is passed over while it is on hold, and
// lines of other addresses are not touched.
TEST(Login, TheOldestStrangerMakesRoomForHisNeighbours) {
    Table table;
    Seat &busy = table.connect("10.0.0.1"), &far = table.connect("10.0.0.2");
    table.server->sessions.find(busy.id)->on_hold = true; // as while a password is worked out
    std::vector<Seat*> idle;
    for (int i = 0; i < 99; ++i) idle.push_back(&table.connect("10.0.0.1"));
    EXPECT_FALSE(idle[0]->closed());
    for (int i = 0; i < 5; ++i) {
        EXPECT_TRUE(table.connect("10.0.0.1").id);
        EXPECT_TRUE(idle[i]->closed());
        EXPECT_FALSE(idle[i + 1]->closed());
    }
    EXPECT_FALSE(busy.closed());
    EXPECT_FALSE(far.closed());

    // As when somebody fills the address with slow downloads.
    table.server->sessions.each([](Session& session) { session.on_hold = true; });
    // When every line is on hold, being on hold protects none. The oldest of this address goes,
    // which is now the busy one, and the newcomer still gets in.
    EXPECT_TRUE(table.connect("10.0.0.1").id);
    EXPECT_TRUE(busy.closed());
}

// Handshakes have the same limit of a hundred for one address. Of 102 begun, the two oldest, 0 and
// 1, are closed through the callbacks they were given.
TEST(Login, ThoseWhoNeverFinishTheirHandshakeMakeRoomToo) {
    Table table;
    std::vector<int> closed;
    std::vector<Reception::HandshakeId> ids;
    for (int i = 0; i < 102; ++i) {
        ids.push_back(table.reception->begins_handshake("10.0.0.1", [&closed, i] { closed.push_back(i); }));
    }
    EXPECT_THAT(closed, testing::ElementsAre(0, 1));
    // The ids of the two closed handshakes are ended as well, so ending one twice must do no harm.
    // Afterwards all places are free, and a new handshake closes nobody.
    for (const auto id : ids) table.reception->ends_handshake(id);
    table.reception->begins_handshake("10.0.0.1", [] {});
    EXPECT_EQ(closed.size(), 2U);
}

TEST(Login, LetsAnAccountInOnce) {
    Table table;
    Seat& ann = table.join("Ann");
    const json::object login{{"type", "login"}, {"username", "ANN"}, {"password", "secret"}, {"version", "1.0"}};
    Seat& other = table.connect();
    other.says(login);
    EXPECT_EQ(other.last("login_result").at("data").at("reason"),
              "This account is already logged in from another client.");
    // Ben's account must exist and be free, so that only Ann's own login can be the reason why her
    // line is refused a second one.
    table.join("Ben").leaves();
    ann.says({{"type", "login"}, {"username", "Ben"}, {"password", "secret"}, {"version", "1.0"}});
    EXPECT_EQ(ann.last("login_result").at("success"), false);
    EXPECT_EQ(table.server->sessions.logged_in(), 1U);

    // His line is being closed, and the clean-up has not come yet: what he did last must not be lost.
    ann.record().set("gold", 9);
    // The line is told to close but is not yet reported as gone, so the old session still exists
    // when the next login comes. That login must take over the gold of 9 and not an older state
    // from the disk.
    table.reception->refuse(ann.id, "test");
    other.says(login);
    EXPECT_EQ(other.last("login_result").at("success"), true);
    EXPECT_EQ(table.server->players.find("Ann")->whole("gold"), 9);
    // The late clean-up of the old line must recognise that the account belongs to another session
    // by now, or it would throw out the player who has just come back.
    ann.leaves();
    EXPECT_EQ(table.server->sessions.logged_in(), 1U);
    EXPECT_NE(table.server->players.find("Ann"), nullptr);
}

TEST(Login, LetsSomebodyBackInWhoseLineWasCut) {
    Table table;
    const json::object login{{"type", "login"}, {"username", "Ann"}, {"password", "secret"}, {"version", "1.0"}};
    Seat &lost = table.join("Ann"), &back = table.connect();
    // One ping, then silence. A client that has pinged is given up sooner than one that never did,
    // as the second half shows.
    lost.says({{"type", "ping"}, {"seq", 1}});
    lost.record().set("gold", 9);
    // After five seconds of silence the old line still counts as alive and the login is refused;
    // after ten it is taken for dead, closed, and the account handed over.
    for (const bool let_in : {false, true}) {
        table.pass(5s);
        back.says(login);
        EXPECT_EQ(back.last("login_result").at("success"), let_in);
    }
    EXPECT_TRUE(lost.closed());
    EXPECT_EQ(table.server->players.find("Ann")->whole("gold"), 9);

    // Cut off once more, in the moment of his login.
    Seat& again = table.connect();
    // This line has never pinged, so it is given longer: twelve seconds are not enough,
    // twenty-four are.
    for (const bool let_in : {false, true}) {
        table.pass(12s);
        again.says(login);
        EXPECT_EQ(again.last("login_result").at("success"), let_in);
    }
}

TEST(Login, IntroducesEverybodyToEverybody) {
    ServerSettings settings;
    // The spaces around the name must be dropped, or Ann would not be a game master.
    settings.gm_ids = " Ann ,x";
    Table table(settings);
    Seat& ann = table.join("Ann");
    Seat& ben = table.connect();
    ben.name = "Ben";
    ben.says({{"type", "register"}, {"username", "Ben"}, {"password", "secret"}});
    ben.says({{"type", "login"}, {"username", "Ben"}, {"password", "secret"}, {"version", "1.0"}});

    EXPECT_EQ(ben.last("login_result").at("data").at("player").at("uuid"), ben.record().fields().at("uuid"));
    // Introductions go both ways: the newcomer hears of those who are there, and they hear of him.
    const json::object seen_by_ben = ben.last("player_joined");
    EXPECT_EQ(seen_by_ben.at("player_id"), "Ann");
    EXPECT_EQ(seen_by_ben.at("data").at("title"), "Game Master");
    EXPECT_EQ(seen_by_ben.at("data").at("x"), 12);
    EXPECT_EQ(ann.last("player_joined").at("player_id"), "Ben");
    EXPECT_EQ(ann.last("player_joined").at("data").at("is_gm"), false);
    // The code that links an account is its owner's alone.
    EXPECT_FALSE(contains(*ann.bytes, "uuid"));
    EXPECT_FALSE(seen_by_ben.at("data").as_object().contains("uuid"));

    ben.leaves();
    EXPECT_EQ(ann.last("player_left").at("player_id"), "Ben");
}

// The sixty pairs of boots alone are 300'000 bytes. While the newcomer does not read, less than
// 100'000 may wait for him in the server's memory; the other introductions must be made only when
// his line has room again.
TEST(Login, TellsOfManyOthersWhileTheLineDrains) {
    Table table;
    for (int i = 0; i < 60; ++i)
        table.join("Player_" + std::to_string(i)).record().set("boots", json::value(std::string(5'000, 'x')));
    Seat& late = table.connect();
    late.says({{"type", "register"}, {"username", "Late"}, {"password", "secret"}});
    late.clear();
    late.hangs();
    late.says({{"type", "login"}, {"username", "Late"}, {"password", "secret"}, {"version", "1.0"}});
    EXPECT_LT(table.server->sessions.find(late.id)->out.size(), 100'000U);

    // Both changes come while most introductions are still waiting. Player_59 has left and must
    // not be introduced any more, which makes 59, and Player_58 must appear where he stands at the
    // time of sending, not where he stood at the login.
    table.reception->disconnected(table.server->players.find("Player_59")->session, table.now);
    table.server->players.find("Player_58")->stand_at(3, 4);
    late.reads();
    const auto joined = late.heard("player_joined");
    ASSERT_EQ(joined.size(), 59U);
    EXPECT_EQ(joined.back().at("player_id"), "Player_58");
    EXPECT_EQ(joined.back().at("data").at("x"), 3);
}

// A character file without an account keeps its name taken, though the server was already running
// when the file came. Both spellings are refused and the file stays as it was, byte for byte; once
// it is removed the name is free again without a restart.
TEST(Register, NeverOverwritesACharacterThatWasPutBack) {
    Table table;
    const fs::path file = table.folder / "players/Rich.json";
    write_atomically(file, R"({"gold": 9999})");
    Seat& seat = table.connect();
    for (const char* name : {"Rich", "rICH"}) {
        seat.says({{"type", "register"}, {"username", name}, {"password", "secret"}});
        EXPECT_EQ(seat.last("register_result").at("data").at("reason"), "Username already exists") << name;
    }
    EXPECT_EQ(read_file(file), R"({"gold": 9999})");
    fs::remove(file);
    table.join("Rich");
}

TEST(PlayerList, NamesEverybodyInOneLineThatClientsReadAndNobodysChatAccount) {
    constexpr std::size_t CROWD = 500;
    Table table;
    const json::object fields{{"boots", std::string(5'000, 'x')}, {"jobclass", "Mage"}, {"discord_snowflake", "4711"}};
    // The players are put straight into the server's list, which spares the test five hundred
    // logins.
    for (std::size_t i = 0; i < CROWD; ++i) table.server->players.add({"Player_" + std::to_string(i), fields});
    Seat& viewer = table.connect();
    viewer.clear();
    viewer.says({{"type", "request_player_list"}});
    // The looks come to 2'500'000 bytes of boots, yet the answer must fit into one line. Nobody
    // may be left out for that: the first player is shown with boots, and the last must have at
    // least class and position.
    EXPECT_LE(viewer.bytes->size(), MAX_LINE_BYTES);
    EXPECT_FALSE(contains(*viewer.bytes, "discord_"));
    const json::array players = viewer.last("player_list").at("players").as_array();
    ASSERT_EQ(players.size(), CROWD);
    EXPECT_TRUE(players.front().at("data").as_object().contains("boots"));
    EXPECT_EQ(players.back().at("data").at("jobclass"), "Mage");
    EXPECT_TRUE(players.back().at("data").as_object().contains("x"));
}

TEST(PlayerList, ShowsWhereEverybodyStandsNowWithoutTheirBelongings) {
    Table table;
    Seat& ann = table.join("Ann");
    Seat& viewer = table.connect();
    // This first request is there so that a list made before the move exists. If the server kept
    // it and sent it again, the next answer would show the old place.
    viewer.says({{"type", "request_player_list"}});
    ann.record().stand_at(5, 6);
    ann.record().face(2);
    viewer.says({{"type", "request_player_list"}});
    const json::value entry = viewer.last("player_list").at("players").at(0);
    EXPECT_EQ(entry.at("player_id"), "Ann");
    EXPECT_EQ(entry.at("data").at("x"), 5);
    EXPECT_EQ(entry.at("data").at("direction"), 2);
    for (const char* own : {"inventory", "gold", "uuid", "status_poison"}) {
        EXPECT_FALSE(entry.at("data").as_object().contains(own)) << own;
    }

    ann.record().set("level", 3);
    viewer.says({{"type", "request_player_list"}});
    EXPECT_EQ(viewer.last("player_list").at("players").at(0).at("data").at("level"), 3);
    ann.says({{"type", "request_player_list"}});
    // Whoever asks is not in his own list, and the viewer has not logged in, so nobody is left to
    // name.
    EXPECT_EQ(ann.last("player_list").at("players").as_array().size(), 0U);
}

// The parts of a second must be carried over from call to call. The steps add up to 10.7, 11.2,
// 11.7 and 12.0 seconds, which makes 12; rounding each step down would give only 10.
TEST(PlayTime, LosesNoPartOfASecond) {
    Table table;
    PlayerRecord& ann = table.join("Ann").record();
    for (const int milliseconds : {10'700, 500, 500, 300}) {
        table.now = table.now + std::chrono::milliseconds(milliseconds);
        accrue_time_played(ann, table.now);
    }
    EXPECT_EQ(ann.whole("time_played"), 12);

    // Only the wall clock jumps, two days forward and back again, so neither jump may add or take
    // away play time. The one real second in between makes 13.
    table.now.wall += 48h; // for a moment
    accrue_time_played(ann, table.now);
    table.now.wall -= 48h;
    table.now = table.now + 1s;
    accrue_time_played(ann, table.now);
    EXPECT_EQ(ann.whole("time_played"), 13) << "only the time that passed counts, whatever a clock shows";
}

TEST(Versions, AreComparedByTheirNumbers) {
    struct Case {
        const char *client, *required;
        bool older;
    };
    // Parts that are missing count as zero, so "1.2" equals "1.2.0". Letters around the numbers
    // are ignored, an empty version is older than "0.1", and a number too long for an integer must
    // not wrap round and seem old.
    for (const Case& c : {Case{"1.2", "1.2.0", false}, Case{"1.2", "1.10", true}, Case{"", "0.1", true},
                          Case{"build 0.9b", "0.9", false}, Case{"99999999999999999999999", "1", false}}) {
        EXPECT_EQ(version_older(c.client, c.required), c.older) << c.client << " and " << c.required;
    }
}

TEST(Updates, ServeTheConfiguredBuildWhateverIsAskedFor) {
    ServerSettings settings;
    settings.patch_exe = "dist/build.bin";
    Table table(settings);
    Seat& client = table.connect();
    // With no build on the disk the server still answers, with size 0, and a download is refused
    // under the configured name, not the "x" that was asked for.
    client.says({{"type", "version_request"}});
    EXPECT_EQ(client.last("version_info").at("size"), 0);
    client.says({{"type", "download_request"}, {"file", "x"}});
    EXPECT_EQ(client.last("error").at("message"), "File not found: dist/build.bin");

    // One byte more than 65'536, so that the build has to be sent in two chunks and their order
    // counts when they are joined.
    const std::string build(65'537, 'b');
    fs::create_directories(table.folder / "dist");
    write_atomically(table.folder / "dist/build.bin", build);
    // Both version files exist and differ, to show that the one beside the data folder comes
    // first.
    write_atomically(table.folder / "version.txt", "1.5b");
    fs::create_directories(table.folder / "data");
    write_atomically(table.folder / "data/version.txt", "1.5");
    client.says({{"type", "version_request"}});
    const json::object info = client.last("version_info");
    EXPECT_EQ(info.at("version"), "1.5b");
    EXPECT_EQ(info.at("file"), "dist/build.bin");
    EXPECT_EQ(info.at("size"), 65'537);

    // The name in the request has no say: the client gets the configured build, byte for byte,
    // with the checksum that was announced before.
    client.says({{"type", "download_request"}, {"file", "../users.json"}});
    std::string received;
    for (const json::object& chunk : client.heard("download_chunk")) {
        received += from_base64(text_or(chunk, "data", "")).value();
    }
    EXPECT_EQ(received, build);
    EXPECT_EQ(client.heard("download_chunk").size(), 2U);
    EXPECT_EQ(client.last("download_complete").at("sha256"), info.at("sha256"));
    EXPECT_EQ(text_or(info, "sha256", ""), to_hex(sha256(build)));
}

// A new version number and a new build reach the disk one after the other. Until the build has
// changed too, the server goes on offering the old version, so that nobody is told to fetch what
// is not there yet.
TEST(Updates, ShutNobodyOutWhileTheyAreMade) {
    Table table;
    table.server.reset();
    fs::create_directories(table.folder / "data");
    fs::create_directories(table.folder / "dist");
    write_atomically(table.folder / "data/version.txt", "1.0");
    write_atomically(table.folder / "dist/QuillMarrowfen.exe", "old");
    table.start();
    // Every call asks on a new line, as a client would that has just been started.
    const auto offered = [&] {
        Seat& client = table.connect();
        client.says({{"type", "version_request"}});
        return text_or(client.last("version_info"), "version", "");
    };
    write_atomically(table.folder / "data/version.txt", "2.0");
    EXPECT_EQ(offered(), "1.0") << "or Windows would fetch the old build again and again";
    write_atomically(table.folder / "dist/QuillMarrowfen.exe", "the new one");
    EXPECT_EQ(offered(), "2.0");
    table.join("Ann"); // she has 1.0, for nobody has sent her the new one yet

    // After the restart the server requires 2.0 from the beginning, so the version that still let
    // Ann in a moment ago is refused.
    table.start();
    Seat& late = table.connect();
    late.says({{"type", "login"}, {"username", "Ann"}, {"password", "secret"}, {"version", "1.0"}});
    EXPECT_EQ(late.last("login_result").at("data").at("required_version"), "2.0");
}

} // namespace
} // namespace qm
