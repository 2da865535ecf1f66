// The prototypes of all items, the same in client and server.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "model/item.h"

namespace qm {

struct CatalogueEntry {
    std::string key;
    const Item* item; // alias keys point to the item of their target
};

// All keys in the order of definition, the aliases last.
const std::vector<CatalogueEntry>& item_catalogue();

// A name in lower case, without blanks and underscores: what "Iron Ore" and "iron_ore" have in common.
std::string loose_item_name(std::string_view name);

// The prototype of exactly this key, or nullptr.
const Item* catalogue_item(std::string_view key);

// The prototype that a name from outside means: by key, else by the item's own name, else by the name in lower case
// without blanks and underscores. nullptr when there is none.
const Item* find_item(std::string_view name);

// The item that a record holds. When the record can't be read or only names one, it is the catalogue's item of that
// name; nothing when there is none.
std::optional<Item> read_item(const json::value& record);

} // namespace qm
