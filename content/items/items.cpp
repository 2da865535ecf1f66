#include "items.h"

#include "model/item_kinds.h"
#include "shape.h"

namespace items {

paint::Canvas draw(std::string_view item) {
    const std::optional<Look> look = look_in_catalogue(item);
    return draw(look ? *look : look_from_words(item));
}

void write(const output::Place& data, std::string_view item) {
    paint::write_png(data / "tiles/menu" / (qm::item_name_icon_key(item) + ".png"), draw(item));
}

}  // namespace items
