#pragma once

#include "ui/screens.h"

namespace qm {

struct FadeOptions {
    bool fade_back = false;               // the picture comes back afterwards
    std::chrono::milliseconds hold{0};    // in the dark
    int step = 25;                        // of 255 from one level to the next
    std::chrono::milliseconds delay{210}; // for each level
};

// Darkens whatever the screen shows. The game goes on beneath; only the script that opened it waits, until it is over.
class FadeScreen final : public Asking<bool> {
public:
    explicit FadeScreen(asio::io_context& io, const FadeOptions& options = {});

    void update(Tick now, Size size) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    // For who shows the fade by himself, and doesn't wait for its answer.
    bool over() const { return answered(); }

private:
    const FadeOptions options_;
    const int steps_; // from light to dark
    std::optional<Tick> begin_;
    int darkness_ = 0;
};

} // namespace qm
