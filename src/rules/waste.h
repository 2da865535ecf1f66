#pragma once

#include <string>

#include "model/actor.h"
#include "model/item.h"

namespace qm {

// What the target would read if the item did nothing for him, such as "Ann heals 0 HP!"; empty when it helps. Tomes are
// not judged here: what they do is up to the skills that somebody has learned.
std::string waste_of(const Item& item, const Actor& target);

} // namespace qm
