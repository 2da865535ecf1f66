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

void write_all(const output::Place& data) {
    paint::write_png(data / "login/QMlogo.png", logo());
    // A map shows the backdrop of its own name, else the one whose name is part of it, else the default.
    const std::pair<const char*, paint::Canvas (*)()> backdrops[] = {
        {"plains", plains}, {"default", fen}, {"forest", forest},  {"mountain", mountain_pass},
        {"town", town},     {"cave", cave},   {"volcano", volcano}};
    for (const auto& [name, picture] : backdrops)
        paint::write_png(data / "scene" / (std::string(name) + ".png"), with_shaded_foreground(picture()));
    paint::write_png(data / "tiles/menu/QMIcon.png", game_icon());
    paint::write_png(data / "tiles/menu/controller_diagram_full.png", controller());
    write_clouds(data / "tiles/clouds");
    write_smoke(data / "tiles/smoke");
    write_gear_icons(data / "tiles/menu");
    write_menu_icons(data / "tiles/menu");
    write_resource_icons(data / "tiles/professions");
}

}  // namespace scenes
