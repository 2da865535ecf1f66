// How much longer reading a whole pack takes than the work that can't be avoided: its keystream and the inflating of
// its streams, done bare. The goal is 1.3 times at most.
//
//   build/bench/pack_bench [FILE]     a pack of its own making when no file is named
#define OPENSSL_SUPPRESS_DEPRECATED

#include <fmt/format.h>
#include <openssl/sha.h>
#include <zlib.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <limits>

#include "base/asset_pack.h"
#include "base/assets.h"
#include "base/files.h"
#include "base/random.h"

namespace {

using Clock = std::chrono::steady_clock;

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

double seconds_of(const auto& step) {
    const auto start = Clock::now();
    step();
    return std::chrono::duration<double>(Clock::now() - start).count();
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

    // The best of several turns each, taken in turn, so that a busy machine disturbs both alike.
    double best_bare = std::numeric_limits<double>::max(), best_whole = best_bare;
    for (int turn = 0; turn < 7; ++turn) {
        best_bare = std::min(best_bare, seconds_of(bare));
        best_whole = std::min(best_whole, seconds_of(whole));
    }
    fmt::print("{} entries, {:.1f} MB: read in {:.0f} ms, bare work {:.0f} ms, ratio {:.2f} (goal: 1.30)\n",
               streams.size(), static_cast<double>(stored) / 1e6, best_whole * 1e3, best_bare * 1e3,
               best_whole / best_bare);
    if (count < 2) std::filesystem::remove(sample);
    return best_whole / best_bare <= 1.3 ? 0 : 1;
}
