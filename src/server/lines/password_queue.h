#pragma once

#include <string>
#include <vector>

#include "server/common/budget.h"
#include "server/common/workers.h"
#include "server/lines/sessions.h"

namespace qm {

// Whose password is worked out next. Each takes a core for a quarter of a second, so whoever tries many would hold up
// all who come after him. Here he holds up himself: next is always one from the address of which the fewest were in
// vain of late.
class PasswordQueue {
public:
    explicit PasswordQueue(Workers& workers) : workers_(workers) {}

    // `work` and `done` as for `Workers::run`; neither is called when the session closes before its turn. Those who
    // share an address take turns by their `doubts`, the fewest first.
    template <class Work, class Done>
    void add(const Session& session, int doubts, Tick now, Work work, Done done) {
        now_ = now;
        waiting_.push_back({session.id, session.ip, doubts,
                            [this, ip = session.ip, work = std::move(work), done = std::move(done)]() mutable {
                                workers_.run(std::move(work), [this, ip, done = std::move(done)](auto result) {
                                    leave(ip);
                                    done(std::move(result));
                                });
                            }});
        start_next();
    }
    // Drops what waits for a session that closes.
    void forget(SessionId id);
    // The last password from this address wasn't in vain: it has brought somebody into the game.
    void let_in(const std::string& ip) { in_vain_.give_back(ip); }

private:
    struct Waiting {
        SessionId id;
        std::string ip;
        int doubts = 0;
        Workers::Task start;
    };

    // Whether more passwords from this address were in vain than honest people need, however many they are.
    bool is_greedy(const std::string& ip) const { return in_vain_.spent(ip, now_) >= 20; }
    std::vector<Waiting>::iterator next();
    void start_next();
    void leave(const std::string& ip);

    Workers& workers_;
    Budget in_vain_{60, 1min};         // by address
    std::vector<Waiting> waiting_;     // in the order in which they came
    std::vector<std::string> at_work_; // the address of each password that is with the workers
    Tick now_{};                       // when the last password came, which is new enough to compare addresses
};

} // namespace qm
