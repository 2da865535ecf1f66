#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "app/client_context.h"

namespace qm {

// The four pictures of the update. The script that shows them wakes once in every frame, to see how things stand.
class UpdateScreen final : public ModalScreen {
public:
    // A check that nobody has asked for is mostly over within a few frames. So a `discreet` screen at first shows
    // nothing, and what lies below it stays.
    UpdateScreen(ClientContext& context, bool discreet);

    void show_connecting(const std::string& server);
    void show_asking(const std::string& server);
    void show_offer(const std::string& local, const std::string& remote);
    void show_download(std::int64_t received, std::int64_t total);

    // Whether the player has said yes since the offer has been on the screen.
    bool is_confirmed() const { return confirmed_; }
    asio::awaitable<std::monostate> next_frame() { return frames_.take(); }

    void handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now, Size size) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    std::string question() const override { return picture_.offers ? "offer" : ""; }

private:
    struct Picture {
        std::string title;
        std::vector<std::string> lines;
        std::optional<double> fraction; // of the bar, where there is one
        bool dots = false, offers = false;
    };

    void draw_title(Canvas& canvas, const Rect& panel) const;
    void draw_bar(Canvas& canvas, const Rect& panel) const;

    ClientContext& context_;
    Mailbox<std::monostate> frames_;
    Picture picture_;
    Tick::duration unseen_for_;
    std::optional<Tick> now_;
    bool confirmed_ = false;
};

} // namespace qm
