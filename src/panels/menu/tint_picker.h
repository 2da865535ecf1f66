#pragma once

#include "app/tint.h"
#include "panels/menu/view.h"
#include "ui/colour_wheel.h"

namespace qm {

// Where the player chooses his tint. Until he confirms it, it is only drawn: nothing holds it that could be saved or
// sent, so every other way out forgets it.
class TintPicker final : public MenuView {
public:
    using MenuView::MenuView;

    void opened() override;
    void closed() override;
    bool handle(const Event& event, const Pointer& pointer) override;
    bool back() override;
    void update(Tick now, const Rect& room) override;
    void draw(Canvas& canvas, const Rect& room, const Pointer& pointer) override;

private:
    enum class Drag { none, wheel, brightness, strength };

    Appearance::Overlay chosen() const;
    void preview();
    bool handle_key(const Event& event);
    void drag_to(Point at);
    void draw_bars(Canvas& canvas) const;
    void draw_figure(Canvas& canvas, const Rect& room) const;

    Hsv colour_;
    int strength_ = CHARACTER_TINT_DEFAULT_ALPHA;
    Drag drag_ = Drag::none;

    ColourWheel wheel_;
    Rect sample_, brightness_bar_, strength_bar_;
};

} // namespace qm
