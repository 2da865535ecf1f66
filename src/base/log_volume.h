#pragma once

#include <cstddef>

namespace qm {

// How many bytes this thread has logged since it began. So whoever makes the program write can be made to pay for it.
std::size_t logged_bytes();

} // namespace qm
