// The single-block calls below are marked as old in favour of an interface that takes longer to set up than to digest
// a block; a pack needs a digest for every 32 bytes.
#define OPENSSL_SUPPRESS_DEPRECATED

#include "base/asset_pack.h"

#include <fmt/format.h>
#include <openssl/sha.h>
#include <zlib.h>

#include <algorithm>
#include <cstring>
#include <limits>
#include <memory>
#include <mutex>
#include <new>
#include <optional>

#include "base/digest.h"
#include "base/files.h"
#include "base/little_endian.h"
#include "base/package.h"
#include "base/text.h"

namespace qm {
namespace {

using Nonce = std::array<std::uint8_t, 16>;

// The length is given because the zero at the end belongs to the magic; a view made from the bare
// literal would stop before it.
constexpr std::string_view MAGIC("QMPAK1\0", 7);
// Three numbers of 8 bytes, a checksum of 4 and a nonce of 16.
constexpr std::size_t RECORD_BYTES = 44; // of an index record behind its name
constexpr std::size_t MAX_NAME_BYTES = 0xFFFF;

// Enciphers and deciphers: XOR with the digests of key, nonce and block number.
void apply_keystream(std::string& bytes, const Sha256& key, const Nonce& nonce) {
    // Key and nonce are the same for every block, so they are digested once and the state is
    // copied for each block.
    SHA256_CTX prefix;
    SHA256_Init(&prefix);
    SHA256_Update(&prefix, key.data(), key.size());
    SHA256_Update(&prefix, nonce.data(), nonce.size());

    Sha256 block;
    for (std::size_t place = 0; place < bytes.size(); place += block.size()) {
        const std::uint64_t number = place / block.size();
        std::uint8_t counter[8];
        // The block number goes in as 8 bytes, lowest first: block 258 gives 2, 1 and six zeros.
        // Changing this order would make existing packs unreadable.
        for (int i = 0; i < 8; ++i) counter[i] = static_cast<std::uint8_t>(number >> (8 * i));
        SHA256_CTX context = prefix;
        SHA256_Update(&context, counter, sizeof counter);
        SHA256_Final(block.data(), &context);

        char* const target = bytes.data() + place;
        // The last block may be short: 70 bytes are covered by 32, 32 and 6.
        const std::size_t count = std::min(block.size(), bytes.size() - place);
        for (std::size_t i = 0; i < count; ++i) target[i] = static_cast<char>(target[i] ^ block[i]);
    }
}

std::string deflated(std::string_view plain) {
    // The bound is the most that compressing can need; compress2 then puts the real length into
    // `size`, to which the stream is cut.
    uLongf size = ::compressBound(plain.size());
    std::string stream(size, '\0');
    const int result = ::compress2(reinterpret_cast<Bytef*>(stream.data()), &size,
                                   reinterpret_cast<const Bytef*>(plain.data()), plain.size(), Z_BEST_COMPRESSION);
    if (result != Z_OK) throw std::runtime_error("compressing failed");
    stream.resize(size);
    return stream;
}

// Inflates to at most `limit` bytes; nothing when the stream is damaged or holds more. Memory grows with what really
// comes out, since the limit may stem from a damaged index.
std::optional<std::string> inflated(std::string_view stream, std::uint64_t limit) {
    z_stream state{};
    if (::inflateInit(&state) != Z_OK) throw std::bad_alloc();
    // Made only once inflateInit has succeeded, it frees the library's state on every way out,
    // also when an exception is thrown.
    const std::unique_ptr<z_stream, int (*)(z_stream*)> closer(&state, ::inflateEnd);
    constexpr std::uint64_t AT_ONCE = std::numeric_limits<uInt>::max(); // the library counts in 32 bits

    // The one byte beyond the limit shows that a stream holds too much. With a stream of 1000
    // bytes and a limit of 1,000,000 the buffer begins at 12,097 bytes.
    std::string plain(std::min<std::uint64_t>(limit, stream.size() * 8 + 4096) + 1, '\0');
    std::size_t read = 0, written = 0;
    while (true) {
        // Pointers and counts are set anew in every round, because resizing may move the buffer
        // and a round handles no more than the library can count.
        state.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(stream.data() + read));
        state.avail_in = static_cast<uInt>(std::min<std::uint64_t>(stream.size() - read, AT_ONCE));
        state.next_out = reinterpret_cast<Bytef*>(plain.data() + written);
        state.avail_out = static_cast<uInt>(std::min<std::uint64_t>(plain.size() - written, AT_ONCE));
        const int result = ::inflate(&state, Z_NO_FLUSH);
        read = static_cast<std::size_t>(reinterpret_cast<const char*>(state.next_in) - stream.data());
        written = static_cast<std::size_t>(reinterpret_cast<const char*>(state.next_out) - plain.data());
        // A stream that is cut short ends here too: with no input left, inflate makes no progress
        // and reports an error instead of Z_OK.
        if (written > limit || (result != Z_OK && result != Z_STREAM_END)) return std::nullopt;
        if (result == Z_STREAM_END) break;
        // A full buffer is still below limit + 1 here, as more would have returned above, so this
        // always grows it: 12,097 becomes 48,389 under a limit of 1,000,000.
        if (written == plain.size()) plain.resize(std::min<std::uint64_t>(limit, plain.size() * 4) + 1);
    }
    plain.resize(written);
    return plain;
}

AssetError damaged(std::string_view what) {
    return AssetError(AssetFault::format, fmt::format("assets.pak is damaged: {}.", what));
}

} // namespace

std::string describe(const AssetError& error) {
    const char* kind = error.fault == AssetFault::not_found ? "NotFound"
                       : error.fault == AssetFault::format  ? "FormatError"
                                                            : "IoError";
    return fmt::format("{}: {}", kind, error.what());
}

AssetPack::AssetPack(const std::filesystem::path& file, std::string_view secret)
    : file_(file), key_(sha256(secret)), stream_(file, std::ios::binary) {
    std::error_code error;
    const std::uint64_t file_size = std::filesystem::file_size(file, error);
    if (error || !stream_) throw AssetError(AssetFault::io, fmt::format("{} cannot be opened.", file.string()));

    // A file that read_package doesn't recognise is taken as a pack over its whole length.
    const Package place = read_package(file).value_or(Package{.pack_size = file_size});
    stream_.seekg(static_cast<std::streamoff>(place.pack_start));
    std::uint64_t left = place.pack_size;
    std::string bytes;
    // Reads the next piece of the index and counts it off `left`. The pointer leads into the
    // shared buffer and holds only until the next call, so names are copied out before their
    // record is taken. The size is checked before the buffer grows.
    const auto take = [&](std::size_t count) {
        if (count > left) throw damaged("its index ends early");
        left -= count;
        bytes.resize(count);
        if (!stream_.read(bytes.data(), static_cast<std::streamsize>(count))) throw damaged("it cannot be read");
        return bytes.data();
    };

    // The length is tested first, so a file shorter than the magic is reported as having a wrong
    // one and not as ending early.
    if (left < MAGIC.size() || std::string_view(take(MAGIC.size()), MAGIC.size()) != MAGIC) {
        throw AssetError(AssetFault::format, "assets.pak has wrong magic.");
    }
    const auto count = from_little_endian<std::uint32_t>(take(4));
    // Even a record with an empty name takes 46 bytes, so 460 bytes left allow at most 10. This
    // keeps a damaged count from reserving huge amounts of memory below.
    if (count > left / (2 + RECORD_BYTES)) throw damaged("it is too short for its index");
    names_.reserve(count);
    entries_.reserve(count);
    for (std::uint32_t i = 0; i < count; ++i) {
        const auto name_size = from_little_endian<std::uint16_t>(take(2));
        std::string name(take(name_size), name_size);
        if (!is_utf8(name)) throw damaged("a name in its index is not UTF-8");
        const char* record = take(RECORD_BYTES);
        // The order and widths must match what write_asset_pack appends: offset, plain size,
        // stored size, checksum, nonce.
        Entry entry{from_little_endian<std::uint64_t>(record),
                    from_little_endian<std::uint64_t>(record + 8),
                    from_little_endian<std::uint64_t>(record + 16),
                    from_little_endian<std::uint32_t>(record + 24),
                    {}};
        std::memcpy(entry.nonce.data(), record + 28, entry.nonce.size());
        // A name listed twice keeps its first place and takes the later values.
        if (entries_.insert_or_assign(name, entry).second) names_.push_back(std::move(name));
    }

    // `left` is now the size of the data behind the index. With a pack of 1000 bytes from 0 and
    // 900 left, the data begins at 100.
    data_start_ = place.pack_start + place.pack_size - left;
    for (const auto& [name, entry] : entries_) {
        // Subtracts instead of adding offset and size, since a sum of two damaged 64-bit numbers
        // could wrap round and pass. The first test keeps the subtraction from going below zero.
        if (entry.offset > left || entry.stored_size > left - entry.offset) {
            throw damaged(fmt::format("it ends before the content of '{}'", name));
        }
    }
}

bool AssetPack::exists(std::string_view path) const { return entries_.contains(std::string(path)); }

std::string AssetPack::read(std::string_view path) const {
    const auto found = entries_.find(std::string(path));
    if (found == entries_.end()) throw AssetError(AssetFault::not_found, std::string(path));
    const Entry& entry = found->second;

    // The constructor has checked this size against the pack, so it can't exceed the data there.
    std::string stored(entry.stored_size, '\0');
    {
        // Seeking and reading must stay together, as the stream has one position. Being static,
        // the lock is shared by all packs; deciphering and inflating happen outside it.
        static std::mutex reading; // others may read on other threads
        const std::lock_guard alone(reading);
        // An earlier failed read leaves its error flags set, and with them every later read would
        // fail.
        stream_.clear();
        stream_.seekg(static_cast<std::streamoff>(data_start_ + entry.offset));
        if (!stream_.read(stored.data(), static_cast<std::streamsize>(stored.size()))) {
            throw AssetError(AssetFault::io, fmt::format("assets.pak cannot be read at '{}'.", path));
        }
    }
    // The steps of write_asset_pack in reverse: decipher first, then inflate.
    apply_keystream(stored, key_, entry.nonce);

    auto plain = inflated(stored, entry.plain_size);
    if (!plain) {
        throw AssetError(AssetFault::format,
                         fmt::format("assets.pak decrypt/decompress failed for '{}'. Likely WRONG QMPAK_SECRET or a "
                                     "corrupted pack.",
                                     path));
    }
    // Also catches content that inflates without error but isn't what was packed, such as a stream
    // giving fewer bytes than the index says.
    if (crc32(*plain) != entry.crc) throw AssetError(AssetFault::io, fmt::format("CRC mismatch for {}", path));
    return *std::move(plain);
}

std::size_t write_asset_pack(const std::filesystem::path& folder, const std::filesystem::path& pack,
                             std::string_view secret) {
    const Sha256 key = sha256(secret);
    std::string index, data;
    std::uint32_t count = 0;
    for (const std::string& name : files_below(folder)) {
        std::error_code error;
        // When the pack doesn't exist yet this sets the error and returns false, and the file is
        // packed as usual.
        if (fs::equivalent(folder / name, pack, error)) continue; // the pack may lie in the folder it is made from
        const auto plain = read_file(folder / name);
        if (!plain) continue; // deleted since the folder was listed
        if (name.size() > MAX_NAME_BYTES || !is_utf8(name)) throw std::runtime_error("no name for a pack: " + name);

        // Two entries never share a nonce unless they are the same, and nothing depends on the hour of packing.
        const Sha256 print = sha256(name + '\0' + *plain);
        Nonce nonce;
        std::copy_n(print.begin(), nonce.size(), nonce.begin());
        // Compressing has to come first, because enciphered bytes show no repetition to make use
        // of.
        std::string stored = deflated(*plain);
        apply_keystream(stored, key, nonce);

        append_little_endian(index, static_cast<std::uint16_t>(name.size()));
        index += name;
        // Taken before the content is appended, this is its offset from the start of the data:
        // after a first entry of 100 stored bytes the second gets 100.
        append_little_endian<std::uint64_t>(index, data.size());
        append_little_endian<std::uint64_t>(index, plain->size());
        append_little_endian<std::uint64_t>(index, stored.size());
        append_little_endian(index, crc32(*plain));
        index.append(nonce.begin(), nonce.end());
        data += stored;
        ++count;
    }
    // Index and data were gathered apart because the count and the whole index stand before the
    // first content. An empty folder gives just magic and a zero count, 11 bytes.
    std::string head(MAGIC);
    append_little_endian(head, count);
    write_atomically(pack, head + index + data);
    return count;
}

} // namespace qm
