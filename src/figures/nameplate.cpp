#include "figures/nameplate.h"

#include <fmt/format.h>

#include <algorithm>
#include <iterator>
#include <vector>

#include "base/numbers.h"
#include "base/text.h"

namespace qm {
namespace {

template <std::size_t N>
bool is_one_of(std::string_view word, const std::string_view (&words)[N]) {
    return std::find(std::begin(words), std::end(words), word) != std::end(words);
}

constexpr std::string_view GAME_MASTER_ROLES[] = {"gm", "admin", "game_master", "gamemaster"};
constexpr std::string_view MODERATOR_ROLES[] = {"mod", "moderator"};
constexpr std::string_view ROLES_WITH_PLATE[] = {"barber",     "artisan",    "innkeeper",   "armor_shop",  "blacksmith",
                                                 "questgiver", "shopkeeper", "weapon_shop", "premium_shop"};

Rgb level_colour(std::int64_t level) {
    if (level >= 50) return {255, 0, 0};
    if (level >= 20) return {255, 255, 0};
    return {255, 255, 255};
}

std::string staff_role(const StaffRole& staff) {
    for (const std::string& role : {staff.staff_role, staff.title, staff.chat_tag}) {
        if (const std::string_view text = trim(role); !text.empty()) return lower(text);
    }
    return {};
}

} // namespace

Nameplate nameplate_of(const Player& player, bool is_local, StaffTitle listed) {
    Nameplate plate{.name = player.name, .title = listed, .is_player = true};
    if (!is_local) plate.level = player.level;
    const std::string role = staff_role(player.staff);
    if (player.staff.is_gm || is_one_of(role, GAME_MASTER_ROLES)) {
        plate.title = StaffTitle::game_master;
    } else if (listed == StaffTitle::none && (player.staff.is_mod || is_one_of(role, MODERATOR_ROLES))) {
        plate.title = StaffTitle::moderator;
    }
    return plate;
}

bool role_has_nameplate(std::string_view role) { return is_one_of(lower(role), ROLES_WITH_PLATE); }

int draw_nameplate(Canvas& canvas, Fonts& fonts, const Nameplate& plate, Point anchor, int tile_size, bool compact) {
    const auto share = [tile_size](double part) { return int(round_even(tile_size * part)); };
    const int base = std::clamp(share(0.42), 12, 30), size = plate.is_player ? base + 2 : base + 1;
    constexpr Rgb EDGE{0, 0, 0};

    struct Line {
        Image picture;
        int raised = 0;
    };
    std::vector<Line> lines;
    const auto add = [&](std::string_view text, Rgb colour, int font_size, int raised = 0) {
        lines.push_back({fonts.get(font_size).outlined_picture(text, colour, EDGE, 1, false), raised});
    };
    if (plate.level) add(fmt::format("[{}]", *plate.level), level_colour(*plate.level), size);
    if (plate.title == StaffTitle::game_master) add("Game Master", {255, 0, 0}, size + 2, 2);
    if (plate.title == StaffTitle::moderator) add("Moderator", {180, 100, 255}, size + 2, 2);
    add(plate.name.empty() ? "NPC" : plate.name, {255, 255, 255}, size);

    int line_height = 1;
    for (const Line& line : lines) line_height = std::max(line_height, line.picture.height() - 2);
    const int count = int(lines.size()), gap = std::max(1, share(compact ? 0.04 : 0.05));
    const int lift = 18 + (plate.title == StaffTitle::none ? 0 : std::max(2, share(0.08)));
    const int top = anchor.y - count * line_height - (count - 1) * gap - lift;

    int y = top;
    for (const Line& line : lines) {
        const int width = std::max(1, line.picture.width() - 2);
        canvas.draw(line.picture, {anchor.x + tile_size / 2 - width / 2 - 1, y - 1 - line.raised});
        y += line_height + gap;
    }
    return top;
}

} // namespace qm
