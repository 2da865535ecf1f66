// What a slash command is given. Who may use it, and with how many words, has been tested by then: see
// command_table.cpp.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "server/handlers/request.h"

namespace qm {

struct Command : Request {
    std::vector<std::string> words; // those behind the command's name

    // The words from this one on, with single blanks between them.
    std::string rest(std::size_t first = 0) const;
    // `number` throws when the word is no whole number, `named_player` when it names nobody who is online.
    std::int64_t number(std::size_t word) const;
    PlayerRecord& named_player(std::size_t word) const;

    // `say` answers in the voice of the server, `report` does the same behind "[GM] ".
    void say(std::string_view text) const;
    void report(std::string_view text) const;
    // Whom the staff means, by `meant_player`. When that is nobody, the sender has been told so.
    PlayerRecord* target(std::string_view name) const;
    // Tells somebody what the staff has done to him, unless he did it himself.
    void notify(const PlayerRecord& other, std::string_view text) const;
};

json::object staff_line(std::string_view text);
std::optional<std::int64_t> whole_number(std::string_view word);

} // namespace qm
