/*
 * Draws the bar at the bottom with quick items, quick spells, the player's condition and his
 * experience, and turns presses on it into actions. update() brings the shelf of quick items up to
 * date and tells the layout how much room is taken. draw() rebuilds the slots from the player's
 * present state and records the button areas, which handle() searches at the next press. Whether
 * an action may happen is asked of Play; the use_ and arm_ methods carry out those of the slots.
 */
#include "panels/hud/bottom_bar.h"

#include <fmt/format.h>

#include "characters/actions.h"
#include "characters/levelling.h"
#include "net/network_client.h"
#include "play/actions.h"
#include "ui/panel_parts.h"
#include "ui/presses.h"

namespace qm {
namespace {

constexpr int HEIGHT = 50, MARGIN = 12;
constexpr Size STRIP{300, 29}; // of name, hit points and mana
constexpr int STRIP_GAP = 3;
constexpr int SLOT = 40, SLOT_GAP = 8, KIND_GAP = 24;

constexpr Rgb LIFE{205, 62, 70}, MANA{64, 118, 230}, EXPERIENCE{222, 178, 62};
constexpr Rgb COUNT{255, 255, 255}, COST{150, 200, 255}, AIMED{255, 226, 92};

void draw_gauge(Canvas& canvas, const Font& font, const Rect& gauge, std::string_view name, std::int64_t value,
                std::int64_t most, Rgb colour) {
    canvas.fill_round(gauge, {6, 10, 20, 225}, 3);
    Rect filled = gauge.inset(1);
    // A maximum of zero gives an empty gauge instead of a division by zero. Values beyond the ends
    // are clamped for the fill, while the text shows them as they are.
    const double part = most > 0 ? std::clamp(double(value) / double(most), 0.0, 1.0) : 0;
    // Rounded up, so that 1 of 1000 hit points still fills one of 148 pixels and doesn't look like
    // none.
    filled.w = static_cast<int>(std::ceil(filled.w * part));
    canvas.fill(filled, colour);
    canvas.fill({filled.x, filled.y, filled.w, filled.h / 3}, {255, 255, 255, 50});
    canvas.outlined_text(font, fmt::format("{} {}/{}", name, value, most), gauge.centre() - Point{0, font.height() / 2},
                         WHITE, Align::centre, 1);
}

} // namespace

// What one of the six slots shows. An empty one has no name.
struct BottomBar::Slot {
    // The action and the place within its kind, counted from 0. An empty slot has it too.
    Button button;
    std::string name;
    Image icon;
    std::int64_t number = 0; // how many, or how much mana
    Rgb number_colour = COUNT;
    bool usable = true, aimed = false;
};

void BottomBar::use_quick_item(int slot) {
    if (play_.player().in_combat) return;
    // The shelf names a place in the bag, or none when there is nothing to use. The player reads
    // slot numbers from 1, hence the + 1 in the message.
    const auto place = shelf_.place_in_bag(play_.player(), static_cast<std::size_t>(slot));
    if (!place) return play_.show_party_message(fmt::format("Quick consumable {} is empty.", slot + 1));
    play_.net.change_character([&](Player& me) { play_.show_party_message(use_item(me, *place).text); });
}

void BottomBar::arm_quick_spell(int slot, Play::AimBy by) {
    const std::vector<AbilityPtr> spells = quick_spells(play_.player());
    const auto index = static_cast<std::size_t>(slot);
    // Slots without a spell lie behind the end of the list, so this check has to come before the
    // access.
    if (index >= spells.size()) return play_.show_party_message(fmt::format("Quick cast {} is empty.", slot + 1));
    play_.prepare_spell(spells[index]->name(), by);
}

Rect BottomBar::bar() const { return {0, play_.layout.screen.h - HEIGHT, play_.layout.screen.w, HEIGHT}; }

Rect BottomBar::condition() const {
    // On a phone the strip lies inside the bar at the left. Elsewhere it floats above the right
    // end: on a screen of 800 by 600 the bar begins at y = 550 and the strip at x = 488, y = 518.
    if (play_.mobile) return {MARGIN, bar().centre().y - STRIP.h / 2, STRIP.w, STRIP.h};
    return {bar().right() - MARGIN - STRIP.w, bar().y - STRIP_GAP - STRIP.h, STRIP.w, STRIP.h};
}

bool BottomBar::handle(const Event& event, const Pointer& pointer) {
    if (!is_left_press(event)) return false;
    if (const auto button = buttons_.at(pointer.at, pointer.viewport)) {
        // The sound belongs to a menu request that was granted.
        if (play_.ask(button->action, button->slot) && button->action == Action::menu) play_.sound("menu_confirm");
    }
    // A press between the buttons is used up as well, so it doesn't pass through the bar to what
    // lies behind.
    return pointer.on(bar());
}

void BottomBar::update(Tick now) {
    shelf_.follow(play_.player(), now);
    // The room for the strip above the bar is counted on a phone too.
    play_.layout.bar_top = std::max(0, bar().y - STRIP_GAP - STRIP.h);
    play_.layout.condition = condition();
}

void BottomBar::draw(Canvas& canvas, const Pointer& pointer) {
    // The drawing methods below add their areas again; old ones would pile up otherwise.
    buttons_.clear();
    draw_glass_panel(canvas, bar(), {.shadow = false});
    draw_condition(canvas);
    draw_experience(canvas);
    if (!play_.mobile) draw_menu_button(canvas, pointer); // there the right thumb's buttons lie, with one for the menu
    draw_slots(canvas, pointer);
}

std::vector<BottomBar::Slot> BottomBar::slots() {
    const Player& me = play_.player();
    std::vector<Slot> all;
    for (const Action action : {Action::quick_item, Action::aim_spell}) {
        // Items fill the first three places and spells the next three. The loops below rely on
        // this order.
        for (int slot = 0; slot < int(QUICK_SLOTS); ++slot) all.push_back({{action, slot}});
    }
    for (std::size_t i = 0; i < QUICK_SLOTS; ++i) {
        const auto place = shelf_.place_in_bag(me, i);
        if (!place) continue;
        const auto& [item, quantity] = me.inventory.stacks[*place];
        // The button is carried over from the empty slot, since the assignment replaces the whole
        // slot.
        all[i] = {all[i].button, item.name, play_.icons.of_item(item), quantity};
    }
    // Points to the first spell slot. The vector must not grow from here on, or the pointer would
    // dangle, and there may be no more quick spells than slots for them.
    Slot* slot = all.data() + QUICK_SLOTS;
    for (const AbilityPtr& spell : quick_spells(me)) {
        *slot = {slot->button, spell->name(), play_.icons.of_spell(spell->name()), spell->facts().cost, COST};
        // `number` is the cost here, so a spell that costs exactly the mana left can still be
        // used.
        slot->usable = me.mp >= slot->number;
        slot->aimed = play_.aim() && play_.aim()->spell == slot->name;
        ++slot;
    }
    return all;
}

void BottomBar::draw_slots(Canvas& canvas, const Pointer& pointer) {
    // Three slots of 40 with gaps of 8 make 136. Items therefore begin 148 left of the middle and
    // spells 12 right of it, with 24 between the kinds.
    constexpr int KIND = int(QUICK_SLOTS) * (SLOT + SLOT_GAP) - SLOT_GAP;
    const Font& font = play_.type.small;
    std::vector<TooltipLine> tooltip;
    for (const Slot& slot : slots()) {
        const int middle = bar().centre().x;
        const int first =
            slot.button.action == Action::quick_item ? middle - KIND_GAP / 2 - KIND : middle + KIND_GAP / 2;
        const Rect place{first + slot.button.slot * (SLOT + SLOT_GAP), bar().centre().y - SLOT / 2, SLOT, SLOT};
        const bool filled = !slot.name.empty(), lit = filled && pointer.on(place);
        // Added before empty slots are skipped, so that they take presses too.
        buttons_.add(place, slot.button);
        canvas.fill_round(place, lit ? Rgba(44, 66, 112) : Rgba(16, 24, 48), 6);
        canvas.draw(slot.icon, place, {.alpha = std::uint8_t(slot.usable ? 255 : 100)});
        canvas.frame(place, slot.aimed ? Rgba(AIMED) : Rgba(menu::MUTED, filled ? 220 : 80), slot.aimed ? 2 : 1, 6);
        if (!filled) continue;
        canvas.outlined_text(font, std::to_string(slot.number), {place.right() - 2, place.bottom() - font.height()},
                             slot.usable ? slot.number_colour : menu::WARN, Align::right, 1);
        // Keys count on from items to spells: the second item has 2, the second spell 1 + 1 + 3 =
        // 5.
        const int key = 1 + slot.button.slot + (slot.button.action == Action::quick_item ? 0 : int(QUICK_SLOTS));
        if (lit) tooltip.push_back({fmt::format("{} [{}]", slot.name, key)});
    }
    // The tooltip stands above the bar, where it hides no slot.
    Pointer above = pointer;
    // The pointer is in window coordinates and the bar in those of the canvas, so the height is
    // converted first. The tooltip still follows the pointer sideways.
    above.at.y = pointer.viewport.to_window({0, bar().y - 64, 1, 1}).y;
    draw_tooltip(canvas, play_.type.menu_small, tooltip, above);
}

void BottomBar::draw_menu_button(Canvas& canvas, const Pointer& pointer) {
    const Rect button{bar().right() - MARGIN - 96, bar().y + 6, 96, 38};
    draw_pill(canvas, button, {.fill = pointer.on(button) ? 110 : 55, .border = 190});
    canvas.text_in(play_.type.menu, "MENU", button, menu::TEXT);
    buttons_.add(button, {Action::menu});
}

void BottomBar::draw_condition(Canvas& canvas) const {
    constexpr int GAUGES = 150;
    const Player& me = play_.player();
    const Font& font = play_.type.small;
    const Rect strip = condition();
    canvas.fill_round(strip, {8, 14, 36, 225}, 6);
    canvas.frame(strip, Rgba(menu::MUTED, 200), 1, 6);

    const Rect life{strip.right() - 4 - GAUGES, strip.y + 2, GAUGES, 12};
    draw_gauge(canvas, play_.type.menu_small, life, "HP", me.hp, me.max_hp, LIFE);
    // Two gauges of 12 with 1 between them and 2 above and below fill the strip's height of 29.
    draw_gauge(canvas, play_.type.menu_small, life.moved(0, 13), "MP", me.mp, me.max_mp, MANA);

    const std::string level = fmt::format("Lv {}", me.level);
    const Point left{strip.x + 8, strip.centre().y - font.height() / 2}, right{life.x - 6, left.y};
    // The level keeps its full width at the right, and a long name is shortened to what remains.
    canvas.text(font, ellipsize(font, me.name, right.x - font.width(level) - 6 - left.x), left, menu::TEXT);
    canvas.text(font, level, right, EXPERIENCE, Align::right);
}

void BottomBar::draw_experience(Canvas& canvas) const {
    const Player& me = play_.player();
    // On a narrow screen the gauge keeps clear of the strip.
    const int half = std::min(200, bar().w / 2 - MARGIN - STRIP.w - 8);
    draw_gauge(canvas, play_.type.menu_small, {bar().centre().x - half, bar().y - 15, 2 * half, 12}, "EXP", me.exp,
               exp_to_next_level(me), EXPERIENCE);
}

} // namespace qm
