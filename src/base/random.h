// Chance, passed to whoever needs it, so that a test can repeat a life from its seed.
#pragma once

#include <cstdint>
#include <random>
#include <string>

namespace qm {

class Random {
public:
    Random() : engine_(std::random_device{}()) {}
    explicit Random(std::uint64_t seed) : engine_(seed) {}

    // A number from 0 up to, but not including, 1.
    double unit() { return static_cast<double>(engine_() >> 11) * 0x1.0p-53; }
    double real(double low, double high) { return low + (high - low) * unit(); }
    // A whole number; `low` and `high` can both come up.
    std::int64_t whole(std::int64_t low, std::int64_t high) {
        const auto choices = static_cast<std::uint64_t>(high - low) + 1;
        return low + static_cast<std::int64_t>(static_cast<double>(choices) * unit());
    }
    bool chance(double probability) { return unit() < probability; }

private:
    std::mt19937_64 engine_;
};

// A version 4 UUID as 32 lower-case hexadecimal digits, from the system's own source of randomness.
std::string new_uuid();

} // namespace qm
