/*
 * Sends text through parse_json and compares what the writers make of the result, then tries the
 * lenient readers that turn a value into a number, colour, text or flag. Malformed text must throw
 * JsonError, while as_int, as_real and as_rgb answer with nothing when a well-formed value does
 * not fit. The random reals come from a fixed seed, so a failure can be repeated.
 */
#include "base/readable_json.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>

#include "base/random.h"
#include "base/text.h"

namespace qm {
namespace {

TEST(Json, WritesEveryKindInItsOneForm) {
    struct Case {
        const char *read, *written;
    };
    for (const Case& c : {
             // Members keep the order in which they were read. A repeated key keeps its first
             // place and takes its last value, so a:1, b:2, a:3 becomes a:3, b:2.
             Case{R"( { "b" : 1 , "a" : [ ] , "c" : { } } )", R"({"b":1,"a":[],"c":{}})"},
             Case{"[2.0, 0.25, 1e-5, 1E16, 123456789.0, -0.0]", "[2.0,0.25,1e-05,1e+16,123456789.0,-0.0]"},
             Case{"[-9007199254740993, 18446744073709551615]", "[-9007199254740993,18446744073709551615]"},
             Case{R"(["é😀", "\u00e9", "\"\\\/\b\f\n\r\t\u0001\u007f"])",
                  R"(["\u00e9\ud83d\ude00","\u00e9","\"\\/\b\f\n\r\t\u0001)"
                  "\x7f\"]"},
             Case{R"({"a":1,"b":2,"a":3})", R"({"a":3,"b":2})"},
             Case{R"([NaN, Infinity, -Infinity, 1e999, "NaN, \"Infinity"])",
                  R"([NaN,Infinity,-Infinity,Infinity,"NaN, \"Infinity"])"},
             Case{R"(["\ud83d", "\ude00\ud83d\ude00", "\\ud83d"])", R"(["\ufffd","\ufffd\ud83d\ude00","\\ud83d"])"},
         }) {
        EXPECT_EQ(write_json(parse_json(c.read)), c.written) << c.read;
    }
}

TEST(Json, IsLaidOutForPeople) {
    const json::value value = parse_json(R"({"a":[0.5,"x,{\"\u00e9"],"b":{},"c":[]})");
    EXPECT_EQ(write_readable_json(value, 2),
              "{\n  \"a\": [\n    0.5,\n    \"x,{\\\"é\"\n  ],\n  \"b\": {},\n  \"c\": []\n}");
    // A byte that is not UTF-8 is shown as a question mark here, whereas parse_json refuses it.
    EXPECT_EQ(write_readable_json("\xFF", 2), "\"?\"");

    // 50'001 ones, 60 brackets deep. One to a line, with 240 spaces before each, they would take
    // some 12 million characters; the bound below allows about 311'000.
    const std::string ones = replace_all(std::string(50'000, '1'), "1", "1,") + '1';
    const std::string deep = std::string(60, '[') + ones + std::string(60, ']');
    const std::string laid_out = indent_json(deep, 4);
    EXPECT_LT(laid_out.size(), 3 * deep.size() + 11'000);
    EXPECT_EQ(write_json(parse_json(laid_out)), deep);
}

TEST(Json, RefusesWhatIsNoJson) {
    // Without one bracket at each end 64 levels remain, which must be accepted; all 65 are refused
    // below.
    const std::string deep(65, '['), end(65, ']');
    EXPECT_NO_THROW(parse_json(deep.substr(1) + end.substr(1)));
    for (const std::string& text :
         {std::string(), std::string("{} x"), std::string("[1,]"), std::string("{'a':1}"), std::string("1NaN"),
          std::string("NaN1"), std::string("-NaN"), std::string("Infinity0"), std::string("\"\xFF\""),
          std::string("\"a\nb\""), std::string("[1"), deep + end}) {
        EXPECT_THROW(parse_json(text), JsonError) << text;
    }
}

// A record that is read and saved a thousand times must not drift.
TEST(Json, KeepsRealsExactly) {
    Random random(7);
    for (int i = 0; i < 20'000; ++i) {
        // ldexp changes only the exponent, so the value keeps its full row of digits at very small
        // and very large sizes.
        const double value = std::ldexp(random.unit() - 0.5, static_cast<int>(random.whole(-300, 300)));
        EXPECT_EQ(parse_json(write_json(value)).get_double(), value);
    }
}

TEST(Json, ReadsNumbersInAnyForm) {
    struct Case {
        const char* json;
        std::optional<std::int64_t> whole;
        std::optional<double> real;
    };
    for (const Case& c :
         {Case{"3", 3, 3.0}, Case{"-3.9", -3, -3.9}, Case{"\" +12 \"", 12, 12.0}, Case{"\"3.5\"", std::nullopt, 3.5},
          Case{"true", 1, 1.0}, Case{"null", std::nullopt, std::nullopt}, Case{"\"\"", std::nullopt, std::nullopt},
          Case{"\"12 gil\"", std::nullopt, std::nullopt}, Case{"\"+-1\"", std::nullopt, std::nullopt},
          Case{"[3]", std::nullopt, std::nullopt}, Case{"NaN", std::nullopt, std::nullopt},
          Case{"\"inf\"", std::nullopt, std::nullopt}, Case{"1e300", std::nullopt, 1e300},
          Case{"9007199254740993", std::nullopt, 9007199254740992.0}}) {
        // A number is cut toward zero, -3.9 to -3, but a text must itself be whole, so "3.5" gives
        // no integer. 9007199254740993 is 2^53 + 1, which no double holds: it gives no integer,
        // and its real is the neighbour below.
        EXPECT_EQ(as_int(parse_json(c.json)), c.whole) << c.json;
        EXPECT_EQ(as_real(parse_json(c.json)), c.real) << c.json;
    }
}

TEST(Json, ReadsColoursAndKeysTolerantly) {
    // Each part is bounded to 0..255, a number in quotes counts, and a fourth part is ignored.
    EXPECT_EQ(as_rgb(parse_json("[300, -5, \"7\", 9]")), (Rgb{255, 0, 7}));
    EXPECT_EQ(as_rgb(parse_json("[1, 2]")), std::nullopt);
    EXPECT_EQ(as_rgb(parse_json("[1, 2, \"red\"]")), std::nullopt);

    const json::value value = parse_json(R"({"id":null,"player_id":7,"name":"Mira","flag":"no"})");
    const json::object& object = value.get_object();
    // A key that holds null is passed over like a missing one.
    EXPECT_EQ(*first_of(object, {"id", "player_id"}), 7);
    EXPECT_EQ(text_or(object, "player_id", ""), "7");
    EXPECT_EQ(int_or(object, "name", 5), 5);
    EXPECT_TRUE(bool_or(object, "flag", false)); // any text but the empty one
}

} // namespace
} // namespace qm
