#include <algorithm>
#include <set>

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "characters/character_keys.h"
#include "characters/hair.h"
#include "characters/levelling.h"
#include "characters/player_change.h"
#include "characters/snapshot.h"
#include "model/debug_switches.h"
#include "net/packets/fight_packets.h"
#include "net/packets/packet_handlers.h"
#include "net/packets/progress_report.h"

namespace qm {
namespace {

// Where somebody stands, which his steps and teleports tell better.
bool is_place(std::string_view key) { return key == "seq" || belongs_to(key, KeyGroup::place); }
// These are as good from an old packet as from a new one.
bool is_cosmetic(std::string_view key) {
    return key == "map_epoch" || key == "progress_only" || belongs_to(key, KeyGroup::hair) ||
           belongs_to(key, KeyGroup::look);
}
// Of the local player these come only as a "player_change". His options never come.
bool comes_as_change(std::string_view key) {
    return key == "options" || belongs_to(key, KeyGroup::growth) || belongs_to(key, KeyGroup::bag) ||
           belongs_to(key, KeyGroup::gear);
}
// All that a client reports itself is no news in the echo of its report, and may be out of date by now.
bool is_news_in_echo(std::string_view key) {
    const CharacterKey* known = character_key(key);
    return key == "seq" || key == "progress_only" || (known && !known->reported && known->group != KeyGroup::who);
}

bool has_only(const json::object& data, bool (*is_such)(std::string_view)) {
    return std::all_of(data.begin(), data.end(), [&](const auto& member) { return is_such(member.key()); });
}

struct Record {
    std::string id;
    json::object data;
};
// Nothing when it names nobody or says nothing.
std::optional<Record> read_record(const json::object& packet) {
    const json::object* data = find_object(packet, "data");
    Record record{text_or(packet, "player_id", data ? text_or(*data, "player_id", "") : ""), {}};
    if (record.id.empty() || !data || data->empty()) return std::nullopt;
    record.data = *data;
    record.data["player_id"] = record.id;
    return record;
}

// What others see change on somebody, or what gives him his power.
void log_looks(const Incoming& in, const Player& player, const Appearance& was, std::string_view jobclass_before) {
    const std::string who = in.picture.roster.is_local(player.id) ? "self"
                            : player.name.empty()                 ? player.id.substr(0, 6)
                                                                  : player.name;
    const Appearance& now = player.look;
    // Of others it would give away who is there unseen.
    if (was.invis != now.invis && who == "self") log_line("[WORLD][INVIS] {} -> {}", who, now.invis);
    if (was.aura_enabled != now.aura_enabled) log_line("[WORLD][AURA] {} -> {}", who, now.aura_enabled);
    if (was.aura_style != now.aura_style) log_line("[WORLD][AURA_STYLE] {} -> {}", who, now.aura_style);
    if (jobclass_before != player.jobclass || was.sprite_path != now.sprite_path || was.sprite_rev != now.sprite_rev)
        log_line("[WORLD][SKIN] {} class {} -> {}", player.id, jobclass_before, player.jobclass);
}

void fetch_sheet(const Incoming& in, const Player& player, bool newer) {
    if (!in.picture.roster.local()) return; // the server gives none to the form; the login makes up for it
    if (auto request = in.sprites.request(player.look.sprite_path, newer, in.now)) in.send(std::move(*request));
}

// The maxima as the server has them: it may know of extras that don't follow from level and class.
void take_maxima(Player& player, const json::object& data) {
    const auto take = [&](std::string_view key, std::string_view max_key, std::int64_t least, std::int64_t& value,
                          std::int64_t& maximum) {
        const auto number = find_int(data, max_key);
        if (!number) return;
        maximum = bound(*number, least, MAX_POINTS);
        value = bound<std::int64_t>(int_or(data, key, value), 0, maximum);
    };
    take("hp", "max_hp", 1, player.hp, player.max_hp);
    take("mp", "max_mp", 0, player.mp, player.max_mp);
}

// Writes a record about somebody known into his Player: everything but his place.
void apply(const Incoming& in, Standing& known, const json::object& data,
           void (*write)(Player&, const json::object&) = apply_player_update) {
    Player& player = *known.player;
    const Appearance before = player.look;
    const std::string jobclass_before = player.jobclass;
    write(player, data);
    take_maxima(player, data);
    if (const bool godmode = bool_or(data, "godmode", known.godmode); std::exchange(known.godmode, godmode) != godmode)
        log_line("[WORLD][GODMODE] {} -> {}", in.picture.roster.is_local(player.id) ? "self" : player.name, godmode);
    log_looks(in, player, before, jobclass_before);

    const bool newer = before.sprite_rev != player.look.sprite_rev;
    if (newer || before.sprite_path != player.look.sprite_path) fetch_sheet(in, player, newer);
}

Standing& introduce(const Incoming& in, const Record& record) {
    json::object data = record.data;
    if (!find(data, "username") && !find(data, "name")) data["username"] = record.id;
    const auto player = std::make_shared<Player>(player_from_dict(data));
    player->pending_battle = false;
    player->in_combat = bool_or(data, "in_combat", false); // a snapshot's would be left over from an old fight
    log_line("[JOIN] New player detected: {} [{}]", player->name, record.id);
    Standing& known = in.picture.roster.add(player);
    known.epoch = int_or(data, "map_epoch", 0);
    known.godmode = bool_or(data, "godmode", false);
    take_maxima(*player, data);
    fetch_sheet(in, *player, player->look.sprite_rev != 0);
    in.picture.party.rebuild(in.picture.roster);
    return known;
}

// The place in a record, as far as it names one.
Place place_in(const json::object& data, const Player& player) {
    const MapId map(text_or(data, "map", ""));
    return {map.empty() ? MapId(player.map) : map, {int_or(data, "x", player.x), int_or(data, "y", player.y)}};
}

void leave(const Incoming& in, const std::string& id) {
    const PlayerPtr player = in.picture.roster.remove(id);
    if (!player) return;
    in.world.left(player);
    in.picture.party.rebuild(in.picture.roster);
}

// Somebody else's record says that he is on another map than known.
void change_map(const Incoming& in, const PlayerPtr& player, const Place& place) {
    const MapId left(player->map);
    place_player(in, player, place);

    // Where the leader goes, his party goes. A server that moves followers itself sends them after him.
    const PlayerPtr local = in.picture.roster.local();
    const Party& party = in.picture.party.party();
    if (in.stage != Stage::play || !local || !party.is_leader(*player) || !party.is_member(local)) return;
    if (MapId(local->map) == place.map) return;
    log_line("[SYNC] Leader teleported {} -> {} at ({},{}); following as {}", left.text(), place.map.text(),
             place.tile.x, place.tile.y, local->name);
    if (!place_local_player(in, place, Arrival::with_leader)) return;
    local->direction = player->direction; // he has come the same way
    report_arrival(in);
}

// The default style says only that the sender knows no better, and takes nobody's chosen one away.
void keep_chosen_hair(const Player& player, json::object& data) {
    const std::string& worn = player.look.hair_style;
    if (worn.empty() || worn == DEFAULT_HAIR_STYLE || !data.contains("hair_style")) return;
    const std::string told = text_or(data, "hair_style", ""), style = canonical_hair_style(told);
    if (style != DEFAULT_HAIR_STYLE) return;
    log_line("[WORLD][HAIR][GUARD] ignoring self downgrade '{}' -> '{}' raw='{}' progress_only={}", worn, style, told,
             bool_or(data, "progress_only", false));
    data.erase("hair_style");
}

// Where an update has the local player. It is older than his steps that it doesn't know of.
void take_own_place(const Incoming& in, const PlayerPtr& player, const json::object& data) {
    const Place place = place_in(data, *player);
    if (in.picture.arriving()) {
        if (int_or(data, "seq", 0) != in.picture.arrivals) return;
        in.picture.answered_arrivals = in.picture.arrivals;
    }
    if (place == place_of(*player)) return;
    if (place.map != MapId(player->map)) {
        place_local_player(in, place, Arrival::teleport);
    } else if (!in.picture.steps.any_unanswered()) {
        place_player(in, player, place);
    }
}

template <class Range, class Name>
std::string listed(const Range& range, Name name) {
    std::string list;
    for (const auto& one : range) list += (list.empty() ? "" : ", ") + std::string(name(one));
    return "[" + list + "]";
}

// What an update can tell the local player about himself.
json::object own_news(const json::object& data) {
    const bool echo = data.contains("changes_seen");
    json::object news;
    for (const auto& [key, value] : data) {
        if (echo ? is_news_in_echo(key) : !comes_as_change(key)) news[key] = value;
    }
    return news;
}

void update_local(const Incoming& in, Standing& known, const json::object& update) {
    if (has_only(update, is_place)) return; // an echo of his own movement
    json::object data = own_news(update);
    const PlayerPtr player = known.player;
    if (debug_switches().self_updates) {
        log_line("[WORLD][PLAYER_UPDATE][SELF] Applying authoritative progress for {}: {}", player->id,
                 listed(data, [](const auto& member) { return member.key(); }));
    }
    keep_chosen_hair(*player, data);
    data.erase("direction"); // he may have turned since
    apply(in, known, data);

    if (in.stage == Stage::play || in.picture.fight.is_on()) {
        player->in_combat = in.picture.fight.is_on(); // this client knows best
    } else if (player->in_combat) {
        // No fight outlives a login.
        player->in_combat = player->pending_battle = false;
        in.send({{"type", "player_update"},
                 {"player_id", player->id},
                 {"data", json::object{{"in_combat", false}, {"progress_only", true}}}});
    }
    if (!player->in_combat && !bool_or(data, "progress_only", false)) take_own_place(in, player, data);
}

} // namespace

void report_progress(const Incoming& in, const ReportParts& parts) {
    const PlayerPtr player = in.picture.roster.local();
    if (!player) return;
    in.send({{"type", "player_update"},
             {"player_id", player->id},
             {"data", progress_data(*player, parts, in.picture.roster.epoch(player->id))}});
}

void handle_player_update(const Incoming& in) {
    std::optional<Record> record = read_record(in.packet);
    if (!record) return log_line("[PLAYER_UPDATE][WARN] Missing pid or data");
    Roster& roster = in.picture.roster;
    const bool own = roster.is_local(record->id);
    Standing* known = roster.standing(record->id);
    const bool unknown = !known;
    if (unknown) known = &introduce(in, *record);

    const bool progress_only = bool_or(record->data, "progress_only", false);
    record->data.erase("player_id");
    const std::int64_t epoch = int_or(record->data, "map_epoch", known->epoch);
    if (!own && epoch < known->epoch && !progress_only && !has_only(record->data, is_cosmetic)) {
        return log_line("[PLAYER_UPDATE][SKIP] Stale epoch {} < {} for {}", epoch, known->epoch, record->id);
    }
    if (epoch > known->epoch) {
        known->epoch = epoch;
        known->last_seq = 0;
    }
    if (unknown) return in.ask_for_players(); // an update may say little about who he is
    if (own) return update_local(in, *known, record->data);

    const PlayerPtr player = known->player;
    apply(in, *known, record->data);
    const Place place = place_in(record->data, *player);
    if (!progress_only && place.map != MapId(player->map)) {
        remote_trace(player->id, "UPDATE_SNAP map_changed=true in_combat={} to=({},{}) map={}", player->in_combat,
                     place.tile.x, place.tile.y, place.map.text());
        change_map(in, player, place);
    } else if (record->data.contains("x") || record->data.contains("y")) {
        remote_trace(player->id, "UPDATE_IGNORE_POS same_map map={} incoming=({},{}) cur=({},{})", place.map.text(),
                     place.tile.x, place.tile.y, player->x, player->y);
    }
}

void handle_player_change(const Incoming& in) {
    const PlayerChange change = read_player_change(in.packet);
    const PlayerPtr player = in.picture.roster.local();
    if (!player || change.n <= in.picture.changes_seen) return;
    in.picture.changes_seen = change.n;
    const std::int64_t level = player->level;
    const json::object fields = fields_after(change, to_dict(*player));
    apply(in, *in.picture.roster.standing(player->id), fields, apply_changed_fields);
    if (player->level > level) in.world.levelled_up(player, player->level, tile_of(*player));
}

void handle_player_joined(const Incoming& in) {
    const std::optional<Record> record = read_record(in.packet);
    if (!record || in.picture.roster.is_local(record->id)) return;
    Standing* known = in.picture.roster.standing(record->id);
    if (!known) {
        introduce(in, *record);
        return;
    }
    const PlayerPtr player = known->player;
    apply(in, *known, record->data);
    place_player(in, player, place_in(record->data, *player));
}

void handle_player_left(const Incoming& in) {
    const std::string id = text_or(in.packet, "player_id", "");
    if (!in.picture.roster.is_local(id)) leave(in, id);
}

// The list is complete: who is not in it has gone.
void handle_player_list(const Incoming& in) {
    const json::array* entries = find_array(in.packet, "players");
    if (!entries) return;
    Roster& roster = in.picture.roster;
    std::set<std::string, std::less<>> present;
    for (const json::value& entry : *entries) {
        const std::optional<Record> record = entry.is_object() ? read_record(entry.get_object()) : std::nullopt;
        if (!record || equal_ignoring_case(trim(record->id), roster.local_id())) continue;
        present.insert(record->id);
        Standing* known = roster.standing(record->id);
        if (!known) {
            introduce(in, *record);
            continue;
        }
        const PlayerPtr player = known->player;
        apply(in, *known, record->data);
        const Place place = place_in(record->data, *player);
        if (known->out_of_sight || place.map != MapId(player->map)) {
            place_player(in, player, place);
        } else if (in.stage != Stage::play && place.tile != tile_of(*player)) {
            // Behind the form, nobody tells of teleports within the town.
            in.world.walk(player, {place.tile, player->direction, in.now, false});
        }
    }
    std::vector<std::string> gone;
    for (const auto& [id, known] : roster.all()) {
        if (!roster.is_local(id) && !present.contains(id)) gone.push_back(id);
    }
    for (const std::string& id : gone) leave(in, id);
    in.picture.asked_for_players = false;
    if (debug_switches().net_verbose) {
        log_line("[DEBUG] Player list loaded: {}", listed(roster.all(), [](const auto& known) { return known.first; }));
    }
}

void handle_party_update(const Incoming& in) {
    in.picture.party.read(in.packet, in.picture.roster);
    follow_party(in);
}

void handle_level_up(const Incoming& in) {
    const std::string id = text_or(in.packet, "player_id", "");
    const PlayerPtr player = in.picture.roster.find(id);
    if (!player || in.picture.roster.is_local(id)) return; // his own is shown when it happens
    const MapId map(text_or(in.packet, "map", ""));
    if (!map.empty() && map != MapId(player->map)) return;
    const std::int64_t level = int_or(in.packet, "level", player->level);
    const Tile tile{int_or(in.packet, "x", player->x), int_or(in.packet, "y", player->y)};
    log_line("[LEVELUP][FX][DRAW] pid={} lvl={} map={} pos=({},{})", id, level, MapId(player->map).text(), tile.x,
             tile.y);
    in.world.levelled_up(player, level, tile);
}

} // namespace qm
