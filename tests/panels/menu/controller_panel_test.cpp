/*
 * Draws the controller help at two widths and checks, through a watcher that collects the written
 * texts, that they stay inside the panel and clear of each other.
 */
#include "panels/menu/controller_panel.h"

#include <gmock/gmock.h>

#include "engine/software/software_canvas.h"
#include "tools/playground.h"

namespace qm {
namespace {

TEST(ControllerPanel, NoTextCoversAnotherOrLeavesThePanelOnAWideOrANarrowScreen) {
    Playground ground;
    Guest& ann = ground.join("Ann");
    ann.open_menu("CONTROLS");
    ann.photograph("controller");
    EXPECT_TRUE(ann.shows("Face Buttons") && ann.shows("QUICK CONSUMABLES"));

    for (const int width : {860, 604}) {
        SoftwareCanvas canvas({900, 440});
        const Rect panel{20, 20, width, 393};
        std::vector<Hands::Written> all;
        canvas.watch_text([&](std::string_view text, const Rect& place) {
            // Cutting leaves a rectangle unchanged just when it lies wholly inside the panel.
            EXPECT_EQ(place.cut(panel), place) << text;
            for (const auto& other : all) {
                // Shrinking both by a pixel lets neighbours touch at their edges.
                EXPECT_TRUE(place.inset(1).cut(other.place.inset(1)).empty()) << text << " and " << other.text;
            }
            all.push_back({std::string(text), place});
        });
        ControllerPanel(ann.play()).draw(canvas, panel);
        EXPECT_GT(all.size(), 30u);
    }
}

} // namespace
} // namespace qm
