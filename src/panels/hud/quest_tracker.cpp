/*
 * Turns the quest log into blocks of finished text and draws them in a panel at the right edge. An
 * update makes the blocks anew when the log's revision or the screen size has changed, and cuts
 * off those that find no room; drawing reads what is left. The panel's rectangle is computed from
 * the blocks each time, so what the layout is told agrees with what is drawn.
 */
#include "panels/hud/quest_tracker.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "model/map_title.h"
#include "net/network_client.h"
#include "play/play.h"
#include "play/quest_rewards.h"
#include "rules/quest_table.h"
#include "ui/glass.h"
#include "world/world.h"

namespace qm {
namespace {

constexpr int TOP = 20, EDGE = 10, HEADER = 28, MARGIN = 12, BLOCK = 64, LINE = 16;

} // namespace

// The first goal is part of BLOCK, so 3 goals take 64 + 2 * 16 = 96, and a quest without goals
// takes 64 as well. The cast comes before the subtraction, since an unsigned 0 - 1 would wrap.
int QuestTracker::Block::height() const { return BLOCK + LINE * std::max(0, static_cast<int>(goals.size()) - 1); }

void QuestTracker::update(Tick) {
    const std::uint32_t revision = play_.net.panels().quests.revision();
    // Nothing is made while hidden. `revision_` begins without a value, so the first update after
    // showing finds a difference in any case.
    if (shown_ && (revision != revision_ || play_.layout.screen != screen_)) {
        revision_ = revision;
        // Must be set before fitting, which reckons the room from `screen_`.
        screen_ = play_.layout.screen;
        make_blocks();
        fit_blocks();
    }
    play_.layout.quests = grip() == Grip::closed ? Rect() : panel();
}

Rect QuestTracker::panel() const {
    // A screen 1280 wide gives a panel of 360 at x = 910; one 300 wide gives 280 at x = 10.
    const int width = bound(screen_.w - 2 * EDGE, 220, 360);
    Rect panel{std::max(EDGE, screen_.w - width - EDGE), TOP, width, HEADER + 2 * MARGIN};
    for (const Block& block : blocks_) panel.h += block.height();
    return panel;
}

void QuestTracker::make_blocks() {
    const QuestLog& log = play_.net.panels().quests;
    blocks_.clear();
    for (const QuestProgress& progress : log.active()) {
        Block block{log.described(progress.quest_id), progress.completed};
        for (const auto& [monster, need] : block.quest.goals) {
            // `block.goals` grows by one each turn, so its size is the index of the present goal.
            // Kills beyond the need are cut: 12 of 10 reads 10/10.
            const std::int64_t have = std::min(need, progress.kills_for(block.goals.size()));
            block.goals.push_back(fmt::format("Kill {}: {}/{}", monster, have, need));
        }
        blocks_.push_back(std::move(block));
    }
    // False sorts before true, so quests that are ready lead, and within each group titles go by
    // the alphabet regardless of case.
    std::ranges::stable_sort(blocks_, {},
                             [](const Block& block) { return std::pair(!block.ready, lower(block.quest.title)); });
}

// The first quest is shown in any case.
void QuestTracker::fit_blocks() {
    // Rounded down to whole blocks: a height of 720 leaves 720 - 64 - 28 = 628, which becomes 576,
    // just enough for nine quests with one goal each.
    const int room = (screen_.h - 2 * (TOP + MARGIN) - HEADER) / BLOCK * BLOCK;
    std::size_t fitting = 0;
    for (int taken = 0; fitting < blocks_.size(); ++fitting) {
        taken += blocks_[fitting].height();
        if (fitting > 0 && taken > room) break;
    }
    left_out_ = blocks_.size() - fitting;
    if (left_out_ == 0) return;
    log_line("[QUEST][TRACKER] truncating {} -> {} to fit screen={}x{} (avail_px={}, block={})", blocks_.size(),
             fitting, screen_.w, screen_.h, room, BLOCK);
    blocks_.resize(fitting);
}

void QuestTracker::draw(Canvas& canvas, const Pointer& pointer) {
    const Font& font = play_.type.menu;
    const Rect panel = this->panel();
    // Near the edge of a map the player himself may stand behind it.
    const std::optional<Rect> player = play_.world.on_screen(play_.player().id, canvas.size());
    const bool see_through = player && !player->cut(panel).empty();
    if (!see_through) draw_glass_panel(canvas, panel, {.header = HEADER, .line = true});
    canvas.outlined_text(font, "Quests", panel.at() + Point{MARGIN, 7}, {255, 235, 180});
    if (left_out_ > 0) {
        canvas.outlined_text(font, fmt::format("+{} more (open Quest Menu)", left_out_),
                             {panel.right() - MARGIN, panel.y + 7}, {200, 200, 200}, Align::right);
    }

    const Block* pointed_at = nullptr;
    int y = panel.y + HEADER + MARGIN - 2;
    for (const Block& block : blocks_) {
        const Rect box{panel.x + MARGIN, y, panel.w - 2 * MARGIN, block.height() - 4};
        draw_block(canvas, block, box, see_through);
        if (pointer.on(box)) pointed_at = &block;
        y += block.height();
    }
    // Waits until the loop is done, or the blocks further down would be painted over the tooltip.
    if (pointed_at) draw_reward_tooltip(canvas, font, pointed_at->quest, pointer);
}

void QuestTracker::draw_block(Canvas& canvas, const Block& block, const Rect& box, bool see_through) const {
    const Font& font = play_.type.menu;
    if (!see_through) canvas.fill(box, block.ready ? Rgba(30, 34, 48) : Rgba(24, 28, 40));
    canvas.frame(box, block.ready ? Rgba(80, 90, 110) : Rgba(60, 70, 90));
    canvas.outlined_text(font, ellipsize(font, block.quest.title, box.w - 16), box.at() + Point{8, 6},
                         block.ready ? Rgba(255, 235, 0) : Rgba(220, 165, 0));
    Point at = box.at() + Point{18, 24};
    for (const std::string& goal : block.goals) {
        canvas.outlined_text(font, goal, at, {200, 220, 255});
        at.y += LINE;
    }
    constexpr Rgb PALE{180, 220, 255};
    if (block.ready) {
        return canvas.outlined_text(play_.type.menu_small,
                                    "Ready to turn in!" + who_waits_for_quests(play_.world.people()), at, PALE);
    }
    const std::string_view map = map_of_quest(block.quest.id);
    if (map.empty()) return canvas.outlined_text(font, "In progress.", at, PALE);
    canvas.outlined_text(play_.type.menu_small, map_directions(map), at, PALE);
}

} // namespace qm
