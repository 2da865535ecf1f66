/*
 * Turns packets into lines of JSON and received bytes back into packets. `LineReader` collects
 * bytes in whatever pieces they come and hands out whole lines; `decode_line` makes a packet of
 * one line, or says what is wrong with it. Bad input is reported in the results: a `Kind` for the
 * JSON errors caught here, a flag for a line over the limit.
 */
#include "wire/wire.h"

#include <utility>

#include "base/foreign_json.h"
#include "base/text.h"

namespace qm {

std::string encode_packet(const json::object& packet) {
    std::string line;
    append_json(line, packet);
    line += '\n';
    return line;
}

namespace {

DecodedLine decode(std::string_view line, std::size_t most_pairs) {
    DecodedLine decoded;
    // A blank line is no error: the result goes back as it was created.
    if (trim(line).empty()) return decoded;
    try {
        json::value value = parse_foreign_json(line, most_pairs);
        if (json::object* packet = value.if_object()) {
            decoded.kind = DecodedLine::Kind::packet;
            decoded.packet = std::move(*packet);
        } else {
            decoded.kind = DecodedLine::Kind::not_an_object;
            decoded.error = "the packet is not a JSON object";
        }
    } catch (const JsonTooWide& error) {
        // Kept apart from malformed, since `decode_line` attempts a repair only for that kind.
        decoded.kind = DecodedLine::Kind::too_wide;
        decoded.error = error.what();
    } catch (const JsonError& error) {
        decoded.kind = DecodedLine::Kind::malformed;
        decoded.error = error.what();
    }
    return decoded;
}

} // namespace

DecodedLine decode_line(std::string_view line, BadBytes bad_bytes, std::size_t most_pairs) {
    DecodedLine decoded = decode(line, most_pairs);
    // The parser refuses bad bytes, so only a refused line has to be searched for them.
    if (decoded.kind != DecodedLine::Kind::malformed || is_utf8(line)) return decoded;
    // The repaired line is tried once, and that result stands, even if it is malformed again.
    return decode(repair_utf8(line, bad_bytes == BadBytes::replace ? "\uFFFD" : ""), most_pairs);
}

void LineReader::feed(std::string_view bytes) {
    // Lines already handed out go first, so that the buffer stays as small as what is still unread.
    buffer_.erase(0, start_);
    // `scanned_` is never less than `start_`, so this can't wrap below zero.
    scanned_ -= start_;
    start_ = 0;
    buffer_ += bytes;
}

// Call it until it returns nothing, then feed more. After "ab\ncd" it gives "ab", then nothing;
// "e\n" completes "cde", and the search resumes behind the "d" instead of at the start of the
// line.
std::optional<LineReader::Line> LineReader::next() {
    while (true) {
        const auto end = buffer_.find('\n', scanned_);
        const bool complete = end != std::string::npos;
        const std::size_t length = (complete ? end : buffer_.size()) - start_;
        // The limit excludes the line feed, and a line of exactly that length passes.
        if (length > limit_ && !skipping_) {
            // Reported at once, not at its line feed, which may never come.
            skipping_ = true;
            return Line{{}, true};
        }
        if (!complete) {
            scanned_ = buffer_.size();
            // What belongs to a skipped line counts as handed out, so the next `feed` erases it
            // and an endless line doesn't pile up.
            if (skipping_) start_ = scanned_;
            return std::nullopt;
        }
        const std::size_t line_start = start_;
        start_ = scanned_ = end + 1;
        // The end of a line already reported as too long only ends the skipping, and the loop goes
        // on to the next line.
        if (!std::exchange(skipping_, false)) return Line{buffer_.substr(line_start, length), false};
    }
}

// For the end of the input: the last line may lack its line feed. Drain `next` first, or several
// lines come back as one, without a check of the limit. Afterwards the reader is as empty as a new
// one.
std::optional<LineReader::Line> LineReader::rest() {
    const bool unread = !skipping_ && start_ < buffer_.size();
    std::optional<Line> last;
    if (unread) last = Line{buffer_.substr(start_), false};
    buffer_.clear();
    start_ = scanned_ = 0;
    skipping_ = false;
    return last;
}

} // namespace qm
