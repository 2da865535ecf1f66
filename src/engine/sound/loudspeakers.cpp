#include "engine/sound/loudspeakers.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <thread>
#include <utility>

#include "base/log.h"

namespace qm {

namespace {

constexpr auto PAUSE = 2s; // between two tries
constexpr auto TIME_AT_THE_END = 500ms;

} // namespace

// Some systems want their devices closed by the thread that opened them, so there is one for all.
class Loudspeakers::Worker {
public:
    using Task = std::packaged_task<std::unique_ptr<Mixer>()>;

    explicit Worker(Open open_mixer) : open(std::move(open_mixer)) {}

    void add(Task task) {
        const std::lock_guard lock(mutex_);
        tasks_.push_back(std::move(task));
        changed_.notify_all();
    }

    void work() {
        std::unique_lock lock(mutex_);
        while (true) {
            changed_.wait(lock, [this] { return closing_ || !tasks_.empty(); });
            if (tasks_.empty()) break;
            Task task = std::move(tasks_.front());
            tasks_.pop_front();
            lock.unlock();
            task();
            task = {}; // closes a mixer that nobody waits for any more
            lock.lock();
        }
        open = nullptr; // with what it keeps
        finished_ = true;
        changed_.notify_all();
    }

    // False when the thread is still busy, which it is for ever with a sound service that hangs.
    bool finish() {
        std::unique_lock lock(mutex_);
        closing_ = true;
        changed_.notify_all();
        return changed_.wait_for(lock, TIME_AT_THE_END, [this] { return finished_; });
    }

    Open open; // for its tasks alone
    std::thread thread;

private:
    std::mutex mutex_;
    std::condition_variable changed_;
    std::deque<Task> tasks_;
    bool closing_ = false, finished_ = false;
};

Loudspeakers::Loudspeakers(Open open) : worker_(std::make_shared<Worker>(std::move(open))) {
    worker_->thread = std::thread([worker = worker_] { worker->work(); });
}

Loudspeakers::~Loudspeakers() {
    if (!worker_) return;
    if (opening_.valid()) {
        worker_->add(Worker::Task([opening = std::move(opening_)]() mutable {
            opening.get().reset();
            return nullptr;
        }));
    }
    if (worker_->finish()) {
        worker_->thread.join();
    } else {
        worker_->thread.detach();
    }
}

std::unique_ptr<Mixer> Loudspeakers::look(Tick now) {
    if (ready_ || !worker_) return std::move(ready_);
    if (!opening_.valid()) {
        if (now < next_try_) return nullptr;
        Worker::Task task([worker = worker_.get()] { return worker->open(); });
        opening_ = task.get_future();
        worker_->add(std::move(task));
    }
    if (opening_.wait_for(0s) != std::future_status::ready) return nullptr;
    next_try_ = now + PAUSE;
    try {
        std::unique_ptr<Mixer> mixer = opening_.get();
        log_line("[AUDIO] mixer initialized: {}", mixer->description());
        is_missed_ = false;
        return mixer;
    } catch (const std::exception& error) {
        if (!std::exchange(is_missed_, true)) log_line("[AUDIO][ERR] mixer.init() failed: {}", error.what());
        return nullptr;
    }
}

void Loudspeakers::close(std::unique_ptr<Mixer> mixer) {
    if (!worker_) return;
    worker_->add(Worker::Task([mixer = std::move(mixer)]() mutable {
        mixer.reset();
        return nullptr;
    }));
}

} // namespace qm
