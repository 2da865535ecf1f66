// What the client does on Windows and on Android, as far as it goes without a window.
#include <gmock/gmock.h>

#include "app/immersive_screen.h"
#include "app/save_folder.h"
#include "base/package.h"
#include "base/temp_folder.h"
#include "tools/recording_system.h"

namespace qm {
namespace {

using Calls = std::vector<std::string>;
using Kind = System::Kind;

// The calls exactly as RecordingSystem notes them. BARS is a single call with six flags, so a flag
// added, dropped or moved fails each case that expects it.
const std::string CLEAR = "clear force_not_fullscreen", ADD = "add fullscreen",
                  BARS =
                      "system ui layout_stable layout_hide_navigation layout_fullscreen hide_navigation fullscreen "
                      "immersive_sticky";

TEST(ImmersiveScreen, TakesItsStepsInOrderAndGoesPastThoseThatFail) {
    const std::string in = "ui thread", out = "ui thread ends";
    // The full run, in order. A missing number for landscape doesn't shorten it: the second case
    // still expects orientation 6.
    const Calls all{in, "activity", "orientation 6", "window", CLEAR, ADD, BARS, "cutout", out};
    struct Case {
        const char* what;
        void (*prepare)(RecordingSystem&);
        Calls expected;
    };
    for (const Case& c : {
             Case{"all is well", [](RecordingSystem&) {}, all},
             Case{"no number for landscape", [](RecordingSystem& s) { s.landscape.reset(); }, all},
             Case{"refusals",
                  [](RecordingSystem& s) {
                      // The refused steps are in the expected list all the same: each is tried,
                      // noted and passed over, and the UI thread's work still ends properly.
                      s.failing = {"orientation", "add", "system", "cutout"};
                  },
                  all},
             Case{"turned already, and too old for a notch",
                  [](RecordingSystem& s) { s.orientation = 6, s.told_version->build = 27; },
                  {in, "activity", "window", CLEAR, ADD, BARS, out}},
             Case{"no activity", [](RecordingSystem& s) { s.missing = {"activity"}; }, {in, "activity", out}},
             Case{"no window, no thread",
                  [](RecordingSystem& s) {
                      // Without a UI thread the steps are taken nevertheless, but no end is noted.
                      // Without a window nothing follows, not even the cutout. In the next case
                      // the UI thread fails instead of missing, and not one step is taken.
                      s.missing = {"window", "ui thread"};
                  },
                  {in, "activity", "orientation 6", "window"}},
             Case{"the bridge breaks", [](RecordingSystem& s) { s.failing = {"ui thread"}; }, {in}},
         }) {
        RecordingSystem android(Kind::android);
        c.prepare(android);
        ImmersiveScreen(android, true).request("display-init", {});
        EXPECT_EQ(android.calls, c.expected) << c.what;
    }
}

TEST(ImmersiveScreen, AsksTwiceASecondAtMostAndOnlyInMobileMode) {
    RecordingSystem android(Kind::android);
    ImmersiveScreen(android, false).request("display-init", {});
    EXPECT_EQ(android.calls, Calls{});

    ImmersiveScreen screen(android, true);
    std::vector<int> heard;
    // Heard at 0, at 500 (exactly half a second on) and at 1,200. The refused request at 499
    // doesn't restart the wait, or 500 would be refused too; 999 is only 499 ms after 500.
    for (const int ms : {0, 300, 499, 500, 999, 1'200}) {
        android.calls.clear();
        screen.request("focus-gained", Tick{} + std::chrono::milliseconds(ms));
        if (!android.calls.empty()) heard.push_back(ms);
    }
    EXPECT_THAT(heard, testing::ElementsAre(0, 500, 1'200));
}

TEST(SaveFolder, LiesBesideThePackagedProgramFromWindows11On) {
    const test::TempFolder top;
    top.write("plain/game.exe", "MZ");
    // A file already has the name that the folder needs, so blocked/saves can't be created and the
    // user's folder must be taken.
    top.write("blocked/saves", "a file of that name");
    fs::create_directory(top / "one");
    for (const char* file : {"one/game.exe", "blocked/game.exe"}) {
        write_package(top / "plain/game.exe", "", top / "plain/game.exe", top / file);
    }
    constexpr const char* USERS = "user/QuillMarrowfen/saves";
    struct Case {
        Kind kind;
        int build;
        const char *program, *expected;
    };
    for (const Case& c : {
             // The later rows each depart from this one in a single point: the build, the program
             // without a package, the blocked name, the system. Build 21,999 goes to the user's
             // folder although the first row has already left one/saves behind.
             Case{Kind::windows, 22'000, "one/game.exe", "one/saves"},
             Case{Kind::windows, 21'999, "one/game.exe", USERS},
             Case{Kind::windows, 22'000, "plain/game.exe", USERS},
             Case{Kind::windows, 22'000, "blocked/game.exe", USERS},
             Case{Kind::gnu_linux, 22'000, "one/game.exe", USERS},
         }) {
        RecordingSystem system(c.kind);
        system.told_version->build = c.build;
        system.program = top / c.program;
        system.user = top / "user";
        EXPECT_EQ(find_save_folder(system), top / c.expected) << c.program << ' ' << c.build;
        // The caller gets a folder that exists, so finding it includes creating it.
        EXPECT_TRUE(fs::is_directory(top / c.expected));
    }
}

} // namespace
} // namespace qm
