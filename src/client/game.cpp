#include "client/game.h"

#include <algorithm>

#include "app/options.h"
#include "characters/class_choice.h"
#include "characters/snapshot.h"
#include "ui/glass.h"
#include "ui/widgets.h"

namespace qm {

// What a key does on the map. Walking isn't among it: that counts how long a key is held.
const Game::KeyAction Game::KEYS[] = {
    {Key::escape, &Game::leave},          {Key('x'), &Game::leave},
    {Key::space, &Game::interact},        {Key::enter, &Game::interact},
    {Key::keypad_enter, &Game::interact}, {Key('e'), &Game::interact},
    {Key::f3, &Game::toggle_frame_rate},
};

Game::Game(ClientContext& context)
    : Asking(context.io),
      context_(context),
      line_lost_(context.io),
      player_(context.net.roster().local()),
      world_(context.world),
      chat_(context) {
    take_over_options();
    music_ = world_.map().id();
    context_.audio.play_bgm_for_map(music_.text());
}

Game::~Game() { save_options(context_.settings.save_folder, player_->id, context_.options); }

void Game::take_over_options() {
    context_.options = merged_options(*player_, load_options(context_.settings.save_folder, player_->id));
    player_->options = context_.options;
    context_.audio.update_from_options(context_.options);
    context_.net.send(
        {{"type", "player_update"}, {"player_id", player_->id}, {"data", {{"options", context_.options}}}});
}

void Game::handle(const Event& event, const Pointer&) {
    keys_.handle(event);
    if (event.kind != Event::Kind::key_down || event.repeated) return;
    for (const auto& [key, act] : KEYS) {
        if (key == event.key) (this->*act)();
    }
}

void Game::update(Tick now, Size size) {
    if (!context_.net.connected()) line_lost_.put({});
    maybe_select_class_at_level_10(*player_, around());
    if (chooses_class()) give(GameWish::choose_class);
    world_.update(now, size, keys_.direction());
    if (keys_.direction()) heard_.reset();
    keys_.frame_over();
    follow_music(now);
    chat_.update(now);
}

void Game::draw(Canvas& canvas, const Pointer&) {
    world_.draw(canvas);
    chat_.draw(canvas);
    if (heard_) draw_spoken_line(canvas);
}

void Game::draw_spoken_line(Canvas& canvas) const {
    const Font &font = context_.type.text, &small = context_.type.small;
    const int width = std::min(canvas.size().w - 80, 720);
    const std::vector<std::string> lines = wrap_words(font, heard_->text, width - 40);
    const int height = 44 + static_cast<int>(lines.size()) * font.line_step();
    const Rect panel{(canvas.size().w - width) / 2, canvas.size().h - height - 28, width, height};
    draw_dark_panel(canvas, panel);
    canvas.text(small, heard_->name, {panel.x + 20, panel.y + 10}, menu::ACCENT);
    int y = panel.y + 32;
    for (const std::string& line : lines) {
        canvas.text(font, line, {panel.x + 20, y}, front::TITLE);
        y += font.line_step();
    }
}

void Game::follow_music(Tick now) {
    if (music_ == world_.map().id()) return;
    music_ = world_.map().id();
    context_.audio.transition_bgm_for_map(music_.text(), now);
}

void Game::leave() {
    if (heard_) {
        heard_.reset();
    } else {
        give(GameWish::leave);
    }
}

// With whom he faces: a person says something, a door opens or closes.
void Game::interact() {
    if (heard_) return heard_.reset();
    const Meeting met = world_.interact();
    if (const auto* line = std::get_if<SpokenLine>(&met)) heard_ = *line;
}

void Game::toggle_frame_rate() {
    context_.options["Show FPS"] = !bool_or(context_.options, "Show FPS", false);
    player_->options = context_.options;
}

void Game::adopt(const std::string& jobclass) { adopt_class(*player_, jobclass, around()); }

void Game::report_last() {
    json::object data = to_dict(*player_);
    data["player_id"] = player_->id;
    data["progress_only"] = true;
    data["options"] = context_.options;
    context_.net.send({{"type", "player_update"}, {"player_id", player_->id}, {"data", std::move(data)}});
    context_.net.send({{"type", "logout"}});
}

} // namespace qm
