// The one form in which client and server speak: every packet is a JSON object on a line of its own.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "base/json.h"

namespace qm {

inline constexpr std::size_t MAX_LINE_BYTES = 2'097'152;

// The packet's line with its line feed.
std::string encode_packet(const json::object& packet);

// What one line turned out to be. A line that is blank is no packet and no fault.
struct DecodedLine {
    enum class Kind { packet, blank, malformed, too_wide, not_an_object } kind = Kind::blank;
    json::object packet;
    std::string error;
};

enum class BadBytes { replace, drop }; // what becomes of invalid UTF-8: the client replaces it, the server drops it
// A line is too wide when it has more than `most_pairs` (see `parse_foreign_json`).
DecodedLine decode_line(std::string_view line, BadBytes bad_bytes, std::size_t most_pairs = SIZE_MAX);

// Cuts a stream of bytes into lines. A line beyond the limit is reported once and forgotten up to its line feed, so
// that no sender can make the reader hold more than the limit.
class LineReader {
public:
    explicit LineReader(std::size_t limit = MAX_LINE_BYTES) : limit_(limit) {}

    // The limit from now on, also for the line that is coming in.
    void limit_to(std::size_t limit) { limit_ = limit; }
    void feed(std::string_view bytes);

    struct Line {
        std::string text;      // without its line feed
        bool too_long = false; // then the text is empty
    };
    std::optional<Line> next();
    // What stands in the buffer when the stream has ended: a last line without line feed.
    std::optional<Line> rest();

private:
    std::string buffer_;
    std::size_t start_ = 0;   // of the next line
    std::size_t scanned_ = 0; // no line feed before this place
    std::size_t limit_;
    bool skipping_ = false;
};

} // namespace qm
