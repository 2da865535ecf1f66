#include "play/quest_rewards.h"

#include <fmt/format.h>

#include "base/text.h"
#include "ui/panel_parts.h"
#include "world/townspeople.h"

namespace qm {

std::vector<std::string> quest_reward_lines(const Quest& quest) {
    if (quest.rewards.empty()) return {"No listed rewards"};
    std::vector<std::string> lines;
    for (const auto& [name, amount] : quest.rewards) {
        lines.push_back(fmt::format("{}: {}", upper(name), amount));
    }
    return lines;
}

std::string who_waits_for_quests(const Townspeople& people) {
    const Townsman* giver = people.with_role("questgiver");
    return giver ? fmt::format(" {} waits for you.", giver->name) : "";
}

void draw_reward_tooltip(Canvas& canvas, const Font& font, const Quest& quest, const Pointer& pointer) {
    std::vector<TooltipLine> lines;
    for (std::string& line : quest_reward_lines(quest)) lines.push_back({std::move(line)});
    draw_tooltip(canvas, font, lines, pointer);
}

} // namespace qm
