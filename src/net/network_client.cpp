#include "net/network_client.h"

#include <algorithm>
#include <boost/asio/as_tuple.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/asio/use_awaitable.hpp>
#include <cmath>

#include "base/log.h"
#include "base/text.h"
#include "battle/battle.h"
#include "characters/class_choice.h"
#include "characters/snapshot.h"
#include "characters/username.h"
#include "model/job_class.h"
#include "net/login_keys.h"
#include "net/packets/fight_packets.h"
#include "net/picture/clock_memory.h"

namespace qm {
namespace {

using Kind = RequestResult::Kind;

constexpr auto PATIENCE_AT_THE_FORM = std::chrono::seconds(5);
constexpr auto LONGEST_WAIT = std::chrono::seconds(15);

RequestResult failed(Kind kind, std::string reason) { return {kind, std::move(reason), {}}; }
RequestResult lost() { return failed(Kind::no_connection, "Connection to the server was lost."); }
RequestResult unanswered() { return failed(Kind::no_answer, "No response from server."); }

std::size_t characters_in(std::string_view text) {
    std::size_t count = 0;
    for (std::size_t place = 0; place < text.size(); ++count) next_character(text, place);
    return count;
}

// What came of asking at the form goes into the log, without the password.
RequestResult logged(std::string_view deed, std::string_view user, RequestResult result) {
    switch (result.kind) {
        case Kind::done:
            log_line("[AUTH][CLIENT][{}][OK] user='{}'", deed, user);
            break;
        case Kind::invalid:
            log_line("[AUTH][CLIENT][{}][REJECT] user='{}' -> {}", deed, user, result.reason);
            break;
        case Kind::refused:
            log_line("[AUTH][CLIENT][{}][FAIL] user='{}' reason='{}'", deed, user, result.reason);
            break;
        case Kind::no_answer:
            log_line("[AUTH][CLIENT][{}][TIMEOUT] no response from server", deed);
            break;
        case Kind::no_connection:
            break; // which the log has already
    }
    return result;
}

std::string reason_in(const json::object& answer, std::string_view fallback) {
    const json::object* data = find_object(answer, "data");
    const std::string reason = data ? text_or(*data, "reason", "") : "";
    return reason.empty() ? std::string(fallback) : reason;
}

// Stands in while no world is there: everybody is where the server last said.
class Nowhere final : public WorldEvents {
public:
    void walk(const PlayerPtr& player, const WalkedStep& step) override {
        player->x = step.to.x;
        player->y = step.to.y;
        player->direction = step.facing;
    }
    void placed(const PlayerPtr&) override {}
    bool travel(const Place&, Arrival) override { return true; }
};

Nowhere& nowhere() {
    static Nowhere world;
    return world;
}

} // namespace

std::string fault_in_account(std::string_view username, std::string_view password) {
    if (username.empty() || password.empty()) return "Username and password are required.";
    if (characters_in(username) < SHORTEST_NAME) return "Username must be at least 3 characters.";
    if (characters_in(password) < SHORTEST_PASSWORD) return "Password must be at least 4 characters.";
    return {};
}

// A request that waits for a packet.
struct NetworkClient::Waiting {
    Waiting(asio::io_context& io, std::string type) : answer_type(std::move(type)), alarm(io) {}

    std::string answer_type;
    std::function<void(const json::object&)> at_once;
    std::optional<json::object> answer;
    asio::steady_timer alarm; // cancelled when the waiting is over
};

NetworkClient::NetworkClient(asio::io_context& io, NetworkSettings settings, ClientClock clock)
    : io_(io),
      settings_(std::move(settings)),
      clock_(std::move(clock)),
      connection_(io, {[this](const json::object& packet) { receive(packet); },
                       [this](const std::string& reason) { line_lost(reason); }}),
      latency_(settings_.latency),
      sprites_(settings_.save_folder.empty() ? fs::path() : settings_.save_folder / "psprites") {
    log_line("[NET][INIT] server_drives_followers={}", settings_.server_drives_followers);
    if (const auto hour = remembered_clock(settings_.save_folder, clock_.tick(), clock_.wall())) {
        picture_.world.start_with(*hour);
    }
}

NetworkClient::~NetworkClient() { close(); }

// ---- The line -------------------------------------------------------------------------------------------------------

asio::awaitable<RequestResult> NetworkClient::connect() {
    if (connecting_) co_return failed(Kind::no_connection, "Still connecting.");
    connecting_ = true;
    if (connected()) {
        co_await disconnect();
    } else if (logged_in()) {
        forget_all();
    }
    std::string fault;
    try {
        fault = co_await connection_.open(settings_);
    } catch (const std::exception& error) { // the machine may have no thread left at this moment
        fault = error.what();
    }
    connecting_ = false;
    if (!fault.empty()) co_return failed(Kind::no_connection, fault);
    picture_.start_anew();
    last_report_.reset();
    log_line("[NET] connected to {}:{}", host().host, host().port);
    log_line("{}",
             connection_.is_encrypted() ? "[TLS] enabled ca=" + settings_.trusted() : "[TLS] disabled (plain TCP)");
    co_return RequestResult();
}

asio::awaitable<void> NetworkClient::disconnect() {
    end_waiting();
    co_await connection_.finish();
    forget_all(); // only now: the game is on the screen until then
}

void NetworkClient::close() {
    end_waiting();
    remember_hour();
    connection_.close();
}

void NetworkClient::line_lost(const std::string& reason) {
    log_line("[NET] connection lost: {}", reason);
    latency_.stop();
    picture_.fight = {};
    end_waiting();
}

void NetworkClient::end_waiting() {
    for (const auto& request : waiting_) request->alarm.cancel();
}

void NetworkClient::remember_hour() {
    if (const auto& hour = picture_.world.clock())
        remember_clock(settings_.save_folder, *hour, clock_.tick(), clock_.wall());
}

// What he sends is stamped by this clock too. So the server, which measures the line by the stamps of the pings, finds
// the whole way there and back, and not by how much two clocks differ.
void NetworkClient::compare_clocks(const json::object& packet) {
    constexpr double A_MILLENNIUM_S = 3.2e10;
    constexpr std::chrono::milliseconds A_FRAME_OR_TWO = 50ms, WORTH_A_LINE = 3s;
    const double told = real_or(packet, "server_ts", 0);
    if (!(told > 0 && told < A_MILLENNIUM_S)) return;
    const std::chrono::milliseconds error(std::llround(told * 1'000) - to_epoch_ms(wall_time()));
    if (std::chrono::abs(error) < A_FRAME_OR_TWO) return;
    server_ahead_ += error;
    if (std::chrono::abs(error) < WORTH_A_LINE) return;
    log_line("[TIME] the server's clock is {} s ahead of this machine's",
             std::chrono::duration_cast<std::chrono::seconds>(server_ahead_).count());
}

// The hour and the weather stay: the town behind the form shows them until the server speaks again.
void NetworkClient::forget_all() {
    remember_hour();
    latency_.stop();
    last_report_.reset();
    ServerPicture fresh;
    fresh.world.start_like(picture_.world);
    picture_ = std::move(fresh);
}

void NetworkClient::update() {
    if (in_fight()) guarded("[BATTLE][ERR]", [&] { update_fight(incoming({})); });
    if (!connected()) return;
    if (connection_.silence() > settings_.longest_silence) {
        connection_.close();
        return line_lost("the server has fallen silent");
    }
    if (auto ping = latency_.next_ping(clock_.tick(), wall_time())) send(std::move(*ping));
}

// ---- Sending --------------------------------------------------------------------------------------------------------

void NetworkClient::send(json::object packet) {
    if (json::value* data = packet.if_contains("data"); data && text_or(packet, "type", "") == "player_update") {
        if (data->is_object()) data->get_object()["changes_seen"] = picture_.changes_seen;
    }
    if (is_repeated(packet)) return;
    if (!connection_.send(packet)) {
        log_line("[NET][SEND][DROP] writer closed/none for pkt_type={}", text_or(packet, "type", ""));
    }
    if (!watcher_) return;
    for (const char* secret : {"password", "login_key"}) packet.erase(secret);
    watcher_(packet);
}

// Several parts of the client may report the same change.
bool NetworkClient::is_repeated(const json::object& packet) {
    const json::object* data = find_object(packet, "data");
    if (!data || text_or(packet, "type", "") != "player_update" || !bool_or(*data, "progress_only", false))
        return false;
    LastReport report{write_json(packet), clock_.tick()};
    if (last_report_ && last_report_->text == report.text &&
        report.sent - last_report_->sent <= settings_.repeat_window) {
        return true;
    }
    last_report_ = std::move(report);
    return false;
}

asio::awaitable<std::optional<json::object>> NetworkClient::ask(json::object packet, std::string answer_type,
                                                                std::chrono::milliseconds patience,
                                                                std::function<void(const json::object&)> at_once) {
    if (!connected()) co_return std::nullopt;
    const auto request = std::make_shared<Waiting>(io_, answer_type);
    request->at_once = std::move(at_once);
    waiting_.push_back(request);
    send(std::move(packet));
    const Tick asked = tick_now();
    while (!request->answer && connected()) {
        const Tick heard = std::max(asked, tick_now() - connection_.silence());
        const Tick end = std::min(heard + patience, asked + LONGEST_WAIT);
        if (end <= tick_now()) break;
        request->alarm.expires_at(end);
        co_await request->alarm.async_wait(asio::as_tuple(asio::use_awaitable));
    }
    waiting_.remove(request);
    if (!request->answer && connected()) log_line("[TIMEOUT] Waiting for {}", answer_type);
    co_return std::move(request->answer);
}

void NetworkClient::step(Tile from, Direction way) {
    const PlayerPtr player = picture_.roster.local();
    if (!player || !steers_himself()) return;
    const Tile to = next_tile(from, way);
    json::object packet{{"type", "move"},
                        {"dx", to.x - from.x},
                        {"dy", to.y - from.y},
                        {"seq", picture_.steps.add(to, clock_.tick())},
                        {"map_epoch", picture_.roster.epoch(player->id)},
                        {"x", from.x},
                        {"y", from.y}};
    if (!player->map.empty()) packet["map"] = MapId(player->map).wire_path();
    send(std::move(packet));
}

bool NetworkClient::follows() const {
    if (party().members().size() <= 1) return false;
    const PlayerPtr player = picture_.roster.local();
    return player && !party().is_leader(*player);
}

bool NetworkClient::steers_himself() const {
    const PlayerPtr player = picture_.roster.local();
    return !settings_.server_drives_followers || !player || !party().is_member(player) || party().is_leader(*player);
}

void NetworkClient::report_arrival() { qm::report_arrival(incoming({})); }

void NetworkClient::report_progress(const ReportParts& parts) { qm::report_progress(incoming({}), parts); }

bool NetworkClient::start_encounter(const std::vector<Monster>& enemies, std::vector<Monster> reserves) {
    return ask_for_fight(incoming({}), enemies, std::move(reserves));
}

void NetworkClient::watch_fights(BattleEvents* events) {
    fight_events_ = events;
    if (const std::shared_ptr<Battle> battle = picture_.fight.battle) {
        if (events) events->fight_begins(battle);
        battle->tell(events);
    }
}

void NetworkClient::change_character(const std::function<void(Player&)>& change) {
    const PlayerPtr player = picture_.roster.local();
    if (!player) return;
    const Player before = *player;
    try {
        change(*player);
    } catch (...) {
        *player = before;
        throw;
    }
    json::object data = changed_data(before, *player, picture_.roster.epoch(player->id));
    if (data.empty()) return;
    last_report_.reset(); // it is news, whatever it looks like
    send({{"type", "player_update"}, {"player_id", player->id}, {"data", std::move(data)}});
}

void NetworkClient::select_premium_skin(std::string_view skin_id) {
    send({{"type", "shop_select_premium_skin"}, {"player_id", roster().local_id()}, {"skin_id", skin_id}});
}

void NetworkClient::select_premium_familiar(std::string_view familiar_id) {
    send({{"type", "shop_select_premium_familiar"}, {"player_id", roster().local_id()}, {"familiar_id", familiar_id}});
}

// ---- The account ----------------------------------------------------------------------------------------------------

asio::awaitable<RequestResult> NetworkClient::register_account(Registration wish) {
    const std::string name(trim(wish.username));
    co_return logged("REGISTER", name, co_await try_to_register(std::move(wish)));
}

asio::awaitable<RequestResult> NetworkClient::login(std::string username, std::string password) {
    const std::string name(trim(username));
    co_return logged("LOGIN", name, co_await try_to_log_in(name, std::move(password)));
}

asio::awaitable<RequestResult> NetworkClient::try_to_register(Registration wish) {
    wish.username = std::string(trim(wish.username));
    if (std::string fault = fault_in_account(wish.username, wish.password); !fault.empty()) {
        co_return failed(Kind::invalid, std::move(fault));
    }
    const std::string jobclass = canon_jobclass_name(wish.jobclass);
    if (!jobclass.empty() &&
        std::find(OFFERED_CLASSES.begin(), OFFERED_CLASSES.end(), jobclass) == OFFERED_CLASSES.end()) {
        co_return failed(Kind::invalid, "Invalid class selection.");
    }
    if (!connected()) co_return lost();

    json::object packet{{"type", "register"}, {"username", wish.username}, {"password", std::move(wish.password)}};
    const std::string hair = lower(trim(wish.hair_style));
    if (!jobclass.empty()) packet["jobclass"] = jobclass;
    if (!hair.empty()) packet["hair_style"] = hair;
    if (wish.hair_color) packet["hair_color"] = to_json(wish.hair_color);
    const auto answer = co_await ask(std::move(packet), "register_result", PATIENCE_AT_THE_FORM);
    if (!answer) co_return give_up();
    if (bool_or(*answer, "success", false)) co_return RequestResult();
    co_return failed(Kind::refused, reason_in(*answer, "Registration failed"));
}

asio::awaitable<RequestResult> NetworkClient::try_to_log_in(std::string username, std::string password) {
    if (std::string fault = fault_in_account(username, password); !fault.empty()) {
        co_return failed(Kind::invalid, std::move(fault));
    }
    if (!connected()) co_return lost();

    json::object packet{
        {"type", "login"}, {"username", username}, {"password", std::move(password)}, {"version", settings_.version}};
    const std::string key = login_key(settings_.save_folder, host(), username);
    if (!key.empty()) packet["login_key"] = key;
    // What comes right behind the answer is about the character, so he must be there by then.
    std::function<void(const json::object&)> take_in = [this, username](const json::object& result) {
        enter(result, username);
    };
    const auto answer = co_await ask(std::move(packet), "login_result", PATIENCE_AT_THE_FORM, std::move(take_in));
    if (!answer) co_return give_up();
    if (!bool_or(*answer, "success", false)) {
        RequestResult refusal = failed(Kind::refused, reason_in(*answer, "Login failed"));
        if (const json::object* data = find_object(*answer, "data")) {
            refusal.required_version = first_characters(text_or(*data, "required_version", ""), 20);
        }
        co_return refusal;
    }
    if (!logged_in()) co_return connected() ? failed(Kind::refused, "The server sent no character.") : lost();
    if (const json::object* data = find_object(*answer, "data")) {
        keep_login_key(settings_.save_folder, host(), username, text_or(*data, "login_key", ""));
    }
    co_return RequestResult();
}

// An answer that comes later would find a player who no longer knows that he asked. On a new line he can ask again.
RequestResult NetworkClient::give_up() {
    if (!connected()) return lost();
    connection_.close();
    return unanswered();
}

void NetworkClient::enter(const json::object& answer, const std::string& typed_name) {
    const json::object* told = find_object(answer, "data");
    if (!bool_or(answer, "success", false) || !told || !find_object(*told, "player")) return;
    const json::object& data = *told;
    json::object record = *find_object(data, "player");
    const std::string named = text_or(data, "player_id", "");
    const std::string id = named.empty() ? typed_name : named;
    record["player_id"] = id;

    const auto player = std::make_shared<Player>(player_from_dict(record));
    player->in_combat = player->pending_battle = false;
    if (const PlayerPtr ghost = picture_.roster.remove(id)) stage().left(ghost);
    Standing& standing = picture_.roster.log_in(player);
    standing.godmode = bool_or(record, "godmode", false);
    standing.epoch = int_or(record, "map_epoch", 0);
    picture_.party.rebuild(picture_.roster);
    picture_.panels.quests.read_definitions(data);
    picture_.panels.quests.read_state(find(data, "quests"));
    // His own sheet, and those of the people who were seen behind the form.
    for (const auto& [name, known] : picture_.roster.all()) {
        if (auto sheet = sprites_.request(known.player->look.sprite_path, true, clock_.tick())) send(std::move(*sheet));
    }
    if (const json::array* npcs = find_array(data, "npcs")) {
        log_line("[NPC][LOGIN] received {} NPC states", npcs->size());
        receive({{"type", "npc_snapshot"}, {"npcs", *npcs}});
    }

    latency_.start(clock_.tick());
    request_player_list();
}

// ---- Receiving ------------------------------------------------------------------------------------------------------

WorldEvents& NetworkClient::stage() { return world_ ? *world_ : nowhere(); }

Incoming NetworkClient::incoming(const json::object& packet) {
    static BattleEvents unwatched;
    return {.packet = packet,
            .picture = picture_,
            .sprites = sprites_,
            .latency = latency_,
            .world = stage(),
            .stage = !world_    ? Stage::none
                     : in_play_ ? Stage::play
                                : Stage::form,
            .now = clock_.tick(),
            .wall = wall_time(),
            .send = reply_,
            .link = *this,
            .random = random_,
            .fight_events = fight_events_ ? *fight_events_ : unwatched};
}

void NetworkClient::receive(const json::object& packet) {
    const std::string type = text_or(packet, "type", "");
    const auto request = std::find_if(waiting_.begin(), waiting_.end(),
                                      [&](const auto& one) { return one->answer_type == type && !one->answer; });
    if (request != waiting_.end()) {
        (*request)->answer = packet;
        (*request)->alarm.cancel();
        if (const auto& at_once = (*request)->at_once) guarded("[NET][ERR] " + type + ":", [&] { at_once(packet); });
        return;
    }

    if (type == "world_time_update") compare_clocks(packet);
    const PacketHandler handle = find_packet_handler(type);
    if (handle) guarded("[NET][ERR] " + type + ":", [&] { handle(incoming(packet)); });
    const auto further = handlers_.find(type);
    if (further != handlers_.end()) {
        const auto handler = further->second; // it may replace itself
        guarded("[NET][ERR] " + type + ":", [&] { handler(packet); });
    } else if (!handle) {
        log_line("[NET][WARN] no handler for packet type '{}'", type);
    }
}

void NetworkClient::on(std::string type, std::function<void(const json::object&)> handler) {
    if (handler) {
        handlers_[std::move(type)] = std::move(handler);
    } else {
        handlers_.erase(type);
    }
}

void NetworkClient::bind(WorldEvents& world, bool in_play) {
    world_ = &world;
    in_play_ = in_play;
}

void NetworkClient::unbind(const WorldEvents& world) {
    if (world_ == &world) world_ = nullptr;
}

void NetworkClient::celebrate_level_up(Player& player, json::object packet) {
    if (battle() && is_local(player)) {
        log_line("[LEVELUP][FX][QUEUE] in battle, deferring until victory screen closes: {}", write_json(packet));
        return picture_.fight.pending_levelup_fx.push_back(std::move(packet));
    }
    if (const PlayerPtr known = picture_.roster.find(player.id))
        stage().levelled_up(known, int_or(packet, "level", player.level), tile_of(player));
    if (!is_local(player)) return;
    packet["x"] = player.x; // he may have been moved while it waited
    packet["y"] = player.y;
    packet["map"] = MapId(player.map).text();
    log_line("[LEVELUP][FX][SEND] -> server {}", write_json(packet));
    send(std::move(packet));
}

} // namespace qm
