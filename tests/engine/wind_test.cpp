#include "engine/wind.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

using namespace qm;

TEST(Wind, SwaysPlantsAlongItselfWithinItsStrength) {
    struct Case {
        const char* what;
        Wind wind;
        float most_x, most_y;
    };
    for (const Case& c : {Case{"as it usually is", {}, 1.4f * 1.35f * 0.981f, 1.4f * 1.35f * 0.196f},
                          Case{"without a direction", {{0, 0}, 2, 0}, 2, 0}, Case{"calm", {{1, 1}, 0, 1}, 0, 0}}) {
        float x = 0, y = 0;
        for (int i = 0; i < 20000; ++i) {
            const PointF sway = c.wind.sway(i * 0.05, 1.3);
            x = std::max(x, std::abs(sway.x));
            y = std::max(y, std::abs(sway.y));
        }
        EXPECT_LE(x, c.most_x + 0.01f) << c.what;
        EXPECT_GE(x, c.most_x * 0.9f) << c.what;
        EXPECT_NEAR(y, c.most_y, 0.04f) << c.what;
    }
    EXPECT_NE(Wind().sway(5, 0), Wind().sway(5, 1)) << "neighbours don't nod in step";
}

} // namespace
