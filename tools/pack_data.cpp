// Makes the game's pack from a data folder, shows what is in one, or makes the client that is one file.
#include <fmt/format.h>

#include <exception>
#include <stdexcept>
#include <string_view>

#include "base/asset_pack.h"
#include "base/assets.h"
#include "base/package.h"
#include "base/settings.h"
#include "base/text.h"

namespace {

using namespace qm;

// Picks one of three jobs by the number of words and the first of them: packing a folder, listing
// a pack or building a client. Errors come up as exceptions and end in main, which returns 1 for
// them, 2 for a wrong call and 0 for work done. A client is written only after its settings and
// pack have been read.
constexpr std::string_view USAGE =
    "usage: pack_data FOLDER FILE\n"
    "       pack_data --list FILE\n"
    "       pack_data --client PROGRAM SETTINGS PACK FILE\n";

// Whoever gets the file can't mend it, so the pack is first opened as the client will open it.
void make_client(const fs::path& program, const fs::path& settings_file, const fs::path& pack_file,
                 const fs::path& file) {
    const auto settings = read_file(settings_file);
    if (!settings) throw std::runtime_error("there is no file " + settings_file.string());
    std::string secret;
    // The first entry of that name counts, and later ones are ignored.
    for (const auto& [name, value] : parse_settings(*settings)) {
        if (name != "QMPAK_SECRET") continue;
        secret = value;
        break;
    }
    // Uses the secret from the settings that go into the client, where the other two jobs ask
    // pack_secret().
    const AssetPack pack(pack_file, secret);
    if (!pack.exists("version.txt")) throw std::runtime_error("the pack holds no version.txt");
    const std::string version(trim(pack.read("version.txt")));
    if (!pack.exists("certs/server.crt")) {
        fmt::print(stderr, "The pack holds no certs/server.crt: players will need that file beside the client.\n");
    }
    write_package(program, *settings, pack_file, file);
    fmt::print("Made {}, version {}\n", file.string(), version);
}

} // namespace

int main(int count, char** words) {
    try {
        if (count == 6 && std::string_view(words[1]) == "--client") {
            make_client(words[2], words[3], words[4], words[5]);
            return 0;
        }
        // Has to come before the packing below, which also takes three words and would treat
        // "--list" as a folder.
        if (count == 3 && std::string_view(words[1]) == "--list") {
            const AssetPack pack(words[2], pack_secret());
            for (const std::string& path : pack.list()) fmt::print("{:>10}  {}\n", pack.read(path).size(), path);
            return 0;
        }
        if (count == 3) {
            fmt::print("Packed {} files into {}\n", write_asset_pack(words[1], words[2], pack_secret()), words[2]);
            return 0;
        }
    } catch (const std::exception& error) {
        fmt::print(stderr, "{}\n", error.what());
        return 1;
    }
    fmt::print(stderr, "{}", USAGE);
    return 2;
}
