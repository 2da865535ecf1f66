#pragma once

#include <zlib.h>

#include <cstdint>
#include <string>

#include "base/digest.h"

namespace qm {

// A PNG file made from its parts, whether they fit together or not. Without another word it is black.
struct PngFile {
    std::uint32_t width = 0, height = 0;
    char depth = 1, colour = 0;
    bool is_interlaced = false;
    std::string pixels = std::string((1 + width / 8) * height, '\0'); // each row with the byte in front of it
    std::string text;

    std::string bytes() const {
        std::string packed(::compressBound(pixels.size()), '\0');
        uLongf size = packed.size();
        ::compress(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(pixels.data()),
                   pixels.size());
        packed.resize(size);
        const std::string head = number(width) + number(height) + depth + colour + '\0' + '\0' + char(is_interlaced);
        return "\x89PNG\r\n\x1a\n" + chunk("IHDR", head) + (colour == 3 ? chunk("PLTE", "rgb") : "") +
               (text.empty() ? "" : chunk("tEXt", text)) + chunk("IDAT", packed) + chunk("IEND", "");
    }

private:
    static std::string number(std::size_t value) {
        std::string four;
        for (int shift = 24; shift >= 0; shift -= 8) four += static_cast<char>(value >> shift & 0xFF);
        return four;
    }
    static std::string chunk(const std::string& type, const std::string& data) {
        return number(data.size()) + type + data + number(crc32(type + data));
    }
};

} // namespace qm
