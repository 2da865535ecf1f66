#pragma once

#include <chrono>
#include <functional>
#include <list>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "characters/surroundings.h"
#include "net/connection.h"
#include "net/packets/progress_report.h"
#include "net/packets/world_events.h"
#include "net/picture/latency.h"
#include "net/picture/server_picture.h"
#include "net/picture/sprite_sheets.h"

namespace qm {

class BattleEvents;
struct Incoming;

// How something that was asked of the server ended.
struct RequestResult {
    enum class Kind {
        done,
        invalid,       // not sent: the player must correct what he typed
        refused,       // the server said no
        no_answer,     // in time
        no_connection, // or lost while waiting
    };
    Kind kind = Kind::done;
    std::string reason; // for the player to read
    // Which version the server wants, when it refuses this one.
    std::string required_version;

    bool ok() const { return kind == Kind::done; }
};

struct Registration {
    std::string username, password;
    std::string jobclass;   // empty: none yet
    std::string hair_style; // empty: the default one
    std::optional<Rgb> hair_color;
};

// What is wrong with a name or password even before the server is asked; empty when nothing is.
std::string fault_in_account(std::string_view username, std::string_view password);

// Where the client's time comes from. A test moves it by hand.
struct ClientClock {
    std::function<Tick()> tick = tick_now;
    std::function<WallTime()> wall = wall_now;
};

// The client's one link with the server, for the whole run: it connects, asks, and keeps the picture of the server's
// world that everything else on the screen reads. What the server says is read by the handlers in packet_handlers.h.
class NetworkClient final : public CharacterLink {
public:
    NetworkClient(asio::io_context& io, NetworkSettings settings, ClientClock clock = {});
    ~NetworkClient() override;

    // --- The line ---

    // Ends an open connection first. The picture of the town stays while the form is open; who is logged in, and all
    // that tells old packets from new ones, starts anew.
    asio::awaitable<RequestResult> connect();
    bool connected() const { return connection_.is_open(); }
    const HostAddress& host() const { return connection_.host(); }
    // Sends what waits, and returns when the server has let go of the player. Forgets the whole picture.
    asio::awaitable<void> disconnect();
    // Ends the connection at once, for the end of the program.
    void close();
    // Once a frame, after the event loop was turned.
    void update();
    Tick now() const { return clock_.tick(); }
    // The time by the server's clock, which names every moment that it tells. This machine's own may be hours off.
    WallTime wall_time() const { return clock_.wall() + server_ahead_; }

    // --- The account. Both check what was typed before they send it, and keep nothing of the password. ---

    // After `login`, `roster().local()` is the player's character.
    asio::awaitable<RequestResult> login(std::string username, std::string password);
    asio::awaitable<RequestResult> register_account(Registration wish);
    bool logged_in() const { return !picture_.roster.local_id().empty(); }

    // --- Sending returns at once. Without a connection, packets are dropped. ---

    void send(json::object packet) override;
    // Sends, and waits for the next packet of the given type. Nothing when the server has been silent for so long, or
    // the line ends. A server that speaks is only busy, and is given 15 seconds. Who waits goes on only after the lines
    // that came with the answer; `at_once` sees it before the next one is read.
    asio::awaitable<std::optional<json::object>> ask(json::object packet, std::string answer_type,
                                                     std::chrono::milliseconds patience = std::chrono::seconds(5),
                                                     std::function<void(const json::object&)> at_once = {});

    // The local player begins a step. The server answers it, and only a difference reaches the world, as `placed`.
    void step(Tile from, Direction way);
    // Whether somebody else leads the local player's party.
    bool follows() const;
    // Whether the local player's own keys move him: not when he follows a leader on a server that moves followers.
    bool steers_himself() const;
    // The local player went through a door or pad: he stands where his `map`, `x` and `y` say, by this client's own
    // doing.
    void report_arrival();
    // The one way in which a panel changes the local player: runs `change`, and reports what is different afterwards.
    // When it throws, he is as he was.
    void change_character(const std::function<void(Player& me)>& change);
    void request_player_list() { send({{"type", "request_player_list"}}); }
    // Asks for the list without the players' looks, for who knows them already.
    void request_places() { send({{"type", "request_player_list"}, {"brief", true}}); }
    void request_quest_list() { send({{"type", "quest_list"}}); }
    // An empty id takes the skin or familiar off. The answer waits in `PanelData::cosmetic_answer`.
    void select_premium_skin(std::string_view skin_id);
    void select_premium_familiar(std::string_view familiar_id);

    // --- Fights ---

    // Asks for a fight of the local player and his party; `WorldEvents` tells what comes of it. A howl calls one of the
    // `reserves`. False for a follower, without enemies, and while a fight is on.
    bool start_encounter(const std::vector<Monster>& enemies, std::vector<Monster> reserves);
    // Whether a fight is on: from the asking, or from the packet that starts one, to its end.
    bool in_fight() const { return picture_.fight.is_on(); }
    // The running fight; nullptr until the server has started it.
    const Battle* battle() const { return picture_.fight.battle.get(); }
    Battle* battle() { return picture_.fight.battle.get(); }
    // `events` is whoever shows the fights. He takes himself out with nullptr.
    void watch_fights(BattleEvents* events);

    // The chance of the fights, and of who is met on the way.
    Random& random() { return random_; }

    // --- The picture ---

    const Roster& roster() const { return picture_.roster; }
    Roster& roster() { return picture_.roster; }
    const Party& party() const { return picture_.party.party(); }
    const WorldMirror& mirror() const { return picture_.world; }
    WorldMirror& mirror() { return picture_.world; }
    PanelData& panels() { return picture_.panels; }
    const SpriteSheets& sprites() const { return sprites_; }
    const Latency& latency() const { return latency_; }

    // The world on the screen, from now on told what happens. It reads what happened before from `mirror` and `roster`.
    // In play it is the player's own; otherwise it stands behind the login form.
    void bind(WorldEvents& world, bool in_play);
    // A world that ends takes itself out; another one that took its place stays.
    void unbind(const WorldEvents& world);

    // --- CharacterLink ---

    bool is_local(const Player& player) const override { return picture_.roster.is_local(player.id); }
    void celebrate_level_up(Player& player, json::object packet) override;

    // --- For test programs ---

    // Handles a packet as if the server had sent it.
    void receive(const json::object& packet);
    // Takes in the character that a "login_result" has brought.
    void enter(const json::object& answer, const std::string& typed_name);
    // Sees every packet that is sent, or would be if there were a connection. Passwords are left out.
    void watch_sending(std::function<void(const json::object& packet)> watcher) { watcher_ = std::move(watcher); }
    // Hears of each packet of this type, after the picture. An empty handler takes the one before away.
    void on(std::string type, std::function<void(const json::object& packet)> handler);
    // Reports progress as the end of a fight does.
    void report_progress(const ReportParts& parts);
    // Makes the fights repeatable.
    void seed(std::uint64_t seed) { random_ = Random(seed); }

private:
    struct Waiting;
    struct LastReport {
        std::string text;
        Tick sent;
    };

    asio::awaitable<RequestResult> try_to_register(Registration wish);
    asio::awaitable<RequestResult> try_to_log_in(std::string username, std::string password);
    void line_lost(const std::string& reason);
    void end_waiting();
    void forget_all();
    void remember_hour();
    void compare_clocks(const json::object& packet);
    bool is_repeated(const json::object& packet);
    RequestResult give_up();
    WorldEvents& stage();
    Incoming incoming(const json::object& packet);

    asio::io_context& io_;
    NetworkSettings settings_;
    ClientClock clock_;
    Connection connection_;
    bool connecting_ = false;
    std::list<std::shared_ptr<Waiting>> waiting_; // the oldest first
    std::optional<LastReport> last_report_;

    Latency latency_;
    SpriteSheets sprites_;
    ServerPicture picture_;
    std::chrono::milliseconds server_ahead_{0};

    WorldEvents* world_ = nullptr;
    bool in_play_ = false;
    BattleEvents* fight_events_ = nullptr;
    Random random_;
    const std::function<void(json::object)> reply_ = [this](json::object packet) { send(std::move(packet)); };
    std::map<std::string, std::function<void(const json::object&)>, std::less<>> handlers_;
    std::function<void(const json::object&)> watcher_;
};

} // namespace qm
