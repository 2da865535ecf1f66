#pragma once

#include <cstdint>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "engine/color.h"
#include "engine/geometry.h"

namespace qm {

struct ImageError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Rows of pixels without gaps, open to change. Once they are done they become an Image.
struct Pixels {
    Pixels() = default;
    // All pixels are transparent. Throws ImageError when a side is negative or the picture too large to be meant.
    explicit Pixels(Size size);

    Pixel* row(int y) { return data.data() + std::size_t(y) * std::size_t(size.w); }
    const Pixel* row(int y) const { return data.data() + std::size_t(y) * std::size_t(size.w); }

    Size size;
    std::vector<Pixel> data;
};

// A shared picture that never changes; copying one copies a pointer. Its id is never used again, not even after the
// picture is gone, so it is a safe key for anything derived from the picture.
//
// `part` cuts a frame out of a sheet without copying a pixel. All parts share the sheet's pixels and thereby its one
// texture. Cut once and keep the parts: each call gives a picture with an id of its own.
class Image {
public:
    // The pixels behind one picture or many, and what the OpenGL canvas keeps one texture for.
    struct Sheet {
        std::uint64_t id;
        Pixels pixels;
    };

    Image() = default; // no picture: 0 x 0, drawing it draws nothing
    explicit Image(Pixels pixels);

    explicit operator bool() const { return body_ != nullptr; }
    std::uint64_t id() const { return body_ ? body_->id : 0; }
    int width() const { return area().w; }
    int height() const { return area().h; }
    Size size() const { return area().size(); }

    const Pixel* row(int y) const { return sheet()->pixels.row(area().y + y) + area().x; }
    int row_step() const { return sheet()->pixels.size.w; } // from one row to the next
    Pixel at(int x, int y) const { return row(y)[x]; }

    // What of `area` lies within this picture; no picture when nothing does.
    Image part(const Rect& area) const;
    // The smallest box around all pixels of at least this opacity, found once. Empty when there is none.
    Rect visible(int least_alpha = 1) const;

    const std::shared_ptr<const Sheet>& sheet() const { return body_->sheet; }
    // Where in its sheet this picture lies.
    const Rect& area() const {
        static constexpr Rect nowhere;
        return body_ ? body_->area : nowhere;
    }

    // How many pictures with pixels of their own were made since the program began. A quiet frame adds none.
    static std::uint64_t made();

private:
    struct Body {
        std::uint64_t id;
        std::shared_ptr<const Sheet> sheet;
        Rect area;
        mutable std::vector<std::pair<int, Rect>> visible; // by least alpha
    };

    std::shared_ptr<const Body> body_;
};

// PNG, JPEG or WebP. Throws ImageError for anything else, for damaged data, and for a picture too large to be meant:
// that is found in its header, before memory is taken for it.
Image decode_image(std::string_view bytes);
std::string encode_png(const Image& image);

// The largest side and the most pixels that a picture may have.
inline constexpr int MAX_IMAGE_SIDE = 16384;
inline constexpr std::int64_t MAX_IMAGE_PIXELS = 64 << 20;

} // namespace qm
