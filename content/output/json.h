// Writes JSON text: as much of it as maps and tables need. Values that are text already go in as they are.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>

namespace output {

inline std::string in_quotes(std::string_view text) {
    std::string json = "\"";
    for (const char letter : text) {
        if (letter == '"' || letter == '\\') json += '\\';
        json += letter;
    }
    return json + '"';
}

// A percentage as a number: 8 percent are 0.08.
inline std::string share(int percent) {
    return std::to_string(percent / 100) + (percent % 100 < 10 ? ".0" : ".") + std::to_string(percent % 100);
}

// Puts the entries into one text, each as `text` writes it. Those without a text are left out.
template <class Entries, class Text>
std::string joined(const Entries& entries, std::string_view separator, Text text) {
    std::string all;
    for (const auto& entry : entries) {
        const std::string one = text(entry);
        if (!all.empty() && !one.empty()) all += separator;
        all += one;
    }
    return all;
}

template <class Entries, class Text>
std::string listed(const Entries& entries, Text text) {
    return '[' + joined(entries, ",", text) + ']';
}

struct Field {
    std::string_view key;
    std::string json;
    Field(std::string_view name, std::string value) : key(name), json(std::move(value)) {}
    Field(std::string_view name, int value) : key(name), json(std::to_string(value)) {}
};

// Fields without a value are left out.
inline std::string object(std::initializer_list<Field> fields) {
    return '{' +
           joined(
               fields, ",",
               [](const Field& field) { return field.json.empty() ? "" : in_quotes(field.key) + ':' + field.json; }) +
           '}';
}

} // namespace output
