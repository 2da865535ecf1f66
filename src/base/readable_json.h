// JSON in files that people look into.
#pragma once

#include "base/json.h"

namespace qm {

// With so many blanks for each level, and characters beyond ASCII as they are.
std::string write_readable_json(const json::value& value, std::size_t blanks);
// The same for a text that is JSON without white space. Its characters stay as they are written, and it becomes about
// three times as long at most: what is nested too deeply for that shares its lines.
std::string indent_json(std::string_view text, std::size_t blanks);

} // namespace qm
