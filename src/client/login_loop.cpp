#include "client/login_loop.h"

#include "client/game.h"
#include "front/class_screen.h"
#include "front/login.h"
#include "front/question_screen.h"

namespace qm {
namespace {

asio::awaitable<void> choose_class(ClientContext& context, Game& game) {
    if (const std::string current = game.current_class(); !current.empty()) {
        QuestionScreen keep(context, {"Level 10 Class Choice", fmt::format("Keep {} as your class?", current),
                                      "Keep Class", "Choose Another"});
        if (co_await context.screens.ask(keep)) {
            game.adopt(current);
            co_return;
        }
    }
    ClassScreen classes(context, ClassScreen::LEVEL_10);
    const std::optional<std::string> jobclass = co_await context.screens.ask(classes);
    game.adopt(jobclass.value_or(""));
}

asio::awaitable<FormStart> play(ClientContext& context) {
    Game game(context);
    const Screens::Opened shown = context.screens.open(game);
    while (context.net.connected()) {
        const GameWish wish = co_await game.answer();
        if (wish == GameWish::choose_class && game.chooses_class()) co_await choose_class(context, game);
        if (wish != GameWish::leave) continue;

        QuestionScreen sure(context, {"Log out", "Leave the game for now?", "Log out", "Keep playing"});
        if (!co_await context.screens.ask(sure)) continue;
        game.report_last();
        co_await context.net.disconnect();
        co_return FormStart();
    }
    FormStart again{"Connection to the server was lost.", game.player_name()};
    co_await context.net.disconnect(); // what the server last said is no longer true
    co_return again;
}

} // namespace

asio::awaitable<void> login_loop(ClientContext& context) {
    FormStart start;
    while (true) {
        context.audio.play_login_bgm();
        co_await log_in(context, start);
        start = co_await play(context);
    }
}

} // namespace qm
