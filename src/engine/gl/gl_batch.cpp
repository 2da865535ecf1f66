/*
 * Collects triangles in ordinary memory and sends them with one glDrawArrays when something comes
 * that can't join them. `set` compares the wanted state with the one the waiting corners need,
 * flushes if they clash and prepares a template corner, which `add` copies three times for a
 * triangle. With the shader, paint and picture bounds travel as texture coordinates; without it,
 * the texture environment does that work. Whoever changes OpenGL's state or a texture that waiting
 * corners depend on must call `flush` before.
 */
#include "engine/gl/gl_batch.h"

#include <epoxy/gl.h>

#include <string>

#include "base/log.h"
#include "engine/display.h"

namespace qm {

namespace {

// The first texture coordinate carries u, v and paint, the second the bounds of the picture.
// Matrix and colour are the built-in ones, so both ways of drawing share their setup.
constexpr const char* CORNER_SHADER = R"(#version 120
varying vec3 place_and_paint;
varying vec4 within;
void main() {
    gl_Position = gl_ModelViewProjectionMatrix * gl_Vertex;
    gl_FrontColor = gl_Color;
    place_and_paint = gl_MultiTexCoord0.stp;
    within = gl_MultiTexCoord1;
})";

// Paint arrives as 0, 1 or 2, the order of GlBatch::Paint. The limits lie halfway between, so
// small errors of interpolation don't matter.
constexpr const char* PIXEL_SHADER = R"(#version 120
uniform sampler2D picture;
varying vec3 place_and_paint;
varying vec4 within;
void main() {
    vec4 texel = texture2D(picture, clamp(place_and_paint.xy, within.xy, within.zw));
    float paint = place_and_paint.z;
    gl_FragColor = gl_Color * (paint < 0.5 ? vec4(1.0) : paint < 1.5 ? texel : texel.aaaa);
})";

template <class GetSize, class GetText>
std::string driver_message(unsigned object, GetSize get_size, GetText get_text) {
    int size = 0;
    get_size(object, GL_INFO_LOG_LENGTH, &size);
    // The length OpenGL gives includes the closing zero. At least one byte is kept, so an empty
    // log still gives a valid string.
    std::string text(std::size_t(std::max(size, 1)), '\0');
    get_text(object, int(text.size()), nullptr, text.data());
    return text.c_str();
}

unsigned compile(unsigned kind, const char* source) {
    const unsigned shader = glCreateShader(kind);
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    int compiled = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
    if (compiled) return shader;
    const std::string reason = driver_message(shader, glGetShaderiv, glGetShaderInfoLog);
    glDeleteShader(shader);
    throw DisplayError(reason);
}

unsigned build_program() {
    const unsigned corners = compile(GL_VERTEX_SHADER, CORNER_SHADER);
    unsigned pixels = 0;
    try {
        pixels = compile(GL_FRAGMENT_SHADER, PIXEL_SHADER);
    } catch (const DisplayError&) {
        glDeleteShader(corners);
        throw;
    }
    const unsigned program = glCreateProgram();
    glAttachShader(program, corners);
    glAttachShader(program, pixels);
    glLinkProgram(program);
    // OpenGL keeps attached shaders until their program goes, so they can be given up here whether
    // linking worked or not.
    glDeleteShader(corners);
    glDeleteShader(pixels);
    int linked = 0;
    glGetProgramiv(program, GL_LINK_STATUS, &linked);
    if (linked) return program;
    const std::string reason = driver_message(program, glGetProgramiv, glGetProgramInfoLog);
    glDeleteProgram(program);
    throw DisplayError(reason);
}

// Swaps red and blue, as glColorPointer reads red from the lowest byte: 0x80402010 becomes
// 0x80102040.
std::uint32_t corner_colour(Rgba colour) {
    const Pixel p = to_pixel(colour);
    return (p & 0xFF00FF00) | (p & 255) << 16 | (p >> 16 & 255);
}

// The equation is reset first because max_rgb leaves another one behind. The kinds ending in rgb
// keep the opacity that is already there, and add_rgb also weighs the new colour by it. For
// max_rgb the colour factors have no effect, since GL_MAX ignores them.
void set_blending(Blend blend) {
    glBlendEquation(GL_FUNC_ADD);
    switch (blend) {
        case Blend::alpha:
            glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
            break;
        case Blend::add_rgb:
            glBlendFuncSeparate(GL_DST_ALPHA, GL_ONE, GL_ZERO, GL_ONE);
            break;
        case Blend::add_rgba:
            glBlendFunc(GL_ONE, GL_ONE);
            break;
        case Blend::multiply_rgb:
            glBlendFuncSeparate(GL_DST_COLOR, GL_ZERO, GL_ZERO, GL_ONE);
            break;
        case Blend::multiply_rgba:
            glBlendFunc(GL_DST_COLOR, GL_ZERO);
            break;
        case Blend::max_rgb:
            glBlendEquationSeparate(GL_MAX, GL_FUNC_ADD);
            glBlendFuncSeparate(GL_ONE, GL_ONE, GL_ZERO, GL_ONE);
            break;
    }
}

} // namespace

GlBatch::GlBatch(bool with_shader) {
    const std::uint32_t white = 0xFFFFFFFF;
    glGenTextures(1, &white_);
    glBindTexture(GL_TEXTURE_2D, white_);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 1, 1, 0, GL_RGBA, GL_UNSIGNED_BYTE, &white);
    // `program_` is set only after a successful build, so a failure leaves it 0, which means fixed
    // functions everywhere else.
    if (with_shader) guarded("[GL][SHADER][WARN] drawing without:", [this] { program_ = build_program(); });
}

GlBatch::~GlBatch() {
    end_frame();
    if (program_) glDeleteProgram(program_);
    glDeleteTextures(1, &white_);
}

void GlBatch::begin_frame() {
    if (!program_) return;
    // Faults of other steps are taken out of the way first. A broken context may never stop reporting one.
    for (int left = 8; left > 0 && glGetError() != GL_NO_ERROR;) --left;
    glUseProgram(program_);
    if (glGetError() == GL_NO_ERROR) return;
    log_line("[GL][SHADER][WARN] drawing without: it is lost");
    program_ = 0;
    end_frame();
}

void GlBatch::end_frame() {
    // Takes back what `flush` turned on for the second texture unit and makes the first one active
    // again, which later calls expect.
    glUseProgram(0);
    glClientActiveTexture(GL_TEXTURE1);
    glDisableClientState(GL_TEXTURE_COORD_ARRAY);
    glClientActiveTexture(GL_TEXTURE0);
}

void GlBatch::set(State state, const Brush& brush) {
    const bool silhouettes = brush.paint == Paint::silhouette;
    // The fixed functions multiply by a texture in any case, so plain paint gets the white one,
    // which changes nothing.
    if (!program_ && !state.texture) state.texture = white_;
    // The shader doesn't look at the texture for plain paint, so that goes with any.
    const bool same_texture =
        !state.texture || !state_.texture || (state.texture == state_.texture && state.smooth == state_.smooth);
    // The texture environment holds for a whole piece, so without a shader pictures and
    // silhouettes can't share one.
    const bool same_paint = program_ || silhouettes == silhouettes_;
    // This must come before `state_` changes, because `flush` draws the waiting corners with it.
    if (!(same_texture && same_paint && state.blend == state_.blend && state.clip == state_.clip)) flush();
    if (corners_.empty()) {
        state_ = state;
        silhouettes_ = silhouettes;
    } else if (state.texture) {
        // Corners are still waiting, so they are plain or use this same texture. A rectangle
        // followed by a sprite thus goes out with the sprite's texture.
        state_.texture = state.texture;
        state_.smooth = state.smooth;
    }
    next_ = {{}, float(brush.paint), brush.left, brush.top, brush.right, brush.bottom, corner_colour(brush.colour)};
}

void GlBatch::add(const Corner& a, const Corner& b, const Corner& c) {
    for (const Corner& corner : {a, b, c}) {
        next_.corner = corner;
        corners_.push_back(next_);
    }
}

void GlBatch::set_fixed_functions() const {
    // The corner's colour times the texture, or times its opacity alone.
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, silhouettes_ ? GL_COMBINE : GL_MODULATE);
    if (!silhouettes_) return;
    // Gives what `texel.aaaa` gives in the shader: colour and opacity of the corner, both times
    // the texture's opacity.
    glTexEnvi(GL_TEXTURE_ENV, GL_COMBINE_RGB, GL_MODULATE);
    glTexEnvi(GL_TEXTURE_ENV, GL_SRC0_RGB, GL_PRIMARY_COLOR);
    glTexEnvi(GL_TEXTURE_ENV, GL_OPERAND0_RGB, GL_SRC_COLOR);
    glTexEnvi(GL_TEXTURE_ENV, GL_SRC1_RGB, GL_TEXTURE);
    glTexEnvi(GL_TEXTURE_ENV, GL_OPERAND1_RGB, GL_SRC_ALPHA);
    glTexEnvi(GL_TEXTURE_ENV, GL_COMBINE_ALPHA, GL_MODULATE);
    glTexEnvi(GL_TEXTURE_ENV, GL_SRC0_ALPHA, GL_PRIMARY_COLOR);
    glTexEnvi(GL_TEXTURE_ENV, GL_SRC1_ALPHA, GL_TEXTURE);
}

void GlBatch::flush() {
    if (corners_.empty()) return;
    glBindTexture(GL_TEXTURE_2D, state_.texture ? state_.texture : white_);
    const int filter = state_.smooth ? GL_LINEAR : GL_NEAREST;
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
    // The canvas keeps its top row at OpenGL's row 0, so the clip needs no turning over.
    glScissor(state_.clip.x, state_.clip.y, state_.clip.w, state_.clip.h);
    set_blending(state_.blend);
    if (!program_) set_fixed_functions();
    constexpr int STEP = sizeof(SentCorner);
    glEnableClientState(GL_VERTEX_ARRAY);
    // The pointers lead straight into `corners_`. glDrawArrays has read them when it returns, so
    // the corners can be cleared right after.
    glVertexPointer(2, GL_FLOAT, STEP, &corners_[0].corner.at);
    glEnableClientState(GL_COLOR_ARRAY);
    glColorPointer(4, GL_UNSIGNED_BYTE, STEP, &corners_[0].colour);
    if (program_) {
        glClientActiveTexture(GL_TEXTURE1);
        glEnableClientState(GL_TEXTURE_COORD_ARRAY);
        // Reads left, top, right and bottom as one group of four, so these fields must stay
        // neighbours in this order.
        glTexCoordPointer(4, GL_FLOAT, STEP, &corners_[0].left);
        glClientActiveTexture(GL_TEXTURE0);
    }
    glEnableClientState(GL_TEXTURE_COORD_ARRAY);
    glTexCoordPointer(3, GL_FLOAT, STEP, &corners_[0].corner.u); // u, v and paint
    glDrawArrays(GL_TRIANGLES, 0, int(corners_.size()));
    corners_.clear();
    ++sent_;
}

} // namespace qm
