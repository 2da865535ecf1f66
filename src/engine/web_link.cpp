#include "engine/web_link.h"

#include <SDL2/SDL.h>

namespace qm {

std::string open_web_link(const std::string& address) {
    if (!address.starts_with("https://") && !address.starts_with("http://")) return "not a web address";
    return SDL_OpenURL(address.c_str()) == 0 ? "" : SDL_GetError();
}

} // namespace qm
