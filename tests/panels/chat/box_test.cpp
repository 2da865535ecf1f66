/*
 * Plays the chat box as its users meet it: guests press keys, click, drag and let simulated time
 * pass, and the tests look at the texts on screen, the places of those texts and the packets sent.
 * A line travels from one guest through the playground's server to the others, or is put straight
 * into a client with hear(). Grip tells who has the keys; its values are ordered, so that anything
 * above fixture means that something is open or being typed in. Guest::sent() gives out packets
 * once, which is why at(0) is the newest action in several tests.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include "app/client_context.h"
#include "client/phone_controls.h"
#include "engine/emoji.h"
#include "play/play.h"
#include "tools/playground.h"

namespace {

using namespace qm;

constexpr const char* PLACEHOLDER = "Press T or click to chat...";
constexpr Point BODY{300, 695}, CORNER{408, 756}; // of the box in its first place

// Goes the whole way of a typed line: T starts the typing and Enter sends. Whether it goes to
// everybody or to the map depends on the tab that the guest has chosen.
void say(Guest& guest, const std::string& line) {
    guest.press(Key('t'));
    guest.type(line);
    guest.press(Key::enter);
}

// Skips the server, so the sender need not have joined and the line arrives without any delay.
void hear(Guest& guest, const std::string& line, const char* sender = "Bob") {
    guest.hears({{"type", "chat"}, {"player_id", sender}, {"message", line}});
}

// Gives each test a fresh playground with Ann in it. The ground must be declared before her,
// because members are initialised in that order and she is made by it.
class Chat : public testing::Test {
protected:
    // Makes the box so high that several messages are in sight.
    static void enlarge(Guest& guest) { guest.drag(CORNER, CORNER + Point{60, 260}); }

    Playground ground;
    Guest& ann = ground.join("Ann");
};

TEST_F(Chat, ALineOnTheMapIsAToastABubbleAndUnread) {
    Guest& bob = ground.join("Bob");
    // Two tiles away on the same map, so that her bubble is within his view.
    bob.go_to("wendlemoor", {ann.me().x + 2, ann.me().y});
    const std::string line = normalize_text("hello :fire: <3");
    // One Tab takes her from Global to Map. Bob stays on Global, so the line is unread for him
    // until he clicks Map at the end.
    ann.press(Key::tab);
    say(ann, "hello :fire: <3");
    ground.pass(100ms);

    EXPECT_TRUE(bob.shows("Ann: " + line));
    // The toast has "Ann: " before the words, so an exact match can only be the bubble.
    EXPECT_EQ(std::ranges::count(bob.texts(), line), 1) << "the bubble";
    bob.photograph("chat_toast");
    ann.hears({{"type", "level_up_fx"}, {"player_id", "Bob"}, {"level", 2}});
    ann.frame();
    EXPECT_TRUE(ann.shows("LEVEL UP"));
    ann.photograph("chat_level_up");
    bob.press(Key::end);
    ann.press(Key::tab);
    // A lone "1" may stand elsewhere on both screens, so Bob's count is compared with Ann's and
    // must be higher by exactly one.
    EXPECT_EQ(std::ranges::count(bob.texts(), "1"), std::ranges::count(ann.texts(), "1") + 1)
        << "the badge is his alone";
    bob.photograph("chat_badge");

    ann.press(Key::tab);
    say(ann, "for everybody");
    EXPECT_FALSE(bob.shows(line)) << "a line elsewhere ends the bubble";
    bob.click("Map");
    EXPECT_TRUE(bob.shows(line));
}

TEST_F(Chat, HoweverSmallItIsTheNewestMessageIsSeenWithItsSender) {
    const std::string line = "You can link this character to your account there.";
    for (const bool smallest : {false, true}) {
        ann.press(Key::end);
        // Pulls the corner in by 300 and 400, more than the height of 260 allows, so the box ends
        // at its smallest size.
        if (smallest) ann.drag(CORNER, CORNER - Point{300, 400});
        hear(ann, line, "Bob");
        ann.frame();
        ann.photograph(smallest ? "chat_smallest" : "chat_first");
        const Rect box = ann.play().layout.chat;
        if (!smallest) {
            EXPECT_EQ(box.size(), (Size{400, 260}));
        }
        // The placeholder serves as the measure of an uncut line: a name that was clipped at the
        // top would be less high.
        EXPECT_EQ(ann.place_of("Bob  ").value().h, ann.place_of(PLACEHOLDER).value().h) << "nothing cuts his name off";
        // The last word must end above the input line, which shows that the wrapped message is
        // visible down to its end.
        EXPECT_LT(ann.place_of("there.").value().bottom(), ann.place_of(PLACEHOLDER).value().y);
    }
    EXPECT_LT(ann.play().layout.chat.h, 260);
}

TEST_F(Chat, ACommandWithoutItsWordsSaysHowItIsUsed) {
    say(ann, "/whisper");
    EXPECT_TRUE(ann.shows("Server: Usage: /whisper") || ann.shows("Usage: /whisper"));
    ground.join("Bob");
    say(ann, "/whisper Bob psst");
    EXPECT_EQ(ann.sent("whisper").at(0).at("message"), "psst");
}

TEST_F(Chat, BackClosesAllThatIsOpenOneByOne) {
    enlarge(ann);
    hear(ann, "Anybody for the caves? :cool:");
    ann.hears({{"type", "chat"}, {"player_id", "Ann"}, {"channel", "map"}, {"message", "hello :fire: <3"}});
    ann.press(Key('f'));
    ann.click("Style");
    ann.photograph("chat_all_open");
    for (const char* text : {"Anybody", "Chat Colors", "Friends (0)"}) EXPECT_TRUE(ann.shows(text)) << text;
    // The message box, the colours and the friends are open. Each press may close just one of
    // them, so something must still have the grip before the second and third press.
    for (int open = 3; open > 0; --open) {
        EXPECT_GT(ann.grip(), Grip::fixture) << open;
        ann.press(Key::app_back);
    }
    EXPECT_EQ(ann.grip(), Grip::fixture);
}

TEST_F(Chat, NoKeyActsTwice) {
    ann.talk_to("Hesta");
    // Ends the talk with a no. Ann still stands before Hesta, so an Enter that got through to the
    // map would start it again.
    ann.press(Key('n'));
    ASSERT_EQ(ann.grip(), Grip::fixture);
    const Tile stands{ann.me().x, ann.me().y};

    ann.press(Key('t'));
    // On the map these letters have work of their own: S walks, M switches the mini-map, F opens
    // the friends and X the menu. Typed into the box they may do none of it. Backspace takes the x
    // away, which leaves "smf".
    ann.type("smfx");
    ann.press(Key::backspace);
    ann.key_down(Key::enter);
    ann.frame();
    // Enter is still held down after the line has gone. Its repeats must neither send a second
    // line nor reach the map.
    ann.key_repeats(Key::enter);
    ground.pass(500ms);

    const auto sent = ann.sent("chat");
    ASSERT_EQ(sent.size(), 1u);
    EXPECT_EQ(sent[0].at("message"), "smf");
    EXPECT_EQ(ann.grip(), Grip::beside) << "Hesta stays silent";
    EXPECT_EQ((Tile{ann.me().x, ann.me().y}), stands);
}

TEST_F(Chat, BackClosesOneThingAtATimeAndKeepsTheText) {
    ann.press(Key('t'));
    ann.type("half a thought");
    // Opening the colours during the typing gives three steps back: the first ends the typing, the
    // second closes the colours, the third lets go of the box. The unsent words survive them.
    ann.click("Style");
    ann.press(Key::app_back);
    EXPECT_EQ(ann.grip(), Grip::beside);
    EXPECT_TRUE(ann.shows("Chat Colors"));
    ann.press(Key::app_back);
    EXPECT_FALSE(ann.shows("Chat Colors"));
    EXPECT_TRUE(ann.shows("half a thought"));
    ann.press(Key::app_back);
    EXPECT_EQ(ann.grip(), Grip::fixture);
}

TEST_F(Chat, AClickElsewhereEndsTheTypingKeepsTheWordsAndReachesWhatLiesThere) {
    const std::pair<TouchButton, const char*> ICONS[] = {{TouchButton::online, "Online (1)"},
                                                         {TouchButton::shop, "SHOP PREVIEW"},
                                                         {TouchButton::leaderboard, "Leaderboards"},
                                                         {TouchButton::codex, "Monster Codex"}};
    ann.press(Key('t'));
    ann.type("on my way");
    for (const auto& [icon, opened] : ICONS) {
        // Typing has to be in progress before each icon, since the point is that one click both
        // ends it and opens the panel.
        ann.click(place_of(ann, TouchButton::chat));
        ASSERT_EQ(ann.grip(), Grip::typing);
        ann.click(place_of(ann, icon));
        EXPECT_TRUE(ann.shows(opened));
        while (ann.grip() > Grip::fixture) ann.press(Key::app_back);
    }
    ann.press(Key('t'));
    ann.click("Style");
    ann.click("MENU");
    EXPECT_TRUE(ann.shows("LOGOUT"));
    ann.press(Key::escape);
    ann.press(Key('t'));
    ann.click({640, 300}); // the ground
    EXPECT_EQ(ann.grip(), Grip::beside);
    ann.press(Key('t'));
    ann.press(Key::enter);
    // The words were typed once, before the four panels, the menu and the click on the ground, and
    // are sent only now.
    EXPECT_EQ(ann.sent("chat").at(0).at("message"), "on my way");
}

TEST_F(Chat, HidesWhenNothingHappensAndBesideTheMenu) {
    ann.press(Key::page_up);
    // The box hides after a quiet time. The message at 10 s starts it anew, so the box is still
    // there at 20 s, ten seconds after it, and gone at 26 s, sixteen after it.
    ground.pass(10s);
    hear(ann, "still there?");
    ground.pass(10s);
    EXPECT_TRUE(ann.shows(PLACEHOLDER));
    ground.pass(6s);
    EXPECT_FALSE(ann.shows(PLACEHOLDER));

    // The box is hidden now, so the line comes as a toast, which lasts longer than 5 s and less
    // than 7 s.
    hear(ann, "gone");
    ground.pass(5s);
    EXPECT_TRUE(ann.shows("Bob: gone"));
    ground.pass(2s);
    EXPECT_FALSE(ann.shows("gone"));

    ann.press(Key::page_up);
    ann.press(Key::escape);
    EXPECT_TRUE(ann.shows("LOGOUT") && !ann.shows(PLACEHOLDER));
}

TEST_F(Chat, PageUpShowsWhatHasComeMeanwhile) {
    ann.press(Key::page_up);
    ground.pass(16s);
    ASSERT_FALSE(ann.shows(PLACEHOLDER));
    for (int i = 1; i <= 30; ++i) hear(ann, fmt::format("line {}.", i));
    // While the box is hidden, the first Page Up only brings it back, at the newest line.
    // Scrolling begins with the second.
    ann.press(Key::page_up);
    EXPECT_TRUE(ann.shows("line 30."));
    ann.press(Key::page_up);
    EXPECT_FALSE(ann.shows("line 30."));
}

TEST_F(Chat, MakesRoomForWhatIsSaidAndComesBack) {
    ann.press(Key::page_up);
    const Rect own = ann.play().layout.chat;
    ann.talk_to("Wick");
    ann.frame();
    ann.photograph("chat_and_speech");
    EXPECT_TRUE(ann.shows(PLACEHOLDER));
    // The box moves or shrinks so that it ends above the speaker's name. The player's own layout
    // must come back unchanged once the talk is over.
    EXPECT_LE(ann.play().layout.chat.bottom(), ann.place_of("Wick").value().y);
    ann.press(Key::enter);
    EXPECT_EQ(ann.play().layout.chat, own);
}

TEST_F(Chat, SeveralLinesArePastedAsOne) {
    ann.press(Key('t'));
    // A carriage return with its line feed counts as one break and becomes one space, not two.
    ann.insert("Bring:\r\nrope\nlamps");
    ann.press(Key::enter);
    EXPECT_EQ(ann.sent("chat").at(0).at("message"), "Bring: rope lamps");
}

TEST_F(Chat, ToastsKeepAboveTheBarAndASpokenLine) {
    for (int i = 1; i <= 8; ++i) hear(ann, "line " + std::to_string(i));
    ann.frame();
    ann.photograph("chat_toasts");
    EXPECT_FALSE(ann.shows("line 1"));
    EXPECT_TRUE(ann.shows("line 2"));
    EXPECT_LE(ann.place_of("line 8").value().bottom(), ann.play().layout.bar_top);

    ann.talk_to("Hesta");
    hear(ann, "line 9");
    ann.frame();
    ann.photograph("chat_toasts_inn");
    EXPECT_LT(ann.place_of("line 9").value().bottom(), ann.place_of("Hesta").value().y);
}

TEST_F(Chat, WithAPanelOpenANoticeIsReadFromItsBeginning) {
    const std::string news = "You have been removed from Bertram's party.";
    // Comes before Bob joins, so he gets a phone's screen while Ann, who joined in the fixture,
    // keeps the ordinary one.
    ground.use_phones({1280, 768});
    Guest& phone = ground.join("Bob");
    for (Guest* guest : {&ann, &phone}) {
        guest->open_menu("PARTY");
        hear(*guest, "Is anybody there?", "Cyd");
        hear(*guest, news, "Server");
        guest->frame();
        guest->photograph(guest == &phone ? "chat_notice_phone" : "chat_notice");
        EXPECT_TRUE(guest->shows("Server: You have been"));
        // The notice fits whole on Ann's screen and is cut on the phone. Four times the text is
        // cut on both, but at the end, and it takes the room of Cyd's older line.
        EXPECT_EQ(guest->shows("..."), guest == &phone);
        hear(*guest, news + " " + news + " " + news + " " + news, "Server");
        guest->frame();
        guest->photograph(guest == &phone ? "chat_notice_phone_long" : "chat_notice_long");
        EXPECT_TRUE(guest->shows("Server: You have been") && guest->shows("...") && !guest->shows("Cyd"));
    }
}

TEST_F(Chat, ScrollsOverAllThatIsKeptAndCopies) {
    enlarge(ann);
    for (int i = 0; i <= 200; ++i) hear(ann, "line " + std::to_string(i) + ".");
    ann.frame();
    EXPECT_TRUE(ann.shows("line 200."));
    ann.press(Key::home);
    EXPECT_TRUE(ann.shows("line 1."));
    EXPECT_FALSE(ann.shows("line 0."));
    ann.click(ann.place_of("line 2.").value().centre(), 3);
    EXPECT_EQ(ann.context().window.clipboard(), "Bob: line 2.");
    ann.press(Key::page_down);
    EXPECT_FALSE(ann.shows("line 1."));
    ann.press(Key::end);
    // The wheel acts on what lies under the pointer, so it has to be put over the box first.
    ann.point(ann.place_of("line 200.").value().centre());
    ann.wheel(3);
    EXPECT_FALSE(ann.shows("line 200."));
}

TEST_F(Chat, CopiesOnlyWhatIsInSight) {
    enlarge(ann);
    std::string speech = "So";
    // Gives 2702 characters, a bubble much higher than the box. A click on the part that is cut
    // off must copy nothing, while a click on the visible part copies the whole message.
    for (int i = 0; i < 300; ++i) speech += " they say";
    hear(ann, speech);
    ann.press(Key::home); // the rest of the bubble would reach far below the box
    ann.click(ann.place_of(PLACEHOLDER).value().centre(), 3);
    EXPECT_EQ(ann.context().window.clipboard(), "");
    ann.click(ann.place_of("So they say").value().centre(), 3);
    EXPECT_EQ(ann.context().window.clipboard(), "Bob: " + speech);
}

TEST_F(Chat, StaysOnTheScreenAndDoesNotStickToThePointer) {
    ann.button_down(BODY);
    ann.point({5000, -5000});
    // Losing the focus in the middle of a drag ends it. Without that, the next movement of the
    // pointer would pull the box along.
    Event gone;
    gone.kind = Event::Kind::focus_lost;
    ann.give(gone);
    ann.point({600, 400});
    ann.frame();
    const Rect tab = ann.place_of("Global").value();
    // The box is 400 wide and stops at the right edge of the 1280 wide screen, so it begins at
    // 880; the tab stands 24 further in, at 904.
    EXPECT_EQ(tab.x, 1280 - 400 + 24);
    EXPECT_LT(tab.y, 20);

    // The right edge already touches the screen's edge, so the 100 pixels gained have to go to the
    // left.
    ann.drag({1279, 70}, {1279 + 100, 70});
    EXPECT_EQ(ann.place_of("Global").value().x, tab.x - 100) << "it grows to the left";
}

TEST_F(Chat, ThePickerLiesOverTheStyleButtonAndWritesItsEmoji) {
    const Point button{385, 733};
    ann.click(button);
    ann.click(emoji_choices()[6]);
    ann.click(emoji_choices()[14]);
    ann.photograph("chat_emoji");
    ann.press(Key::enter);
    EXPECT_EQ(text_or(ann.sent("chat").at(0), "message", ""), normalize_text(":P:fire:"));
}

TEST_F(Chat, ColoursShowForOthersAndOutlastALogin) {
    Guest& bob = ground.join("Bob");
    ann.press(Key::end);
    ann.click("Style");
    ann.click("Bubble");
    // The start of the drag is reckoned from the panel's title, so it holds wherever the panel
    // opens. Ending 51 to the right of it picks pure red, 255 0 0.
    const Point wheel = ann.place_of("Chat Colors").value().at() + Point{100, 106};
    ann.drag(wheel, wheel + Point{51, 0});
    ann.click("Apply");
    ann.photograph("chat_colours");
    EXPECT_EQ(ann.sent("command").at(0).at("text"), "/chatbubblecolor 255 0 0");
    ann.log_in_again();
    EXPECT_EQ(ann.me().look.chat_bubble_color, (Rgb{255, 0, 0}));
    EXPECT_EQ(bob.net().roster().find("Ann")->look.chat_bubble_color, (Rgb{255, 0, 0}));

    ann.press(Key::end);
    ann.click("Style");
    ann.click("Bubble");
    ann.click("Reset");
    EXPECT_EQ(ann.sent("command").at(0).at("text"), "/chatbubblecolor default");
    EXPECT_FALSE(ann.me().look.chat_bubble_color);
    // The panel stayed open after the reset, so this click on Style closes it.
    ann.click("Style");
    EXPECT_FALSE(ann.shows("Chat Colors"));
}

TEST_F(Chat, ShowsEveryVoiceAndWhateverComes) {
    enlarge(ann);
    // The byte C3 opens a two-byte character in UTF-8, but the bracket cannot continue it, so the
    // byte alone is replaced by a question mark.
    ann.hears({{"type", "chat"}, {"message", "broken \xC3("}});
    hear(ann, "Welcome to Wendlemoor! The inn is the house with the green door, just north of the well.", "[GM] Cy");
    hear(ann, "thanks :thumbsup: :D", "Ann");
    ann.hears({{"type", "chat"}, {"player_id", "Ann"}, {"channel", "map"}, {"message", std::string(1 << 20, 'W')}});
    ann.press(Key('t'));
    // Makes 3008 characters, of which 2000 are sent.
    ann.insert(std::string(3000, 'o') + " the end");
    EXPECT_TRUE(ann.shows("broken ?("));
    EXPECT_TRUE(ann.shows("WW..."));
    ann.photograph("chat_voices");
    ann.press(Key::enter);
    EXPECT_EQ(text_or(ann.sent("chat").at(0), "message", "").size(), 2000u);
    EXPECT_EQ(ground.logged("[CHAT][DRAW]") + ground.logged("[CHAT][UPDATE]"), 0);
}

} // namespace
