#pragma once

#include <list>

#include "base/log.h"
#include "characters/snapshot.h"
#include "engine/effect_sheets.h"
#include "net/bad_line.h"
#include "server/table.h"
#include "world/world.h"

namespace qm {

// Several clients and their server in one place, without a socket or a window. All go by the same clock, which only
// moves when the test says so, and each client has a line that may be as bad as one likes.
//
//     Village village(data);
//     Villager& ann = village.add("Ann");
//     ann.held = Direction::right;
//     village.pass(900ms);
class Villager;

class Village {
public:
    static constexpr std::chrono::milliseconds FRAME{10};

    explicit Village(const fs::path& data, ServerSettings settings = {}) : table(std::move(settings)), assets(data) {
        fs::create_directory_symlink(fs::absolute(data), table.folder / "data");
        table.start();
    }

    // Logs in; without a name he only looks at the town through the login form.
    Villager& add(const std::string& name = "");
    void pass(std::chrono::milliseconds time, const std::function<void()>& each_frame = {});

    Table table;
    const Assets assets;
    SheetStore sheets{assets, table.folder / "psprites"};
    Wardrobe wardrobe{sheets};
    Fonts fonts{assets};
    MapShelf maps{assets};
    EffectSheets effects{assets};
    WorldFrame frame{fonts, assets, effects};
    std::list<Villager> people;
    Size screen{320, 256};
};

class Villager : public BadLine {
public:
    Villager(Village& village, const std::string& name)
        : net(io_, {}, {[&village] { return village.table.now.tick; }, [&village] { return village.table.now.wall; }}),
          village_(village),
          seat(village.table.connect()) {
        net.watch_sending([this](const json::object& packet) { put(up, write_json(packet), village_.table.now.tick); });
        const WorldParts parts{village.assets, village.maps, village.sheets, village.wardrobe, village.frame, net};
        if (name.empty()) {
            listen();
            world.emplace(parts, login_view());
            return;
        }
        seat.name = name;
        village.table.sign_up(seat, name);
        seat.says({{"type", "login"}, {"username", name}, {"password", "secret"}, {"version", "9999"}});
        json::object record = seat.last("login_result").at("data").at("player").as_object();
        record["player_id"] = name;
        me = std::make_shared<Player>(player_from_dict(record));
        net.roster().log_in(me).epoch = int_or(record, "map_epoch", 0);
        listen();
        world.emplace(parts);
        net.request_player_list();
    }

    // One frame of his client, after what the line has brought.
    void frame() {
        listen();
        const Tick now = village_.table.now.tick;
        while (const auto line = take(up, now)) seat.writes(*line);
        while (const auto line = take(down, now)) net.receive(decode_line(*line, BadBytes::replace).packet);
        world->update(now, village_.screen, held);
    }

    // Nothing gets through for a while; then all of it comes at once.
    void cut_line(std::chrono::milliseconds time) { cut_until(village_.table.now.tick + time); }

    // In tiles, where this client shows somebody; nothing when it doesn't.
    std::optional<PointF> sees(const std::string& who) const {
        const PlayerFigure* figure = world->crowd().find(who);
        if (!figure) return std::nullopt;
        return PointF{float(figure->player->x), float(figure->player->y)} + figure->walker.offset(1);
    }
    Place on_server() { return {MapId(seat.record().map()), {seat.record().x(), seat.record().y()}}; }

private:
    asio::io_context io_;

public:
    std::optional<Direction> held;
    NetworkClient net;
    PlayerPtr me;
    std::optional<World> world;

private:
    void listen() {
        for (const json::object& packet : seat.heard()) {
            if (!text_or(packet, "type", "").ends_with("_result"))
                put(down, write_json(packet), village_.table.now.tick);
        }
        seat.clear();
    }

    Village& village_;

public:
    Seat& seat;
};

inline Villager& Village::add(const std::string& name) {
    people.emplace_back(*this, name);
    pass(100ms);
    return people.back();
}

inline void Village::pass(std::chrono::milliseconds time, const std::function<void()>& each_frame) {
    for (; time.count() > 0; time -= FRAME) {
        table.pass(FRAME);
        for (Villager& one : people) one.frame();
        if (each_frame) each_frame();
    }
}

} // namespace qm
