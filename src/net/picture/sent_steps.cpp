#include "net/picture/sent_steps.h"

#include <algorithm>

namespace qm {
namespace {

// A step without an answer after this time will have none.
constexpr auto PATIENCE = std::chrono::seconds(6);

} // namespace

std::int64_t SentSteps::add(Tile to, Tick now) {
    while (!steps_.empty() && now - steps_.front().sent > PATIENCE) steps_.pop_front();
    steps_.push_back({++last_seq_, to, now});
    return last_seq_;
}

SentSteps::Verdict SentSteps::answer(std::int64_t seq, Tile tile, Tile stands, Tick now) {
    while (!steps_.empty() && now - steps_.front().sent > PATIENCE) steps_.pop_front();
    Verdict verdict;
    Tile expected = stands;
    if (seq > 0) {
        if (seq <= void_up_to_) return verdict;
        std::optional<Step> answered;
        while (!steps_.empty() && steps_.front().seq <= seq) {
            answered = steps_.front();
            steps_.pop_front();
        }
        if (answered && answered->seq == seq) {
            verdict.took = std::max(std::chrono::duration_cast<std::chrono::milliseconds>(now - answered->sent),
                                    std::chrono::milliseconds(1));
            expected = answered->to;
        } else if (!steps_.empty()) {
            return verdict; // forgotten by its age, and he walked on
        }
    } else if (!steps_.empty()) {
        return verdict; // the answers to his steps will tell
    }
    if (tile == expected) return verdict;
    // His later steps began elsewhere. What the server made of them still counts, until he takes a new one.
    steps_.clear();
    if (tile != stands) verdict.correction = tile;
    return verdict;
}

void SentSteps::forget() {
    void_up_to_ = last_seq_;
    steps_.clear();
}

} // namespace qm
