#include "panels/menu/season_corner.h"

#include <fmt/format.h>

#include "app/client_context.h"
#include "base/text.h"
#include "panels/menu/rows.h"
#include "play/play.h"
#include "world/sky/forecast.h"
#include "world/sky/sky.h"

namespace qm {
namespace {

struct Badge {
    std::string_view season;
    Rgb light, dark;
};
// clang-format off
constexpr Badge BADGES[] = {
    {"winter", {150, 200, 255}, { 80, 120, 200}},
    {"spring", {170, 240, 170}, { 80, 180, 110}},
    {"summer", {255, 230, 140}, {200, 170,  60}},
    {"fall",   {255, 190, 120}, {200, 120,  60}},
};
// clang-format on
constexpr Badge OTHER_BADGE{"", {200, 200, 200}, {120, 120, 120}};

Rect badge_in(const Rect& list) { return {list.x + 24, list.y + 370, 18, 18}; }
Rect bar_in(const Rect& list) { return {list.x + 24, list.y + 396, 200, 10}; }

void draw_season(Canvas& canvas, const Font& font, const Rect& place, const std::string& season) {
    const auto found =
        std::find_if(std::begin(BADGES), std::end(BADGES), [&](const Badge& one) { return one.season == season; });
    const Badge& badge = found == std::end(BADGES) ? OTHER_BADGE : *found;
    canvas.fill(place, badge.dark);
    canvas.fill(place.inset(2), badge.light);
    menu::write(canvas, font, ellipsize(font, "Season: " + title_case(season), 260), {place.x + 26, place.y - 1},
                {230, 230, 230});
}

void draw_progress(Canvas& canvas, const Font& font, const Rect& bar, const std::optional<SeasonProgress>& progress) {
    canvas.fill_round(bar, {50, 50, 50}, 3);
    if (progress) {
        const int width = std::max(0, static_cast<int>(bar.w * progress->done) - 2);
        canvas.fill_round({bar.x + 1, bar.y + 1, width, bar.h - 2}, {120, 190, 255}, 3);
    }
    menu::write(canvas, font, progress ? fmt::format("Next season in ~{}m", progress->left / 1min) : "Next season",
                {bar.x, bar.y + 18}, {200, 220, 240});
}

} // namespace

void draw_season_corner(Canvas& canvas, const Play& play, const Rect& list) {
    const Font& font = play.type.menu;
    const std::optional<WeatherReport>& weather = play.net.mirror().weather();
    draw_season(canvas, font, badge_in(list), weather ? lower(weather->season) : "unknown");
    draw_progress(canvas, font, bar_in(list), weather ? season_progress(*weather, play.net.wall_time()) : std::nullopt);

    const int left = bar_in(list).x;
    const int minutes = static_cast<int>(play.world.sky().daylight().time_of_day() * ClockReading::SECONDS_OF_DAY) / 60;
    menu::write(canvas, font, fmt::format("Gil: {}", play.player().gold), {left, list.y + 450}, menu::HEADING);
    menu::write(canvas, font, fmt::format("World Time: {:02}:{:02}", minutes / 60 % 24, minutes % 60),
                {left, list.y + 480}, {180, 220, 255});
}

void draw_forecast(Canvas& canvas, const Play& play, const Rect& list, const Pointer& pointer) {
    const WorldMirror& mirror = play.net.mirror();
    const Rect badge = badge_in(list), bar = bar_in(list);
    if (!pointer.on(Rect(bar.x, bar.y, bar.w, 32).joined({badge.x, badge.y, 138, badge.h}))) return;

    std::vector<std::string> lines;
    if (mirror.weather()) lines = forecast_summary(*mirror.weather(), play.now());
    if (lines.empty()) lines = {"Forecast: unavailable"};
    const Font& font = play.type.menu;
    int widest = 0;
    for (const std::string& line : lines) widest = std::max(widest, font.width(line));

    Point at = pointer.logical() + Point{12, 12};
    const Rect box{at.x, at.y, widest + 12, static_cast<int>(lines.size()) * font.height() + 12};
    canvas.fill(box, {20, 20, 60});
    canvas.frame(box, {200, 200, 255});
    at = at + Point{6, 6};
    for (const std::string& line : lines) {
        menu::write(canvas, font, line, at, {220, 220, 255});
        at.y += font.height();
    }
}

} // namespace qm
