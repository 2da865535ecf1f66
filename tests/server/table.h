#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "base/random.h"
#include "server/reception.h"
#include "wire/wire.h"

namespace qm {

// A game server without a socket: people sit at one table and hand their packets over. Its clock only moves when the
// test says so, and its files stand in a folder of its own that goes with it.
//
//   Table table;
//   Seat& ann = table.join("Ann");
//   ann.says({{"type", "move"}, {"dx", 1}});
//   EXPECT_EQ(ann.last("player_move").at("x"), 13);
//   table.pass(1s);
class Table;

class Seat {
public:
    Seat(Table& table, std::string ip);

    void says(const json::object& packet) { writes(write_json(json::value(packet))); }
    void writes(std::string_view line);
    void leaves();

    // What arrived since the last `clear`, of one type or all of it.
    std::vector<json::object> heard(std::string_view type = "");
    // The newest packet of this type; an empty object, and a failure, when there is none.
    json::object last(std::string_view type);
    void clear() { bytes->clear(); }

    // Stops taking bytes, as a client whose program hangs; `reads` again.
    void hangs() { *hung = true; }
    void reads();

    bool closed() const { return *closed_; }
    PlayerRecord& record();

    SessionId id;
    std::string name;
    std::shared_ptr<std::string> bytes = std::make_shared<std::string>();
    std::shared_ptr<bool> hung = std::make_shared<bool>(false);
    std::shared_ptr<std::int64_t> waiting = std::make_shared<std::int64_t>(0); // bytes on his line

private:
    Table& table_;
    std::shared_ptr<bool> closed_ = std::make_shared<bool>(false);
};

class Table {
public:
    explicit Table(ServerSettings settings = {}) : folder(fs::temp_directory_path() / ("qm-table-" + new_uuid())) {
        settings.password_rounds = 1'000;
        if (settings.drain_threshold == ServerSettings::DERIVED) settings.drain_threshold = 262'144;
        if (settings.drop_low_buffer_threshold == ServerSettings::DERIVED) settings.drop_low_buffer_threshold = 262'144;
        if (settings.move_coalesce_buffer_threshold == ServerSettings::DERIVED) {
            settings.move_coalesce_buffer_threshold = 131'072;
        }
        settings_ = settings;
        fs::create_directories(folder);
        start();
    }
    ~Table() {
        server.reset();
        std::error_code ignored;
        fs::remove_all(folder, ignored);
    }

    // A new server on the same files, as after a restart. Everybody is gone.
    void start() {
        if (server) note_limits();
        server.reset();
        posted_.clear();
        server =
            std::make_unique<GameServer>(settings_, ServerFolders{folder, folder, folder / "data", folder / "log.log"},
                                         Loop{[this](std::function<void()> task) {
                                                  const std::lock_guard lock(mutex_);
                                                  posted_.push_back(std::move(task));
                                              },
                                              [this](Tick) { flush_wanted_ = true; }, [this] { return now.tick; }},
                                         now);
        reception.emplace(*server, now.tick);
    }

    Seat& connect(std::string ip = "127.0.0.1") {
        return *seats_.emplace_back(std::make_unique<Seat>(*this, std::move(ip)));
    }

    void sign_up(Seat& seat, const std::string& name, const std::string& password = "secret") {
        seat.says({{"type", "register"}, {"username", name}, {"password", password}});
    }
    // Registers when there is no such account yet, and logs in.
    Seat& join(const std::string& name, const std::string& password = "secret") {
        Seat& seat = connect();
        if (!server->accounts.taken(name)) {
            sign_up(seat, name, password);
            EXPECT_TRUE(seat.last("register_result").at("success").as_bool()) << name;
        }
        seat.says({{"type", "login"}, {"username", name}, {"password", password}, {"version", "9999"}});
        EXPECT_TRUE(seat.last("login_result").at("success").as_bool()) << name;
        seat.name = name;
        seat.clear();
        return seat;
    }

    // Everything that a moment starts is finished before the test goes on: workers, files, sending.
    void settle() {
        while (true) {
            server->workers.finish();
            server->file_workers.finish();
            std::deque<std::function<void()>> tasks;
            {
                const std::lock_guard lock(mutex_);
                tasks.swap(posted_);
            }
            if (tasks.empty() && !std::exchange(flush_wanted_, false)) break;
            for (const auto& task : tasks) task();
            // Nobody counts as busy, so that nothing waits for time to pass.
            server->sessions.each([](Session& session) { session.out.last_write = {}; });
            server->outbox.flush(now.tick);
        }
    }

    void pass(std::chrono::milliseconds time) {
        constexpr std::chrono::milliseconds STEP(5);
        for (auto rest = time; rest.count() > 0; rest -= STEP) {
            now = now + std::min(STEP, rest);
            reception->meet_deadlines(now.tick);
            if (now.ms() / 100 != (now + -STEP).ms() / 100) reception->update(now);
        }
        settle();
    }

    // What the people here have left of each limit that holds back those who mean harm, at least and in per cent.
    // Honest ones leave half.
    const std::map<std::string, int>& left_of_limits() {
        note_limits();
        return left_of_limits_;
    }
    static constexpr int HONEST = 50;

    Moment now{Tick(std::chrono::hours(1000)), WallTime(std::chrono::hours(400'000))};
    fs::path folder;
    std::unique_ptr<GameServer> server;
    std::optional<Reception> reception;

private:
    friend class Seat;
    void note_limit(const std::string& limit, double left) {
        const int percent = static_cast<int>(100 * left);
        const auto [entry, is_new] = left_of_limits_.try_emplace(limit, percent);
        entry->second = std::min(entry->second, percent);
    }
    void note_limits() {
        const Budgets& budgets = server->budgets;
        note_limit("talk", budgets.talk.least_left());
        note_limit("requests", budgets.requests.least_left());
        note_limit("brief lists", budgets.brief_lists.least_left());
        note_limit("logins", budgets.logins.least_left());
        note_limit("registrations", budgets.registrations.least_left());
        note_limit("level-ups", budgets.level_ups.least_left());
        note_limit("scoldings", budgets.scoldings.least_left());
        note_limit("lists at the form", budgets.form_lists.least_left());
        note_limit("looks at the form", budgets.form_looks.least_left());
        note_limit("bad lines", budgets.bad_lines.least_left());
        note_limit("versions", budgets.versions.least_left());
        note_limit("guesses", budgets.guesses.least_left());
    }

    std::map<std::string, int> left_of_limits_;
    ServerSettings settings_;
    bool flush_wanted_ = false;
    std::mutex mutex_;
    std::deque<std::function<void()>> posted_;
    std::vector<std::unique_ptr<Seat>> seats_;
};

inline Seat::Seat(Table& table, std::string ip) : table_(table) {
    struct Ear : Channel {
        std::shared_ptr<std::string> bytes;
        std::shared_ptr<bool> hung, closed;
        std::shared_ptr<std::int64_t> on_line;
        std::size_t write(std::string_view more) override {
            if (*hung) return 0;
            bytes->append(more);
            return more.size();
        }
        std::int64_t waiting() const override { return *on_line; }
        void close() override { *closed = true; }
        void wake_reader() override {}
    };
    auto ear = std::make_unique<Ear>();
    ear->bytes = bytes;
    ear->hung = hung;
    ear->on_line = waiting;
    ear->closed = closed_;
    id = table.reception->connected(std::move(ear), std::move(ip), "somebody", table.now);
    table.settle();
}

inline void Seat::writes(std::string_view line) {
    table_.reception->received(id, line, table_.now);
    table_.settle();
    if (const Session* session = table_.server->sessions.find(id)) {
        table_.note_limit("what one may say and cause", session->allowance.left());
    }
}

inline void Seat::leaves() {
    table_.reception->disconnected(id, table_.now);
    table_.settle();
}

inline void Seat::reads() {
    *hung = false;
    table_.server->outbox.writable(id, table_.now.tick);
    table_.settle();
}

inline std::vector<json::object> Seat::heard(std::string_view type) {
    std::vector<json::object> packets;
    LineReader lines(64 * MAX_LINE_BYTES);
    lines.feed(*bytes);
    while (auto line = lines.next()) {
        json::object packet = decode_line(line->text, BadBytes::replace).packet;
        if (type.empty() || text_or(packet, "type", "") == type) packets.push_back(std::move(packet));
    }
    return packets;
}

inline json::object Seat::last(std::string_view type) {
    const auto packets = heard(type);
    if (!packets.empty()) return packets.back();
    ADD_FAILURE() << name << " never got \"" << type << "\"";
    return {{"success", false}, {"data", json::object()}};
}

inline PlayerRecord& Seat::record() { return *table_.server->players.find(name); }

} // namespace qm
