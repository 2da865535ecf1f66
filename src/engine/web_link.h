#pragma once

#include <string>

namespace qm {

// Opens an address of the web in the browser of whoever sits at the screen. Returns why it can't be done, else nothing.
// What isn't an address of the web is never opened.
std::string open_web_link(const std::string& address);

} // namespace qm
