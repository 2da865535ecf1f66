#include "server/handlers/progress.h"

#include <algorithm>
#include <array>

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "characters/cosmetics.h"
#include "rules/skilltree_system.h"
#include "rules/status.h"
#include "server/common/map_names.h"
#include "server/handlers/chat.h"
#include "server/handlers/movement.h"
#include "server/handlers/request.h"

namespace qm {
namespace {

// ---- The fields -----------------------------------------------------------------------------------------------------

// What the record takes of a reported value; nothing: it keeps its own.
using Taken = std::optional<json::value>;

Taken whole(const json::value& value) {
    const auto number = as_int(value);
    if (!number) throw std::runtime_error("a number of the character is none");
    return json::value(*number);
}
Taken as_it_is(const json::value& value) { return value; }
Taken flag(const json::value& value) { return json::value(as_bool(value)); }
Taken list(const json::value& value) { return value.is_array() ? Taken(value) : std::nullopt; }
Taken object(const json::value& value) { return value.is_object() ? Taken(value) : std::nullopt; }
Taken colour(const json::value& value) { return to_json(as_rgb(value)); }
Taken owned_skins(const json::value& value) { return json::value_from(premium_skins().normalize_owned(value)); }
Taken owned_familiars(const json::value& value) { return json::value_from(premium_familiars().normalize_owned(value)); }
Taken skin(const json::value& value) { return json::value(premium_skins().normalize(as_text(value).value_or(""))); }
Taken familiar(const json::value& value) {
    return json::value(premium_familiars().normalize(as_text(value).value_or("")));
}

enum class Told { never, when_reported, always }; // always: in every full update too

struct Field {
    std::string_view key;
    Taken (*take)(const json::value&); // nullptr: a rule further down decides, or the server alone knows it
    Told told = Told::always;
    bool look = false; // all of these are told together, so that nobody is seen half changed
};

constexpr bool LOOK = true;
constexpr std::array FIELDS{
    Field{"username", nullptr},
    Field{"level", whole},
    Field{"exp", whole},
    Field{"total_exp", as_it_is},
    Field{"gold", whole},
    Field{"hp", whole},
    Field{"mp", whole},
    Field{"stats", object},
    Field{"in_combat", flag},
    Field{"invis", nullptr},
    Field{"known_enemy_weaknesses", object},
    Field{"skill_tree_ranks", nullptr},
    Field{"skill_points_total", nullptr},
    Field{"magic", list, Told::when_reported},
    Field{"skills", list, Told::when_reported},
    Field{"inventory", list, Told::when_reported},
    Field{"professions", object, Told::when_reported},
    Field{"options", nullptr, Told::when_reported},
    Field{"time_played", nullptr, Told::when_reported},
    Field{"kills", nullptr, Told::when_reported},
    Field{"deaths", nullptr, Told::when_reported},
    Field{"boss_cooldowns", object, Told::never},
    Field{"chat_text_color", colour},
    Field{"chat_bubble_color", colour},
    Field{"color_overlay", as_it_is},
    Field{"premium_owned_skins", owned_skins},
    Field{"premium_selected_skin", skin},
    Field{"premium_owned_familiars", owned_familiars},
    Field{"premium_selected_familiar", familiar},
    Field{"jobclass", as_it_is, Told::always, LOOK},
    Field{"weapon", as_it_is, Told::always, LOOK},
    Field{"armor", as_it_is, Told::always, LOOK},
    Field{"accessory", as_it_is, Told::always, LOOK},
    Field{"helmet", as_it_is, Told::always, LOOK},
    Field{"chest", as_it_is, Told::always, LOOK},
    Field{"gloves", as_it_is, Told::always, LOOK},
    Field{"legs", as_it_is, Told::always, LOOK},
    Field{"boots", as_it_is, Told::always, LOOK},
    Field{"lantern", as_it_is, Told::always, LOOK},
    Field{"offhand", as_it_is, Told::always, LOOK},
    Field{"accessory1", as_it_is, Told::always, LOOK},
    Field{"accessory2", as_it_is, Told::always, LOOK},
    Field{"vanity_head", as_it_is, Told::always, LOOK},
    Field{"vanity_body", as_it_is, Told::always, LOOK},
    Field{"vanity_legs", as_it_is, Told::always, LOOK},
    Field{"vanity_weapon", as_it_is, Told::always, LOOK},
    Field{"vanity_offhand", as_it_is, Told::always, LOOK},
    Field{"vanity_cape", as_it_is, Told::always, LOOK},
    Field{"hair_style", nullptr, Told::always, LOOK},
    Field{"hair_color", colour, Told::always, LOOK},
};

constexpr std::array<std::string_view, 2> MAXIMA{"max_hp", "max_mp"};
constexpr std::int64_t HIGHEST_MAXIMUM = 1'000'000'000;

// ---- The report -----------------------------------------------------------------------------------------------------

// Their readers stop at 64, and in a list of players a record lies some levels further down than here.
constexpr std::size_t MOST_LEVELS = 50;
constexpr std::int64_t REVIVE_WINDOW_MS = 8000;

struct Report {
    json::object data;
    bool progress_only = false;
    bool hair_chosen = false; // by the player, not by a client that knows no better
    bool may_move = false;    // on the same map, where steps come as "move"
    bool respec = false;
    std::int64_t epoch = 0;

    const json::value* find(std::string_view key) const { return data.if_contains(key); } // also null
};

std::size_t levels(const json::value& value) {
    std::size_t inside = 0;
    if (const json::object* object = value.if_object()) {
        for (const auto& member : *object) inside = std::max(inside, levels(member.value()));
    } else if (const json::array* array = value.if_array()) {
        for (const json::value& element : *array) inside = std::max(inside, levels(element));
    } else {
        return 0;
    }
    return inside + 1;
}

// Whatever a report says of its sender, it is about him.
void note_claim(const Request& request, const json::object& data) {
    const std::string claimed = text_or(request.packet, "player_id", text_or(data, "player_id", request.id()));
    if (equal_ignoring_case(trim(claimed), request.id())) return;
    log_line("[PLAYER_UPDATE][AUTH][OVERRIDE] sender={} claimed={} -> using sender", request.id(),
             first_characters(claimed, 100));
}

void drop_locked_fields(const Request& request, json::object& data) {
    std::vector<std::string> dropped;
    for (const char* key : {"skill_tree_ranks", "skill_points_total", "skill_points_available", "magic", "skills"}) {
        if (data.erase(key) > 0) dropped.emplace_back(key);
    }
    if (dropped.empty()) return;
    log_line("[PLAYER_UPDATE][RESPEC_LOCK] pid={} dropped stale fields: {}", request.id(), join(dropped, ", "));
}

Report read_report(const Request& request) {
    Report report;
    if (const json::object* data = find_object(request.packet, "data")) report.data = *data;
    note_claim(request, report.data);
    for (const auto& member : report.data) {
        if (levels(member.value()) > MOST_LEVELS) throw std::runtime_error("the character is nested too deeply");
    }
    request.session.changes.catch_up(report.data);
    if (request.server.respec_locks.locked(request.id(), request.now.tick)) drop_locked_fields(request, report.data);
    if (request.server.fights.is_fighting(request.id())) {
        // These two are the fight's. The others still hear of them, as the record has them.
        if (json::value* hp = report.data.if_contains("hp")) *hp = request.player.hp();
        if (json::value* in_combat = report.data.if_contains("in_combat")) *in_combat = true;
    }
    const auto says = [&](std::string_view key) {
        return bool_or(report.data, key, false) || bool_or(request.packet, key, false);
    };
    report.progress_only = bool_or(report.data, "progress_only", false);
    report.hair_chosen = says("hair_explicit");
    report.may_move = says("allow_position_update");
    report.respec = bool_or(report.data, "skill_tree_respec", false);
    report.epoch = int_or(report.data, "map_epoch", int_or(request.packet, "map_epoch", 0));
    return report;
}

// From before a teleport that the client had not heard of. Progress alone names no place, and is as good as ever.
bool is_outdated(const Request& request, const Report& report) {
    if (report.progress_only) return false;
    if (report.epoch != 0) return request.server.moves.is_void(request.id(), report.epoch);
    const PlayerRecord& player = request.player;
    const std::int64_t since_revive = request.now.ms() - player.whole("_last_revive_ms");
    if (since_revive < 0 || since_revive >= REVIVE_WINDOW_MS) return false;
    return map_key(text_or(report.data, "map", player.map())) != player.map_key() ||
           int_or(report.data, "x", player.x()) != player.x() || int_or(report.data, "y", player.y()) != player.y();
}

// ---- The rules of single fields -------------------------------------------------------------------------------------

void take_hair(const Request& request, const Report& report) {
    const json::value* reported = report.find("hair_style");
    if (!reported) return;
    const HairStyles& hair = request.server.hair;
    const std::string text = as_text(*reported).value_or("");
    const std::string token = sprite_token(text), previous = request.player.text("hair_style");
    const bool says_nothing = token.empty() || token == hair.default_style();
    if (report.progress_only && !report.hair_chosen && says_nothing && !previous.empty()) {
        if (previous != token) log_line("[PLAYER_UPDATE][HAIR][KEEP] pid={} style={}", request.id(), previous);
        return;
    }

    std::string style = hair.canonical(text);
    if (report.hair_chosen && !token.empty() && style == hair.default_style()) style = token;
    request.player.set("hair_style", json::value(style));
}

Tally ranks_in(const json::value* ranks) {
    Tally tally;
    if (!ranks || !ranks->is_object()) return tally;
    for (const auto& [node, rank] : ranks->get_object()) {
        const std::string_view name = trim(node);
        const std::int64_t number = as_int(rank).value_or(0);
        if (!name.empty() && number > 0) tally.set(name, std::min<std::int64_t>(number, 1'000'000));
    }
    return tally;
}

bool holds_less(const Tally& ranks, const Tally& old) {
    const auto sum = [](const Tally& tally) {
        std::int64_t total = 0;
        for (const auto& [node, rank] : tally) total += rank;
        return total;
    };
    const std::int64_t spent = spent_points(ranks), spent_before = spent_points(old);
    return spent < spent_before || (spent == spent_before && sum(ranks) < sum(old));
}

// Reports of progress may be older than the tree in the record: they can add to it, and only a respec takes away.
void take_skill_tree(PlayerRecord& player, const Report& report) {
    const json::value* reported = report.find("skill_tree_ranks");
    const json::value* reported_total = report.find("skill_points_total");
    if (!reported && !reported_total) return;

    const Tally old = ranks_in(player.find("skill_tree_ranks"));
    const bool only_more = report.progress_only && !report.respec && !old.empty();
    const Tally raw = ranks_in(reported);
    Tally ranks = normalize_tree_ranks(raw);
    bool refused = false;
    if (reported) {
        // Without a catalogue, or with one that has changed, the ranks are kept as they are named.
        const bool unknown = ranks.empty() && !raw.empty();
        const bool nonsense = unknown && only_more && !list_nodes().empty();
        if (unknown) ranks = raw;
        refused = nonsense || (only_more && (ranks.empty() || holds_less(ranks, old)));
        if (!refused) player.set("skill_tree_ranks", to_json(ranks));
        if (refused && !ranks.empty()) {
            log_line("[PLAYER_UPDATE][SKILLTREE][KEEP_STALE] pid={} ignored downgrade old_spent={} incoming_spent={}.",
                     player.name(), spent_points(old), spent_points(ranks));
        }
    }
    if (reported_total) {
        const std::int64_t total = as_int(*reported_total).value_or(player.whole("skill_points_total"));
        if (!refused && !(only_more && ranks.empty() && total <= 0)) {
            player.set("skill_points_total", std::max<std::int64_t>(0, total));
        }
    }
    const std::int64_t spent = spent_points(ranks_in(player.find("skill_tree_ranks")));
    if (player.whole("skill_points_total") < spent) player.set("skill_points_total", spent);
}

// Level-ups leave a character above what his level and class give. His leader starts a fight with the maxima that he
// has heard of, so the others must hear of them.
void take_maxima(PlayerRecord& player, const Report& report) {
    drop_outgrown_maxima(player, report.data);
    for (const std::string_view key : MAXIMA) {
        const std::int64_t maximum = int_or(report.data, key, 0);
        if (maximum > 0) player.set(key, std::min(maximum, HIGHEST_MAXIMUM));
    }
}

void take_progress(const Request& request, const Report& report) {
    PlayerRecord& player = request.player;
    // All values are read before the first is written, so that a bad one spoils nothing.
    std::vector<std::pair<std::string_view, json::value>> changes;
    for (const Field& field : FIELDS) {
        const json::value* reported = field.take ? report.find(field.key) : nullptr;
        if (!reported) continue;
        if (Taken value = field.take(*reported)) changes.emplace_back(field.key, std::move(*value));
    }
    take_maxima(player, report);
    for (auto& [key, value] : changes) player.set(key, std::move(value));
    for (const auto& [key, value] : report.data) {
        if (key.starts_with(STATUS_PREFIX)) player.set(key, as_int(value).value_or(0));
    }

    if (const json::value* direction = find(report.data, "direction")) {
        player.face(bound<std::int64_t>(as_int(*direction).value_or(player.direction()), 0, 3));
    }
    const bool staff = request.server.staff.is_staff(request.id());
    if (const json::value* invis = report.find("invis"); invis && staff) player.set("invis", as_bool(*invis));
    if (const json::object* options = find_object(report.data, "options")) {
        const json::object* before = find_object(player.fields(), "options");
        log_line("[PLAYER_UPDATE][OPTIONS] pid={} keys {} -> {}", request.id(), before ? before->size() : 0,
                 options->size());
        player.set("options", *options);
    }
    take_hair(request, report);
    take_skill_tree(player, report);
    player.set("sprite_path", json::value(sheet_for_class(player.text("sprite_path"), player.text("jobclass"))));
}

// Most of a report replaces what the record holds. Only trying it out tells how much, and only large ones need that.
bool would_be_too_large(const Request& request, const Report& report) {
    const std::size_t before = request.player.to_text().size();
    if (before + write_json(report.data).size() <= LARGEST_RECORD) return false;
    PlayerRecord trial = request.player;
    take_progress({request.server, request.session, trial, request.packet, request.now}, report);
    return trial.to_text().size() > std::max(LARGEST_RECORD, before);
}

// ---- What the others hear -------------------------------------------------------------------------------------------

json::value stored(const PlayerRecord& player, std::string_view key) {
    if (const json::value* value = player.fields().if_contains(key)) return *value;
    if (key == "invis") return false;
    if (key.starts_with("premium_owned")) return json::array();
    return nullptr;
}

// Only what the record holds now: a player's own claims reach nobody.
json::object news_of(const Request& request, const Report& report) {
    const PlayerRecord& player = request.player;
    const bool new_look = std::any_of(FIELDS.begin(), FIELDS.end(),
                                      [&](const Field& field) { return field.look && report.find(field.key); });
    json::object news;
    for (const Field& field : FIELDS) {
        const bool told =
            report.progress_only ? report.find(field.key) && field.told != Told::never : field.told == Told::always;
        if (told || (field.look && new_look)) news[field.key] = stored(player, field.key);
    }
    for (const std::string_view key : MAXIMA) {
        if (report.find(key) && player.find(key)) news[key] = stored(player, key);
    }
    for (const auto& [key, value] : player.fields()) {
        if (key.starts_with(STATUS_PREFIX) && value.is_int64()) news[key] = value;
    }
    if (report.progress_only) {
        news["progress_only"] = true;
    } else {
        news["x"] = player.x();
        news["y"] = player.y();
        news["map"] = player.map();
    }
    news["direction"] = player.direction();
    news["sprite_path"] = stored(player, "sprite_path");
    news["sprite_rev"] = player.whole("sprite_rev");
    if (const json::value* seq = find(request.packet, "seq")) {
        if (const auto number = as_int(*seq)) news["seq"] = *number;
    }
    // By this a client knows the echo of its own report.
    if (report.find("changes_seen")) news["changes_seen"] = int_or(report.data, "changes_seen", 0);
    news["map_epoch"] = request.server.moves.epoch(request.id());
    for (const auto& [key, value] : request.server.staff.identity(request.id())) news[key] = value;
    return news;
}

// Not to himself: he is there, and on a long line he has walked on by now.
void show_jump(const Request& request) {
    const PlayerRecord& player = request.player;
    MoveState& moves = request.server.moves;
    request.server.outbox.broadcast(
        moves.teleport_packet(request.id(), player.x(), player.y(), player.map(), moves.epoch(request.id())),
        request.id());
}

// He stands on another map now, and those whom the server moves for him come along.
void arrive(const Request& request, bool follows) {
    GameServer& server = request.server;
    const PlayerRecord& player = request.player;
    server.describe_map(player);
    if (follows || player.flag("in_combat")) return;
    show_jump(request);
    if (!server.settings.server_drives_followers) return;
    for (const std::string& member : server.parties.members(request.id())) {
        PlayerRecord* follower = member == request.id() ? nullptr : server.players.find(member);
        if (follower && !follower->flag("in_combat")) fetch_follower(server, *follower, player);
    }
}

} // namespace

void handle_player_update(const Request& request) {
    GameServer& server = request.server;
    PlayerRecord& player = request.player;
    const Report report = read_report(request);
    if (would_be_too_large(request, report)) throw std::runtime_error("the character would become too large");
    // To count each second would write his whole record whenever he turns.
    if (constexpr double SECONDS = 10; uncounted_play_time(player, request.now) >= SECONDS) {
        accrue_time_played(player, request.now);
    }
    if (is_outdated(request, report)) {
        log_line("[PLAYER_UPDATE][DROP][STALE_EPOCH] pid={} pkt={} cur={} progress_only={}", request.id(), report.epoch,
                 server.moves.epoch(request.id()), report.progress_only);
        return;
    }
    const std::string named = text_or(report.data, "map", "");
    const std::string map = canonical_map_path(named.empty() ? player.map() : named);
    if (map_key(map).size() > LONGEST_MAP_NAME) throw std::runtime_error("the name of the map is too long");
    const bool travels = !report.progress_only && map_key(map) != player.map_key();
    if (travels && player.flag("jailed")) {
        request.reply(server.moves.teleport_packet(request.id(), player.x(), player.y(), player.map()));
        return request.reply(server_line("You are jailed."));
    }

    take_progress(request, report);
    // From the start of a fight on, only the report of its victory brings both.
    if (report.find("exp") && report.find("inventory")) server.unreported_winnings.erase(request.id());
    const Tile stood{player.x(), player.y()};
    if (travels || (report.may_move && !report.progress_only)) {
        server.players.go_to_map(player, map, int_or(report.data, "x", player.x()),
                                 int_or(report.data, "y", player.y()));
    } else if (const Tile told{int_or(report.data, "x", stood.x), int_or(report.data, "y", stood.y)};
               !report.progress_only && told != stood) {
        log_line("[PLAYER_UPDATE][POS][IGNORE] pid={} same-map snapshot ({},{})->({},{}) map={}", request.id(), stood.x,
                 stood.y, told.x, told.y, map);
    }
    server.put_in_order(player, request.now);

    const std::string leader = server.parties.leader_of(request.id());
    const bool follows = !leader.empty() && leader != request.id();
    if (follows) {
        server.moves.raise_epoch(request.id(), server.moves.epoch(leader));
    } else if (travels) {
        server.moves.raise_epoch(request.id(), server.moves.epoch(request.id()) + 1);
    }
    if (travels) {
        log_line("[PLAYER_UPDATE][MAP][{}] pid={} epoch={} map={}", follows ? "FOLLOWER][KEEP" : "LEADER][BUMP",
                 request.id(), server.moves.epoch(request.id()), player.map());
    }
    const EncodedPacket news(
        json::object{{"type", "player_update"}, {"player_id", request.id()}, {"data", news_of(request, report)}});
    request.session.allowance.spend(news.line.size());
    server.outbox.broadcast(news);
    if (travels) return arrive(request, follows);
    // On the same map, clients take no place from an update: after a fight they would see him where it began.
    if (stood != Tile{player.x(), player.y()}) show_jump(request);
}

void handle_level_up_fx(const Request& request) {
    const PlayerRecord& player = request.player;
    const std::string named = text_or(request.packet, "map", "");
    if (map_key(named).size() > LONGEST_MAP_NAME) throw std::runtime_error("the name of the map is too long");
    const EncodedPacket news(json::object{{"type", "level_up_fx"},
                                          {"player_id", request.id()},
                                          {"map", named.empty() ? player.map() : named},
                                          {"x", int_or(request.packet, "x", player.x())},
                                          {"y", int_or(request.packet, "y", player.y())},
                                          {"level", int_or(request.packet, "level", player.whole("level", 1))}});
    request.session.allowance.spend(news.line.size());
    request.server.outbox.broadcast(news);
}

} // namespace qm
