#pragma once

#include <optional>

#include "engine/canvas.h"

namespace qm {

class Play;

// The picture of a game controller with what each of its controls does, and beside it the steps of a quick cast.
class ControllerPanel {
public:
    explicit ControllerPanel(Play& play) : play_(play) {}

    void draw(Canvas& canvas, const Rect& panel);

private:
    const Image& diagram();

    Play& play_;
    std::optional<Image> diagram_; // looked for once; no picture when it is missing
};

} // namespace qm
