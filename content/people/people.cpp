#include "people.h"

#include "player.h"
#include "townspeople.h"

namespace people {

void write_all(const output::Place& data) {
    const output::Place player = data / "tiles" / "player";
    write_player_layers(player);
    write_armoury(player / "accessories");
    write_class_figures(player);
    write_auras(player);
    for (const auto& [name, figure] : townspeople())
        paint::write_png(data / "npcs" / (std::string(name) + ".png"), paint_sheet(figure, WALK_ROWS).scaled(2));
}

}  // namespace people
