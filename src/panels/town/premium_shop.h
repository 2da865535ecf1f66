#pragma once

#include <optional>
#include <string>
#include <vector>

#include "play/panel.h"
#include "ui/click_areas.h"
#include "ui/held_pace.h"

namespace qm {

// The gallery of all skins and familiars, a few to a page and each in motion. It only shows: they are chosen in the
// menu.
class PremiumShopMenu final : public Panel {
public:
    explicit PremiumShopMenu(Play& play);

    // The townsman who shows it says his line within the panel, which would cover half of the usual box.
    void open(std::string_view host = {});

    Grip grip() const override { return open_ ? Grip::modal : Grip::closed; }
    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    void back() override;

private:
    struct Offer {
        bool is_skin;
        std::string label, sprite_path;
        std::optional<std::vector<Image>> frames; // looked for when first shown; empty when its sheet is missing
    };
    enum class Button { none, previous, next, close };

    std::vector<Image> frames_of(const Offer& offer) const;
    int page_count() const;
    std::span<Offer> on_page();
    void turn_page(int by);

    void draw_paging(Canvas& canvas, Point right_end, const Pointer& pointer);
    void draw_offer(Canvas& canvas, const Offer& offer, const Rect& row) const;

    std::vector<Offer> offers_;
    bool open_ = false;
    std::string host_;
    int page_ = 0, per_page_ = 1;
    HeldPace pace_{140ms};
    ClickAreas<Button> buttons_;
};

} // namespace qm
