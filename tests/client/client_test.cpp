// The whole client, from the login form into the world, against the real server.
#include <gmock/gmock.h>

#include "base/asset_pack.h"
#include "base/assets.h"
#include "base/temp_folder.h"
#include "checkout.h"
#include "tools/devices.h"
#include "tools/server_process.h"
#include "tools/windowless_client.h"
#include "world/small_town.h"

namespace qm {
namespace {

constexpr const char* PASSWORD = "pumpernickel";

class ClientTest : public testing::Test {
protected:
    // Makes a data folder with one open map of 64 by 96 tiles, packs it and points the client at
    // it and at the test's own server. The settings must be in the environment before start(),
    // which reads them from there.
    ClientTest() {
        write_below(data_.path(), "maps/wendlemoor.json",
                    map_text("wendlemoor", std::vector<std::string>(96, std::string(64, '.'))));
        write_below(data_.path(), "version.txt", "9999");
        // Without a pack of his own the client takes the one of the folder in which the test was started.
        write_asset_pack(data_.path(), data_ / "assets.pak", pack_secret());
        const std::map<std::string, std::string> settings{
            {"SDL_VIDEODRIVER", "dummy"},
            {"HOME", data_.path().string()},
            {"QM_ASSET_DIR", data_.path().string()},
            {"QMPAK_PATH", (data_ / "assets.pak").string()},
            {"QM_SAVE_DIR", (data_ / "saves").string()},
            {"QM_USE_OPENGL", "0"},
            {"QM_TLS_CA", server_.certificate()},
            {"QM_SERVER_HOST", "localhost:" + std::to_string(server_.port())},
        };
        // The 1 overwrites what is already set. Without it a test would go on with the folder and
        // the port of the one before, as the environment belongs to the whole process.
        for (const auto& [name, value] : settings) setenv(name.c_str(), value.c_str(), 1);
        start();
    }

    // Also stands for closing the client and opening it again: the data folder, the saves and the
    // server stay. The old client goes first, so that whatever it writes at its end is there for
    // the new one.
    void start() {
        client_.reset();
        client_.emplace(ClientSettings::from_environment());
    }
    NetworkClient& net() { return client_->context().net; }
    PlayerPtr me() { return net().roster().local(); }

    void press(std::initializer_list<Key> keys) {
        for (const Key key : keys) client_->press(key);
    }
    bool comes_in() {
        return client_->frames_until([&] { return net().logged_in(); });
    }
    bool comes_out() {
        return client_->frames_until([&] { return client_->shows_form(); });
    }
    // Then what is written can be read, and found by its words.
    void start_with_fonts() {
        // The client from the constructor was started without fonts, hence the second start.
        fs::copy(QM_SOURCE_DIR "/data/fonts", data_ / "fonts");
        start();
        ASSERT_TRUE(client_->frames_until([&] { return client_->shows("Username") && net().connected(); }));
    }
    // A form that still knows nobody.
    void register_as(const char* name) {
        client_->type(name);
        press({Key::tab});
        client_->type(PASSWORD);
        // Space ticks the box that has the name remembered, and the first Enter presses Register.
        // The others take the hair and the class as offered and confirm. For a form that already
        // knows a name the keys would be wrong, as typing begins elsewhere.
        press({Key::tab, Key::space, Key::tab, Key::tab, Key::enter, Key::enter, Key::enter, Key::enter});
        ASSERT_TRUE(comes_in());
        press({Key::enter}); // the first-run sheet
    }

    // Members go in reverse order: first the client, then the server it talks to, and last the
    // folder with the files of the client. Keep them declared in this order.
    const test::TempFolder data_;
    ServerProcess server_;
    std::optional<WindowlessClient> client_;
};

TEST_F(ClientTest, ANewCharacterIsWhatWasChosenAndIsRemembered) {
    client_->type("Al");
    press({Key::tab});
    client_->type(PASSWORD);
    press({Key::up, Key::up, Key::up}); // round to the buttons
    press({Key::enter});                // a name of two letters leads nowhere
    press({Key::escape, Key::tab});
    // Goes after the "Al" that is still in the field, which makes the name Alice.
    client_->type("ice");
    press({Key::tab, Key::tab, Key::space, Key::tab, Key::tab, Key::enter});
    press({Key::right, Key::right, Key::down, Key::down, Key::enter});
    press({Key::escape}); // no class: back to the form, and everything is still there
    press({Key::enter, Key::enter, Key::right, Key::down, Key::enter, Key::enter});
    ASSERT_TRUE(comes_in());
    EXPECT_EQ(me()->name, "Alice");
    EXPECT_EQ(me()->jobclass, "Archer");
    EXPECT_EQ(me()->look.hair_style, "female_hair2");
    EXPECT_EQ(me()->look.hair_color, (Rgb{102, 75, 42}));

    press({Key::enter}); // the first-run sheet
    client_->log_out();
    ASSERT_TRUE(comes_out());
    // A new client has just the files in the save folder to know her by.
    start();
    client_->type(PASSWORD); // the name stands there already
    press({Key::enter});
    ASSERT_TRUE(comes_in());
    EXPECT_EQ(me()->name, "Alice");

    // Searches the files of the client and of the server, so neither may write the password down
    // as it was typed.
    for (const fs::path& folder : {data_.path(), server_.folder()}) {
        for (const std::string& file : files_below(folder)) {
            EXPECT_THAT(read_file(folder / file).value_or(""), testing::Not(testing::HasSubstr(PASSWORD))) << file;
        }
    }
}

TEST_F(ClientTest, QuickHandsMakeTheSameCharacterAsSlowOnes) {
    const std::pair<const char*, std::chrono::milliseconds> PEOPLE[] = {
        {"Slow", 700ms}, {"Calm", 330ms}, {"Brisk", 200ms}, {"Quick", 110ms}};
    for (const bool answers_late : {false, true}) {
        for (const auto& [name, pace] : PEOPLE) {
            SCOPED_TRACE(fmt::format("{}{}", name, answers_late ? ", whom the server answers late" : ""));
            // With the saves gone the form knows no name from the round before, and typing starts
            // in an empty field.
            fs::remove_all(data_ / "saves");
            start();
            client_->pace = {pace, pace};
            client_->frames_until([&] { return net().connected(); });
            // All rounds share one server, so the second time a name needs an ending to be new:
            // Slow, then Slower.
            client_->type(fmt::format("{}{}", name, answers_late ? "er" : ""));
            press({Key::tab});
            client_->type(PASSWORD);
            press(
                {Key::tab, Key::tab, Key::tab, Key::enter, Key::right, Key::down, Key::enter, Key::right, Key::enter});
            // A stopped process keeps its connections open but answers nothing. The Enters that
            // follow thus fall into the time between the registration and its answer, and they
            // must neither spoil it nor change the character.
            if (answers_late) ::kill(server_.process(), SIGSTOP);
            press({Key::enter});
            if (answers_late) {
                press({Key::enter, Key::enter}); // nothing seems to happen
                ::kill(server_.process(), SIGCONT);
            }
            ASSERT_TRUE(comes_in());
            EXPECT_EQ(me()->jobclass, "Mage");
            EXPECT_EQ(me()->look.hair_style, "female_hair1");
            EXPECT_EQ(me()->look.hair_color, (Rgb{94, 55, 28}));
        }
    }
}

// The server lets go of strangers who say nothing for two minutes.
TEST_F(ClientTest, TheLineSpeaksWhileOneChoosesHairAndClass) {
    int questions = 0;
    // Looks at what the client sends, for this question is what keeps the line from falling
    // silent.
    net().watch_sending([&](const json::object& packet) {
        if (text_or(packet, "type", "") == "request_player_list") ++questions;
    });
    client_->type("Alma");
    press({Key::tab});
    client_->type(PASSWORD);
    press({Key::tab, Key::space, Key::tab, Key::tab, Key::enter});
    for (const char* choice : {"hair", "class"}) {
        questions = 0;
        // Ten frames of a minute each must bring ten questions, on the screen for the hair and
        // again on the one for the class. Enter then leads on to the next screen.
        for (int minute = 0; minute < 10; ++minute) client_->frame(60s);
        EXPECT_EQ(questions, 10) << choice;
        press({Key::enter});
    }
    press({Key::enter});
    ASSERT_TRUE(comes_in());
}

TEST_F(ClientTest, WhoLeavesStaysOnHisMapUntilTheServerHasLetHimGo) {
    register_as("Ada");
    press({Key('f')}); // the list of her friends stays open
    ::kill(server_.process(), SIGSTOP);
    // The stopped server can't confirm the logout, so for now she must still be there and the form
    // must not. Once it goes on, both turn round.
    client_->log_out();
    client_->frame();
    EXPECT_FALSE(client_->shows_form());
    EXPECT_TRUE(me());
    ::kill(server_.process(), SIGCONT);
    ASSERT_TRUE(comes_out());
    EXPECT_FALSE(me());
}

TEST_F(ClientTest, AControllerMakesACharacter) {
    Controller pad(*client_);
    client_->type("Gwen");
    // Takes the place of Tab: the pad moves through the form while the text still comes from the
    // keys.
    pad.press(Controller::down);
    client_->type(PASSWORD);
    using enum Controller::Button;
    for (const auto button : {down, down, down, a, right, a, right, a, a}) pad.press(button);
    ASSERT_TRUE(comes_in());
    EXPECT_EQ(me()->jobclass, "Mage");
}

TEST_F(ClientTest, FingersMakeACharacterAndCallTheKeyboard) {
    fs::copy(QM_SOURCE_DIR "/data/fonts", data_ / "fonts"); // what is to be tapped is found by its words
    // Makes the client take the device for an Android one. It is read during start() and taken
    // back right after, so that the tests that follow in this process start as usual.
    setenv("ANDROID_ARGUMENT", "/", 1);
    start();
    unsetenv("ANDROID_ARGUMENT");
    Touchscreen glass(*client_);
    const auto keyboard_is_up = [&] { return client_->context().screens.text_field().has_value(); };
    // The field lies beneath its label, so the tap goes 40 lower than the place where the label
    // is.
    const auto tap_below = [&](const char* label) { glass.tap(client_->place_of(label).value().at() + Point{9, 40}); };
    ASSERT_TRUE(client_->frames_until([&] { return client_->shows("Username"); }));
    EXPECT_FALSE(keyboard_is_up());
    tap_below("Username");
    EXPECT_TRUE(keyboard_is_up());
    client_->type("Hana");
    // A trip to the background puts the keyboard away, and it stays away until a field is tapped
    // again.
    change_window(*client_, WindowChange::background);
    change_window(*client_, WindowChange::foreground);
    EXPECT_FALSE(keyboard_is_up());
    tap_below("Password");
    client_->type(PASSWORD);
    for (const char* text : {"Register", "Continue", "Thief", "Confirm"}) glass.tap(text);
    ASSERT_TRUE(comes_in());
    EXPECT_EQ(me()->jobclass, "Thief");
}

TEST_F(ClientTest, AtATouchScreenWithAKeyboardOneTypesAsOnADesktop) {
    // Unlike in the test before, no field is tapped here: register_as() types at once and moves on
    // with Tab, and that must work in this mode too.
    setenv("QM_MOBILE_MODE", "1", 1);
    start();
    unsetenv("QM_MOBILE_MODE");
    register_as("Jon");
    EXPECT_EQ(me()->name, "Jon");
}

TEST_F(ClientTest, TheFormOutlivesTheServer) {
    register_as("Bea");
    press({Key::escape}); // the menu is open when the line is lost
    server_.end(SIGTERM);
    ASSERT_TRUE(comes_out());
    client_->type("pumper");
    const std::size_t before = client_->frames().size();
    press({Key::enter}); // nobody is there
    // The condition is never met, so this merely lets the frames run until the time is up. More
    // than 20 of them must come, or the form stood still while it looked for the server.
    client_->frames_until([] { return false; }, 1);
    EXPECT_GT(client_->frames().size(), before + 20);
    client_->type("nickle");
    server_.start();
    ASSERT_TRUE(client_->frames_until([&] { return net().connected(); }));
    press({Key::enter}); // refused
    client_->frames_until([] { return false; }, 1);
    EXPECT_FALSE(net().logged_in());
    // "pumper" and "nickle" make a password with its last two letters swapped, which is refused.
    // Two letters are taken off and "el" makes it right, so the form must have kept the text
    // through the loss of the server and the refusal.
    press({Key::backspace, Key::backspace});
    client_->type("el");
    press({Key::enter});
    EXPECT_TRUE(comes_in());
}

TEST_F(ClientTest, TheFormSaysWhenOneCanLogInAgain) {
    start_with_fonts();
    register_as("Ina");
    server_.end(SIGTERM);
    ASSERT_TRUE(comes_out());
    EXPECT_TRUE(client_->frames_until([&] { return client_->shows("Connection to the server was lost."); }));
    EXPECT_TRUE(client_->frames_until([&] { return client_->shows("No server runs there"); }));
    server_.start();
    // The good news has to replace the old message, not stand beside it.
    EXPECT_TRUE(client_->frames_until([&] { return client_->shows("You can log in again."); }));
    EXPECT_FALSE(client_->shows("Connection to the server was lost."));
}

TEST_F(ClientTest, ATakenNameCostsNobodyHisCharacter) {
    start_with_fonts();
    register_as("Ida");
    client_->log_out();
    ASSERT_TRUE(comes_out());
    client_->type(PASSWORD);                                           // the name stands there already
    client_->click(client_->place_of("Register").value().centre(), 3); // any button of the mouse will do
    for (const char* text : {"Continue", "Thief", "Confirm"}) client_->click(text);
    // The server is asked only after the hair and the class are chosen, so the refusal leads all
    // the way back to the form.
    ASSERT_TRUE(client_->frames_until([&] { return client_->shows("Username already exists"); }));
    client_->click("Register");
    press({Key::enter, Key::enter, Key::enter}); // the hair and the class that he had
    ASSERT_TRUE(client_->frames_until([&] { return client_->shows("Username already exists"); }));
    // End puts the cursor behind "Ida", and "lia" makes it Idalia. The class chosen before the
    // refusals must still hold at the end.
    press({Key::escape, Key::tab, Key::end});
    client_->type("lia");
    client_->click("Register");
    ASSERT_TRUE(comes_in());
    EXPECT_EQ(me()->name, "Idalia");
    EXPECT_EQ(me()->jobclass, "Thief");
}

TEST_F(ClientTest, ADoubleClickDecidesNothingOnTheNextScreen) {
    start_with_fonts();
    int registrations = 0;
    net().watch_sending([&](const json::object& packet) {
        if (text_or(packet, "type", "") == "register") ++registrations;
    });
    client_->type("Jan");
    press({Key::tab});
    client_->type(PASSWORD);
    for (const auto& [text, next] : {std::pair("Register", "Continue"), {"Continue", "Thief"}, {"Thief", "Confirm"}}) {
        ASSERT_TRUE(client_->reads(text));
        const Point at = client_->place_of(text).value().centre();
        // Both clicks hit the same spot within about a quarter of a second, so the second may meet
        // the screen that the first one opened. That screen must still be there afterwards.
        for (int click = 0; click < 2; ++click) {
            client_->button_down(at);
            client_->button_up(at);
            for (int frame = 0; frame < 4; ++frame) client_->frame(30ms);
        }
        EXPECT_TRUE(client_->shows(next)) << text;
    }
    // The second click on Thief came when Confirm was next. Had it counted, a registration would
    // have been sent by now.
    EXPECT_EQ(registrations, 0);
    client_->click("Confirm");
    ASSERT_TRUE(comes_in());
    EXPECT_EQ(me()->jobclass, "Thief");
}

TEST_F(ClientTest, ALevelTenWithoutAClassIsAskedForOne) {
    register_as("Dan");
    client_->frames_until([] { return false; }, 1); // until the server has said all about him
    // Set in the client's own copy of the character. It has to wait for the server's last word,
    // which would otherwise overwrite it, and the frames after it let the question appear.
    me()->level = 10;
    me()->jobclass.clear();
    for (int i = 0; i < 2; ++i) client_->frame();
    press({Key::escape}); // is no answer
    // The first Enter asks for confirmation and Escape takes it back. After another step to the
    // right the two Enters choose and confirm.
    press({Key::right, Key::enter, Key::escape, Key::right, Key::enter, Key::enter});
    ASSERT_TRUE(me());
    EXPECT_EQ(me()->jobclass, "Cleric");
    press({Key::escape, Key::escape}); // the menu, and no question for a class
    EXPECT_TRUE(net().logged_in());
    EXPECT_FALSE(me()->class_selecting);
}

TEST_F(ClientTest, AClosedWindowEndsWhateverIsUnderWay) {
    client_->type("Eve");
    press({Key::tab});
    client_->type(PASSWORD);
    client_->frames_until([&] { return net().connected(); });
    press({Key::enter});
    Event closed;
    closed.kind = Event::Kind::close_window;
    client_->give(closed);
    client_->frame();
    EXPECT_FALSE(client_->goes_on());
    const Tick begin = tick_now();
    // Measures the end of the client itself, with the login that the Enter began perhaps still
    // unanswered.
    client_.reset();
    EXPECT_LT(tick_now() - begin, 2500ms); // at once, and not by giving up the script
}

TEST_F(ClientTest, AnOptionOutlastsTheWindowThatIsClosedRightAfterIt) {
    register_as("Gus");
    client_->frames_until([] { return false; }, 2); // the server has a copy without it
    press({Key::f3});
    // Starts anew without logging out. The server's copy doesn't have the option yet, so it must
    // come from what the client kept and must outlast the login.
    start();
    client_->type(PASSWORD);
    press({Key::enter});
    ASSERT_TRUE(comes_in());
    client_->frame();
    EXPECT_TRUE(client_->context().options.is_on(option::SHOW_FPS));
}

TEST_F(ClientTest, ManyLoginsLeaveNothingBehind) {
    register_as("Cleo");
    std::size_t texts = 0;
    for (int turn = 0; turn < 6; ++turn) {
        client_->log_out();
        ASSERT_TRUE(comes_out());
        client_->type(PASSWORD);
        press({Key::enter});
        ASSERT_TRUE(comes_in());
        for (int i = 0; i < 5; ++i) client_->frame();
        // Counted after the second return, when the usual texts have been drawn once. From then on
        // four more are allowed, whereas a leak would add some with each of the remaining turns.
        if (turn == 1) texts = client_->context().fonts.rendered();
    }
    // Everything is found where it was left.
    EXPECT_LE(client_->context().fonts.rendered(), texts + 4);
    EXPECT_EQ(net().roster().all().size(), 1u);
}

TEST_F(ClientTest, AHeldKeyChoosesNoClass) {
    register_as("Fay");
    client_->frames_until([] { return false; }, 1);
    me()->level = 10;
    me()->jobclass.clear();
    // Gives the key as a held one sends it, marked as repeated and without a first press.
    const auto hold = [&](Key key) {
        Event again;
        again.kind = Event::Kind::key_down;
        again.key = key;
        again.repeated = true;
        client_->give(again);
        for (int i = 0; i < 2; ++i) client_->frame();
    };
    for (int i = 0; i < 2; ++i) client_->frame();
    // Held arrows still move the choice, and two steps to the right lead to Cleric. The held
    // Enters pick nothing.
    for (const Key key : {Key::enter, Key::enter, Key::right, Key::right}) hold(key);
    client_->pass(400ms); // she reads what she is asked
    // A fresh press picks the class and opens the question whether it is meant. Held keys don't
    // answer that, so the class stays empty until the next fresh Enter.
    press({Key::enter});
    for (const Key key : {Key::enter, Key('y')}) hold(key);
    EXPECT_EQ(me()->jobclass, "");
    press({Key::enter});
    EXPECT_EQ(me()->jobclass, "Cleric");
}

TEST_F(ClientTest, ANameThatCannotBeIsRefusedAtTheForm) {
    client_->type("Gil Gal");
    press({Key::tab});
    client_->type(PASSWORD);
    press({Key::tab, Key::tab, Key::tab, Key::enter});
    press({Key::up, Key::up, Key::up}); // back to the password, or through the styles of hair
    EXPECT_TRUE(client_->shows_form());
}

TEST_F(ClientTest, TheNameIsRememberedThoughTheSaveFolderHasGone) {
    // The folder is removed while the client runs, so the client has to make it again before it
    // can write the name.
    fs::remove_all(data_ / "saves");
    register_as("Hal");
    client_->frame();
    EXPECT_TRUE(fs::exists(data_ / "saves" / "remember_me.json"));
}

TEST_F(ClientTest, WithoutItsDataItEndsWithThePacksError) {
    // The constructor's client ran well with a proper pack, so it is the spoilt file that makes
    // the new start throw.
    write_atomically(data_ / "assets.pak", "no pack");
    EXPECT_THROW(start(), AssetError);

    const test::TempFolder letters;
    // This pack is whole and holds the default font. It is the other pass phrase that must make
    // the start fail.
    letters.write(Fonts::DEFAULT_FILE, "letters");
    write_asset_pack(letters.path(), data_ / "assets.pak", "another pass phrase");
    EXPECT_THROW(start(), AssetError);
}

} // namespace
} // namespace qm
