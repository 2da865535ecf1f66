// How players choose their looks: a sheet of their own, a skin, a familiar.
#pragma once

#include <functional>
#include <string>

#include "server/realm/player_sheets.h"

namespace qm {

class GameServer;
struct Request;
struct Session;

void handle_sprite_upload(const Request& request);
void handle_sprite_request(const Request& request);
void handle_select_skin(const Request& request);
void handle_select_familiar(const Request& request);

// Stores an accepted sheet and dresses its owner in it, online or not. `asker` is on hold until `done` has been called.
void apply_sheet(GameServer& server, Session& asker, const std::string& owner, PlayerSheets::Bytes sheet, Moment now,
                 std::function<void(bool worked)> done);

} // namespace qm
