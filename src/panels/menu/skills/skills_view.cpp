#include "panels/menu/skills/skills_view.h"

#include <fmt/format.h>

#include "characters/skill_points.h"
#include "net/network_client.h"
#include "panels/menu/rows.h"
#include "panels/menu/skills/star_drawing.h"
#include "panels/menu/skills/starfield.h"
#include "play/play.h"
#include "ui/presses.h"

namespace qm {
namespace {

constexpr int POINTS_LINE = 22, LINES_A_PAGE = 3, LINES_A_NOTCH = 2;
constexpr Size STAR_TARGET{28, 28};

constexpr std::pair<Key, Spot> ARROWS[] = {
    {Key::left, {-1, 0}}, {Key::right, {1, 0}}, {Key::up, {0, -1}}, {Key::down, {0, 1}}};

} // namespace

// ---- Events ---------------------------------------------------------------------------------------------------------

bool SkillsView::handle(const Event& event, const Pointer& pointer) {
    return chart_ && (handle_key(event) || handle_pointer(event, pointer));
}

bool SkillsView::handle_key(const Event& event) {
    if (confirms(newly_pressed(event))) {
        play_.sound("menu_confirm");
        spend();
        return true;
    }
    const Key key = arrow_key(pressed(event));
    if (const auto* arrow = std::ranges::find(ARROWS, key, &std::pair<Key, Spot>::first); arrow != std::end(ARROWS)) {
        select(star_towards(sky_, selected_, arrow->second));
    } else if (key == Key::home || key == Key::end) {
        select(key == Key::home ? 0 : sky_.stars.size() - 1);
    } else if (key == Key::page_up || key == Key::page_down) {
        scroll_ += key == Key::page_up ? -LINES_A_PAGE : LINES_A_PAGE;
    } else {
        return false;
    }
    play_.sound("menu_move");
    return true;
}

bool SkillsView::handle_pointer(const Event& event, const Pointer& pointer) {
    if (event.kind == Event::Kind::wheel) {
        scroll_ -= event.steps.y * LINES_A_NOTCH;
        return true;
    }
    if (event.kind != Event::Kind::mouse_move && event.kind != Event::Kind::mouse_down) return false;
    hovered_ = star_at(pointer);
    if (!hovered_) return false;
    select(*hovered_);
    if (!is_left_press(event)) return false;
    // A finger's first tap chooses a star, and the second buys it.
    if (seen_ == selected_) spend();
    return true;
}

// Where two targets overlap, the nearer star has it.
std::optional<std::size_t> SkillsView::star_at(const Pointer& pointer) const {
    const auto distance = [&](std::size_t star) {
        const Point way = chart_->stars[star].at - pointer.logical();
        return way.x * way.x + way.y * way.y;
    };
    std::optional<std::size_t> nearest;
    for (std::size_t star = 0; star < chart_->stars.size(); ++star) {
        if (!pointer.on(centred(STAR_TARGET, chart_->stars[star].at))) continue;
        if (!nearest || distance(star) < distance(*nearest)) nearest = star;
    }
    return nearest;
}

void SkillsView::select(std::size_t star) {
    if (std::exchange(selected_, star) != star) scroll_ = 0;
}

void SkillsView::spend() {
    try {
        play_.net.change_character([this](Player& me) {
            const ActionResult result = spend_skill_point(me, sky_.stars[selected_].node.id);
            play_.show_party_message(result.text);
            play_.sound(result.extras.skill_tree ? "menu_confirm" : "menu_cancel");
        });
    } catch (const std::exception& error) {
        play_.show_party_message(fmt::format("Skill tree error: {}", error.what()));
    }
}

// ---- The frame ------------------------------------------------------------------------------------------------------

// The tree leaves room for the star that has the most to say, so its size is the same wherever the cursor is.
Rect SkillsView::tree_in(const Rect& room) const {
    constexpr int LEAST_HEIGHT = 150;
    int details = 0;
    for (Outlook nothing_learned; nothing_learned.selected < sky_.stars.size(); ++nothing_learned.selected) {
        details = std::max(details, StarDetails(sky_, nothing_learned, play_.type, text_width_).least_height());
    }
    const int top = room.y + POINTS_LINE + play_.type.small.line_step() + 8;
    const int wanted = 300 + 34 * std::max(0, static_cast<int>(sky_.branches.size()) - 4);
    return {room.x + 2, top, room.w - 4, bound(room.bottom() - top - details, LEAST_HEIGHT, wanted)};
}

Rect SkillsView::below_tree(const Rect& room) const {
    return {room.x, tree_.bottom(), text_width_, room.bottom() - tree_.bottom()};
}

void SkillsView::update(Tick, const Rect& room) {
    const Player& me = play_.player();
    const bool is_new_sky = jobclass_ != me.jobclass;
    if (is_new_sky) {
        sky_ = constellation_of(me.jobclass);
        jobclass_ = me.jobclass;
        chart_.reset();
        hovered_.reset();
        select(0);
    }
    if (sky_.stars.empty()) return;
    const int text_width = play_.layout.beside_thumb(room.right()) - room.x;
    const bool is_new_width = std::exchange(text_width_, text_width) != text_width;
    if (std::exchange(room_, room) != room || is_new_width || is_new_sky) {
        tree_ = tree_in(room);
        chart_.reset();
    }

    const Outlook outlook{tree_, normalize_tree_ranks(me.skill_tree_ranks), get_skill_points_available(me), selected_,
                          hovered_};
    if (!chart_ || chart_->outlook != outlook) {
        details_.emplace(sky_, outlook, play_.type, text_width_);
        chart_ = chart_of(sky_, outlook, play_.type.small);
    }
    scroll_ = bound(scroll_, 0, details_->last_scroll(below_tree(room).h));
}

void SkillsView::draw(Canvas& canvas, const Rect& room, const Pointer&) {
    const Typefaces& type = play_.type;
    if (!chart_)
        return menu::write(canvas, type.menu, "No skill tree available for this class.", room.at(), menu::PLAIN);

    const std::int64_t points = chart_->outlook.points, total = play_.player().skill_points_total;
    const std::string job = jobclass_->empty() ? "Class" : *jobclass_;
    menu::write(canvas, type.menu, fmt::format("SP: {}/{}", points, std::max(points, total)), room.at(),
                {200, 235, 255});
    menu::write(canvas, type.small, fmt::format("{} Unified Tree ({} lines)", job, sky_.branches.size()),
                {room.x, room.y + POINTS_LINE}, {170, 195, 230});
    draw_starfield(canvas, tree_, job, static_cast<int>(sky_.stars.size()));
    draw_star_chart(canvas, *chart_, type.small, play_.now());
    details_->draw(canvas, below_tree(room), scroll_);
    seen_ = selected_;
}

} // namespace qm
