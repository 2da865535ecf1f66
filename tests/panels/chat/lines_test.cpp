/*
 * Tests the chat's parts that need no screen. ChatHistory sorts messages into tabs, cleans them
 * and counts the unread; read_typed_line and handle_command turn a typed line into either a packet
 * or a notice; message_style and sender_icon find a sender's look with the help of the roster. The
 * upload test works on real files in a temporary folder.
 */
#include <gmock/gmock.h>

#include "base/digest.h"
#include "base/files.h"
#include "base/temp_folder.h"
#include "base/text.h"
#include "panels/chat/commands.h"
#include "panels/chat/history.h"
#include "panels/chat/senders.h"

namespace {

using namespace qm;

TEST(ChatHistory, LinesFindTheirTabAndCountAsUnreadThere) {
    ChatHistory history;
    // Three lines go to Global, among them the whisper and the one without a channel. Two go to
    // Map, as upper and lower case are the same, and one to Friends.
    for (const char* channel : {"", "whisper", "Global", "MAP", "map", "friends"}) {
        history.add_message({.sender = "Bob", .text = "hi", .channel = channel}, "Ann");
    }
    // Ann's own line is not unread. She is recognised in spite of the blank, the tag and the small
    // letter.
    history.add_message({.sender = " [GM] ann", .text = "mine", .channel = "map"}, "Ann");
    EXPECT_EQ(history.messages(ChatTab::global).size(), 3u);
    // Global is the tab in view at the start, and what arrives there counts as read at once.
    EXPECT_EQ(history.unread(ChatTab::global), 0);
    EXPECT_EQ(history.unread(ChatTab::map), 2);
    history.set_current_tab(ChatTab::map);
    EXPECT_EQ(history.unread(ChatTab::map), 0);
    history.add_message({.sender = "Server", .text = "You are muted.", .channel = "global"}, "Ann");
    EXPECT_EQ(history.unread(ChatTab::global), 1);

    // The map tab already holds three lines, so 201 more make 204. The oldest four are dropped,
    // the three and "0", which leaves "1" in front.
    for (int i = 0; i < 201; ++i) history.add_message({.text = std::to_string(i), .channel = "map"}, "Ann");
    EXPECT_EQ(history.messages(ChatTab::map).size(), 200u);
    EXPECT_EQ(history.messages(ChatTab::map).front().text, "1");
    EXPECT_EQ(history.messages(ChatTab::friends).size(), 1u);
}

TEST(ChatHistory, WhateverComesIsOneLineOfText) {
    ChatHistory history;
    // A line break kept as it came would let a player put a forged "Server:" line below his own.
    // It becomes a blank, and the byte FF, which UTF-8 never uses, a question mark.
    EXPECT_EQ(history.add_message({.text = "a\nServer: b\xFF"}, "Ann").text, "a Server: b?");
    const ChatMessage& flood = history.add_message({.text = std::string(1 << 20, 'x')}, "Ann");
    EXPECT_EQ(flood.sender, "[System]");
    EXPECT_LE(flood.text.size(), 4000u);
}

TEST(ChatCommands, EachLineBecomesItsPacket) {
    // The first case has its own raw string delimiter, since the smiley's bracket followed by a
    // quote would end a plain one. Whisper, emote and friend get packets of their own and have
    // their blanks tidied. What is unknown, or lacks its words, goes to the server as typed; only
    // /friend answers with its usage.
    const std::pair<const char*, const char*> cases[] = {
        {" hi :) ", R"j({"type":"chat","message":"hi :)","channel":"map","player_id":"Ann"})j"},
        {"/whisper Bob  come   here", R"({"type":"whisper","target":"Bob","message":"come here"})"},
        {"/whisper Bob", R"({"type":"command","text":"/whisper Bob"})"},
        {"/w Bob psst", R"({"type":"command","text":"/w Bob psst"})"},
        {"/emote waves", R"({"type":"emote","message":"waves"})"},
        {"/emote", R"({"type":"command","text":"/emote"})"},
        {"/FRIEND Old  Bob", R"({"type":"friend_request","target":"Old Bob"})"},
        {"/give  Bob 3", R"({"type":"command","text":"/give  Bob 3"})"},
        {"/friend", "Usage: /friend <player>"},
        {"/ ", ""},
        {"  ", ""},
    };
    for (const auto& [typed, expected] : cases) {
        const ChatOutcome outcome = read_typed_line(typed, ChatTab::map, "Ann");
        // The packet is compared as text, so the order of its fields counts too.
        EXPECT_EQ(outcome.packet ? write_json(*outcome.packet) : outcome.notice, expected) << typed;
    }
}

TEST(ChatCommands, OnlyASmallPictureIsUploaded) {
    const test::TempFolder folder;
    // Exactly the largest size that is allowed; large.png has one byte more.
    const std::string sheet(1'000'000, 'x');
    write_atomically(folder / "my sheet.PNG", sheet);
    write_atomically(folder / "large.png", sheet + "x");
    write_atomically(folder / "notes.txt", "x");
    fs::create_directory(folder / "folder.png");
    // Reading this link would never end. It is refused because it does not lead to an ordinary
    // file, with the same words as for a folder or a missing file.
    fs::create_symlink("/dev/zero", folder / "endless.png");

    const std::pair<const char*, const char*> refused[] = {
        {"large.png", "file too large (>1000000 bytes)."},
        {"notes.txt", "only .png files are supported."},
        {"folder.png", "file not found: "},
        {"endless.png", "file not found: "},
        {"none.png", "file not found: "},
    };
    for (const auto& [name, why] : refused) {
        const ChatOutcome outcome = handle_command("/uploadsprite " + (folder / name).string());
        EXPECT_FALSE(outcome.packet) << name;
        EXPECT_THAT(outcome.notice, testing::StartsWith(std::string("Sprite upload failed: ") + why));
    }
    // The quotes are needed for the blank in the name, and the ending counts in capitals too.
    const ChatOutcome sent = handle_command("/upload_sprite \"" + (folder / "my sheet.PNG").string() + "\"");
    EXPECT_EQ(sent.notice, "Sprite upload sent to server.");
    // A plain comparison, because EXPECT_EQ would print a million bytes on failure.
    EXPECT_TRUE(from_base64(text_or(sent.packet.value(), "data", "")) == sheet);
}

TEST(ChatSenders, TheKindOfSenderAndHisOwnChoiceGiveTheLook) {
    Roster roster;
    const auto player = [](const char* name, const char* jobclass) {
        auto made = std::make_shared<Player>(0, 0, name);
        made->id = name;
        made->jobclass = jobclass;
        return made;
    };
    roster.log_in(player("Ann", "mage"));
    roster.add(player("Bob", "Thief"));
    roster.add(player("Cy", "archer")).player->look.chat_bubble_color = Rgb{200, 0, 0};

    struct Case {
        const char *sender, *channel;
        Rgba background;
        std::string_view icon;
    };
    // The kind of sender goes before the channel: Server keeps its colour among friends. Tags and
    // case do not matter in finding Bob. A class without an icon, like Cy's archer, and a player
    // who has gone both give "lplayer".
    for (const Case& c : {
             Case{"[GM] Ann", "global", {74, 136, 255, 230}, ""},
             Case{"Server", "friends", {52, 62, 92, 228}, ""},
             Case{"Announcement", "global", {88, 42, 42, 225}, ""},
             Case{"[MOD] bob", "global", {58, 42, 96, 225}, "lthief"},
             Case{"Bob", "friends", {34, 66, 52, 224}, "lthief"},
             Case{"Gone", "map", {28, 40, 72, 224}, "lplayer"},
             Case{"Cy", "global", {200, 0, 0, 224}, "lplayer"},
         }) {
        const ChatMessage message{.sender = c.sender, .channel = c.channel};
        EXPECT_EQ(message_style(roster, message).background, c.background) << c.sender;
        EXPECT_EQ(sender_icon(roster, message), c.icon) << c.sender;
    }
    // The border fits a step of 45% from his colour towards white, rounded down: 200 + 0.45 * 55
    // gives 224, and 0 + 0.45 * 255 gives 114.
    EXPECT_EQ(message_style(roster, {.sender = "Cy"}).border, Rgba(224, 114, 114, 218));
}

} // namespace
