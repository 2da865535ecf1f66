// Slash commands, of players and of the staff.
#include "characters/stored_bag.h"
#include "server/staffed_table.h"

namespace qm {
namespace {

using testing::EndsWith;
using testing::StartsWith;

// Plays slash commands at a simulated table and checks what each side gets to see. A seat types a
// line, the server answers, and the answer is compared as text; other checks look at the packets
// that reach the other seats, at a player's record in memory, or at his file on disk. Time moves
// when a test lets it pass, so a check of a file comes after such a pass or a restart. Ann and
// Annabel are players, Gia and Moe are staff. Since "Ann" is contained in "Annabel", many cases
// also settle who is meant by a name.
struct Commands : StaffedTable {
    // The answer is compared whole. Where several lines come back, they are joined by " | ", and
    // lines meant for staff begin with "[GM]".
    struct Case {
        std::string typed, answer;
    };
    // The cases run in order at the same table, so a later one may build on what an earlier one
    // changed. A failed case is reported with the line typed and the rest still run.
    static void play(Seat& seat, std::initializer_list<Case> cases) {
        for (const Case& c : cases) EXPECT_EQ(types(seat, c.typed), c.answer) << c.typed;
    }
    // Call this before any command that names a map or an NPC. The maps are 20 by 10, so valid
    // tiles run from 0,0 to 19,9.
    void give_the_world_maps_and_people() {
        fs::create_directories(table.folder / "data/maps");
        for (const std::string map : {"wendlemoor", "cave", "jail"}) {
            write_atomically(table.folder / "data/maps" / (map + ".json"), R"({"width": 20, "height": 10})");
        }
        // The maps are picked up as time passes, whereas the NPC file written next is read at once
        // by /reload_npcs.
        table.pass(6s);
        write_atomically(table.folder / "data/npcs.json", R"([
            {"name": "Old Tam", "map": "cave", "x": 1, "y": 1}, {"name": "Tamsin Reed", "map": "cave", "x": 2, "y": 2},
            {"name": "Tamara the Tall", "map": "wendlemoor", "x": 3, "y": 3}])");
        EXPECT_EQ(types(gia, "/reload_npcs"), "[GM] NPC index reloaded.");
    }
    // Reads the file, not the record in memory. A change made in the game shows here once the
    // server has saved it, so let time pass first. The result is a copy that the caller may alter
    // and write back.
    json::object stored(const std::string& name) {
        return read_json_file(table.folder / "players" / (name + ".json"))->as_object();
    }
};

// The claims are tried in two ways: once as a report about herself, and then inside each command
// packet. Neither may open a staff command.
TEST_F(Commands, NoPlayerIsStaffWhateverHeClaims) {
    const json::object claims{{"is_gm", true},   {"is_mod", true},    {"staff_role", "gm"},
                              {"godmode", true}, {"username", "Gia"}, {"player_id", "Gia"}};
    ann.says({{"type", "player_update"}, {"player_id", "Gia"}, {"data", claims}});
    const std::string names =
        "teleport goto gotonpc goto_npc reload_npcs findnpc searchnpc bring kick season seasontimer ban unban mute "
        "unmute invis announce approve_sprite approvesprite reject_sprite rejectsprite reload give take setlevel "
        "setexp respec summonall jail unjail godmode encounter";
    for (const std::string& name : split(names, ' ')) {
        bool known_to_staff = false;
        // Four shapes of arguments, because a refusal has to come before the arguments are looked
        // at. Otherwise a player would read a usage line for some of them.
        for (const char* words : {"", " Nobody", " Nobody 1", " Nobody 1 1"}) {
            json::object packet = claims;
            packet["type"] = "command";
            // Ann types the name in capitals and Moe in small letters, so a change of case doesn't
            // get round the refusal either.
            packet["text"] = "/" + upper(name) + words;
            ann.clear();
            gia.clear();
            ann.says(packet);
            EXPECT_EQ(reads(ann), "Permission denied.") << name << words;
            EXPECT_TRUE(gia.heard().empty()) << name << words;
            // Guards the list above against names that no longer exist. One of the four shapes is
            // enough, and a usage line or an error counts as known, too.
            known_to_staff |= !contains(types(moe, "/" + name + words), "Unknown command");
        }
        EXPECT_TRUE(known_to_staff) << name;
    }
    // A command short of arguments answers with its usage, a lone slash with nothing, and an
    // unknown word is named in the answer.
    play(gia, {{"/teleport Ann 5", "[GM] Usage: /teleport <target> <x> <y> [map]"},
               {"/", ""},
               {"/ban Ann", "[GM] Usage: /ban <player> <reason>"},
               {"/dance", "[GM] Unknown command: /dance"}});
}

TEST_F(Commands, HelpListsWhatTheReaderMayUse) {
    // Moe's line begins with an x in place of the slash and still brings the list of commands.
    const std::string player = types(ann, "/help"), staff = types(moe, "xhelp");
    EXPECT_THAT(player,
                StartsWith("Available commands: |   /help |   /link [status|decline|allow] |   /friend <player>"));
    EXPECT_FALSE(contains(player, "/kick"));
    EXPECT_THAT(staff, StartsWith("[GM] Available commands: | [GM]   /teleport <target> <x> <y> [map] |"));
    EXPECT_THAT(staff, EndsWith("/encounter | [GM]   /aura [on|off] [yellow|blue|red|white] | [GM]   /link "
                                "[status|decline|allow]"));
}

TEST_F(Commands, APlayerChoosesColoursAndAura) {
    // The usage names /chattextcolor even when the player has typed the shorter /textcolor.
    const std::string usage = "Usage: /chattextcolor <r> <g> <b> | #RRGGBB | default. ";
    const std::string invalid = usage + "Invalid color. Use <r> <g> <b> (0-255), #RRGGBB, or 'default'.";
    // #FF8800 is read in pairs: FF is 255, 88 is 136 and 00 is 0. Numbers out of range are
    // clamped, so 300 becomes 255 and -5 becomes 0, and the fourth number is dropped. A bad aura
    // colour changes nothing: after "off purple" the aura is still on, so the bare /aura that
    // follows switches it off and keeps red.
    play(ann, {{"/chattextcolor #FF8800", "Chat text color set to rgb(255, 136, 0)."},
               {"/textcolor OFF", "Chat text color set to default."},
               {"/bubblecolor 300 -5 7 9", "Chat bubble color set to rgb(255, 0, 7)."},
               {"/textcolor", usage + "Expected <r> <g> <b>, #RRGGBB, or 'default'."},
               {"/textcolor 12 34", invalid},
               {"/textcolor -12345", invalid},
               {"/textcolor nan inf 1", invalid},
               {"/aura", "Aura ENABLED (yellow)."},
               {"/aura RED", "Aura ENABLED (red)."},
               {"/aura off purple", "Usage: /aura [on|off] [yellow|blue|red|white]"},
               {"/aura", "Aura DISABLED (red)."}});
    const std::vector<json::object> seen = annabel.heard("player_update");
    // Three changes of colour and three of the aura; the refused lines send nothing to the others.
    // The check has to stop the test on failure, since the lines below use the positions.
    ASSERT_EQ(seen.size(), 6U);
    // The third update is that of the bubble. It carries both colours, with null for the text
    // colour that was set back to default.
    EXPECT_EQ(seen[2].at("data"), parse_json(R"({"chat_text_color": null, "chat_bubble_color": [255, 0, 7],
                                                 "progress_only": true, "map_epoch": 1})"));
    EXPECT_EQ(seen[4].at("data").at("aura_style"), "red");

    // A report that left before the news came.
    ann.says({{"type", "player_update"},
              {"data", {{"progress_only", true}, {"changes_seen", 0}, {"chat_bubble_color", nullptr}}}});
    // With changes_seen at 0 the report hasn't taken in the new colour, so its null must not wipe
    // it out.
    EXPECT_EQ(ann.record().fields().at("chat_bubble_color"), parse_json("[255, 0, 7]"));
}

TEST_F(Commands, TheMutedCannotTalkThroughThem) {
    // A whisper to somebody who isn't a friend yet is refused, which is why the friend request
    // comes before the next whisper. The emote's run of spaces shrinks to one.
    play(ann, {{"/whisper moe", "Usage: /whisper <player> <message>"},
               {"/w moe psst", "Permission denied."},
               {"/upload_sprite", "Usage: /upload_sprite <path_to_png>"},
               {"/friend moe", "Friend request sent to Moe."},
               {"/emote waves   twice", "-waves twice-"}});
    moe.says({{"type", "friend_accept"}, {"from", "Ann"}});
    play(ann, {{"/whisper moe psst you", "[Whisper to [MOD] Moe] psst you"}});
    // "nab" is an error here, although /jail accepts the same part of a name for Annabel.
    play(moe, {{"/mute Ann for spam", "[GM] Ann has been muted."}, {"/mute nab", "error"}});
    play(ann, {{"/whisper moe psst", "You are muted."}, {"/emote waves", "You are muted."}});
    play(moe, {{"/unmute Ann", "[GM] Ann has been unmuted."}});
    // An overlong text must not be passed on at full length: of 100,000 letters fewer than 2,000
    // characters may come back.
    EXPECT_LT(types(ann, "/emote " + std::string(100'000, 'a')).size(), 2000U);
}

TEST_F(Commands, WhoIsThrownOutReadsWhy) {
    // She stops reading before she is kicked, so the reason has to wait for her.
    ann.hangs();
    play(gia, {{"/kick Ann too loud", "[GM] Ann has been kicked."}, {"/kick Zoe", "[GM] Player 'Zoe' not found."}});
    ann.says({{"type", "chat"}, {"message", "one more"}});
    // What she says after the kick must not reach the game, even though she hasn't read of it yet.
    EXPECT_EQ(reads(gia), "");
    // From here she reads again, and the reason must still arrive before the connection is closed.
    ann.reads();
    EXPECT_EQ(reads(ann), "You have been kicked: too loud");
    EXPECT_TRUE(ann.closed());

    annabel.hangs(); // which doesn't keep her in the game
    types(gia, "/kick Annabel");
    // The server waits a moment for a reader, but not for ever: after four seconds the connection
    // is closed although she has read nothing.
    table.pass(4s);
    EXPECT_TRUE(annabel.closed());
}

TEST_F(Commands, ABanLastsUntilItIsLifted) {
    annabel.leaves();
    // A ban goes by address, so Annabel has to come from another machine. Ann sits at the server's
    // own, where a ban turns into a kick.
    Seat& far = table.connect("10.0.0.7");
    far.says({{"type", "login"}, {"username", "Annabel"}, {"password", "secret"}, {"version", "1.0"}});
    play(moe, {{"/ban Annabel sells gold", "[GM] Annabel has been banned (10.0.0.7)."},
               {"/ban Zoe why", "[GM] Could not ban 'Zoe'."},
               {"/ban Ann why", "[GM] Ann has only been kicked: he plays on the server's own machine."}});
    EXPECT_EQ(reads(far), "You have been banned: sells gold");
    EXPECT_EQ(reads(ann), "You have been kicked: why");
    EXPECT_TRUE(far.closed() && ann.closed());
    // A new start shows that the ban is kept on disk and not just in memory.
    table.start();
    EXPECT_FALSE(table.connect("10.0.0.7").id);
    play(table.join("Gia"), {{"/unban 10.0.0.7", "[GM] Unbanned IP 10.0.0.7."},
                             {"/unban 127.0.0.1", "[GM] IP 127.0.0.1 not found in ban list."}});
    // The lifting of the ban has to outlast a restart as well.
    table.start();
    EXPECT_TRUE(table.connect("10.0.0.7").id);
}

TEST_F(Commands, TheStaffMovesPeople) {
    give_the_world_maps_and_people();
    // The tile 99,-3 is clamped to the map's edge, 19,0, while an unknown map or a fraction is an
    // error. For "tam", a name that begins with it goes before one that merely contains it: Tamsin
    // Reed is chosen although Old Tam stands first in the file. /findnpc lists all three in the
    // file's order.
    play(gia, {{"/teleport Ann 99 -3 cave", "[GM] Teleported Ann to 19,0 (data/maps/cave.json)."},
               {"/teleport Ann 1 1 nowhere", "error"},
               {"/teleport Ann 1.5 1", "error"},
               {"/teleport Zoe 1 1", ""},
               {"/goto Ann", "[GM] Teleported to Ann (19,0 on data/maps/cave.json)."},
               {"/goto tam", "[GM] Teleported to NPC 'Tamsin Reed' (2,2 on data/maps/cave.json)."},
               {"/goto Zoe", "[GM] Target 'Zoe' not found (player or NPC)."},
               {"/gotonpc the tall", "[GM] Teleported to NPC 'Tamara the Tall' (3,3 on data/maps/wendlemoor.json)."},
               {"/findnpc TAM", "[GM] Matches: Old Tam, Tamsin Reed, Tamara the Tall"},
               {"/findnpc Zoe", "[GM] Matches: (none)"}});
    ann.clear();
    // The epoch has to be taken before /bring, which begins a new one.
    const std::int64_t old_epoch = table.server->moves.epoch("Ann");
    play(gia, {{"/bring Ann", "[GM] Brought Ann to your location (3,3 on data/maps/wendlemoor.json)."}});
    EXPECT_EQ(ann.heard("teleport").size(), 1U);
    // The others get the same packet as the one who is moved, so that they see her in the new
    // place.
    EXPECT_EQ(moe.last("teleport"), ann.last("teleport"));
    // A step sent before the teleport arrived still carries the old epoch. It is dropped, and she
    // stays at x 3 where it would have led her to 4.
    ann.says({{"type", "move"}, {"dx", 1}, {"map_epoch", old_epoch}});
    EXPECT_EQ(ann.record().x(), 3);
    // Three are Ann, Annabel and Moe; Gia doesn't count herself.
    play(gia, {{"/summonall", "[GM] Summoned 3 player(s) to your tile (3,3) on data/maps/wendlemoor.json."}});
    EXPECT_EQ(annabel.record().y(), 3);
}

TEST_F(Commands, TheJailHoldsOneWithoutHisParty) {
    // The party is made first, so that the jail has something to take her out of.
    ann.says({{"type", "party_invite"}, {"target", "Annabel"}});
    annabel.says({{"type", "party_invite_accept"}, {"to", "Ann"}});
    play(gia, {{"/jail nab", "[GM] JAILED Annabel to (4,4) on data/maps/jail.json."}});
    EXPECT_THAT(reads(annabel), EndsWith("[GM] You have been JAILED by a GM."));
    EXPECT_EQ(table.server->parties.leader_of("Annabel"), "");
    // Her own report can't carry her out of the jail.
    annabel.says({{"type", "player_update"}, {"data", {{"map", "cave"}, {"x", 1}, {"y", 1}}}});
    EXPECT_EQ(annabel.record().map_key(), "jail");
    // One fewer than with nobody in jail: a summons passes over the prisoner.
    play(gia, {{"/summonall", "[GM] Summoned 2 player(s) to your tile (12,6) on data/maps/wendlemoor.json."}});
    EXPECT_EQ(annabel.record().map_key(), "jail");
    play(gia, {{"/unjail Annabel", "[GM] UNJAILED Annabel to (12,6) on data/maps/wendlemoor.json."}});
    EXPECT_FALSE(annabel.record().flag("jailed"));
}

// Who is meant has just left, and somebody else's name contains his.
TEST_F(Commands, NobodySuffersInThePlaceOfAnother) {
    // The potion gives her something to lose; without it, "/take Ann Potion" would leave her
    // record unchanged even if it had picked the wrong person.
    play(gia, {{"/give Annabel Potion 2", "[GM] Gave 2 x Potion to Annabel."}});
    ann.leaves();
    table.pass(1s);
    annabel.clear();
    // A copy, so it keeps the state from before the first deed.
    const json::object before = annabel.record().fields();
    for (const char* deed : {"teleport Ann 1 1", "bring Ann", "kick Ann", "ban Ann why", "mute Ann", "take Ann Potion",
                             "setlevel Ann 1", "setexp Ann 1", "respec Ann", "jail Ann", "unjail Ann"}) {
        types(gia, std::string("/") + deed);
        // Neither a message nor a closed connection nor, below, a changed record may show that a
        // command meant for Ann has fallen on Annabel.
        EXPECT_TRUE(annabel.heard().empty() && !annabel.closed()) << deed;
        EXPECT_EQ(annabel.record().fields(), before) << deed;
    }
    play(gia, {{"/jail Ann", "[GM] Player 'Ann' not found."}});
}

TEST_F(Commands, TheStaffTurnsTheSeason) {
    // A number that is no number brings the usage, while one that is too large is cut to 100000000
    // minutes.
    play(gia, {{"/season monsoon", "[GM] Invalid season. Choose one of: winter, spring, summer, fall"},
               {"/seasontimer nan", "[GM] Usage: /seasontimer <minutes>"},
               {"/seasontimer -1", "[GM] Season timer must be > 0 minutes."},
               {"/seasontimer 1e300", "[GM] Season timer set to change in ~100000000m"},
               {"/season SUMMER", "[GM] Season set to Summer"}});
    EXPECT_EQ(ann.last("weather_state").at("season"), "summer");
    // One teleport for each of the four at the table.
    EXPECT_EQ(ann.heard("teleport").size(), 4U);
    // A step with the new epoch counts, so she goes from x 12 to 13.
    ann.says({{"type", "move"}, {"dx", 1}, {"map_epoch", table.server->moves.epoch("Ann")}});
    EXPECT_EQ(ann.record().x(), 13);

    // 0.05 minutes are three seconds, shown as 0 minutes, so the four seconds passed below are
    // enough to bring on fall.
    play(gia, {{"/seasontimer 0.05", "[GM] Season timer set to change in ~0m"}, {"/announce Fall  is near", ""}});
    EXPECT_EQ(ann.last("announce").at("message"), "Fall is near");
    table.pass(4s);
    EXPECT_EQ(ann.last("weather_state").at("season"), "fall");
}

TEST_F(Commands, WhatTheStaffGivesOutlivesACrossingReport) {
    // A number at the end is the quantity and the words before it are the item; without a number
    // it is one. An item is found by its id or by its name, with or without the space. Ann gets 4
    // and loses 1, as taking 5 is refused altogether and not cut to what she has.
    play(gia, {{"/give me 3", "[GM] Usage: /give <player> <item_id or item name> [qty]"},
               {"/give Ann Potion 0", "[GM] Quantity must be greater than 0."},
               {"/give Zoe Potion", "[GM] Player 'Zoe' not found."},
               {"/give Ann Moon Cheese", "[GM] Unknown item 'Moon Cheese'."},
               {"/give SELF iron_ore", "[GM] Gave 1 x Iron Ore to Gia."},
               {"/give Ann iron ore 4", "[GM] Gave 4 x Iron Ore to Ann."},
               {"/take Ann Iron Ore 5", "[GM] Ann does not have 5 x Iron Ore."},
               {"/take an ironore", "[GM] Removed 1 x Iron Ore from Ann."},
               {"/setlevel Ann many", "error"},
               {"/setlevel Annabel -4", "[GM] Set Annabel's level to 1."},
               {"/setlevel Ann 3", "[GM] Set Ann's level to 3."},
               {"/setexp Ann 50", "[GM] Set Ann's EXP to 50."}});
    EXPECT_EQ(reads(ann), "[GM] You received 4 x Iron Ore. | [GM] 1 x Iron Ore was removed by staff.");
    // Sent as if it had crossed with the gifts: it has seen none of the changes and still shows an
    // empty bag and level 1. None of that may replace what the staff has set.
    ann.writes(R"({"type":"player_update","data":{"progress_only":true,"changes_seen":0,"inventory":[],"level":1,)"
               R"("exp":0,"total_exp":0}})");
    table.pass(1s);
    const json::object record = stored("Ann");
    EXPECT_EQ(count_in_bag(record.at("inventory").as_array(), "Iron Ore"), 3);
    EXPECT_EQ(record.at("level"), 3);
    // The total exceeds the 50 set by /setexp because it also counts the levels below the third.
    EXPECT_EQ(record.at("total_exp"), 370);
}

TEST_F(Commands, ALevelIsAsGoodAsOneThatWasEarned) {
    const json::object chain{
        {"name", "Chain"}, {"type", "armor"}, {"effect", 0}, {"slot", "chest"}, {"bonus", {{"DEF", 3}}}};
    // Her DEF of 8 is 5 of her own and 3 from the chain she wears, so it must come out as 8 at
    // every level below.
    ann.says({{"type", "player_update"},
              {"data", {{"jobclass", "Cleric"}, {"chest", chain}, {"stats", {{"DEF", 8}, {"INT", 5}}}}}});
    const auto strength = [&] { return numbers_of(ann.record().find("stats")->as_object()); };
    // Setting the same level twice must not add the points twice.
    for (int times = 0; times < 2; ++times) {
        play(gia, {{"/setlevel Ann 25", "[GM] Set Ann's level to 25."}});
        // Half a point with each level, and those of her class: two with each above the tenth.
        const Tally grown{{"STR", 17}, {"INT", 17 + 24 + 15}, {"SPD", 17}, {"LCK", 17}, {"DEF", 8}, {"MDEF", 5}};
        EXPECT_EQ(strength(), grown);
        EXPECT_GT(ann.record().hp(), 150);
    }
    play(gia, {{"/setlevel Ann 1", "[GM] Set Ann's level to 1."}});
    // Going down takes the points away again, back to the 5 she began with.
    EXPECT_EQ(strength(), (Tally{{"STR", 5}, {"INT", 5}, {"SPD", 5}, {"LCK", 5}, {"DEF", 8}, {"MDEF", 5}}));
    const Tick begun = tick_now();
    // An absurd level must not hold up the server for everybody else.
    types(gia, "/setlevel Ann 1000000");
    EXPECT_LT(tick_now() - begun, 100ms);
}

TEST_F(Commands, ARespecIsNotUndoneByTheOldTree) {
    const json::object tree{{"progress_only", true},
                            {"level", 5},
                            {"skill_points_total", 7},
                            {"skill_tree_ranks", json::object{{"Rim Knock", 1}}}};
    ann.says({{"type", "player_update"}, {"data", tree}});
    // The rank must have been accepted first, or the empty tree at the end would prove nothing.
    ASSERT_NE(ann.record().fields().at("skill_tree_ranks"), json::object());
    ann.clear();
    // "an" is taken for Ann, not Annabel, and without a name the command is for the one who types
    // it.
    play(gia, {{"/respec an", "[GM] Skill tree reset for Ann. Total SP: 7."},
               {"/respec", "[GM] Skill tree reset for Gia. Total SP: 1."}});
    EXPECT_EQ(ann.last("player_update").at("data").at("skill_points_available"), 7);
    // The same report comes once more, as from a game that still holds the old tree. The rank must
    // not return with it.
    ann.says({{"type", "player_update"}, {"data", tree}});
    EXPECT_EQ(ann.record().fields().at("skill_tree_ranks"), json::object());
}

TEST_F(Commands, TheStaffsPowersEndWithItsOffice) {
    play(gia, {{"/invis", "Gia is now invisible. | [GM] You are now invisible."},
               {"/godmode", "[GM] GODMODE ENABLED."},
               {"/encounter", "[GM] Random encounters DISABLED for you."}});
    EXPECT_EQ(ann.last("player_update").at("data").at("godmode"), true);
    // Puts the powers straight into Ann's record, as if she had once been on the staff. On coming
    // back Gia keeps hers, and Ann loses them.
    for (const char* power : {"invis", "godmode"}) ann.record().set(power, true);
    gia.leaves();
    ann.leaves();
    const PlayerRecord &still = table.join("Gia").record(), &no_longer = table.join("Ann").record();
    EXPECT_TRUE(still.flag("invis") && still.flag("godmode"));
    EXPECT_FALSE(no_longer.flag("invis") || no_longer.flag("godmode"));
}

// ---- The link to the community chat ---------------------------------------------------------------------------------

struct AccountLink : Commands {
    // Whether Ann is reminded when she comes again after so long.
    bool is_reminded_after(std::chrono::hours time) {
        // She leaves before the clock is moved, so the time counts as absence. Each return is a
        // new connection, which is why seat is set anew.
        seat->leaves();
        table.now = table.now + time;
        seat = &table.connect();
        seat->says({{"type", "login"}, {"username", "Ann"}, {"password", "secret"}, {"version", "1.0"}});
        return contains(reads(*seat), "Use /link to get your UUID.");
    }
    // Changes one field in the file behind the server's back and leaves the others as they were
    // last saved. Let the server save first, or the record read here is out of date.
    void bot_writes(const std::string& key, const json::value& value) {
        json::object record = stored("Ann");
        record[key] = value;
        write_atomically(table.folder / "players/Ann.json", write_json(record));
    }
    // Ann's present connection. Once is_reminded_after has run, use this one, as the seat in ann
    // has left.
    Seat* seat = &ann;
};

TEST_F(AccountLink, RemindsTwiceADayUntilDeclined) {
    // Without having asked for a code she isn't reminded at all.
    EXPECT_FALSE(is_reminded_after(0h));
    const std::string code = types(*seat, "/link");
    EXPECT_THAT(code, StartsWith("Your link UUID: " + text_or(stored("Ann"), "uuid", "?")));
    EXPECT_TRUE(is_reminded_after(0h));
    EXPECT_FALSE(is_reminded_after(11h));
    // The 11 hours before and this one make 12 since the last reminder. The login in between,
    // which brought none, didn't start the count again.
    EXPECT_TRUE(is_reminded_after(1h));
    EXPECT_EQ(types(*seat, "/link"), code);
    types(*seat, "/link Opt-Out");
    EXPECT_FALSE(is_reminded_after(24h));
    types(*seat, "/link allow");
    EXPECT_TRUE(is_reminded_after(0h));
}

TEST_F(AccountLink, EachHasHisOwnCode) {
    const auto code_of = [&](const std::string& name) { return text_or(stored(name), "uuid", ""); };
    EXPECT_NE(code_of("Ann"), code_of("Annabel"));

    // As earlier servers have left them.
    for (Seat* one : {&ann, &annabel, &gia, &moe}) one->leaves();
    const std::string shared(32, 'a'), own = code_of("Moe");
    for (const char* name : {"Ann", "Annabel", "Gia"}) {
        json::object record = stored(name);
        record["uuid"] = shared;
        // Gia alone is linked already, so she must keep the shared code, while Ann and Annabel
        // need new ones.
        record["discord_user_id"] = name == std::string("Gia") ? "1234" : "";
        write_atomically(table.folder / "players" / fmt::format("{}.json", name), write_json(record));
    }
    table.start();
    table.settle();
    EXPECT_EQ(code_of("Gia"), shared) << "the bot has found her by it";
    EXPECT_EQ(code_of("Moe"), own);
    // Four different codes in the set mean that no two players share one any longer.
    EXPECT_EQ((std::set{shared, own, code_of("Ann"), code_of("Annabel")}.size()), 4U);
}

TEST_F(AccountLink, WhatTheBotWritesSurvivesTheNextSave) {
    types(ann, "/link");
    table.pass(1s);
    // An account of "0" counts as none, so the reminder still comes.
    bot_writes("discord_user_id", "0");
    EXPECT_TRUE(is_reminded_after(0h));
    table.pass(1s);

    bot_writes("discord_snowflake", 4711);
    // Gold belongs to the server's side of the record: on the next save her 77 wins over the 1 in
    // the file, while the link written beside it stays.
    bot_writes("gold", 1);
    seat->says({{"type", "player_update"}, {"data", {{"progress_only", true}, {"gold", 77}}}});
    table.pass(1s);
    EXPECT_FALSE(is_reminded_after(24h));
    EXPECT_EQ(stored("Ann").at("gold"), 77);
    EXPECT_EQ(types(*seat, "/link status"),
              "Discord link status: linked=True reminders_pending=False reminders_declined=False.");
}

} // namespace
} // namespace qm
