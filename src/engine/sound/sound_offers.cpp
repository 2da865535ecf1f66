#include "engine/sound/sound_offers.h"

#include <algorithm>

namespace qm {

bool SoundOffers::are_worth_a_try(const std::string& devices) {
    constexpr int LONGEST_PAUSE = 30;
    if (pause_ == 0 || devices != tried_) {
        tried_ = devices;
        pause_ = devices.empty() ? LONGEST_PAUSE : 1;
    } else if (++passed_ < pause_) {
        return false;
    } else {
        pause_ = std::min(2 * pause_, LONGEST_PAUSE);
    }
    passed_ = 0;
    return true;
}

} // namespace qm
