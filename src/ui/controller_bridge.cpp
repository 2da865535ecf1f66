#include "ui/controller_bridge.h"

#include <algorithm>
#include <array>
#include <span>
#include <utility>

#include "base/log.h"
#include "base/text.h"
#include "ui/presses.h"

namespace qm {
namespace {

using Kind = Event::Kind;

// Whatever is pressed from one amount on is let go only below a smaller one, so that a trembling thumb presses once.
constexpr float AXIS_PRESS = 0.58f, AXIS_RELEASE = 0.42f;
constexpr float COMBO_DIR_PRESS = 0.62f, COMBO_DIR_RELEASE = 0.48f, COMBO_SWITCH_MARGIN = 0.08f;
constexpr float TRIGGER_PRESS = 0.6f, TRIGGER_RELEASE = 0.45f;

enum Axis { AXIS_LEFT_X, AXIS_LEFT_Y, AXIS_RIGHT_X, AXIS_RIGHT_Y, AXIS_TRIGGER_LEFT, AXIS_TRIGGER_RIGHT };

struct ButtonKey {
    int button;
    Key key;
};
// clang-format off
constexpr ButtonKey CONTROLLER_BUTTONS[] = {
    {0,  Key::space},     // A
    {1,  Key::escape},    // B
    {2,  Key::enter},     // X
    {6,  Key('x')},       // Start
    {9,  Key::page_up},   // left shoulder
    {10, Key::page_down}, // right shoulder
    {11, Key::up}, {12, Key::down}, {13, Key::left}, {14, Key::right},
};
// Makers don't agree on which one is Start.
constexpr ButtonKey JOYSTICK_BUTTONS[] = {{0, Key::space}, {1, Key::escape}, {2, Key::enter}, {7, Key('x')}, {9, Key('x')}};
// clang-format on

std::span<const ButtonKey> buttons_of(const Event& event) {
    if (event.plain_pad) return JOYSTICK_BUTTONS;
    return CONTROLLER_BUTTONS;
}

bool is_sensor(std::string_view name) {
    return contains_any(lower(name), {"accelerometer", "gravity", "gyroscope", "rotation vector", "sensor"});
}

// Some triggers rest at 0 and some at -1.
bool trigger_active(bool armed, float value) {
    const float amount = value >= 0 ? value : (value + 1) / 2;
    return amount >= (armed ? TRIGGER_RELEASE : TRIGGER_PRESS);
}

// Left, up and right are the three slots.
std::optional<int> slot_of_stick(float x, float y, std::optional<int> before) {
    const std::array<float, 3> scores{-x, -y, x};
    const auto best = std::max_element(scores.begin(), scores.end());
    const float held = before ? scores[static_cast<std::size_t>(*before)] : 0;
    const bool stays = held >= COMBO_DIR_RELEASE;
    if (*best >= COMBO_DIR_PRESS && (!stays || *best > held + COMBO_SWITCH_MARGIN)) return int(best - scores.begin());
    return stays ? before : std::nullopt;
}

} // namespace

ControllerInputBridge::ControllerInputBridge(Settings settings) : settings_(settings) {
    if (!settings_.enabled) {
        log_line("[INPUT][CTRL] disabled via QM_ENABLE_CONTROLLERS=0");
        return;
    }
    log_line(
        "[INPUT][CTRL] controller bridge active (SDL controller + joystick fallback, LT/RT + right stick quick "
        "slots).");
}

std::vector<Event> ControllerInputBridge::translate(const std::vector<Event>& events, Tick now) {
    for (const Event& event : events) walk(event);
    repeat_direction(now);
    return std::exchange(made_, {});
}

void ControllerInputBridge::repeat_direction(Tick now) {
    constexpr auto FIRST = 400ms, NEXT = 80ms;
    const auto held = sources_.find(direction_);
    if (held == sources_.end() || held->second.rbegin()->kind == Source::keyboard) return;
    if (!repeats_) repeats_ = now + FIRST;
    if (now < *repeats_) return;
    repeats_ = now + NEXT;
    made_.push_back({.kind = Kind::key_down, .key = direction_, .repeated = true});
}

void ControllerInputBridge::walk(const Event& event) {
    switch (event.kind) {
        case Kind::pad_added:
            return add_pad(event);
        case Kind::pad_removed:
            if (pads_.erase(event.device) > 0) release(event.device);
            return;
        case Kind::pad_down:
        case Kind::pad_up:
        case Kind::pad_axis:
        case Kind::pad_hat:
            if (const auto pad = pads_.find(event.device); pad != pads_.end()) use_pad(event, pad->second);
            return;
        case Kind::key_down:
        case Kind::key_up:
            return use_keyboard(event);
        default:
            if (lets_all_go(event)) release_all();
            made_.push_back(event);
    }
}

// ---- Pads -----------------------------------------------------------------------------------------------------------

void ControllerInputBridge::add_pad(const Event& event) {
    if (!settings_.enabled) return;
    const bool ignored = settings_.ignore_sensors && is_sensor(event.text);
    if (!ignored) pads_.try_emplace(event.device);
    log_line("[INPUT][CTRL] {} {}: {} (id={})", ignored ? "ignoring mobile sensor" : "connected",
             event.plain_pad ? "joystick" : "controller", escape_control(event.text), event.device);
}

void ControllerInputBridge::use_pad(const Event& event, Combo& combo) {
    if (event.kind == Kind::pad_axis) return move_axis(event, combo);
    if (event.kind == Kind::pad_hat) {
        if (event.button != 0) return;
        const Source hat{Source::hat, event.device};
        set_key(Key::left, event.steps.x < 0, hat);
        set_key(Key::right, event.steps.x > 0, hat);
        set_key(Key::up, event.steps.y > 0, hat);
        set_key(Key::down, event.steps.y < 0, hat);
        return;
    }
    for (const ButtonKey& row : buttons_of(event)) {
        if (row.button != event.button) continue;
        set_key(row.key, event.kind == Kind::pad_down, {Source::button, event.device, event.button});
    }
}

void ControllerInputBridge::move_axis(const Event& event, Combo& combo) {
    if (event.axis != AXIS_LEFT_X && event.axis != AXIS_LEFT_Y) return move_combo(event, combo);
    const Source stick{Source::axis, event.device, event.axis};
    const auto push = [&](Key key, float amount) {
        set_key(key, amount >= (holds(key, stick) ? AXIS_RELEASE : AXIS_PRESS), stick);
    };
    push(event.axis == AXIS_LEFT_X ? Key::left : Key::up, -event.value);
    push(event.axis == AXIS_LEFT_X ? Key::right : Key::down, event.value);
}

void ControllerInputBridge::move_combo(const Event& event, Combo& combo) {
    // With both triggers held, the right one counts.
    const auto meaning = [&combo]() -> std::optional<std::pair<int, bool>> {
        if (!combo.slot || (!combo.left_trigger && !combo.right_trigger)) return std::nullopt;
        return std::pair(*combo.slot, combo.right_trigger);
    };
    const auto before = meaning();
    if (event.axis == AXIS_RIGHT_X) combo.x = event.value;
    if (event.axis == AXIS_RIGHT_Y) combo.y = event.value;
    if (event.axis == AXIS_TRIGGER_LEFT) combo.left_trigger = trigger_active(combo.left_trigger, event.value);
    if (event.axis == AXIS_TRIGGER_RIGHT) combo.right_trigger = trigger_active(combo.right_trigger, event.value);
    combo.slot = slot_of_stick(combo.x, combo.y, combo.slot);

    const auto now = meaning();
    if (now && now != before)
        made_.push_back({.kind = Kind::quick_slot, .button = now->first, .of_spells = now->second});
}

// ---- Keys -----------------------------------------------------------------------------------------------------------

void ControllerInputBridge::use_keyboard(const Event& event) {
    std::set<Source>& holding = sources_[event.key];
    holding.erase(Source{});
    if (holding.empty() || event.repeated) made_.push_back(event);
    if (event.kind == Kind::key_down) holding.insert(Source{});
    if (holding.empty()) sources_.erase(event.key);
}

bool ControllerInputBridge::holds(Key key, const Source& source) const {
    const auto found = sources_.find(key);
    return found != sources_.end() && found->second.contains(source);
}

void ControllerInputBridge::set_key(Key key, bool down, const Source& source) {
    if (down == holds(key, source)) return;
    std::set<Source>& holding = sources_[key];
    holding.erase(source);
    if (holding.empty()) made_.push_back({.kind = down ? Kind::key_down : Kind::key_up, .key = key});
    if (down && (key == Key::up || key == Key::down || key == Key::left || key == Key::right)) {
        direction_ = key;
        repeats_.reset();
    }
    if (down) holding.insert(source);
    if (holding.empty()) sources_.erase(key);
}

void ControllerInputBridge::release(std::int64_t device) {
    const auto before = sources_;
    for (const auto& [key, holding] : before) {
        for (const Source& source : holding) {
            if (source.device == device) set_key(key, false, source);
        }
    }
}

// What the keyboard alone holds needs no release: everybody forgets that when the focus is lost.
void ControllerInputBridge::release_all() {
    for (auto& [key, holding] : sources_) holding.erase(Source{});
    for (auto& [device, combo] : pads_) {
        release(device);
        combo = {};
    }
    sources_.clear();
}

} // namespace qm
