/*
 * Wraps the SHA-256 of OpenSSL and the CRC-32 of zlib, and writes bytes as hex or Base64 text.
 * Both directions of Base64 rest on one alphabet, from which the decoding table is built at
 * compile time.
 */
#include "base/digest.h"

#include <openssl/sha.h>
#include <zlib.h>

namespace qm {
namespace {

constexpr std::string_view BASE64 = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// What each character stands for; -1 for those that are none of them.
constexpr auto BASE64_VALUES = [] {
    std::array<std::int8_t, 256> values{};
    values.fill(-1);
    // The cast to an unsigned byte matters wherever `char` is signed and may be negative, here and
    // at the lookup in `from_base64`.
    for (std::size_t i = 0; i < BASE64.size(); ++i) values[std::uint8_t(BASE64[i])] = static_cast<std::int8_t>(i);
    return values;
}();

const std::uint8_t* as_bytes(std::string_view text) { return reinterpret_cast<const std::uint8_t*>(text.data()); }

} // namespace

Sha256 sha256(std::string_view bytes) {
    Sha256 digest;
    SHA256(as_bytes(bytes), bytes.size(), digest.data());
    return digest;
}

std::uint32_t crc32(std::string_view bytes) {
    // `crc32_z` takes the length as a `size_t`, so long input isn't cut to zlib's narrower `uInt`.
    return static_cast<std::uint32_t>(::crc32_z(0, as_bytes(bytes), bytes.size()));
}

std::string to_hex(const std::uint8_t* bytes, std::size_t count) {
    std::string text;
    text.reserve(count * 2);
    for (std::size_t i = 0; i < count; ++i) {
        text += "0123456789abcdef"[bytes[i] >> 4];
        text += "0123456789abcdef"[bytes[i] & 15];
    }
    return text;
}

std::string to_base64(std::string_view bytes) {
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (std::size_t i = 0; i < bytes.size(); i += 3) {
        const std::string_view group = bytes.substr(i, 3);
        std::uint32_t bits = 0;
        for (std::size_t k = 0; k < 3; ++k) {
            // Missing bytes of the last group count as zero, so that the shifts below stay the
            // same.
            bits = bits << 8 | (k < group.size() ? static_cast<std::uint8_t>(group[k]) : 0u);
        }
        // A group of n bytes gives n + 1 characters, then padding: "M" is 0x4D, the bits 0x4D0000
        // give 19 and 16, and the text is "TQ==".
        for (std::size_t k = 0; k < 4; ++k) text += k <= group.size() ? BASE64[bits >> (18 - 6 * k) & 63] : '=';
    }
    return text;
}

std::optional<std::string> from_base64(std::string_view text) {
    if (text.size() % 4 != 0) return std::nullopt;
    std::size_t padding = 0;
    // At most two signs are taken off; a third one meets -1 in the table and fails the whole text.
    while (padding < 2 && !text.empty() && text.back() == '=') {
        text.remove_suffix(1);
        ++padding;
    }
    std::string bytes;
    bytes.reserve(text.size() / 4 * 3 + 2);
    std::uint32_t bits = 0;
    int held = 0;
    for (const char c : text) {
        const auto value = BASE64_VALUES[static_cast<std::uint8_t>(c)];
        if (value < 0) return std::nullopt;
        bits = bits << 6 | static_cast<std::uint32_t>(value);
        held += 6;
        // `held` counts the low bits not yet written; older ones may run out at the top unharmed.
        // For "TQ==", 12 bits give the byte 0x4D, and the 4 left over are dropped.
        if (held >= 8) {
            held -= 8;
            bytes += static_cast<char>(bits >> held & 0xFF);
        }
    }
    return bytes;
}

} // namespace qm
