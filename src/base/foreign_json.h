#pragma once

#include <cstddef>
#include <string_view>

#include "base/json.h"

namespace qm {

// The text may be right, but has more keys in its tables than its reader allows.
struct JsonTooWide : JsonError {
    using JsonError::JsonError;
};

// `parse_json` for text that a stranger wrote. He can choose the keys of a table so that it compares each of them with
// all others, which takes seconds for some thousands. So this refuses, with JsonTooWide, what has more than so many
// pairs of keys that stand in the same table.
json::value parse_foreign_json(std::string_view text, std::size_t most_pairs);

} // namespace qm
