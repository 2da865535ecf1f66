/*
 * Makes, cuts, reads and writes pictures. Pixels are filled first and then moved into an Image,
 * which wraps them in a shared sheet; part puts another body over the same sheet, with an area of
 * its own. decode_image takes the size from the raw header and checks it before SDL_image decodes
 * anything, and encode_png goes the other way through a plain RGBA buffer. Sheets and parts draw
 * their ids from one counter, so a part's id is never that of a sheet.
 */
#include "engine/image.h"

#include <SDL2/SDL.h>
#include <SDL2/SDL_image.h>

#include <fmt/format.h>
#include <atomic>
#include <optional>

namespace qm {

namespace {

// Counted up before use, so the first id is 1 and 0 remains for no picture. Atomic, so that two
// threads can't get the same id.
std::atomic<std::uint64_t> last_id{0}, sheets_made{0};

// Sides of 0 pass. The product is taken in 64 bits; 8192 x 8192 is exactly the most allowed, while
// 16384 x 4097 is refused though both sides are within bounds.
void check_size(Size size) {
    if (size.w < 0 || size.h < 0 || size.w > MAX_IMAGE_SIDE || size.h > MAX_IMAGE_SIDE ||
        std::int64_t(size.w) * size.h > MAX_IMAGE_PIXELS) {
        throw ImageError(fmt::format("a picture of {} x {} pixels", size.w, size.h));
    }
}

enum class Format { png, jpeg, webp };

struct Header {
    Format format;
    Size size;
};

// Reads whole numbers out of a file's first bytes; whatever lies beyond its end is 0.
class HeaderBytes {
public:
    explicit HeaderBytes(std::string_view bytes) : bytes_(bytes) {}
    // Without the cast, bytes from 0x80 up could come out negative where char is signed.
    int at(std::size_t place) const { return place < bytes_.size() ? std::uint8_t(bytes_[place]) : 0; }
    int high_first(std::size_t place) const { return at(place) << 8 | at(place + 1); }
    // Starts at the last byte, which weighs most: 0x34 0x12 gives 0x1234.
    int low_first(std::size_t place, int count) const {
        int value = 0;
        for (int i = count - 1; i >= 0; --i) value = value << 8 | at(place + std::size_t(i));
        return value;
    }
    std::size_t size() const { return bytes_.size(); }

private:
    std::string_view bytes_;
};

// Walks from segment to segment, beginning after the two bytes that open the file, until one
// describes the frame. Each step goes forward, so damaged lengths can't keep it in the loop.
std::optional<Size> jpeg_size(const HeaderBytes& bytes) {
    std::size_t place = 2;
    while (place + 9 < bytes.size() && bytes.at(place) == 0xFF) {
        const int marker = bytes.at(place + 1);
        // The three exceptions lie in the same range of markers but don't start a frame.
        const bool is_frame = marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xC8 && marker != 0xCC;
        // The height is stored before the width.
        if (is_frame) return Size{bytes.high_first(place + 7), bytes.high_first(place + 5)};
        if (marker == 0xFF) {
            ++place; // filling before a marker
        } else {
            // The length counts its own two bytes but not the marker: a segment at 2 with length
            // 16 is followed by one at 20.
            place += 2 + std::size_t(bytes.high_first(place + 2));
        }
    }
    return std::nullopt;
}

// The text must reach past the kind at byte 12, which read_header has checked. Each kind stores
// its size differently, and the first two store it less one.
std::optional<Size> webp_size(std::string_view text, const HeaderBytes& bytes) {
    const std::string_view kind = text.substr(12, 4);
    if (kind == "VP8X") return Size{bytes.low_first(24, 3) + 1, bytes.low_first(27, 3) + 1};
    if (kind == "VP8L") {
        // The top byte is added as unsigned, because four bytes could overflow the int in
        // low_first. The width takes the low 14 bits and the height the next 14: 49 << 14 | 99
        // means 100 x 50.
        const auto packed = std::uint32_t(bytes.low_first(21, 3)) | std::uint32_t(bytes.at(24)) << 24;
        return Size{int(packed & 0x3FFF) + 1, int(packed >> 14 & 0x3FFF) + 1};
    }
    // The upper two bits of each number are a scaling hint and not part of the size.
    if (kind == "VP8 ") return Size{bytes.low_first(26, 2) & 0x3FFF, bytes.low_first(28, 2) & 0x3FFF};
    return std::nullopt;
}

std::optional<Header> read_header(std::string_view text) {
    const HeaderBytes bytes(text);
    if (text.size() > 24 && text.starts_with("\x89PNG\r\n\x1A\n")) {
        // No picture that may be loaded needs the upper halves; with them set it is too large.
        const bool huge = bytes.high_first(16) != 0 || bytes.high_first(20) != 0;
        // 65536 is above MAX_IMAGE_SIDE, so check_size is sure to refuse it.
        return Header{Format::png, huge ? Size{1 << 16, 1 << 16} : Size{bytes.high_first(18), bytes.high_first(22)}};
    }
    if (text.starts_with("\xFF\xD8")) {
        if (const auto size = jpeg_size(bytes)) return Header{Format::jpeg, *size};
    }
    if (text.size() > 30 && text.starts_with("RIFF") && text.substr(8, 4) == "WEBP") {
        if (const auto size = webp_size(text, bytes)) return Header{Format::webp, *size};
    }
    return std::nullopt;
}

struct FreeSurface {
    void operator()(SDL_Surface* surface) const { SDL_FreeSurface(surface); }
};
using Surface = std::unique_ptr<SDL_Surface, FreeSurface>;

Rect find_visible(const Image& image, int least_alpha) {
    // Alpha is the top byte of a pixel, so comparing whole pixels compares alpha: with 128 the
    // threshold is 0x80000000, and 0x7FFFFFFF lies below it.
    const auto threshold = std::uint32_t(least_alpha) << 24;
    int left = image.width(), right = -1, top = -1, bottom = -1;
    for (int y = 0; y < image.height(); ++y) {
        const Pixel* row = image.row(y);
        int first = 0, last = image.width() - 1;
        while (first <= last && row[first] < threshold) ++first;
        // Past this line row[first] is visible enough, so the search from the right needs no bound
        // of its own.
        if (first > last) continue;
        while (row[last] < threshold) --last;
        left = std::min(left, first);
        right = std::max(right, last);
        if (top < 0) top = y;
        bottom = y;
    }
    return top < 0 ? Rect{} : Rect{left, top, right - left + 1, bottom - top + 1};
}

} // namespace

Pixels::Pixels(Size of) : size(of) {
    // Has to come before the resize, or a negative side would turn into a huge amount of memory.
    check_size(of);
    data.resize(std::size_t(of.w) * std::size_t(of.h));
}

Image::Image(Pixels pixels) {
    if (pixels.size.empty()) return;
    const Rect all{0, 0, pixels.size.w, pixels.size.h};
    const std::uint64_t id = ++last_id;
    ++sheets_made;
    auto sheet = std::make_shared<const Sheet>(Sheet{id, std::move(pixels)});
    // A whole picture shares the id of its sheet.
    body_ = std::make_shared<const Body>(Body{id, std::move(sheet), all, {}});
}

Image Image::part(const Rect& wanted) const {
    const Rect inside = wanted.cut({0, 0, width(), height()});
    Image result;
    if (inside.empty()) return result;
    // `wanted` counts from this picture's corner, the area from the sheet's: x 10 in a part that
    // lies at x 30 becomes 40.
    result.body_ = std::make_shared<const Body>(Body{++last_id, body_->sheet, inside.moved(area().x, area().y), {}});
    return result;
}

Rect Image::visible(int least_alpha) const {
    if (!body_) return {};
    for (const auto& [alpha, box] : body_->visible) {
        if (alpha == least_alpha) return box;
    }
    // The clamp keeps the shift in find_visible within 32 bits and makes 0 search like 1. The box
    // is kept under the value as it was asked for.
    const Rect box = find_visible(*this, std::clamp(least_alpha, 1, 255));
    body_->visible.emplace_back(least_alpha, box);
    return box;
}

std::uint64_t Image::made() { return sheets_made; }

Image decode_image(std::string_view bytes) {
    const auto header = read_header(bytes);
    if (!header) throw ImageError("neither a PNG nor a JPEG nor a WebP picture");
    check_size(header->size);

    SDL_RWops* source = SDL_RWFromConstMem(bytes.data(), int(bytes.size()));
    if (!source) throw ImageError(SDL_GetError());
    // Chosen by the same header that gave the size, so the loader reads the format that was
    // checked.
    const auto load = header->format == Format::png    ? IMG_LoadPNG_RW
                      : header->format == Format::jpeg ? IMG_LoadJPG_RW
                                                       : IMG_LoadWEBP_RW;
    const Surface loaded(load(source));
    // The loaders leave the source open, so it is closed here, before a failure can throw.
    SDL_RWclose(source);
    if (!loaded) throw ImageError(SDL_GetError());
    // Converted in place: on some machines the first use of so much memory takes longer than all the rest.
    Pixels pixels({loaded->w, loaded->h});
    // This surface only borrows the memory of `pixels`, so the blit below writes straight into it.
    const Surface surface(SDL_CreateRGBSurfaceWithFormatFrom(pixels.data.data(), loaded->w, loaded->h, 32,
                                                             loaded->w * 4, SDL_PIXELFORMAT_ARGB8888));
    // With blending on, the blit would mix the picture into the empty target instead of copying
    // its alpha.
    if (!surface || SDL_SetSurfaceBlendMode(loaded.get(), SDL_BLENDMODE_NONE) != 0 ||
        SDL_BlitSurface(loaded.get(), nullptr, surface.get(), nullptr) != 0) {
        throw ImageError(SDL_GetError());
    }
    // Until now the values are SDL's ARGB8888; 0x80FF0000 goes to to_pixel as red 255, green 0,
    // blue 0, alpha 128.
    for (Pixel& p : pixels.data) p = to_pixel({int(p >> 16 & 255), int(p >> 8 & 255), int(p & 255), int(p >> 24)});
    return Image(std::move(pixels));
}

std::string encode_png(const Image& image) {
    if (!image) throw ImageError("no picture to save");
    std::vector<std::uint8_t> plain;
    plain.reserve(std::size_t(image.width()) * std::size_t(image.height()) * 4);
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            const Rgba c = to_rgba(image.at(x, y));
            plain.insert(plain.end(), {c.r, c.g, c.b, c.a});
        }
    }
    // RGBA32 means this order of bytes in memory on any machine. The surface borrows `plain`,
    // which must outlive it.
    const Surface surface(SDL_CreateRGBSurfaceWithFormatFrom(plain.data(), image.width(), image.height(), 32,
                                                             image.width() * 4, SDL_PIXELFORMAT_RGBA32));
    if (!surface) throw ImageError(SDL_GetError());

    // Compression can make noise a little larger than it was.
    std::string file(plain.size() + plain.size() / 64 + 65536, '\0');
    // The target can't grow, which is why the buffer has room to spare: 100 x 100 pixels get 40000
    // + 625 + 65536 bytes.
    SDL_RWops* target = SDL_RWFromMem(file.data(), int(file.size()));
    if (!target) throw ImageError(SDL_GetError());
    // The 0 leaves the target open, because its position, read next, is the length of the file.
    const bool saved = IMG_SavePNG_RW(surface.get(), target, 0) == 0;
    const Sint64 written = SDL_RWtell(target);
    SDL_RWclose(target);
    if (!saved || written <= 0) throw ImageError(SDL_GetError());
    file.resize(std::size_t(written));
    return file;
}

} // namespace qm
