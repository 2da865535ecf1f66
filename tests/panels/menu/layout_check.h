// Looks at the open view of the menu as a player would: is anything outside its panel, or written over something else?
#pragma once

#include <fmt/format.h>
#include <gtest/gtest.h>

#include "app/client_context.h"
#include "tools/playground.h"

namespace qm::test {

// On the usual screen and on the narrowest. `header` is the view's title, `bottom` where its panel ends at the latest.
inline void expect_tidy(Guest& guest, std::string_view header, int bottom) {
    ClientContext& context = guest.context();
    Canvas& canvas = context.window.canvas();
    for (const int width : {1024, canvas.size().w}) {
        SCOPED_TRACE(fmt::format("{} on {} pixels", header, width));
        const Rect panel{370, 60, width - 380, bottom - 60};
        std::vector<Hands::Written> texts;
        canvas.watch_text([&](std::string_view text, const Rect& place) {
            if (place.x < panel.x || (texts.empty() && text != header)) return;
            texts.push_back({std::string(text), place.inset(1)}); // edges may touch
        });
        context.screens.update(context.clock.tick(), {width, canvas.size().h});
        context.screens.draw(canvas, context.window.viewport());
        canvas.watch_text({});

        EXPECT_GT(texts.size(), 1u);
        for (auto one = texts.begin(); one != texts.end(); ++one) {
            EXPECT_EQ(one->place.cut(panel.inset(4)), one->place) << one->text << " leaves the panel";
            for (auto other = texts.begin(); other != one; ++other) {
                EXPECT_TRUE(one->place.cut(other->place).empty()) << one->text << " covers " << other->text;
            }
        }
    }
}

} // namespace qm::test
