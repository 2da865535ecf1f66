#include "engine/image.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>

#include "base/png.h"
#include "engine/image_edit.h"
#include "engine/software/software_canvas.h"
#include "tools/png_file.h"

namespace {

using namespace qm;

Image one_colour(Size size, Rgba colour) {
    SoftwareCanvas canvas(size);
    canvas.clear(colour);
    return canvas.take();
}

// A dot at each given place of an empty picture.
Image dots(Size size, std::initializer_list<std::pair<Point, Rgba>> marks) {
    Pixels pixels(size);
    for (const auto& [at, colour] : marks) pixels.row(at.y)[at.x] = to_pixel(colour);
    return Image(std::move(pixels));
}

TEST(Image, SurvivesBeingSavedAndLoaded) {
    const Image before =
        dots({3, 2}, {{{0, 0}, {255, 0, 0}}, {{1, 0}, {10, 200, 90, 255}}, {{2, 1}, {255, 128, 0, 128}}});
    const Image after = decode_image(encode_png(before));
    ASSERT_EQ(after.size(), before.size());
    for (int y = 0; y < 2; ++y) {
        for (int x = 0; x < 3; ++x) EXPECT_EQ(after.at(x, y), before.at(x, y)) << x << ", " << y;
    }
}

// The server looks at players' sheets without drawing them.
TEST(Image, CanBeDrawnWhenItsFileIsWhole) {
    const std::vector<std::pair<char, std::vector<char>>> kinds{
        {0, {1, 2, 4, 8, 16}}, {2, {8, 16}}, {3, {1, 2, 4, 8}}, {4, {8, 16}},
        {6, {8, 16}},          {0, {3}},     {2, {4}},          {5, {8}}};
    const auto can_be_drawn = [](const std::string& bytes) {
        try {
            return decode_image(bytes).size() == Size{3, 3};
        } catch (const ImageError&) {
            return false;
        }
    };
    int whole = 0;
    for (const auto& [colour, depths] : kinds) {
        for (const char depth : depths) {
            for (const bool is_interlaced : {false, true}) {
                PngFile file{3, 3, depth, colour, is_interlaced, ""};
                for (; file.pixels.size() < 100; file.pixels += '\0') {
                    if (!is_whole_png(file.bytes(), 3, 3)) continue;
                    ++whole;
                    EXPECT_TRUE(can_be_drawn(file.bytes())) << int(colour) << ' ' << int(depth);
                    EXPECT_FALSE(is_whole_png(file.bytes(), 3, 4));
                    file.pixels.pop_back();
                    EXPECT_FALSE(can_be_drawn(file.bytes())) << "the check asks for too much";
                    file.pixels += '\0';
                    file.pixels[0] = 5;
                    EXPECT_FALSE(is_whole_png(file.bytes(), 3, 3)) << "no row is packed in that way";
                    file.pixels[0] = 0;
                }
            }
        }
    }
    EXPECT_EQ(whole, 2 * 15) << "one for each kind that there is";
}

TEST(Image, RefusesWhatIsDamagedOrTooLarge) {
    const std::string good = encode_png(one_colour({64, 64}, {1, 2, 3}));
    std::string wide = good;
    wide[18] = '\x75'; // 30,000 pixels, in the header alone
    wide[19] = '\x30';
    std::string wrong = good;
    for (std::size_t i = 40; i < wrong.size() - 20; ++i) wrong[i] = '\x55';
    std::string enormous = good;
    enormous[16] = enormous[20] = '\x7F';
    const std::string jpeg_wide =
        std::string("\xFF\xD8\xFF\xC0\x00\x11\x08\x00\x10\x75\x30\x03", 12) + std::string(20, '\0');
    struct Case {
        const char* what;
        std::string bytes;
    };
    for (const Case& c :
         {Case{"nothing", ""}, Case{"text", "this is no picture, however long it may be"},
          Case{"a picture cut short", good.substr(0, good.size() / 2)}, Case{"only a header", good.substr(0, 30)},
          Case{"overwritten data", wrong}, Case{"30,000 pixels wide", wide}, Case{"billions of pixels", enormous},
          Case{"a wide JPEG", jpeg_wide}, Case{"a JPEG without a size", "\xFF\xD8\xFF\xE0"}}) {
        EXPECT_THROW(decode_image(c.bytes), ImageError) << c.what;
    }
    EXPECT_THAT([&] { decode_image(wide); }, testing::ThrowsMessage<ImageError>(testing::HasSubstr("30000")))
        << "found before anything is decoded";
    EXPECT_THROW(Pixels({30000, 1}), ImageError);
    EXPECT_THROW(Pixels({-1, 5}), ImageError);
}

TEST(Image, PartsShareTheSheetAndNoIdIsUsedTwice) {
    const Image sheet = dots({8, 4}, {{{5, 2}, WHITE}, {{6, 3}, {255, 255, 255, 5}}});
    const std::uint64_t made = Image::made();
    const Image part = sheet.part({4, 0, 4, 4});
    EXPECT_EQ(part.sheet()->id, sheet.sheet()->id);
    EXPECT_EQ(Image::made(), made);
    EXPECT_EQ(part.at(1, 2), to_pixel(WHITE));
    EXPECT_EQ(part.visible(), Rect(1, 2, 2, 2));
    EXPECT_EQ(part.visible(8), Rect(1, 2, 1, 1));
    EXPECT_EQ(sheet.part({6, 2, 50, 50}).size(), (Size{2, 2})) << "cut at the sheet's edge";
    EXPECT_FALSE(sheet.part({8, 0, 4, 4}));
    EXPECT_TRUE(sheet.part({0, 0, 4, 4}).visible().empty());

    std::set<std::uint64_t> ids{sheet.id(), part.id()};
    for (int i = 0; i < 100; ++i) EXPECT_TRUE(ids.insert(one_colour({1, 1}, WHITE).id()).second);
}

TEST(ImageEdit, ScalingKeepsAnEvenColourAndAveragesWhatShrinks) {
    const Rgba colour{200, 100, 50, 180};
    const Image even = one_colour({7, 5}, colour);
    for (const Size size : {Size{3, 2}, {14, 10}, {50, 1}, {1, 1}, {6, 9}}) {
        const Image result = scaled(even, size, Scaling::smooth);
        ASSERT_EQ(result.size(), size);
        for (int y = 0; y < size.h; ++y) {
            for (int x = 0; x < size.w; ++x) EXPECT_EQ(result.at(x, y), even.at(0, 0)) << size.w << " x " << size.h;
        }
    }
    const Image half = scaled(dots({2, 2}, {{{0, 0}, WHITE}, {{1, 1}, WHITE}}), {1, 1}, Scaling::smooth);
    EXPECT_EQ(half.at(0, 0), 0x80808080);
    const Image doubled = scaled(dots({2, 1}, {{{0, 0}, WHITE}}), {4, 2});
    EXPECT_EQ(doubled.at(1, 1), to_pixel(WHITE));
    EXPECT_EQ(doubled.at(2, 0), 0u);
}

TEST(ImageEdit, HalvingAveragesFourPixels) {
    const Image half = halved(dots({5, 3}, {{{0, 0}, WHITE}, {{1, 1}, WHITE}, {{3, 1}, {255, 0, 0}}, {{4, 2}, WHITE}}));
    ASSERT_EQ(half.size(), (Size{2, 1}));
    EXPECT_EQ(half.at(0, 0), 0x80808080);
    EXPECT_EQ(half.at(1, 0), 0x40400000u);
    EXPECT_EQ(halved(half).size(), half.size());
}

TEST(ImageEdit, CutsOut) {
    const Image picture = dots({2, 1}, {{{0, 0}, {100, 200, 50}}, {{1, 0}, {255, 255, 255, 100}}});
    const Image cut = masked(picture, dots({1, 1}, {{{0, 0}, {0, 0, 0, 128}}}), {1, 0});
    EXPECT_EQ(cut.at(0, 0), 0u) << "beyond the mask nothing stays";
    EXPECT_EQ(cut.at(1, 0) >> 24, 50u);

    const SolidMask solid(picture);
    EXPECT_EQ(solid.count(), 1) << "an alpha of 100 is not solid";
}

} // namespace
