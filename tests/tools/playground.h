// Whole clients in play and their server, in the game's own town, without a socket or a window. All go by one clock,
// which moves only when the test says so. A test does what a player does, and reads what he reads:
//
//     Playground ground;
//     Guest& ann = ground.join("Ann", [](Player& her) { her.gold = 100; });
//     ann.talk_to("Hesta");
//     ann.click("Yes");
//     ground.pass(2s);
//     EXPECT_TRUE(ann.shows("You feel rested."));
//     EXPECT_EQ(ann.record().at("gold"), 75);
//
// Keys, pointer and eyes are those of hands.h. All that is heavy to compile stands in playground.cpp.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "base/files.h"
#include "characters/player.h"
#include "model/tile.h"
#include "play/panel.h"
#include "tools/hands.h"

namespace qm {

class Guest;
class Mixer;
class NetworkClient;
class Table;

class Playground {
public:
    // Whoever has this name is a game master.
    static constexpr const char* MASTER = "Master";
    // The password of everybody who joins.
    static constexpr const char* PASSWORD = "secret";

    Playground();
    ~Playground();

    // Those who join from now on play in mobile mode, on a screen of so many pixels. With an empty size, on the desktop
    // again.
    void use_phones(Size screen) { phone_ = screen; }
    // Those who join from now on hear the game. Without loudspeakers it is silent.
    void use_loudspeakers(std::function<std::unique_ptr<Mixer>()> made) { loudspeakers_ = std::move(made); }
    // From now on a frame takes so long and isn't drawn, which lets hours pass in minutes. What the guests read and
    // photograph is drawn for them all the same.
    void play_unseen(std::chrono::milliseconds frame);
    // The accounts and characters of a server that has ended, with the folder where it kept them. They join by name.
    void take_over(const fs::path& server);
    // Registers and logs in. `prepare` makes the character that the server has by then. He has seen the first-run
    // sheet, unless the options that `prepare` gives him say otherwise.
    Guest& join(const std::string& name, const std::function<void(Player&)>& prepare = {});
    // Lets time pass for everybody. Only the last frame of it is drawn.
    void pass(std::chrono::milliseconds time);

    // Whether its guests have to leave half of each limit, as honest ones do.
    bool is_honest = true;

    // The server (server/table.h), for the few tests that must look inside.
    Table& table();
    // How many lines of the log, the server's and the clients', had this in them.
    int logged(std::string_view part) const;
    // The lines that tell of something that went wrong, since that was last asked.
    std::vector<std::string> complaints();
    // The end of the log.
    std::vector<std::string> last_logged(std::size_t lines) const;
    // The server saves and ends, and another one starts on its files. Everybody logs in again in the client that he
    // has.
    void restart_server();
    // The server dies without saving anything, and another one starts on its files. Everybody logs in again, as after
    // `restart_server`.
    void kill_server();

private:
    friend class Guest;
    struct Parts;
    std::unique_ptr<Parts> parts_;
    Size phone_;
    std::function<std::unique_ptr<Mixer>()> loudspeakers_;
    std::chrono::milliseconds frame_{16};
    bool unseen_ = false;
};

// One player at his client. His time is everybody's, so without a delay the server's answer to a key or a click is on
// all screens when `press` or `click` returns.
class Guest final : public Hands {
public:
    Guest(Playground& ground, const std::string& name, const std::function<void(Player&)>& prepare);
    ~Guest() override;

    ClientContext& context() override;
    void frame(std::chrono::milliseconds step = 16ms) override;
    void pass(std::chrono::milliseconds time) override;

    NetworkClient& net();
    Play& play();
    const Player& me();
    // The strongest grip of all his panels.
    Grip grip();
    // Whether a fight fills his screen, also one that he has just lost.
    bool sees_fight();
    // Whether he has said yes to leaving the game.
    bool has_left() const;
    // His character as the server has it, with the keys of the snapshot.
    json::object record();

    // The server puts him there, and he turns that way.
    void go_to(std::string_view map, Tile tile, Direction facing = Direction::down);
    // Puts him before a townsman.
    void stand_before(std::string_view townsman);
    // The same, and presses the key that speaks to him.
    void talk_to(std::string_view townsman);
    // He invites the other one, who reads it and accepts.
    void lead(Guest& follower);

    // `sends` is a packet as if from his client, `command` a slash command, `hears` a packet as if from the server.
    void sends(json::object packet);
    void command(std::string_view text);
    void hears(const json::object& packet);
    // The packets of this type that he has sent since the last time that was asked.
    std::vector<json::object> sent(std::string_view type);
    // How long each way of his line takes, and by how much that varies.
    std::chrono::milliseconds delay{0}, jitter{0};
    // Nothing passes either way for so long, and then all of it at once.
    void hears_nothing_for(std::chrono::milliseconds time);
    // Whether nothing is on its way on his line.
    bool line_is_quiet() const;
    // Whether the server has closed his line.
    bool is_thrown_out() const;
    // Cuts his line, and logs in anew with a new client.
    void log_in_again();
    // Cuts his line, and logs in anew in the client that he has, which was back at its form meanwhile. Who has left the
    // game says his farewell.
    void log_in_here();

    // Writes NAME.png into the folder that QM_PHOTOGRAPHS names, and does nothing without it. QM_USE_OPENGL=1 with
    // SDL_VIDEODRIVER=offscreen takes it with OpenGL, where there is only one guest.
    void photograph(std::string_view name);

private:
    friend class Playground;
    struct Client;

    void redraw() override;
    void log_in();
    void come_back();
    void exchange_lines();

    Playground& ground_;
    const std::string name_;
    std::unique_ptr<Client> client_;
};

} // namespace qm
