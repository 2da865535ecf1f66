#pragma once

#include <algorithm>

#include "base/numbers.h"
#include "engine/geometry.h"

namespace qm {

// The thumb of a scroll bar along `track`, when so many of `total` rows or pixels are shown from `first` on. Empty when
// all of them are.
Rect scroll_thumb(const Rect& track, int shown, int total, int first);

// Where one is in a list that may be longer than its panel: the chosen row and the first one shown. The list itself
// stays with its owner, who says at each step how long it is now; so a list that shrank never leaves the cursor behind
// its end.
class ListCursor {
public:
    // `rows` fit into the panel.
    void fit(int count, int rows) {
        count_ = std::max(0, count);
        rows_ = std::max(1, rows);
        chosen_ = std::clamp(chosen_, 0, std::max(0, count_ - 1));
        first_ = std::clamp(first_, 0, std::max(0, count_ - rows_));
    }

    int chosen() const { return chosen_; }
    int first() const { return first_; }
    int end() const { return std::min(count_, first_ + rows_); } // one behind the last row shown

    void choose(int row) {
        chosen_ = std::clamp(row, 0, std::max(0, count_ - 1));
        if (chosen_ < first_) first_ = chosen_;
        if (chosen_ >= first_ + rows_) first_ = chosen_ - rows_ + 1;
    }

    // Moves the choice, over either end to the other one.
    void step(int by) {
        if (count_ > 0) choose(floor_mod(chosen_ + by, count_));
    }

    // The wheel moves what is shown and leaves the choice.
    void scroll(int rows) { first_ = std::clamp(first_ + rows, 0, std::max(0, count_ - rows_)); }

    // Where the row stands in a panel of rows of this height; only for rows that are shown.
    Rect place(int row, const Rect& panel, int row_height) const {
        return {panel.x, panel.y + (row - first_) * row_height, panel.w, row_height};
    }
    Rect thumb(const Rect& track) const { return scroll_thumb(track, rows_, count_, first_); }

private:
    int count_ = 0, rows_ = 1, chosen_ = 0, first_ = 0;
};

} // namespace qm
