#include "server/common/workers.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>
#include <vector>

namespace qm {

struct Workers::Pool {
    std::mutex mutex;
    std::condition_variable work_came, work_done;
    std::deque<Task> tasks;
    std::size_t running = 0;
    bool closing = false;
    std::vector<std::thread> threads;

    void work() {
        std::unique_lock lock(mutex);
        while (true) {
            work_came.wait(lock, [this] { return closing || !tasks.empty(); });
            if (tasks.empty()) return;
            Task task = std::move(tasks.front());
            tasks.pop_front();
            ++running;
            lock.unlock();
            task();
            task = nullptr;
            lock.lock();
            --running;
            if (running == 0 && tasks.empty()) work_done.notify_all();
        }
    }
};

Workers::Workers(unsigned threads, std::function<void(Task)> post)
    : pool_(std::make_unique<Pool>()), post_(std::move(post)) {
    for (unsigned i = 0; i < std::max(threads, 1U); ++i) {
        pool_->threads.emplace_back([pool = pool_.get()] { pool->work(); });
    }
}

Workers::~Workers() {
    {
        const std::lock_guard lock(pool_->mutex);
        pool_->closing = true;
    }
    pool_->work_came.notify_all();
    for (std::thread& thread : pool_->threads) thread.join();
}

void Workers::run(Task task) {
    {
        const std::lock_guard lock(pool_->mutex);
        pool_->tasks.push_back(std::move(task));
    }
    pool_->work_came.notify_one();
}

std::size_t Workers::threads() const { return pool_->threads.size(); }

void Workers::finish() {
    std::unique_lock lock(pool_->mutex);
    pool_->work_done.wait(lock, [this] { return pool_->tasks.empty() && pool_->running == 0; });
}

} // namespace qm
