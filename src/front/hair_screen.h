#pragma once

#include <optional>
#include <vector>

#include "app/client_context.h"
#include "figures/actor_look.h"
#include "front/new_character.h"
#include "ui/click_areas.h"
#include "ui/list_cursor.h"

namespace qm {

// The first step towards a new character: hair style and colour, with the character beside them. Nothing is the answer
// of who would rather not.
class HairScreen final : public Asking<std::optional<HairChoice>> {
public:
    // Opens with what was chosen before, if anything was.
    HairScreen(ClientContext& context, const std::optional<HairChoice>& before);

    void handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now, Size size) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;

private:
    struct Target {
        enum Kind { style, colour, back, next } kind;
        int index = 0;
        bool operator==(const Target&) const = default;
    };
    // A press in the list: a click if it ends where it began, else it pulls the list along.
    struct Pull {
        std::optional<Target> target;
        int from = 0, rows = 0; // pixels of the window, and how far the list has followed
        bool moved = false;
    };

    int columns() const { return styles_.size() > 8 ? 3 : 4; }
    HairChoice choice() const;
    void choose_style(int index);
    void choose_colour(int index);
    void press(const Target& target);
    void handle_key(Key key);
    void pull(const Event& event, const Pointer& pointer);

    void draw_styles(Canvas& canvas, const Rect& area, const Pointer& pointer);
    void draw_colours(Canvas& canvas, const Rect& area, const Pointer& pointer);
    void draw_preview(Canvas& canvas, const Rect& box);

    ClientContext& context_;
    std::vector<OfferedHair> styles_;
    std::vector<ActorLook> looks_; // one for each style
    int style_ = 0, colour_ = 1;
    ListCursor rows_;
    Rect list_;
    ClickAreas<Target> areas_;
    std::optional<Pull> pull_;
    const Tick opened_;
    Tick now_;
};

} // namespace qm
