// A character goes through JSON with every save, login and update. Measured against the least it could cost: the JSON
// library reading and writing the same text, with nothing made of it.
#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <limits>

#include "../tests/characters/veteran.h"
#include "base/log.h"
#include "characters/snapshot.h"

namespace {

constexpr int ROUNDS = 500;
constexpr double GOAL = 4;

template <class Work>
double microseconds_each(Work work) {
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < ROUNDS; ++i) work();
    return std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count() / ROUNDS;
}

} // namespace

int main() {
    qm::set_log_sink([](std::string_view) {});
    if (qm::list_nodes().empty()) qm::test::use_small_skill_trees();
    const qm::Player player = qm::test::veteran();
    const std::string text = qm::write_json(qm::to_dict(player));

    std::size_t sum = 0;
    double bare = std::numeric_limits<double>::max(), written = bare, read = bare;
    for (int turn = 0; turn < 15; ++turn) {
        bare = std::min(bare, microseconds_each([&] { sum += qm::json::serialize(qm::json::parse(text)).size(); }));
        written = std::min(written, microseconds_each([&] { sum += qm::write_json(qm::to_dict(player)).size(); }));
        read = std::min(read, microseconds_each([&] {
                            const qm::json::value snapshot = qm::parse_json(text);
                            sum += qm::player_from_dict(snapshot.get_object()).inventory.stacks.size();
                        }));
    }
    const double ratio = (written + read) / bare;
    fmt::print(
        "a character of {:.1f} kB with {} skills: written in {:.0f} us, read in {:.0f} us; JSON alone {:.0f} us\n",
        static_cast<double>(text.size()) / 1e3, player.skills.size(), written, read, bare);
    fmt::print("ratio {:.2f} (goal: {:.2f})\n", ratio, GOAL);
    return sum != 0 && ratio <= GOAL ? 0 : 1;
}
