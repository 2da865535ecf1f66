/*
 * Checks how settings are read from environment variables: each case sets one variable, reads all
 * settings afresh and compares one of them as an int. The last lines then turn mobile mode off and
 * look at the frame limit and the save folder.
 */
#include "app/client_settings.h"

#include <gmock/gmock.h>

#include "base/temp_folder.h"

namespace qm {
namespace {

TEST(ClientSettings, ATypingErrorCountsAsTheDefault) {
    const test::TempFolder folder;
    setenv("QM_SAVE_DIR", folder.path().c_str(), 1);
    struct Case {
        const char *name, *value;
        int expected;
        int (*read)(const ClientSettings&);
    };
    const auto frames = [](const ClientSettings& s) { return s.frame_limit; };
    const auto width = [](const ClientSettings& s) { return s.window.logical.w; };
    const auto texts = [](const ClientSettings& s) { return static_cast<int>(s.texts_kept); };
    const auto opengl = [](const ClientSettings& s) { return int(s.window.opengl); };
    const auto vsync = [](const ClientSettings& s) { return int(s.window.vsync); };
    setenv("QM_MOBILE_MODE", "Y", 1);
    // Numbers out of range move to a bound, so 5 frames become 20 and 100 become 60, while abc
    // gives 40. Switches ignore case and outer spaces.
    for (const Case& c : {
             Case{"QM_MOBILE_FPS", "abc", 40, frames},
             Case{"QM_MOBILE_FPS", "5", 20, frames},
             Case{"QM_MOBILE_FPS", "100", 60, frames},
             Case{"QM_MOBILE_LOGICAL_W", "800", 960, width},
             Case{"QM_TEXT_CACHE_MAX", "10", 128, texts},
             Case{"QM_USE_OPENGL", "maybe", 0, opengl},
             Case{"QM_USE_OPENGL", "on", 1, opengl},
             Case{"QM_VSYNC", " OFF ", 0, vsync},
             Case{"QM_VSYNC", "2", 1, vsync},
         }) {
        setenv(c.name, c.value, 1);
        EXPECT_EQ(c.read(ClientSettings::from_environment()), c.expected) << c.name << '=' << c.value;
        // Otherwise this value would still be set in later cases.
        unsetenv(c.name);
    }
    setenv("QM_MOBILE_MODE", "0", 1);
    setenv("QM_MOBILE_FPS", "30", 1);
    // Without mobile mode the 30 has no effect.
    EXPECT_EQ(ClientSettings::from_environment().frame_limit, 0);
    EXPECT_EQ(ClientSettings::from_environment().save_folder, folder.path());
}

} // namespace
} // namespace qm
