// The window itself, as every display opens it. Only displays include this.
#pragma once

#include <SDL2/SDL_video.h>

#include <memory>

#include "engine/display.h"

namespace qm {

struct DestroyWindow {
    void operator()(SDL_Window* window) const { SDL_DestroyWindow(window); }
};
using OwnedWindow = std::unique_ptr<SDL_Window, DestroyWindow>;

// Throws DisplayError.
inline OwnedWindow open_window(const WindowOptions& options, Uint32 flags = 0) {
    const Size size = options.window.empty() ? options.logical : options.window;
    if (options.resizable) flags |= SDL_WINDOW_RESIZABLE;
    if (options.hidden) flags |= SDL_WINDOW_HIDDEN;
    OwnedWindow window(
        SDL_CreateWindow(options.title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, size.w, size.h, flags));
    if (!window) throw DisplayError(SDL_GetError());
    return window;
}

} // namespace qm
