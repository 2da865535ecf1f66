#pragma once

#include <functional>
#include <memory>
#include <type_traits>
#include <utility>

namespace qm {

// Runs what would stop the game: hashing passwords, digests, files. The result comes back as a function on the game's
// thread, so nobody needs a lock.
class Workers {
public:
    using Task = std::function<void()>;
    // `post` hands a function to the game's thread, from any thread.
    Workers(unsigned threads, std::function<void(Task)> post);
    ~Workers();

    void run(Task task);
    std::size_t threads() const;

    // `work` must not touch the game; `done` gets what it returned, on the game's thread. `work` reports failures in
    // its result: an exception that leaves it ends the program.
    template <class Work, class Done>
    void run(Work work, Done done) {
        run(Task([this, work = std::move(work), done = std::move(done)]() mutable {
            auto result = std::make_shared<std::invoke_result_t<Work&>>(work());
            post_([done = std::move(done), result] { done(std::move(*result)); });
        }));
    }

    // Waits until everything that was given has run.
    void finish();

private:
    struct Pool;
    std::unique_ptr<Pool> pool_;
    std::function<void(Task)> post_;
};

} // namespace qm
