#include "model/tally.h"

namespace qm {

json::object to_json(const Tally& tally) {
    json::object object;
    object.reserve(tally.size());
    for (const auto& [name, value] : tally) object.emplace(name, value);
    return object;
}

Tally numbers_of(const json::object& object) {
    Tally numbers;
    for (const auto& [name, value] : object) {
        if (const auto number = as_int(value)) numbers.set(name, *number);
    }
    return numbers;
}

} // namespace qm
