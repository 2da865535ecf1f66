#include "scenes.h"

#include <string>
#include <utility>

#include "air.h"
#include "backdrops.h"
#include "controller.h"
#include "foreground.h"
#include "icons.h"
#include "logo.h"

namespace scenes {

namespace {

// Which map shows which of them stands in tables/places.cpp.
void write_backdrops(const output::Place& folder) {
    const auto write = [&](const std::string& name, const paint::Canvas& picture) {
        paint::write_png(folder / (name + ".png"), with_shaded_foreground(picture));
    };
    using Name = const char*;
    const std::pair<Name, paint::Canvas (*)(const Look&)> below_the_sky[] = {
        {"plains", plains}, {"watchtower", watchtower}, {"forest", forest}, {"mountain", mountain_pass},
        {"town", market_square}};
    for (const auto& [name, picture] : below_the_sky) {
        write(name, picture(Look(town::Season::SUMMER)));
        write(std::string(name) + "_winter", picture(Look(town::Season::WINTER)));
    }
    const std::pair<Name, paint::Canvas (*)()> others[] = {
        {"default", fen}, {"cave", cave}, {"grotto", grotto}, {"volcano", volcano}, {"fire_hall", fire_hall}};
    for (const auto& [name, picture] : others) write(name, picture());
}

}  // namespace

void write_all(const output::Place& data) {
    paint::write_png(data / "login/QMlogo.png", logo());
    write_backdrops(data / "scene");
    paint::write_png(data / "tiles/menu/QMIcon.png", game_icon());
    paint::write_png(data / "tiles/menu/controller_diagram_full.png", controller());
    write_clouds(data / "tiles/clouds");
    write_smoke(data / "tiles/smoke");
    write_gear_icons(data / "tiles/menu");
    write_menu_icons(data / "tiles/menu");
    write_resource_icons(data / "tiles/professions");
}

}  // namespace scenes
