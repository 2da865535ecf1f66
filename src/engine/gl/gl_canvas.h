#pragma once

#include <vector>

#include "engine/canvas.h"
#include "engine/gl/gl_batch.h"
#include "engine/gl/gl_changing_texture.h"
#include "engine/gl/gl_textures.h"

namespace qm {

// Draws through OpenGL 2.1 into a picture of the logical size, which is then shown in the window at whatever size. So
// what is drawn is the same as in software pixel by pixel, and a copy of it never has the window's bars.
//
// Everything becomes triangles. GlTextures puts what is drawn into few textures and GlBatch sends the triangles in few
// pieces, so that the number of sprites hardly matters. The context must be current as long as the canvas lives.
class GlCanvas final : public Canvas {
public:
    GlCanvas(Size size, const GlLimits& limits, bool with_shader = true);
    ~GlCanvas() override;

    void clear(Rgba colour = BLACK) override;
    Image read() override;
    // Makes the canvas black and of this size, with nothing left of what lay in the graphics memory. Throws
    // DisplayError when the size can't be had, and keeps the old one.
    void reset(Size new_size);

    // Draws what was gathered and gives the finished frame as a texture, its first row first. Afterwards, `begin_frame`
    // leads back to drawing.
    unsigned finish_frame();
    void bind_finished_frame(); // to copy from
    void begin_frame();

    std::string figures() const;
    const GlTextures& textures() const { return textures_; }
    const GlBatch& batch() const { return batch_; }

private:
    void put_image(const Image& image, const Rect& target, const DrawOptions& options) override;
    void put_layer(const Pixels& layer, const Rect& target, const DrawOptions& options) override;
    void put_darkness(const Plane& darkness, Point at, std::uint8_t strength) override;
    void put_rect(const Rect& rect, Rgba colour, Blend blend) override;
    void put_polygon(std::span<const PointF> points, Rgba colour) override;
    void put_band(std::span<const PointF> edges, Rgba colour) override;

    void make_buffers();
    void delete_buffers();
    void add_picture(const GlTextures::Place& place, Size size, const Rect& target, const DrawOptions& options);
    void add_plain(std::span<const PointF> triangles, Rgba colour, Blend blend = Blend::alpha);
    // Fills where the triangles lie, but no place twice; or, for outlines that turn back, where an odd number of them
    // lie.
    void fill_once(std::span<const PointF> triangles, Rgba colour, bool odd_only);
    void gather_samples();

    int samples_ = 0;
    unsigned drawn_buffer_ = 0, colour_part_ = 0, stencil_part_ = 0; // several samples a pixel, for smooth edges
    unsigned frame_buffer_ = 0, frame_ = 0;
    GlBatch batch_;
    GlTextures textures_;
    GlChangingTexture layer_texture_, darkness_texture_;
    std::uint64_t sent_before_frame_ = 0, last_frame_sent_ = 0;
    std::vector<PointF> triangles_; // three points for each, while a shape is taken apart
};

} // namespace qm
