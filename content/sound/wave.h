// A stretch of stereo sound and the few things one does with it.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace sound {

constexpr int RATE = 44100;
constexpr double PI = 3.14159265358979323846;

inline std::size_t samples(double seconds) { return static_cast<std::size_t>(seconds * RATE + 0.5); }

struct Wave {
    std::vector<float> left, right;

    explicit Wave(std::size_t size = 0) : left(size), right(size) {}
    std::size_t size() const { return left.size(); }
    void resize(std::size_t size);
};

// Adds one sound to another, which grows when it is too short. `side` runs from -1 (left) to 1 (right).
void mix(Wave& into, const Wave& sound, std::size_t at, double gain = 1, double side = 0);

// Cuts a sound at `size` and adds what rang on after it to the beginning. Played in a loop it has no seam.
void fold(Wave& wave, std::size_t size);

void fade_out(Wave& wave, double seconds);
void remove_rumble(Wave& wave, double hz);  // everything below hz, which only costs room

double peak(const Wave& wave);

// How loud it is to the ear, in decibels below full scale (the usual weighting: low notes count less, silence not).
double loudness(const Wave& wave);

// Brings the sound to a loudness; the few peaks above `ceiling` are rounded off, never clipped.
void set_loudness(Wave& wave, double decibels, double ceiling = 0.85);

// The sound as an Ogg file; the same bytes for the same sound.
std::string ogg(const Wave& wave);

// White noise between -1 and 1, the same in every run.
class Noise {
public:
    explicit Noise(std::uint32_t seed) : state_(seed * 2654435761u + 12345u) { next(), next(); }
    float next() {
        state_ ^= state_ << 13, state_ ^= state_ >> 17, state_ ^= state_ << 5;
        return static_cast<float>(static_cast<std::int32_t>(state_)) * (1.0f / 2147483648.0f);
    }
    double between(double low, double high) { return low + (high - low) * (0.5 + 0.5 * next()); }

private:
    std::uint32_t state_;
};

}  // namespace sound
