#pragma once

#include <string>

namespace qm {

// Where there is no graphics card, some systems let the processor play one. Its name then, otherwise nothing. Asks the
// current context of OpenGL.
std::string drawing_processor();

} // namespace qm
