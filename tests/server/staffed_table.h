#pragma once

#include "base/digest.h"
#include "base/text.h"
#include "server/table.h"

namespace qm {

// A table with a game master, a moderator and two players, the name of one being a part of the other's.
struct StaffedTable : testing::Test {
    static ServerSettings settings() {
        ServerSettings settings;
        settings.gm_ids = "Gia";
        settings.mod_ids = "Moe";
        return settings;
    }

    // The chat lines that he has got since he was last asked, with " | " between them.
    static std::string reads(Seat& seat) {
        std::vector<std::string> lines;
        for (const json::object& line : seat.heard("chat")) lines.push_back(text_or(line, "message", ""));
        seat.clear();
        return join(lines, " | ");
    }
    // What he reads after typing this; "error" when the command failed.
    static std::string types(Seat& seat, std::string_view text) {
        seat.clear();
        seat.says({{"type", "command"}, {"text", text}});
        return seat.heard("error").empty() ? reads(seat) : "error";
    }

    Table table{settings()};
    Seat &gia = table.join("Gia"), &moe = table.join("Moe"), &ann = table.join("Ann"), &annabel = table.join("Annabel");
};

// The head of a PNG file, and nothing of sense behind it.
inline std::string png_of(int width, int height, std::size_t bytes = 100, char filling = 'x') {
    std::string png("\x89PNG\r\n\x1a\n\0\0\0\rIHDR", 16);
    for (const int side : {width, height}) png += {'\0', '\0', static_cast<char>(side >> 8), static_cast<char>(side)};
    png.resize(bytes, filling);
    return png;
}

} // namespace qm
