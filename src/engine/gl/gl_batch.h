#pragma once

#include <cstdint>
#include <vector>

#include "engine/canvas.h"

namespace qm {

// Triangles on their way to OpenGL. They are gathered as long as they can be sent together, which is as long as
// texture, blending and clip stay the same. All else travels with the corners: colour, opacity, tint, whether a picture
// is drawn or its silhouette, and shapes without a picture. So a map full of characters with their shadows, names and
// health bars goes out in one piece.
//
// A small shader makes that possible. Where it can't be built, or is lost later, one warning says so and the fixed
// functions of old OpenGL draw the same, in more pieces.
class GlBatch {
public:
    explicit GlBatch(bool with_shader);
    ~GlBatch();
    GlBatch(const GlBatch&) = delete;
    GlBatch& operator=(const GlBatch&) = delete;

    // What must be equal for things to be sent together.
    struct State {
        Rect clip;
        Blend blend = Blend::alpha;
        unsigned texture = 0; // none for plain paint
        bool smooth = false;
    };
    enum class Paint { plain, picture, silhouette };
    // What may differ between things that are sent together.
    struct Brush {
        Rgba colour;
        Paint paint = Paint::plain;
        // The middles of the picture's outer pixels in the texture. Nothing is taken from beyond them, where other
        // pictures lie.
        float left = 0, top = 0, right = 0, bottom = 0;
    };
    struct Corner {
        PointF at;
        float u = 0, v = 0;
    };

    void begin_frame();
    void end_frame(); // leaves OpenGL without a shader

    // Says how to draw what comes next.
    void set(State state, const Brush& brush);
    void add(const Corner& a, const Corner& b, const Corner& c);
    void flush();
    void drop() { corners_.clear(); }

    // Without a shader, pictures that are smooth, turned or leaning need a texture of their own.
    bool has_shader() const { return program_ != 0; }
    std::uint64_t sent() const { return sent_; } // how many times something was sent

private:
    struct SentCorner {
        Corner corner;
        float paint, left, top, right, bottom;
        std::uint32_t colour; // red in the lowest byte
    };

    void set_fixed_functions() const;

    unsigned program_ = 0, white_ = 0;
    State state_;
    bool silhouettes_ = false; // only asked without a shader
    SentCorner next_{};
    std::vector<SentCorner> corners_; // three for each triangle
    std::uint64_t sent_ = 0;
};

} // namespace qm
