#include "engine/web_link.h"

#include <SDL2/SDL.h>

namespace qm {

bool open_web_link(const std::string& address) {
    const bool is_web = address.starts_with("https://") || address.starts_with("http://");
    return is_web && SDL_OpenURL(address.c_str()) == 0;
}

} // namespace qm
