#include <SDL2/SDL.h>

#include <cmath>
#include <string_view>

#include "engine/gl/drawing_processor.h"
#include "engine/sdl_window.h"
#include "engine/software/software_canvas.h"

namespace qm {

namespace {

template <class T, void (*destroy)(T*)>
struct Destroy {
    void operator()(T* object) const { destroy(object); }
};
template <class T, void (*destroy)(T*)>
using Owned = std::unique_ptr<T, Destroy<T, destroy>>;

// The canvas lies in memory. Each frame it becomes one texture, which the graphics card scales into the window.
class TextureDisplay final : public Display {
public:
    explicit TextureDisplay(const WindowOptions& options) : canvas_(options.logical) {
        window_ = open_window(options);
        const Uint32 flags = SDL_RENDERER_ACCELERATED | (options.vsync ? Uint32(SDL_RENDERER_PRESENTVSYNC) : 0);
        renderer_.reset(SDL_CreateRenderer(window_.get(), -1, flags));
        if (!renderer_) throw DisplayError(SDL_GetError());
        SDL_RendererInfo info{};
        SDL_GetRendererInfo(renderer_.get(), &info);
        if (std::string_view(info.name).starts_with("opengl") && !options.opengl_without_card) {
            if (const std::string name = drawing_processor(); !name.empty()) throw DisplayError(name);
        }
        frame_ = make_texture(SDL_TEXTUREACCESS_STREAMING, options.logical);
        if (!frame_) throw DisplayError(SDL_GetError());
        can_enlarge_ = info.flags & SDL_RENDERER_TARGETTEXTURE;
        canvas_.clear();
    }

    SDL_Window* window() override { return window_.get(); }
    Canvas& canvas() override { return canvas_; }

    void set_logical_size(Size size) override {
        Texture frame = make_texture(SDL_TEXTUREACCESS_STREAMING, size);
        if (!frame) throw DisplayError(SDL_GetError());
        frame_ = std::move(frame);
        enlarged_.reset();
        canvas_.reset(size);
        canvas_.clear();
    }

    void present(const Viewport& viewport) override {
        paint(viewport);
        SDL_RenderPresent(renderer_.get());
    }

    void stop_waiting() override { SDL_RenderSetVSync(renderer_.get(), 0); }

    Image present_and_capture(const Viewport& viewport) override {
        paint(viewport);
        Size size;
        SDL_GetRendererOutputSize(renderer_.get(), &size.w, &size.h);
        Pixels pixels(size);
        if (SDL_RenderReadPixels(renderer_.get(), nullptr, SDL_PIXELFORMAT_ARGB8888, pixels.data.data(), size.w * 4) !=
            0) {
            throw DisplayError(SDL_GetError());
        }
        for (Pixel& pixel : pixels.data) pixel |= 0xFF000000;
        SDL_RenderPresent(renderer_.get());
        return Image(std::move(pixels));
    }

private:
    using Texture = Owned<SDL_Texture, SDL_DestroyTexture>;

    Texture make_texture(int access, Size size) {
        return Texture(SDL_CreateTexture(renderer_.get(), SDL_PIXELFORMAT_ARGB8888, access, size.w, size.h));
    }

    void paint(const Viewport& viewport) {
        const Pixels& pixels = canvas_.pixels();
        SDL_UpdateTexture(frame_.get(), nullptr, pixels.data.data(), pixels.size.w * 4);
        SDL_SetTextureBlendMode(frame_.get(), SDL_BLENDMODE_NONE);
        SDL_SetRenderDrawColor(renderer_.get(), 0, 0, 0, 255);
        SDL_RenderClear(renderer_.get());
        const Rect& area = viewport.area();
        const SDL_Rect target{area.x, area.y, area.w, area.h};
        SDL_RenderCopy(renderer_.get(), scaled_frame(viewport), nullptr, &target);
    }

    // By whole steps each pixel simply becomes a square. In between that would make some of them wider than others, and
    // plain smoothing would blur them all; so the frame first grows by the next whole step and then shrinks smoothly,
    // which leaves only the edges between pixels soft.
    SDL_Texture* scaled_frame(const Viewport& viewport) {
        const double x = viewport.scale_x(), y = viewport.scale_y();
        const bool whole = x == std::floor(x) && y == std::floor(y);
        SDL_SetTextureScaleMode(frame_.get(), whole ? SDL_ScaleModeNearest : SDL_ScaleModeLinear);
        if (whole || !can_enlarge_ || (x <= 1 && y <= 1)) return frame_.get();

        const Size size{canvas_.size().w * int(std::ceil(x)), canvas_.size().h * int(std::ceil(y))};
        if (!enlarged_ || enlarged_size_ != size) {
            enlarged_ = make_texture(SDL_TEXTUREACCESS_TARGET, size);
            enlarged_size_ = size;
            if (!enlarged_) {
                can_enlarge_ = false;
                return frame_.get();
            }
            SDL_SetTextureScaleMode(enlarged_.get(), SDL_ScaleModeLinear);
        }
        SDL_SetTextureScaleMode(frame_.get(), SDL_ScaleModeNearest);
        SDL_SetRenderTarget(renderer_.get(), enlarged_.get());
        SDL_RenderCopy(renderer_.get(), frame_.get(), nullptr, nullptr);
        SDL_SetRenderTarget(renderer_.get(), nullptr);
        return enlarged_.get();
    }

    SoftwareCanvas canvas_;
    OwnedWindow window_;
    Owned<SDL_Renderer, SDL_DestroyRenderer> renderer_;
    Texture frame_, enlarged_;
    Size enlarged_size_;
    bool can_enlarge_ = false;
};

} // namespace

std::unique_ptr<Display> open_texture_display(const WindowOptions& options) {
    try {
        return std::make_unique<TextureDisplay>(options);
    } catch (const DisplayError&) {
        return nullptr;
    }
}

} // namespace qm
