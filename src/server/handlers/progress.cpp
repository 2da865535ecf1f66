#include "server/handlers/progress.h"

#include <algorithm>
#include <array>

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "characters/character_keys.h"
#include "characters/levelling.h"
#include "rules/skilltree_system.h"
#include "rules/status.h"
#include "server/common/map_names.h"
#include "server/game/character_news.h"
#include "server/game/companions.h"
#include "server/game/numbered_change.h"
#include "server/handlers/chat.h"
#include "server/handlers/movement.h"
#include "server/handlers/placing.h"
#include "server/handlers/request.h"

namespace qm {
namespace {

constexpr auto MAXIMA = std::to_array<std::string_view>({"max_hp", "max_mp"});
constexpr std::size_t MOST_STATUSES = 100;

// ---- The report -----------------------------------------------------------------------------------------------------

constexpr std::int64_t REVIVE_WINDOW_MS = 8000;

struct Report {
    json::object data;
    bool progress_only = false;
    bool hair_chosen = false; // by the player, not by a client that knows no better
    bool may_move = false;    // on the same map, where steps come as "move"
    bool respec = false;
    bool brings_belongings = true; // else his gold, bag and gear are those of the record
    std::int64_t epoch = 0;

    const json::value* find(std::string_view key) const { return data.if_contains(key); } // also null
};

// A value that can't be what the field holds, or is larger than any honest one, counts as not reported; the rest of the
// report is as good as ever.
json::object read_fields(const Request& request) {
    json::object fields;
    const json::object* told = find_object(request.packet, "data");
    if (!told) return fields;
    for (const auto& field : *told) {
        const CharacterKey* key = character_key(field.key());
        const bool has_rule = key && key->reported;
        if (ReportedValue value = has_rule ? key->reported(field.value()) : ReportedValue(field.value())) {
            fields.emplace(field.key(), *std::move(value));
        } else {
            log_line("[PLAYER_UPDATE][REFUSED] pid={} {} is none, or too large", request.id(), key->name);
        }
    }
    return fields;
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
    Report report{.data = read_fields(request)};
    note_claim(request, report.data);
    report.brings_belongings = catch_up(request.server, request.player, report.data);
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

// A list or table that the record has no room for is refused alone, like one that is too large by itself.
void take(PlayerRecord& player, std::string_view key, json::value value) {
    const std::size_t most = value.is_structured() ? LARGEST_RECORD : SIZE_MAX;
    if (player.set_within(most, key, std::move(value))) return;
    log_line("[PLAYER_UPDATE][REFUSED] pid={} no room for {}", player.name(), key);
}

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
    take(request.player, "hair_style", json::value(style));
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
        if (!refused) take(player, "skill_tree_ranks", to_json(ranks));
        if (refused && !ranks.empty()) {
            log_line("[PLAYER_UPDATE][SKILLTREE][KEEP_STALE] pid={} ignored downgrade old_spent={} incoming_spent={}.",
                     player.name(), spent_points(old), spent_points(ranks));
        }
    }
    if (reported_total) {
        const std::int64_t total = as_int(*reported_total).value_or(player.whole("skill_points_total"));
        if (!refused && !(only_more && ranks.empty() && total <= 0)) {
            take(player, "skill_points_total", std::max<std::int64_t>(0, total));
        }
    }
    const std::int64_t spent = spent_points(ranks_in(player.find("skill_tree_ranks")));
    if (player.whole("skill_points_total") < spent) take(player, "skill_points_total", spent);
}

// Level-ups leave a character above what his level and class give. His leader starts a fight with the maxima that he
// has heard of, so the others must hear of them.
void take_maxima(PlayerRecord& player, const Report& report) {
    drop_outgrown_maxima(player, report.data);
    for (const std::string_view key : MAXIMA) {
        const std::int64_t maximum = int_or(report.data, key, 0);
        if (maximum > 0) take(player, key, std::min(maximum, MAX_POINTS));
    }
}

// What he tells of his bag by what has changed in it.
void take_items(PlayerRecord& player, const Report& report) {
    const PlayerChange told = told_items(report.data);
    if (told.items.empty() || !report.brings_belongings) return;
    json::object fields = fields_after(told, player.fields());
    if (ReportedValue bag = reported::items(fields["inventory"])) take(player, "inventory", *std::move(bag));
}

// Their names are the client's.
void take_statuses(PlayerRecord& player, const Report& report) {
    const json::object& fields = player.fields();
    auto count = static_cast<std::size_t>(std::count_if(
        fields.begin(), fields.end(), [](const auto& field) { return field.key().starts_with(STATUS_PREFIX); }));
    for (const auto& [key, value] : report.data) {
        if (!key.starts_with(STATUS_PREFIX)) continue;
        if (!fields.contains(key) && (key.size() > reported::LONGEST_NAME || ++count > MOST_STATUSES)) continue;
        take(player, key, as_int(value).value_or(0));
    }
}

constexpr auto WITH_RULES_OF_THEIR_OWN = std::to_array<std::string_view>(
    {"max_hp", "max_mp", "invis", "hair_style", "skill_tree_ranks", "skill_points_total"});

// Moves the values into the record. Of most fields the report only knows afterwards that it had them.
void take_progress(const Request& request, Report& report) {
    PlayerRecord& player = request.player;
    take_maxima(player, report);
    for (const CharacterKey& key : character_keys()) {
        json::value* value = key.reported ? report.data.if_contains(key.name) : nullptr;
        const auto& others = WITH_RULES_OF_THEIR_OWN;
        if (!value || std::find(others.begin(), others.end(), key.name) != others.end()) continue;
        take(player, key.name, std::move(*value));
    }
    take_items(player, report);
    take_statuses(player, report);
    if (const json::value* direction = find(report.data, "direction")) {
        player.face(bound<std::int64_t>(as_int(*direction).value_or(player.direction()), 0, 3));
    }
    const bool staff = request.server.staff.is_staff(request.id());
    if (const json::value* invis = report.find("invis"); invis && staff) take(player, "invis", *invis);
    take_hair(request, report);
    take_skill_tree(player, report);
    take(player, "sprite_path", json::value(sheet_for_class(player.text("sprite_path"), player.text("jobclass"))));
}

// ---- What comes of it -----------------------------------------------------------------------------------------------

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
    for (PlayerRecord* follower : companions_of(server, request.id())) {
        if (!follower->flag("in_combat")) fetch_follower(server, *follower, player);
    }
}

// Why he can't leave his map for that one; empty when he can. On a place that there isn't, he would strand his
// followers.
std::string_view reason_to_stay(const Request& request, std::string_view map) {
    if (request.player.flag("jailed")) return "You are jailed.";
    if (is_jail(map)) return "Only the staff takes people there.";
    return request.server.maps.may_exist(map, request.now.tick) ? "" : "The server doesn't know that place.";
}

} // namespace

void handle_player_update(const Request& request) {
    GameServer& server = request.server;
    PlayerRecord& player = request.player;
    Report report = read_report(request);
    // To count each second would write his whole record whenever he turns.
    if (uncounted_play_time(player, request.now.tick) >= 10) accrue_time_played(player, request.now);
    if (is_outdated(request, report)) {
        log_line("[PLAYER_UPDATE][DROP][STALE_EPOCH] pid={} pkt={} cur={} progress_only={}", request.id(), report.epoch,
                 server.moves.epoch(request.id()), report.progress_only);
        return;
    }
    const std::string named = text_or(report.data, "map", "");
    const std::string map = canonical_map_path(named.empty() ? player.map() : named);
    if (map_key(map).size() > LONGEST_MAP_NAME) throw std::runtime_error("the name of the map is too long");
    const bool travels = !report.progress_only && map_key(map) != player.map_key();
    if (const std::string_view reason = travels ? reason_to_stay(request, map) : ""; !reason.empty()) {
        request.reply(server.moves.teleport_packet(request.id(), player.x(), player.y(), player.map()));
        return request.reply(server_line(reason));
    }

    take_progress(request, report);
    server.confirm_winnings(player, report.data, report.brings_belongings);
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
    tell_of_report(server, player, report.data, find_int(request.packet, "seq"));
    if (travels) return arrive(request, follows);
    // On the same map, clients take no place from an update: after a fight they would see him where it began.
    if (stood != Tile{player.x(), player.y()}) show_jump(request);
}

void handle_level_up_fx(const Request& request) {
    if (request.server.budgets.level_ups.spend(request.id(), request.now.tick) > 0ms) return;
    const PlayerRecord& player = request.player;
    // Whoever rose by several levels in a fight tells of each behind it.
    const std::int64_t reached = player.whole("level", 1);
    request.server.outbox.broadcast(
        json::object{{"type", "level_up_fx"},
                     {"player_id", request.id()},
                     {"map", player.map()},
                     {"x", player.x()},
                     {"y", player.y()},
                     {"level", bound<std::int64_t>(int_or(request.packet, "level", reached), 1, reached)}});
}

} // namespace qm
