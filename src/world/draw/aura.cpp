#include "world/draw/aura.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/numbers.h"
#include "engine/image_edit.h"
#include "world/sky/sky.h"

namespace qm {
namespace {

constexpr int BODY = ActorSheet::SIDE;
constexpr int FRAME_MS = 95;
constexpr int SSJ_AURA_SCALE = 2, SSJ_AURA_TARGET_PX = 104;
constexpr double TURN = 2 * std::numbers::pi;
// The arc is painted on a layer that holds a figure wherever in his square he stands, with his feet at this point.
constexpr Size ARC_LAYER{2 * BODY, BODY + 1};
constexpr Point ARC_FEET{BODY, BODY};

struct Stroke {
    Rgba colour;
    float width;
};
constexpr Stroke STROKES[] = {
    {{70, 150, 255, 115}, 5}, {{110, 195, 255, 220}, 3}, {{245, 250, 255}, 1}, {{220, 245, 255, 219}, 1}};
constexpr Stroke CREST[] = {{{155, 220, 255, 170}, 4}, {{248, 252, 255, 245}, 2}};

int rounded(double value) { return int(round_even(value)); }
double pulse_at(double ms) { return 0.5 + 0.5 * std::sin(0.012 * ms); }

// Of the flames' square, in pixels of the map.
int side_of(const Image& flames, const Sky& sky) {
    if (sky.profile().authored_aura)
        return SSJ_AURA_SCALE * rounded(std::max(flames.height(), rounded(BODY * 1.02)) * 0.98);
    const int usual =
        sky.profile().phone ? bound(rounded(BODY * 1.35), 44, 96) : bound(rounded(BODY * 1.28), 64, SSJ_AURA_TARGET_PX);
    return SSJ_AURA_SCALE * rounded(usual * 0.98 + rounded((pulse_at(sky.now_ms()) - 0.5) * 3));
}

// Where along the arc its brightest spot runs, from 0 to 1.
double crest_of(const ArcBursts::Arc& arc, double seconds) { return std::fmod(1.25 * seconds + 0.19 * arc.band, 1); }

// An S across the body, widest at the belly, on which waves of several lengths run both ways.
std::vector<PointF> line_of(const ArcBursts::Arc& arc, int side, double seconds) {
    const double belly = 1 - std::abs(2 * arc.height - 1), crest = crest_of(arc, seconds);
    const int span = std::max(BODY + 8, int(side * 0.6)), half = int(BODY * 0.4 + span * 0.18 * belly);
    const int base = ARC_FEET.y - int(BODY * 0.18) - int(arc.height * int(BODY * 0.7));
    const int pieces = std::max(28, int(half * 1.8));
    const double shift = 0.28 * std::sin(2.4 * seconds + 0.47 * arc.band);
    const double cosine = std::cos(arc.tilt), sine = std::sin(arc.tilt);

    std::vector<PointF> line;
    for (int i = 0; i <= pieces; ++i) {
        const double t = double(i) / pieces, u = 2 * t - 1;
        const auto wave = [&](double turns, double speed, double by_band) {
            return std::sin(TURN * turns * t + speed * seconds + by_band * arc.band);
        };
        const double swell = std::max(0.22, 1 - 0.8 * std::abs(u));
        const double shifted = std::clamp(u + shift, -1.0, 1.0), bend = shifted * shifted * shifted - shifted;
        const double from_crest = std::min(std::abs(t - crest), 1 - std::abs(t - crest));
        const double x = u * half + wave(2.1, 6.1, 0.42) * (0.3 + 0.85 * swell) +
                         wave(7.2, -14, 0) * (0.1 + 0.35 * swell) + bend * (1.8 + 2.2 * belly);
        const double y = wave(0.5, 0, 0) * (0.25 + 0.75 * belly) - bend * (8 + 6 * belly) +
                         wave(2.4, -7.2, -0.85) * (0.7 + 1.55 * swell) + wave(5.4, 12.6, 1.63) * (0.28 + 0.95 * swell) +
                         wave(9, -24, 0) * (0.95 + 1.7 * swell) * std::exp(-from_crest * from_crest / 0.01);
        line.push_back({float(ARC_FEET.x + x * cosine - y * sine),
                        float(std::min<double>(ARC_FEET.y, base + x * sine + y * cosine))});
    }
    return line;
}

void paint_arc(Canvas& layer, const ArcBursts::Arc& arc, int side, double seconds) {
    const std::vector<PointF> line = line_of(arc, side, seconds);
    for (const auto& [colour, width] : STROKES) layer.lines(line, colour, width);
    const int last = int(line.size()) - 2, crest = bound(int(crest_of(arc, seconds) * (last + 1)), 1, last);
    for (int beside = -2; beside <= 2; ++beside) {
        const auto from = std::size_t(bound(crest + beside, 0, last));
        for (const auto& [colour, width] : CREST) {
            layer.line(line[from], line[from + 1], Rgba(colour.rgb(), int(colour.a * (1 - 0.22 * std::abs(beside)))),
                       width);
        }
    }
}

} // namespace

void AuraPainter::draw(const PlayerFigure& figure, const Pose& pose, Point ground) {
    const Sky& sky = frame_.scene.sky;
    const Appearance& look = figure.player->look;
    if (!look.aura_enabled || !figure.look.has_body()) return;
    const std::vector<AmbientArt::AuraFrame>& frames = frame_.art.aura(look.aura_style);
    if (frames.empty()) return;

    const auto number = std::size_t(frame_.scene.now_ms / FRAME_MS) % frames.size();
    const int side = side_of(frames[number].picture, sky);
    draw_flames(frames[number], number, side, ground);
    const bool crackles = !figure.walker.is_walking() || sky.profile().arcs_while_moving || sky.profile().phone;
    if (crackles && sky.arcs().arc()) draw_arc(figure.look.shape(pose), figure.look.feet(pose), side, ground);
}

void AuraPainter::draw_flames(const AmbientArt::AuraFrame& flames, std::size_t number, int side, Point ground) const {
    const Sky& sky = frame_.scene.sky;
    const Size size = frame_.view.enlarged({side, side});
    const std::uint64_t id = flames.picture.id();
    const Image picture =
        frame_.canvas.kept({"aura", {int(id), int(id >> 32), size.w}}, [&] { return scaled(flames.picture, size); });
    const Point at{ground.x - size.w / 2,
                   ground.y - 1 - rounded(double(flames.lowest_row) * size.h / flames.picture.height())};
    if (sky.profile().authored_aura) return frame_.canvas.draw(picture, at, {.alpha = 220});

    const double pulse = pulse_at(sky.now_ms());
    const int wave = rounded(1.6 * std::sin(0.015 * sky.now_ms() + 0.9 * double(number)));
    const double alpha = sky.profile().phone ? 104 + 24 * pulse : 88 + 36 * pulse;
    frame_.canvas.draw(picture, at - Point{floor_div(wave, 2), 0}, {.alpha = std::uint8_t(alpha)});
    if (sky.profile().phone) return;
    frame_.canvas.draw(picture, at + Point{wave, -1},
                       {.alpha = std::uint8_t(46 - 22 * pulse), .blend = Blend::add_rgb});
}

void AuraPainter::draw_arc(const Image& shape, Point feet, int side, Point ground) {
    const Sky& sky = frame_.scene.sky;
    if (!arc_) paint_arc(arc_.emplace(ARC_LAYER), *sky.arcs().arc(), side, sky.now_ms() / 1000);
    const Size size = frame_.view.enlarged(shape.size()), to_feet = frame_.view.enlarged({feet.x, feet.y});
    const Rect square{ground.x - to_feet.w, ground.y - to_feet.h, size.w, size.h};
    frame_.canvas.draw_layer(shape.size(), square, {.blend = Blend::add_rgb}, [&](Canvas& layer) {
        layer.draw_layer(arc_->pixels(), arc_->area().moved(feet.x - ARC_FEET.x, feet.y - 1 - ARC_FEET.y));
        layer.draw(shape, Point{}, {.blend = Blend::multiply_rgba});
    });
}

} // namespace qm
