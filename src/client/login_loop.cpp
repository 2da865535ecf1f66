/*
 * Leads the player from the login form into the game and back, in coroutines that wait for what
 * the screens answer. login_loop takes turns between log_in and play. play runs the game against
 * the loss of the line, and play_until_logout runs each granted wish against the start of a fight.
 * Whichever side of such a race ends first cancels the other, and both have finished before the
 * code goes on, so `context` and `game` can be passed by reference.
 */
#include "client/login_loop.h"

#include <fmt/format.h>

#include <boost/asio/co_spawn.hpp>
#include <boost/asio/deferred.hpp>
#include <boost/asio/experimental/parallel_group.hpp>

#include "app/fade_screen.h"
#include "app/question_screen.h"
#include "base/log.h"
#include "base/text.h"
#include "client/game.h"
#include "front/class_screen.h"
#include "front/login.h"
#include "play/play.h"

namespace qm {
namespace {

constexpr std::size_t LONGEST_FAREWELL = 120; // what the form has room for

asio::awaitable<void> choose_class(ClientContext& context, Game& game) {
    const std::string current = game.current_class();
    if (!current.empty()) {
        QuestionScreen keep(context, {"Level 10 Class Choice", fmt::format("Keep {} as your class?", current),
                                      "Keep Class", "Choose Another", "Enter or Y: Keep   Esc or N: Choose Another"});
        if (co_await context.screens.ask(keep)) {
            game.adopt(current);
            co_return;
        }
    }
    ClassScreen classes(context, current.empty() ? ClassScreen::LEVEL_10 : ClassScreen::ANOTHER_CLASS);
    const std::optional<std::string> jobclass = co_await context.screens.ask(classes);
    // A screen that is left without a class still ends in adopt(), with an empty name, and the
    // option for a choice ahead is cleared either way.
    game.adopt(jobclass.value_or(""));
}

asio::awaitable<void> mourn(ClientContext& context, Game& game) {
    FadeScreen fade(context.io);
    co_await context.screens.ask(fade);
    // Stands between the two screens: the fight stays in place under the fade, and the death
    // screen opens when it has been closed.
    game.screen().fight().close_defeat();
    DeathScreen death(context);
    co_await context.screens.ask(death);
    game.screen().play().show_party_message("You wake up in the inn, healed, and nothing is lost.");
}

// A wish may be out of date by the time it is heard.
asio::awaitable<void> grant(ClientContext& context, Game& game, GameWish wish) {
    // The game repeats a wish in each frame while its condition holds, so one may be left over
    // after it was granted. It then opens nothing.
    if (wish == GameWish::choose_class && game.chooses_class()) co_await choose_class(context, game);
    if (wish == GameWish::mourn && game.screen().fight().shows_defeat()) co_await mourn(context, game);
}

asio::awaitable<FormStart> play(ClientContext& context) {
    log_line("[SCENE] login success -> WORLD");
    Game game(context);
    // Is declared after `game` and so destroyed before it: the game outlives its place among the
    // screens.
    const Screens::Opened shown = context.screens.open(game);
    // A question that is still open closes when the line is lost.
    const auto [order, failure, ignored, nothing] =
        co_await asio::experimental::make_parallel_group(
            asio::co_spawn(context.io, play_until_logout(context, game), asio::deferred),
            asio::co_spawn(context.io, game.line_lost(), asio::deferred))
            .async_wait(asio::experimental::wait_for_one(), asio::use_awaitable);
    // `order` lists the two by who finished first; 0 is the play, 1 the lost line.
    const bool logs_out = order[0] == 0;
    // If the line was lost first, `failure` merely comes from the cancelling and is dropped.
    if (logs_out && failure) std::rethrow_exception(failure);

    FormStart next;
    if (logs_out) {
        // Needs the line, so it comes before the disconnect below.
        game.report_last();
    } else {
        const std::string farewell(first_characters(context.net.panels().farewell, LONGEST_FAREWELL));
        // An empty farewell means that the server said nothing before the line went, and the form
        // is told that the line was lost.
        next = {.message = farewell, .name = game.player_name(), .line_was_lost = farewell.empty()};
    }
    co_await context.net.disconnect(); // what the server last said is no longer true
    co_return next;
}

} // namespace

asio::awaitable<void> play_until_logout(ClientContext& context, Game& game) {
    while (true) {
        const GameWish wish = co_await game.answer();
        // Leaving isn't raced against a fight. It ends this coroutine, which play() takes for a
        // logout.
        if (wish == GameWish::leave) co_return;
        // The leader asks nobody before he starts a fight: whatever is open then closes.
        const auto [order, failure, ignored] =
            co_await asio::experimental::make_parallel_group(
                asio::co_spawn(context.io, grant(context, game, wish), asio::deferred),
                asio::co_spawn(context.io, game.fight_begun(), asio::deferred))
                .async_wait(asio::experimental::wait_for_one(), asio::use_awaitable);
        // When the fight came first, the failure of the cancelled wish is dropped and the loop
        // waits for the next one.
        if (order[0] == 0 && failure) std::rethrow_exception(failure);
    }
}

asio::awaitable<void> login_loop(ClientContext& context) {
    // Is empty for the first login; afterwards it carries what the last game left, such as the
    // name and the farewell.
    FormStart start;
    while (true) {
        context.audio.play_login_bgm();
        const bool is_in = co_await log_in(context, start);
        // Ends the script, and with it the frame loop that runs it.
        if (!is_in) co_return;
        start = co_await play(context);
    }
}

} // namespace qm
