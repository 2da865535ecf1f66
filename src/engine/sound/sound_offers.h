#pragma once

#include <string>

namespace qm {

// Decides when to try the devices that a machine offers, for whoever asks every few seconds and wants few tries in
// vain: at once when they have changed, and otherwise ever more rarely.
class SoundOffers {
public:
    // `devices` are their names.
    bool are_worth_a_try(const std::string& devices);

private:
    std::string tried_;
    int pause_ = 0, passed_ = 0; // counted in questions
};

} // namespace qm
