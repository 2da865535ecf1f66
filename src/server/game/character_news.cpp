#include "server/game/character_news.h"

#include <algorithm>
#include <map>

#include "rules/status.h"
#include "server/game/companions.h"
#include "server/game/game_server.h"
#include "server/game/work.h"
#include "server/realm/public_record.h"

namespace qm {
namespace {

struct News {
    json::object for_strangers, for_party;
    bool progress_only = true; // nothing of where he stands
    bool himself = true;
};

// Nobody who plays has so much. Whoever has made up more keeps the largest of it to himself.
json::object within_bounds(json::object fields) {
    constexpr std::size_t MOST_BYTES = 30'000;
    std::multimap<std::size_t, std::string> by_size;
    std::size_t all = 0;
    for (const auto& field : fields) all += written_size(field.value(), MOST_BYTES);
    if (all <= MOST_BYTES) return fields;
    for (const auto& field : fields) by_size.emplace(written_size(field.value(), MOST_BYTES), field.key());
    for (auto largest = by_size.rbegin(); all > MOST_BYTES; ++largest) {
        all -= largest->first;
        fields.erase(largest->second);
    }
    return fields;
}

void send(GameServer& server, const PlayerRecord& player, News news) {
    const auto update = [&](json::object fields) {
        if (news.progress_only) fields["progress_only"] = true;
        fields["map_epoch"] = server.moves.epoch(player.name());
        json::object packet({{"type", "player_update"}, {"player_id", player.name()}}, fields.storage());
        packet["data"] = std::move(fields);
        return EncodedPacket(std::move(packet));
    };
    std::vector<std::string> party{player.name()};
    for (const PlayerRecord* other : companions_of(server, player.name())) party.push_back(other->name());

    if (!news.for_strangers.empty()) server.outbox.broadcast_beyond(party, update(std::move(news.for_strangers)));
    if (!news.himself) party.erase(party.begin());
    if (!party.empty() && !news.for_party.empty()) {
        server.outbox.send_to_many(party, update(within_bounds(std::move(news.for_party))));
    }
}

// ---- After a report -------------------------------------------------------------------------------------------------

const json::value& stored(const PlayerRecord& player, std::string_view key) {
    static const json::value nothing;
    const json::value* value = player.fields().if_contains(key);
    return value ? *value : nothing;
}

bool is_appearance(const CharacterKey& key) {
    return key.group == KeyGroup::gear || key.group == KeyGroup::hair || key.name == "jobclass";
}

void add_place(json::object& fields, const PlayerRecord& player) {
    fields["x"] = player.x();
    fields["y"] = player.y();
    fields["map"] = player.map();
    fields["direction"] = player.direction();
}

// What was reported, and what else has changed.
void add_known(json::object& fields, const PlayerRecord& player, const json::object& reported, bool progress_only) {
    const auto keys = character_keys();
    const auto is_news = [&](std::string_view key) { return std::ranges::count(player.news(), key) > 0; };
    // All of his appearance together, so that nobody is seen half changed.
    const bool new_look = std::ranges::any_of(
        keys, [&](const CharacterKey& key) { return is_appearance(key) && reported.contains(key.name); });
    for (const CharacterKey& key : keys) {
        if (key.heard_by < HeardBy::party || (key.group == KeyGroup::place && !key.reported)) continue;
        const bool is_seen = key.heard_by == HeardBy::everybody && !progress_only;
        if (is_seen || reported.contains(key.name) || is_news(key.name) || (new_look && is_appearance(key))) {
            fields[key.name] = stored(player, key.name);
        }
    }
    for (const auto& [key, value] : player.fields()) {
        if (key.starts_with(STATUS_PREFIX) && value.is_int64()) fields[key] = value;
    }
}

} // namespace

void tell_of(GameServer& server, const PlayerRecord& player, const json::object& fields, bool himself) {
    send(server, player,
         {.for_strangers = heard_fields(fields, HeardBy::everybody),
          .for_party = heard_fields(fields, HeardBy::party),
          .himself = himself});
}

void tell_of_report(GameServer& server, PlayerRecord& player, const json::object& reported,
                    std::optional<std::int64_t> seq) {
    json::monotonic_resource memory; // the packets hold whole bags, and are thrown away at once
    News news{json::object(&memory), json::object(&memory), bool_or(reported, "progress_only", false)};
    // Strangers see him already, and hear what has changed on him.
    for (const std::string& key : player.news()) {
        if (who_hears_of(key) == HeardBy::everybody) news.for_strangers[key] = stored(player, key);
    }
    add_known(news.for_party, player, reported, news.progress_only);
    if (!news.progress_only) {
        add_place(news.for_strangers, player);
        add_place(news.for_party, player);
    }
    news.for_party["direction"] = player.direction();
    news.for_party["sprite_path"] = stored(player, "sprite_path");
    news.for_party["sprite_rev"] = player.whole("sprite_rev");
    if (seq) news.for_party["seq"] = *seq;
    if (reported.contains("changes_seen")) news.for_party["changes_seen"] = int_or(reported, "changes_seen", 0);
    for (const auto& [key, value] : server.staff.identity(player.name())) news.for_party[key] = value;
    player.told();
    send(server, player, std::move(news));
}

void make_known_to_party(GameServer& server, const PlayerRecord& newcomer, const PlayerRecord& inviter) {
    const auto whole_state = [&](const PlayerRecord& player) {
        return EncodedPacket(
            server.progress_update(player, within_bounds(heard_fields(player.fields(), HeardBy::party))));
    };
    const std::vector<PlayerRecord*> companions = companions_of(server, newcomer.name());
    {
        const Work newcomers(server, newcomer.session);
        const EncodedPacket himself = whole_state(newcomer);
        for (const PlayerRecord* other : companions) server.outbox.send_to(other->name(), himself);
    }
    // What many others have made up would silence the newcomer for seconds. And who only stands by pays for nobody's
    // coming and going.
    const Work inviters(server, inviter.session);
    for (const PlayerRecord* other : companions) server.outbox.send_to(newcomer.name(), whole_state(*other));
}

} // namespace qm
