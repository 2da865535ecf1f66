// How fast the software canvas draws, each time beside something done in the same run: machines differ, ratios don't.
#include <SDL2/SDL.h>
#include <fmt/format.h>

#include <cstring>
#include <random>

#include "best_time.h"
#include "engine/software/software_canvas.h"
#include "ui/glass.h"

namespace {

using namespace qm;

constexpr Size SCREEN{1280, 768};

// Every opacity and every colour, so that nothing can be skipped or copied.
Image translucent(Size size) {
    // The fixed seed gives the same picture whenever the program runs. One draw of the generator
    // has 32 bits, a byte for each channel; the last shift needs no mask because nothing lies
    // above it.
    std::mt19937 random(7);
    Pixels pixels(size);
    for (Pixel& pixel : pixels.data) {
        const auto value = random();
        pixel = to_pixel({int(value & 255), int(value >> 8 & 255), int(value >> 16 & 255), int(value >> 24)});
    }
    return Image(std::move(pixels));
}

SDL_Surface* surface_with(const Image& image, Uint32 format) {
    SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormat(0, image.width(), image.height(), 32, format);
    // Row by row, since SDL may pad its rows: the pitch counts bytes and can be more than four
    // times the width. The bytes go over unconverted, so the format must have 32 bits and the
    // layout of Image's pixels. The caller frees the surface.
    for (int y = 0; y < image.height(); ++y) {
        std::memcpy(static_cast<char*>(surface->pixels) + y * surface->pitch, image.row(y),
                    std::size_t(image.width()) * 4);
    }
    return surface;
}

void full_screen_blend() {
    const Image picture = translucent(SCREEN);
    SoftwareCanvas canvas(SCREEN);
    canvas.clear();
    SDL_Surface* above = surface_with(picture, SDL_PIXELFORMAT_ARGB8888);
    // The target has no alpha of its own, so SDL takes the opacity from the picture above alone.
    SDL_Surface* screen = surface_with(picture, SDL_PIXELFORMAT_RGB888);
    SDL_SetSurfaceBlendMode(above, SDL_BLENDMODE_BLEND);
    const double ours = best_time([&] { canvas.draw(picture, {0, 0}); });
    const double theirs = best_time([&] { SDL_BlitSurface(above, nullptr, screen, nullptr); });
    report("full-screen alpha blend", ours, "the same by SDL", theirs, 0.5);
    SDL_FreeSurface(above);
    SDL_FreeSurface(screen);
}

void thousand_sprites() {
    constexpr int SIDE = 64;
    const Image sheet = translucent({SIDE * 4, SIDE * 4});
    std::vector<Image> frames;
    // Cuts the sheet into four rows of four: i = 6 is column 2 of row 1, so its corner is at (128,
    // 64).
    for (int i = 0; i < 16; ++i) frames.push_back(sheet.part({i % 4 * SIDE, i / 4 * SIDE, SIDE, SIDE}));
    std::mt19937 random(3);
    std::vector<Point> places;
    for (int i = 0; i < 1000; ++i) {
        // The remainder keeps each sprite wholly on the screen, with x at most 1215 and y at most
        // 703. The memcpy below relies on that, as it clips nothing.
        places.push_back({int(random() % unsigned(SCREEN.w - SIDE)), int(random() % unsigned(SCREEN.h - SIDE))});
    }
    SoftwareCanvas canvas(SCREEN);
    canvas.clear();
    Pixels plain(SCREEN);
    const double drawn = best_time([&] {
        for (std::size_t i = 0; i < places.size(); ++i) canvas.draw(frames[i % 16], places[i]);
    });
    const double copied = best_time([&] {
        for (std::size_t i = 0; i < places.size(); ++i) {
            const Image& frame = frames[i % 16];
            for (int y = 0; y < SIDE; ++y)
                std::memcpy(plain.row(places[i].y + y) + places[i].x, frame.row(y), SIDE * 4);
        }
    });
    report("1,000 translucent sprites of 64 x 64", drawn, "copying their pixels", copied, 3);
}

void panel_from_memory() {
    SoftwareCanvas canvas(SCREEN);
    canvas.clear();
    Pixels plain(SCREEN);
    const Image picture = translucent(SCREEN);
    const double panel = best_time([&] { draw_glass_panel(canvas, {100, 50, 1000, 600}, {.header = 40}); });
    // A single copy for the whole screen, so the rows of both pictures must lie in memory without
    // gaps. size() counts pixels, hence the 4.
    const double copied = best_time([&] { std::memcpy(plain.data.data(), picture.row(0), plain.data.size() * 4); });
    report("a large glass panel, kept", panel, "copying the screen", copied, 5);
}

} // namespace

int main() {
    full_screen_blend();
    thousand_sprites();
    panel_from_memory();
}
