#include "server/lines/password_queue.h"

#include <algorithm>

namespace qm {
namespace {

// Of an address that isn't greedy, so that friends behind one router needn't wait for each other.
constexpr std::ptrdiff_t MOST_AT_ONCE = 4;

} // namespace

void PasswordQueue::forget(SessionId id) {
    std::erase_if(waiting_, [id](const Waiting& one) { return one.id == id; });
}

std::vector<PasswordQueue::Waiting>::iterator PasswordQueue::next() {
    auto best = waiting_.end();
    std::pair<int, int> least;
    for (auto one = waiting_.begin(); one != waiting_.end(); ++one) {
        const int in_vain = in_vain_.spent(one->ip, now_);
        const bool greedy = is_greedy(one->ip);
        // The fewer were in vain, the more workers there are for him: the others, and the game itself, need the rest.
        const std::size_t room = workers_.threads() / (greedy ? 4 : in_vain > 0 ? 2 : 1);
        if (at_work_.size() >= std::max<std::size_t>(room, 1)) continue;
        if (std::count(at_work_.begin(), at_work_.end(), one->ip) >= (greedy ? 1 : MOST_AT_ONCE)) continue;
        const std::pair rank(in_vain, one->doubts);
        if (best == waiting_.end() || rank < least) {
            best = one;
            least = rank;
        }
    }
    return best;
}

void PasswordQueue::start_next() {
    while (at_work_.size() < workers_.threads()) {
        const auto one = next();
        if (one == waiting_.end()) return;
        const Waiting chosen = std::move(*one);
        waiting_.erase(one);
        in_vain_.spend(chosen.ip, now_);
        at_work_.push_back(chosen.ip);
        chosen.start();
    }
}

void PasswordQueue::leave(const std::string& ip) {
    at_work_.erase(std::find(at_work_.begin(), at_work_.end(), ip));
    start_next();
}

} // namespace qm
