#include "rooms.h"

#include "cave.h"
#include "house.h"

namespace rooms {

void write_all(const output::Place& data) {
    Sheet interior("interior.png", 32, 20), stone("cave.png", 32, 72);
    const auto write = [&](const Stage& stage) {
        stage.map().write(data / "maps" / (std::string(stage.id()) + ".json"));
    };
    for (const Room& room : houses()) write(build(room.style.stone ? stone : interior, room));
    for (const Cave& cave : caves()) write(build(stone, cave));
    for (const Sheet* sheet : {&interior, &stone}) paint::write_png(data / "tiles" / sheet->name(), sheet->used_part());
}

}  // namespace rooms
