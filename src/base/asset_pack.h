#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace qm {

enum class AssetFault { not_found, format, io };

struct AssetError : std::runtime_error {
    AssetError(AssetFault which, const std::string& message) : std::runtime_error(message), fault(which) {}
    AssetFault fault;
};
// An error with the name of its kind: "NotFound: tiles/grass.png".
std::string describe(const AssetError& error);

// One file that holds all pictures, sounds, music, fonts, maps and tables: an index, then each entry as an enciphered
// zlib stream. The index is read once; contents are read, deciphered and checked at every call, since callers keep
// what they decode. Nothing in a damaged file is believed: sizes are held against the file before memory is taken.
class AssetPack {
public:
    // `file` is a pack, or a packaged client with one in it.
    AssetPack(const std::filesystem::path& file, std::string_view secret);

    const std::filesystem::path& file() const { return file_; }
    // All entry paths, in the order of the index.
    const std::vector<std::string>& list() const { return names_; }
    bool exists(std::string_view path) const;
    std::string read(std::string_view path) const;

private:
    struct Entry {
        std::uint64_t offset, plain_size, stored_size;
        std::uint32_t crc;
        std::array<std::uint8_t, 16> nonce;
    };

    std::filesystem::path file_;
    std::array<std::uint8_t, 32> key_;
    std::uint64_t data_start_ = 0;
    std::vector<std::string> names_;
    std::unordered_map<std::string, Entry> entries_;
    mutable std::ifstream stream_;
};

// Writes the files below `folder` as a pack: the same files give the same bytes. Returns how many. A file that can't be
// read or written throws std::system_error.
std::size_t write_asset_pack(const std::filesystem::path& folder, const std::filesystem::path& pack,
                             std::string_view secret);

} // namespace qm
