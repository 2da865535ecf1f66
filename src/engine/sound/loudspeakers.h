#pragma once

#include <functional>
#include <future>
#include <memory>

#include "base/clock.h"
#include "engine/sound/mixer.h"

namespace qm {

// The machine's loudspeakers, which may come late, be taken away and come back. Opening and closing them can take
// seconds, so both happen on a thread of their own, and nobody waits for it.
class Loudspeakers {
public:
    // Called on that thread, again and again as long as it throws.
    using Open = std::function<std::unique_ptr<Mixer>()>;

    // None, for good.
    Loudspeakers() = default;
    explicit Loudspeakers(Open open);
    // One that is there already, and the only one.
    explicit Loudspeakers(std::unique_ptr<Mixer> mixer) : ready_(std::move(mixer)) {}
    ~Loudspeakers();
    Loudspeakers(Loudspeakers&& other) = default;

    // Whether there may be a mixer some day.
    bool may_come() const { return ready_ || worker_; }
    // The mixer, once it is open. Belongs in every frame without one.
    std::unique_ptr<Mixer> look(Tick now);
    void close(std::unique_ptr<Mixer> mixer);

private:
    class Worker;

    std::unique_ptr<Mixer> ready_;
    std::shared_ptr<Worker> worker_; // shared with its thread, which may outlive the game
    std::future<std::unique_ptr<Mixer>> opening_;
    Tick next_try_{};
    bool is_missed_ = false; // the log has the reason
};

} // namespace qm
