#pragma once

#include <optional>
#include <string>

#include "panels/menu/skills/star_chart.h"
#include "panels/menu/skills/star_details.h"
#include "panels/menu/view.h"

namespace qm {

// The sky of the player's class, in which he buys stars with his skill points. The constellation is kept as long as his
// class is the same, and its chart as long as cursor, pointer and ranks are.
class SkillsView final : public MenuView {
public:
    using MenuView::MenuView;

    void closed() override { hovered_.reset(); }
    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now, const Rect& room) override;
    void draw(Canvas& canvas, const Rect& room, const Pointer& pointer) override;

private:
    bool handle_key(const Event& event);
    bool handle_pointer(const Event& event, const Pointer& pointer);
    std::optional<std::size_t> star_at(const Pointer& pointer) const;
    void select(std::size_t star);
    void spend();

    Rect tree_in(const Rect& room) const;
    Rect below_tree(const Rect& room) const;

    std::optional<std::string> jobclass_; // whose sky it is
    Constellation sky_;
    std::size_t selected_ = 0;
    std::optional<std::size_t> hovered_;
    std::size_t seen_ = 0; // the star that the player has seen selected
    int scroll_ = 0;       // the first line of the description that is shown

    Rect room_, tree_;
    int text_width_ = 0; // below the tree
    // A sky without stars has neither a chart nor details.
    std::optional<StarChart> chart_;
    std::optional<StarDetails> details_;
};

} // namespace qm
