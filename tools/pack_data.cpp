// Makes the game's pack from a data folder, or shows what is in one.
#include <fmt/format.h>

#include <exception>
#include <string_view>

#include "base/asset_pack.h"
#include "base/assets.h"

int main(int count, char** words) {
    try {
        if (count == 3 && std::string_view(words[1]) == "--list") {
            const qm::AssetPack pack(words[2], qm::pack_secret());
            for (const std::string& path : pack.list()) fmt::print("{:>10}  {}\n", pack.read(path).size(), path);
            return 0;
        }
        if (count == 3) {
            fmt::print("Packed {} files into {}\n", qm::write_asset_pack(words[1], words[2], qm::pack_secret()),
                       words[2]);
            return 0;
        }
    } catch (const std::exception& error) {
        fmt::print(stderr, "{}\n", error.what());
        return 1;
    }
    fmt::print(stderr, "usage: pack_data FOLDER FILE\n       pack_data --list FILE\n");
    return 2;
}
