// What every new character wears.
#pragma once

#include "base/json.h"

namespace qm {

json::object starter_shirt();
json::object starter_trousers();
// Both items as they are today, where a record has them in an older form.
void repair_starter_outfit(json::object& record);

} // namespace qm
