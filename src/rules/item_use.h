#pragma once

#include <string>

#include "model/item.h"

namespace qm {

// What an item that isn't worn is good for, such as "Restores 50 HP" or "Material for crafting".
std::string use_of(const Item& item);

} // namespace qm
