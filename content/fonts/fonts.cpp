#include "fonts.h"

#include <algorithm>
#include <set>
#include <stdexcept>
#include <string_view>

#include "letters.h"
#include "truetype.h"

namespace fonts {
namespace {

// Every size the game draws at has its row; the sizes between take the row below them.
//  size stem bar  x  cap  l   p   n   H round gap cell
const std::vector<Fit> SANS{
    {12, 1, 1, 6, 8, 9, 2, 5, 5, 4, 1},
    {14, 2, 1, 7, 10, 10, 3, 6, 7, 5, 1},
    {16, 2, 1, 8, 11, 12, 3, 7, 8, 6, 1},
    {18, 2, 2, 9, 12, 13, 4, 8, 9, 7, 2},
    {20, 2, 2, 10, 14, 15, 4, 8, 9, 8, 2},
    {22, 2, 2, 11, 15, 16, 5, 9, 10, 8, 2},
    {25, 3, 2, 12, 17, 18, 5, 10, 11, 9, 2},
    {28, 3, 3, 14, 19, 20, 6, 11, 13, 10, 3},
    {32, 3, 3, 16, 22, 23, 7, 13, 15, 12, 3},
};

const std::vector<Fit> MONO{
    {7, 1, 1, 5, 6, 7, 2, 4, 4, 2, 1, 5},
    {12, 2, 1, 7, 9, 9, 2, 7, 7, 4, 1, 8},
    {14, 2, 2, 9, 11, 12, 3, 8, 8, 6, 1, 9},
    {17, 2, 2, 9, 12, 13, 3, 9, 9, 7, 2, 11},
    {20, 3, 2, 10, 14, 15, 4, 10, 10, 8, 2, 12},
    {24, 3, 3, 13, 17, 18, 5, 12, 12, 9, 2, 14},
    {28, 3, 3, 15, 20, 21, 6, 15, 15, 10, 2, 17},
    {32, 4, 4, 17, 23, 24, 7, 18, 18, 12, 2, 20},
};

const std::vector<Fit> TEXT{
    {12, 1, 1, 6, 8, 9, 2, 5, 5, 4, 1},
    {14, 1, 1, 7, 10, 10, 3, 6, 7, 5, 2},
    {16, 2, 1, 8, 11, 12, 3, 7, 8, 6, 2},
    {18, 2, 1, 9, 12, 13, 4, 8, 9, 8, 2},
    {20, 2, 1, 10, 14, 15, 4, 8, 9, 8, 2},
    {22, 2, 2, 11, 15, 16, 5, 9, 10, 8, 2},
    {25, 3, 2, 12, 17, 18, 5, 10, 12, 9, 3},
    {28, 3, 2, 14, 19, 20, 6, 12, 13, 10, 3},
    {32, 3, 2, 16, 22, 23, 7, 13, 15, 12, 3},
};

// Letters that would stand too far apart: all of the left ones before all of the right ones.
struct Closer {
    std::u32string_view left, right;
    int pixels;
};

constexpr int KERN_PIXEL = 36;  // units that come out as one pixel, rounded, at all sizes from 18 to 28

constexpr Closer CLOSER[]{
    {U"r", U"acdegoqæœ", 1}, {U"T", U"acdegoqsæœuvwyzmnpr", 2}, {U"VWY", U"acdegoqsæœ", 1}, {U"PF", U"acdegoqæœ", 1},
    {U"rvwyfkVW", U".,…", 1}, {U"TYPF", U".,…", 2}, {U"L", U"TVWYvy'’”", 1},
};

std::vector<KernPair> kerning(const std::vector<Glyph>& glyphs) {
    std::vector<KernPair> pairs;
    for (const Glyph& left : glyphs)
        for (const Glyph& right : glyphs)
            for (const Closer& closer : CLOSER)
                if (closer.left.find(without_accent(left.code)) != closer.left.npos &&
                    closer.right.find(without_accent(right.code)) != closer.right.npos)
                    pairs.push_back({left.code, right.code, -closer.pixels * KERN_PIXEL});
    return pairs;
}

Drawing place(const Letter& letter, const Fit& fit) {
    const int advance = fit.fixed() ? fit.cell : letter.width + fit.gap;
    const int left = fit.fixed() ? (fit.cell - letter.width) / 2 : fit.gap / 2;
    return {trace(Ink().add(letter.ink, left)), advance};
}

Letter unknown_letter(const Fit& fit) {
    const Ink hole = Ink().fill({fit.stem, fit.bar, fit.small - fit.stem, fit.cap_height - fit.bar});
    return {Ink().fill({0, 0, fit.small, fit.cap_height}).remove(hole), fit.small};
}

std::set<char32_t> needed_letters() {
    std::set<char32_t> codes;
    for (char32_t code = 0x20; code < 0x180; ++code)
        if (code < 0x7f || code >= 0xa0) codes.insert(code);
    for (const char32_t code : std::u32string_view(U"ȘșȚț“”‘’‚„–—…•‹›−←↑→↓♥★✓")) codes.insert(code);
    return codes;
}

Typeface draw_face(const std::string& family, const std::vector<Fit>& fits) {
    Typeface face;
    face.family = family;
    face.fixed_width = fits.front().fixed();
    const Fit& large = fits.back();
    const int unit = UNITS_PER_EM / large.size;
    face.x_height = large.x_height * unit;
    face.cap_height = large.cap_height * unit;
    face.descent = UNITS_PER_EM / 4;
    face.ascent = face.cap_height + UNITS_PER_EM / 4;  // as much above the capitals as below them
    const auto draw = [&](char32_t code, const auto& letter) {
        Glyph glyph{code, {}};
        for (const Fit& fit : fits) glyph.drawings.push_back(place(letter(fit), fit));
        face.glyphs.push_back(std::move(glyph));
    };
    for (const Fit& fit : fits) face.sizes.push_back(fit.size);
    draw(0, unknown_letter);
    for (const char32_t code : needed_letters()) draw(code, [&](const Fit& fit) { return draw_letter(code, fit); });
    if (!face.fixed_width) face.kerning = kerning(face.glyphs);
    return face;
}

void save(const output::Place& file, const Typeface& face) {
    const std::vector<std::uint8_t> bytes = write_truetype(face);
    file.write({bytes.begin(), bytes.end()});
}

}  // namespace

void write_all(const output::Place& data) {
    const output::Place folder = data / "fonts";
    save(folder / "ByteBounce.ttf", draw_face("Marrowfen Sans", SANS));
    save(folder / "joystix_monospace.ttf", draw_face("Marrowfen Mono", MONO));
    save(folder / "MedodicaRegular.otf", draw_face("Marrowfen Text", TEXT));
}

}  // namespace fonts
