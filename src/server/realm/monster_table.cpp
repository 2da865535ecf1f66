#include "server/realm/monster_table.h"

#include "base/log.h"
#include "server/store/json_files.h"

namespace qm {

const json::object& MonsterTable::load_monster_data(std::string_view name, Tick now) {
    static const json::object nothing;
    // A file that can't be read changes nothing.
    if (file_.is_new(now)) {
        guarded("[SERVER][LOOT][ERR]", [&] {
            json::value table = read_json_file(file_.path()).value_or(nullptr);
            if (!table.is_object()) throw JsonError(file_.path().string() + " is not an object");
            monsters_ = std::move(table.get_object());
        });
    }
    const json::object* monster = find_object(monsters_, name);
    return monster ? *monster : nothing;
}

} // namespace qm
