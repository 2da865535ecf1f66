// What every new character wears.
#pragma once

#include "base/json.h"

namespace qm {

json::object starter_shirt();
json::object starter_trousers();
// Gives a record shirt and trousers as they are today, where it has them in an older form.
void repair_starter_outfit(json::object& record);

} // namespace qm
