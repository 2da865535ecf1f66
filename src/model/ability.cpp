/*
 * Writes an ability as JSON in one of two shapes: spells carry their damage, skills their
 * description and whether they are passive.
 */
#include "model/ability.h"

namespace qm {

json::object Ability::to_dict() const {
    if (is_spell()) return {{"name", facts_.name}, {"cost", facts_.cost}, {"damage", facts_.damage}};
    return {{"name", facts_.name},
            {"description", facts_.description},
            {"cost", facts_.cost},
            {"skill_type", facts_.passive ? "passive" : "active"}};
}

} // namespace qm
