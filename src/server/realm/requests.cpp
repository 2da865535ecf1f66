#include "server/realm/requests.h"

#include <algorithm>

namespace qm {
namespace {

std::string pair(const std::string& from, const std::string& to) { return from + '>' + to; }

// Whole seconds, and one at least while there is anything left.
std::chrono::seconds until(Tick end, Tick now) {
    return end <= now ? 0s : std::max(1s, std::chrono::duration_cast<std::chrono::seconds>(end - now));
}

} // namespace

std::chrono::seconds Requests::wait(const std::string& from, const std::string& to, Tick now) const {
    const auto times = is_open(from, to) ? asked_.find(pair(from, to), now) : std::nullopt;
    return times ? until(times->back() + REPEAT_AFTER, now) : 0s;
}

std::chrono::seconds Requests::rest(const std::string& from, const std::string& to, Tick now) const {
    const auto times = asked_.find(pair(from, to), now);
    return times && times->size() == MOST ? until(times->front() + WITHIN, now) : 0s;
}

void Requests::ask(const std::string& from, const std::string& to, Tick now) {
    open_.insert(pair(from, to));
    std::vector<Tick> times = asked_.find(pair(from, to), now).value_or(std::vector<Tick>());
    if (times.size() == MOST) times.erase(times.begin());
    times.push_back(now);
    asked_.put(pair(from, to), std::move(times), now);
}

bool Requests::is_open(const std::string& from, const std::string& to) const { return open_.contains(pair(from, to)); }

void Requests::settle(const std::string& a, const std::string& b) {
    for (const std::string& request : {pair(a, b), pair(b, a)}) {
        open_.erase(request);
        asked_.erase(request);
    }
}

void Requests::decline(const std::string& from, const std::string& to) {
    for (const std::string& request : {pair(from, to), pair(to, from)}) open_.erase(request);
}

} // namespace qm
