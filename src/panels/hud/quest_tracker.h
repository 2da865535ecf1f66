#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "play/panel.h"
#include "rules/quests.h"

namespace qm {

// The active quests in the upper right corner, each with its counts and where to go for it. Hidden until the player
// asks for them.
class QuestTracker final : public Panel {
public:
    explicit QuestTracker(Play& play) : Panel(play, "QUEST") {}

    void toggle() { shown_ = !shown_; }

    Grip grip() const override { return shown_ && !blocks_.empty() ? Grip::fixture : Grip::closed; }
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;

private:
    struct Block {
        Quest quest;
        bool ready = false;
        std::vector<std::string> goals;

        int height() const;
    };

    Rect panel() const;
    void make_blocks();
    void fit_blocks();
    void draw_block(Canvas& canvas, const Block& block, const Rect& box, bool see_through) const;

    bool shown_ = false;
    std::vector<Block> blocks_;
    std::size_t left_out_ = 0;
    // What the blocks were made for.
    std::optional<std::uint32_t> revision_;
    Size screen_;
};

} // namespace qm
