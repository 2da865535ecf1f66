// What each packet costs the server when its sender and his friends have characters as large as allowed. It names the
// dearest. None may take 5 ms: so long everybody else would wait.
#include <algorithm>
#include <ctime>
#include <ranges>

#include "../tests/server/strange_packets.h"
#include "../tests/server/table.h"
#include "base/log.h"
#include "server/common/kept_memory.h"
#include "server/game/numbered_change.h"

namespace {

using namespace qm;

constexpr int RUNS = 5, SHOWN = 12;

// Of this thread alone: neither the workers count nor other programs.
double worked_ms() {
    timespec time{};
    ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) * 1e-6;
}

json::object numbered(std::size_t count, const json::value& value) {
    json::object table;
    for (std::size_t i = 0; i < count; ++i) table[fmt::format("entry {}", i)] = value;
    return table;
}

// As much as one report may hold.
json::object large_character() {
    json::array bag;
    for (int i = 0; i < 900; ++i) {
        bag.push_back(json::object{{"item", {{"name", fmt::format("Thing {}", i)}, {"type", "material"}, {"price", i}}},
                                   {"quantity", 1 + i % 9}});
    }
    bag.push_back(json::object{{"item", {{"name", "Rope"}, {"type", "material"}, {"effect", 0}}}, {"quantity", 9'999}});
    return {{"inventory", std::move(bag)},
            {"professions", numbered(900, {{"level", 1}, {"xp", 2}})},
            {"skill_tree_ranks", numbered(900, 1)},
            {"known_enemy_weaknesses", numbered(900, {"fire", "ice"})},
            {"stats", numbered(900, 1)},
            {"gold", 1'000'000}};
}

struct Cost {
    double ms = 1e9;
    std::string packet;
};

class Evening {
public:
    Evening() {
        set_log_sink([](std::string_view) {});
        for (const char* name : {"Ann", "Bob", "Cid", "Dan"}) seats_.push_back(&table_.join(name));
        for (Seat* seat : seats_) seat->says({{"type", "player_update"}, {"data", large_character()}});
        fmt::print("a record has {} kB\n", seats_[0]->record().size() / 1000);
    }

    // The best of some runs, since the first one may load a table, and others may hold up the machine.
    void measure(
        const std::string& packet, const std::function<void()>& before = [] {}) {
        Cost cost{.packet = packet.substr(0, 130)};
        for (int run = 0; run < RUNS; ++run) {
            begin_anew();
            before();
            table_.pass(1s);
            const double begun = worked_ms();
            seats_[0]->writes(packet);
            cost.ms = std::min(cost.ms, worked_ms() - begun);
            for (Seat* seat : seats_) seat->clear();
        }
        costs_.push_back(std::move(cost));
    }

    // A report that left before he heard of many sales, each of another thing.
    void measure_late_report() {
        json::object data = large_character();
        data["changes_seen"] = 0;
        measure(write_json(json::object{{"type", "player_update"}, {"data", data}}), [this] {
            for (int i = 0; i < 100; ++i) {
                apply_change(
                    *table_.server, seats_[0]->record(),
                    {.gold = 1,
                     .items = {{{{"name", fmt::format("Thing {}", 9 * i)}, {"effect", 0}}, i % 2 == 0 ? 1 : -1}}});
            }
        });
    }

    void print() {
        std::ranges::sort(costs_, std::greater(), &Cost::ms);
        for (const Cost& cost : costs_ | std::views::take(SHOWN)) fmt::print("{:8.2f} ms  {}\n", cost.ms, cost.packet);
    }

private:
    // Whatever the last packet has done: she leads two friends, stands, and has all that she can have.
    void begin_anew() {
        seats_[0]->says({{"type", "battle_flee"}});
        seats_[0]->record().set("hp", 50);
        for (Seat* friend_of_hers : {seats_[1], seats_[2]}) {
            table_.server->parties.join(friend_of_hers->name, seats_[0]->name);
        }
        seats_[0]->says({{"type", "player_update"}, {"data", large_character()}});
    }

    Table table_;
    std::vector<Seat*> seats_;
    std::vector<Cost> costs_;
};

} // namespace

int main() {
    keep_freed_memory();
    Evening evening;
    for (const char* packet : PACKETS) evening.measure(packet);
    evening.measure(write_json(json::object{{"type", "player_update"}, {"data", large_character()}}));
    evening.measure_late_report();
    evening.print();
}
