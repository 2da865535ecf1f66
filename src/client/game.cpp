/*
 * Holds the player's world and its screen together from login to logout, and turns what happens
 * there into wishes for the script. update() gives a wish in every frame in which its condition
 * holds, so the same one may come repeatedly and whoever takes it has to check it again. The
 * options begin with the constructor and end with the destructor, and the music follows whatever
 * is on the screen.
 */
#include "client/game.h"

#include "base/log.h"
#include "characters/class_choice.h"
#include "characters/snapshot.h"
#include "client/mobile_profile.h"
#include "play/panel_stack.h"
#include "ui/presses.h"

namespace qm {

// The screen is built from `world_` and from around(), which uses `random_`, so both must stay
// declared before it.
Game::Game(ClientContext& context)
    : Asking(context.io),
      context_(context),
      line_lost_(context.io),
      fight_begun_(context.io),
      player_(context.net.roster().local()),
      world_(parts_for_play(context)),
      screen_(
          context, world_, around(), [this] { give(GameWish::leave); }, [this] { fight_begun_.put({}); }) {
    context_.options.begin();
    if (context_.settings.mobile) begin_mobile_play(context_);
    follow_music(600ms);
}

Game::~Game() { context_.options.end(); }

void Game::handle(const Event& event, const Pointer& pointer) {
    if (newly_pressed(event) == Key::f3) return context_.options.toggle(option::SHOW_FPS);
    screen_.handle(event, pointer);
}

void Game::update(Tick now, Size size) {
    if (!context_.net.connected()) line_lost_.put({});
    // Comes before chooses_class(), so that what it changes in the player counts in this same
    // frame.
    offer_class();
    if (screen_.fight().shows_defeat()) give(GameWish::mourn);
    if (chooses_class()) give(GameWish::choose_class);
    screen_.update(now, size);
    follow_music(450ms);
    context_.options.update(now);
}

void Game::draw(Canvas& canvas, const Pointer& pointer) { screen_.draw(canvas, pointer); }

std::optional<Rect> Game::text_field() const { return screen_.stack().text_field(); }

void Game::follow_music(AudioManager::Duration fade_in) {
    // An empty id stands for the fight. After one, the stored id differs from the map's even if
    // the player hasn't moved, and the map's music starts again.
    const MapId wanted = screen_.fight().is_shown() ? MapId() : world_.map().id();
    if (music_ == wanted) return;
    music_ = wanted;
    if (wanted.empty()) return context_.audio.play_battle_bgm();
    context_.audio.play_bgm_for_map(music_.text(), fade_in);
}

asio::awaitable<void> Game::fight_begun() {
    while (!context_.net.battle()) co_await fight_begun_.take();
}

// His options know whether the choice is still ahead: his line may be lost over the question, and the level may come
// while he is away.
void Game::offer_class() {
    Options& options = context_.options;
    // Is read before the option is set: the update that sets it still passes false below, and the
    // next one passes true.
    const bool is_ahead = options.is_on(option::CLASS_CHOICE_AHEAD);
    if (player_->level < CLASS_CHOICE_LEVEL && !is_ahead) options.set(option::CLASS_CHOICE_AHEAD, true);
    maybe_select_class_at_level_10(*player_, is_ahead);
}

void Game::adopt(const std::string& jobclass) {
    adopt_class(*player_, jobclass, around());
    context_.options.set(option::CLASS_CHOICE_AHEAD, false);
}

void Game::report_last() {
    log_line("[MENU][LOGOUT] Confirmed. Disconnecting...");
    json::object data = to_dict(*player_);
    data["player_id"] = player_->id;
    data["progress_only"] = true;
    data["options"] = context_.options.all();
    // Goes out before the logout message, while the server still counts the player as present.
    context_.net.send({{"type", "player_update"}, {"player_id", player_->id}, {"data", std::move(data)}});
    log_line("[LOGOUT][SYNC] pushed inventory/gold/skill tree before logout");
    context_.net.send({{"type", "logout"}});
}

} // namespace qm
