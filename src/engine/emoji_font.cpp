/*
 * Finds a font of emoji, renders single characters from it and keeps them scaled to the height of
 * a line. Both `has` and `render` go through `face`, which opens the font at the first need, so
 * SDL_ttf must be initialised by then and must not be shut down before this object is gone.
 */
#include "engine/emoji_font.h"

#include <SDL2/SDL_ttf.h>

#include <algorithm>

#include "base/log.h"
#include "engine/image_edit.h"

namespace qm {
namespace {

constexpr int LARGE_SIZE = 109; // the one that fonts made of pictures come in

using Surface = std::unique_ptr<SDL_Surface, decltype(&SDL_FreeSurface)>;

// As large as the cell allows, in its middle.
Image fitted(const Image& picture, Size cell) {
    // Stops a missing picture before its size is divided by.
    if (!picture) return {};
    // The tighter side decides. A picture of 136 by 128 in a cell of 18 by 16 gets the scale
    // 0.125, becomes 17 by 16 and starts at x = 0, as half of the one spare pixel rounds down.
    const double scale = std::min(double(cell.w) / picture.width(), double(cell.h) / picture.height());
    const Image small =
        scaled(picture, {int(picture.width() * scale + 0.5), int(picture.height() * scale + 0.5)}, Scaling::smooth);
    return placed(small, cell, {(cell.w - small.width()) / 2, (cell.h - small.height()) / 2});
}

} // namespace

struct EmojiFont::Face {
    std::unique_ptr<TTF_Font, decltype(&TTF_CloseFont)> font{nullptr, TTF_CloseFont};
};

EmojiFont::EmojiFont(std::vector<std::string> files) : files_(std::move(files)) {}
// Stands here because Face is complete only in this file.
EmojiFont::~EmojiFont() = default;

EmojiFont::Face& EmojiFont::face() {
    if (face_) return *face_;
    // Set before the search, so that a search without success is neither repeated nor logged
    // again.
    face_ = std::make_unique<Face>();
    for (const std::string& file : files_) {
        face_->font.reset(TTF_OpenFont(file.c_str(), LARGE_SIZE));
        if (face_->font) return *face_;
    }
    log_line("[FONT][WARN] no font of emoji was found; they are shown as their shortcuts.");
    return *face_;
}

bool EmojiFont::has(char32_t emoji) { return face().font && TTF_GlyphIsProvided32(face().font.get(), emoji); }

Image EmojiFont::render(char32_t emoji) {
    if (!has(emoji)) return {};
    const Surface drawn(TTF_RenderGlyph32_Blended(face().font.get(), emoji, {255, 255, 255, 255}), SDL_FreeSurface);
    if (!drawn) return {};
    // This format has the bytes in the order red, green, blue, alpha on every machine, as the loop
    // below reads them.
    const Surface surface(SDL_ConvertSurfaceFormat(drawn.get(), SDL_PIXELFORMAT_RGBA32, 0), SDL_FreeSurface);
    if (!surface) return {};
    Pixels pixels({surface->w, surface->h});
    for (int y = 0; y < surface->h; ++y) {
        // Rows may be padded, so each one is found by the pitch and not by the width.
        const auto* from = static_cast<const std::uint8_t*>(surface->pixels) + std::ptrdiff_t(y) * surface->pitch;
        for (int x = 0; x < surface->w; ++x, from += 4)
            pixels.row(y)[x] = to_pixel({from[0], from[1], from[2], from[3]});
    }
    return Image(std::move(pixels));
}

const Image& EmojiFont::picture(char32_t emoji, int height) {
    // An emoji that the font lacks gets an entry too, an empty one. Entries are not removed, and a
    // map doesn't move them, so the returned reference lasts as long as this object.
    const auto [known, is_new] = pictures_.try_emplace({emoji, height});
    if (is_new) known->second = fitted(render(emoji), cell(height));
    return known->second;
}

} // namespace qm
