#include "tables/items.h"

#include "model/item_catalogue.h"

namespace tables {

std::string item_json(std::string_view name) {
    const qm::Item* item = qm::catalogue_item(name);
    return item ? qm::write_json(item->to_dict()) : "";
}

} // namespace tables
