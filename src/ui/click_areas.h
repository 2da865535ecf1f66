#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "engine/viewport.h"

namespace qm {

// The places on the screen that answer to the pointer, declared while they are drawn: so a button can't be drawn in one
// place and clicked in another. `Target` says what was hit, as an enum, a number or a small struct.
//
//     areas.clear();                                  // at the beginning of a panel's draw
//     areas.add(row, Pick{index});                    // beside the line that draws the row
//     if (auto pick = areas.at(event.at, viewport))   // when the button goes down
template <class Target>
class ClickAreas {
public:
    void clear() { areas_.clear(); }

    // A later area lies on top. `visible` cuts off what is scrolled out of a list.
    void add(const Rect& logical, Target target) {
        if (!logical.empty()) areas_.emplace_back(logical, std::move(target));
    }
    void add(const Rect& logical, const Rect& visible, Target target) { add(logical.cut(visible), std::move(target)); }

    std::optional<Target> at(Point window, const Viewport& viewport) const {
        for (auto area = areas_.rbegin(); area != areas_.rend(); ++area) {
            if (viewport.hits(area->first, window)) return area->second;
        }
        return std::nullopt;
    }

    std::optional<Rect> place_of(const Target& target) const {
        for (const auto& [rect, candidate] : areas_) {
            if (candidate == target) return rect;
        }
        return std::nullopt;
    }

    bool empty() const { return areas_.empty(); }

private:
    std::vector<std::pair<Rect, Target>> areas_;
};

} // namespace qm
