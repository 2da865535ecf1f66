#include "tables/tables.h"

#include "tables/monsters.h"
#include "tables/people.h"
#include "tables/places.h"

namespace tables {
namespace {

// Client and server must have the same. CONTRIBUTING.md says when it has to be raised.
constexpr std::string_view VERSION = "1.5\n";

}  // namespace

void write_all(const output::Place& data) {
    (data / "npcs.json").write(people_json(item_json));
    (data / "monsters.json").write(monsters_json(item_json));
    for (const File& file : place_files()) (data / file.name).write(file.text);
    (data / "version.txt").write(std::string(VERSION));
}

}  // namespace tables
