// Fetching two characters at once. While a file is read, either of them may come, go or be saved.
#include <map>

#include "base/log.h"
#include "server/game/game_server.h"

namespace qm {
namespace {

struct Errand {
    std::string first, second;
    Moment now;
    std::function<void(Fetched, Fetched)> change;

    struct Stored {
        std::optional<PlayerRecord> record;
        bool unreadable = false;
        std::uint64_t saves = 0; // another number says that this is no longer his newest state
    };
    std::map<std::string, Stored> stored;
};

Errand::Stored take_in(GameServer& server, const std::string& name, PlayerStore::Loaded loaded, Moment now) {
    using Kind = PlayerStore::Loaded::Kind;
    Errand::Stored stored{.unreadable = loaded.kind == Kind::unreadable, .saves = server.store.saves(name)};
    if (loaded.kind == Kind::found) {
        stored.unreadable = !guarded("[LOAD][ERR] " + name + ":", [&] {
            stored.record.emplace(complete_record(name, std::move(loaded.fields), server.rules, now));
        });
    }
    return stored;
}

// Nothing when his file has to be read first.
std::optional<Fetched> at_hand(GameServer& server, Errand& errand, const std::string& name) {
    if (name.empty()) return Fetched();
    if (PlayerRecord* online = server.players.find(name)) return Fetched{online};
    const auto place = errand.stored.find(name);
    if (place == errand.stored.end() || place->second.saves != server.store.saves(name)) return std::nullopt;
    std::optional<PlayerRecord>& record = place->second.record;
    return Fetched{record ? &*record : nullptr, place->second.unreadable};
}

void change_and_save(GameServer& server, const Errand& errand, Fetched first, Fetched second) {
    std::map<PlayerRecord*, std::uint64_t> changes_before;
    for (PlayerRecord* record : {first.record, second.record}) {
        if (record) changes_before[record] = record->changes();
    }
    server.files.together([&] {
        errand.change(first, second);
        for (const auto& [record, before] : changes_before) {
            if (record->changes() == before) continue;
            // Somebody who is online may lie in a fight, and must not be stood up.
            if (!record->session) server.put_in_order(*record, errand.now);
            server.store.save(*record, errand.now.tick);
        }
    });
}

void go_on(GameServer& server, const std::shared_ptr<Errand>& errand) {
    const auto first = at_hand(server, *errand, errand->first), second = at_hand(server, *errand, errand->second);
    if (first && second) return change_and_save(server, *errand, *first, *second);
    const std::string name = first ? errand->second : errand->first;
    server.store.load(name, [&server, errand, name](PlayerStore::Loaded loaded) {
        errand->stored[name] = take_in(server, name, std::move(loaded), errand->now);
        go_on(server, errand);
    });
}

} // namespace

void GameServer::change_players(const std::string& first, const std::string& second, Moment now,
                                std::function<void(Fetched, Fetched)> change) {
    go_on(*this, std::make_shared<Errand>(Errand{first, second, now, std::move(change)}));
}

} // namespace qm
