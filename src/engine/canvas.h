#pragma once

#include <array>
#include <functional>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "base/lru_cache.h"
#include "engine/color.h"
#include "engine/geometry.h"
#include "engine/image.h"

namespace qm {

class Font;
class SoftwareCanvas;

// How a picture joins what is already there. The kinds for colour alone leave the opacity below as it is, so on a layer
// they change only what is visible there.
enum class Blend {
    alpha,         // over what was there
    add_rgb,       // light: colours add up to white at most
    add_rgba,      // light on an empty layer, such as a glow: opacity adds up too
    multiply_rgb,  // darkens; what is transparent above becomes black
    multiply_rgba, // cuts out: what is transparent above becomes transparent
    max_rgb,       // the lighter one of both in each channel, so that lights which overlap don't add up
};

struct DrawOptions {
    std::uint8_t alpha = 255;
    Blend blend = Blend::alpha;
    bool flip_x = false, flip_y = false;
    Rgb tint{255, 255, 255}; // multiplied into the picture: white text takes this colour
    bool silhouette = false; // only the picture's shape, in the colour of the tint
    bool smooth = false;     // when it is scaled or turned; pixel art is better off without
    float angle = 0;         // degrees, counter-clockwise about the middle of the target
    PointF lean{};           // how far the top edge leans away while the bottom edge stays, as a tree does in the wind
};

enum class Align { left, centre, right };

// The radius of each corner; one number stands for all four.
struct Corners {
    constexpr Corners(float all = 0) : top_left(all), top_right(all), bottom_right(all), bottom_left(all) {}
    constexpr Corners(float tl, float tr, float br, float bl)
        : top_left(tl), top_right(tr), bottom_right(br), bottom_left(bl) {}
    float top_left, top_right, bottom_right, bottom_left;
};

// Names a picture that is put together while drawing: what it is, and the numbers that make one differ from another.
struct PictureKey {
    std::string_view what; // a literal
    std::array<int, 6> numbers{};
    bool operator==(const PictureKey&) const = default;
};

// One byte for each pixel, in rows without gaps.
struct Plane {
    std::uint8_t* row(int y) { return data.data() + std::size_t(y) * std::size_t(size.w); }
    const std::uint8_t* row(int y) const { return data.data() + std::size_t(y) * std::size_t(size.w); }
    // Takes this size and has one value everywhere, in the memory that it had.
    void reset(Size new_size, std::uint8_t value) {
        size = new_size;
        data.assign(std::size_t(size.w) * std::size_t(size.h), value);
    }

    Size size;
    std::vector<std::uint8_t> data;
};

// What everything draws on, in logical pixels: the screen, whichever way it is shown, or a layer that becomes a picture
// (SoftwareCanvas). Shapes have smooth edges and blend by their colour's opacity.
//
// A back end supplies the few virtual functions at the end. They are called with something to draw that touches the
// clip, so none of them need check for empty pictures.
class Canvas {
public:
    virtual ~Canvas();
    Canvas(const Canvas&) = delete;
    Canvas& operator=(const Canvas&) = delete;

    Size size() const { return size_; }
    Rect area() const { return {0, 0, size_.w, size_.h}; }

    // The whole canvas in one colour, whatever was there and whatever the clip.
    virtual void clear(Rgba colour = BLACK) = 0;
    // A copy of all that is drawn so far.
    virtual Image read() = 0;

    void draw(const Image& image, Point at, const DrawOptions& options = {});
    void draw(const Image& image, const Rect& target, const DrawOptions& options = {}); // scaled to fit

    // For what is put together anew in every frame and then joins the picture as a whole: shapes that are added as
    // light, or cut out by a mask. `paint` gets a transparent layer of `size`, which is then drawn as a picture would
    // be. No picture is made for it, and the next layer uses the same memory.
    void draw_layer(Size size, const Rect& target, const DrawOptions& options,
                    const std::function<void(Canvas& layer)>& paint);
    // Draws a layer that the caller keeps, because it is needed more than once in a frame.
    void draw_layer(const Pixels& layer, const Rect& target, const DrawOptions& options = {});
    // Black over each pixel, as opaque as its byte says and weaker by `strength`. The plane may change in every frame.
    void darken(const Plane& darkness, Point at = {}, std::uint8_t strength = 255);

    void fill(const Rect& rect, Rgba colour, Blend blend = Blend::alpha);
    void fill_round(const Rect& rect, Rgba colour, Corners corners);
    void fill_ellipse(const Rect& rect, Rgba colour);
    void fill_circle(PointF centre, float radius, Rgba colour);
    // Any outline that doesn't cross itself, convex or not.
    void fill_polygon(std::span<const PointF> points, Rgba colour);

    // Frames lie inside the rectangle, so a frame and a filling of the same rectangle end at the same pixel.
    void frame(const Rect& rect, Rgba colour, float width = 1, Corners corners = {});
    void ellipse(const Rect& rect, Rgba colour, float width = 1);
    void circle(PointF centre, float radius, Rgba colour, float width = 1);

    // Lines name pixels and run through their middles: (3, 5) to (9, 5) covers seven pixels of row 5.
    void line(PointF from, PointF to, Rgba colour, float width = 1);
    void lines(std::span<const PointF> points, Rgba colour, float width = 1, bool closed = false);
    // Part of an ellipse, in degrees from the right by way of the top.
    void arc(const Rect& rect, float from, float to, Rgba colour, float width = 1);

    // One line of text; `at` is its upper left, upper middle or upper right end. Rendered once and kept by the font.
    void text(const Font& font, std::string_view text, Point at, Rgba colour, Align align = Align::left);
    // One line of text in the middle of the rectangle, both ways.
    void text_in(const Font& font, std::string_view text, const Rect& rect, Rgba colour);
    // Text on a dark edge of `edge` pixels, readable on any ground. The letters land where plain text would.
    void outlined_text(const Font& font, std::string_view text, Point at, Rgba colour, Align align = Align::left,
                       int edge = 2, Rgb edge_colour = {0, 0, 0});

    // For what takes many steps to draw and looks the same for a while, as a panel or a glow does: `make` puts the
    // picture together when it is first asked for, and again only after it was long out of use.
    Image kept(const PictureKey& key, const std::function<Image()>& make);

    const Rect& clip() const { return clip_; }

    // For test programs: sees each line of text that is drawn within the clip, and its place.
    void watch_text(std::function<void(std::string_view text, const Rect& place)> watcher) {
        watcher_ = std::move(watcher);
    }

protected:
    explicit Canvas(Size size);
    void set_size(Size size);

    // `target` is where the picture would lie without its angle and lean.
    virtual void put_image(const Image& image, const Rect& target, const DrawOptions& options) = 0;
    virtual void put_layer(const Pixels& layer, const Rect& target, const DrawOptions& options) = 0;
    virtual void put_darkness(const Plane& darkness, Point at, std::uint8_t strength) = 0;
    virtual void put_rect(const Rect& rect, Rgba colour, Blend blend) = 0;
    virtual void put_polygon(std::span<const PointF> points, Rgba colour) = 0;
    // A band between two edges, for lines and frames: left, right, left, right and so on. Its pieces may overlap where
    // a line turns sharply, and should not show there.
    virtual void put_band(std::span<const PointF> edges, Rgba colour) = 0;
    virtual void clip_changed() {}

private:
    friend class Clip;
    struct KeyHash {
        std::size_t operator()(const PictureKey& key) const;
    };
    static constexpr std::size_t KEPT_PIXELS = 16 << 20;

    void set_clip(const Rect& clip);
    bool would_show(const Rect& target, const DrawOptions& options) const;
    void put_text(std::string_view text, const Image& picture, Point at, const DrawOptions& options);

    Size size_;
    Rect clip_;
    LruCache<PictureKey, Image, KeyHash> kept_{KEPT_PIXELS};
    std::unique_ptr<SoftwareCanvas> layer_;
    std::function<void(std::string_view, const Rect&)> watcher_;
};

// Keeps drawing within a rectangle, and within the clip around it, until the end of the block.
class Clip {
public:
    Clip(Canvas& canvas, const Rect& rect) : canvas_(canvas), before_(canvas.clip()) {
        canvas_.set_clip(before_.cut(rect));
    }
    ~Clip() { canvas_.set_clip(before_); }
    Clip(const Clip&) = delete;
    Clip& operator=(const Clip&) = delete;

private:
    Canvas& canvas_;
    Rect before_;
};

} // namespace qm
