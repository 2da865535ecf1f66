#pragma once

#include <optional>
#include <vector>

#include "characters/trade.h"
#include "figures/actor_look.h"
#include "play/panel.h"
#include "ui/click_areas.h"
#include "ui/held_pace.h"
#include "ui/list_cursor.h"

namespace qm {

// Another hair style or colour, for a flat price. A copy of the player tries them on, so looking changes nothing.
class Barber final : public Panel {
public:
    explicit Barber(Play& play) : Panel(play, "BARBER") {}

    void open();

    Grip grip() const override { return preview_ ? Grip::modal : Grip::closed; }
    bool handle(const Event& event, const Pointer& pointer) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    void back() override;

private:
    struct Target {
        enum Kind { style, colour, close, apply } kind;
        int index = 0;
    };

    const OfferedHair& style() const { return styles_[std::size_t(rows_.chosen())]; }
    Rgb colour() const;
    bool handle_key(const Event& event);
    void press(const Target& target);
    void try_on();
    void apply();

    void draw_header(Canvas& canvas, const Rect& panel) const;
    void draw_choices(Canvas& canvas, const Rect& box, const Pointer& pointer);
    void draw_styles(Canvas& canvas, const Rect& area);
    void draw_preview(Canvas& canvas, const Rect& box) const;
    void draw_buttons(Canvas& canvas, const Rect& box, const Pointer& pointer);

    std::optional<ActorLook> preview_; // while it is open
    std::vector<OfferedHair> styles_;  // never empty then
    ListCursor rows_;
    HeldPace pace_{200ms};
    int swatch_ = 0;
    ClickAreas<Target> areas_;
    Trade result_;
    Tick result_until_;
};

} // namespace qm
