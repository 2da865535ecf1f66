#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "base/files.h"
#include "base/random.h"
#include "characters/hair.h"
#include "server/accounts.h"
#include "server/ban_list.h"
#include "server/doors.h"
#include "server/folder_lock.h"
#include "server/friends.h"
#include "server/json_files.h"
#include "server/map_grounds.h"
#include "server/moment.h"
#include "server/move_state.h"
#include "server/move_streams.h"
#include "server/outbox.h"
#include "server/parties.h"
#include "server/party_handlers.h"
#include "server/player_store.h"
#include "server/player_table.h"
#include "server/progress.h"
#include "server/record_rules.h"
#include "server/residents.h"
#include "server/sessions.h"
#include "server/settings.h"
#include "server/staff.h"
#include "server/updates.h"
#include "server/weather.h"
#include "server/workers.h"
#include "server/world_clock.h"

namespace qm {

// What the game needs of the loop that runs it. Tests give functions of their own, and need no socket.
struct Loop {
    std::function<void(std::function<void()>)> post; // from any thread: runs the function on the game's thread
    std::function<void(Tick)> wake;                  // asks for a call of `GameServer::flush` no later than this
};

// Where the server finds its files.
struct ServerFolders {
    fs::path program; // certificates, versions, the client build
    fs::path root;    // players/, users.json, banned_ips.json
    fs::path data;    // the world's data: maps, characters of the towns
    fs::path malformed_log = "log.log";
};

// The front of the game. It owns the parts, says what happens when somebody comes, speaks or leaves, and passes time
// on; the rules stand with the parts and in the packet handlers.
class GameServer {
public:
    GameServer(ServerSettings settings, ServerFolders folders, Loop loop, Moment now);
    ~GameServer();

    // Whether somebody from this address may connect.
    bool admits(std::string_view ip);
    // Somebody connected. Nobody when his address is banned.
    SessionId connected(std::unique_ptr<Channel> channel, std::string ip, std::string peer, Moment now);
    // One line from him, without its line feed. `complete` is false for what stands behind the last line feed when a
    // stream ends: that is no fault. A line that breaks the rules ends the connection.
    void received(SessionId id, std::string_view line, Moment now, bool complete = true);
    // Ends a connection that breaks the rules.
    void refuse(SessionId id, std::string_view reason);
    // He is gone, however that came: leaves his party, is saved, and the others hear of it.
    void disconnected(SessionId id, Moment now);
    // Whether his next line may be handled. When not, the channel is told as soon as it may.
    bool may_speak(SessionId id);

    // Everything that happens by itself; called about ten times a second.
    void update(Moment now);
    // Writes what waits to be sent.
    void flush(Tick now);
    // Saves everybody and returns when it is on the disk. False when something could not be written.
    bool shut_down(Moment now);

    // What a handler calls after it changed somebody: brings the record into order, whereby the fallen stand up with 1
    // hit point. Every changed record, this one included, is on the disk within a second.
    void save(PlayerRecord& player, Moment now);
    // Changes a character whether he is online or not. `change` may come later, and gets nobody when there is no such
    // character.
    void change_player(const std::string& name, Moment now, std::function<void(PlayerRecord*)> change);

    // To somebody who has just come to another map: its doors, and where its people are.
    void describe_map(const PlayerRecord& player);

    // Hair styles may come and go while the server runs.
    void look_for_hair();

    // Ends the wait of a session that was put on hold: its next packet may come.
    void release(Session& session);
    // Comings, goings and faults that the community outside hears of.
    void tell_community(std::string_view text);

    const ServerSettings settings;
    const ServerFolders folders;
    const FolderLock lock;

    Workers workers;      // passwords and digests: one for each core
    Workers file_workers; // files, so that saving never waits for a password
    JsonFiles files;
    BanList bans;
    Accounts accounts;
    PlayerStore store;

    Sessions sessions;
    PlayerTable players;
    Outbox outbox;
    MoveState moves;
    MoveStreams move_streams;

    Staff staff;
    HairStyles hair;
    MapGrounds maps;
    const RecordRules rules;
    Updates updates;
    Random random;

    PartyTable parties;
    PartyInvitations party_invitations;
    FriendRequests friend_requests;
    RespecLocks respec_locks;
    Doors doors;
    WorldClock world_clock;
    Weather weather;
    Residents residents;

private:
    void refill_allowances();
    void leave(Session& session, Moment now);
    void save_changed(Tick now);
    void log_network_figures(Tick now);

    Tick started_, next_second_{}, next_five_seconds_{}, next_figures_{}, next_places_{};
};

} // namespace qm
