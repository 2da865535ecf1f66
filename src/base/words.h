// Names and orders that people, files and packets spell in several ways.
#pragma once

#include <algorithm>
#include <initializer_list>
#include <string>
#include <string_view>

#include "base/text.h"

namespace qm {

inline bool is_one_of(std::string_view word, std::initializer_list<std::string_view> words) {
    return std::find(words.begin(), words.end(), word) != words.end();
}

// The words of a text with one `separator` between them. Whatever `is_part_of_word` refuses lies between words.
template <class Test>
std::string joined_words(std::string_view text, char separator, Test is_part_of_word) {
    std::string words;
    for (const char c : text) {
        if (is_part_of_word(c)) {
            words += c;
        } else if (!words.empty() && words.back() != separator) {
            words += separator;
        }
    }
    if (words.ends_with(separator)) words.pop_back();
    return words;
}

// "Plasma-Burst" and "plasma burst " are "plasma_burst".
inline std::string underscored(std::string_view name) {
    std::string key = lower(trim(name));
    std::ranges::replace(key, ' ', '_');
    std::ranges::replace(key, '-', '_');
    return key;
}

} // namespace qm
