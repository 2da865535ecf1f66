// A leaderboard of 5,000 stored characters, measured against reading their files, which is what it would cost without
// the server's memory of them.
#include <malloc.h>

#include <deque>
#include <fstream>

#include "../tests/characters/veteran.h"
#include "base/log.h"
#include "base/random.h"
#include "base/readable_json.h"
#include "best_time.h"
#include "characters/snapshot.h"
#include "server/realm/top_lists.h"
#include "server/store/json_files.h"

namespace {

using namespace qm;

constexpr int CHARACTERS = 5000;
constexpr double GOAL = 0.05;
constexpr std::size_t MOST_BYTES_EACH = 1024;

void write_characters(const fs::path& folder) {
    if (list_nodes().empty()) test::use_small_skill_trees();
    // One record serves as the template for all files. Each round overwrites the same fields, so
    // the characters differ in what is set below and share the rest.
    json::object record = to_dict(test::veteran());
    Random random(7);
    fs::create_directories(folder);
    for (int i = 0; i < CHARACTERS; ++i) {
        for (const char* key : {"level", "kills", "deaths"}) record[key] = random.whole(1, 99);
        for (const char* key : {"total_exp", "time_played"}) record[key] = random.whole(0, 999'999);
        Professions professions = default_professions();
        for (const std::string_view skill : SKILLS) add_xp(professions, skill, random.whole(0, 99'999));
        record["professions"] = to_json(professions);
        std::ofstream(folder / fmt::format("Player_{}.json", i)) << indent_json(write_json(record), 4);
    }
}

std::size_t bytes_in_use() { return ::mallinfo2().uordblks; }

} // namespace

int main() {
    set_log_sink([](std::string_view) {});
    const fs::path folder = fs::temp_directory_path() / ("qm-leaderboard-" + new_uuid());
    write_characters(folder);

    // Stands in for the main loop of a server: what the worker hands back waits here until this
    // thread runs it.
    std::deque<Workers::Task> posted;
    Workers workers(1, [&posted](Workers::Task task) { posted.push_back(std::move(task)); });
    const Staff staff{ServerSettings{}};
    // Taken after the workers and the staff exist, so that the difference further down is due to
    // the lists.
    const std::size_t before = bytes_in_use();
    TopLists lists(folder, staff, workers);
    // Waits for the worker, then runs what it posted, until a round brings nothing new. The deque
    // is emptied before the task runs, so that whatever the task causes to be posted is kept for
    // the next round. It counts on one task a round.
    for (workers.finish(); !posted.empty(); workers.finish()) std::exchange(posted, {}).front()();
    // Growth of 5,000,000 bytes would make 1,000 for each character, just within the limit.
    const std::size_t bytes_each = (bytes_in_use() - before) / CHARACTERS;

    PlayerTable online;
    const PlayerRecord& asker = online.add({"Asker", {}});
    std::string line;
    Moment now = Moment::now();
    const double answer = best_time([&] { line = lists.answer(online, asker, now = now + 2s); }); // the last is too old
    const double reading = best_time(
        [&] {
            for (const auto& file : fs::directory_iterator(folder)) read_json_file(file.path());
        },
        5);
    // Not before both measurements, as the second one reads these files.
    fs::remove_all(folder);

    report("an answer", answer, "reading the files", reading, GOAL);
    fmt::print("its line has {} kB; {} bytes are kept of a character (at most {})\n", line.size() / 1000, bytes_each,
               MOST_BYTES_EACH);
    // Memory alone decides the exit code; the ratio of the times is only printed.
    return bytes_each <= MOST_BYTES_EACH ? 0 : 1;
}
