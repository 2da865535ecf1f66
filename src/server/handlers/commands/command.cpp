#include "server/handlers/commands/command.h"

#include <stdexcept>

#include "base/text.h"
#include "server/handlers/chat.h"

namespace qm {

json::object staff_line(std::string_view text) { return server_line(std::string("[GM] ").append(text)); }

std::optional<std::int64_t> whole_number(std::string_view word) { return as_int(json::value(word)); }

std::string Command::rest(std::size_t first) const {
    return join({words.begin() + static_cast<std::ptrdiff_t>(first), words.end()}, " ");
}

std::int64_t Command::number(std::size_t word) const {
    const auto value = whole_number(words.at(word));
    if (!value) throw std::runtime_error("'" + words[word] + "' is no whole number");
    return *value;
}

PlayerRecord& Command::named_player(std::size_t word) const {
    PlayerRecord* named = server.players.find(words.at(word));
    if (!named) throw std::runtime_error("'" + words[word] + "' is not online");
    return *named;
}

void Command::say(std::string_view text) const { reply(server_line(text)); }

void Command::report(std::string_view text) const { reply(staff_line(text)); }

PlayerRecord* Command::target(std::string_view name) const {
    PlayerRecord* meant = meant_player(server, name);
    if (!meant) report(fmt::format("Player '{}' not found.", name));
    return meant;
}

void Command::notify(const PlayerRecord& other, std::string_view text) const {
    if (&other != &player) server.outbox.send_to(other.name(), staff_line(text));
}

} // namespace qm
