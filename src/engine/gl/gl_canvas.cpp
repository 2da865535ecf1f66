/*
 * Turns pictures, layers and shapes into triangles for GlBatch and draws them into a buffer with
 * several samples a pixel. `gather_samples` then merges these into `frame_`, an ordinary texture
 * that can be shown or read. It leaves another buffer bound and the shader off, so `begin_frame`
 * has to follow before more is drawn. Pictures get their place from GlTextures, while layers and
 * darkness have a texture each that is filled anew. Shapes that would cover themselves go through
 * the stencil in `fill_once`, so that no place is painted twice.
 */
#include "engine/gl/gl_canvas.h"

#include <epoxy/gl.h>
#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/display.h"
#include "engine/gl/gl_new_texture.h"

namespace qm {

namespace {

// Before anything else is asked of OpenGL.
Size with_usable_opengl(Size size) {
    // This runs while the base class is being built, before the members make their first calls to
    // OpenGL. Drawing into textures belongs to OpenGL since 3.0; older ones need the extension.
    if (epoxy_gl_version() < 21) throw DisplayError("OpenGL is older than 2.1");
    if (epoxy_gl_version() < 30 && !epoxy_has_gl_extension("GL_ARB_framebuffer_object")) {
        throw DisplayError("OpenGL can't draw into a picture");
    }
    return size;
}

// All corners turn the same way. A star that winds around itself doesn't count as one that does.
bool is_convex(std::span<const PointF> points) {
    float sign = 0;
    int falls = 0; // a convex outline goes down once and up once
    for (std::size_t i = 0; i < points.size(); ++i) {
        const PointF a = points[i], b = points[(i + 1) % points.size()], c = points[(i + 2) % points.size()];
        // The cross product of two neighbouring edges. Its sign tells which way the outline turns,
        // and 0 means straight on, which settles nothing.
        const float turn = (b.x - a.x) * (c.y - b.y) - (b.y - a.y) * (c.x - b.x);
        if (turn * sign < 0) return false;
        if (turn != 0) sign = turn;
        // Counts the corners where the outline stops going down. A square has one; a five-pointed
        // star drawn in one stroke turns the same way throughout but has two.
        falls += b.y > a.y && c.y <= b.y;
    }
    return falls <= 1;
}

// A line that turns sharply lies over itself at the turn.
bool overlaps_itself(std::span<const PointF> edges) {
    PointF before{};
    for (std::size_t i = 0; i + 3 < edges.size(); i += 2) {
        // Points come in pairs, one from each side of the band. This is twice the step between the
        // middles of two pairs, and only its direction matters.
        const PointF along = edges[i + 2] + edges[i + 3] - edges[i] - edges[i + 1];
        const float cosine = along.x * before.x + along.y * before.y;
        // Compares the cosine of the turn with 0.7 without dividing, so it is true for turns of
        // more than about 45 degrees. The first step has nothing before it to compare with.
        if (i > 0 && cosine < 0.7f * std::hypot(along.x, along.y) * std::hypot(before.x, before.y)) return true;
        before = along;
    }
    return false;
}

bool is_smooth(Size picture, const Rect& target, const DrawOptions& options) {
    // Upright and at its own size, a picture's pixels meet the canvas's exactly, so smoothing
    // would change nothing and only split the batch.
    return options.smooth && (target.size() != picture || options.angle != 0);
}

} // namespace

// `batch_` is declared before `textures_` and so outlives it, which the function handed to
// `textures_` relies on. `begin_frame` must come before `clear`, as it binds the buffer that is to
// be cleared.
GlCanvas::GlCanvas(Size size, const GlLimits& limits, bool with_shader)
    : Canvas(with_usable_opengl(size)), batch_(with_shader), textures_(limits, [this] { batch_.flush(); }) {
    glGetIntegerv(GL_MAX_SAMPLES, &samples_);
    samples_ = std::min(samples_, 4);
    make_buffers();

    begin_frame();
    clear();
}

GlCanvas::~GlCanvas() {
    // What still waits is thrown away. The members delete their own OpenGL objects after this, so
    // the context must still be current then.
    batch_.drop();
    delete_buffers();
}

// Waiting triangles are drawn before their textures go. When the new size fails, `make_buffers`
// has already removed its own remains, so the old size can be built again from nothing before the
// error is passed on.
void GlCanvas::reset(Size new_size) {
    const auto take = [this](Size wanted) {
        set_size(wanted);
        make_buffers();
        begin_frame();
        clear();
    };
    const Size before = size();
    finish_frame();
    textures_.clear();
    delete_buffers();
    try {
        take(new_size);
    } catch (const DisplayError&) {
        take(before);
        throw;
    }
}

void GlCanvas::make_buffers() {
    frame_ = new_texture();
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, size().w, size().h, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
    glGenFramebuffers(1, &frame_buffer_);
    glBindFramebuffer(GL_FRAMEBUFFER, frame_buffer_);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, frame_, 0);
    // Asked now, because the next bind puts the other buffer in its place.
    const bool frame_complete = glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;

    glGenFramebuffers(1, &drawn_buffer_);
    glBindFramebuffer(GL_FRAMEBUFFER, drawn_buffer_);
    const auto add_part = [this](unsigned& part, unsigned format, unsigned place) {
        glGenRenderbuffers(1, &part);
        glBindRenderbuffer(GL_RENDERBUFFER, part);
        // With `samples_` at 0 this gives ordinary storage with one sample. Colour and stencil
        // must have the same number of samples, or the buffer isn't complete.
        glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples_, format, size().w, size().h);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, place, GL_RENDERBUFFER, part);
    };
    add_part(colour_part_, GL_RGBA8, GL_COLOR_ATTACHMENT0);
    add_part(stencil_part_, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL_ATTACHMENT);
    if (!frame_complete || glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE) {
        // The destructor doesn't run when the constructor throws, so the buffers have to be
        // deleted here.
        delete_buffers();
        throw DisplayError("OpenGL refuses a picture to draw into");
    }
}

void GlCanvas::delete_buffers() {
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    glDeleteFramebuffers(1, &drawn_buffer_);
    glDeleteFramebuffers(1, &frame_buffer_);
    glDeleteRenderbuffers(1, &colour_part_);
    glDeleteRenderbuffers(1, &stencil_part_);
    glDeleteTextures(1, &frame_);
}

// Sets all that drawing relies on anew, since showing the frame in the window changes buffer,
// viewport, projection and blending.
void GlCanvas::begin_frame() {
    glBindFramebuffer(GL_FRAMEBUFFER, drawn_buffer_);
    glViewport(0, 0, size().w, size().h);
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    // The top row comes first, so nothing has to be turned over when the frame is read.
    glOrtho(0, size().w, 0, size().h, -1, 1);
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    glEnable(GL_TEXTURE_2D);
    glEnable(GL_BLEND);
    glEnable(GL_SCISSOR_TEST);
    glPixelStorei(GL_PACK_ALIGNMENT, 4);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    batch_.begin_frame();
}

void GlCanvas::gather_samples() {
    // The waiting triangles need the shader and the clip, so they go out before both are turned
    // off. The scissor would also cut the copy below.
    batch_.flush();
    batch_.end_frame();
    glDisable(GL_SCISSOR_TEST);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, drawn_buffer_);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, frame_buffer_);
    glBlitFramebuffer(0, 0, size().w, size().h, 0, 0, size().w, size().h, GL_COLOR_BUFFER_BIT, GL_NEAREST);
}

void GlCanvas::bind_finished_frame() { glBindFramebuffer(GL_READ_FRAMEBUFFER, frame_buffer_); }

unsigned GlCanvas::finish_frame() {
    gather_samples();
    textures_.end_frame();
    // The batch counts on without end, so a frame's share is the difference: 120 after 100 makes
    // 20.
    last_frame_sent_ = batch_.sent() - sent_before_frame_;
    sent_before_frame_ = batch_.sent();
    return frame_;
}

std::string GlCanvas::figures() const {
    return fmt::format("{} sent={}", textures_.diagnosis(layer_texture_.bytes() + darkness_texture_.bytes()),
                       last_frame_sent_);
}

// The buffer with the samples keeps its content, so drawing can go on over it afterwards. The
// textures aren't told of a frame's end, as this may happen in the middle of one.
Image GlCanvas::read() {
    gather_samples();
    glBindFramebuffer(GL_FRAMEBUFFER, frame_buffer_);
    Pixels pixels(size());
    glReadPixels(0, 0, size().w, size().h, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, pixels.data.data());
    begin_frame();
    return Image(std::move(pixels));
}

void GlCanvas::clear(Rgba colour) {
    // Whatever waits would be covered anyway.
    batch_.drop();
    const Pixel p = to_pixel(colour);
    const auto part = [p](int shift) { return float(p >> shift & 255) / 255; };
    // glClear obeys scissor and stencil mask. Without these steps only the last clip would be
    // cleared, and after `fill_once` only one bit of the stencil.
    glDisable(GL_SCISSOR_TEST);
    glClearColor(part(16), part(8), part(0), part(24));
    glClearStencil(0);
    glStencilMask(~0u);
    glClear(GL_COLOR_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
    glEnable(GL_SCISSOR_TEST);
}

void GlCanvas::put_image(const Image& image, const Rect& target, const DrawOptions& options) {
    const bool is_straight = options.angle == 0 && options.lean == PointF{};
    // Without the shader nothing holds back sampling at the picture's bounds, so these pictures
    // would take in colour from their neighbours in a shared texture.
    const bool alone = !batch_.has_shader() && (is_smooth(image.size(), target, options) || !is_straight);
    add_picture(textures_.find(image, alone), image.size(), target, options);
}

void GlCanvas::put_layer(const Pixels& layer, const Rect& target, const DrawOptions& options) {
    // Corners of an earlier layer may still wait for this same texture and would otherwise show
    // the new pixels.
    batch_.flush();
    add_picture({layer_texture_.fill(layer), 0, 0, 1, 1}, layer.size, target, options);
}

void GlCanvas::put_darkness(const Plane& darkness, Point at, std::uint8_t strength) {
    batch_.flush();
    const Size size = darkness.size;
    // The texture holds opacity alone and the tint is black, so only darkening is left. A byte of
    // 128 at strength 128 covers with about a quarter of full opacity.
    add_picture({darkness_texture_.fill(darkness), 0, 0, 1, 1}, size, {at.x, at.y, size.w, size.h},
                {.alpha = strength, .tint = {0, 0, 0}});
}

void GlCanvas::add_picture(const GlTextures::Place& place, Size size, const Rect& target, const DrawOptions& options) {
    const bool smooth = is_smooth(size, target, options);
    // The width of one picture pixel in texture coordinates. For a picture in a texture 1024 wide
    // this is 1/1024, and the bounds below start half of that inside.
    const float one_right = (place.right - place.left) / float(size.w);
    const float one_down = (place.bottom - place.top) / float(size.h);
    batch_.set({.clip = clip(), .blend = options.blend, .texture = place.texture, .smooth = smooth},
               {.colour = Rgba(options.tint, options.alpha),
                .paint = options.silhouette ? GlBatch::Paint::silhouette : GlBatch::Paint::picture,
                .left = place.left + one_right / 2,
                .top = place.top + one_down / 2,
                .right = place.right - one_right / 2,
                .bottom = place.bottom - one_down / 2});

    // Where a pixel's middle falls exactly between two of the picture, both ways of drawing take the later one. Half of
    // the least distance from there that another pixel's middle can have is enough for that.
    const float nudge_x = smooth ? 0 : one_right / float(4 * target.w);
    const float nudge_y = smooth ? 0 : one_down / float(4 * target.h);
    // A picture 4 wide drawn 2 wide is sampled at 1 and 3, right on borders. The nudge of 1/8
    // pixel makes that 1.125 and 3.125, so the second and fourth pixel are taken.
    float left = place.left + nudge_x, right = place.right + nudge_x;
    float top = place.top + nudge_y, bottom = place.bottom + nudge_y;
    // Swapping after the nudge keeps its direction in the texture, so a flipped picture also takes
    // the later pixel.
    if (options.flip_x) std::swap(left, right);
    if (options.flip_y) std::swap(top, bottom);

    const PointF half{float(target.w) / 2, float(target.h) / 2};
    const PointF middle{float(target.x) + half.x, float(target.y) + half.y};
    const float angle = options.angle * std::numbers::pi_v<float> / 180, c = std::cos(angle), s = std::sin(angle);
    const auto corner = [&](float x, float y, float u, float v) {
        // As y grows downwards, positive angles turn against the clock: at 90 degrees the point
        // (1, 0) goes to (0, -1), above the middle.
        const PointF at = options.angle == 0 ? PointF{x, y} : PointF{x * c + y * s, y * c - x * s};
        return GlBatch::Corner{middle + at, u, v};
    };
    // The lean shifts the upper corners alone, before turning, so the lower edge stays where it
    // stands.
    const GlBatch::Corner upper_left = corner(options.lean.x - half.x, options.lean.y - half.y, left, top);
    const GlBatch::Corner upper_right = corner(options.lean.x + half.x, options.lean.y - half.y, right, top);
    const GlBatch::Corner lower_left = corner(-half.x, half.y, left, bottom);
    const GlBatch::Corner lower_right = corner(half.x, half.y, right, bottom);
    batch_.add(upper_left, upper_right, lower_right);
    batch_.add(upper_left, lower_right, lower_left);
}

void GlCanvas::add_plain(std::span<const PointF> triangles, Rgba colour, Blend blend) {
    batch_.set({.clip = clip(), .blend = blend}, {.colour = colour});
    for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
        batch_.add({triangles[i]}, {triangles[i + 1]}, {triangles[i + 2]});
    }
}

void GlCanvas::put_rect(const Rect& rect, Rgba colour, Blend blend) {
    const PointF a{float(rect.x), float(rect.y)}, b{float(rect.right()), float(rect.bottom())};
    const PointF triangles[] = {a, {b.x, a.y}, b, a, b, {a.x, b.y}};
    add_plain(triangles, colour, blend);
}

void GlCanvas::put_polygon(std::span<const PointF> points, Rgba colour) {
    triangles_.clear();
    // A fan around the first point: five points give three triangles, fewer than three give none.
    for (std::size_t i = 2; i < points.size(); ++i) {
        triangles_.insert(triangles_.end(), {points[0], points[i - 1], points[i]});
    }
    // Where an outline bends inwards, the fan also covers places outside it, but an even number of
    // times. Filling only the odd ones leaves the shape itself.
    is_convex(points) ? add_plain(triangles_, colour) : fill_once(triangles_, colour, true);
}

void GlCanvas::put_band(std::span<const PointF> edges, Rgba colour) {
    triangles_.clear();
    for (std::size_t i = 0; i + 3 < edges.size(); i += 2) {
        triangles_.insert(triangles_.end(),
                          {edges[i], edges[i + 1], edges[i + 3], edges[i], edges[i + 3], edges[i + 2]});
    }
    // An opaque colour painted twice looks the same, so only a translucent one needs the slower
    // way through the stencil.
    const bool would_show = colour.a < 255 && overlaps_itself(edges);
    would_show ? fill_once(triangles_, colour, false) : add_plain(triangles_, colour);
}

void GlCanvas::fill_once(std::span<const PointF> triangles, Rgba colour, bool odd_only) {
    if (triangles.empty()) return;
    PointF low = triangles[0], high = triangles[0];
    for (const PointF& p : triangles) {
        low = {std::min(low.x, p.x), std::min(low.y, p.y)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y)};
    }
    const PointF around[] = {low, {high.x, low.y}, high, low, high, {low.x, high.y}};

    // First only marks where the shape is; then paints all marked places and wipes the marks.
    batch_.flush();
    glEnable(GL_STENCIL_TEST);
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    glStencilMask(1);
    glStencilFunc(GL_ALWAYS, 1, 1);
    // Inverting makes the mark 1 after one triangle, 0 after two and 1 after three. Replacing
    // leaves it 1 however many there are.
    glStencilOp(GL_KEEP, GL_KEEP, odd_only ? GL_INVERT : GL_REPLACE);
    add_plain(triangles, colour);
    // `add_plain` only gathers, so the marks must be sent while painting of colour is still off.
    // Otherwise both steps would go out together.
    batch_.flush();
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glStencilFunc(GL_EQUAL, 1, 1);
    // Zero in all three cases wipes a mark as it is painted, so the two triangles of the rectangle
    // can't paint a place twice and the stencil is empty for the next shape.
    glStencilOp(GL_ZERO, GL_ZERO, GL_ZERO);
    add_plain(around, colour);
    batch_.flush();
    glDisable(GL_STENCIL_TEST);
}

} // namespace qm
