/*
 * Checks a PNG picture without keeping its pixels. The signature comes first, then the head, whose
 * size must be the caller's; after that chunks are taken one by one, each with its checksum, until
 * the end chunk. Only then is the collected data unpacked and held against the row lengths that
 * the head implies. A chunk that is cut off or damaged ends the check with false.
 */
#include "base/png.h"

#include <zlib.h>

#include <algorithm>
#include <array>
#include <numeric>
#include <optional>
#include <string>
#include <vector>

#include "base/digest.h"

namespace qm {
namespace {

constexpr std::string_view SIGNATURE("\x89PNG\r\n\x1a\n", 8);

// Reads at most the first four bytes: 00 00 01 02 gives 258.
std::uint32_t big_endian(std::string_view bytes) {
    std::uint32_t number = 0;
    for (const char byte : bytes.substr(0, 4)) number = number << 8 | static_cast<unsigned char>(byte);
    return number;
}

// Both are views into the file's bytes and must not outlive them.
struct Chunk {
    std::string_view type, data;
};

// Takes the next chunk from the file; nothing when it is cut off or damaged.
std::optional<Chunk> take_chunk(std::string_view& file) {
    // Four bytes each for the length, the type and the checksum.
    constexpr std::size_t AROUND_THE_DATA = 12;
    // The first test makes the subtraction in the second one possible; adding to the length
    // instead could wrap in 32 bits.
    if (file.size() < AROUND_THE_DATA || big_endian(file) > file.size() - AROUND_THE_DATA) return std::nullopt;
    const std::size_t size = big_endian(file);
    const Chunk chunk{file.substr(4, 4), file.substr(8, size)};
    // The checksum covers the type and the data, but not the length.
    if (crc32(file.substr(4, 4 + size)) != big_endian(file.substr(8 + size))) return std::nullopt;
    file.remove_prefix(AROUND_THE_DATA + size);
    return chunk;
}

// What its first chunk says of the picture.
struct Head {
    std::uint32_t width = 0, height = 0, depth = 0, colour = 0;
    bool interlaced = false;

    // How many bits a pixel has; 0: there is no such picture.
    std::uint32_t bits() const {
        // Both tables are indexed by the colour type, and the zeros at 1 and 5 stand for types
        // that don't exist. A depth that is a power of two is its own bit in the set of permitted
        // depths: colour 6 with depth 8 gives 4 * 8 = 32 bits, while depth 3 is refused.
        constexpr std::array<std::uint32_t, 7> CHANNELS{1, 0, 3, 1, 2, 0, 4};
        constexpr std::array<std::uint32_t, 7> DEPTHS{1 | 2 | 4 | 8 | 16, 0, 8 | 16, 1 | 2 | 4 | 8, 8 | 16, 0, 8 | 16};
        const bool has_depth = colour < DEPTHS.size() && (depth & (depth - 1)) == 0 && (depth & DEPTHS[colour]) != 0;
        return has_depth ? CHANNELS[colour] * depth : 0;
    }
};

std::optional<Head> read_head(const Chunk& chunk) {
    if (chunk.type != "IHDR" || chunk.data.size() != 13) return std::nullopt;
    const auto byte = [&](std::size_t at) { return static_cast<unsigned char>(chunk.data[at]); };
    const Head head{big_endian(chunk.data), big_endian(chunk.data.substr(4)), byte(8), byte(9), byte(12) == 1};
    // The standard knows one way of compression and one of filtering, both 0, and an interlace of
    // 0 or 1.
    const bool is_known = byte(10) == 0 && byte(11) == 0 && byte(12) <= 1;
    return is_known && head.bits() > 0 ? std::optional(head) : std::nullopt;
}

// The length of each row of pixels as they are packed, with the byte in front of it that says how. An interlaced
// picture comes as seven coarse ones.
std::vector<std::size_t> rows_of(const Head& head) {
    struct Grid {
        std::uint32_t x, y, dx, dy;
    };
    static constexpr Grid WHOLE{0, 0, 1, 1};
    // Each pass has its first column and row, then the steps between its columns and rows.
    static constexpr std::array<Grid, 7> INTERLACED{
        {{0, 0, 8, 8}, {4, 0, 8, 8}, {0, 4, 4, 8}, {2, 0, 4, 4}, {0, 2, 2, 4}, {1, 0, 2, 2}, {0, 1, 1, 2}}};
    std::vector<std::size_t> rows;
    const auto add = [&](const Grid& grid) {
        // Counts the columns that the pass hits. For the second pass, a picture 5 wide has (5 - 4
        // - 1) / 8 + 1 = 1, and one 4 wide has none and so adds no rows.
        const std::uint32_t width = head.width > grid.x ? (head.width - grid.x - 1) / grid.dx + 1 : 0;
        for (std::uint32_t y = grid.y; width > 0 && y < head.height; y += grid.dy) {
            // Bits are rounded up to whole bytes: 10 pixels of 1 bit take 2, and 3 with the byte
            // in front.
            rows.push_back(1 + (std::size_t{width} * head.bits() + 7) / 8);
        }
    };
    if (head.interlaced) {
        std::ranges::for_each(INTERLACED, add);
    } else {
        add(WHOLE);
    }
    return rows;
}

bool unpacks_to(std::string_view packed, const std::vector<std::size_t>& rows) {
    uLongf size = std::accumulate(rows.begin(), rows.end(), uLongf{0});
    std::string pixels(size, '\0');
    const auto* from = reinterpret_cast<const Bytef*>(packed.data());
    const int result = ::uncompress(reinterpret_cast<Bytef*>(pixels.data()), &size, from, packed.size());
    // Too much data fails in zlib, since the buffer has just the expected size; too little shows
    // in the smaller `size`.
    if (result != Z_OK || size != pixels.size()) return false;

    constexpr char WAYS_TO_PACK_A_ROW = 5;
    std::size_t at = 0;
    for (const std::size_t row : rows) {
        // The byte in front of a row names its filter, 0 to 4.
        if (static_cast<unsigned char>(pixels[at]) >= WAYS_TO_PACK_A_ROW) return false;
        at += row;
    }
    return true;
}

} // namespace

bool is_whole_png(std::string_view file, std::uint32_t width, std::uint32_t height) {
    if (!file.starts_with(SIGNATURE)) return false;
    file.remove_prefix(SIGNATURE.size());
    const auto first = take_chunk(file);
    const auto head = first ? read_head(*first) : std::nullopt;
    // Comparing the size here also means that the buffer for the pixels is only as large as the
    // caller's size calls for.
    if (!head || head->width != width || head->height != height) return false;

    constexpr std::uint32_t PALETTE = 3;
    bool lacks_palette = head->colour == PALETTE;
    std::string packed;
    while (const auto chunk = take_chunk(file)) {
        // The one way to true. Whatever follows the end chunk isn't looked at.
        if (chunk->type == "IEND") return !lacks_palette && unpacks_to(packed, rows_of(*head));
        if (chunk->type == "PLTE") lacks_palette = false;
        // The pieces form a single zlib stream, so they are joined before unpacking.
        if (chunk->type == "IDAT") packed += chunk->data;
    }
    return false;
}

} // namespace qm
