#pragma once

#include <vector>

#include "base/random.h"
#include "ui/screens.h"

namespace qm {

// The way from the map into a fight. It takes whatever the screen showed last, and spins it away into the dark or
// covers it with black tiles. The fight runs meanwhile; only its picture waits.
class BattleIntro final : public ModalScreen {
public:
    enum class Mode { blur_spin, checker };

    BattleIntro(Mode mode, Tick begin, Tick::duration duration, Random& random);

    void update(Tick now, Size size) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    // Whether the intro's last frame, which is all black, has had its turn.
    bool over() const { return over_; }

private:
    void draw_blur_spin(Canvas& canvas);
    void draw_checker(Canvas& canvas) const;

    const Mode mode_;
    const Tick begin_;
    const Tick::duration duration_;
    std::vector<int> tiles_;    // in the order in which they fall
    std::vector<Image> copies_; // of the screen, each half as large as the one before: enlarged, they are the blur
    double done_ = 0;           // from 0 to 1
    bool over_ = false;
};

} // namespace qm
