// The measures that the parts of the chat have in common.
#pragma once

#include "engine/font.h"

namespace qm {

inline int chat_line_height(const Font& font) { return font.height() + 2; }

} // namespace qm
