// Fills the data folder, and makes again only what has changed.
//
// A group's fingerprint stands for everything that its pictures, maps or sounds depend on: the sources of its folder
// and of all folders that those include. The folder keeps a list of what was made from which fingerprint, with a check
// sum of each file: what somebody deleted or changed by hand is made again, and what no painter makes any more goes.
#pragma once

#include <filesystem>
#include <span>
#include <string>
#include <string_view>

#include "output/place.h"

namespace output {

struct Group {
    std::string_view folder; // of its sources; its name
    std::string_view makes;  // for the one who waits
    void (*make)(const Place& data);
};

// A group's fingerprint, which is the same for the same sources, compiler and libraries.
std::string fingerprint_of(std::string_view folder);

// Lets all groups work at once, without touching the disk. `but` is left out.
void make(std::span<const Group> groups, Files& files, std::string_view but = "");

// Creates the folders it takes. A file that is right already keeps its date, so that a pack isn't built anew.
void write(const std::filesystem::path& file, const std::string& bytes);

// Prints a line for each group that had to work. False when one of them failed: its old files stay as they were.
bool fill(const std::filesystem::path& data, std::span<const Group> groups);

} // namespace output
