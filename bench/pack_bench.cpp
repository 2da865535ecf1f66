// How much longer reading a whole pack takes than the work that can't be avoided: its keystream and the inflating of
// its streams, done bare. The goal is 1.3 times at most.
//
//   build/bench/pack_bench [FILE]     a pack of its own making when no file is named
#define OPENSSL_SUPPRESS_DEPRECATED

#include <fmt/format.h>
#include <openssl/sha.h>
#include <zlib.h>

#include <algorithm>
#include <cstring>

#include "base/asset_pack.h"
#include "base/assets.h"
#include "base/files.h"
#include "base/random.h"
#include "best_time.h"

namespace {

// Like the game's own data: many small pictures that barely shrink, and some large tables that do.
void make_sample(const std::filesystem::path& pack) {
    const std::filesystem::path folder = pack.string() + ".d";
    std::filesystem::create_directories(folder);
    qm::Random random(1);
    for (int file = 0; file < 600; ++file) {
        std::string bytes;
        const bool table = file % 20 == 0;
        while (bytes.size() < (table ? 400'000u : 30'000u)) {
            bytes += table ? fmt::format("{{\"tileset\":\"tileset.png\",\"index\":{}}},", random.whole(0, 400))
                           : std::string(1, static_cast<char>(random.whole(0, 255)));
        }
        qm::write_atomically(folder / std::to_string(file), bytes);
    }
    qm::write_asset_pack(folder, pack, "bench");
    std::filesystem::remove_all(folder);
}

} // namespace

int main(int count, char** words) {
    const std::filesystem::path sample =
        std::filesystem::temp_directory_path() / ("qm-bench-" + qm::new_uuid() + ".pak");
    if (count < 2) make_sample(sample);
    const qm::AssetPack pack(count < 2 ? sample : std::filesystem::path(words[1]),
                             count < 2 ? "bench" : qm::pack_secret());

    // The same contents as plain streams in memory.
    struct Stream {
        std::string bytes;
        std::size_t plain_size;
    };
    std::vector<Stream> streams;
    std::size_t stored = 0;
    for (const std::string& name : pack.list()) {
        const std::string plain = pack.read(name);
        uLongf size = compressBound(plain.size());
        std::string stream(size, '\0');
        compress2(reinterpret_cast<Bytef*>(stream.data()), &size, reinterpret_cast<const Bytef*>(plain.data()),
                  plain.size(), 9);
        stream.resize(size);
        stored += size;
        streams.push_back({std::move(stream), plain.size()});
    }

    std::string target;
    volatile unsigned sum = 0;
    const auto bare = [&] {
        for (const Stream& stream : streams) {
            unsigned char message[56] = {}, digest[32];
            for (std::uint64_t block = 0; block * 32 < stream.bytes.size(); ++block) {
                std::memcpy(message + 48, &block, sizeof block);
                SHA256_CTX context;
                SHA256_Init(&context);
                SHA256_Update(&context, message, sizeof message);
                SHA256_Final(digest, &context);
                sum = sum + digest[0];
            }
            target.resize(std::max(target.size(), stream.plain_size + 1));
            uLongf size = target.size();
            uncompress(reinterpret_cast<Bytef*>(target.data()), &size,
                       reinterpret_cast<const Bytef*>(stream.bytes.data()), stream.bytes.size());
            sum = sum + static_cast<unsigned>(size);
        }
    };
    const auto whole = [&] {
        for (const std::string& name : pack.list()) sum = sum + static_cast<unsigned>(pack.read(name).size());
    };

    constexpr double GOAL = 1.3;
    constexpr int RUNS = 7;
    const double bare_time = qm::best_time(bare, RUNS), whole_time = qm::best_time(whole, RUNS);
    fmt::print("{} entries, {:.1f} MB\n", streams.size(), static_cast<double>(stored) / 1e6);
    qm::report("reading the pack", whole_time, "its keystream and inflating", bare_time, GOAL);
    if (count < 2) std::filesystem::remove(sample);
}
