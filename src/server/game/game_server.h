#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "base/files.h"
#include "base/random.h"
#include "characters/hair.h"
#include "server/common/moment.h"
#include "server/common/settings.h"
#include "server/common/workers.h"
#include "server/lines/download_queue.h"
#include "server/lines/move_streams.h"
#include "server/lines/outbox.h"
#include "server/lines/password_queue.h"
#include "server/lines/sessions.h"
#include "server/realm/auction_house.h"
#include "server/realm/awaited_list.h"
#include "server/realm/boss_cooldowns.h"
#include "server/realm/bot_bridge.h"
#include "server/realm/budgets.h"
#include "server/realm/doors.h"
#include "server/realm/fights.h"
#include "server/realm/monster_table.h"
#include "server/realm/move_state.h"
#include "server/realm/node_times.h"
#include "server/realm/parties.h"
#include "server/realm/player_sheets.h"
#include "server/realm/quest_board.h"
#include "server/realm/requests.h"
#include "server/realm/residents.h"
#include "server/realm/respec_locks.h"
#include "server/realm/staff.h"
#include "server/realm/top_lists.h"
#include "server/realm/weather.h"
#include "server/realm/winnings.h"
#include "server/realm/world_clock.h"
#include "server/realm/world_file.h"
#include "server/store/accounts.h"
#include "server/store/ban_list.h"
#include "server/store/folder_lock.h"
#include "server/store/json_files.h"
#include "server/store/map_grounds.h"
#include "server/store/player_store.h"
#include "server/store/player_table.h"
#include "server/store/record_rules.h"
#include "server/store/updates.h"

namespace qm {

// What the game needs of the loop that runs it. Tests give functions of their own, and need no socket.
struct Loop {
    std::function<void(std::function<void()>)> post; // from any thread: runs the function on the game's thread
    std::function<void(Tick)> wake;                  // asks for a call of `Reception::flush` no later than this
    std::function<Tick()> clock = tick_now;          // tells how long the game's work takes
};

// Where the server finds its files.
struct ServerFolders {
    fs::path program; // certificates, versions, the client build, psprites/
    fs::path root;    // players/, users.json, banned_ips.json, auctions.json, world.json
    fs::path data;    // the world's data: maps, characters of the towns
    fs::path malformed_log = "log.log";
};

// A character who was asked for by name.
struct Fetched {
    PlayerRecord* record = nullptr;
    bool unreadable = false; // then there is such a character, though no record of him for now
};

// The front of the game. It owns the parts, and does what changes several of them at once; the rules stand with the
// parts and in the packet handlers.
class GameServer {
public:
    GameServer(ServerSettings settings, ServerFolders folders, Loop loop, Moment now);
    ~GameServer();

    // Saves everybody and returns when it is on the disk. False when something could not be written.
    bool shut_down(Moment now);

    // Brings a record into order that a client has written to, or a fight. Thereby the fallen stand up with 1 hit
    // point, unless they are in mid-fight. Saving needs no call: each changed record is soon on the disk.
    void put_in_order(PlayerRecord& player, Moment now);
    // The last save of somebody who goes, with the time that he has played and what he has just won.
    void put_away(PlayerRecord& player, Moment now);
    // A player's report may tell of a victory. When its gold, bag and gear don't count, he gets his share of them anew.
    void confirm_winnings(PlayerRecord& player, const json::object& report, bool with_belongings);
    // Hands the store the records whose time has come.
    void save_changed(Tick now);
    // Changes a character whether he is online or not. `change` may come later, and gets nobody when there is no such
    // character.
    void change_player(const std::string& name, Moment now, std::function<void(PlayerRecord*)> change);
    // Changes two characters at once, who may be one; an empty name is nobody. What `change` does to them, and the
    // files that it writes, reach the disk together or not at all.
    void change_players(const std::string& first, const std::string& second, Moment now,
                        std::function<void(Fetched, Fetched)> change);
    // Runs the task when the event at hand, and those that wait, are over.
    void later(std::function<void()> task) { post_(std::move(task)); }

    // Tells somebody who has just come to another map of its doors, and where its people are.
    void describe_map(const PlayerRecord& player);

    // Hair styles may come and go while the server runs. However often somebody registers, the folder is read rarely.
    void look_for_hair(Tick now);

    // Ends the wait of a session that was put on hold: its next packet may come.
    void release(Session& session);
    // What a session was put on hold for has come: `answer` it, at its own expense, and release it. Whoever has gone
    // gets no answer.
    void answer_on_hold(SessionId id, const std::function<void(Session&)>& answer);
    // Comings, goings and faults that the community outside hears of: into the log, and to the bot.
    void tell_community(BotPath path, std::string_view text);
    // The "player_update" that tells of these fields, and nothing of where the player stands.
    json::object progress_update(const PlayerRecord& player, json::object fields) const;

    const std::function<Tick()> clock;
    const ServerSettings settings;
    const ServerFolders folders;
    const FolderLock lock;
    BotBridge bot;

    Workers workers;      // passwords, which come by way of their queue, and digests: one for each core
    Workers file_workers; // files, so that saving never waits for a password
    JsonFiles files;
    BanList bans;
    Accounts accounts;
    PlayerStore store;

    Sessions sessions;
    PasswordQueue passwords;
    DownloadQueue downloads;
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

    Fights fights;
    UnreportedWinnings unreported_winnings;
    MonsterTable monsters;
    BossCooldowns boss_cooldowns;

    Budgets budgets;
    std::vector<AwaitedList> awaited_lists; // the first one was asked for first
    PartyTable parties;
    Requests party_invitations, friend_requests;
    RespecLocks respec_locks;
    Doors doors;
    WorldClock world_clock;
    Weather weather;
    WorldFile world_file;
    Residents residents;
    NodeTimes node_cooldowns{30}, node_locks{1}; // nobody works at two at once
    PlayerSheets sheets;
    TopLists top_lists;
    QuestBoard quests;
    AuctionHouse auctions;

private:
    void hand_out_winnings(PlayerRecord& player);
    void renew_link_codes(const std::vector<std::string>& names, Moment now);

    std::function<void(std::function<void()>)> post_;
    Tick next_places_{}, next_hair_{};
};

} // namespace qm
