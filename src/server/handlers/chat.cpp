#include "server/handlers/chat.h"

#include "base/text.h"
#include "server/handlers/request.h"
#include "server/realm/friends.h"

namespace qm {
namespace {

constexpr std::size_t LONGEST_CHANNEL = 40;
constexpr std::size_t TOLD_OUTSIDE = 500;

std::string message_of(const Request& request) {
    return std::string(first_characters(text_or(request.packet, "message", ""), LONGEST_MESSAGE));
}

json::object spoken(const Request& request, std::string_view message, std::string_view channel) {
    return {{"type", "chat"},
            {"player_id", request.id()},
            {"username", display_name(request.server, request.player)},
            {"message", message},
            {"channel", channel}};
}

} // namespace

json::object system_line(std::string_view message, std::string_view channel) {
    return {{"type", "chat"}, {"channel", channel}, {"sender", "[System]"}, {"message", message}};
}

json::object server_line(std::string_view message) {
    return {{"type", "chat"}, {"player_id", "Server"}, {"message", message}, {"channel", "global"}};
}

json::object announcement(std::string_view message, std::int64_t duration_ms) {
    return {{"type", "announce"}, {"message", message}, {"duration_ms", duration_ms}, {"color", {255, 215, 0}}};
}

bool is_muted(const Request& request) {
    if (!request.player.flag("muted")) return false;
    request.reply(server_line("You are muted."));
    return true;
}

bool talks_too_fast(const Request& request) {
    Budgets& budgets = request.server.budgets;
    if (budgets.talk.spend(request.id(), request.session.ip, request.now.tick) == 0ms) return false;
    if (budgets.scoldings.spend(request.id(), request.now.tick) == 0ms) {
        request.reply(server_line("You talk too fast. Wait a moment."));
    }
    return true;
}

std::string ask(const Request& request, Requests& requests, const std::string& player) {
    const Tick now = request.now.tick;
    if (const auto rest = requests.rest(request.id(), player, now); rest > 0s) {
        return fmt::format("You have asked {} three times. Try again in {}s.", player, rest.count());
    }
    if (request.server.budgets.requests.spend(request.id(), request.session.ip, now) > 0ms)
        return "You ask too many players. Wait a moment.";
    requests.ask(request.id(), player, now);
    return {};
}

std::string display_name(const GameServer& server, const PlayerRecord& player) {
    if (server.staff.is_mod(player.name())) return "[MOD] " + player.name();
    if (server.staff.is_gm(player.name())) return "[GM] " + player.name();
    return player.name();
}

PlayerRecord* meant_player(const GameServer& server, std::string_view typed) {
    const std::string part = lower(trim(typed));
    if (part.empty()) return nullptr;
    if (server.accounts.taken(part)) return server.players.find(part);
    PlayerRecord* best = nullptr;
    for (const auto& player : server.players.all()) {
        if (!contains(lower(player->name()), part)) continue;
        if (!best || player->name().size() < best->name().size()) best = player.get();
    }
    return best;
}

void handle_chat(const Request& request) {
    if (is_muted(request) || talks_too_fast(request)) return;
    const std::string message = message_of(request);
    const std::string channel(first_characters(text_or(request.packet, "channel", "Global"), LONGEST_CHANNEL));
    if (lower(channel) == "friends") {
        std::vector<std::string> listeners = friends_of(request.player);
        listeners.push_back(request.id());
        return request.server.outbox.send_to_many(listeners, spoken(request, message, "friends"));
    }
    request.server.outbox.broadcast(spoken(request, message, channel));
    request.server.tell_community(BotPath::logevent,
                                  fmt::format("[{}] {}: {}", channel, display_name(request.server, request.player),
                                              first_characters(message, TOLD_OUTSIDE)));
}

void handle_whisper(const Request& request) {
    if (is_muted(request) || talks_too_fast(request)) return;
    const std::string message = message_of(request);
    const std::string_view text = trim(message);
    if (text.empty()) return request.reply(server_line("Usage: /whisper <player> <message>"));
    const std::string typed(trim(text_or(request.packet, "target", "")));
    const PlayerRecord* target = meant_player(request.server, typed);
    if (!target) return request.reply(server_line("Whisper failed: unknown player '" + typed + "'."));
    if (!has_friend(request.player, target->name())) {
        return request.reply(server_line("Whisper failed: player is not on your friends list."));
    }
    request.server.outbox.send_to(target->name(), spoken(request, fmt::format("[Whisper] {}", text), "whisper"));
    const std::string to = display_name(request.server, *target);
    request.reply(spoken(request, fmt::format("[Whisper to {}] {}", to, text), "whisper"));
}

void handle_emote(const Request& request) {
    if (is_muted(request) || talks_too_fast(request)) return;
    const std::string message = message_of(request);
    const std::string_view text = trim(message);
    if (text.empty()) return request.reply(server_line("Usage: /emote <message>"));
    request.server.outbox.broadcast_to_map(request.player.map(), spoken(request, fmt::format("-{}-", text), "map"));
}

} // namespace qm
