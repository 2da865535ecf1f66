/*
 * Shows the options as a list and changes the chosen one by key. `update` collects the names anew
 * and fits the cursor to them, so it has to run before `handle` and `draw`, which index `names_`
 * with it. Apart from the tint, which is known by its name, the type of the stored value decides
 * how an option is changed.
 */
#include "panels/menu/options_view.h"

#include <fmt/format.h>

#include <cmath>

#include "app/client_context.h"
#include "base/text.h"
#include "panels/menu/rows.h"
#include "play/play.h"
#include "ui/presses.h"

namespace qm {
namespace {

constexpr int LIST_TOP = 30;
constexpr double ARROW_STEP = 0.05, ENTER_STEP = 0.1, NO_CHANGE = 1e-6;

std::string label_of(const Options& options, const std::string& name) {
    const json::value& value = options.all().at(name);
    if (name == option::CHARACTER_TINT) return format_tint_label(options.tint());
    if (value.is_number() && contains(name, "Volume")) {
        // Rounding matters here: 0.29 * 100 comes out just below 29 and would be cut to 28.
        return fmt::format("{}%", std::lround(as_real(value).value_or(0) * 100));
    }
    return as_bool(value) ? "ON" : "OFF";
}

} // namespace

void OptionsView::update(Tick, const Rect& room) {
    names_.clear();
    for (const auto& member : play_.context.options.all()) {
        // Names that begin with an underscore are kept off the list.
        if (!member.key().starts_with('_')) names_.emplace_back(member.key());
    }
    cursor_.fit(static_cast<int>(names_.size()), (room.h - LIST_TOP - 10) / menu::row_pitch(play_));
}

bool OptionsView::handle(const Event& event, const Pointer&) {
    if (names_.empty()) return false;
    const int step = menu::step_of(event);
    // Without an up or down step the event may still change the chosen option. The test for an
    // empty list above keeps this index valid.
    if (step == 0) return change(names_[static_cast<std::size_t>(cursor_.chosen())], event);
    cursor_.step(step);
    play_.sound("menu_move");
    return true;
}

// A key that is held goes on changing a volume, and nothing else.
bool OptionsView::change(const std::string& name, const Event& event) {
    const Key key = arrow_key(pressed(event));
    const bool enters = newly_pressed(event) == Key::enter || newly_pressed(event) == Key::space;
    if (!enters && key != Key::left && key != Key::right) return false;

    Options& options = play_.context.options;
    const json::value& value = options.all().at(name);
    if (name == option::CHARACTER_TINT) {
        // Left and Right mean nothing to the tint; only Enter or Space leads on to its picker.
        if (!enters) return false;
        play_.sound("menu_confirm");
        menu_.show("color_picker");
    } else if (value.is_bool() && !event.repeated) {
        // Left, Right, Enter and Space all flip a switch. A repeated arrow matches neither this
        // branch nor the next, so it is used up without flipping it back.
        options.toggle(name);
        play_.sound("menu_confirm");
    } else if (value.is_number()) {
        const double before = as_real(value).value_or(0);
        // Enter and Space only raise the value, and it stops at 1 instead of starting over.
        const double step = enters ? ENTER_STEP : key == Key::left ? -ARROW_STEP : ARROW_STEP;
        const double after = std::clamp(before + step, 0.0, 1.0);
        // At 0.98 a step up still moves it to 1.0; the next one changes nothing, so it is used
        // without setting the option or playing a sound.
        if (std::abs(after - before) < NO_CHANGE) return true;
        options.set(name, after);
        play_.sound("menu_move");
    }
    return true;
}

void OptionsView::draw(Canvas& canvas, const Rect& room, const Pointer&) {
    menu::write(canvas, play_.type.menu, "Options (<-/-> to adjust, Enter to toggle)", room.at(), menu::TEXT);
    menu::draw_list(canvas, play_, cursor_, {room.x, room.y + LIST_TOP, room.w, room.h - LIST_TOP}, [&](int row) {
        const std::string& name = names_[static_cast<std::size_t>(row)];
        return fmt::format("{}: {}", name, label_of(play_.context.options, name));
    });
}

} // namespace qm
