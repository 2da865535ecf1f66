/*
 * Turns the last picture on the screen into black over a fixed time, either by spinning, blurring
 * and dimming it or by covering it tile by tile. update() sets the progress and draw() paints it;
 * the first draw() before the end also copies the screen, so nothing else may have painted over it
 * by then. The duration must not be zero, since the progress is divided by it.
 */
#include "battle_view/intro.h"

#include <cmath>
#include <numeric>

#include "base/log.h"
#include "base/numbers.h"
#include "engine/image_edit.h"

namespace qm {
namespace {

constexpr int CHECKER_COLS = 10, CHECKER_ROWS = 6;
constexpr double FULL_TURN = 270, LAST_SHARPNESS = 0.1;

// Rounded up, so that the tiles leave no strip open at the right and lower edges: 1285 pixels give
// tiles of 129.
Size tile_on(Size screen) {
    return {(screen.w + CHECKER_COLS - 1) / CHECKER_COLS, (screen.h + CHECKER_ROWS - 1) / CHECKER_ROWS};
}

} // namespace

BattleIntro::BattleIntro(Mode mode, Tick begin, Tick::duration duration, Random& random)
    : mode_(mode), begin_(begin), duration_(duration), tiles_(CHECKER_COLS * CHECKER_ROWS) {
    log_line("[BINTRO] init mode={} duration={}ms", mode == Mode::checker ? "checker" : "blur_spin", duration / 1ms);
    std::iota(tiles_.begin(), tiles_.end(), 0);
    // Shuffles by swaps alone, so each number stays in the list exactly once and no tile is
    // missed.
    for (std::size_t i = tiles_.size() - 1; i > 0; --i) {
        std::swap(tiles_[i], tiles_[std::size_t(random.whole(0, std::int64_t(i)))]);
    }
}

void BattleIntro::update(Tick now, Size) {
    // Looks at the progress of the previous update, before it is renewed. Thus over() turns true
    // one update after the end is reached, which leaves a draw() in between for the black frame.
    over_ = done_ >= 1;
    done_ = bound(std::chrono::duration<double>(now - begin_) / duration_, 0.0, 1.0);
}

void BattleIntro::draw(Canvas& canvas, const Pointer&) {
    if (done_ >= 1) return canvas.clear();
    if (copies_.empty()) {
        copies_.push_back(canvas.read());
        log_line("[BINTRO] capture ok size=({}, {})", copies_.front().width(), copies_.front().height());
        if (mode_ == Mode::checker) {
            const Size tile = tile_on(canvas.size());
            log_line("[BINTRO][checker] tiles={} cols={} rows={} cw={} ch={}", tiles_.size(), CHECKER_COLS,
                     CHECKER_ROWS, tile.w, tile.h);
        }
    }
    mode_ == Mode::checker ? draw_checker(canvas) : draw_blur_spin(canvas);
}

void BattleIntro::draw_blur_spin(Canvas& canvas) {
    const double eased = done_ * done_, sharpness = LAST_SHARPNESS + (1 - LAST_SHARPNESS) * (1 - eased);
    // Sharpness falls from 1 towards 0.1, which means 0 to 3 halvings. At 0.8 of the time it is
    // about 0.42, and the copy halved once is used.
    const auto halvings = std::size_t(std::lround(-std::log2(sharpness)));
    while (copies_.size() <= halvings) copies_.push_back(halved(copies_.back()));
    const auto light = std::uint8_t(255 - int(255 * done_));
    canvas.clear();
    canvas.draw(copies_[halvings], canvas.area(),
                {.tint = {light, light, light}, .smooth = true, .angle = float(FULL_TURN * eased)});
}

void BattleIntro::draw_checker(Canvas& canvas) const {
    canvas.draw(copies_.front(), canvas.area());
    const Size tile = tile_on(canvas.size());
    // The count is rounded down: half the time covers 30 of 60 tiles. Number 23 lies in column 3
    // of row 2, both counted from 0.
    for (const int number : std::span(tiles_).first(std::size_t(double(tiles_.size()) * done_))) {
        canvas.fill({number % CHECKER_COLS * tile.w, number / CHECKER_COLS * tile.h, tile.w, tile.h}, BLACK);
    }
}

} // namespace qm
