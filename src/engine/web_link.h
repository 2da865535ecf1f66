#pragma once

#include <string>

namespace qm {

// Opens an address of the web in the browser of whoever sits at the screen. False when that can't be done; what isn't
// an address of the web is never opened.
bool open_web_link(const std::string& address);

} // namespace qm
