/*
 * Joins a program, its settings and its pack into one file, and finds them again from the end of
 * it. The writer appends the settings, the pack, their two sizes and the magic. The reader goes
 * the other way: the tail has a fixed length, so it is read first, and subtracting the sizes gives
 * where each part starts. The settings of the running program come through the same reader.
 */
#include "base/package.h"

#include <fstream>
#include <stdexcept>

#include "base/little_endian.h"
#include "base/settings.h"

namespace qm {
namespace {

// The length is given because the text holds zero bytes, at which a plain C string would end.
constexpr std::string_view MAGIC("QMONE1\0\0", 8);
constexpr std::size_t TAIL_BYTES = 8 + 8 + MAGIC.size(); // the sizes of the settings and of the pack, and the magic

std::string whole_file(const fs::path& file) {
    auto bytes = read_file(file);
    if (!bytes) throw std::runtime_error("there is no file " + file.string());
    return *std::move(bytes);
}

} // namespace

std::optional<Package> read_package(const fs::path& file) {
    std::error_code error;
    const std::uint64_t size = fs::file_size(file, error);
    // This also keeps the subtraction for `tail_start` from wrapping below zero.
    if (error || size < TAIL_BYTES) return std::nullopt;
    std::ifstream stream(file, std::ios::binary);
    // A failed read leaves its mark in `stream`, which is asked once, at the end.
    const auto read_at = [&stream](std::uint64_t place, std::uint64_t count) {
        std::string bytes(count, '\0');
        stream.seekg(static_cast<std::streamoff>(place));
        stream.read(bytes.data(), static_cast<std::streamsize>(count));
        return bytes;
    };

    const std::uint64_t tail_start = size - TAIL_BYTES;
    const std::string tail = read_at(tail_start, TAIL_BYTES);
    if (!tail.ends_with(MAGIC)) return std::nullopt;
    const auto settings_size = from_little_endian<std::uint64_t>(tail.data());
    const auto pack_size = from_little_endian<std::uint64_t>(tail.data() + 8);
    // Subtracting instead of adding the two sizes keeps huge numbers in a damaged tail from
    // overflowing.
    if (pack_size > tail_start || settings_size > tail_start - pack_size) return std::nullopt;

    // With a tail at 1000, a pack of 700 and settings of 200, the pack starts at 300 and the
    // program is 100 long.
    const std::uint64_t pack_start = tail_start - pack_size, program_size = pack_start - settings_size;
    Package package{program_size, read_at(program_size, settings_size), pack_start, pack_size};
    return stream ? std::optional(std::move(package)) : std::nullopt;
}

void write_package(const fs::path& program, std::string_view settings, const fs::path& pack, const fs::path& file) {
    // Both inputs are in memory before anything is written, so `file` may be one of them.
    std::string bytes = whole_file(program);
    if (const auto old = read_package(program)) bytes.resize(old->program_size);
    const std::string data = whole_file(pack);
    bytes += settings;
    bytes += data;
    // The reader expects this order: settings first, then pack.
    append_little_endian<std::uint64_t>(bytes, settings.size());
    append_little_endian<std::uint64_t>(bytes, data.size());
    bytes += MAGIC;
    using fs::perms;
    write_atomically(
        file, bytes,
        perms::owner_all | perms::group_read | perms::group_exec | perms::others_read | perms::others_exec);
}

std::vector<std::pair<std::string, std::string>> shipped_settings() {
    std::string text;
    for (const fs::path& folder : program_folders()) {
        const auto beside = read_file(folder / "client.env");
        if (!beside) continue;
        // The added line break keeps a last line without one from running into the packaged
        // settings.
        text = *beside + '\n';
        break;
    }
    if (const auto package = read_package(program_file())) text += package->settings;
    return parse_settings(text);
}

} // namespace qm
