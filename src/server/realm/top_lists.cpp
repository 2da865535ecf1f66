#include "server/realm/top_lists.h"

#include <algorithm>
#include <iterator>

#include "base/log.h"
#include "server/store/accounts.h"
#include "server/store/json_files.h"
#include "server/store/record_rules.h"

namespace qm {
namespace {

// Read by one task. Saves get their turn in between, and the end of the program doesn't wait for thousands.
constexpr std::size_t FILES_AT_ONCE = 200;

LeaderboardEntry entry_of(const std::string& name, const json::object& fields) {
    LeaderboardEntry entry = snapshot_player(fields);
    entry.player_id = entry.name = name;
    return entry;
}

LeaderboardEntry entry_now(const PlayerRecord& player, Moment now) {
    LeaderboardEntry entry = entry_of(player.name(), player.fields());
    entry.time_played += uncounted_play_time(player, now.tick);
    return entry;
}

std::vector<fs::path> list_records(const fs::path& folder) {
    std::vector<fs::path> files;
    guarded("[LEADERBOARD][LOAD][WARN] offline load failed:", [&] {
        for (const auto& entry : fs::directory_iterator(folder)) {
            const fs::path& path = entry.path();
            if (path.extension() == ".json" && valid_username(path.stem().string())) files.push_back(path);
        }
    });
    return files;
}

std::vector<LeaderboardEntry> read_entries(const std::vector<fs::path>& files) {
    std::vector<LeaderboardEntry> entries;
    for (const fs::path& file : files) {
        const std::string name = file.stem().string();
        guarded("[LEADERBOARD][LOAD][WARN] " + name + ":", [&] {
            const auto record = read_json_file(file);
            if (record && !record->is_object()) throw JsonError("not a JSON object");
            if (record) entries.push_back(entry_of(name, record->get_object()));
        });
    }
    return entries;
}

} // namespace

TopLists::TopLists(const fs::path& records, const Staff& staff, Workers& workers) : staff_(staff), workers_(workers) {
    workers_.run(
        [records] { return list_records(records); },
        [this](std::vector<fs::path> files) { read_next(std::make_shared<std::vector<fs::path>>(std::move(files))); });
}

void TopLists::read_next(std::shared_ptr<std::vector<fs::path>> files) {
    if (files->empty()) return;
    const auto first = files->end() - static_cast<std::ptrdiff_t>(std::min(FILES_AT_ONCE, files->size()));
    std::vector<fs::path> some(first, files->end());
    files->erase(first, files->end());
    workers_.run([some = std::move(some)] { return read_entries(some); },
                 [this, files](const std::vector<LeaderboardEntry>& entries) {
                     // What a save has told meanwhile is newer.
                     for (const LeaderboardEntry& entry : entries) {
                         if (!staff_.is_staff(entry.name)) stored_.try_emplace(entry.name, entry);
                     }
                     read_next(files);
                 });
}

void TopLists::renew(const PlayerRecord& saved) {
    if (!staff_.is_staff(saved.name())) stored_[saved.name()] = entry_of(saved.name(), saved.fields());
}

const std::string& TopLists::answer(const PlayerTable& online, const PlayerRecord& asker, Moment now) {
    if (now.tick >= renew_at_) {
        answer_ = list_all(online, asker, now);
        renew_at_ = now.tick + std::chrono::seconds(1);
    }
    return answer_;
}

std::string TopLists::list_all(const PlayerTable& online, const PlayerRecord& asker, Moment now) const {
    std::vector<LeaderboardEntry> playing;
    for (const auto& player : online.all()) {
        if (!staff_.is_staff(player->name())) playing.push_back(entry_now(*player, now));
    }
    std::vector<const LeaderboardEntry*> everybody;
    everybody.reserve(playing.size() + stored_.size());
    for (const LeaderboardEntry& entry : playing) everybody.push_back(&entry);
    for (const auto& [name, entry] : stored_) {
        if (!online.find(name)) everybody.push_back(&entry);
    }

    json::monotonic_resource memory;
    json::object lists = compute_leaderboard(everybody, &memory);
    if (everybody.empty()) {
        // Staff who are alone on their server see themselves.
        for (auto& [name, list] : lists) {
            if (list.is_array()) list.get_array().emplace_back(to_json(entry_now(asker, now)));
        }
        for (const std::string_view skill : SKILLS) lists["professions"].get_object()[skill].emplace_array();
    }
    std::string line = R"({"type":"leaderboard_data","data":)";
    append_json(line, json::value(std::move(lists)));
    fmt::format_to(std::back_inserter(line), ",\"ts\":{}}}\n", now.ms());
    return line;
}

} // namespace qm
