/*
 * Tests how effect sheets are cut from pictures and how effects are triggered, timed, drawn and
 * ended. The fixture writes PNG and JSON files into a temporary folder; EffectSheets reads them
 * through Assets, and EffectManager plays them. Pictures carry their coordinates as colours, so a
 * drawn pixel tells which frame it came from. Time is passed in as ticks, so no test waits.
 */
#include "engine/effects.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "base/assets.h"
#include "base/files.h"
#include "base/log.h"
#include "base/temp_folder.h"
#include "base/text.h"
#include "engine/software/software_canvas.h"

namespace {

using namespace qm;

// Each pixel says in its red from which column it comes, and in its green from which row.
std::string numbered_png(Size size, int blue = 0) {
    Pixels pixels(size);
    for (int y = 0; y < size.h; ++y) {
        for (int x = 0; x < size.w; ++x) pixels.row(y)[x] = to_pixel({x, y, blue});
    }
    return encode_png(Image(std::move(pixels)));
}

class Effects : public testing::Test {
protected:
    Effects() {
        set_log_sink([this](std::string_view line) { log.emplace_back(line); });
        add("slash.png", numbered_png({10, 1}));
        // Ten columns of one pixel make the red of a pixel the index of its frame. The offset
        // moves an effect two pixels to the right, so one on the wolf at 5 shows at 7.
        add("slash.json", R"({"cols": 10, "offset": [2, 0]})");
    }
    // The sink holds this fixture and would write into a destroyed log if it stayed. A
    // destructor's body runs before the members go.
    ~Effects() override { set_log_sink({}); }

    void add(const std::string& file, std::string_view bytes) { folder.write("data/effects/" + file, bytes); }
    // The frame of a slash that shows at a pixel; -1 for none.
    int shown_at(int x) {
        SoftwareCanvas canvas({20, 1});
        effects.draw(canvas, [this](std::string_view id) { return id == "wolf" ? std::optional(wolf) : std::nullopt; });
        const Rgba colour = to_rgba(canvas.pixels().row(0)[x]);
        return colour.a ? colour.r : -1;
    }

    test::TempFolder folder;
    Assets assets{folder.path() / "data"};
    EffectSheets sheets{assets};
    EffectManager effects{sheets};
    std::vector<std::string> log;
    const Tick start = Tick() + 1h;
    Point wolf{5, 0};
};

TEST_F(Effects, ASheetIsCutRowByRowAndAFolderCountedAsPeopleDo) {
    add("holy_impact.png", numbered_png({100, 64}));
    add("holy_impact.json", R"({"cols": 3, "rows": "2", "fps": 0, "blend": "Additive"})");
    const EffectSheetPtr holy = sheets.get("holy impact");
    ASSERT_EQ(holy->frames.size(), 6u);
    // 100 / 3 leaves cells 33 wide, 64 / 2 makes them 32 high, and frame 4 is row 1, column 1.
    // With an fps of 0 the six frames last a second each.
    EXPECT_EQ(holy->frames[4].area(), Rect(33, 32, 33, 32));
    EXPECT_EQ(holy->duration(), 6s);
    EXPECT_EQ(holy->blend, Blend::add_rgb);

    // Written as 10, 2, 1 and told apart by their blue. Sorting them as text would put 10 before
    // 2, and draft.png must not become a frame.
    for (const int i : {10, 2, 1}) add(fmt::format("heal/frame_{}.png", i), numbered_png({1, 1}, i));
    add("heal/draft.png", numbered_png({1, 1}));
    std::vector<int> order;
    for (const Image& frame : sheets.get("heal")->frames) order.push_back(to_rgba(frame.at(0, 0)).b);
    EXPECT_EQ(order, (std::vector{1, 2, 10}));
}

TEST_F(Effects, WhatIsMissingOrDamagedIsLookedForOnce) {
    const std::string picture = numbered_png({8, 8});
    // Lies outside the data folder, just where the two names with dots would lead.
    folder.write("x.png", picture);
    add("half.png", picture.substr(0, picture.size() / 2));
    add("lonely/frame_1.png", picture);
    for (const char* name : {"wordy", "fine"}) add(std::string(name) + ".png", picture);
    add("wordy.json", R"({"cols": "many", "rows": 2})");
    add("fine.json", R"({"cols": 9, "rows": 1e12})");
    struct Case {
        const char* name;
        std::size_t frames, lines;
    };
    for (const Case& c : {Case{"../../x", 0, 0},
                          {"a/../../../x.png", 0, 0},
                          {"", 0, 0},
                          {"half", 0, 1},
                          {"lonely", 0, 0},
                          {"wordy", 2, 1},
                          {"fine", 1, 1},
                          {"poison", 1, 0},
                          {"frozen", 0, 0}}) {
        log.clear();
        const EffectSheetPtr sheet = sheets.get(c.name);
        EXPECT_EQ(sheet ? sheet->frames.size() : 0, c.frames) << c.name;
        EXPECT_EQ(sheets.get(c.name), sheet) << c.name;
        // Counted after both calls, so the second one must not log again.
        EXPECT_EQ(log.size(), c.lines) << c.name;
    }
}

TEST_F(Effects, FollowsItsTargetThroughItsFramesAndEnds) {
    const auto id = effects.trigger("slash", start, {.target = "wolf"});
    EXPECT_EQ(shown_at(7), 0);
    wolf.x = 9;
    // 10 frames at 24 fps last 416 ms. At 415 ms it is 415 * 24 / 1000 = 9.96, still frame 9, now
    // at 9 + 2.
    effects.update(start + 415ms);
    EXPECT_EQ(shown_at(11), 9);
    effects.update(start + 416ms);
    EXPECT_FALSE(effects.exists(*id));

    const auto sign = effects.trigger("slash", start, {.target = "wolf", .fixed_pos = Point{1, 0}, .loop = true});
    effects.trigger("slash", start, {.target = "who has left"});
    // Ten rounds of 416 ms leave 130 ms, and 130 * 24 / 1000 = 3.12 gives frame 3. The fixed
    // position wins over the wolf's: 1 + 2 = 3.
    effects.update(start + 4160ms + 130ms);
    EXPECT_EQ(shown_at(3), 3);
    effects.stop(*sign);
    EXPECT_FALSE(effects.is_busy());
}

TEST_F(Effects, TheDebugLevelSaysHowMuchIsLogged) {
    const std::pair<const char*, int> lines[] = {
        {"[FX] slice sheet: 10x1 into 10x1 -> cell 1x1", 1},
        {"[FX] TRIGGER 'slash': frames=10 fps=24 dur=416ms loop=false", 1},
        {"[FX] skip dup 'slash' at (3, 4)", 1},
        {"[FX] trigger 'nothing' -> NO FRAMES (skipped)", 1},
        {"[FX] [FX][SHEET][MISS] effects/nothing.png", 2},
        {"[FX] [FX_FRAME] 'slash' idx=2/9 elapsed=100", 2},
    };
    for (const int level : {0, 1, 2}) {
        setenv("QM_DEBUG_FX", std::to_string(level).c_str(), 1);
        // The variable is set just while the sheets are constructed, so that is when the level is
        // read.
        EffectSheets own_sheets(assets);
        unsetenv("QM_DEBUG_FX");
        EffectManager own(own_sheets);
        log.clear();
        for (const char* name : {"slash", "slash", "nothing"}) own.trigger(name, start, {.fixed_pos = Point{3, 4}});
        own.update(start + 100ms);
        for (const auto& [line, from] : lines) {
            EXPECT_EQ(contains(join(log, "\n"), line), level >= from) << level << line;
        }
    }
}

TEST_F(Effects, ABlowThatIsToldTwicePlaysOnce) {
    const auto first = effects.trigger("slash", start, {.target = "squir 1"});
    EXPECT_NE(effects.trigger("slash", start, {.target = "squir 2"}), first);
    EXPECT_EQ(effects.trigger("slash", start + 150ms, {.target = "squir 1"}), first);
    // 150 ms later still counts as the same blow, 151 does not, although the first slash would
    // play until 416 ms.
    EXPECT_NE(effects.trigger("slash", start + 151ms, {.target = "squir 1"}), first);
    EXPECT_EQ(effects.trigger("nothing", start, {.target = "squir 1"}), std::nullopt);
}

} // namespace
