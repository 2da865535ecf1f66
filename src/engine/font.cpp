/*
 * Measures, cuts and renders text through SDL_ttf and remembers the results in stores that the
 * fonts of one Fonts share. Text that can't hold emoji goes straight to the functions for letters.
 * Other text is split by `pieces`, and width, fitting, render and emoji_in walk the same pieces,
 * which keeps the gaps in a picture and the emoji for them at the same x. SDL_ttf has to be
 * running before a face is opened and until the last one is closed; Fonts sees to both.
 */
#include "engine/font.h"

#include <SDL2/SDL_ttf.h>

#include <algorithm>
#include <functional>
#include <utility>

#include "base/assets.h"
#include "base/log.h"
#include "base/lru_cache.h"
#include "base/text.h"
#include "engine/emoji.h"
#include "engine/emoji_font.h"
#include "engine/pixel_math.h"

namespace qm {

namespace {

// What is kept for a text: `style` holds everything but the font that makes one picture of it differ from another.
struct TextKey {
    // `style` is 0 for plain pictures and for widths, packed bits for outlined pictures, and the
    // line's width for wrapped lines.
    std::uint64_t font, style;
    std::string text;
    bool operator==(const TextKey&) const = default;
};

struct TextKeyHash {
    // Texts that share a hash are still told apart by operator==, which compares every field.
    std::size_t operator()(const TextKey& key) const {
        return std::hash<std::string>()(key.text) ^
               std::size_t((key.font * 0x9E3779B97F4A7C15u) + key.style * 0xC2B2AE3D);
    }
};

// In pixels. Longer text is cut before it is rendered.
constexpr int WIDEST_TEXT = 8192;

// Fonts draw a box for each control character.
std::string printable(std::string_view text) {
    // One byte replaces one byte, so an offset into the original text is good for the result too.
    // Bytes of longer UTF-8 characters are 128 or more and stay as they are.
    std::string result(text);
    std::replace_if(
        result.begin(), result.end(), [](unsigned char c) { return c < 32 || c == 127; }, ' ');
    return result;
}

// In UTF-8 the bytes that continue a character look like 10xxxxxx.
bool starts_letter(char byte) { return (static_cast<unsigned char>(byte) & 0xC0) != 0x80; }

// Every emoji and joiner begins with such a byte, and hardly any of the game's own texts has one.
bool may_hold_emoji(std::string_view text) {
    // U+200D begins with the byte 0xE2, and so does U+2600. Dashes and many Asian letters pass as
    // well, which costs only the way through `pieces`; an accented Latin letter such as 0xC3 0xA9
    // doesn't.
    return std::any_of(text.begin(), text.end(), [](unsigned char byte) { return byte >= 0xE2; });
}

struct FreeSurface {
    void operator()(SDL_Surface* surface) const { SDL_FreeSurface(surface); }
};
using Surface = std::unique_ptr<SDL_Surface, FreeSurface>;

} // namespace

// An open font together with the bytes it reads from. Faces of one file at several sizes share the
// bytes.
struct Font::Face {
    // SDL doesn't copy the memory, so `file` has to live as long as the font, and to be declared
    // before it, as the font is opened from it. The 1 hands the stream to SDL_ttf, which closes
    // it.
    Face(std::shared_ptr<const std::string> bytes, int size)
        : file(std::move(bytes)), font(TTF_OpenFontRW(SDL_RWFromConstMem(file->data(), int(file->size())), 1, size)) {}
    ~Face() {
        if (font) TTF_CloseFont(font);
    }
    Face(const Face&) = delete;
    Face& operator=(const Face&) = delete;

    std::shared_ptr<const std::string> file; // read from as letters are needed
    // Null when the bytes are no font. Fonts::open lets no such face out, so a Font has either a
    // working face or none.
    TTF_Font* font;
};

// What the fonts of one Fonts share. Each Font holds a reference to it, so it must outlive them.
struct Font::Kept {
    Kept(std::size_t texts, std::vector<std::string> emoji_files)
        : pictures(texts), widths(4 * texts), lines(texts), emoji(std::move(emoji_files)) {}

    LruCache<TextKey, Image, TextKeyHash> pictures;
    // Wrapping and pieces ask for far more widths than pictures, so there is room for four times
    // as many.
    LruCache<TextKey, int, TextKeyHash> widths;
    LruCache<TextKey, std::vector<std::string>, TextKeyHash> lines;
    EmojiFont emoji;
    // `rendered` counts runs of letters, so one text with emoji in it can add several.
    std::uint64_t rendered = 0, last_font = 0;
};

// A run of letters, or one emoji: its picture or, where there is none, the letters of its shortcut.
struct Font::Piece {
    std::size_t begin = 0; // in the text
    std::string letters;
    // 0 for a run of letters. When both this and `letters` are set, the emoji is written as its
    // shortcut; with `letters` empty it has a picture.
    char32_t emoji = 0;
    int width = 0;
};

// Members are set in the order of their declaration: `face_` is ready when the heights ask it,
// while `kept_` comes last, so the id is taken from the parameter.
Font::Font(std::unique_ptr<Face> face, int size, Kept& kept)
    : face_(std::move(face)),
      id_(++kept.last_font),
      size_(size),
      height_(face_ ? TTF_FontHeight(face_->font) : size),
      line_step_(face_ ? TTF_FontLineSkip(face_->font) : size),
      kept_(kept) {}

Font::~Font() = default;

// "a", an emoji of four bytes and "b" give three pieces that begin at 0, 1 and 5. Widths are
// measured at the end, when the runs are complete.
std::vector<Font::Piece> Font::pieces(std::string_view text) const {
    std::vector<Piece> found;
    bool in_run = false;
    for (std::size_t place = 0; place < text.size();) {
        const std::size_t begin = place;
        // Bytes that can't be decoded count as '?' and land in a run. `place` has to move on for
        // them too, or the loop would not end.
        const char32_t character = next_character(text, place).value_or(U'?');
        if (is_zero_width_char(character)) {
            // A joiner is in no piece, and it ends the run: the letters of a run must be
            // neighbours in the text, for `fitting` adds offsets within them to `begin`.
            in_run = false;
        } else if (is_emoji_char(character) && kept_.emoji.has(character)) {
            found.push_back({begin, {}, character});
            in_run = false;
        } else if (is_emoji_char(character) && !first_shortcut(character).empty()) {
            found.push_back({begin, std::string(first_shortcut(character)), character});
            in_run = false;
        } else {
            // Also reached by an emoji with neither picture nor shortcut, which the text font then
            // draws as it can.
            if (!std::exchange(in_run, true)) found.push_back({begin});
            found.back().letters += printable(text.substr(begin, place - begin));
        }
    }
    for (Piece& piece : found)
        piece.width = piece.letters.empty() ? EmojiFont::cell(height_).w : measure(piece.letters);
    return found;
}

std::vector<Font::PlacedEmoji> Font::emoji_in(std::string_view text) const {
    std::vector<PlacedEmoji> found;
    if (!may_hold_emoji(text)) return found;
    int x = 0;
    for (const Piece& piece : pieces(text)) {
        // Emoji written as shortcuts are left out here, as `render` has drawn their letters
        // already.
        if (piece.letters.empty()) found.push_back({x, kept_.emoji.picture(piece.emoji, height_)});
        x += piece.width;
    }
    return found;
}

// Expects text that went through `printable`.
int Font::measure(const std::string& letters) const {
    const TextKey key{id_, 0, letters};
    if (const int* known = kept_.widths.find(key)) return *known;
    // The guess without a face is half the size for each letter: three letters at size 16 take 24
    // pixels.
    int width = int(std::count_if(letters.begin(), letters.end(), starts_letter)) * size_ / 2;
    if (face_) TTF_SizeUTF8(face_->font, letters.c_str(), &width, nullptr);
    return kept_.widths.put(key, width);
}

std::size_t Font::fitting(std::string_view text, int width) const {
    // Measuring takes as long as the text is, and a line holds no more letters than pixels.
    text = first_characters(text, std::size_t(std::max(0, width)) + 1);
    if (!may_hold_emoji(text)) return fitting_letters(text, width);
    for (const Piece& piece : pieces(text)) {
        // An emoji goes over the edge as a whole, even one written as a shortcut; only a run is
        // cut. With 40 pixels for pieces of 16, 18 and 16, the third has 6 left and is cut to what
        // fits into those.
        if (piece.width > width) return piece.begin + (piece.emoji ? 0 : fitting_letters(piece.letters, width));
        width -= piece.width;
    }
    return text.size();
}

std::size_t Font::fitting_letters(std::string_view text, int width) const {
    // The guess for a font without a face, matching the one in `measure`.
    int letters = width / std::max(1, size_ / 2), extent = 0;
    if (face_) TTF_MeasureUTF8(face_->font, printable(text).c_str(), std::max(0, width), &extent, &letters);
    std::size_t end = 0;
    // SDL_ttf counts characters, the caller needs bytes. If one letter of "äb" fits, the loop
    // passes both bytes of the "ä", stops at "b" and returns 2.
    for (; end < text.size(); ++end) {
        if (starts_letter(text[end]) && letters-- <= 0) break;
    }
    return end;
}

int Font::width(std::string_view text) const {
    if (text.empty()) return 0;
    if (!may_hold_emoji(text)) return measure(printable(text));
    int sum = 0;
    for (const Piece& piece : pieces(text)) sum += piece.width;
    return sum;
}

Pixels Font::render(const std::string& text, bool smooth) const {
    if (!may_hold_emoji(text)) return render_letters(text, smooth);
    // The places of emoji with pictures stay empty in this line.
    Pixels line({width(text), height_});
    int x = 0;
    for (const Piece& piece : pieces(text)) {
        const Pixels letters = piece.letters.empty() ? Pixels() : render_letters(piece.letters, smooth);
        // Rendered letters can be larger than they were measured, so both sides are cut to the
        // room of the piece. Otherwise they would run into the next piece or past the line.
        for (int y = 0; y < std::min(letters.size.h, height_); ++y) {
            std::copy_n(letters.row(y), std::min(letters.size.w, piece.width), line.row(y) + x);
        }
        x += piece.width;
    }
    return line;
}

Pixels Font::render_letters(const std::string& text, bool smooth) const {
    if (!face_) return {};
    // Counted before drawing, so a text that fails to render counts as well.
    ++kept_.rendered;
    const SDL_Color white{255, 255, 255, 255};
    const Surface drawn((smooth ? TTF_RenderUTF8_Blended : TTF_RenderUTF8_Solid)(face_->font, text.c_str(), white));
    const Surface surface(drawn ? SDL_ConvertSurfaceFormat(drawn.get(), SDL_PIXELFORMAT_ARGB8888, 0) : nullptr);
    if (!surface) return {};
    Pixels pixels({surface->w, surface->h});
    for (int y = 0; y < surface->h; ++y) {
        const auto* from = reinterpret_cast<const std::uint32_t*>(static_cast<const char*>(surface->pixels) +
                                                                  std::ptrdiff_t(y) * surface->pitch);
        // Only the alpha is used, copied into all four bytes: 0x80 becomes 0x80808080, which is
        // white already multiplied by its alpha.
        std::transform(from, from + surface->w, pixels.row(y), [](std::uint32_t p) { return (p >> 24) * 0x01010101; });
    }
    return pixels;
}

Image Font::picture(std::string_view text) const {
    if (text.empty()) return {};
    TextKey key{id_, 0, printable(text)};
    if (const Image* known = kept_.pictures.find(key)) return *known;
    // `fitting` measures the original text, and its result cuts the printable one; both have the
    // same length. The key keeps the whole text, so the cut picture is found again by it.
    const std::size_t end = width(text) > WIDEST_TEXT ? fitting(text, WIDEST_TEXT) : key.text.size();
    Image picture(render(key.text.substr(0, end), true));
    return kept_.pictures.put(std::move(key), std::move(picture));
}

Image Font::outlined_picture(std::string_view text, Rgb colour, Rgb edge_colour, int edge, bool smooth) const {
    if (text.empty()) return {};
    // Keeps the number of stamps bounded, 17 times 17 at the most, and the edge within its four
    // bits of the key.
    edge = std::clamp(edge, 0, 8);
    const auto number = [](Rgb c) { return std::uint64_t(c.r) << 16 | std::uint64_t(c.g) << 8 | c.b; };
    // The top bit sets these apart from plain pictures, whose style is 0. Below it lie the edge
    // from bit 52, `smooth` at 48, the colour from 24 and the edge's colour from 0, without
    // overlap.
    TextKey key{id_,
                std::uint64_t(1) << 63 | std::uint64_t(edge) << 52 | std::uint64_t(smooth) << 48 |
                    number(colour) << 24 | number(edge_colour),
                printable(text)};
    if (const Image* known = kept_.pictures.find(key)) return *known;

    const std::size_t end = width(text) > WIDEST_TEXT ? fitting(text, WIDEST_TEXT) : key.text.size();
    const Pixels letters = render(key.text.substr(0, end), smooth);
    // Happens without a face. This result is not kept.
    if (letters.size.empty()) return {};
    Pixels result({letters.size.w + 2 * edge, letters.size.h + 2 * edge});
    // Lays the letters once over the result in one ink, as strong at each pixel as the letter's
    // alpha says. The shift counts from the result's corner, so the letters' own place is (edge,
    // edge).
    const auto stamp = [&](int dx, int dy, Pixel ink) {
        for (int y = 0; y < letters.size.h; ++y) {
            Pixel* below = result.row(y + dy) + dx;
            const Pixel* letter = letters.row(y);
            for (int x = 0; x < letters.size.w; ++x) below[x] = over(below[x], weaker(ink, letter[x] >> 24));
        }
    };
    for (int dx = 0; dx <= 2 * edge; ++dx) {
        for (int dy = 0; dy <= 2 * edge; ++dy) {
            // The middle is left for the letters themselves, which come last and so lie on top. An
            // edge of 1 makes eight stamps here.
            if (dx != edge || dy != edge) stamp(dx, dy, to_pixel(edge_colour));
        }
    }
    stamp(edge, edge, to_pixel(colour));
    return kept_.pictures.put(std::move(key), Image(std::move(result)));
}

std::vector<std::string> Fonts::usual_emoji_files() {
    // The first file that opens is used, so the order decides where a system has several.
    return {"C:/Windows/Fonts/seguiemj.ttf",
            "C:/Windows/Fonts/seguisym.ttf",
            "/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf",
            "/usr/share/fonts/noto/NotoColorEmoji.ttf",
            "/usr/share/fonts/google-noto-emoji/NotoColorEmoji.ttf",
            "/system/fonts/NotoColorEmoji.ttf",
            "/System/Library/Fonts/Apple Color Emoji.ttc"};
}

Fonts::Fonts(const Assets& assets, std::size_t texts_kept, std::vector<std::string> emoji_files)
    : assets_(assets),
      kept_(std::make_unique<Font::Kept>(std::max<std::size_t>(1, texts_kept), std::move(emoji_files))) {
    // A failure is only logged. No face can be opened then, and the fonts go on with guessed
    // widths and unseen letters.
    if (TTF_Init() != 0) log_line("[FONT][ERR] {}", TTF_GetError());
}

Fonts::~Fonts() {
    // Members would be destroyed only after this body, too late for closing fonts once SDL_ttf has
    // quit. So the fonts go first, then the store with the font of emoji, which they refer to.
    fonts_.clear();
    kept_.reset();
    if (TTF_WasInit()) TTF_Quit();
}

std::unique_ptr<Font::Face> Fonts::open(const std::string& file, int size) {
    auto known = files_.find(file);
    if (known == files_.end()) {
        std::shared_ptr<const std::string> bytes;
        guarded(fmt::format("[FONT][WARN] {}:", file),
                [&] { bytes = std::make_shared<const std::string>(assets_.read_bytes(file)); });
        // The entry is made even when nothing was read; its null spares the next size another try
        // and another line in the log.
        known = files_.emplace(file, std::move(bytes)).first;
    }
    if (!known->second) return nullptr;
    auto face = std::make_unique<Font::Face>(known->second, size);
    if (face->font) return face;
    log_line("[FONT][WARN] {}: {}", file, TTF_GetError());
    // Other sizes of this file now fail at once. Faces that are open already hold their own share
    // of the bytes.
    known->second = nullptr;
    return nullptr;
}

const Font& Fonts::get(int size, std::string_view file) {
    // Sizes outside the range share the font at its end: 2 gives the same one as 4.
    size = std::clamp(size, 4, 256);
    auto& font = fonts_[{std::string(file), size}];
    if (!font) {
        auto face = open(std::string(file), size);
        // The replacement is stored under the name that was asked for, so the missing file is not
        // tried again at this size. If the default fails too, the font has no face.
        if (!face && file != DEFAULT_FILE) face = open(std::string(DEFAULT_FILE), size);
        // The constructor is private, so std::make_unique can't reach it.
        font.reset(new Font(std::move(face), size, *kept_));
    }
    return *font;
}

std::uint64_t Fonts::rendered() const { return kept_->rendered; }
std::size_t Fonts::kept() const { return kept_->pictures.size(); }

std::vector<std::string> wrap_words(const Font& font, std::string_view text, int width) {
    // The width stands in for the style. Lines have their own store, so it can't be mistaken for
    // the style of a picture.
    const TextKey key{font.id_, std::uint64_t(std::max(0, width)), std::string(text)};
    if (const auto* known = font.kept_.lines.find(key)) return *known;

    std::vector<std::string> lines;
    // One round for each line of the original text, and within it one round for each break.
    while (true) {
        const std::size_t end = std::min(text.find('\n'), text.size());
        std::string_view rest = text.substr(0, end);
        while (true) {
            const std::size_t fits = font.fitting(rest, width);
            if (fits >= rest.size()) break;
            // Blanks before the first word are no place to break; that would give an empty line
            // and leave the word as wide as before.
            const std::size_t word = rest.find_first_not_of(' ');
            // The blank right behind the last fitting letter counts too. If nine letters of "hello
            // big world" fit, the blank at 9 is found, and "hello big" stays whole.
            std::size_t cut = rest.rfind(' ', fits);
            if (cut == std::string_view::npos || cut <= word) {
                // One word that is wider than the line. At least one letter goes, or this would never end.
                cut = std::max<std::size_t>(fits, 1);
                while (cut < rest.size() && !starts_letter(rest[cut])) ++cut;
            }
            std::string_view line = rest.substr(0, cut);
            line = line.substr(0, line.find_last_not_of(' ') + 1);
            lines.emplace_back(line);
            rest.remove_prefix(cut);
            // Blanks at a break belong to neither line. When only blanks were left, nothing
            // remains, and no further line is added.
            rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));
            if (rest.empty()) break;
        }
        // "a\n" gives "a" and an empty line, and an empty text gives one empty line.
        if (!rest.empty() || end == 0) lines.emplace_back(rest);
        if (end == text.size()) break;
        text.remove_prefix(end + 1);
    }
    return font.kept_.lines.put(key, std::move(lines));
}

std::string ellipsize(const Font& font, std::string_view text, int width) {
    if (font.width(text) <= width) return std::string(text);
    constexpr std::string_view MORE = "...";
    // Room for the dots is taken off first. They are added in any case, even where they alone are
    // wider than `width`.
    const std::string_view begin = text.substr(0, font.fitting(text, width - font.width(MORE)));
    // Drops blanks before the dots, so "hello " becomes "hello...".
    return std::string(begin.substr(0, begin.find_last_not_of(' ') + 1)) + std::string(MORE);
}

} // namespace qm
