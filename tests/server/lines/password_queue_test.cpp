#include "server/lines/password_queue.h"

#include <gmock/gmock.h>

#include <mutex>

namespace qm {
namespace {

using testing::AllOf;
using testing::Contains;
using testing::Each;
using testing::SizeIs;
using testing::UnorderedElementsAre;

// The workers of a server with eight cores. A round lasts as long as they take for a password each.
class PasswordQueueTest : public testing::Test {
protected:
    SessionId ask(const std::string& ip, const std::string& who, int doubts = 0) {
        Session session;
        session.id = {++last_, 1};
        session.ip = ip;
        queue_.add(
            session, doubts, now_, [who] { return who; },
            [this](std::string one) { served_.push_back(std::move(one)); });
        return session.id;
    }
    // Who was served in it.
    std::vector<std::string> round() {
        workers_.finish();
        std::vector<std::function<void()>> done;
        {
            const std::lock_guard lock(mutex_);
            done.swap(posted_);
        }
        now_ += 250ms;
        for (const auto& task : done) task();
        return std::exchange(served_, {});
    }

    Tick now_ = Tick(1h);
    std::uint32_t last_ = 0;
    std::mutex mutex_;
    std::vector<std::function<void()>> posted_;
    std::vector<std::string> served_;
    Workers workers_{8, [this](std::function<void()> task) {
                         const std::lock_guard lock(mutex_);
                         posted_.push_back(std::move(task));
                     }};
    PasswordQueue queue_{workers_};
};

TEST_F(PasswordQueueTest, FriendsBehindOneRouterComeInTogether) {
    for (int i = 0; i < 20; ++i) ask("10.0.0.1", "friend");
    for (int i = 0; i < 5; ++i) EXPECT_THAT(round(), SizeIs(4)) << i;
}

TEST_F(PasswordQueueTest, WhoeverGuessesOnAndOnGetsOneAtATime) {
    for (int i = 0; i < 60; ++i) ask("10.0.0.1", "guess");
    for (int i = 0; i < 8; ++i) round();
    for (int i = 0; i < 10; ++i) EXPECT_THAT(round(), SizeIs(1)) << i;
}

TEST_F(PasswordQueueTest, AHundredWhoGuessHoldUpNobodyElse) {
    const auto all_guess = [&](int times) {
        for (int guess = 0; guess < times; ++guess) {
            for (int i = 0; i < 100; ++i) ask("10.0.1." + std::to_string(i), "guess");
        }
    };
    all_guess(40);
    for (int i = 0; i < 30; ++i) round(); // each has had one
    for (const std::size_t at_once : {4U, 2U}) {
        while (round().size() > at_once) continue;
        EXPECT_THAT(round(), AllOf(SizeIs(at_once), Each("guess")));
        ask("10.0.0.1", "Ann");
        EXPECT_THAT(round(), Contains("Ann")) << "there is always a free core for her";
        queue_.let_in("10.0.0.1");
    }
}

TEST_F(PasswordQueueTest, OfOneAddressWhoeverHasntGuessedComesFirstAndNobodyWhoHasLeft) {
    for (int i = 0; i < 40; ++i) ask("10.0.0.1", "guess", 3);
    const SessionId gone = ask("10.0.0.1", "Ben");
    ask("10.0.0.1", "Ann", 1);
    queue_.forget(gone);
    round();
    EXPECT_THAT(round(), UnorderedElementsAre("Ann", "guess", "guess", "guess"));
}

} // namespace
} // namespace qm
