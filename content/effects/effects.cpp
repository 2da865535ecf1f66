#include "effects.h"

#include <algorithm>
#include <set>
#include <stdexcept>

#include "abilities.h"
#include "markers.h"
#include "output/json.h"
#include "skills/skills.h"

namespace effects {

namespace {

// Signs stand beside the head, where they hide neither the face nor the name above it; a second one has room below.
constexpr const char* BESIDE_HEAD = "[24,-20]";

std::string file_name(std::string_view name) {
    std::string file = output::small_letters(name);
    std::ranges::replace(file, ' ', '_');
    return file;
}

const Template& template_named(std::string_view name) {
    for (const auto set : {strikes(), elements(), blessings(), curses(), tricks()})
        if (const auto found = std::ranges::find(set, name, &Template::name); found != set.end()) return *found;
    throw std::runtime_error("no animation is called " + std::string(name));
}

int painted(const Canvas& frame) {
    return static_cast<int>(std::ranges::count_if(frame.pixels(), [](Colour pixel) { return pixel.a != 0; }));
}

std::vector<Canvas> film(const Style& style) {
    const Template& animation = template_named(style.animation);
    const Way* way = style.guest.who.empty() ? nullptr : &way_named(style.guest.way);
    const int lead = way ? way->lead : 0, guest_stays = way ? static_cast<int>(way->spots.size()) : 0;
    std::vector<Canvas> frames;
    for (int step = 0; step < std::max(lead + animation.frames, guest_stays); ++step) {
        Canvas& frame = frames.emplace_back(FRAME, FRAME);
        if (way && !way->in_front) show(frame, step, style.guest, style.look.main);
        if (step >= lead && step < lead + animation.frames) animation.paint(frame, step - lead, style.look);
        if (way && way->in_front) show(frame, step, style.guest, style.look.main);
    }
    // How long an animation takes depends on its look; blank frames at either end would only hold up the battle.
    while (frames.size() > 1 && painted(frames.back()) < 24) frames.pop_back();
    while (frames.size() > 1 && painted(frames.front()) == 0) frames.erase(frames.begin());
    return frames;
}

void write_sheet(const output::Place& folder, std::string_view name, const std::vector<Canvas>& frames, int fps,
                 bool marker) {
    const int width = frames[0].width(), count = static_cast<int>(frames.size());
    Canvas sheet(width * count, frames[0].height());
    for (int i = 0; i < count; ++i) sheet.draw(frames[i], i * width, 0);
    const std::string file = file_name(name);
    paint::write_png(folder / (file + ".png"), sheet.scaled(2));
    (folder / (file + ".json")).write(output::object({
        {"cols", count},
        {"rows", 1},
        {"fps", fps},
        {"scale", "1.0"},
        {"loop", marker ? "true" : "false"},
        {"offset", marker ? BESIDE_HEAD : "[0,0]"},
        {"blend", output::in_quotes("normal")},
    }) + '\n');
}

}  // namespace

void write_all(const output::Place& data) {
    const output::Place folder = data / "effects";
    std::set<std::string> written;
    const auto play = [&](std::string_view name, const Style& style) {
        if (written.insert(file_name(name)).second)
            write_sheet(folder, name, film(style),
                        style.guest.who.empty() ? template_named(style.animation).fps : GUEST_FPS, false);
    };
    const std::vector<Marker> signs = markers();
    const auto hang = [&](bool worn) {
        for (const Marker& sign : signs)
            if (sign.worn == worn && written.insert(file_name(sign.name)).second)
                write_sheet(folder, sign.name, sign.frames, sign.fps, true);
    };
    hang(true);
    for (const Named& effect : everyday_effects()) play(effect.name, effect.style);
    for (const Ability& ability : read_abilities(SKILLS)) {
        const Style* chosen = chosen_style(ability.name);
        play(ability.name, chosen ? *chosen : guessed_style(ability));
    }
    hang(false);  // last, since an ability may bear the name of a status and then needs its own picture more
}

}  // namespace effects
