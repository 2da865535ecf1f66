// What the server's record takes of the values that a client reports. Each kind has its bounds: a record travels to
// others and rests on the disk, and nobody may fill up either.
#pragma once

#include <cstddef>
#include <optional>

#include "base/json.h"

namespace qm {

// A reported value in its normal form. Nothing: it is no such thing, or larger than any honest one, and the record
// keeps its own.
using ReportedValue = std::optional<json::value>;

namespace reported {

inline constexpr std::size_t LARGEST_ITEM = 4'000; // bytes, as all sizes here
inline constexpr std::size_t MOST_ENTRIES = 1'000;
inline constexpr std::size_t LONGEST_NAME = 100;

ReportedValue number(const json::value& value);
ReportedValue flag(const json::value& value);
ReportedValue name(const json::value& value); // or null
ReportedValue colour(const json::value& value);
ReportedValue overlay(const json::value& value);
ReportedValue item(const json::value& value);  // null: the slot is empty
ReportedValue items(const json::value& value); // a bag, without what can't be a thing of the game
ReportedValue list(const json::value& value);
ReportedValue table(const json::value& value);
ReportedValue options(const json::value& value); // a short table
ReportedValue weaknesses(const json::value& value);
ReportedValue owned_skins(const json::value& value);
ReportedValue owned_familiars(const json::value& value);
ReportedValue skin(const json::value& value);
ReportedValue familiar(const json::value& value);

} // namespace reported
} // namespace qm
