// Whatever the game takes from the system's chance (seeds, ids) comes from a seed instead, in the programs that link
// this. So a whole server and its clients, played on a clock of the test's own, do the same again.
#pragma once

#include <cstdint>
#include <string>

namespace qm {

// Holds for this thread, which is the game's own: the others only name drafts of files, and hash passwords. The names
// of temporary folders are drawn as well, so each process has a place of its own for them meanwhile.
class SeededChance {
public:
    explicit SeededChance(std::uint64_t seed);
    ~SeededChance();
    SeededChance(const SeededChance&) = delete;
    SeededChance& operator=(const SeededChance&) = delete;

private:
    const std::string usual_place_, own_place_;
};

} // namespace qm
