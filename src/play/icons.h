#pragma once

#include <map>
#include <string>
#include <string_view>

#include "engine/image.h"

namespace qm {

class Assets;
class Font;
struct Item;

// The small pictures of menus and of the bar. Each is looked for once, and one that is missing is no picture: drawing
// it draws nothing.
class Icons {
public:
    explicit Icons(const Assets& assets) : assets_(assets) {}

    // "potion", "arcane_ring_icon", "spell_heal": a file of tiles/menu, or one of the spells that have their own.
    const Image& get_menu_icon(const std::string& key);
    // An item's own picture, else that of its kind.
    const Image& of_item(const Item& item);
    const Image& of_spell(std::string_view name);
    // The hand that points at the chosen row, as high as a line of this font.
    const Image& cursor(const Font& font);

private:
    Image load(std::string_view name) const;

    const Assets& assets_;
    std::map<std::string, Image, std::less<>> icons_;
    std::map<int, Image> cursors_; // by height
};

// The small figure of a class; anybody's for those without one.
std::string class_icon_key(std::string_view jobclass);
// The picture for all items of a kind: "potion", "helmet".
std::string generic_icon_key(const Item& item);

} // namespace qm
