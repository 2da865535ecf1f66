// Makes the game's data out of the sources in this part of the house, and helps to judge it.
#include <cstdio>
#include <exception>
#include <string_view>

#include "check/check.h"
#include "contents.h"
#include "look/look.h"

namespace {

constexpr const char* USAGE =
    "gen_data FOLDER          writes the game's data, or what has changed of it. QM_AT_ONCE=2 takes less memory: so many\n"
    "                         tunes are played side by side\n"
    "gen_data --check FOLDER  reads a written folder over and names what players would stumble on\n"
    "gen_data --look FOLDER    writes contact sheets of all pictures and maps\n";

int show(const char* folder) {
    output::Files data, sheets;
    output::make(contents(), data, "sound");
    look::write_contact_sheets(data, output::Place(sheets));
    for (const auto& [name, bytes] : sheets.all()) output::write(std::filesystem::path(folder) / name, bytes);
    std::printf("%zu sheets\n", sheets.all().size());
    return 0;
}

int read_over(const char* folder) {
    const std::vector<std::string> mistakes = check::mistakes(output::Files(folder));
    for (const std::string& mistake : mistakes) std::printf("%s\n", mistake.c_str());
    return mistakes.empty() ? 0 : 1;
}

} // namespace

int main(int count, char** words) try {
    const std::string_view first = count > 1 ? words[1] : "";
    if (count == 2 && !first.starts_with('-')) return output::fill(words[1], contents()) ? 0 : 1;
    if (count == 3 && first == "--check") return read_over(words[2]);
    if (count == 3 && first == "--look") return show(words[2]);
    std::fputs(USAGE, stderr);
    return 2;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
