/*
 * Draws pulsing marks on the ground under the battle slots, and the labels that tell enemies of
 * one name apart. Marks and labels both take an enemy's place from Layout's slot number, so a
 * label names the very slot he is marked on. Marks go by slots, filled or not, while labels need a
 * figure in the cast that isn't dying. Only the white pictures outlast a frame, and the canvas
 * keeps those.
 */
#include "battle_view/markers.h"

#include <fmt/format.h>

#include "battle_view/frame.h"
#include "engine/software/software_canvas.h"

namespace qm::battle_view {
namespace {

constexpr Rgb ENEMY_GOLD{242, 206, 86}, PARTY_BLUE{96, 178, 255};
constexpr Size SIZE{76, 30};
constexpr Point MIDDLE{SIZE.w / 2, SIZE.h / 2};
constexpr int BELOW_THE_FEET = 10;
// Lowers the opacity where nobody stands: at a pulse of 0 the ring's 128 becomes 74.
constexpr double WHEN_EMPTY = 0.58;

// Each part is one white picture, which pulses by its opacity.
struct Part {
    int alpha, swell;
    void (*paint)(Canvas& canvas);
};
constexpr Part PARTS[] = {
    {128, 62,
     [](Canvas& ring) {
         ring.ellipse(centred({70, 24}, MIDDLE), WHITE, 2);
     }},
    {72, 44,
     [](Canvas& core) {
         core.ellipse(centred({38, 12}, MIDDLE), WHITE);
     }},
    {118, 58,
     [](Canvas& cross) {
         cross.fill(centred({29, 1}, MIDDLE), WHITE);
         cross.fill(centred({1, 11}, MIDDLE), WHITE);
     }},
};

void draw_marker(const Frame& frame, const Slot& slot, Rgb colour, std::size_t number, bool taken) {
    const Point middle = slot.foot + Point{0, BELOW_THE_FEET};
    if (middle.y >= frame.layout.bottom - 2) return;
    // The slot's number shifts the phase, so that neighbours don't pulse in step.
    const double pulse = frame.pulse(1 / 0.006, double(number) * 0.9);
    for (const Part& part : PARTS) {
        // The part's index is enough of a key, because colour and opacity come in only at drawing:
        // gold and blue marks share the same three pictures.
        const Image picture = frame.canvas.kept({"slot marker", {int(&part - PARTS)}}, [&part] {
            SoftwareCanvas canvas(SIZE);
            part.paint(canvas);
            return canvas.take();
        });
        const auto alpha = std::uint8_t((part.alpha + part.swell * pulse) * (taken ? 1 : WHEN_EMPTY));
        frame.canvas.draw(picture, centred(SIZE, middle), {.alpha = alpha, .tint = colour});
    }
}

} // namespace

void draw_markers(const Frame& frame) {
    const std::size_t enemies = frame.battle.fighters().enemies().size();
    std::array<bool, Layout::ENEMY_SLOTS> taken{};
    for (std::size_t i = 0; i < enemies; ++i) taken[Layout::enemy_slot_number(i, enemies)] = true;
    for (std::size_t i = 0; i < taken.size(); ++i)
        draw_marker(frame, frame.layout.enemy_slot(i), ENEMY_GOLD, i, taken[i]);

    const std::size_t members = frame.battle.fighters().members().size();
    for (std::size_t i = 0; i < members; ++i)
        draw_marker(frame, frame.layout.member_slot(i, members), PARTY_BLUE, i, true);
}

std::string marker_label(const Frame& frame, const Fighter& fighter) {
    const std::vector<Fighter>& enemies = frame.battle.fighters().enemies();
    const auto has_his_name = [&](const Fighter& one) { return one->name == fighter->name; };
    // The count includes the enemy himself, so below 2 means that no other bears his name.
    if (fighter.is_member() || std::ranges::count_if(enemies, has_his_name) < 2) return "";
    const auto place = std::size_t(std::ranges::find(enemies, fighter.id(), &Fighter::id) - enemies.begin());
    return fmt::format("E{}", Layout::enemy_slot_number(place, enemies.size()) + 1);
}

void draw_marker_labels(const Frame& frame) {
    for (const Fighter& enemy : frame.battle.fighters().enemies()) {
        const std::string label = marker_label(frame, enemy);
        const Figure* figure = label.empty() ? nullptr : frame.cast.find(enemy.id());
        if (!figure || figure->is_dying) continue;
        // Goes up from the mark's middle by the marker's height and at least 10 pixels more: with
        // a line step of 16 that is 30 pixels above the foot.
        const int top = figure->slot.foot.y + BELOW_THE_FEET - SIZE.h - std::max(10, frame.font.line_step() / 2);
        frame.canvas.outlined_text(frame.font, label, {figure->slot.foot.x, top}, ENEMY_GOLD, Align::centre);
    }
}

} // namespace qm::battle_view
