#include "guests.h"

#include <algorithm>
#include <stdexcept>
#include <string>

#include "animals.h"
#include "pictures.h"
#include "things.h"

namespace effects {

namespace {

constexpr int FLOOR = static_cast<int>(GROUND) + 2;

const std::vector<Way>& ways() {
    static const std::vector<Way> ALL{
        // On the ground
        {"bites", 2, true, Way::COMES,
         {{72, 59}, {56, 54}, {45, 46}, {42, 45}, {45, 46}, {42, 45}, {45, 46}, {43, 47}, {54, 55}, {72, 59}}},
        {"looms", 2, false, Way::APPEARS, {{32, 59}, {32, 58}, {32, 57}, {32, 57}}},
        {"rests", 1, true, Way::SURFACES,
         {{32, 72}, {32, 62}, {32, 59}, {32, 59}, {32, 59}, {32, 59}, {32, 59}, {32, 59}, {32, 62}, {32, 72}}},
        {"surfaces", 1, false, Way::SURFACES,
         {{32, 92}, {32, 78}, {32, 68}, {32, 66}, {32, 67}, {32, 70}, {32, 80}, {32, 96}}},
        {"rises", 2, true, Way::SURFACES,
         {{32, 96}, {32, 84}, {32, 70}, {32, 58}, {32, 51}, {32, 50}, {32, 49}, {32, 50}, {32, 49}, {32, 48}}},
        {"lifts the sea", 1, true, Way::SURFACES,
         {{32, 90}, {32, 74}, {32, 64}, {32, 60}, {32, 60}, {32, 62}, {32, 72}, {32, 90}}},
        {"slaps", 3, true, Way::SURFACES, {{32, 76}, {32, 62}, {32, 58}, {32, 66}, {32, 80}}},
        // In the air
        {"breathes", 2, true, Way::APPEARS,
         {{47, 35}, {49, 33}, {46, 36}, {46, 36}, {47, 36}, {47, 35}, {48, 34}, {48, 33}}},
        {"hovers", 0, true, Way::APPEARS,
         {{32, 50}, {32, 48}, {32, 47}, {32, 48}, {32, 47}, {32, 48}, {32, 47}, {32, 46}}},
        {"dives", 3, true, Way::COMES, {{32, 20}, {32, 30}, {32, 46}, {32, 57}, {32, 56}, {32, 44}, {32, 24}, {32, 2}}},
        {"swoops", 2, true, Way::COMES, {{66, 36}, {52, 46}, {40, 55}, {34, 54}, {18, 44}, {-6, 24}}},
        {"strikes", 1, true, Way::COMES,
         {{60, 34}, {44, 46}, {8, 34, true}, {20, 52, true}, {60, 56}, {44, 40}, {10, 60, true}, {24, 44, true},
          {60, 26}}},
        // Things. They keep clear of the number that rises over the head.
        {"hangs there", 1, true, Way::APPEARS, {{49, 28}, {49, 27}, {49, 28}, {49, 27}, {49, 28}, {49, 28}}},
        {"swings", 2, true, Way::COMES, {{62, 26}, {52, 32}, {40, 42}, {32, 46}, {34, 46}}},
        {"is held up", 1, true, Way::SURFACES,
         {{32, 66}, {32, 54}, {32, 50}, {32, 49}, {32, 50}, {32, 49}, {32, 50}, {32, 54}, {32, 66}}},
        {"is struck", 0, false, Way::COMES, {{20, 44}, {20, 44}, {17, 44}, {15, 44}}},
        {"flies in", 1, true, Way::COMES, {{54, 36}, {34, 36}}},
        {"sweeps", 1, true, Way::COMES,
         {{50, 40}, {36, 46}, {20, 44}, {30, 46, true}, {46, 44, true}, {34, 46}, {20, 40}, {4, 30}}},
    };
    return ALL;
}

}  // namespace

const Way& way_named(std::string_view name) {
    const auto found = std::ranges::find(ways(), name, &Way::name);
    if (found == ways().end()) throw std::runtime_error("no guest knows what it means that it " + std::string(name));
    return *found;
}

void show(Canvas& frame, int step, const Guest& guest, const Ramp& light) {
    const Way& way = way_named(guest.way);
    const int last = static_cast<int>(way.spots.size()) - 1;
    if (step > last) return;
    Canvas who = picture(guest.who, light, step);
    if (who.width() < 24) who = larger(who);  // nobody would know it
    if (way.start == Way::APPEARS && (step == 0 || step == last))
        for (int y = 0; y < who.height(); ++y)
            for (int x = 0; x < who.width(); ++x)
                if (who.get(x, y).a) who.set(x, y, (x + y) % 2 && step ? paint::CLEAR : light[step ? 3 : 4]);
    const auto [x, feet, turned] = way.spots[step];
    const int top = feet - who.height();
    if (way.start == Way::SURFACES) who = who.part(0, 0, who.width(), std::clamp(FLOOR - top, 0, who.height()));
    Canvas layer(FRAME, FRAME);
    layer.draw(who, x - who.width() / 2, top, turned);
    if (way.start == Way::COMES) fade_at_edges(layer);
    frame.draw(layer, 0, 0);
}

}  // namespace effects
