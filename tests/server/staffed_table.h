#pragma once

#include "base/digest.h"
#include "base/text.h"
#include "server/table.h"
#include "tools/png_file.h"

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

// A picture as a PNG file of so many bytes.
inline std::string png_of(std::uint32_t width, std::uint32_t height, std::size_t bytes = 1'000, char text = 'x') {
    PngFile file{.width = width, .height = height, .text = "x"};
    file.text.resize(1 + bytes - file.bytes().size(), text);
    return file.bytes();
}

} // namespace qm
