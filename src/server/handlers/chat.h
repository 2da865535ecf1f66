// What players say to each other, and the lines in which the game speaks.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "base/json.h"

namespace qm {

class GameServer;
class PlayerRecord;
class Requests;
struct Request;

// A line goes to everybody, and one that is endless would fill up their connections.
inline constexpr std::size_t LONGEST_MESSAGE = 2000;

void handle_chat(const Request& request);
void handle_whisper(const Request& request);
void handle_emote(const Request& request);

// The two voices of the game: "[System]", and "Server", which answers what somebody typed.
json::object system_line(std::string_view message, std::string_view channel = "global");
json::object server_line(std::string_view message);
// "announce": the golden banner on every screen.
json::object announcement(std::string_view message, std::int64_t duration_ms);

// Whether the sender is muted: the others don't get to hear of what he says or does by a command. He has been told so.
bool is_muted(const Request& request);
bool talks_too_fast(const Request& request);
// Notes that the sender asks this player to be his friend or to join his party. When he has asked too much of late,
// returns why he can't.
std::string ask(const Request& request, Requests& requests, const std::string& player);

// "[GM] Ann": a name as others see it in the chat.
std::string display_name(const GameServer& server, const PlayerRecord& player);

// Whom somebody means by what he typed: the player of that name, or else the one with the shortest name that contains
// it. The whole name of an account means nobody else, or a whisper to Ann would reach Joanna when Ann has just left.
// nullptr: nobody who is online.
PlayerRecord* meant_player(const GameServer& server, std::string_view typed);

} // namespace qm
