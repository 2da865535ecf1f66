// A bag as it rests and travels: the JSON list under "inventory". An entry is a stack {"item": {...}, "quantity": 2},
// a stack that only names its item, a bare item, or a bare name. These functions leave every entry that they have no
// business with as it is, so whatever another program put there survives a trade.
//
// An item id is a name in any spelling: "Iron Ore", "iron_ore" and "IRONORE" are one item.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/json.h"

namespace qm {

// What the catalogue has under this id, or else a plain piece of equipment of that name.
json::object item_or_stub(std::string_view item_id);
// The id by which an item is found in a bag.
std::string id_of_item(const json::object& item);

// The item of the first stack of this id.
std::optional<json::object> item_in_bag(const json::array& bag, std::string_view item_id);
// How many pieces of an item are in the bag, over all its stacks.
std::int64_t count_in_bag(const json::array& bag, std::string_view item_id);

// What comes into a bag and goes out of it, one after the other. It is done to the bag in one pass, for both may be
// long.
class BagChanges {
public:
    // So many pieces come; below 0, they go. The item must stay until all is done.
    void add(const json::object& item, std::int64_t quantity);

    // Whether the bag always has what goes out.
    bool fit(const json::array& bag) const;
    // Adds pieces to the first stack of the item's id, which keeps its own item, or else as a new stack at the end.
    // Takes pieces from the stacks in their order, as far as they reach. An emptied stack goes.
    void apply(json::array& bag) const;

private:
    struct Sum {
        const json::object* item;
        std::int64_t total = 0, lowest = 0; // at the end, and on the way there
    };
    std::optional<std::size_t> place_of(const json::value& entry) const;

    std::vector<Sum> sums_;
    std::unordered_map<std::string, std::size_t> places_; // among the sums, by id
};

// The bag with a whole item in place of each that is only named.
json::array with_whole_items(json::array bag);

} // namespace qm
