#include "battle_view/signs.h"

#include <fmt/format.h>

#include <algorithm>
#include <span>

#include "base/numbers.h"
#include "battle_view/charge.h"
#include "battle_view/frame.h"
#include "engine/effect_sheets.h"
#include "rules/status.h"

namespace qm::battle_view {
namespace {

// Most statuses have a sign of their own name. "frostbite" is the picture of the spell.
struct OtherName {
    std::string_view status, effect;
};
constexpr OtherName OTHER_NAMES[] = {{"paralyzed", "paralyze"}, {"frostbite", "chilled"}};
constexpr std::size_t SIGNS_IN_A_ROW = 4;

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

// The signs stand side by side, their middle at the height `y`. Returns how high they reach.
int draw_row_of_signs(const Frame& frame, std::span<const EffectSheetPtr> sheets, int middle, int y) {
    int width = 0, top = y;
    for (const EffectSheetPtr& sheet : sheets) width += sheet->frames.front().width();
    int x = middle - width / 2;
    for (const EffectSheetPtr& sheet : sheets) {
        const std::int64_t pass = sheet->duration().count();
        const Image& picture = sheet->frames[std::size_t(floor_mod(frame.ms, pass) * std::ssize(sheet->frames) / pass)];
        const Point at{x, y - picture.height() / 2};
        frame.canvas.draw(picture, at, {.blend = sheet->blend});
        x += sheet->frames.front().width();
        top = std::min(top, at.y);
    }
    return top;
}

// The first row of signs lies on the upper edge of the body. Returns how high they reach.
int draw_statuses(const Frame& frame, const Actor& actor, const Rect& body) {
    std::vector<EffectSheetPtr> sheets;
    for (const std::string_view name : signs_of(actor)) {
        if (EffectSheetPtr sheet = frame.effects.get(name)) sheets.push_back(std::move(sheet));
    }
    int top = body.y;
    for (std::span<const EffectSheetPtr> rest(sheets); !rest.empty();) {
        const auto row = rest.first(std::min(rest.size(), SIGNS_IN_A_ROW));
        rest = rest.subspan(row.size());
        const int lift = top == body.y ? 0 : row.front()->frames.front().height() / 2;
        top = draw_row_of_signs(frame, row, body.centre().x, top - lift);
    }
    return top;
}

// The chips stand in a row above `above`. Returns how high they reach.
int draw_chips(const Frame& frame, const Actor& actor, int middle, int above) {
    const Font& font = frame.panel_font;
    std::vector<std::pair<const Chip*, std::string>> shown;
    int width = -CHIP_GAP;
    for (const Chip& chip : CHIPS) {
        if (!actor.is_alive() || !actor.has_status(chip.status)) continue;
        shown.emplace_back(&chip, fmt::format("{} {}", chip.name, actor.statuses[chip.status]));
    }
    if (shown.empty()) return above;
    for (const auto& [chip, label] : shown) width += font.width(label) + 2 * CHIP_PADDING.w + CHIP_GAP;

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
    for (const std::string_view status : negative_statuses()) {
        if (!actor.has_status(status)) continue;
        const auto* other = std::ranges::find(OTHER_NAMES, status, &OtherName::status);
        const std::string_view effect = other == std::end(OTHER_NAMES) ? status : other->effect;
        if (std::ranges::find(effects, effect) == effects.end()) effects.push_back(effect);
    }
    return effects;
}

// Each row stands on the one below, so that none covers another.
void draw_signs(const Frame& frame) {
    std::vector<Rect> labels;
    frame.for_everybody([&](const Fighter& fighter, const Figure& figure) {
        if (figure.is_dying) return;
        int top = draw_statuses(frame, *fighter, figure.body);
        top = draw_chips(frame, *fighter, figure.body.centre().x, top);
        draw_charge_label(frame, fighter, figure, top, labels);
    });
}

} // namespace qm::battle_view
