/*
 * Reads typed settings from the environment, and turns the text of a settings file into pairs that
 * can be put there. The typed readers all go through `text_setting` and fall back when the text
 * can't be read. Parsing alone changes nothing; `adopt_settings` is the step that makes the pairs
 * visible to the readers.
 */
#include "base/settings.h"

#include <cmath>

#include "base/environment.h"
#include "base/read_number.h"
#include "base/text.h"

namespace qm {
namespace {

// A sign that begins a comment stands first or behind a blank, and not within quotes.
std::string_view without_comment(std::string_view value) {
    // The quote that is open, or 0. The other kind of quote inside it counts as an ordinary
    // character, and after one that is never closed no comment is found. So `a#b` stays whole, and
    // `'a #b' # c` becomes `'a #b'`.
    char quote = 0;
    for (std::size_t i = 0; i < value.size(); ++i) {
        const char c = value[i];
        if (c == '\'' || c == '"') {
            if (quote == 0) {
                quote = c;
            } else if (quote == c) {
                quote = 0;
            }
        } else if (c == '#' && quote == 0 && (i == 0 || value[i - 1] == ' ' || value[i - 1] == '\t')) {
            return trim(value.substr(0, i));
        }
    }
    return value;
}

std::string_view without_quotes(std::string_view value) {
    // Takes off one matching pair. The length matters for a lone quote, which is its own front and
    // back.
    const bool quoted =
        value.size() >= 2 && (value.front() == '"' || value.front() == '\'') && value.back() == value.front();
    return quoted ? value.substr(1, value.size() - 2) : value;
}

} // namespace

bool flag_setting(const char* name, bool fallback) {
    const std::string value = lower(trim(text_setting(name, "")));
    if (value == "1" || value == "true" || value == "yes" || value == "on" || value == "y") return true;
    if (value == "0" || value == "false" || value == "no" || value == "off" || value == "n") return false;
    return fallback;
}

std::int64_t int_setting(const char* name, std::int64_t fallback, std::int64_t minimum) {
    // The minimum holds for the fallback too: a fallback of 5 with a minimum of 10 gives 10.
    return std::max(read_number<std::int64_t>(text_setting(name, "")).value_or(fallback), minimum);
}

double real_setting(const char* name, double fallback, double minimum) {
    const auto number = read_number<double>(text_setting(name, ""));
    // Texts such as "inf" and "nan" can be read as numbers, but count as unreadable here.
    return std::max(number && std::isfinite(*number) ? *number : fallback, minimum);
}

std::string text_setting(const char* name, std::string_view fallback) {
    return environment_variable(name).value_or(std::string(fallback));
}

std::vector<std::pair<std::string, std::string>> parse_settings(std::string_view text) {
    std::vector<std::pair<std::string, std::string>> settings;
    for (const std::string& whole_line : split(text, '\n')) {
        std::string_view line = trim(whole_line);
        if (line.starts_with("export ")) line = trim(line.substr(7));
        const auto equals = line.find('=');
        if (line.starts_with('#') || equals == std::string_view::npos || equals == 0) continue;
        // The comment has to go before the quotes, which protect a # within them.
        settings.emplace_back(trim(line.substr(0, equals)),
                              without_quotes(without_comment(trim(line.substr(equals + 1)))));
    }
    return settings;
}

std::vector<std::string> adopt_settings(const std::vector<std::pair<std::string, std::string>>& settings) {
    std::vector<std::string> adopted;
    for (const auto& [name, value] : settings) {
        // What was adopted a moment ago counts as set, so a later pair with the same name doesn't
        // replace it.
        if (!environment_variable(name.c_str()) && set_environment_variable(name, value)) adopted.push_back(name);
    }
    return adopted;
}

} // namespace qm
