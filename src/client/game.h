#pragma once

#include <optional>
#include <string>
#include <variant>

#include "app/client_context.h"
#include "base/random.h"
#include "characters/surroundings.h"
#include "client/play_screen.h"

namespace qm {

// What the game asks of the script that runs it.
enum class GameWish { leave, choose_class, mourn };

// The player's character in his world, from login to logout: the lowest screen all the while.
class Game final : public Asking<GameWish> {
public:
    // Somebody must be logged in. Throws MapError or AssetError when there is nothing to stand on.
    explicit Game(ClientContext& context);
    // However the game ends, the options are kept.
    ~Game() override;

    void handle(const Event& event, const Pointer& pointer) override;
    bool use_finger(const Event& event, const Viewport& viewport) override {
        return screen_.use_finger(event, viewport);
    }
    bool has_step_back() const override { return screen_.has_step_back(); }
    void update(Tick now, Size size) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    std::optional<Rect> text_field() const override;
    void let_go() override { screen_.let_go(); }

    PlayScreen& screen() { return screen_; }

    const std::string& player_name() const { return player_->id; }
    // Ends when the line is lost, whatever the game shows meanwhile.
    asio::awaitable<std::monostate> line_lost() { return line_lost_.take(); }
    // Ends when a fight runs, which no question may cover.
    asio::awaitable<void> fight_begun();
    // Whether the player has to choose a class. The question waits until he has left a fight, and finished a line that
    // he writes: its letters are no answer.
    bool chooses_class() const { return player_->class_selecting && !context_.net.in_fight() && !text_field(); }
    // The class that he has now, and the one that he takes.
    const std::string& current_class() const { return player_->jobclass; }
    void adopt(const std::string& jobclass);
    // All that the server must know before the player goes.
    void report_last();

private:
    Surroundings around() { return {random_, &context_.wardrobe, &context_.net}; }
    void follow_music(AudioManager::Duration fade_in);
    void offer_class();

    ClientContext& context_;
    Mailbox<std::monostate> line_lost_, fight_begun_;
    const PlayerPtr player_;
    Random random_;
    World world_;
    PlayScreen screen_;
    MapId music_; // the map whose music plays; none in a fight
};

} // namespace qm
