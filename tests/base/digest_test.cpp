/*
 * Checks the hashes against well-known values, and base64 in both directions.
 */
#include "base/digest.h"

#include <gtest/gtest.h>

namespace qm {
namespace {

TEST(Digest, MatchesThePublishedExamples) {
    EXPECT_EQ(to_hex(sha256("abc")), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    EXPECT_EQ(crc32("123456789"), 0xCBF43926u);
}

TEST(Digest, TurnsBytesIntoBase64AndBack) {
    struct Case {
        std::string bytes, text;
    };
    for (const Case& c :
         {Case{"", ""}, Case{"f", "Zg=="}, Case{"fo", "Zm8="}, Case{"foo", "Zm9v"}, Case{"\xFF\xFE\x00z", "//4="}}) {
        EXPECT_EQ(to_base64(c.bytes), c.text);
        EXPECT_EQ(from_base64(c.text), c.bytes);
    }
    // Refused are missing or misplaced padding, text after the padding, a space, and the "-" of
    // the URL alphabet.
    for (const char* wrong : {"Zg=", "Zg", "Z===", "Zg==Zg==", "Zm 9", "Zm9-"})
        EXPECT_EQ(from_base64(wrong), std::nullopt) << wrong;
}

} // namespace
} // namespace qm
