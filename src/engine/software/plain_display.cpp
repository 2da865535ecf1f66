#include <SDL2/SDL.h>

#include <array>
#include <string_view>

#include "engine/sdl_window.h"
#include "engine/software/frame_scaler.h"
#include "engine/software/software_canvas.h"

namespace qm {

namespace {

// For machines without a graphics card: the canvas lies in memory, and its pixels go from there to the window. SDL
// would have the processor play a card, which takes several times as long as drawing the game.
class PlainDisplay final : public Display {
public:
    explicit PlainDisplay(const WindowOptions& options) : canvas_(options.logical) {
        // Wayland's windows take nothing else.
        const bool needs_card = SDL_GetCurrentVideoDriver() == std::string_view("wayland");
        SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, needs_card ? "1" : "0");
        window_ = open_window(options);
        if (!SDL_GetWindowSurface(window_.get())) throw DisplayError(SDL_GetError());
        canvas_.clear();
    }

    SDL_Window* window() override { return window_.get(); }
    Canvas& canvas() override { return canvas_; }

    void set_logical_size(Size size) override {
        canvas_.reset(size);
        canvas_.clear();
    }

    void present(const Viewport& viewport) override {
        if (paint(viewport)) SDL_UpdateWindowSurface(window_.get());
    }

    Image present_and_capture(const Viewport& viewport) override {
        const SDL_Surface* surface = paint(viewport);
        if (!surface) throw DisplayError(SDL_GetError());
        Pixels pixels({surface->w, surface->h});
        SDL_ConvertPixels(surface->w, surface->h, surface->format->format, surface->pixels, surface->pitch,
                          SDL_PIXELFORMAT_ARGB8888, pixels.data.data(), surface->w * 4);
        for (Pixel& pixel : pixels.data) pixel |= 0xFF000000;
        SDL_UpdateWindowSurface(window_.get());
        return Image(std::move(pixels));
    }

private:
    // What the window will show. Nothing when it can't show anything at this moment.
    SDL_Surface* paint(const Viewport& viewport) {
        SDL_Surface* surface = SDL_GetWindowSurface(window_.get()); // another one after each change of its size
        if (!surface) return nullptr;
        const Rect whole{0, 0, surface->w, surface->h}, area = viewport.area();
        if (area.cut(whole) != area) return nullptr;
        blacken_around(surface, area);

        const SDL_PixelFormat& format = *surface->format;
        std::byte* to = static_cast<std::byte*>(surface->pixels) + std::ptrdiff_t(area.y) * surface->pitch +
                        std::ptrdiff_t(area.x) * format.BytesPerPixel;
        scaler_.begin(canvas_.pixels(), area.size());
        if (format.BytesPerPixel == sizeof(Pixel) && format.Rmask == 0xFF0000 && format.Bmask == 0xFF) {
            for (int y = 0; y < area.h; ++y, to += surface->pitch) scaler_.row(reinterpret_cast<Pixel*>(to), y);
        } else { // such as the 16 bits of some remote desktops
            if (converted_.size != area.size()) converted_ = Pixels(area.size());
            for (int y = 0; y < area.h; ++y) scaler_.row(converted_.row(y), y);
            SDL_ConvertPixels(area.w, area.h, SDL_PIXELFORMAT_ARGB8888, converted_.row(0), area.w * 4, format.format,
                              to, surface->pitch);
        }
        return surface;
    }

    static void blacken_around(SDL_Surface* surface, const Rect& area) {
        const int right = surface->w - area.right(), below = surface->h - area.bottom();
        const std::array<SDL_Rect, 4> bars{{{0, 0, surface->w, area.y},
                                            {0, area.bottom(), surface->w, below},
                                            {0, area.y, area.x, area.h},
                                            {area.right(), area.y, right, area.h}}};
        for (const SDL_Rect& bar : bars) {
            if (bar.w > 0 && bar.h > 0) SDL_FillRect(surface, &bar, 0);
        }
    }

    SoftwareCanvas canvas_;
    OwnedWindow window_;
    FrameScaler scaler_;
    Pixels converted_;
};

} // namespace

std::unique_ptr<Display> open_plain_display(const WindowOptions& options) {
    return std::make_unique<PlainDisplay>(options);
}

} // namespace qm
