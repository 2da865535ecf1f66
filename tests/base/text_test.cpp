/*
 * Checks the text helpers by example: letter case, splitting and joining, replacing, and the
 * handling of control characters and malformed UTF-8.
 */
#include "base/text.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

TEST(Text, RaisesAndLowersLettersByTheirPlaceInTheWord) {
    // A letter is raised after anything that is no letter, hence "3Rd". The é is left as it is,
    // since only ASCII letters change.
    EXPECT_EQ(title_case("beast-master OF the 3rd éclair"), "Beast-Master Of The 3Rd éclair");
    EXPECT_EQ(capitalize("bEAST master"), "Beast master");
    EXPECT_EQ(normalize_name("Healing Light (II)"), "healinglightii");
    EXPECT_TRUE(equal_ignoring_case("Wendlemoor", "wENDLEMOOR"));
    EXPECT_FALSE(equal_ignoring_case("Wendlemoor", "Wendlemoo"));
}

TEST(Text, SplitsAndJoinsWithoutLosingEmptyParts) {
    EXPECT_EQ(split("a,,b,", ','), (std::vector<std::string>{"a", "", "b", ""}));
    EXPECT_EQ(join({"a", "", "b"}, ", "), "a, , b");
    EXPECT_EQ(replace_all("aaa", "a", "aa"), "aaaaaa");
    // The search goes on behind what was replaced: "aba" becomes "a", then "ba-ab" holds no match.
    // The "aba" that arises in the result is not replaced again.
    EXPECT_EQ(replace_all("ababa-ab", "aba", "a"), "aba-ab");
    // A packet full of them keeps nobody busy for minutes.
    EXPECT_EQ(replace_all(std::string(2'000'000, '\''), "''", "s"), std::string(1'000'000, 's'));
    EXPECT_EQ(trim(" \t a b\r\n"), "a b");
    EXPECT_EQ(trim(" \n"), "");
}

TEST(Text, ShowsControlCharactersInsteadOfObeyingThem) {
    // U+009B is a control character of two bytes in UTF-8, and is shown by its code; the é, also
    // two bytes, passes.
    EXPECT_EQ(escape_control("a\nb\r\t\x1b[2J\x7f\u009b é"), "a\\nb\\r\\t\\x1b[2J\\x7f\\x9b é");
}

// A decoder that is too kind lets "/" or a quote pass in disguise.
TEST(Text, TellsUtf8FromOtherBytes) {
    struct Case {
        const char* what;
        std::string bytes, repaired;
    };
    // A sequence that began well and was cut short gives one mark, so E2 82 is one. Bytes that can
    // never begin or continue a character there give one mark each, so E0 80 AF is three.
    for (const Case& c :
         {Case{"plain", "aé€😀", "aé€😀"}, Case{"overlong slash", "a\xC0\xAF", "a??"},
          Case{"overlong in three", "\xE0\x80\xAF", "???"}, Case{"surrogate", "\xED\xA0\x80", "???"},
          Case{"beyond the last character", "\xF4\x90\x80\x80", "????"},
          Case{"cut short, then text", "\xE2\x82x", "?x"}, Case{"cut short at the end", "\xF0\x9F\x98", "?"},
          Case{"lone continuation", "\x80z", "?z"}}) {
        EXPECT_EQ(is_utf8(c.bytes), c.bytes == c.repaired) << c.what;
        EXPECT_EQ(repair_utf8(c.bytes, "?"), c.repaired) << c.what;
    }
}

} // namespace
} // namespace qm
