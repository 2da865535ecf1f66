// Reading and writing JSON, and the tolerant look at values that came from outside: a number may arrive as 3, 3.0,
// "3" or true. Everything that reads packets, records and tables does it with these calls.
#pragma once

#include <boost/json.hpp>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

namespace qm {

namespace json = boost::json;

struct Rgb {
    std::uint8_t r = 0, g = 0, b = 0;
    bool operator==(const Rgb&) const = default;
};

struct JsonError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Accepts what a standard reader accepts, and the bare words NaN, Infinity and -Infinity. Throws JsonError for
// anything else, also for more than 64 levels of nesting. Reals keep their exact value.
// `storage` is for a large document that is only looked through: a json::monotonic_resource halves the time.
json::value parse_json(std::string_view text, json::storage_ptr storage = {});

// Pure ASCII without a blank or line break: characters beyond it as \u escapes, reals in their shortest form and
// always with a point or an exponent. Members keep their order.
std::string write_json(const json::value& value);
void append_json(std::string& text, const json::value& value);
// How many bytes that has, or somewhat more, without writing it. Counting ends at `enough`, so that a large value costs
// no more than a small one.
std::size_t written_size(const json::value& value, std::size_t enough = SIZE_MAX);

// A whole number within what a double holds exactly (2^53 either way). A real is cut towards zero.
std::optional<std::int64_t> as_int(const json::value& value);
// A finite number: NaN and Infinity count as unreadable, since no rule of the game could use them.
std::optional<double> as_real(const json::value& value);
// False are null, false, 0, "", [] and {}; everything else is true.
bool as_bool(const json::value& value);
// Text as it is, a number or boolean as its JSON text; null, arrays and objects are no text.
std::optional<std::string> as_text(const json::value& value);
// The first three of at least three numbers, each held within 0 to 255.
std::optional<Rgb> as_rgb(const json::value& value);

// The value under a key; absent and null are both nullptr, since no reader tells them apart unless it says so.
const json::value* find(const json::object& object, std::string_view key);
const json::value* first_of(const json::object& object, std::initializer_list<std::string_view> keys);
const json::object* find_object(const json::object& object, std::string_view key);
const json::array* find_array(const json::object& object, std::string_view key);
std::optional<std::int64_t> find_int(const json::object& object, std::string_view key);

std::int64_t int_or(const json::object& object, std::string_view key, std::int64_t fallback);
double real_or(const json::object& object, std::string_view key, double fallback);
bool bool_or(const json::object& object, std::string_view key, bool fallback);
std::string text_or(const json::object& object, std::string_view key, std::string_view fallback);

json::value to_json(const std::optional<Rgb>& colour);

} // namespace qm
