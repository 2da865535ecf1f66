#pragma once

#include <functional>
#include <memory>

#include "base/clock.h"
#include "battle/battle_events.h"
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
    void draw(Canvas& canvas) const;

private:
    void fight_begins(std::shared_ptr<Battle> battle) override;
    void fight_ends(FightEnd how) override;
    void sounds(std::string_view name) override;

    Play& play_;
    const std::function<void()> begins_;
    std::shared_ptr<Battle> battle_;
    KeyLatch keys_;
};

} // namespace qm
