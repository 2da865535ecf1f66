#pragma once

namespace qm {

enum class FightEnd {
    never_began, // the server didn't answer the start
    victory,     // and its recap has closed
    defeat,
    flight,
};

} // namespace qm
