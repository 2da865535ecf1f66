/*
 * Brings the player from the start of the program to a finished login. It looks for a new build,
 * opens the form before the town, and then deals with one wish of the form at a time. Registering
 * has the character made, sends the account, and goes on into the same enter() as the login
 * button. Failures leave their words on the form and the loop goes round again; it ends with true
 * after a login, and with false when an update ends the program.
 */
#include "front/login.h"

#include "app/remembered_name.h"
#include "base/log.h"
#include "base/text.h"
#include "characters/username.h"
#include "engine/web_link.h"
#include "front/class_screen.h"
#include "front/hair_screen.h"
#include "front/login_form.h"
#include "front/town_view.h"
#include "update/update_check.h"

namespace qm {
namespace {

constexpr std::string_view NO_BUILD_HERE = "There is no new build for this system here. Ask whoever hosts the server.";
constexpr std::size_t LONGEST_FAILURE = 104; // what the form has room for; the words may be the server's

// form_ holds a reference to line_, so line_ must stay declared before it: it is then made earlier
// and destroyed later.
class Entrance {
public:
    Entrance(ClientContext& context, std::string name)
        : context_(context), line_(context), town_(context), form_(context, line_, std::move(name)) {}

    asio::awaitable<bool> run(FormStart start) {
        // The town is opened first, to lie behind the form. Both results are kept in named
        // variables so that they last as long as run does.
        const Screens::Opened behind = context_.screens.open(town_);
        const UpdateOutcome update = co_await autopatch_before_login(context_, UpdateWish::if_different);
        if (update.ends_program) co_return false;

        const Screens::Opened shown = context_.screens.open(form_);
        start.line_was_lost ? form_.tell_of_lost_line() : form_.say(std::move(start.message));
        while (true) {
            const FormWish wish = co_await form_.answer();
            if (wish == FormWish::community) {
                const std::string fault = open_web_link(context_.settings.community_link);
                form_.say(fault.empty() ? "Opening Discord..." : "Discord open failed: " + fault);
                continue;
            }
            // Asked before the update starts, so that a system which can't be updated gets an
            // explanation and no attempt.
            if (wish == FormWish::repatch && !can_be_updated(*context_.settings.system)) {
                form_.say(std::string(NO_BUILD_HERE));
                continue;
            }
            if (wish == FormWish::repatch) {
                const UpdateOutcome repatch = co_await autopatch_before_login(context_, UpdateWish::forced);
                if (repatch.ends_program) co_return false;
                // A forced update that doesn't end the program is told as a failure, whatever its
                // outcome.
                form_.say("Repatch failed: " + std::string(first_characters(repatch.failure, LONGEST_FAILURE)));
                continue;
            }
            const bool is_new = wish == FormWish::sign_up;
            if (is_new && !co_await sign_up()) continue;
            // The source is only a view, kept while enter waits. That works because each one
            // points at a string literal.
            if (co_await enter(is_new ? "Register Auto-Login" : form_.source())) co_return true;
        }
    }

private:
    struct Character {
        HairChoice hair;
        std::string jobclass;
    };

    // Nothing when the player would rather not.
    asio::awaitable<std::optional<Character>> make_character() {
        HairScreen hair_screen(context_, hair_);
        const std::optional<HairChoice> hair = co_await context_.screens.ask(hair_screen);
        std::optional<std::string> jobclass;
        if (hair) {
            // Kept before the class is asked for, so that whoever turns back there finds the same
            // hair next time.
            hair_ = hair;
            ClassScreen class_screen(context_, ClassScreen::NEW_CHARACTER, character_ ? character_->jobclass : "");
            jobclass = co_await context_.screens.ask(class_screen);
        }
        if (jobclass) co_return Character{*hair, *jobclass};
        // Only reached without a class; whether there is hair tells which of the two screens was
        // left.
        log_line("[LOGIN] Character creation cancelled at {} step", hair ? "class" : "hair");
        co_return std::nullopt;
    }

    // Says whether there is a new account.
    asio::awaitable<bool> sign_up() {
        // A copy, made before anything is awaited: the player can go on typing while the request
        // is under way.
        const std::string name(trim(form_.username()));
        std::string fault = fault_in_account(name, form_.password());
        if (fault.empty() && !valid_username(name)) fault = USERNAME_RULE;
        if (!fault.empty()) {
            refuse_registration(std::move(fault));
            co_return false;
        }
        form_.say({});
        // Who was refused has made his character already, and with another name he needs nothing more. Who tries the
        // same name again sees his choices again, since something may be wrong with them.
        if (!character_ || name == refused_name_) character_ = co_await make_character();
        // Turning back on a second visit also loses the earlier character. The hair is still in
        // hair_, but the class is gone.
        if (!character_) {
            form_.say("Character creation cancelled.");
            co_return false;
        }

        form_.wait("Creating your character");
        if (!co_await has_line()) co_return false;
        // These names refer into character_ itself, so it may be reset only after their last use
        // in the log line below.
        const auto& [hair, jobclass] = *character_;
        Registration wish{name, form_.password(), jobclass, hair.style, hair.colour};
        const RequestResult result = co_await context_.net.register_account(std::move(wish));
        if (!result.ok()) {
            refuse_registration(result.reason);
            // Only a refusal counts against the name. If "wren" is refused, "wren2" is sent with
            // the same character, while "wren" again opens the screens. After a lost line the same
            // name is simply sent again.
            if (result.kind == RequestResult::Kind::refused) refused_name_ = name;
            // Comes after the refusal was shown, and replaces its words.
            if (result.kind == RequestResult::Kind::no_connection) form_.tell_of_lost_line();
            co_return false;
        }
        log_line("[LOGIN] Register OK class={} hair={} color=({}, {}, {})", jobclass, hair.style, hair.colour.r,
                 hair.colour.g, hair.colour.b);
        // Otherwise the next registration would take this character without asking.
        character_.reset();
        co_return true;
    }

    void refuse_registration(std::string reason) {
        log_line("[LOGIN] Register failed: {}", reason);
        form_.say(std::move(reason));
    }

    asio::awaitable<bool> enter(std::string_view source) {
        form_.wait("Logging in");
        if (!co_await has_line()) co_return false;
        const std::string name(trim(form_.username()));
        const RequestResult result = co_await context_.net.login(name, form_.password());
        if (!result.ok()) {
            log_line("[LOGIN] Login failed ({}): {}", source, result.reason);
            if (result.kind == RequestResult::Kind::no_connection) {
                form_.tell_of_lost_line();
            } else if (!result.required_version.empty() && !can_be_updated(*context_.settings.system)) {
                form_.say(fmt::format("This game is too old for the server. Get version {} from whoever hosts it.",
                                      result.required_version));
            } else {
                form_.say(result.reason);
            }
            co_return false;
        }
        log_line("[LOGIN] Login OK ({})", source);
        // The name is saved only once the server has accepted it. With the box unticked, nothing
        // is passed in its place.
        remember_name(context_.settings.save_folder, form_.remembers() ? std::optional(name) : std::nullopt);
        co_return true;
    }

    asio::awaitable<bool> has_line() {
        const bool has_line = co_await line_.ready();
        // This also ends the waiting, without which the form would give no further wish.
        if (!has_line) form_.say({}); // the form tells by itself when the server is missing
        co_return has_line;
    }

    ClientContext& context_;
    ServerLine line_;
    TownView town_;
    LoginForm form_;
    std::optional<HairChoice> hair_;     // stays for another try
    std::optional<Character> character_; // the one that he has made, until it is registered
    std::string refused_name_;
};

} // namespace

asio::awaitable<bool> log_in(ClientContext& context, FormStart start) {
    // Only the name is moved out here; the message and the flag are still in start for run. The
    // entrance lives in this coroutine until run is done.
    Entrance entrance(context, std::move(start.name));
    co_return co_await entrance.run(std::move(start));
}

} // namespace qm
