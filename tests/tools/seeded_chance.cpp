/*
 * Stands in for RAND_bytes and std::random_device, drawing from a seeded generator while a
 * SeededChance lives on the calling thread and from the system otherwise. Both share one sequence,
 * so an added draw shifts all that follow. The constructor also points TMPDIR at a folder named
 * after the process, and the destructor undoes both.
 */
#include "tools/seeded_chance.h"

#include <fmt/format.h>
#include <sys/random.h>
#include <unistd.h>

#include <cstdlib>
#include <optional>
#include <random>

#include "base/files.h"

namespace {

thread_local std::optional<std::mt19937_64> chance;

void draw_bytes(unsigned char* bytes, std::size_t count) {
    if (!chance) {
        if (getentropy(bytes, count) != 0) std::abort();
        return;
    }
    // Takes one whole draw for each byte, so the sequence doesn't depend on how requests are cut
    // up.
    for (std::size_t i = 0; i < count; ++i) bytes[i] = static_cast<unsigned char>((*chance)());
}

} // namespace

// These stand before the libraries' own.
extern "C" int RAND_bytes(unsigned char* bytes, int count) {
    draw_bytes(bytes, static_cast<std::size_t>(count));
    return 1;
}
std::random_device::result_type std::random_device::_M_getval() {
    result_type value;
    draw_bytes(reinterpret_cast<unsigned char*>(&value), sizeof value);
    return value;
}

namespace qm {

SeededChance::SeededChance(std::uint64_t seed)
    : usual_place_(fs::temp_directory_path()), own_place_(fmt::format("{}/qm-seeded-{}", usual_place_, getpid())) {
    fs::create_directories(own_place_);
    setenv("TMPDIR", own_place_.c_str(), 1);
    chance.emplace(seed);
}

SeededChance::~SeededChance() {
    chance.reset();
    setenv("TMPDIR", usual_place_.c_str(), 1);
    std::error_code ignored;
    fs::remove_all(own_place_, ignored);
}

} // namespace qm
