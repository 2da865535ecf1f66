/*
 * Tests the line format of the connection in both directions: encode_packet turns a JSON object
 * into a line, LineReader cuts arriving bytes into lines, and decode_line tells what a line holds.
 * The helper lines_of feeds a stream in pieces of a chosen size, so that the same text can be cut
 * at many places. The last test sends damaged packets through decoding and encoding and back.
 */
#include "wire/wire.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/mutations.h"

namespace qm {
namespace {

using Kind = DecodedLine::Kind;

TEST(Wire, WritesAPacketAsOneLineOfAscii) {
    json::object packet{{"type", "chat"}, {"message", "h\u00e9"}};
    // Escaping é keeps the line in ASCII, and the keys stay in the order in which they were put
    // in.
    EXPECT_EQ(encode_packet(packet), "{\"type\":\"chat\",\"message\":\"h\\u00e9\"}\n");
    EXPECT_EQ(encode_packet({}), "{}\n");
}

TEST(Wire, TellsWhatALineIs) {
    struct Case {
        std::string line;
        Kind kind;
    };
    // A carriage return at the end is let pass, and two objects on one line are malformed. The
    // 100'000 brackets stand for nesting so deep that it must end in an error and not in a used-up
    // stack.
    for (const Case& c :
         {Case{"{\"type\":\"move\"}\r", Kind::packet}, Case{"", Kind::blank}, Case{" \t\r", Kind::blank},
          Case{"[1]", Kind::not_an_object}, Case{"3", Kind::not_an_object}, Case{"{\"a\":}", Kind::malformed},
          Case{"{} {}", Kind::malformed}, Case{std::string(100'000, '['), Kind::malformed}}) {
        const DecodedLine decoded = decode_line(c.line, BadBytes::replace);
        EXPECT_EQ(decoded.kind, c.kind) << c.line.substr(0, 40);
        // There is an error text exactly for the two kinds that are neither a packet nor blank.
        EXPECT_EQ(decoded.error.empty(), c.kind == Kind::packet || c.kind == Kind::blank) << c.line.substr(0, 40);
    }
}

TEST(Wire, ReplacesOrDropsBytesThatAreNoText) {
    const std::string line = "{\"name\":\"Mi\xFFra\"}";
    EXPECT_EQ(decode_line(line, BadBytes::replace).packet.at("name"), "Mi\uFFFDra");
    EXPECT_EQ(decode_line(line, BadBytes::drop).packet.at("name"), "Mira");
    // Bad bytes go before the line is judged, so one that consisted of nothing else is blank.
    EXPECT_EQ(decode_line("\xFF", BadBytes::drop).kind, Kind::blank);
}

std::vector<std::string> lines_of(std::string_view stream, std::size_t piece, std::size_t limit) {
    LineReader reader(limit);
    std::vector<std::string> lines;
    const auto collect = [&](std::optional<LineReader::Line> line) {
        if (line) lines.push_back(line->too_long ? "(too long)" : line->text);
        return line.has_value();
    };
    // The last piece may be shorter, and remove_prefix mustn't be given more than is left, hence
    // the min.
    for (; !stream.empty(); stream.remove_prefix(std::min(piece, stream.size()))) {
        reader.feed(stream.substr(0, piece));
        // One piece can complete several lines, so next is asked until it has none.
        while (collect(reader.next())) {
        }
    }
    // The text after the last line break comes out through rest, and afterwards the reader must be
    // empty.
    collect(reader.rest());
    EXPECT_FALSE(reader.next());
    return lines;
}

TEST(Wire, CutsAStreamIntoTheSameLinesHoweverItArrives) {
    for (const std::size_t piece : {1, 2, 3, 7, 100}) {
        // With a limit of 8 the line of eight digits passes and that of nine doesn't, and the
        // reader goes on with the line after it.
        EXPECT_THAT(lines_of("one\n\n12345678\n123456789\nafter\nlast", piece, 8),
                    testing::ElementsAre("one", "", "12345678", "(too long)", "after", "last"))
            << piece;
        EXPECT_THAT(lines_of("one\n1234567890", piece, 8), testing::ElementsAre("one", "(too long)")) << piece;
    }
}

TEST(Wire, HoldsNoMoreThanTheLimitOfAnEndlessLine) {
    LineReader reader(1000);
    const std::string piece(500, 'x');
    int reports = 0;
    for (int i = 0; i < 1000; ++i) {
        reader.feed(piece);
        while (reader.next()) ++reports;
    }
    // 500'000 bytes without a line break are reported once, before the line has ended.
    EXPECT_EQ(reports, 1);
    reader.feed("\n{}\n");
    // The break ends the overlong line without another report, so the next line is the first thing
    // that comes.
    EXPECT_EQ(reader.next()->text, "{}");
}

// What can be read can be written, and reads back as the same packet.
TEST(Wire, SurvivesDamagedPackets) {
    const std::string good = encode_packet(json::object{
        {"type", "player_update"},
        {"data", {{"name", "Mi\"ra \U0001F600"}, {"x", 12}, {"gold", 2.5e-7}, {"tags", {nullptr, true, -1}}}}});
    // These pieces sit on the edges of the format: words that JSON doesn't know, half of a
    // surrogate pair, a number beyond double, one beyond a signed 64-bit integer, and a character
    // cut off before its last byte.
    test::Mutator damage(
        41, {"NaN", "-Infinity", "\\ud83d", "\\", "\"", "{", "]", ",", "1e999", "9999999999999999999", "\xE2\x82"});
    int packets = 0, malformed = 0;
    for (std::int64_t round = test::fuzz_rounds(); round > 0; --round) {
        const DecodedLine decoded = decode_line(damage(good), round % 2 ? BadBytes::replace : BadBytes::drop);
        if (decoded.kind == Kind::malformed) ++malformed;
        if (decoded.kind != Kind::packet) continue;
        ++packets;
        const std::string line = encode_packet(decoded.packet);
        // Compares the written lines and not the packets; the first encoding has to be one that
        // decoding and encoding leave as it is.
        EXPECT_EQ(encode_packet(decode_line(line, BadBytes::drop).packet), line);
    }
    // Without these two the test would also pass if the damage never left a readable packet, or
    // never broke one.
    EXPECT_GT(packets, 0);
    EXPECT_GT(malformed, 0);
}

} // namespace
} // namespace qm
