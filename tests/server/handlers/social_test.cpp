// Chat, whispers, emotes and friends.
#include "server/handlers/chat.h"
#include "server/handlers/trade_news.h"
#include "server/table.h"

namespace qm {
namespace {

// Ann's name is also the beginning of Annabel's, which gives the search for a name something to
// confuse. The tests let one seat talk and then read from the others who heard it, since a refusal
// shows as a chat line to the sender and as silence to the rest.
struct Social : testing::Test {
    static ServerSettings settings() {
        ServerSettings settings;
        // Dan is in both lists. The test of names expects [MOD] before his, so that mark wins over
        // [GM].
        settings.gm_ids = "Ann, Dan";
        settings.mod_ids = "Dan";
        return settings;
    }
    // Silence gives an empty text, so a test can compare what was heard and what was not in the
    // same way.
    std::string newest_line(Seat& seat) {
        const auto lines = seat.heard("chat");
        return lines.empty() ? "" : text_or(lines.back(), "message", "");
    }
    // The order counts: an accept without a waiting request makes nobody friends.
    void make_friends(Seat& a, Seat& b) {
        a.says({{"type", "friend_request"}, {"target", b.name}});
        b.says({{"type", "friend_accept"}, {"from", a.name}});
    }
    Table table{settings()};
    Seat &ann = table.join("Ann"), &annabel = table.join("Annabel"), &bob = table.join("Bob");
};

TEST_F(Social, AChannelReachesWhomItIsFor) {
    make_friends(ann, bob);
    // With Bob away in the cave, it shows what is bound to Ann's map and what goes everywhere.
    table.server->players.go_to_map(bob.record(), "data/maps/cave.json", 1, 1);
    // After the packet come the newest chat lines that the three should have, empty for whoever
    // hears nothing.
    struct Case {
        json::object packet;
        const char *ann, *annabel, *bob;
    };
    for (const Case& c : {
             // The map channel still reaches Bob in the cave, while an emote stays on Ann's map.
             // Annabel is no friend, so the friends channel passes her by and a whisper to her
             // fails. What goes wrong is told to Ann alone.
             Case{{{"type", "chat"}, {"message", "hi"}}, "hi", "hi", "hi"},
             Case{{{"type", "chat"}, {"message", "hi"}, {"channel", "map"}}, "hi", "hi", "hi"},
             Case{{{"type", "chat"}, {"message", "hi"}, {"channel", "FRIENDS"}}, "hi", "", "hi"},
             Case{{{"type", "emote"}, {"message", " waves "}}, "-waves-", "-waves-", ""},
             Case{{{"type", "emote"}, {"message", " "}}, "Usage: /emote <message>", "", ""},
             Case{{{"type", "whisper"}, {"target", "bo"}, {"message", "psst"}},
                  "[Whisper to Bob] psst",
                  "",
                  "[Whisper] psst"},
             Case{{{"type", "whisper"}, {"target", "Annabel"}, {"message", "psst"}},
                  "Whisper failed: player is not on your friends list.",
                  "",
                  ""},
             Case{{{"type", "whisper"}, {"target", "Zoe"}, {"message", "psst"}},
                  "Whisper failed: unknown player 'Zoe'.",
                  "",
                  ""},
             Case{{{"type", "whisper"}, {"target", "Bob"}}, "Usage: /whisper <player> <message>", "", ""},
         }) {
        // Without this, a seat that hears nothing would still show its line from the row before.
        for (Seat* seat : {&ann, &annabel, &bob}) seat->clear();
        ann.says(c.packet);
        EXPECT_EQ(newest_line(ann), c.ann) << write_json(c.packet);
        EXPECT_EQ(newest_line(annabel), c.annabel) << write_json(c.packet);
        EXPECT_EQ(newest_line(bob), c.bob) << write_json(c.packet);
    }
    // The sender's name comes from the connection and not from the packet, so her claim to be Bob
    // has no effect.
    ann.says({{"type", "chat"}, {"player_id", "Bob"}, {"message", "I am Bob"}});
    EXPECT_EQ(bob.last("chat").at("player_id"), "Ann");
    EXPECT_EQ(bob.last("chat").at("username"), "[GM] Ann");
}

TEST_F(Social, TheMutedAreToldSo) {
    // They are friends first, so that it is the mute and not the missing friendship that stops the
    // whisper.
    make_friends(ann, bob);
    ann.record().set("muted", true);
    for (const char* type : {"chat", "whisper", "emote", "friend_request"}) {
        for (Seat* seat : {&ann, &bob}) seat->clear();
        ann.says({{"type", type}, {"target", "Bob"}, {"message", "hi"}});
        EXPECT_EQ(newest_line(ann), "You are muted.") << type;
        EXPECT_TRUE(bob.heard("chat").empty()) << type;
    }
}

TEST_F(Social, AFloodEndsAfterTwentyLines) {
    make_friends(ann, bob);
    // The seats are cleared after the pause, so what the passing time itself brings is not
    // counted. The clock then stands still during the 400 packets, and no allowance grows back
    // meanwhile.
    const auto lines_after = [&](std::chrono::milliseconds pause) {
        table.pass(pause);
        for (Seat* seat : {&ann, &bob}) seat->clear();
        for (int i = 0; i < 100; ++i) {
            for (const char* type : {"chat", "emote", "whisper"}) {
                ann.says({{"type", type}, {"target", "Bob"}, {"message", "buy gold"}});
            }
            ann.says({{"type", "command"}, {"text", "/aura"}});
        }
        return bob.heard().size();
    };
    // Chat, emotes and whispers draw on one allowance; if each had 20 of its own, Bob would hear
    // far more.
    EXPECT_EQ(lines_after(0ms), 20U);
    EXPECT_EQ(newest_line(ann), "You talk too fast. Wait a moment.");
    EXPECT_EQ(ann.heard("chat").size(), 21U) << "her own lines, and that she is too fast once";
    // One second of silence gives two lines back, not the whole twenty.
    EXPECT_EQ(lines_after(1s), 2U);
    // Ann's flood takes nothing from what Bob may say.
    bob.says({{"type", "chat"}, {"message", "stop it"}});
    EXPECT_EQ(newest_line(ann), "stop it");
}

TEST_F(Social, ManyAccountsOfOneAddressAreOneCrowd) {
    std::vector<Seat*> crowd;
    // The letters from a to t make 20 accounts. Their seats are kept by pointer while others still
    // join, so the table has to leave them where they are.
    for (char letter = 'a'; letter <= 't'; ++letter) crowd.push_back(&table.join(std::string("Crowd") + letter));
    const auto moves_in = [&](Seat& seat) { table.server->sessions.find(seat.id)->ip = "10.0.0.1"; };
    for (Seat* seat : crowd) moves_in(*seat);
    const auto lines_heard = [&](int rounds, std::chrono::milliseconds pause) {
        bob.clear();
        for (int i = 0; i < rounds; ++i, table.pass(pause)) {
            for (Seat* seat : crowd) seat->says({{"type", "chat"}, {"message", "hi"}});
        }
        return bob.heard("chat").size();
    };
    // 15 rounds of 20 accounts make 300 lines within a minute, and all of them arrive.
    EXPECT_EQ(lines_heard(15, 4s), 300U) << "a school that chats";
    table.pass(20s);
    // 200 lines at one moment, of which 140 get through. An account says 10 of them, well within
    // the 20 it may say at once, so it is the shared address that holds back the other 60.
    EXPECT_EQ(lines_heard(10, 0ms), 140U);
    // Ann moves in after the address has used up its share, and her line still gets out.
    moves_in(ann);
    ann.says({{"type", "chat"}, {"message", "stop it"}});
    EXPECT_EQ(newest_line(bob), "stop it") << "who hasn't talked of late is heard whatever the neighbours do";

    // 3 asked, 20 askers and 2 kinds make 120, and none is lost although the address has just
    // spent its lines. An account asks six times here, fewer than the ten that one asker is
    // allowed.
    std::size_t requests = 0;
    for (Seat* asked : {&ann, &annabel, &bob}) {
        asked->clear();
        for (Seat* seat : crowd) {
            for (const char* type : {"friend_request", "party_invite"})
                seat->says({{"type", type}, {"target", asked->name}});
        }
        requests += asked->heard("friend_request").size() + asked->heard("party_invite_request").size();
    }
    EXPECT_EQ(requests, 120U) << "a school that makes friends";

    Listing potion;
    potion.item = {{"name", "Potion"}};
    // 5 rounds of 20 sellers make 100 announcements at one moment, of which 30 reach Bob.
    for (int round = 0; round < 5; ++round) {
        for (const Seat* seat : crowd) {
            announce_listing(*table.server, *table.server->players.find(seat->name), potion, table.now);
        }
    }
    table.settle();
    EXPECT_EQ(bob.heard("announce").size(), 30U);
}

TEST_F(Social, AnEndlessLineIsCut) {
    std::string message;
    // The letter takes two bytes in UTF-8, so this makes 60,000 bytes. The limit and substr both
    // count bytes: the 4000 that are kept are 2000 whole letters, and the cut splits none.
    for (int i = 0; i < 30'000; ++i) message += "ä";
    ann.says({{"type", "chat"}, {"message", message}});
    EXPECT_EQ(newest_line(bob), message.substr(0, 4000));
}

TEST_F(Social, FindsThePlayerWhoIsMeant) {
    // Capitals and outer blanks do not matter. The full name "ann" finds Ann and not Annabel, " an
    // " fits both and finds Ann, and "nab" shows that a piece from the middle is enough.
    for (const auto& [typed, name] : {std::pair{"ann", "Ann"}, {" an ", "Ann"}, {"nab", "Annabel"}, {"BOB", "Bob"}}) {
        const PlayerRecord* player = meant_player(*table.server, typed);
        ASSERT_NE(player, nullptr) << typed;
        EXPECT_EQ(player->name(), name) << typed;
    }
    EXPECT_EQ(meant_player(*table.server, " "), nullptr);
    EXPECT_EQ(display_name(*table.server, table.join("Dan").record()), "[MOD] Dan");
    // Her full name still counts while she is away: the search ends with nobody instead of going
    // on to a longer name that contains it.
    ann.leaves();
    EXPECT_EQ(meant_player(*table.server, "ann"), nullptr) << "what was meant for her is not for Annabel";
}

TEST_F(Social, FriendsAreMutualAndKept) {
    bob.says({{"type", "friend_accept"}, {"from", "Ann"}});
    EXPECT_TRUE(bob.heard("friend_list").empty()) << "befriended without a request";

    ann.says({{"type", "friend_request"}, {"target", "bob"}});
    EXPECT_EQ(bob.last("friend_request").at("from"), "Ann");
    // Of the 30 seconds 19.5 are left, which the answer rounds down to 19.
    table.pass(10'500ms);
    ann.says({{"type", "friend_request"}, {"target", "bob"}});
    EXPECT_EQ(newest_line(ann), "Friend request already sent. Try again in 19s.");
    table.pass(60s); // the request itself has no end
    bob.says({{"type", "friend_accept"}, {"from", "Ann"}});
    EXPECT_EQ(write_json(bob.last("friend_list").at("friends")), R"(["Ann"])");
    EXPECT_EQ(write_json(ann.last("friend_list").at("friends")), R"(["Bob"])");
    ann.says({{"type", "friend_request"}, {"target", "Bob"}});
    EXPECT_EQ(newest_line(ann), "Bob is already in your friends list.");

    for (Seat* seat : {&ann, &bob}) seat->leaves();
    // The new server can know the friendship only from what was saved.
    table.start();
    table.join("Ann");
    EXPECT_EQ(write_json(*table.server->players.find("Ann")->find("friends")), R"(["Bob"])");
}

TEST_F(Social, AfterANoOneMayAskAgainUntilItIsTooMuch) {
    struct Case {
        const char *ask, *reaches, *no, *yes, *sent, *repeated;
    };
    // Friend requests and party invites go through the same course; a row holds the packet types
    // and answers in which they differ.
    for (const Case& c : {Case{"friend_request", "friend_request", "friend_decline", "friend_accept",
                               "Friend request sent to Bob.", "Friend request already sent. Try again in 30s."},
                          Case{"party_invite", "party_invite_request", "party_invite_decline", "party_invite_accept",
                               "Invite sent to Bob.", "Invite already sent to Bob. (30s)"}}) {
        const auto asks = [&] {
            ann.says({{"type", c.ask}, {"target", "Bob"}});
            return newest_line(ann);
        };
        // Ann is named under both "from" and "to", so one helper fits the answers to either kind.
        const auto answers = [&](const char* answer) { bob.says({{"type", answer}, {"from", "Ann"}, {"to", "Ann"}}); };
        for (Seat* seat : {&ann, &bob}) seat->clear();
        // No time passes during these rounds. A repeated ask is held back for 30 seconds, but
        // Bob's no ends that wait, and so the next round can ask at once.
        for (int times = 0; times < 3; ++times) {
            EXPECT_EQ(asks(), c.sent);
            EXPECT_EQ(asks(), c.repeated);
            annabel.says({{"type", c.no}, {"from", "Ann"}, {"to", "Ann"}}); // whom nobody has asked
            // The second press finds no request any more: six presses, but three lines for Ann.
            for (int presses = 0; presses < 2; ++presses) answers(c.no);
            // A yes after the no comes too late for the same reason.
            answers(c.yes);
        }
        EXPECT_EQ(
            std::ranges::count(ann.heard("chat"), true,
                               [](const json::object& line) { return contains(write_json(line), "Bob declined"); }),
            3);
        EXPECT_EQ(ann.heard("friend_list").size() + ann.heard("party_update").size(), 0U) << "he has said no";
        EXPECT_EQ(asks(), "You have asked Bob three times. Try again in 60s.");
        EXPECT_EQ(bob.heard(c.reaches).size(), 3U);
        annabel.says({{"type", c.ask}, {"target", "Bob"}});
        EXPECT_EQ(bob.heard(c.reaches).size(), 4U) << "only Ann has to wait";

        // Somebody who has patience is always heard.
        table.pass(60s);
        // That is four asks, one more than was let through above. With 30 seconds between them
        // they do not add up to the long wait.
        for (int times = 0; times < 4; ++times, table.pass(30s)) EXPECT_EQ(asks(), c.sent) << times;
    }
}

TEST_F(Social, NobodyAsksEverybodyAtOnce) {
    // Twelve players are asked once each, so neither the 30 seconds nor the three asks for one
    // player play a part.
    std::vector<Seat*> crowd;
    for (char letter = 'a'; letter <= 'l'; ++letter) crowd.push_back(&table.join(std::string("Crowd") + letter));
    std::size_t asked = 0;
    for (Seat* seat : crowd) {
        // The kinds take turns as long as asks arrive, so the ten are five of each and share one
        // allowance. The last two are refused.
        ann.says({{"type", asked % 2 == 0 ? "party_invite" : "friend_request"}, {"target", seat->name}});
        asked += seat->heard("party_invite_request").size() + seat->heard("friend_request").size();
    }
    EXPECT_EQ(asked, 10U);
    EXPECT_EQ(newest_line(ann), "You ask too many players. Wait a moment.");
}

} // namespace
} // namespace qm
