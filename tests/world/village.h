#pragma once

#include <deque>
#include <list>

#include "base/log.h"
#include "characters/snapshot.h"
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

    explicit Village(const fs::path& data) : assets(data) {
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
    WorldFrame frame{fonts};
    std::list<Villager> people;
    Size screen{320, 256};
};

class Villager {
public:
    Villager(Village& village, const std::string& name)
        : net(io_, {}, {[&village] { return village.table.now.tick; }, [&village] { return village.table.now.wall; }}),
          village_(village),
          seat(village.table.connect()) {
        net.watch_sending([this](const json::object& packet) { put(up_, write_json(packet)); });
        const WorldParts parts{village.assets, village.maps, village.sheets, village.wardrobe, village.frame, net};
        if (name.empty()) {
            listen();
            world.emplace(parts, login_view());
            return;
        }
        seat.name = name;
        seat.says({{"type", "register"}, {"username", name}, {"password", "secret"}});
        seat.says({{"type", "login"}, {"username", name}, {"password", "secret"}, {"version", "9999"}});
        json::object record = seat.last("login_result").at("data").at("player").as_object();
        record["player_id"] = name;
        me = std::make_shared<Player>(player_from_dict(record));
        net.roster().log_in(me);
        listen();
        world.emplace(parts);
        net.request_player_list();
    }

    // One frame of his client, after what the line has brought.
    void frame() {
        listen();
        const Tick now = village_.table.now.tick;
        for (; !up_.empty() && up_.front().due <= now; up_.pop_front()) seat.writes(up_.front().line);
        for (; !down_.empty() && down_.front().due <= now; down_.pop_front()) {
            net.receive(decode_line(down_.front().line, BadBytes::replace).packet);
        }
        world->update(now, village_.screen, held);
    }

    // Nothing gets through for a while; then all of it comes at once.
    void cut_line(std::chrono::milliseconds time) { silent_until_ = village_.table.now.tick + time; }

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
    std::chrono::milliseconds delay{0}, jitter{0}; // of each way
    std::optional<Direction> held;
    NetworkClient net;
    PlayerPtr me;
    std::optional<World> world;

private:
    struct Late {
        Tick due;
        std::string line;
    };
    // Nothing is lost, and nothing overtakes anything else.
    void put(std::deque<Late>& late, std::string line) {
        const auto more = std::chrono::milliseconds(random_.whole(-jitter.count(), jitter.count()));
        Tick due = std::max(village_.table.now.tick + delay + more, silent_until_);
        if (!late.empty()) due = std::max(due, late.back().due);
        late.push_back({due, std::move(line)});
    }
    void listen() {
        for (const json::object& packet : seat.heard()) {
            if (!text_or(packet, "type", "").ends_with("_result")) put(down_, write_json(packet));
        }
        seat.clear();
    }

    Village& village_;
    std::deque<Late> up_, down_;
    Tick silent_until_{};
    Random random_{5};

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
