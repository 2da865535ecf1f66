// Digests, check sums and the text forms of bytes.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace qm {

using Sha256 = std::array<std::uint8_t, 32>;

Sha256 sha256(std::string_view bytes);
std::uint32_t crc32(std::string_view bytes);

// Two lower case digits for each byte, the high half first: 0x0A gives "0a".
std::string to_hex(const std::uint8_t* bytes, std::size_t count);
template <std::size_t N>
std::string to_hex(const std::array<std::uint8_t, N>& bytes) {
    return to_hex(bytes.data(), N);
}

std::string to_base64(std::string_view bytes);
// Nothing when the length isn't a multiple of 4 or a foreign character occurs; padding is
// required.
std::optional<std::string> from_base64(std::string_view text);

} // namespace qm
