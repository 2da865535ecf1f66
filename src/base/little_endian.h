// Numbers as our files hold them: the lowest byte first.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

namespace qm {

template <class Number>
Number from_little_endian(const char* bytes) {
    Number number = 0;
    for (std::size_t i = 0; i < sizeof(Number); ++i) {
        number |= static_cast<Number>(static_cast<Number>(static_cast<std::uint8_t>(bytes[i])) << (8 * i));
    }
    return number;
}

template <class Number>
void append_little_endian(std::string& bytes, Number number) {
    for (std::size_t i = 0; i < sizeof(Number); ++i) bytes += static_cast<char>(number >> (8 * i) & 0xFF);
}

} // namespace qm
