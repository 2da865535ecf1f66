/*
 * Checks the diagnostics in two ways: through the F10 key of guests on a playground, and through
 * diagnostic_lines on a bare ClientContext. The first looks at the overlay, at diag.log and at the
 * captured frame; the second at single lines while broken pictures are loaded one after the other.
 * Both set environment variables and write into the current folder, so the fixture moves into a
 * temporary folder and cleans up afterwards.
 */
#include <gmock/gmock.h>

#include "app/client_context.h"
#include "base/temp_folder.h"
#include "client/diagnostic_lines.h"
#include "engine/load_image.h"
#include "tools/playground.h"
#include "tools/recording_system.h"

namespace qm {
namespace {

using testing::Contains;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// The files are written where the client was started.
class DiagnosticsTest : public testing::Test {
protected:
    DiagnosticsTest() { fs::current_path(folder_.path()); }
    ~DiagnosticsTest() override {
        fs::current_path(before_);
        for (const char* name : {"QMPAK_SECRET", "QMPAK_PATH", "QM_ASSET_DIR"}) unsetenv(name);
    }
    // Members are initialised in this order and before the constructor's body, so before_ holds
    // the old folder when the body changes it. The destructor goes back there before folder_ is
    // destroyed.
    const fs::path before_ = fs::current_path();
    const test::TempFolder folder_;
};

TEST_F(DiagnosticsTest, AreForTheStaffAlone) {
    unsetenv("QM_ASSET_DIR");
    setenv("QMPAK_SECRET", "marshmallow", 1);
    Playground ground;
    Guest &ann = ground.join("Ann"), &master = ground.join(Playground::MASTER);
    ann.press(Key::f10);
    EXPECT_FALSE(ann.shows("DIAG"));
    EXPECT_TRUE(fs::is_empty(folder_.path()));

    master.press(Key::f10);
    // The repeat of a held key must not toggle again, or the overlay would be gone before the
    // checks below.
    master.key_repeats(Key::f10);
    // 1.6 s lie within the flash of 2 s; the next 0.5 s make 2.1 s, when it must be over while the
    // other lines stay.
    ground.pass(1'600ms);
    EXPECT_TRUE(master.shows("DIAG FLASH"));
    ground.pass(500ms);
    EXPECT_FALSE(master.shows("DIAG FLASH"));
    EXPECT_TRUE(master.shows("driver=dummy"));

    const std::string log = read_file(folder_ / "diag.log").value();
    EXPECT_THAT(log,
                testing::ContainsRegex(
                    "^\\[[-0-9]{10} [:0-9]{8}\\] F10 toggle -> ON\n.*DIAG SNAPSHOT BEGIN\n.*QMPAK_SECRET=override\n.*"
                    "DIAG SNAPSHOT END\n.*flash 2s\n.*DIAG CAPTURE saved -> "));
    // The log may say that the secret is overridden, but not what it is.
    EXPECT_THAT(log, Not(HasSubstr("marshmallow")));
    EXPECT_THAT(log, Not(HasSubstr("secret"))) << "his password";
    const Image captured = decode_image(read_file(folder_ / "diag_frame.png").value());
    const Rgba flashed = to_rgba(captured.at(900, 500));
    // The frame was saved with the flash on it: red and blue are strong while green is held down.
    EXPECT_TRUE(flashed.r >= 119 && flashed.b >= 119 && flashed.g <= 136);

    fs::remove(folder_ / "diag_frame.png");
    // A folder that isn't empty takes the file's name, so the capture can't be written. The
    // overlay must close all the same, and the log must tell of the error.
    fs::create_directories(folder_ / "diag_frame.png/in the way");
    master.press(Key::f10);
    EXPECT_FALSE(master.shows("DIAG OVERLAY"));
    EXPECT_THAT(read_file(folder_ / "diag.log").value(), HasSubstr("DIAG CAPTURE ERR"));
}

TEST_F(DiagnosticsTest, TellOfSystemPackAndTheLastBadPicture) {
    folder_.write("packed/tiles/bad.png", "no picture");
    folder_.write("loose/tiles/worse.png", "nor this");
    write_asset_pack(folder_ / "packed", folder_ / "assets.pak", "marsh");
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    setenv("QMPAK_SECRET", "marsh", 1);
    setenv("QMPAK_PATH", folder_.path().c_str(), 1);
    setenv("QM_ASSET_DIR", (folder_ / "loose").c_str(), 1);
    RecordingSystem windows(System::Kind::windows);
    // The line is cut to 120 characters: "exe=" has 4, then come 113 of the 200 x, then 3 dots.
    windows.program = std::string(200, 'x');
    ClientSettings settings{.window = {.opengl = false, .hidden = true}, .save_folder = folder_ / "saves"};
    settings.system = &windows;
    // A variable listed here is reported as default although it is set; in the test above it is an
    // override.
    settings.shipped = {"QMPAK_SECRET"};
    ClientContext context(settings, {});

    const std::vector<std::string> expected{"win build=22631 ver=10.0", "exe=" + std::string(113, 'x') + "...",
                                            "pack=ok entries=1", "QMPAK_SECRET=default", "asset_err=<none>"};
    // This picture is only in the loose folder, and its failure leaves asset_err at none. The one
    // from the pack is noted below, under its name without "data/".
    EXPECT_THROW(load_image(context.assets, "tiles/worse.png"), ImageError);
    EXPECT_THAT(diagnostic_lines(context, 0), testing::IsSupersetOf(expected));
    EXPECT_THROW(load_image(context.assets, "data/tiles/bad.png"), ImageError);
    EXPECT_THAT(diagnostic_lines(context, 0),
                Contains(StartsWith("asset_err=image-bytesio tiles/bad.png ImageError: ")));
    // A name that is found nowhere replaces the bad picture in the last line.
    EXPECT_THROW(load_image(context.assets, "none.png"), AssetError);
    EXPECT_THAT(diagnostic_lines(context, 0).back(), HasSubstr("none.png NotFound: none.png age="));
}

} // namespace
} // namespace qm
