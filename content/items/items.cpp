#include "items.h"

#include <cctype>
#include <string>

#include "shape.h"

namespace items {

namespace {

// The name in small letters, with one underscore for everything between its words.
std::string file_name(std::string_view item) {
    std::string name;
    bool between_words = false;
    for (const unsigned char letter : item) {
        if (letter < 0x80 && !std::isalnum(letter)) {
            between_words = true;
            continue;
        }
        if (between_words && !name.empty()) name += '_';
        between_words = false;
        name += static_cast<char>(std::tolower(letter));
    }
    return name + "_icon.png";
}

}  // namespace

paint::Canvas draw(std::string_view item) {
    const std::optional<Look> look = look_in_catalogue(item);
    return draw(look ? *look : look_from_words(item));
}

void write(const output::Place& data, std::string_view item) {
    paint::write_png(data / "tiles/menu" / file_name(item), draw(item));
}

}  // namespace items
