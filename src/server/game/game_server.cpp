#include "server/game/game_server.h"

#include <thread>

#include "base/assets.h"
#include "base/log.h"
#include "base/text.h"
#include "server/game/numbered_change.h"
#include "server/game/work.h"
#include "server/realm/experience.h"
#include "server/store/account_link.h"

namespace qm {
namespace {

// With the time that the writing takes, nobody loses more than his last second, or with a very full bag his last few.
// Where he stood may be older: one walker alone would keep the disk busy, and wear out the card of a small server.
constexpr auto SAVE_EVERY = std::chrono::milliseconds(500);
constexpr std::size_t SAVED_IN_A_MILLISECOND = 25; // bytes of one player, and no more
constexpr auto PLACES_EVERY = std::chrono::seconds(10);
constexpr auto HAIR_EVERY = std::chrono::seconds(5);
constexpr unsigned FILE_THREADS = 4;

std::chrono::milliseconds pause_after(std::size_t saved_bytes) {
    return std::max<std::chrono::milliseconds>(SAVE_EVERY,
                                               std::chrono::milliseconds(saved_bytes / SAVED_IN_A_MILLISECOND));
}

std::vector<std::string> hair_pictures(const fs::path& data) { return Assets(data).list("tiles/player/hair"); }

void add_belongings(PlayerChange& change, const Winnings& winnings) {
    change.gold = winnings.gold;
    for (const json::value& item : winnings.loot) change.items.push_back({item.as_object(), 1});
}

} // namespace

GameServer::GameServer(ServerSettings chosen, ServerFolders places, Loop loop, Moment now)
    : clock(loop.clock),
      settings(std::move(chosen)),
      folders(std::move(places)),
      lock(folders.root),
      bot(settings.bot_bridge_url),
      workers(std::thread::hardware_concurrency(), loop.post),
      file_workers(FILE_THREADS, loop.post),
      files(folders.root, file_workers),
      bans(folders.root / "banned_ips.json", folders.malformed_log, files),
      accounts(folders.root / "users.json", files),
      store(folders.root, files, file_workers),
      passwords(workers),
      outbox(sessions, players, settings, loop.wake),
      move_streams(sessions, players, outbox, settings, now.tick, loop.wake),
      staff(settings),
      hair(hair_pictures(folders.data)),
      maps(folders.data / "maps", [this](std::string_view warning) { tell_community(BotPath::game_log, warning); }),
      rules{hair, maps},
      updates(settings, folders.program, workers),
      fights(loop.wake),
      monsters(folders.data / "monsters.json"),
      doors(outbox),
      world_clock(now.tick),
      weather(random, now),
      world_file(folders.root / "world.json", files),
      residents(folders.data / "npcs.json", maps, doors, outbox, random, now),
      sheets(folders.program / "psprites", file_workers),
      top_lists(folders.root / "players", staff, file_workers),
      quests(players, settings.premium_exp_multiplier, now),
      auctions(folders.root / "auctions.json", files, now),
      post_(loop.post) {
    world_file.recall(world_clock, weather, now.tick);
    store.on_save = [this](const PlayerRecord& record) { top_lists.renew(record); };
    file_workers.run([records = folders.root / "players"] { return who_shares_a_code(records); },
                     [this, now](const std::vector<std::string>& names) { renew_link_codes(names, now); });
    log_line("[NET][INIT] server_drives_followers={}", settings.server_drives_followers ? "True" : "False");
    log_line("[INIT] {} accounts, characters in {}", accounts.size(), (folders.root / "players").string());
    for (const std::string& name : staff.names()) {
        if (accounts.taken(name)) continue;
        log_line(
            "[STAFF][WARN] '{}' is listed as staff and has no account. Only a game that runs on this machine can "
            "register the name.",
            escape_control(name));
    }
    const std::string map_folder = (folders.data / "maps").string();
    if (const std::size_t count = maps.count(now.tick); count > 0) {
        log_line("[INIT] {} maps in {}", count, map_folder);
    } else {
        log_line("[INIT][WARN] There are no maps in {}: each counts as 50 by 50 tiles.", map_folder);
    }
    const fs::path monster_file = folders.data / "monsters.json";
    if (std::error_code missing; !fs::exists(monster_file, missing)) {
        log_line("[INIT][WARN] There is no {}: no victory brings anything.", monster_file.string());
    }
}

GameServer::~GameServer() = default;

void GameServer::renew_link_codes(const std::vector<std::string>& names, Moment now) {
    for (const std::string& name : names) {
        log_line("[LINK] {} shared a link code with others, and gets his own", name);
        change_player(name, now, [](PlayerRecord* player) {
            if (player) player->set("uuid", json::value(new_uuid()));
        });
    }
}

void GameServer::release(Session& session) {
    session.on_hold = false;
    session.channel->wake_reader();
}

void GameServer::answer_on_hold(SessionId id, const std::function<void(Session&)>& answer) {
    Session* session = sessions.find(id);
    if (!session) return;
    const Work work(*this, id);
    answer(*session);
    release(*session);
}

void GameServer::put_in_order(PlayerRecord& player, Moment now) {
    tidy_record(player, rules, now);
    if (!fights.is_fighting(player.name())) stand_up(player);
}

void GameServer::confirm_winnings(PlayerRecord& player, const json::object& report, bool with_belongings) {
    const Winnings lost = unreported_winnings.reported(player.name(), report, with_belongings);
    if (lost.empty()) return;
    PlayerChange change;
    add_belongings(change, lost);
    apply_change(*this, player, std::move(change));
}

void GameServer::hand_out_winnings(PlayerRecord& player) {
    const Winnings winnings = unreported_winnings.take(player.name());
    if (winnings.empty()) return;
    PlayerChange change = change_by_exp(player, winnings.exp, random);
    add_belongings(change, winnings);
    apply_change(*this, player, std::move(change));
    log_line("[VICTORY] {} went before he could report his share: exp={} gold={} loot={}", player.name(), winnings.exp,
             winnings.gold, winnings.loot.size());
}

void GameServer::put_away(PlayerRecord& player, Moment now) {
    hand_out_winnings(player);
    accrue_time_played(player, now);
    player.set("prof_cooldowns", node_cooldowns.of_player(player.name(), now));
    put_in_order(player, now);
    store.save(player, now.tick);
    const PlayerQuestState state = quest_state_of(player, now);
    log_line("[SAVE] {} map={} pos=({},{}) hp={} mp={} quests active={} completed={}", player.name(), player.map(),
             player.x(), player.y(), player.hp(), player.whole("mp"), state.active.size(), state.completed.size());
}

void GameServer::save_changed(Tick now) {
    for (const auto& player : players.all()) {
        if (player->changes() == player->saved_changes) continue;
        if (player->revision() == player->saved_revision) {
            store.save_place(*player);
        } else if (now - player->saved_at >= pause_after(player->saved_bytes)) {
            store.save(*player, now);
        }
    }
    if (now < next_places_) return;
    next_places_ = now + PLACES_EVERY;
    store.write_places();
}

void GameServer::change_player(const std::string& name, Moment now, std::function<void(PlayerRecord*)> change) {
    if (PlayerRecord* player = players.find(name)) return change(player);
    change_players(name, "", now, [change = std::move(change)](Fetched one, Fetched) { change(one.record); });
}

bool GameServer::shut_down(Moment now) {
    for (const auto& player : players.all()) put_away(*player, now);
    world_file.keep(world_clock, weather, now.tick);
    const std::size_t failures = files.finish();
    if (failures > 0) {
        log_line("[STOP][ERR] {} files could not be written", failures);
    } else {
        log_line("[STOP] Everybody is saved; {} were online.", players.all().size());
    }
    return failures == 0;
}

void GameServer::describe_map(const PlayerRecord& player) {
    doors.describe(player);
    residents.introduce(player);
}

void GameServer::look_for_hair(Tick now) {
    if (now < next_hair_) return;
    next_hair_ = now + HAIR_EVERY;
    // While the data are away, newcomers may choose as before.
    if (const auto pictures = hair_pictures(folders.data); !pictures.empty()) hair = HairStyles(pictures);
}

void GameServer::tell_community(BotPath path, std::string_view text) {
    write_log_line(text);
    bot.post(path, text);
}

json::object GameServer::progress_update(const PlayerRecord& player, json::object fields) const {
    fields["progress_only"] = true;
    fields["map_epoch"] = moves.epoch(player.name());
    return {{"type", "player_update"}, {"player_id", player.name()}, {"data", std::move(fields)}};
}

} // namespace qm
