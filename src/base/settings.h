// Settings come from the environment. An unreadable value counts as absent, so that a typing error never keeps a
// program from starting.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace qm {

// True for 1, true, yes, on, y; false for 0, false, no, off, n; anything else is the fallback.
bool flag_setting(const char* name, bool fallback);
std::int64_t int_setting(const char* name, std::int64_t fallback, std::int64_t minimum = INT64_MIN);
double real_setting(const char* name, double fallback, double minimum);
// A setting that is there and empty gives the empty text, not the fallback.
std::string text_setting(const char* name, std::string_view fallback);

// The lines NAME=VALUE of a settings file, in their order. Blank lines, lines without a name and comments are left out,
// also those behind a value: "5 # seconds". Quotes around a value are stripped, and so is the word "export" before a
// name.
std::vector<std::pair<std::string, std::string>> parse_settings(std::string_view text);
// Puts settings into the environment, below what is set there already, and returns the names of those that went in.
// Belongs to the start of a program, before it has a second thread.
std::vector<std::string> adopt_settings(const std::vector<std::pair<std::string, std::string>>& settings);

} // namespace qm
