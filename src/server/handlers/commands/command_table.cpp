#include "server/handlers/commands/command_table.h"

#include <algorithm>
#include <array>
#include <sstream>

#include "base/log.h"
#include "base/text.h"
#include "server/handlers/chat.h"
#include "server/handlers/commands/character.h"
#include "server/handlers/commands/command.h"
#include "server/handlers/commands/everybody.h"
#include "server/handlers/commands/order.h"
#include "server/handlers/commands/travel.h"
#include "server/handlers/commands/world.h"

namespace qm {
namespace {

enum Who { ALL, STAFF };
constexpr std::size_t ANY = SIZE_MAX;

struct Row {
    std::string_view name, other_name;
    std::size_t least, most; // words behind the name
    Who who;
    void (*run)(const Command&); // nullptr: the client does it
    std::string_view usage;      // what follows the name
    bool is_listed = true;       // by /help
};

void run_help(const Command& command);

// In the order of the help.
// clang-format off
constexpr std::array COMMANDS{
    Row{"help",            "",              0, ANY, ALL,   run_help,           ""},
    Row{"link",            "",              0, ANY, ALL,   run_link,           " [status|decline|allow]"},
    Row{"friend",          "",              1, ANY, ALL,   run_friend,         " <player>"},
    Row{"upload_sprite",   "",              0, ANY, ALL,   nullptr,            " <path_to_png>"},
    Row{"chattextcolor",   "textcolor",     0, ANY, ALL,   run_text_color,     " <r> <g> <b> | #RRGGBB | default"},
    Row{"chatbubblecolor", "bubblecolor",   0, ANY, ALL,   run_bubble_color,   " <r> <g> <b> | #RRGGBB | default"},
    Row{"whisper",         "",              2, ANY, ALL,   run_whisper,        " <player> <message>"},
    Row{"emote",           "",              1, ANY, ALL,   run_emote,          " <message>"},
    Row{"aura",            "",              0, ANY, ALL,   run_aura,           " [on|off] [yellow|blue|red|white]"},

    Row{"teleport",        "",              3, ANY, STAFF, run_teleport,       " <target> <x> <y> [map]"},
    Row{"goto",            "",              1, 1,   STAFF, run_goto,           " <player|npc>"},
    Row{"gotonpc",         "goto_npc",      1, ANY, STAFF, run_goto_npc,       " <name>"},
    Row{"findnpc",         "searchnpc",     1, ANY, STAFF, run_find_npc,       " <name>", false},
    Row{"reload_npcs",     "",              0, ANY, STAFF, run_reload_npcs,    "", false},
    Row{"bring",           "",              1, 1,   STAFF, run_bring,          " <player>"},
    Row{"kick",            "",              1, ANY, STAFF, run_kick,           " <player> [reason]"},
    Row{"season",          "",              1, ANY, STAFF, run_season,         " <winter|spring|summer|fall>"},
    Row{"seasontimer",     "",              1, ANY, STAFF, run_season_timer,   " <minutes>"},
    Row{"ban",             "",              2, ANY, STAFF, run_ban,            " <player> <reason>"},
    Row{"unban",           "",              1, 1,   STAFF, run_unban,          " <ip>"},
    Row{"mute",            "",              1, ANY, STAFF, run_mute,           " <player>"},
    Row{"unmute",          "",              1, 1,   STAFF, run_unmute,         " <player>"},
    Row{"invis",           "",              0, ANY, STAFF, run_invis,          ""},
    Row{"announce",        "",              1, ANY, STAFF, run_announce,       " <text>"},
    Row{"approve_sprite",  "approvesprite", 1, ANY, STAFF, run_approve_sprite, " <player>"},
    Row{"reject_sprite",   "rejectsprite",  1, ANY, STAFF, run_reject_sprite,  " <player>"},
    Row{"reload",          "",              0, ANY, STAFF, run_reload,         ""},
    Row{"give",            "",              2, ANY, STAFF, run_give,           " <player|me> <item_id or item name> [qty]"},
    Row{"take",            "",              2, ANY, STAFF, run_take,           " <player|me> <item_id or item name> [qty]"},
    Row{"setlevel",        "",              2, 2,   STAFF, run_set_level,      " <player> <level>"},
    Row{"setexp",          "",              2, 2,   STAFF, run_set_exp,        " <player> <exp>"},
    Row{"respec",          "",              0, ANY, STAFF, run_respec,         " [player]"},
    Row{"summonall",       "",              0, ANY, STAFF, run_summon_all,     ""},
    Row{"jail",            "",              1, ANY, STAFF, run_jail,           " <player>"},
    Row{"unjail",          "",              1, ANY, STAFF, run_unjail,         " <player>"},
    Row{"godmode",         "",              0, ANY, STAFF, run_godmode,        ""},
    Row{"encounter",       "",              0, ANY, STAFF, run_encounter,      ""},
};
// clang-format on

const Row* find_row(std::string_view name) {
    const auto* row = std::find_if(COMMANDS.begin(), COMMANDS.end(),
                                   [name](const Row& one) { return one.name == name || one.other_name == name; });
    return name.empty() || row == COMMANDS.end() ? nullptr : row;
}

void run_help(const Command& command) {
    const Who reader = command.server.staff.is_staff(command.session.player) ? STAFF : ALL;
    const auto tell = [&](const std::string& text) { reader == STAFF ? command.report(text) : command.say(text); };
    const auto list = [&](const Row& row) { tell(fmt::format("  /{}{}", row.name, row.usage)); };
    tell("Available commands:");
    for (const Row& row : COMMANDS) {
        if (row.is_listed && row.who == reader) list(row);
    }
    if (reader == ALL) return;
    for (const char* name : {"aura", "link"}) list(*find_row(name));
}

// The first character is the slash, and nobody looks at it.
std::vector<std::string> words_of(std::string_view text) {
    text = first_characters(text, LONGEST_MESSAGE);
    std::istringstream line(std::string(text.substr(first_characters(text, 1).size())));
    std::vector<std::string> words;
    for (std::string word; line >> word;) words.push_back(word);
    return words;
}

} // namespace

void handle_command(const Request& request) {
    Command command{request, words_of(text_or(request.packet, "text", ""))};
    std::string name;
    if (!command.words.empty()) {
        name = lower(command.words.front());
        command.words.erase(command.words.begin());
    }
    const Row* row = find_row(name);
    const bool fits = row && row->run && command.words.size() >= row->least && command.words.size() <= row->most;
    if (fits && row->who == ALL) return row->run(command);
    const std::string usage = row ? fmt::format("Usage: /{}{}", row->name, row->usage) : "";
    if (row && row->who == ALL) return command.say(usage);

    if (!request.server.staff.is_staff(request.session.player)) return command.say("Permission denied.");
    if (name.empty()) return;
    if (!fits) return command.report(row ? usage : "Unknown command: /" + name);
    log_line("[GM] {}: /{} {}", request.id(), name, command.rest());
    row->run(command);
}

} // namespace qm
