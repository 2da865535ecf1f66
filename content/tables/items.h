// How the tables ask for an item: by its name in the game's catalogue.
#pragma once

#include <functional>
#include <stdexcept>
#include <string>
#include <string_view>

namespace tables {

// What the game's catalogue says about an item; "" when it has none of that name.
using ItemText = std::function<std::string(std::string_view name)>;

// The game passes over things it doesn't know, and nobody would notice that they are gone.
inline std::string item_text(const ItemText& item_json, std::string_view item, std::string_view owner) {
    std::string text = item_json(item);
    if (text.empty()) throw std::logic_error(std::string(owner) + " has an unknown " + std::string(item));
    return text;
}

std::string item_json(std::string_view name);

} // namespace tables
