/*
 * Turns JSON text into values and values back into text, and reads numbers, texts and colours out
 * of values of mixed kinds. Reading tries the text as it stands; when that fails, it rewrites bare
 * words and lone surrogates and parses a second time. One recursive writer serves both the compact
 * ASCII form and the readable one, which is mended and indented afterwards. The lookups at the end
 * treat null as absent and pass what they find to the `as_` conversions, so what cannot be
 * converted ends as an empty result or as the fallback.
 */
#include "base/json.h"

#include <fmt/format.h>

#include <algorithm>
#include <boost/json/basic_parser_impl.hpp>
#include <charconv>
#include <cmath>
#include <limits>

#include "base/foreign_json.h"
#include "base/read_number.h"
#include "base/readable_json.h"
#include "base/text.h"

namespace qm {
namespace {

constexpr std::size_t MAX_DEPTH = 64;
constexpr std::int64_t MAX_EXACT = std::int64_t{1} << 53;

// What stands in for the bare words when a text is parsed a second time. The library refuses the words, but passes on
// the text of each number.
constexpr std::string_view NAN_NUMBER = "0.00e-7777";
// Too large for a double, so the library reads it as infinity and `on_double` leaves it so. A
// minus in front of it keeps its effect.
constexpr std::string_view INFINITY_NUMBER = "1e9999";

// Builds the value from the library's own parser. Only its reals are read anew: it gets some of them wrong in the last
// digit, which a record would collect with every save.
struct ValueBuilder {
    static constexpr std::size_t max_object_size = json::object::max_size();
    static constexpr std::size_t max_array_size = json::array::max_size();
    static constexpr std::size_t max_key_size = json::string::max_size();
    static constexpr std::size_t max_string_size = json::string::max_size();
    using Error = json::error_code;
    using View = json::string_view;

    ValueBuilder(bool has_bare_words, json::storage_ptr storage, std::size_t most_pairs)
        : bare_words(has_bare_words), pairs_left(most_pairs) {
        stack.reset(std::move(storage));
    }

    bool on_document_begin(Error&) { return true; }
    bool on_document_end(Error&) { return true; }
    bool on_object_begin(Error&) { return true; }
    bool on_array_begin(Error&) { return true; }
    bool on_object_end(std::size_t count, Error& error) {
        // Each key may be compared with the others of its table: 4 keys make 4 * 3 / 2 = 6 pairs.
        // The budget is for the whole text, so two such tables use up 12.
        const std::size_t pairs = count * (count - std::min<std::size_t>(count, 1)) / 2;
        // The check stands before `push_object`, as building the table is what compares its keys.
        if (pairs > pairs_left) {
            error = json::error::object_too_large;
            return false;
        }
        pairs_left -= pairs;
        return stack.push_object(count), true;
    }
    bool on_array_end(std::size_t count, Error&) { return stack.push_array(count), true; }
    bool on_key_part(View part, std::size_t, Error&) { return stack.push_chars(part), true; }
    bool on_key(View part, std::size_t, Error&) { return stack.push_key(part), true; }
    bool on_string_part(View part, std::size_t, Error&) { return stack.push_chars(part), true; }
    bool on_string(View part, std::size_t, Error&) { return stack.push_string(part), true; }
    bool on_number_part(View, Error&) { return true; }
    bool on_int64(std::int64_t number, View, Error&) { return stack.push_int64(number), true; }
    bool on_uint64(std::uint64_t number, View, Error&) { return stack.push_uint64(number), true; }
    // Relies on `text` being the whole number, which holds because `parse` hands over its input in
    // one call; `on_number_part` drops its piece.
    bool on_double(double number, View text, Error&) {
        // Beyond the range of a double `number` stays as it is: infinite or zero.
        std::from_chars(text.data(), text.data() + text.size(), number);
        // In the first pass the same digits are an ordinary zero; they mean NaN only in a
        // rewritten text.
        if (bare_words && text == NAN_NUMBER) number = std::numeric_limits<double>::quiet_NaN();
        return stack.push_double(number), true;
    }
    bool on_bool(bool value, Error&) { return stack.push_bool(value), true; }
    bool on_null(Error&) { return stack.push_null(), true; }
    bool on_comment_part(View, Error&) { return true; }
    bool on_comment(View, Error&) { return true; }

    json::value_stack stack;
    bool bare_words;
    std::size_t pairs_left;
};

json::value parse(std::string_view text, bool bare_words, const json::storage_ptr& storage, std::size_t most_pairs,
                  json::error_code& error) {
    json::parse_options options;
    options.max_depth = MAX_DEPTH;
    json::basic_parser<ValueBuilder> parser(options, bare_words, storage, most_pairs);
    // The `false` says that nothing follows, so a text that breaks off in the middle is an error.
    const std::size_t read = parser.write_some(false, text.data(), text.size(), error);
    // The parser stops behind the first value without an error, so in `1 2` the second number is
    // noticed here, as an unread rest.
    if (!error && read < text.size()) error = json::error::extra_data;
    return error ? json::value() : parser.handler().stack.release();
}

// The four digits of a \u escape at `place`, or 0 when there is none.
unsigned escaped_unit(std::string_view text, std::size_t place) {
    unsigned unit = 0;
    if (text.substr(place, 2) != "\\u" || place + 6 > text.size()) return 0;
    const char* end = text.data() + place + 6;
    return std::from_chars(end - 4, end, unit, 16).ptr == end ? unit : 0;
}

// Rewrites what other writers produce and the library refuses: the bare words, and escapes of half a character. Empty
// when there is neither.
std::string rewrite_rarities(std::string_view text) {
    // One walk copies the stretches between replacements. `copied` is where the uncopied rest
    // begins; 0 at the end means that nothing was replaced, since each replacement moves it on.
    std::string result;
    std::size_t copied = 0;
    const auto replace = [&](std::size_t place, std::size_t length, std::string_view with) {
        result.append(text, copied, place - copied);
        result += with;
        copied = place + length;
    };
    bool in_string = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '"') {
            in_string = !in_string;
        } else if (in_string && text[i] == '\\') {
            const unsigned unit = escaped_unit(text, i);
            const unsigned next = unit >= 0xD800 && unit < 0xDC00 ? escaped_unit(text, i + 6) : 0;
            if (next >= 0xDC00 && next < 0xE000) {
                i += 11;
            } else if (unit >= 0xD800 && unit < 0xE000) {
                replace(i, 6, "\\ufffd");
                i += 5;
            } else {
                // Skips the escaped character too, so that an escaped quote does not end the
                // string.
                ++i;
            }
        } else if (!in_string && (text[i] == 'N' || text[i] == 'I')) {
            // The blank behind the number keeps it from growing together with a digit; the one before it does the
            // same, but must not part it from its sign.
            const bool negative = i > 0 && text[i - 1] == '-';
            // `-Infinity` becomes `-1e9999 ` and `[NaN]` becomes `[ 0.00e-7777 ]`. `-NaN` is left
            // alone and stays an error.
            if (text.substr(i, 8) == "Infinity") {
                replace(i, 8, fmt::format("{}{} ", negative ? "" : " ", INFINITY_NUMBER));
                i += 7;
            } else if (text.substr(i, 3) == "NaN" && !negative) {
                replace(i, 3, fmt::format(" {} ", NAN_NUMBER));
                i += 2;
            }
        }
    }
    if (copied != 0) result += text.substr(copied);
    return result;
}

json::value parse(std::string_view text, const json::storage_ptr& storage, std::size_t most_pairs) {
    json::error_code error;
    json::value value = parse(text, false, storage, most_pairs, error);
    // Too many keys would be too many in a second pass as well, so only other errors lead there.
    // That pass starts with the full number of pairs again.
    if (error && error != json::error::object_too_large) {
        if (const std::string rewritten = rewrite_rarities(text); !rewritten.empty()) {
            error = {};
            value = parse(rewritten, true, storage, most_pairs, error);
        }
    }
    if (error == json::error::object_too_large) throw JsonTooWide("JSON with too many keys in a table");
    if (error) throw JsonError("malformed JSON: " + error.message());
    return value;
}

void append_unit(std::string& text, std::uint32_t unit) { fmt::format_to(std::back_inserter(text), "\\u{:04x}", unit); }

enum class Letters { ascii, all };

void append_text(std::string& text, std::string_view value, Letters letters) {
    text += '"';
    std::size_t plain = 0; // start of the run that is copied as it is
    for (std::size_t place = 0; place < value.size();) {
        const auto c = static_cast<unsigned char>(value[place]);
        if (c >= 0x20 && (c < 0x80 || letters == Letters::all) && c != '"' && c != '\\') {
            ++place;
            continue;
        }
        text.append(value, plain, place - plain);
        const std::uint32_t character = next_character(value, place).value_or(0xFFFD);
        plain = place;
        switch (character) {
            case '"':
                text += "\\\"";
                break;
            case '\\':
                text += "\\\\";
                break;
            case '\b':
                text += "\\b";
                break;
            case '\f':
                text += "\\f";
                break;
            case '\n':
                text += "\\n";
                break;
            case '\r':
                text += "\\r";
                break;
            case '\t':
                text += "\\t";
                break;
            default:
                if (character > 0xFFFF) {
                    append_unit(text, 0xD800 + ((character - 0x10000) >> 10));
                    append_unit(text, 0xDC00 + ((character - 0x10000) & 0x3FF));
                } else {
                    append_unit(text, character);
                }
        }
    }
    text.append(value, plain);
    text += '"';
}

// A character beyond ASCII takes three bytes for each of its own at most, a control character six.
std::size_t text_size(std::string_view value, std::size_t enough) {
    if (value.size() >= enough) return value.size() + 2;
    std::size_t size = value.size() + 2;
    for (const char byte : value) {
        const auto code = static_cast<unsigned char>(byte);
        size += code >= 0x7F ? 2 : code < 0x20 ? 5 : byte == '"' || byte == '\\' ? 1 : 0;
    }
    return size;
}

void append_real(std::string& text, double value) {
    if (std::isnan(value)) {
        text += "NaN";
    } else if (std::isinf(value)) {
        text += value < 0 ? "-Infinity" : "Infinity";
    } else {
        const std::size_t start = text.size();
        fmt::format_to(std::back_inserter(text), "{}", value);
        // 3.0 comes out as `3` and would be read back as a whole number, so it becomes `3.0`;
        // `1e+20` is left as it is. The search begins at `start`, because a point in earlier text
        // must not count.
        if (text.find_first_of(".e", start) == std::string::npos) text += ".0";
    }
}

void append(std::string& text, const json::value& value, Letters letters) {
    switch (value.kind()) {
        case json::kind::null:
            text += "null";
            break;
        case json::kind::bool_:
            text += value.get_bool() ? "true" : "false";
            break;
        case json::kind::int64:
            fmt::format_to(std::back_inserter(text), "{}", value.get_int64());
            break;
        case json::kind::uint64:
            fmt::format_to(std::back_inserter(text), "{}", value.get_uint64());
            break;
        case json::kind::double_:
            append_real(text, value.get_double());
            break;
        case json::kind::string:
            append_text(text, value.get_string(), letters);
            break;
        case json::kind::array: {
            // The separator also remembers whether there was an element: it is the opening bracket
            // before the first and a comma from then on. If it is still the bracket after the
            // loop, the list is empty and nothing of it is written yet.
            char separator = '[';
            for (const json::value& element : value.get_array()) {
                text += separator;
                append(text, element, letters);
                separator = ',';
            }
            text += separator == '[' ? "[]" : "]";
            break;
        }
        case json::kind::object: {
            char separator = '{';
            for (const auto& member : value.get_object()) {
                text += separator;
                append_text(text, member.key(), letters);
                text += ':';
                append(text, member.value(), letters);
                separator = ',';
            }
            text += separator == '{' ? "{}" : "}";
            break;
        }
    }
}

} // namespace

json::value parse_json(std::string_view text, json::storage_ptr storage) { return parse(text, storage, SIZE_MAX); }

json::value parse_foreign_json(std::string_view text, std::size_t most_pairs) { return parse(text, {}, most_pairs); }

std::string write_json(const json::value& value) {
    std::string text;
    append_json(text, value);
    return text;
}

void append_json(std::string& text, const json::value& value) { append(text, value, Letters::ascii); }

std::string write_readable_json(const json::value& value, std::size_t blanks) {
    std::string text;
    append(text, value, Letters::all);
    // `Letters::all` copies bytes beyond ASCII unchecked, so broken UTF-8 is mended in the
    // finished text, before the indenting.
    return indent_json(repair_utf8(text, "?"), blanks);
}

// `{"a":[1,2]}` gets a line break behind each opening bracket and the comma and before each
// closing bracket, and a blank behind the colon. An empty pair stays together, and strings are
// copied untouched. Blanks that the text already has are kept.
std::string indent_json(std::string_view text, std::size_t blanks) {
    std::string result;
    result.reserve(text.size() * 3 / 2);
    std::size_t depth = 0, i = 0;
    // Lists within lists could become a hundred times as long. What people look into stays far below this.
    const auto new_line = [&] {
        // Past this bound only the line breaks are left out, so the result is still the same JSON.
        if (result.size() < 3 * i + 10'000) result.append(1, '\n').append(depth * blanks, ' ');
    };
    bool in_string = false;
    for (; i < text.size(); ++i) {
        const char c = text[i];
        if (in_string) {
            result += c;
            if (c == '\\' && i + 1 < text.size()) {
                result += text[++i];
            } else if (c == '"') {
                in_string = false;
            }
            continue;
        }
        const bool opens = c == '{' || c == '[';
        if (opens && i + 1 < text.size() && (text[i + 1] == '}' || text[i + 1] == ']')) {
            result.append(text, i++, 2);
        } else if (opens) {
            result += c;
            ++depth;
            new_line();
        } else if (c == '}' || c == ']') {
            // Text with more closing brackets than opening ones must not take the depth below
            // zero, where it would wrap around.
            if (depth > 0) --depth;
            new_line();
            result += c;
        } else {
            result += c;
            if (c == ',') new_line();
            if (c == ':') result += ' ';
            in_string = c == '"';
        }
    }
    return result;
}

// Rounds up: null counts as long as `false`, a real as long as -2.2250738585072014e-308 with its
// 24 characters, and the last element brings a comma like the others. So `[1,2]` counts 2 + 2 + 2
// = 6 for 5 bytes.
std::size_t written_size(const json::value& value, std::size_t enough) {
    constexpr std::size_t LONGEST_REAL = 24;
    switch (value.kind()) {
        case json::kind::null:
        case json::kind::bool_:
            return 5;
        case json::kind::int64:
            return fmt::formatted_size("{}", value.get_int64());
        case json::kind::uint64:
            return fmt::formatted_size("{}", value.get_uint64());
        case json::kind::double_:
            return LONGEST_REAL;
        case json::kind::string:
            return text_size(value.get_string(), enough);
        case json::kind::array: {
            std::size_t size = 2;
            for (const json::value& element : value.get_array()) {
                if (size >= enough) break;
                // An element gets only what is left of `enough`. The check above keeps the
                // difference from wrapping around.
                size += written_size(element, enough - size) + 1;
            }
            return size;
        }
        case json::kind::object: {
            std::size_t size = 2;
            for (const auto& member : value.get_object()) {
                if (size >= enough) break;
                // The 2 is for colon and comma: `{"a":1}` counts 2 + (3 + 2) + 1 = 8 for 7 bytes.
                size += text_size(member.key(), enough) + 2;
                if (size < enough) size += written_size(member.value(), enough - size);
            }
            return size;
        }
    }
    return 0;
}

std::optional<std::int64_t> as_int(const json::value& value) {
    std::optional<std::int64_t> number;
    switch (value.kind()) {
        case json::kind::bool_:
            return value.get_bool() ? 1 : 0;
        case json::kind::int64:
            number = value.get_int64();
            break;
        case json::kind::string:
            number = read_number<std::int64_t>(value.get_string());
            break;
        case json::kind::double_:
            // The range is checked before the cast, which is undefined for a real that does not
            // fit. NaN fails the comparison and so gives nothing; -2.7 gives -2.
            if (std::abs(value.get_double()) <= static_cast<double>(MAX_EXACT)) {
                number = static_cast<std::int64_t>(value.get_double());
            }
            break;
        default:
            break;
    }
    if (number && (*number > MAX_EXACT || *number < -MAX_EXACT)) return std::nullopt;
    return number;
}

std::optional<double> as_real(const json::value& value) {
    std::optional<double> number;
    switch (value.kind()) {
        case json::kind::bool_:
            return value.get_bool() ? 1.0 : 0.0;
        case json::kind::int64:
            return static_cast<double>(value.get_int64());
        case json::kind::uint64:
            return static_cast<double>(value.get_uint64());
        case json::kind::double_:
            number = value.get_double();
            break;
        case json::kind::string:
            number = read_number<double>(value.get_string());
            break;
        default:
            break;
    }
    // A bare NaN gets through the parser, but gives no number here, so `real_or` takes its
    // fallback.
    if (number && !std::isfinite(*number)) return std::nullopt;
    return number;
}

bool as_bool(const json::value& value) {
    switch (value.kind()) {
        case json::kind::null:
            return false;
        case json::kind::bool_:
            return value.get_bool();
        case json::kind::int64:
            return value.get_int64() != 0;
        case json::kind::uint64:
            return value.get_uint64() != 0;
        case json::kind::double_:
            return value.get_double() != 0;
        // Only the length counts, so the strings "0" and "false" are true.
        case json::kind::string:
            return !value.get_string().empty();
        case json::kind::array:
            return !value.get_array().empty();
        case json::kind::object:
            return !value.get_object().empty();
    }
    return false;
}

std::optional<std::string> as_text(const json::value& value) {
    if (const json::string* text = value.if_string()) return std::string(text->data(), text->size());
    // What passes here is a number or a boolean: the real 3 gives `3.0`.
    if (value.is_null() || value.is_structured()) return std::nullopt;
    return write_json(value);
}

std::optional<Rgb> as_rgb(const json::value& value) {
    const json::array* parts = value.if_array();
    if (!parts || parts->size() < 3) return std::nullopt;
    std::uint8_t channels[3];
    for (std::size_t i = 0; i < 3; ++i) {
        const auto part = as_real((*parts)[i]);
        if (!part) return std::nullopt;
        // Clamped as a real first, since the cast is undefined for what does not fit. `[300, -5,
        // 127.9]` gives 255, 0 and 127. One unreadable part leaves no colour at all.
        channels[i] = static_cast<std::uint8_t>(std::clamp(*part, 0.0, 255.0));
    }
    return Rgb{channels[0], channels[1], channels[2]};
}

// The pointer leads into `object`, so it holds only while that lives and is not changed.
const json::value* find(const json::object& object, std::string_view key) {
    const json::value* value = object.if_contains(key);
    return value && !value->is_null() ? value : nullptr;
}

// A null passes the turn to the next key, but a value of an unwelcome kind does not. With the keys
// a and b, `{"a":null,"b":2}` gives the 2.
const json::value* first_of(const json::object& object, std::initializer_list<std::string_view> keys) {
    for (const std::string_view key : keys) {
        if (const json::value* value = find(object, key)) return value;
    }
    return nullptr;
}

const json::object* find_object(const json::object& object, std::string_view key) {
    const json::value* value = find(object, key);
    return value ? value->if_object() : nullptr;
}

const json::array* find_array(const json::object& object, std::string_view key) {
    const json::value* value = find(object, key);
    return value ? value->if_array() : nullptr;
}

std::optional<std::int64_t> find_int(const json::object& object, std::string_view key) {
    const json::value* value = find(object, key);
    return value ? as_int(*value) : std::nullopt;
}

std::int64_t int_or(const json::object& object, std::string_view key, std::int64_t fallback) {
    return find_int(object, key).value_or(fallback);
}

double real_or(const json::object& object, std::string_view key, double fallback) {
    const json::value* value = find(object, key);
    return value ? as_real(*value).value_or(fallback) : fallback;
}

bool bool_or(const json::object& object, std::string_view key, bool fallback) {
    const json::value* value = find(object, key);
    // Null gives the fallback here, though `as_bool` alone would call it false.
    return value ? as_bool(*value) : fallback;
}

std::string text_or(const json::object& object, std::string_view key, std::string_view fallback) {
    const json::value* value = find(object, key);
    auto text = value ? as_text(*value) : std::nullopt;
    return text ? *std::move(text) : std::string(fallback);
}

json::value to_json(const std::optional<Rgb>& colour) {
    // `as_rgb` reads both forms back: null as no colour, the array as the same three channels.
    if (!colour) return nullptr;
    return json::array{colour->r, colour->g, colour->b};
}

} // namespace qm
