#include "panels/menu/professions_view.h"

#include <fmt/format.h>

#include "characters/work.h"
#include "panels/menu/rows.h"
#include "play/play.h"
#include "play/sources.h"
#include "world/world.h"

namespace qm {

void ProfessionsView::draw(Canvas& canvas, const Rect& room, const Pointer&) {
    const Font& font = play_.type.menu;
    const Professions& professions = play_.player().professions;
    int y = room.y + 16;
    for (const std::string_view skill : SKILLS) {
        const auto found = professions.find(skill);
        const auto [level, xp] = found == professions.end() ? Profession() : found->second;
        const auto [into, span] = xp_progress(level, xp);
        const double done = span > 0 ? std::clamp(static_cast<double>(into) / static_cast<double>(span), 0.0, 1.0) : 0;

        menu::write(canvas, font, fmt::format("{}: Lv {} ({} xp)", skill, level, xp), {room.x, y}, menu::PLAIN);
        const Rect bar{room.x, y + font.height() + 4, std::min(360, room.w - 80), 14};
        canvas.fill(bar, {40, 40, 40});
        canvas.fill({bar.x, bar.y, static_cast<int>(bar.w * done), bar.h}, {100, 200, 255});
        canvas.frame(bar, WHITE);
        // Whoever hasn't begun reads how to.
        const Practice& practice = *practice_of(skill);
        if (const std::string no_tool = tool_refusal(play_.player(), practice); !no_tool.empty()) {
            constexpr int BESIDE_LEVEL = 300;
            const Font& small = play_.type.menu_small;
            const std::string how = no_tool + seller_of_tool(practice, play_.world.people().all());
            menu::write(canvas, small, ellipsize(small, how, room.w - BESIDE_LEVEL), {room.x + BESIDE_LEVEL, y},
                        menu::MUTED);
        }
        menu::write(canvas, play_.type.small, fmt::format("{} xp to next", std::max<std::int64_t>(0, span - into)),
                    {bar.right() + 10, bar.y - 2}, menu::NOTE);
        y = bar.bottom() + 14;
    }
}

} // namespace qm
