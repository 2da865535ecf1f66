/*
 * Runs clients and their server side by side on the one clock in table().now, which
 * Playground::pass moves on a frame at a time. In each step the server gets its share of time,
 * JSON lines travel between a guest's client and his seat through a BadLine, and then the client's
 * loop has its turn. What a guest does himself goes through the same pass, so the others move on
 * with him. A Client lasts for one log_in, while its seat is exchanged when he comes back on the
 * same client or the server is started anew.
 */
#include "tools/playground.h"

#include <boost/asio/co_spawn.hpp>
#include <boost/asio/detached.hpp>
#include <list>

#include "base/log.h"
#include "base/settings.h"
#include "base/text.h"
#include "characters/snapshot.h"
#include "checkout.h"
#include "client/frame_loop.h"
#include "client/game.h"
#include "client/login_loop.h"
#include "net/bad_line.h"
#include "play/panel_stack.h"
#include "play/play.h"
#include "server/handlers/placing.h"
#include "server/table.h"
#include "tools/kept_log.h"

namespace qm {
namespace {

constexpr auto LOOKS_AROUND = 500ms; // whoever has just come in

ServerSettings server_settings() {
    ServerSettings settings;
    settings.gm_ids = Playground::MASTER;
    return settings;
}

// Behind which they all play: what is counted by address counts them, too.
constexpr const char* ROUTER = "10.0.0.1";

// Named after the guest, so that two guests don't share options and one who logs in again finds
// what his client saved.
fs::path save_folder_of(Table& table, const std::string& name) { return table.folder / "clients" / name; }

// The settings are read from the environment, so it is set up just for that moment. The variables
// set with a last argument of 0 keep a value that the run already has, such as QM_USE_OPENGL=1;
// the other two are forced, since they differ from guest to guest.
ClientSettings client_settings(const fs::path& save_folder, Size phone) {
    setenv("QM_MOBILE_MODE", phone.empty() ? "0" : "1", 1);
    setenv("SDL_VIDEODRIVER", "dummy", 0);
    setenv("QM_USE_OPENGL", "0", 0);
    setenv("QM_SAVE_DIR", save_folder.c_str(), 1);
    ClientSettings settings = ClientSettings::from_environment();
    // The tests that follow, and the programs that they start, have their own.
    for (const char* name : {"QM_MOBILE_MODE", "QM_SAVE_DIR"}) unsetenv(name);
    settings.window.window = phone;
    settings.window.hidden = true;
    settings.window.vsync = false;
    return settings;
}

// Registers the name if the server doesn't know it, then logs in. The answer stays unread on the
// seat, where make_character and Client::begin look for the login_result.
Seat& seat_of(Table& table, const std::string& name) {
    constexpr const char* PASSWORD = Playground::PASSWORD;
    // Only the host can register whom he has listed as staff.
    Seat& seat = table.connect(name == Playground::MASTER ? "127.0.0.1" : ROUTER);
    seat.name = name;
    if (!table.server->accounts.taken(name)) table.sign_up(seat, name, PASSWORD);
    // What the sign-up brought has to go, or Client::begin would pass it to the client as part of
    // the login.
    seat.clear();
    seat.says({{"type", "login"}, {"username", name}, {"password", PASSWORD}, {"version", "9999"}});
    return seat;
}

// Logs in without a client, so that the server makes the character, lets `prepare` change a copy
// of it, and writes that back key by key. He leaves at the end, because log_in comes next under
// the same name.
void make_character(Table& table, const std::string& name, const std::function<void(Player&)>& prepare) {
    Seat& seat = seat_of(table, name);
    Player player = player_from_dict(seat.last("login_result").at("data").at("player").as_object());
    prepare(player);
    PlayerRecord& record = seat.record();
    for (const auto& [key, value] : to_dict(player)) {
        // The place isn't written as plain keys: go_to_map and face set it below.
        const bool is_place = key == "map" || key == "x" || key == "y" || key == "direction" || key == "map_epoch";
        if (!is_place && key != "max_hp" && key != "max_mp") record.set(key, value);
    }
    if (player.options) record.set("options", *player.options);
    table.server->players.go_to_map(record, MapId(player.map).wire_path(), player.x, player.y);
    record.face(static_cast<int>(player.direction));
    seat.leaves();
}

} // namespace

// The order matters: the log is there before the table starts to write, and the guests go first,
// while the seats that they point to still exist. A list, because join hands out references that
// must hold when more guests come.
struct Playground::Parts {
    KeptLog log;
    Table table{server_settings()};
    std::list<Guest> guests;
};

// The game, its screen and its loop are there only between begin and end; the context outlives
// them, so one client can log in several times.
struct Guest::Client {
    Client(Table& table, const std::string& name, Size phone, std::unique_ptr<Mixer> loudspeakers)
        : seat(&seat_of(table, name)),
          context(client_settings(save_folder_of(table, name), phone), Loudspeakers(std::move(loudspeakers)),
                  {[&table] { return table.now.tick; }, [&table] { return table.now.wall; }}) {}

    // Delay and jitter are read anew for each packet, so a test can change them in the middle of
    // play.
    void put(BadLine::Way way, const json::object& packet, const Guest& guest, Tick now) {
        line.delay = guest.delay;
        line.jitter = guest.jitter;
        line.put(way, write_json(packet), now);
    }

    // Takes in what the login has brought, and plays.
    void begin(const std::string& name) {
        for (const json::object& packet : seat->heard()) {
            if (text_or(packet, "type", "") == "login_result") {
                context.net.enter(packet, name);
            } else {
                context.net.receive(packet);
            }
        }
        // Otherwise exchange_lines would put the same packets on the line and the client would get
        // them twice.
        seat->clear();
        game.emplace(context);
        shown.reset(new Screens::Opened(context.screens.open(*game)));
        loop.emplace(context);
        loop->start(play_until_logout(context, *game));
    }
    // Back to the form.
    void end() {
        // Taken down against the order of begin: the loop runs a coroutine that refers to the
        // game, and the screen was opened on it.
        loop.reset();
        shown.reset();
        game.reset();
        // Drops what is still on its way, so that nothing of the old login reaches the new one.
        line = {};
        asio::co_spawn(context.io, context.net.disconnect(), asio::detached);
        // An io_context that has run out of work stays stopped until it is restarted, and poll
        // would return without running the disconnect.
        context.io.restart();
        context.io.poll();
    }

    // Not owned, and a pointer because come_back and kill_server put another seat in its place.
    Seat* seat;
    BadLine line;
    std::vector<json::object> sent;
    ClientContext context;
    std::optional<Game> game;
    std::unique_ptr<Screens::Opened> shown;
    std::optional<FrameLoop> loop;
};

// ---- The ground -----------------------------------------------------------------------------------------------------

Playground::Playground() : parts_(std::make_unique<Parts>()) {
    setenv("QM_ASSET_DIR", QM_SOURCE_DIR "/data", 0);
    // Absolute, because a relative target would be looked up from the folder of the link. The link
    // has to stand before the start below, which needs the data.
    fs::create_directory_symlink(fs::absolute(text_setting("QM_ASSET_DIR", "")), table().folder / "data");
    parts_->log.clear(); // of a first start without the data
    table().start();
}

// The table can still be asked here, since parts_ is destroyed only after this body. A limit with
// less than HONEST left fails the test without stopping it.
Playground::~Playground() {
    if (!is_honest) return;
    EXPECT_THAT(table().left_of_limits(), testing::Each(testing::Pair(testing::_, testing::Ge(Table::HONEST))));
}

Table& Playground::table() { return parts_->table; }
int Playground::logged(std::string_view part) const { return parts_->log.count(part); }
std::vector<std::string> Playground::complaints() { return parts_->log.complaints(); }
std::vector<std::string> Playground::last_logged(std::size_t lines) const { return parts_->log.last(lines); }

// Doesn't log anybody in again, unlike kill_server, so it belongs before the first join.
void Playground::take_over(const fs::path& server) {
    for (const char* part : {"users.json", "players"}) {
        fs::copy(server / part, table().folder / part,
                 fs::copy_options::recursive | fs::copy_options::overwrite_existing);
    }
    table().start();
}

// Only the shut_down sets this apart from kill_server, which does the rest for both.
void Playground::restart_server() {
    table().server->shut_down(table().now);
    kill_server();
}

void Playground::kill_server() {
    table().start();
    // come_back begins by leaving the present seat, so each guest first needs one at the new
    // server.
    for (Guest& guest : parts_->guests) guest.client_->seat = &table().connect(); // the old one is nobody's now
    for (Guest& guest : parts_->guests) guest.come_back();
    pass(5 * frame_);
}

Guest& Playground::join(const std::string& name, const std::function<void(Player&)>& prepare) {
    Guest& guest = parts_->guests.emplace_back(*this, name, prepare);
    pass(LOOKS_AROUND);
    return guest;
}

// The frame is also the step of pass: an hour takes 225000 steps of 16 ms, but 36000 of 100 ms.
void Playground::play_unseen(std::chrono::milliseconds frame) {
    frame_ = frame;
    unseen_ = true;
}

// Cuts the time into frames, the last one shorter if need be: 40 ms become 16, 16 and 8, and only
// the third is drawn. Even a time of zero makes one step, so a call always exchanges lines and
// draws, unless play is unseen.
void Playground::pass(std::chrono::milliseconds time) {
    do {
        table().pass(std::min(time, frame_));
        time -= frame_;
        // Everybody's lines are carried once before anybody's loop runs, and again in the loop
        // below. So what a later guest sends can reach an earlier one in the same step, and his
        // position in the list makes no difference.
        for (Guest& guest : parts_->guests) guest.exchange_lines();
        for (Guest& guest : parts_->guests) {
            guest.exchange_lines();
            ClientContext& context = guest.context();
            const std::vector<Event> events = guest.take_events();
            if (unseen_) {
                guest.client_->loop->update(events);
            } else if (!events.empty() || time <= 0ms) {
                // Input gets a full frame even in the middle of the time.
                guest.client_->loop->frame(events);
            } else {
                guest.client_->loop->turn();
                if (guest.client_->loop->in_background()) continue;
                // No frame is drawn in this step, so the screens are moved on by hand; a client in
                // the background is left out.
                context.screens.update(table().now.tick, context.window.canvas().size());
            }
        }
    } while (time > 0ms);
}

// ---- A guest --------------------------------------------------------------------------------------------------------

Guest::Guest(Playground& ground, const std::string& name, const std::function<void(Player&)>& prepare)
    : ground_(ground), name_(name) {
    // Has to be saved before log_in makes a client on that folder.
    save_options(save_folder_of(ground.table(), name), name, {{option::INTRO_CONTROLS_SEEN, true}});
    if (prepare) make_character(ground.table(), name, prepare);
    log_in();
}

Guest::~Guest() = default;

void Guest::log_in() {
    client_ = std::make_unique<Client>(ground_.table(), name_, ground_.phone_,
                                       ground_.loudspeakers_ ? ground_.loudspeakers_() : nullptr);
    Client& client = *client_;
    // Set before begin, so that the first packets are noted, too. The reference to the client
    // holds, because the client owns the network that keeps this function.
    net().watch_sending([this, &client](const json::object& packet) {
        client.sent.push_back(packet);
        client.put(BadLine::up, packet, *this, ground_.table().now.tick);
    });
    client.begin(name_);
}

void Guest::log_in_again() {
    client_->seat->leaves();
    // The old client goes before log_in makes the new one; the assignment there would let go of it
    // only afterwards, and two would be open on one save folder.
    client_.reset();
    log_in();
    ground_.pass(LOOKS_AROUND);
}

void Guest::log_in_here() {
    if (has_left()) {
        // The farewell has to reach the server before come_back, which empties the line.
        client_->game->report_last();
        do {
            ground_.pass(ground_.frame_);
        } while (!client_->line.is_quiet(BadLine::up)); // the server speaks once a second, and a line may be slower
    }
    come_back();
    ground_.pass(LOOKS_AROUND);
}

// The old seat leaves before seat_of logs in under the same name, and begin then reads the answer
// from the new seat. The context stays, and with it the watcher that log_in set.
void Guest::come_back() {
    client_->seat->leaves();
    client_->end();
    client_->seat = &seat_of(ground_.table(), name_);
    client_->begin(name_);
}

void Guest::hears_nothing_for(std::chrono::milliseconds time) {
    client_->line.cut_until(ground_.table().now.tick + time);
}
bool Guest::line_is_quiet() const { return client_->line.is_quiet(); }
bool Guest::is_thrown_out() const { return client_->seat->closed(); }

// Up before down, so that without a delay the server's answer is at the client in the same call.
// Packets cross as text and are parsed on arrival.
void Guest::exchange_lines() {
    const Tick now = ground_.table().now.tick;
    Client& client = *client_;
    while (const auto text = client.line.take(BadLine::up, now)) client.seat->writes(*text);
    for (const json::object& packet : client.seat->heard()) client.put(BadLine::down, packet, *this, now);
    // What has been put on the line must not be put there again by the next call.
    client.seat->clear();
    while (const auto text = client.line.take(BadLine::down, now)) {
        net().receive(decode_line(*text, BadBytes::replace).packet);
    }
}

void Guest::frame(std::chrono::milliseconds step) { ground_.pass(step); }
void Guest::pass(std::chrono::milliseconds time) { ground_.pass(time); }
void Guest::redraw() { client_->loop->frame(take_events()); }

ClientContext& Guest::context() { return client_->context; }
NetworkClient& Guest::net() { return context().net; }
Play& Guest::play() { return client_->game->screen().play(); }
const Player& Guest::me() { return play().player(); }
Grip Guest::grip() { return client_->game->screen().stack().strongest_grip(); }
bool Guest::sees_fight() { return client_->game->screen().fight().is_shown(); }
bool Guest::has_left() const { return !client_->loop->goes_on(); }
json::object Guest::record() { return parse_json(client_->seat->record().to_text()).as_object(); }

// Sets the facing twice, on the server's record and on the client's own figure, the latter after
// the wait. With a delay of 100 ms and a jitter of 20 the wait is 640 ms, which leaves room for a
// way there and back.
void Guest::go_to(std::string_view map, Tile tile, Direction facing) {
    Table& table = ground_.table();
    PlayerRecord& record = client_->seat->record();
    record.face(static_cast<int>(facing));
    place_by_staff(*table.server, record, MapId(map).wire_path(), tile, table.now);
    ground_.pass(400ms + 2 * (delay + jitter)); // he stands still for a moment after it
    net().roster().local()->direction = facing;
}

// Looks the townsman up in the client's world but tests the tiles on the server's map. Takes the
// first of his sides, down, left, right, up, from which there is a way out, and turns the guest
// towards him. Throws if there is no such person or no such side.
void Guest::stand_before(std::string_view townsman) {
    const std::vector<Townsman>& people = play().world.people().all();
    const auto found =
        std::find_if(people.begin(), people.end(), [&](const auto& one) { return one.name == townsman; });
    if (found == people.end()) throw std::runtime_error(fmt::format("nobody is called {}", townsman));
    const Place place = found->place;
    const MapGround& ground = ground_.table().server->maps.of(place.map.text(), ground_.table().now.tick);
    for (const auto& [side, back] : {std::pair(Direction::down, Direction::up),
                                     {Direction::left, Direction::right},
                                     {Direction::right, Direction::left},
                                     {Direction::up, Direction::down}}) {
        const Tile tile = next_tile(place.tile, side);
        if (ground.has_way_out(tile)) return go_to(place.map.text(), tile, back);
    }
    throw std::runtime_error(fmt::format("nobody gets to {}", townsman));
}

void Guest::talk_to(std::string_view townsman) {
    stand_before(townsman);
    press(Key('e'));
}

void Guest::lead(Guest& follower) {
    sends({{"type", "party_invite"}, {"target", follower.name_}});
    follower.reads(fmt::format("Party invite from {}.", name_));
    follower.press(Key('y'));
}

void Guest::sends(json::object packet) {
    net().send(std::move(packet));
    ground_.pass(2 * ground_.frame_);
}

void Guest::command(std::string_view text) { sends({{"type", "command"}, {"text", text}}); }

// Goes past the line, so neither delay nor cut holds it up.
void Guest::hears(const json::object& packet) {
    net().receive(packet);
    frame();
}

// Takes what it returns out of the list; packets of other types stay for a later call.
std::vector<json::object> Guest::sent(std::string_view type) {
    std::vector<json::object> found;
    std::erase_if(client_->sent, [&](const json::object& packet) {
        if (text_or(packet, "type", "") != type) return false;
        found.push_back(packet);
        return true;
    });
    return found;
}

void Guest::photograph(std::string_view name) {
    const fs::path folder = text_setting("QM_PHOTOGRAPHS", "");
    if (!folder.empty()) write_atomically(folder / fmt::format("{}.png", name), encode_png(picture()));
}

} // namespace qm
