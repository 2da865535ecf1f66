#include "output/workshop.h"

#include <vorbis/codec.h>
#include <zlib.h>

#include <chrono>
#include <cstdio>
#include <fstream>
#include <future>
#include <iterator>
#include <map>
#include <optional>
#include <sstream>
#include <stdexcept>
#include <vector>

#include "output/fingerprints.h"

namespace output {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view LIST = ".made"; // begins with a point: no part of the game's data

struct Made {
    std::string fingerprint;
    std::map<std::string, unsigned long> check_sums; // by file name
};
using List = std::map<std::string, Made>;

std::optional<std::string> read(const fs::path& file) {
    std::ifstream stream(file, std::ios::binary);
    if (!stream) return std::nullopt;
    return std::string{std::istreambuf_iterator<char>(stream), {}};
}

unsigned long check_sum(std::string_view bytes) {
    return crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size());
}

// A line for each group, "group <folder> <fingerprint>", and below it one for each of its files.
List read_list(const fs::path& data) {
    List list;
    Made* group = nullptr;
    std::istringstream lines(read(data / LIST).value_or(""));
    for (std::string line; std::getline(lines, line);) {
        std::istringstream words(line);
        std::string first, second;
        words >> first >> second;
        if (first == "group") {
            group = &list[second];
            words >> group->fingerprint;
        } else if (group && line.size() > 9) {
            group->check_sums[line.substr(9)] = std::strtoul(first.c_str(), nullptr, 16);
        }
    }
    return list;
}

std::string text_of(const List& list) {
    std::ostringstream text;
    for (const auto& [folder, made] : list) {
        text << "group " << folder << ' ' << made.fingerprint << '\n';
        for (const auto& [name, sum] : made.check_sums) {
            char digits[10];
            std::snprintf(digits, sizeof digits, "%08lx ", sum);
            text << digits << name << '\n';
        }
    }
    return text.str();
}

bool as_left(const fs::path& data, const Made& made) {
    for (const auto& [name, sum] : made.check_sums) {
        const std::optional<std::string> bytes = read(data / name);
        if (!bytes || check_sum(*bytes) != sum) return false;
    }
    return !made.check_sums.empty();
}

Made make(const fs::path& data, const Group& group, const std::string& fingerprint) {
    Files files;
    group.make(Place(files));
    Made made{fingerprint, {}};
    for (const auto& [name, bytes] : files.all()) {
        write(data / name, bytes);
        made.check_sums[name] = check_sum(bytes);
    }
    return made;
}

void remove_leftovers(const fs::path& data, const List& before, const List& now) {
    std::map<std::string, unsigned long> wanted;
    for (const auto& [folder, made] : now) wanted.insert(made.check_sums.begin(), made.check_sums.end());
    for (const auto& [folder, made] : before)
        for (const auto& [name, sum] : made.check_sums)
            if (!wanted.contains(name) && fs::remove(data / name)) std::printf("removed %s\n", name.c_str());
}

} // namespace

std::string fingerprint_of(std::string_view folder) {
    std::string made_by(FINGERPRINTS.at(folder));
    made_by += std::string(" zlib ") + zlibVersion() + " compiler " + __VERSION__;
    if (const char* encoder = vorbis_version_string()) made_by += std::string(" vorbis ") + encoder;
    char digits[10];
    std::snprintf(digits, sizeof digits, "-%08lx", check_sum(made_by));
    return std::string(FINGERPRINTS.at(folder)) + digits;
}

void write(const fs::path& file, const std::string& bytes) {
    if (read(file) == bytes) return;
    fs::create_directories(file.parent_path());
    std::ofstream stream(file, std::ios::binary);
    if (!stream.write(bytes.data(), static_cast<std::streamsize>(bytes.size())).flush())
        throw std::runtime_error("cannot write " + file.string());
}

void make(std::span<const Group> groups, Files& files, std::string_view but) {
    std::vector<std::future<void>> at_work;
    for (const Group& group : groups)
        if (group.folder != but) at_work.push_back(std::async(std::launch::async, group.make, Place(files)));
    for (std::future<void>& group : at_work) group.get();
}

bool fill(const fs::path& data, std::span<const Group> groups) {
    fs::create_directories(data);
    const List before = read_list(data);
    const auto work = [&](const Group& group) {
        const auto start = std::chrono::steady_clock::now();
        const std::string fingerprint = fingerprint_of(group.folder);
        const auto old = before.find(std::string(group.folder));
        if (old != before.end() && old->second.fingerprint == fingerprint && as_left(data, old->second))
            return old->second;
        Made made = make(data, group, fingerprint);
        const std::chrono::duration<double> took = std::chrono::steady_clock::now() - start;
        std::printf("%-10.*s %4zu files  %4.1f s  %.*s\n", static_cast<int>(group.folder.size()), group.folder.data(),
                    made.check_sums.size(), took.count(), static_cast<int>(group.makes.size()), group.makes.data());
        std::fflush(stdout);
        return made;
    };
    std::vector<std::future<Made>> at_work;
    for (const Group& group : groups) at_work.push_back(std::async(std::launch::async, work, std::cref(group)));

    List now;
    bool good = true;
    for (std::size_t i = 0; i < groups.size(); ++i) {
        const std::string folder(groups[i].folder);
        try {
            now[folder] = at_work[i].get();
        } catch (const std::exception& error) {
            std::printf("%s: %s\n", folder.c_str(), error.what());
            good = false;
            // Its files are still there; without a fingerprint it gets another try next time.
            if (const auto old = before.find(folder); old != before.end()) now[folder] = {"-", old->second.check_sums};
        }
    }
    remove_leftovers(data, before, now);
    write(data / LIST, text_of(now));
    return good;
}

} // namespace output
