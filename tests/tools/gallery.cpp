// Shows everything that panels and scenes are built from, with the game's own art, so that a change of the engine can
// be judged by eye.
//
//     gallery                        turn pages with Left and Right
//     gallery FOLDER                 writes each page there, as it is drawn
//     gallery --window 1920x1080 FOLDER     as a window of that size shows them
//
//     gallery --compare              draws all pages in software and through OpenGL, and says how far they differ
//
// With --gl it draws through OpenGL, with --narrow on a screen of 960 pixels.
#include <fmt/format.h>

#include <cstdio>
#include <functional>
#include <map>
#include <thread>

#include "base/assets.h"
#include "base/clock.h"
#include "base/files.h"
#include "base/log.h"
#include "engine/effects.h"
#include "engine/font.h"
#include "engine/image_edit.h"
#include "engine/software/software_canvas.h"
#include "engine/window.h"
#include "fight_pages.h"
#include "figures_page.h"
#include "ringside.h"
#include "ui/click_areas.h"
#include "ui/glass.h"
#include "ui/list_keys.h"

namespace {

using namespace qm;

// The members are built in this order, and the order matters: fonts, effects and figures are all
// given `assets`, and figures also the fonts, so `assets` has to stay first. One Gallery outlives
// many frames and carries the caches and the list from one drawing to the next.
struct Gallery {
    Assets assets = Assets::find();
    Fonts fonts{assets};
    EffectSheets effects{assets};
    FiguresPage figures{assets, fonts};
    // A map keeps its entries where they are when others join, so a reference from `image` stays
    // good while more pictures are loaded.
    std::map<std::string, Image, std::less<>> images;
    // Keyed by the fight's name and the width of the canvas, as a fight is played for a certain
    // screen. The same fight at 1280 and at 960 takes two entries.
    std::map<std::string, std::unique_ptr<Ringside>> fights;
    ListCursor list;
    ClickAreas<int> rows;

    // A missing picture leaves its place empty.
    const Image& image(const std::string& path) {
        // The empty entry is made before reading. If reading or decoding fails it stays behind, so
        // the warning comes once per path and not again with each frame.
        auto [place, is_new] = images.try_emplace(path);
        if (is_new) {
            guarded(fmt::format("[GALLERY][WARN] {}:", path),
                    [&] { place->second = decode_image(assets.read_bytes(path)); });
        }
        return place->second;
    }
};

constexpr int MARGIN = 24;
// These are file names below monsters/ as well as labels. The creatures page sets them in rows of
// eight, and sixteen fill its two rows; a third row would begin at y 730, too low for a screen of
// 768.
const std::vector<std::string> MONSTERS{"wolf",   "goblin",   "slime", "bat",   "dragon", "skeleton king",
                                        "treant", "fae",      "orc",   "troll", "spider", "hawk",
                                        "imp",    "cerberus", "snake", "rabbit"};
// Eight fit the wide screen: the last begins at 10 + 7 * 157 = 1109 and ends at 1259.
const std::vector<std::string> PEOPLE{"guard", "smith", "innkeeper", "priest", "girl", "fisher", "barber", "elder"};

void title(Gallery& g, Canvas& canvas, std::string_view text) {
    canvas.text(g.fonts.get(28), text, {MARGIN, 10}, menu::TEXT);
}

// `at.x` is the middle of the words and not their left edge, so callers pass the centre of what
// they name.
void label(Gallery& g, Canvas& canvas, std::string_view text, Point at) {
    canvas.text(g.fonts.get(16), text, at, menu::MUTED, Align::centre);
}

void draw_shapes(Gallery& g, Canvas& canvas) {
    canvas.clear({24, 30, 44});
    title(g, canvas, "Shapes");
    const Rgba blue(menu::ACCENT), half(menu::ACCENT, 120), gold{240, 200, 90};

    int x = MARGIN;
    // Draws one sample in a cell of 88 pixels, names it below and moves on by 112, which leaves a
    // gap of 24. It changes the shared `x`, so the order of the calls is the order on the page.
    // The eleventh cell ends at 24 + 10 * 112 + 88 = 1232.
    const auto next = [&](std::string_view name, const std::function<void(Rect)>& draw) {
        const Rect place{x, 60, 88, 88};
        draw(place);
        label(g, canvas, name, {place.centre().x, place.bottom() + 6});
        x += 112;
    };
    next("fill", [&](Rect r) { canvas.fill(r, blue); });
    next("frame", [&](Rect r) { canvas.frame(r, blue, 3); });
    next("round", [&](Rect r) { canvas.fill_round(r, blue, 16); });
    next("round frame", [&](Rect r) { canvas.frame(r, blue, 3, 16); });
    next("corners", [&](Rect r) { canvas.fill_round(r, blue, {30, 0, 30, 0}); });
    // The inset leaves 88 by 36 pixels, so a radius of 99 is far more than half the height. This
    // shows what becomes of a radius that doesn't fit.
    next("pill", [&](Rect r) { canvas.fill_round(r.inset(0, 26), blue, 99); });
    next("ellipse", [&](Rect r) { canvas.fill_ellipse(r.inset(0, 16), blue); });
    next("circle", [&](Rect r) { canvas.circle({float(r.centre().x), float(r.centre().y)}, 44, blue, 4); });
    next("arc", [&](Rect r) { canvas.arc(r, -40, 220, gold, 6); });
    next("star", [&](Rect r) {
        std::vector<PointF> star;
        // Ten corners, a tenth of a turn apart, lie by turns 44 and 18 pixels from the centre.
        // Corner 0 is straight above it, as sine is 0 and cosine 1 there; corner 1 is 36 degrees
        // on, about 11 to the right and 15 up.
        for (int i = 0; i < 10; ++i) {
            const float angle = float(i) * 0.6283185f, radius = i % 2 ? 18 : 44;
            star.push_back(
                {float(r.centre().x) + radius * std::sin(angle), float(r.centre().y) - radius * std::cos(angle)});
        }
        canvas.fill_polygon(star, gold);
    });
    next("lines", [&](Rect r) {
        // A fan from the upper left corner: the ends run down the other diagonal, from the upper
        // right at i = 0 to the lower left at i = 8, since 8 * 11 = 88. The widths go round 1, 2,
        // 3.
        for (int i = 0; i < 9; ++i) {
            canvas.line({float(r.x), float(r.y)}, {float(r.right() - i * 11), float(r.y + i * 11)}, half,
                        1 + float(i % 3));
        }
    });

    x = MARGIN;
    const Image& wolf = g.image("monsters/wolf.png");
    // Sheets are cut into squares of 64 pixels; this is the first one of the third row.
    const Image frame = wolf.part({0, 128, 64, 64});
    // Takes the same steps of 112 as the shapes above, but centres on a point, so that enlarged
    // sprites grow to both sides. At 112 pixels a sprite is as wide as the whole step and touches
    // its neighbours' columns.
    const auto sprite = [&](std::string_view name, const DrawOptions& options, Size size = {64, 64}) {
        canvas.draw(frame, centred(size, {x + 44, 260}), options);
        label(g, canvas, name, {x + 44, 316});
        x += 112;
    };
    sprite("as it is", {});
    sprite("flipped", {.flip_x = true});
    sprite("upside down", {.flip_y = true});
    sprite("half", {.alpha = 128});
    sprite("tinted", {.tint = {255, 150, 110}});
    sprite("silhouette", {.tint = menu::ACCENT, .silhouette = true});
    sprite("doubled", {}, {112, 112});
    // The same enlargement as the one before, so that the two differ in smoothing alone.
    sprite("smooth", {.smooth = true}, {112, 112});
    sprite("turned", {.angle = 30});
    sprite("turned smooth", {.smooth = true, .angle = 30});
    // Placed by its corner and not by a rectangle: 12 is half of what 64 leaves of 88, and 228 is
    // 260 - 32, so it stands where `sprite` would have put it.
    canvas.draw(g.image("monsters/treant.png").part({0, 0, 64, 64}), {x + 12, 228}, {.lean = {14, 0}});
    label(g, canvas, "leaning", {x + 44, 316});

    // Two round lights over a picture, joined in each way.
    const Image glow = canvas.kept({"gallery glow"}, [] {
        SoftwareCanvas light({110, 110});
        // Faint discs lie on top of each other, so the light grows towards the middle. The centre
        // is covered by all 27 of them, a point 30 pixels out by the 13 with a radius of 30 to 54,
        // the rim by one.
        for (int r = 54; r > 0; r -= 2) light.fill_circle({55, 55}, float(r), {255, 200, 120, 12});
        return light.take();
    });
    const Image ground = canvas.kept({"gallery ground"}, [&] {
        // As large as `place` below, so that it covers each sample exactly.
        return scaled(g.image("scene/town.png"), {190, 130}, Scaling::smooth);
    });
    x = MARGIN;
    for (const auto& [name, blend] : {std::pair{"alpha", Blend::alpha},
                                      {"add_rgb", Blend::add_rgb},
                                      {"add_rgba", Blend::add_rgba},
                                      {"multiply_rgb", Blend::multiply_rgb},
                                      {"max_rgb", Blend::max_rgb}}) {
        const Rect place{x, 360, 190, 130};
        canvas.draw(ground, place.at());
        const Clip clip(canvas, place);
        canvas.draw(glow, {x + 8, 366}, {.blend = blend});
        // The second light is 60 pixels further right and each is 110 wide, so they share a strip
        // of 50. There one sees how a way of blending adds up with itself.
        canvas.draw(glow, {x + 68, 366}, {.blend = blend});
        canvas.text(g.fonts.get(16), name, {x + 6, 470}, WHITE);
        x += 206;
    }

    // Sixty spokes of 0.105 make 6.3, just about a full turn of 6.283. They are half transparent,
    // so the hub where they cross grows denser.
    for (int i = 0; i < 60; ++i) {
        const float angle = float(i) * 0.105f;
        canvas.line({160, 630}, {160 + 110 * std::cos(angle), 630 + 110 * std::sin(angle)}, half);
    }
    std::vector<PointF> zigzag;
    // The remainder makes heights that look random but are the same in each run: 0, 37, 24, 11, 48
    // and so on.
    for (int i = 0; i < 24; ++i) zigzag.push_back({330 + float(i) * 12, 600 + float((i * 37) % 50)});
    canvas.lines(zigzag, gold, 3);
    for (PointF& p : zigzag) p.y += 70;
    // Wide and half transparent, so a joint that is painted twice would stand out as a darker
    // spot.
    canvas.lines(zigzag, half, 7);
    // Radii from 12 to 96, with widths from 1 to 4.5 in halves, to show widths between whole
    // pixels.
    for (int i = 0; i < 8; ++i) canvas.circle({740, 630}, 12 + float(i) * 12, half, 1 + float(i) * 0.5f);
    // A shape with a corner that points inwards, at (940, 590). A fill that takes every polygon
    // for convex would spill over there.
    const PointF bend[] = {{880, 540}, {1000, 540}, {1000, 590}, {940, 590}, {940, 720}, {880, 720}};
    canvas.fill_polygon(bend, blue);
    canvas.lines(bend, WHITE, 2, true);
    for (int w = 1; w < 7; ++w) canvas.line({1040, 540 + float(w) * 24}, {1230, 540 + float(w) * 24}, gold, float(w));
}

void draw_text(Gallery& g, Canvas& canvas) {
    canvas.clear({24, 30, 44});
    title(g, canvas, "Text");
    constexpr std::string_view PANGRAM = "The quick brown fox jumps over 13 lazy dogs, 2 by 2.";
    int y = 52;
    // Three fonts in seven sizes, one below the other. Each row moves on by the height of its own
    // font, so none covers the next.
    for (const char* file : {"fonts/ByteBounce.ttf", "fonts/MedodicaRegular.otf", "fonts/joystix_monospace.ttf"}) {
        for (const int size : {12, 14, 16, 18, 20, 24, 28}) {
            const Font& font = g.fonts.get(size, file);
            canvas.text(font, fmt::format("{} {}", size, PANGRAM), {MARGIN, y}, menu::TEXT);
            y += font.height();
        }
        y += 8;
    }
    const Font& font = g.fonts.get(20);
    const Rect box{800, 56, 440, 240};
    draw_glass_panel(canvas, box);
    int line = box.y + 14;
    // The width given for wrapping is the box less 16 pixels at each side, and the text is drawn
    // 16 from the left to match. The words try three cases: plain wrapping, an empty line between
    // paragraphs, and a word longer than a line.
    for (const std::string& words :
         wrap_words(font,
                    "Wrapped: once upon a time a bell hung over Wendlemoor, and nobody remembered who had cast it. "
                    "When it rang, the wolves came down from the hills to listen.\n\nA new paragraph, and "
                    "Averylongwordthatnobodycouldeverwriteonasinglelineofthispanel.",
                    box.w - 32)) {
        canvas.text(font, words, {box.x + 16, line}, menu::TEXT);
        line += font.line_step();
    }
    canvas.text(font, ellipsize(font, "Ellipsized: a name that is too long for its row", 300), {800, 310}, menu::WARN);
    // A thin rule just left of x = 1020, the point that the three words below are given. One
    // begins at it, one lies across it and one ends at it.
    canvas.fill({1019, 340, 1, 90}, menu::DIM);
    canvas.text(font, "left", {1020, 340}, menu::TEXT);
    canvas.text(font, "centre", {1020, 366}, menu::TEXT, Align::centre);
    canvas.text(font, "right", {1020, 392}, menu::TEXT, Align::right);

    canvas.draw(g.image("scene/mountain.png"), {800, 440});
    // Holds until the end of the function, so what is written over the picture can't leave it. The
    // middle of its width is 800 + 478 / 2 = 1039, which the texts use.
    const Clip clip(canvas, {800, 440, 478, 264});
    canvas.outlined_text(g.fonts.get(32), "Firefly Forest", {1039, 460}, WHITE, Align::centre);
    canvas.outlined_text(g.fonts.get(20), "Game Master", {1039, 510}, {255, 0, 0}, Align::centre, 1);
    const Image name = g.fonts.get(17).outlined_picture("[20] Mira", {255, 255, 0}, {0, 0, 0}, 1, false);
    // A finished picture has no alignment of its own, so half of its width is taken off by hand.
    canvas.draw(name, {1039 - name.width() / 2, 540});
}

void draw_panels(Gallery& g, Canvas& canvas) {
    canvas.draw(g.image("scene/plains.png"), canvas.area());
    title(g, canvas, "Panels");
    const Rect panel{60, 70, 420, 520};
    draw_glass_panel(canvas, panel, {.header = 40});
    canvas.text_in(g.fonts.get(24), "Bestiary", {panel.x, panel.y, panel.w, 40}, menu::TEXT);

    const Rect inside{panel.x + 16, panel.y + 50, panel.w - 32, 440};
    constexpr int ROW = 40;
    // Has to come before the list is asked for its rows, since it tells how many entries there are
    // and how many fit: 440 / 40 = 11 of the sixteen.
    g.list.fit(int(MONSTERS.size()), inside.h / ROW);
    // The click areas are gathered anew with each drawing, so after scrolling a click finds the
    // entry that is now in that place. `show_pages` reads them.
    g.rows.clear();
    for (int i = g.list.first(); i < g.list.end(); ++i) {
        // The rows are 16 narrower than the inside, and the track of the scroll bar takes the last
        // 6 of these.
        const Rect row = g.list.place(i, {inside.x, inside.y, inside.w - 16, inside.h}, ROW);
        const bool chosen = i == g.list.chosen();
        // Drawn first, as it is the ground for the icon and the name.
        if (chosen) draw_pill(canvas, row);
        const Image icon = g.image("monsters/" + MONSTERS[std::size_t(i)] + ".png").part({0, 0, 64, 64});
        canvas.draw(icon, Rect(row.x + 4, row.y + 4, 32, 32));
        const Font& font = g.fonts.get(20);
        canvas.text(font, MONSTERS[std::size_t(i)], {row.x + 48, row.y + (ROW - font.height()) / 2},
                    chosen ? menu::TEXT : menu::MUTED);
        g.rows.add(row, inside, i);
    }
    const Rect track{inside.right() - 6, inside.y, 6, inside.h};
    canvas.fill_round(track, {255, 255, 255, 30}, 3);
    canvas.fill_round(g.list.thumb(track), Rgba(menu::ACCENT, 200), 3);

    const Rect detail{520, 70, 360, 240};
    draw_glass_panel(canvas, detail, {.header = 32});
    draw_panel_veil(canvas, detail, 10);
    // Follows the list's choice, so moving through the list changes this picture too. 192 is three
    // times 64, which keeps the enlarged pixels even.
    canvas.draw(g.image("monsters/" + MONSTERS[std::size_t(g.list.chosen())] + ".png").part({0, 128, 64, 64}),
                centred({192, 192}, detail.centre()));

    int y = 340;
    for (const auto& [name, options] : {std::pair{"Accept", PillOptions{}},
                                        {"Refuse", PillOptions{.accent = menu::WARN}},
                                        {"Strong", PillOptions{.fill = 160, .border = 255, .radius = 16}}}) {
        const Rect pill{520, y, 160, 36};
        draw_pill(canvas, pill, options);
        canvas.text_in(g.fonts.get(20), name, pill, menu::TEXT);
        y += 48;
    }
    int x = 920;
    // From a broad panel to one hardly larger than its corners. For these widths the top works out
    // as 370 less the width: 300 gives 70 and 24 gives 346. The last three are square, so they end
    // at 370 and lie within one another.
    for (const Size size : {Size{300, 60}, {200, 120}, {80, 80}, {40, 40}, {24, 24}}) {
        draw_glass_panel(canvas, {x, 70 + (300 - size.w) / 2 * 2, size.w, size.h});
    }
    // Headers of 0 to 40 pixels on panels of 52, with a shadow under the first, third and fifth.
    for (int i = 0; i < 5; ++i)
        draw_glass_panel(canvas, {720 + i * 60, 420, 52, 52}, {.header = i * 10, .shadow = i % 2 == 0});
}

void draw_creatures(Gallery& g, Canvas& canvas) {
    canvas.clear({70, 110, 70});
    title(g, canvas, "People and monsters");
    int x = 10;
    for (const std::string& name : PEOPLE) {
        canvas.draw(g.image("npcs/" + name + ".png"), Rect(x, 60, 150, 150));
        label(g, canvas, name, {x + 75, 212});
        x += 157;
    }
    for (std::size_t i = 0; i < MONSTERS.size(); ++i) {
        const int column = int(i) % 8, row = int(i) / 8;
        const Image& sheet = g.image("monsters/" + MONSTERS[i] + ".png");
        // Twice its size, from the first row of the sheet for even places and the third for odd
        // ones, so both get seen. The smaller frame below is 64 wide and begins 32 further right,
        // which centres it under this one.
        canvas.draw(sheet.part({0, 64 * (i % 2 ? 2 : 0), 64, 64}), Rect(16 + column * 157, 250 + row * 240, 128, 128));
        canvas.draw(sheet.part({64, 192, 64, 64}), Rect(48 + column * 157, 390 + row * 240, 64, 64));
        label(g, canvas, MONSTERS[i], {80 + column * 157, 455 + row * 240});
    }
}

void draw_figures(Gallery& g, Canvas& canvas) { g.figures.draw(canvas); }
void draw_outfits(Gallery& g, Canvas& canvas) { g.figures.draw_outfits(canvas); }

// Each at four moments of its time, on a wolf. The last ones show what a fight can ask for beyond the sheet.
void draw_effects(Gallery& g, Canvas& canvas) {
    canvas.draw(g.image("scene/cave.png"), canvas.area());
    title(g, canvas, "Effects");
    // The options here are what differs from the usual; duration and looping are set for each in
    // the loop.
    const std::pair<const char*, EffectOptions> shown[] = {{"slash", {}},
                                                           {"heal", {}},
                                                           {"fireball", {}},
                                                           {"holy impact", {}},
                                                           {"poison", {}},
                                                           {"blind", {}},
                                                           {"sleep", {}},
                                                           {"slash", {.scale = 0.7, .rotation = 30, .flip_h = true}},
                                                           {"heal", {.blend = Blend::add_rgb}}};
    const Image wolf = g.image("monsters/wolf.png").part({0, 128, 64, 64});
    int x = 80;
    // A copy, because the options are changed below while the table stays constant.
    for (auto [name, options] : shown) {
        options.duration = 1s;
        options.loop = true;
        // One manager for each column, so an effect is drawn alone and begins its time at zero.
        // The sheets are shared.
        EffectManager effects(g.effects);
        effects.trigger(name, Tick(), options);
        for (int moment = 0; moment < 4; ++moment) {
            const Point middle{x, 150 + moment * 160};
            canvas.draw(wolf, centred({96, 96}, middle));
            // The time is made up: 150, 350, 550 and 750 ms of an effect that lasts 1000. No real
            // clock is read, so the page looks the same in each run and on both displays. The
            // moments have to go forward, as one manager lives through them.
            effects.update(Tick() + 150ms + moment * 200ms);
            effects.draw(canvas, [middle](std::string_view) { return middle; });
        }
        label(g, canvas, name, {x, 730});
        x += 140;
    }
}

struct Page {
    std::string name;
    std::function<void(Gallery&, Canvas&)> draw;
};

std::vector<Page> all_pages() {
    std::vector<Page> pages{{"shapes", draw_shapes},       {"text", draw_text},       {"panels", draw_panels},
                            {"creatures", draw_creatures}, {"figures", draw_figures}, {"outfits", draw_outfits},
                            {"effects", draw_effects}};
    for (const FightPage& fight : fight_pages()) {
        // Each is played when it is first looked at.
        pages.push_back({"fight_" + fight.name, [fight](Gallery& g, Canvas& canvas) {
                             // A reference to the place in the map: what is put into it below is
                             // found again with the next frame.
                             std::unique_ptr<Ringside>& side =
                                 g.fights[fmt::format("{} {}", fight.name, canvas.size().w)];
                             if (!side) {
                                 side = std::make_unique<Ringside>();
                                 // The screen is set before playing, so that the fight is played
                                 // for the size it is drawn at.
                                 side->screen = canvas.size();
                                 fight.play(*side);
                             }
                             side->draw(canvas);
                         }});
    }
    return pages;
}
// Filled before `main` begins. Pages are told apart by their place here, and `compare_pages`
// relies on that to name its results.
const std::vector<Page> PAGES = all_pages();

void save_pages(Gallery& gallery, Window& window, bool whole_window, const fs::path& folder) {
    fs::create_directories(folder);
    for (const Page& page : PAGES) {
        page.draw(gallery, window.canvas());
        // Without a window size the canvas itself is saved, in its own resolution and before it is
        // shown. With one it is the finished window, scaled as a player would see it.
        const Image picture = whole_window ? window.present_and_capture() : window.canvas().read();
        if (!whole_window) window.present();
        write_atomically(folder / (page.name + ".png"), encode_png(picture));
    }
}

// How far two pictures of one size differ on average, from 0 for equal ones to 1.
double difference(const Image& a, const Image& b) {
    std::int64_t sum = 0;
    for (int y = 0; y < a.height(); ++y) {
        for (int x = 0; x < a.width(); ++x) {
            const Rgba p = to_rgba(a.at(x, y)), q = to_rgba(b.at(x, y));
            sum += std::abs(p.r - q.r) + std::abs(p.g - q.g) + std::abs(p.b - q.b);
        }
    }
    return double(sum) / (3.0 * 255 * a.width() * a.height());
}

// All pages as one display draws them. `made` counts the pictures that a page still needs when it stands still.
std::vector<Image> steady_pages(Gallery& gallery, Window& window, std::uint64_t& made) {
    std::vector<Image> pages;
    for (const Page& page : PAGES) {
        // Two rounds let caches fill and fights be played, so that what the third still makes is
        // made with every frame.
        for (int frame = 0; frame < 2; ++frame) {
            page.draw(gallery, window.canvas());
            window.present();
        }
        // The count is read right before and right after the drawing, so reading the canvas and
        // showing it aren't included. `made` is added to and never reset here.
        const std::uint64_t before = Image::made();
        page.draw(gallery, window.canvas());
        made += Image::made() - before;
        pages.push_back(window.canvas().read());
        window.present();
    }
    return pages;
}

// Both displays shall look alike, and a page that stands still shall need no new picture and no new text.
bool compare_pages(Size logical) {
    constexpr double MOST = 0.02;
    // Shared by both displays, so each fight is played once and both draw the very same state.
    Gallery gallery;
    std::uint64_t made = 0;
    std::vector<Image> pages[2];
    // The flag is also the index: software goes to 0, OpenGL to 1. Each window is closed before
    // the next one opens.
    for (const bool opengl : {false, true}) {
        Window window({.logical = logical, .opengl = opengl, .opengl_without_card = true, .hidden = true});
        if (window.uses_opengl() != opengl)
            fmt::print("OpenGL does not start here: software is compared with itself\n");
        pages[opengl] = steady_pages(gallery, window, made);
    }
    bool alike = true;
    for (std::size_t page = 0; page < pages[0].size(); ++page) {
        const double apart = difference(pages[0][page], pages[1][page]);
        fmt::print("{}, {} wide: {:.3f} % apart\n", PAGES[page].name, logical.w, 100 * apart);
        alike = alike && apart <= MOST;
    }
    fmt::print("{} pictures made while nothing changed\n", made);
    return alike && made == 0;
}

void show_pages(Gallery& gallery, Window& window) {
    for (std::size_t page = 0;;) {
        for (const Event& event : window.events()) {
            if (event.kind == Event::Kind::quit || event.kind == Event::Kind::close_window) return;
            if (event.kind == Event::Kind::key_down && event.key == Key::escape) return;
            if (event.kind == Event::Kind::key_down && event.key == Key::right) page = (page + 1) % PAGES.size();
            // The number of pages is added first because `page` has no sign: from 0 a plain step
            // back would become a huge number. With 10 pages, 0 leads to 9.
            if (event.kind == Event::Kind::key_down && event.key == Key::left)
                page = (page + PAGES.size() - 1) % PAGES.size();
            // The list sees the event first. What it has used, and whatever isn't a press of the
            // mouse, ends here.
            if (menu::move_in_list(gallery.list, int(MONSTERS.size()), event) || event.kind != Event::Kind::mouse_down)
                continue;
            // The rows are those of the latest drawing of the panels. The viewport is needed as
            // the event tells a place in the window, and the rows are places in the picture.
            if (const auto row = gallery.rows.at(event.at, window.viewport())) gallery.list.choose(*row);
        }
        PAGES[page].draw(gallery, window.canvas());
        window.present();
        // Leaves the processor some rest between frames.
        std::this_thread::sleep_for(10ms);
    }
}

} // namespace

// Returns 0 when all went well, 1 after an error or when the displays differ, and 2 for a window
// size that can't be read.
int main(int argc, char** argv) {
    WindowOptions options{.title = "Gallery", .opengl = false};
    std::string folder;
    for (int i = 1; i < argc; ++i) {
        const std::string_view word = argv[i];
        if (word == "--compare") {
            bool alike = false;
            // Runs at once and ends the program, so other options don't matter to it. Two results
            // are joined: `guarded` tells whether an error came up, `alike` what was found. The
            // narrow screen is tried only if the wide one has passed.
            return guarded("[GALLERY][ERR]",
                           [&] {
                               alike = compare_pages({1280, 768}) && compare_pages({960, 768});
                           }) &&
                           alike
                       ? 0
                       : 1;
        }
        if (word == "--gl") {
            options.opengl = options.opengl_without_card = true;
        } else if (word == "--narrow") {
            options.logical.w = 960;
        } else if (word == "--window" && i + 1 < argc) {
            // Steps on to the size, so that it isn't taken for the folder in the next round. Both
            // numbers must be there.
            if (std::sscanf(argv[++i], "%dx%d", &options.window.w, &options.window.h) != 2) return 2;
        } else {
            folder = word;
        }
    }
    // With a folder nobody has to look, so the window stays out of sight.
    options.hidden = !folder.empty();
    const bool done = guarded("[GALLERY][ERR]", [&] {
        Window window(options);
        Gallery gallery;
        if (folder.empty()) {
            show_pages(gallery, window);
        } else {
            save_pages(gallery, window, !options.window.empty(), folder);
        }
    });
    return done ? 0 : 1;
}
