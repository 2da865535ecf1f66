// The yardstick of whole frames: how long SDL takes to blend one translucent picture over the screen.
#pragma once

#include <SDL2/SDL.h>

#include "best_time.h"
#include "engine/geometry.h"

namespace qm {

inline double sdl_blend_time(Size size) {
    SDL_Surface* above = SDL_CreateRGBSurfaceWithFormat(0, size.w, size.h, 32, SDL_PIXELFORMAT_ARGB8888);
    SDL_Surface* screen = SDL_CreateRGBSurfaceWithFormat(0, size.w, size.h, 32, SDL_PIXELFORMAT_RGB888);
    SDL_FillRect(above, nullptr, 0x80406080);
    SDL_SetSurfaceBlendMode(above, SDL_BLENDMODE_BLEND);
    const double time = best_time([&] { SDL_BlitSurface(above, nullptr, screen, nullptr); });
    SDL_FreeSurface(above);
    SDL_FreeSurface(screen);
    return time;
}

} // namespace qm
