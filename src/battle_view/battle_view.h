#pragma once

#include <memory>
#include <string_view>

#include "base/clock.h"
#include "battle/battle_events.h"
#include "battle_view/circumstances.h"
#include "engine/canvas.h"

namespace qm {

class EffectSheets;
class SheetStore;
class Wardrobe;

namespace battle_view {
class Animations;
class Cast;
class Popups;
} // namespace battle_view

// The picture of a fight. It reads the `Battle` and changes nothing of it: what it is told waits for the next `update`,
// which moves everything, and `draw` only looks. One view shows one fight after the other, and keeps their art.
class BattleView final : public BattleEvents {
public:
    struct Art {
        const Font &font, &panel_font;
        SheetStore& sheets;
        Wardrobe& wardrobe;
        EffectSheets& effects;
    };
    explicit BattleView(const Art& art);
    ~BattleView() override;

    void fight_begins(std::shared_ptr<Battle> battle) override;
    void turn_begins(const std::string& actor_id) override;
    void action_begins(const ActionSight& sight) override;
    void pops_up(const Popup& popup) override;
    // Lets go of the fight. Until then one that has ended is shown as it stands.
    void close();

    // Without a fight, `update` and `draw` do nothing.
    void update(Tick now, Size screen, const battle_view::Circumstances& around = {});
    void draw(Canvas& canvas) const;

    // How things stand since the last update, while there is a fight.
    const battle_view::Cast& cast() const;
    const battle_view::Popups& popups() const;
    const battle_view::Animations& animations() const;

private:
    struct Stock;
    struct Showing;

    const Art art_;
    std::unique_ptr<Stock> stock_;
    std::unique_ptr<Showing> showing_;
};

} // namespace qm
