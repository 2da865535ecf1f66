#include "engine/viewport.h"

#include <algorithm>
#include <cmath>

#include "base/text.h"

namespace qm {

ScaleMode parse_scale_mode(std::string_view word) {
    const std::string mode = lower(trim(word));
    const bool stretch = mode == "stretch" || mode == "fill" || mode == "fractional" || mode == "linear";
    return stretch ? ScaleMode::stretch : ScaleMode::whole;
}

Viewport::Viewport(Size window, Size logical, ScaleMode mode)
    : area_{0, 0, std::max(1, window.w), std::max(1, window.h)} {
    if (window.empty() || logical.empty()) return;
    scale_x_ = double(window.w) / logical.w;
    scale_y_ = double(window.h) / logical.h;
    if (mode == ScaleMode::stretch) return;

    const double fit = std::min(scale_x_, scale_y_);
    scale_x_ = scale_y_ = fit >= 1 ? std::floor(fit) : fit;
    const Size shown{int(logical.w * scale_x_), int(logical.h * scale_y_)};
    area_ = {(window.w - shown.w) / 2, (window.h - shown.h) / 2, shown.w, shown.h};
}

Rect Viewport::to_window(const Rect& logical) const {
    return {int(logical.x * scale_x_) + area_.x, int(logical.y * scale_y_) + area_.y, int(logical.w * scale_x_),
            int(logical.h * scale_y_)};
}

Point Viewport::to_logical(Point window) const {
    if (area_.empty()) return window;
    return {int((window.x - area_.x) / scale_x_), int((window.y - area_.y) / scale_y_)};
}

} // namespace qm
