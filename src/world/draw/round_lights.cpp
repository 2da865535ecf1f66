/*
 * Lights a darkness plane or a picture row by row from tables of strengths, one table for a
 * radius. Both public methods go through each_row, which clips the light, fetches or makes its
 * table and hands over row after row; they differ in what they do with a row. Colour and opacity
 * are applied there and not in the table, which is why lights of one radius can share it.
 */
#include "world/draw/round_lights.h"

#include <array>
#include <cmath>

#include "engine/pixel_rows.h"

namespace qm {
namespace {

constexpr double GAMMA = 2.2;
constexpr int STEPS = 2048; // from the middle to the rim
// Rows are done in whole vectors where there is room: a short end costs more than the rest. So tables have this many
// empty bytes behind each row.
constexpr int VECTOR = 32;

const std::array<std::uint8_t, STEPS>& fall_off() {
    static const auto curve = [] {
        std::array<std::uint8_t, STEPS> values;
        for (std::size_t i = 0; i < values.size(); ++i) {
            // Taken at the middle of each step: the first gives 255, and roughly the last 6% round
            // to 0, so the light ends a little inside its radius.
            values[i] = std::uint8_t(std::lround(255 * std::pow(1 - (double(i) + 0.5) / STEPS, GAMMA)));
        }
        return values;
    }();
    return curve;
}

} // namespace

RoundLights::Table RoundLights::make_table(int radius) {
    const auto& curve = fall_off();
    const float steps_a_pixel = float(STEPS) / float(radius);
    Table table;
    // The zeros matter: whatever a row doesn't write, padding included, must read as no light.
    table.strengths.reset({2 * radius + VECTOR, radius}, 0);
    for (int y = 0; y < radius; ++y) {
        std::uint8_t* middle = table.strengths.row(y) + radius;
        const float down = float(y) + 0.5f;
        int x = 0;
        for (; x < radius; ++x) {
            const float across = float(x) + 0.5f;
            const auto step = std::size_t(int(std::sqrt(across * across + down * down) * steps_a_pixel));
            // Strength falls with x, so the first dark pixel ends the row.
            if (step >= curve.size() || curve[step] == 0) break;
            middle[x] = middle[-1 - x] = curve[step];
        }
        table.reaches.push_back(x);
    }
    return table;
}

// Calls `row(x, y, strengths, count)` for what the light covers of something of this size.
template <class Row>
void RoundLights::each_row(Size size, const RoundLight& light, Row row) {
    const Rect shown = light.area().cut({0, 0, size.w, size.h});
    if (shown.empty() || light.colour.a == 0) return;
    const Table* table = tables_.find(light.radius);
    if (!table) {
        Table made = make_table(light.radius);
        const std::size_t bytes = made.strengths.data.size();
        table = &tables_.put(light.radius, std::move(made), bytes);
    }
    const Point centre = light.centre;
    for (int y = shown.y; y < shown.bottom(); ++y) {
        // The rows just above and below the middle share table row 0: with centre.y 10, both y 10
        // and y 9 give 0.
        const int down = y >= centre.y ? y - centre.y : centre.y - 1 - y, reach = table->reaches[std::size_t(down)];
        const int left = std::max(0, centre.x - reach), wanted = centre.x + reach - left;
        // A width of 40 becomes 64 unless the right edge is nearer. The added bytes are zeros of
        // the table, and as the row has VECTOR bytes to spare, reading stays inside it.
        const int count = std::min((wanted + VECTOR - 1) / VECTOR * VECTOR, size.w - left);
        if (wanted > 0 && count > 0) row(left, y, table->strengths.row(down) + (light.radius + left - centre.x), count);
    }
}

void RoundLights::cut(Plane& darkness, const RoundLight& light) {
    each_row(darkness.size, light, [&](int x, int y, const std::uint8_t* strengths, int count) {
        rows::lighten(darkness.row(y) + x, strengths, light.colour.a, count);
    });
}

void RoundLights::lay_over(Pixels& pixels, const RoundLight& light) {
    const Pixel colour = to_pixel(light.colour.rgb());
    each_row(pixels.size, light, [&](int x, int y, const std::uint8_t* strengths, int count) {
        rows::shine(pixels.row(y) + x, colour, strengths, light.colour.a, count);
    });
}

} // namespace qm
