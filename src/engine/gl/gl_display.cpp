/*
 * Opens a window with an OpenGL context and shows in it what GlCanvas has drawn. Both ways of
 * presenting finish the canvas's frame, paint it into the window's back buffer, swap, and then
 * call the canvas's `begin_frame`, because painting leaves the window bound and the state changed.
 * `paint` stretches the frame over the viewport's area and takes a detour through a larger texture
 * when the scale isn't whole.
 */
#include <SDL2/SDL.h>
#include <epoxy/gl.h>

#include <algorithm>
#include <cmath>

#include "base/settings.h"
#include "engine/gl/drawing_processor.h"
#include "engine/gl/gl_canvas.h"
#include "engine/gl/gl_new_texture.h"
#include "engine/sdl_window.h"

namespace qm {

namespace {

struct DeleteContext {
    void operator()(void* context) const { SDL_GL_DeleteContext(context); }
};

class GlDisplay final : public Display {
public:
    explicit GlDisplay(const WindowOptions& options) {
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 2);
        SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 1);
        SDL_GL_SetAttribute(SDL_GL_DOUBLEBUFFER, 1);
        window_ = open_window(options, SDL_WINDOW_OPENGL);
        context_.reset(SDL_GL_CreateContext(window_.get()));
        if (!context_) throw DisplayError(SDL_GetError());
        // Can only be asked now that there is a context. The canvas comes later still, as its
        // constructor already calls OpenGL.
        if (const std::string name = drawing_processor(); !name.empty() && !options.opengl_without_card) {
            throw DisplayError("OpenGL has no graphics card here: " + name);
        }
        SDL_GL_SetSwapInterval(options.vsync ? 1 : 0);
        canvas_ = std::make_unique<GlCanvas>(options.logical, GlLimits::from_settings(),
                                             flag_setting("QM_GL_SHADOW_SHADER", true));
    }

    ~GlDisplay() override {
        // The members, and with them the context, still exist while this body runs. If nothing was
        // ever enlarged, both names are 0, which OpenGL ignores.
        glDeleteFramebuffers(1, &enlarged_buffer_);
        glDeleteTextures(1, &enlarged_);
    }

    SDL_Window* window() override { return window_.get(); }
    Canvas& canvas() override { return *canvas_; }
    void set_logical_size(Size size) override { canvas_->reset(size); }

    void present(const Viewport& viewport) override {
        paint(viewport);
        SDL_GL_SwapWindow(window_.get());
        canvas_->begin_frame();
    }

    Image present_and_capture(const Viewport& viewport) override {
        paint(viewport);
        Size size;
        SDL_GL_GetDrawableSize(window_.get(), &size.w, &size.h);
        Pixels upside_down(size), pixels(size);
        // Read before the swap, as the back buffer's content is undefined after it.
        glReadPixels(0, 0, size.w, size.h, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, upside_down.data.data());
        for (int y = 0; y < size.h; ++y) {
            // OpenGL gives the lowest row first: in a window 600 high, row 0 comes from row 599.
            // The opacity is then set to full, whatever the window's buffer held.
            const Pixel* from = upside_down.row(size.h - 1 - y);
            std::transform(from, from + size.w, pixels.row(y), [](Pixel pixel) { return pixel | 0xFF000000; });
        }
        SDL_GL_SwapWindow(window_.get());
        canvas_->begin_frame();
        return Image(std::move(pixels));
    }

    void stop_waiting() override { SDL_GL_SetSwapInterval(0); }
    std::string figures() const override { return canvas_->figures(); }

private:
    void paint(const Viewport& viewport) {
        // This also turns off shader and scissor, which the drawing below relies on: the black has
        // to reach the bars around the area too.
        unsigned frame = canvas_->finish_frame();
        const double x = viewport.scale_x(), y = viewport.scale_y();
        const bool whole = x == std::floor(x) && y == std::floor(y);
        // In between whole steps the frame first grows by the next one and then shrinks smoothly, so that only the
        // edges between pixels become soft.
        if (!whole && (x > 1 || y > 1)) frame = enlarge(frame, {int(std::ceil(x)), int(std::ceil(y))});

        Size window;
        SDL_GL_GetDrawableSize(window_.get(), &window.w, &window.h);
        glBindFramebuffer(GL_FRAMEBUFFER, 0);
        glViewport(0, 0, window.w, window.h);
        glClearColor(0, 0, 0, 1);
        glClear(GL_COLOR_BUFFER_BIT);
        const Rect& area = viewport.area();
        // OpenGL counts a window's rows from its lower edge.
        glViewport(area.x, window.h - area.bottom(), area.w, area.h);
        glMatrixMode(GL_PROJECTION);
        glLoadIdentity();
        // Puts 0 at the top, where the frame's first row belongs. As both axes run from 0 to 1,
        // the same numbers serve as places and as texture coordinates.
        glOrtho(0, 1, 1, 0, -1, 1);
        glDisable(GL_BLEND);
        glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_REPLACE);
        glBindTexture(GL_TEXTURE_2D, frame);
        const int filter = whole ? GL_NEAREST : GL_LINEAR;
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
        constexpr float CORNERS[] = {0, 0, 1, 0, 1, 1, 0, 1};
        glDisableClientState(GL_COLOR_ARRAY);
        glEnableClientState(GL_VERTEX_ARRAY);
        glEnableClientState(GL_TEXTURE_COORD_ARRAY);
        glVertexPointer(2, GL_FLOAT, 0, CORNERS);
        glTexCoordPointer(2, GL_FLOAT, 0, CORNERS);
        glDrawArrays(GL_TRIANGLE_FAN, 0, 4);
    }

    // Each pixel of the frame as a square of several.
    unsigned enlarge(unsigned frame, Size steps) {
        const Size from = canvas_->size(), size{from.w * steps.w, from.h * steps.h};
        int largest = 0;
        glGetIntegerv(GL_MAX_TEXTURE_SIZE, &largest);
        // A frame too large for the card is used as it is and only becomes softer. For example, a
        // scale of 2.5 asks for three times the width and height.
        if (std::max(size.w, size.h) > largest) return frame;
        if (!enlarged_) {
            enlarged_ = new_texture();
            glGenFramebuffers(1, &enlarged_buffer_);
        }
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, enlarged_buffer_);
        // The size starts out empty, so the first call gets its storage here. Later ones keep it
        // until the size changes.
        if (enlarged_size_ != size) {
            glBindTexture(GL_TEXTURE_2D, enlarged_);
            glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, size.w, size.h, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
            glFramebufferTexture2D(GL_DRAW_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, enlarged_, 0);
            enlarged_size_ = size;
        }
        canvas_->bind_finished_frame();
        glBlitFramebuffer(0, 0, from.w, from.h, 0, 0, size.w, size.h, GL_COLOR_BUFFER_BIT, GL_NEAREST);
        return enlarged_;
    }

    // Members go in reverse order: the canvas while its context lives, then the context, then the
    // window.
    OwnedWindow window_;
    std::unique_ptr<void, DeleteContext> context_;
    std::unique_ptr<GlCanvas> canvas_;
    unsigned enlarged_ = 0, enlarged_buffer_ = 0;
    Size enlarged_size_;
};

} // namespace

std::unique_ptr<Display> open_gl_display(const WindowOptions& options) { return std::make_unique<GlDisplay>(options); }

} // namespace qm
