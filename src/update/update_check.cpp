/*
 * Runs the update as one coroutine: connect, ask for the offered version, decide, let the player
 * confirm, download, and hand over to the new build. Between steps it waits for the screen's next
 * frame and looks again at the state that the line's listeners have filled in meanwhile, `offer_`
 * and `download_`. A listener's `UpdateError` comes back as the line's fault, which the waiting
 * loops turn into an exception again. `run` puts all such errors into the outcome, so its caller
 * gets a text and not an `UpdateError`.
 */
#include "update/update_check.h"

#include "base/log.h"
#include "update/download.h"
#include "update/hand_over.h"
#include "update/update_line.h"
#include "update/update_screen.h"

namespace qm {
namespace {

constexpr std::chrono::seconds CONNECT_TIMEOUT{8}, VERSION_WAIT{10}, SIGN_OF_LIFE{30}, STALL_LIMIT{60};

// The host the game's connection names, or the first of the configured ones while it names none;
// that list must not be empty then.
HostAddress current_host(ClientContext& context) {
    return context.net.host().host.empty() ? context.network.hosts.front() : context.net.host();
}

class UpdateCheck {
public:
    UpdateCheck(ClientContext& context, UpdateWish wish)
        : context_(context),
          forced_(wish == UpdateWish::forced),
          host_(current_host(context)),
          server_(fmt::format("{}:{}", host_.host, host_.port)),
          screen_(context, !forced_),
          line_(context.io, context.network, host_) {}

    asio::awaitable<UpdateOutcome> run() {
        // The name matters: it keeps the returned object alive until the coroutine ends, where a
        // nameless one would be gone after this line.
        const Screens::Opened shown = context_.screens.open(screen_);
        if (!forced_) log_line("[PATCH] Checking {} for updates...", server_);
        UpdateOutcome outcome;
        outcome.failure = co_await connect();
        if (!outcome.failure.empty()) {
            log_line("[PATCH][WARN] Could not contact patch server {}: {}", server_, outcome.failure);
        } else {
            try {
                outcome.ends_program = co_await update();
            } catch (const UpdateError& error) {
                outcome.failure = error.what();
                log_line("[PATCH][ERR] {}", outcome.failure);
            }
        }
        if (!forced_ && !outcome.ends_program) log_line("[PATCH] Update phase complete.");
        co_return outcome;
    }

private:
    Tick now() const { return context_.clock.tick(); }
    const std::string& local() const { return context_.network.version; }

    // Returns why it failed, or nothing.
    asio::awaitable<std::string> connect() {
        screen_.show_connecting(server_);
        const Tick deadline = now() + CONNECT_TIMEOUT;
        while (line_.is_connecting() && now() < deadline) co_await screen_.next_frame();
        // Looked at before the timeout is reported, so an attempt that ends in the last frame
        // still counts. An empty fault means that the line is open.
        if (!line_.is_connecting()) co_return line_.fault();
        co_return fmt::format("Could not reach patch server {} within {}.0s.", server_, CONNECT_TIMEOUT.count());
    }

    // Says whether a new build takes over.
    asio::awaitable<bool> update() {
        co_await ask_for_offer();
        if (!is_wanted()) co_return false;
        // Without it anybody on the way could send a program of his own, and its digest too.
        if (line_.is_open() && !line_.is_encrypted())
            throw UpdateError("No download over a connection without TLS. Aborting.");
        // A forced update was the player's own wish, so it skips the question.
        if (!forced_) {
            screen_.show_offer(local(), offer_->version);
            while (!screen_.is_confirmed()) {
                keep_line();
                co_await screen_.next_frame();
            }
        }
        co_await download();
        // The packets have done their work once the file is saved, so the line ends before the
        // script is started.
        line_.close();
        hand_over(*context_.settings.system, download_->file(), context_.settings.shipped);
        co_return true;
    }

    asio::awaitable<void> ask_for_offer() {
        screen_.show_asking(server_);
        // The first version_info counts, and later ones are ignored. `Offer::read` may throw in
        // here; the line catches that and keeps it as its fault.
        line_.ask({{"type", "version_request"}}, [this](const json::object& packet) {
            if (!offer_ && text_or(packet, "type", "") == "version_info") offer_ = Offer::read(packet);
        });
        const Tick deadline = now() + VERSION_WAIT;
        while (!offer_ && line_.is_open() && now() < deadline) co_await screen_.next_frame();
        // Only a fault throws. If the time runs out or the server hangs up, `offer_` just stays
        // empty, and `is_wanted` decides what that means.
        if (!line_.fault().empty()) throw UpdateError(line_.fault());
    }

    bool is_wanted() {
        if (forced_) {
            if (!offer_) log_line("[PATCH][WARN] version_info missing; repatch will attempt direct download.");
            if (!offer_) offer_ = Offer{local()};
            log_line("[PATCH] Repatch requested; downloading current build (local={}, remote={}).", local(),
                     offer_->version);
            return true;
        }
        if (!offer_) {
            log_line("[PATCH][WARN] Bad version_info from server. Skipping update.");
            return false;
        }
        // Versions are compared as text, for being equal and not for being newer: with "1.9" here,
        // both "1.10" and "1.8" are an update.
        if (offer_->version == local()) {
            log_line("[PATCH] Up-to-date ({}).", local());
            return false;
        }
        log_line("[PATCH] Current={}  Remote={}", local(), offer_->version);
        // On other systems the login tells the player, if the difference matters.
        return can_be_updated(*context_.settings.system);
    }

    // He may think about it for as long as he likes, but the server lets go of strangers who say nothing.
    void keep_line() {
        if (now() - last_sign_ < SIGN_OF_LIFE) return;
        last_sign_ = now();
        // The answer is of no interest. This also replaces the listener for the offer, which has
        // been read by now.
        line_.ask({{"type", "world_time_request"}}, [](const json::object&) {});
    }

    asio::awaitable<void> download() {
        // The build is saved in the program's own folder, where the script of `hand_over` looks
        // for it by its bare name.
        download_.emplace(context_.settings.system->program_file().parent_path(), *offer_);
        // Set before the first packet, or the wait would be measured from the clock's zero.
        last_packet_ = now();
        line_.ask({{"type", "download_request"}, {"file", "QuillMarrowfen.exe"}}, [this](const json::object& packet) {
            // Any packet that gets here renews the time, even one that `take` passes over.
            last_packet_ = now();
            download_->take(packet);
        });
        while (!download_->is_saved()) {
            // The fault goes first: a failure on this side closes the line too, and would
            // otherwise be reported as a lost connection.
            if (!line_.fault().empty()) throw UpdateError(line_.fault());
            if (!line_.is_open()) throw UpdateError("Connection lost during download.");
            if (now() - last_packet_ >= STALL_LIMIT) throw UpdateError("Download stalled (no data).");
            screen_.show_download(download_->received(), download_->total());
            co_await screen_.next_frame();
        }
    }

    ClientContext& context_;
    const bool forced_;
    const HostAddress host_;
    const std::string server_;
    UpdateScreen screen_;
    std::optional<Offer> offer_;
    std::optional<Download> download_;
    Tick last_sign_{}, last_packet_{};
    UpdateLine line_; // last, since its listeners write into the others
};

} // namespace

bool can_be_updated(const System& system) { return system.kind() == System::Kind::windows; }

asio::awaitable<UpdateOutcome> autopatch_before_login(ClientContext& context, UpdateWish wish) {
    // `check` lives in this coroutine's frame, since `run` and the listeners use it across every
    // wait. Returning `check.run()` from a plain function would leave them with a dead object.
    UpdateCheck check(context, wish);
    co_return co_await check.run();
}

} // namespace qm
