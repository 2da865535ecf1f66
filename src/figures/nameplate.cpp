#include "figures/nameplate.h"

#include <fmt/format.h>

#include <algorithm>
#include <iterator>
#include <numeric>
#include <span>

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
    Nameplate plate{.name = player.name, .title = listed, .is_player = true, .in_combat = player.in_combat};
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

WrittenPlate::WrittenPlate(Fonts& fonts, const Nameplate& plate, int tile_size) : tile_size_(tile_size) {
    const auto share = [tile_size](double part) { return int(round_even(tile_size * part)); };
    const int base = std::clamp(share(0.42), 12, 30), size = plate.is_player ? base + 2 : base + 1;
    const auto write = [&](std::string_view text, Rgb colour, int font_size, int raised = 0) {
        constexpr Rgb EDGE{0, 0, 0};
        add(fonts.get(font_size).outlined_picture(text, colour, EDGE, 1, false), raised);
    };
    if (plate.level) write(fmt::format("[{}]", *plate.level), level_colour(*plate.level), size);
    if (plate.title == StaffTitle::game_master) write("Game Master", {255, 0, 0}, size + 2, 2);
    if (plate.title == StaffTitle::moderator) write("Moderator", {180, 100, 255}, size + 2, 2);
    write(plate.name.empty() ? "NPC" : plate.name, plate.colour, size);

    gap_ = std::max(1, share(plate.in_combat ? 0.04 : 0.05));
    lift_ = 18 + (plate.title == StaffTitle::none ? 0 : std::max(2, share(0.08)));
    if (!plate.in_combat) return;

    constexpr int PLAYER_FONT = 25;
    combat_label_ = fonts.get(std::max(12, fonts.get(PLAYER_FONT).height() - 2)).picture("IN COMBAT");
    label_room_ = combat_label_.height() + std::max(2, share(0.05));
    width_ = std::max(width_, combat_label_.width());
    lift_ += share(0.12);
}

void WrittenPlate::add(const Image& picture, int raised) {
    lines_[static_cast<std::size_t>(count_++)] = {picture, raised};
    line_height_ = std::max(line_height_, picture.height() - 2);
    width_ = std::max(width_, picture.width() - 2);
}

Rect WrittenPlate::area(Point anchor) const {
    const int height = label_room_ + count_ * line_height_ + (count_ - 1) * gap_;
    return {anchor.x + tile_size_ / 2 - width_ / 2, anchor.y - height - lift_, width_, height};
}

void WrittenPlate::draw(Canvas& canvas, Point anchor) const {
    const Point label{anchor.x + tile_size_ / 2 - combat_label_.width() / 2, area(anchor).y};
    canvas.draw(combat_label_, label + Point{1, 1}, {.tint = {0, 0, 0}});
    canvas.draw(combat_label_, label, {.tint = {255, 80, 80}});

    int y = label.y + label_room_;
    for (const Line& line : std::span(lines_).first(static_cast<std::size_t>(count_))) {
        const int width = std::max(1, line.picture.width() - 2);
        canvas.draw(line.picture, {anchor.x + tile_size_ / 2 - width / 2 - 1, y - 1 - line.raised});
        y += line_height_ + gap_;
    }
}

std::vector<std::optional<int>> keep_apart(std::vector<Rect> plates) {
    constexpr int HIGHEST = 3; // times his plate
    // Plates get their places from the lowest upwards, so that it is always the upper one who gives way.
    std::vector<std::size_t> order(plates.size());
    std::iota(order.begin(), order.end(), std::size_t(0));
    std::stable_sort(order.begin(), order.end(),
                     [&](std::size_t a, std::size_t b) { return plates[a].bottom() > plates[b].bottom(); });

    std::vector<std::optional<int>> raised(plates.size());
    for (std::size_t settled = 0; settled < order.size(); ++settled) {
        Rect& plate = plates[order[settled]];
        const Rect wanted = plate;
        const auto is_near = [&] { return wanted.y - plate.y <= HIGHEST * plate.h; };
        const auto must_pass = [&](std::size_t index) {
            const Rect& other = plates[index];
            if (plate.right() <= other.x || other.right() <= plate.x || plate.bottom() <= other.y) return false;
            const bool stands_lower = other.bottom() + raised[index].value_or(0) > wanted.bottom();
            return stands_lower || plate.y < other.bottom();
        };
        for (std::size_t i = 0; i < settled && is_near();) {
            if (must_pass(order[i])) {
                plate.y = plates[order[i]].y - plate.h;
                i = 0; // there may be one that was passed already
            } else {
                ++i;
            }
        }
        if (is_near()) {
            raised[order[settled]] = wanted.y - plate.y;
        } else {
            plate = wanted;
        }
    }
    return raised;
}

} // namespace qm
