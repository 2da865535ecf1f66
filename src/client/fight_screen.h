#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "base/clock.h"
#include "battle/battle_events.h"
#include "battle/menu.h"
#include "battle_view/battle_view.h"
#include "battle_view/intro.h"
#include "engine/canvas.h"
#include "engine/input.h"
#include "ui/key_latch.h"

namespace qm {

class Play;

// The play screen's second state: it shows the running fight, and hands it the keys. A lost fight stays on the screen
// until it has faded.
class FightScreen final : private BattleEvents {
public:
    // `begins` is called when a fight takes the screen.
    FightScreen(Play& play, std::function<void()> begins);
    ~FightScreen() override;
    FightScreen(const FightScreen&) = delete;
    FightScreen& operator=(const FightScreen&) = delete;

    bool is_shown() const { return battle_ != nullptr; }
    bool shows_defeat() const;
    void close_defeat();

    // Is given every event, also while no fight is shown: a key that was held on the map means nothing here.
    void handle(const Event& event);
    void update(Tick now, Size size);
    void draw(Canvas& canvas, const Pointer& pointer);

private:
    void fight_begins(std::shared_ptr<Battle> battle) override;
    void fight_ends(FightEnd how) override;
    void turn_begins(const std::string& actor_id) override;
    void action_begins(const ActionSight& sight) override { view_.action_begins(sight); }
    void pops_up(const Popup& popup) override { view_.pops_up(popup); }
    void sounds(std::string_view name) override;
    void say_who_reads_on() const;
    void close();
    bool belongs_to_lost_keys(MenuKey key);

    Play& play_;
    const std::function<void()> begins_;
    std::shared_ptr<Battle> battle_;
    BattleView view_;
    std::optional<BattleIntro> intro_; // is shown in place of the view while it lasts
    KeyLatch keys_;
    // The keys that were pressed one after the other without a pause.
    struct Typed {
        Tick last;
        bool only_confirm = true;
        bool lost = false; // some of them came when there was nothing to choose, or for a menu that has closed since
    };
    Typed typed_;
};

} // namespace qm
