#pragma once

#include <string>

namespace qm {

// The name of the processor when it plays the graphics card, as some systems let it where there is none; otherwise
// nothing. Asks the current context of OpenGL.
std::string drawing_processor();

} // namespace qm
