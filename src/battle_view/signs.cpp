#include "battle_view/signs.h"

#include <fmt/format.h>

#include "base/numbers.h"
#include "battle_view/charge.h"
#include "battle_view/frame.h"
#include "engine/effect_sheets.h"

namespace qm::battle_view {
namespace {

struct Sign {
    std::string_view status, effect;
};
constexpr Sign SIGNS[] = {{"sleep", "sleep"}, {"stun", "stun"},     {"paralyzed", "paralyze"}, {"frozen", "frozen"},
                          {"blind", "blind"}, {"poison", "poison"}, {"bleed", "bleed"}};

struct Chip {
    std::string_view status, name;
    Rgb fill, edge, text;
};
constexpr Chip CHIPS[] = {
    {"dazed", "DAZ", {132, 84, 16}, {248, 196, 92}, {255, 236, 190}},
    {"shocked", "SHK", {24, 72, 132}, {104, 208, 255}, {226, 244, 255}},
};
constexpr int CHIP_GAP = 4, CHIP_RADIUS = 4, CHIP_LIFT = 8, SCREEN_MARGIN = 2;
constexpr Size CHIP_PADDING{5, 2};

// Side by side on the upper edge of the body. Returns how high they reach.
int draw_row_of_signs(const Frame& frame, const Actor& actor, const Rect& body) {
    std::vector<EffectSheetPtr> sheets;
    int width = 0, top = body.y;
    for (const std::string_view name : signs_of(actor)) {
        if (EffectSheetPtr sheet = frame.effects.get(name)) {
            width += sheet->frames.front().width();
            sheets.push_back(std::move(sheet));
        }
    }
    int x = body.centre().x - width / 2;
    for (const EffectSheetPtr& sheet : sheets) {
        const std::int64_t pass = sheet->duration().count();
        const Image& picture = sheet->frames[std::size_t(floor_mod(frame.ms, pass) * std::ssize(sheet->frames) / pass)];
        const Point at{x, body.y - picture.height() / 2};
        frame.canvas.draw(picture, at, {.blend = sheet->blend});
        x += sheet->frames.front().width();
        top = std::min(top, at.y);
    }
    return top;
}

// In a row above `above`. Returns how high they reach.
int draw_chips(const Frame& frame, const Actor& actor, int middle, int above) {
    const Font& font = frame.panel_font;
    std::vector<std::pair<const Chip*, std::string>> shown;
    int width = -CHIP_GAP;
    for (const Chip& chip : CHIPS) {
        if (!actor.is_alive() || !actor.has_status(chip.status)) continue;
        shown.emplace_back(&chip, fmt::format("{} {}", chip.name, actor.statuses[chip.status]));
        width += font.width(shown.back().second) + 2 * CHIP_PADDING.w + CHIP_GAP;
    }
    if (shown.empty()) return above;

    const int height = font.height() + 2 * CHIP_PADDING.h, top = std::max(SCREEN_MARGIN, above - height - CHIP_LIFT);
    int x = bound(middle - width / 2, SCREEN_MARGIN, frame.layout.screen.w - width - SCREEN_MARGIN);
    for (const auto& [chip, label] : shown) {
        const Rect box{x, top, font.width(label) + 2 * CHIP_PADDING.w, height};
        frame.canvas.fill_round(box, chip->fill, CHIP_RADIUS);
        frame.canvas.frame(box, chip->edge, 1, CHIP_RADIUS);
        frame.canvas.outlined_text(font, label, {x + CHIP_PADDING.w, top + (height - font.line_step()) / 2}, chip->text,
                                   Align::left, 2, LABEL_EDGE);
        x = box.right() + CHIP_GAP;
    }
    return top;
}

} // namespace

std::vector<std::string_view> signs_of(const Actor& actor) {
    std::vector<std::string_view> effects;
    for (const Sign& sign : SIGNS) {
        if (actor.has_status(sign.status)) effects.push_back(sign.effect);
    }
    return effects;
}

// Each row stands on the one below, so that none covers another.
void draw_signs(const Frame& frame) {
    frame.for_everybody([&](const Fighter& fighter, const Figure& figure) {
        if (figure.is_dying) return;
        int top = draw_row_of_signs(frame, *fighter, figure.body);
        top = draw_chips(frame, *fighter, figure.body.centre().x, top);
        draw_charge_label(frame, fighter, figure, top);
    });
}

} // namespace qm::battle_view
