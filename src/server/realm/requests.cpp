#include "server/realm/requests.h"

#include <algorithm>

namespace qm {
namespace {

std::string pair(const std::string& from, const std::string& to) { return from + '>' + to; }

} // namespace

std::chrono::seconds Requests::wait(const std::string& from, const std::string& to, Tick now) const {
    const auto until = held_.find(pair(from, to), now);
    return until ? std::max(1s, std::chrono::duration_cast<std::chrono::seconds>(*until - now)) : 0s;
}

void Requests::ask(const std::string& from, const std::string& to, Tick now) {
    open_.insert(pair(from, to));
    held_.put(pair(from, to), now + REPEAT_AFTER, now);
}

bool Requests::is_open(const std::string& from, const std::string& to) const { return open_.contains(pair(from, to)); }

void Requests::settle(const std::string& a, const std::string& b) {
    for (const std::string& request : {pair(a, b), pair(b, a)}) {
        open_.erase(request);
        held_.erase(request);
    }
}

void Requests::decline(const std::string& from, const std::string& to, Tick now) {
    settle(from, to);
    held_.put(pair(from, to), now + REPEAT_AFTER, now);
}

} // namespace qm
