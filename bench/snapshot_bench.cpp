// A character goes through JSON with every save, login and update. Measured against the least it could cost: the JSON
// library reading and writing the same text, with nothing made of it.
#include "../tests/characters/veteran.h"
#include "base/log.h"
#include "best_time.h"
#include "characters/snapshot.h"

int main() {
    using namespace qm;
    constexpr double GOAL = 4;
    constexpr int RUNS = 5000;
    set_log_sink([](std::string_view) {});
    if (list_nodes().empty()) test::use_small_skill_trees();
    const Player player = test::veteran();
    const std::string text = write_json(to_dict(player));

    const double bare = best_time([&] { json::serialize(json::parse(text)); }, RUNS);
    const double written = best_time([&] { write_json(to_dict(player)); }, RUNS);
    const double read = best_time([&] { player_from_dict(parse_json(text).get_object()); }, RUNS);
    fmt::print("a character of {:.1f} kB with {} skills is written in {:.0f} us, and read in {:.0f} us\n",
               static_cast<double>(text.size()) / 1e3, player.skills.size(), written, read);
    report("a character to JSON and back", written + read, "the JSON library alone", bare, GOAL);
}
