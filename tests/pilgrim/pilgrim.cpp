// Plays the game from the first login to the end of its story, as people do: a whole client against the real server,
// by keys alone, on a clock that runs as fast as the machine can. `HELP` has the options.
#include <fmt/chrono.h>
#include <fmt/format.h>

#include <boost/asio/co_spawn.hpp>
#include <cstdlib>
#include <list>
#include <span>

#include "app/client_context.h"
#include "base/text.h"
#include "pilgrim/front_door.h"
#include "pilgrim/journey.h"
#include "pilgrim/listener.h"
#include "pilgrim/newcomer.h"
#include "server/table.h"
#include "tools/seeded_chance.h"

namespace qm {
namespace {

constexpr std::string_view HELP = R"(pilgrim --class Mage --seed 3
    prints the diary and the figures of one pilgrimage. The same seed brings the same one.

  --sister Mage       is a newcomer's first hour: she goes only where people say, and does three quests
  --brother Warrior   is another's: he does what people say until he has sold something that he has made
  --party N           so many of them together, each of another class
  --plain yes         in fights he attacks, boosts and drinks, and nothing else
  --until story_c     ends with that quest
  --hours N           gives up after so many played hours (30)
  --pictures FOLDER   keeps a picture of each stage
  --tell Cerberus     tells each fight against him blow by blow, and --tell everything all of them; --tell music, what
                      he hears and from where
)";

// What holds when an option isn't given: a lone Warrior, up to the quest story_o.
struct Plan {
    std::string jobclass = "Warrior", until = "story_o", pictures, told;
    std::uint64_t seed = 1;
    int party = 1, hours = 30;
    bool is_plain = false, sister = false, brother = false;
};

// Takes the words in pairs. Unknown keys are passed over, and of two equal ones the later wins. A
// number that can't be read becomes 0, which gives a party of 1 but no hours at all, so that the
// run gives up at once.
Plan read_plan(int count, char** words) {
    Plan plan;
    for (int i = 1; i + 1 < count; i += 2) {
        const std::string_view key = words[i], value = words[i + 1];
        if (key == "--class") plan.jobclass = value;
        if (key == "--sister") plan.jobclass = value, plan.sister = true;
        if (key == "--brother") plan.jobclass = value, plan.brother = true;
        if (key == "--until") plan.until = value;
        if (key == "--pictures") plan.pictures = value;
        if (key == "--tell") plan.told = value;
        if (key == "--plain") plan.is_plain = value == "yes";
        if (key == "--seed") plan.seed = std::strtoull(words[i + 1], nullptr, 10);
        // Six is as many as classes_of() can name without a repetition.
        if (key == "--party") plan.party = std::clamp(std::atoi(words[i + 1]), 1, 6);
        if (key == "--hours") plan.hours = std::atoi(words[i + 1]);
    }
    return plan;
}

// Each member is built with references to those before it, so the order of the fields below
// matters. The fellowship keeps a pointer to the body, so a pilgrim must stay where he was made.
struct Pilgrim {
    Pilgrim(Guest& guest, asio::io_context& io, const Atlas& atlas, const Plan& plan, Fellowship& fellows)
        : body(guest, io),
          diary(body, {plan.pictures, plan.told, !fellows.members.empty()}),
          fencer(body, plan.is_plain),
          journey(body, atlas, diary, fencer, fellows) {
        fellows.members.push_back(&body);
    }

    Body body;
    Diary diary;
    Fencer fencer;
    Journey journey;
};

// What is asked of a newcomer's first quarter of an hour.
struct Step {
    std::string_view what;
    // Names a field of the times rather than a value, so that the tables below can be constants
    // and one loop serves both.
    std::chrono::milliseconds Newcomer::Times::*took;
    std::chrono::milliseconds most;
};
constexpr Step FIRST_QUEST[] = {{"She has a quest", &Newcomer::Times::has_a_quest, 2min},
                                {"She meets whom it asks for", &Newcomer::Times::meets_its_monster, 8min},
                                {"She is paid for it", &Newcomer::Times::is_paid, 15min}};
constexpr Step FIRST_TRADE[] = {{"He has his ore", &Newcomer::Times::has_ore, 10min},
                                {"He has made an ingot", &Newcomer::Times::has_an_ingot, 12min},
                                {"He has sold it", &Newcomer::Times::has_sold_it, 15min}};

// Prints every step, even after one has failed. Zero means that it was never reached and fails
// too. The limit itself is still in time, but the comparison is finer than the print: 2:00.4 shows
// as 02:00 and misses a limit of two minutes.
bool is_in_time(const Newcomer::Times& times, std::span<const Step> steps) {
    bool in_time = true;
    for (const Step& step : steps) {
        const std::chrono::milliseconds took = times.*step.took;
        fmt::print("{} after {:%M:%S}.\n", step.what, std::chrono::floor<std::chrono::seconds>(took));
        in_time &= took > 0ms && took <= step.most;
    }
    return in_time;
}

// He himself, then the others.
std::vector<std::string> classes_of(const Plan& plan) {
    // A Mage with a party of 3 gets a Cleric and a Warrior. The list has at least six names before
    // it is cut, and a party has at most six, so the resize never adds an empty one.
    std::vector<std::string> classes{plan.jobclass};
    for (const char* other : {"Cleric", "Warrior", "Mage", "Thief", "Archer", "Beast Master"}) {
        if (other != plan.jobclass) classes.emplace_back(other);
    }
    classes.resize(static_cast<std::size_t>(plan.party));
    return classes;
}

// "Beast Master" becomes "BeastMaster". Letting in and joining both go through here, so that they
// mean the same character.
std::string name_of(std::string_view jobclass) { return replace_all(std::string(jobclass), " ", ""); }

// Lets the characters in, starts a coroutine for what each of them does, and then moves the game
// and the coroutines on by turns until the leader arrives, something throws or the hours are used
// up. Gives the exit code.
int play(const Plan& plan) {
    // Characters are saved after every fight, and a disk would set the pace.
    if (fs::exists("/dev/shm")) setenv("TMPDIR", "/dev/shm", 0);
    FrontDoor door;
    for (const std::string& jobclass : classes_of(plan)) door.let_in(name_of(jobclass), jobclass);
    const SeededChance chance(plan.seed);
    Listener listener(plan.told == "music");
    Playground ground;
    ground.take_over(door.close());
    ground.play_unseen(Body::FRAME);

    // The pilgrims refer to the io context, the atlas and the fellowship, so these stand before
    // them and outlive them.
    asio::io_context io;
    std::optional<Atlas> atlas;
    Fellowship fellows;
    // A list, because the coroutines and the fellowship point into its elements, and a vector
    // would move them as it grows.
    std::list<Pilgrim> pilgrims;
    bool arrived = false;
    std::exception_ptr failure;
    // Gets a null pointer when a coroutine ends without throwing, and that doesn't stop the loop.
    const auto ends = [&](std::exception_ptr error) { failure = error; };
    // The first of them hears the game.
    ground.use_loudspeakers(
        [&] { return listener.loudspeakers([&table = ground.table()] { return table.now.tick; }); });
    for (const std::string& jobclass : classes_of(plan)) {
        Guest& guest = ground.join(name_of(jobclass));
        // Cleared once the first has joined, so that the later ones don't ask the listener for
        // speakers, which he gives only once.
        ground.use_loudspeakers({});
        // The atlas needs a client's assets, so it can't be made before somebody has joined.
        if (!atlas) atlas.emplace(guest.context().assets);
        Pilgrim& pilgrim = pilgrims.emplace_back(guest, io, *atlas, plan, fellows);
        asio::co_spawn(io, pilgrim.fencer.stand_ready(), ends);
    }
    Pilgrim& leader = pilgrims.front();
    // Only the leader's coroutine reports here. Its end without an error is what counts as
    // arriving.
    const auto arrives = [&](std::exception_ptr error) {
        failure = error;
        arrived = !error;
    };
    std::optional<Newcomer> newcomer;
    if (plan.sister || plan.brother) {
        // Borrows the leader's body, diary and fencer. His own journey is never started then, so
        // two plans don't steer one body.
        newcomer.emplace(leader.body, *atlas, leader.diary, leader.fencer);
        asio::co_spawn(io, plan.brother ? newcomer->learn_a_trade() : newcomer->go_on_until(3), arrives);
    } else {
        asio::co_spawn(io, leader.journey.go_on_until(plan.until), arrives);
    }
    for (Pilgrim& other : pilgrims) {
        if (&other != &leader) asio::co_spawn(io, other.journey.follow(), ends);
    }

    const auto started = std::chrono::steady_clock::now();
    // The limit is in played hours from the leader's diary, not in real ones.
    while (!arrived && !failure && leader.diary.figures().played < std::chrono::hours(plan.hours)) {
        // One frame of the game comes first, then each body is told, and then whatever has become
        // ready runs without waiting. The restart is needed because an io context that has run out
        // of work stays stopped, and poll() would do nothing.
        ground.pass(Body::FRAME);
        for (Pilgrim& pilgrim : pilgrims) pilgrim.body.ring();
        io.restart();
        io.poll();
    }
    const Diary::Figures figures = leader.diary.figures();
    // Counted in minutes, so 10 played hours in 4 real minutes make 2.5 h in a minute.
    const std::chrono::duration<double, std::ratio<60>> real = std::chrono::steady_clock::now() - started;
    const double hours = std::chrono::duration<double, std::ratio<3600>>(figures.played).count();
    fmt::print(
        "{} {}: {:.1f} h played, {} fights, {} against one monster, {} deaths, {:.0f}% of the time in fights, {:.0f}% "
        "in those that no quest asked for; {:.1f} h in a minute\n",
        plan.jobclass, arrived ? "arrives" : "gives up", hours, figures.fights, figures.duels, figures.deaths,
        100.0 * double(figures.fighting.count()) / double(figures.played.count()),
        100.0 * double(figures.fighting_unasked.count()) / double(figures.played.count()), hours / real.count());
    for (Pilgrim& pilgrim : pilgrims) {
        const Diary::Figures his = pilgrim.diary.figures();
        // Somebody without a fight is left out, as the share below divides by their number.
        if (plan.party == 1 || his.fights == 0) continue;
        // With 10 idle ones among 40 fights he has a turn in 75%.
        fmt::print("{} has a turn in {:.0f}% of {} fights\n", pilgrim.body.me().name,
                   100.0 * (his.fights - his.idle) / his.fights, his.fights);
    }
    listener.print();
    const std::vector<std::string> complaints = listener.complaints();
    for (const std::string& complaint : complaints) fmt::print("The music: {}\n", complaint);
    bool keeps_clear_of_limits = true;
    for (const auto& [limit, left] : ground.table().left_of_limits()) {
        // Every limit is checked, but only those that were drawn on are printed.
        keeps_clear_of_limits &= left >= Table::HONEST;
        if (left < 100) fmt::print("Left of {}, at least: {}%\n", limit, left);
    }
    try {
        // Thrown again just to get at its text, after the figures, so that a failed run shows them
        // too.
        if (failure) std::rethrow_exception(failure);
    } catch (const std::exception& error) {
        fmt::print("{}\n", error.what());
    }
    // Without a newcomer there is nothing to be late for. With one, the steps are printed even
    // when the run has failed, which shows how far it came.
    const bool in_time =
        !newcomer || is_in_time(newcomer->times(), plan.brother ? std::span(FIRST_TRADE) : std::span(FIRST_QUEST));
    // Arriving alone isn't enough for a 0: the music, the limits and the times must be in order as
    // well.
    if (arrived) return complaints.empty() && keeps_clear_of_limits && in_time ? 0 : 1;
    // Only for a run that didn't arrive: where each one stands and what is on his screen tell
    // where he got stuck.
    for (Pilgrim& pilgrim : pilgrims) {
        const Place place = pilgrim.body.place();
        fmt::print("{} stands on {} ({}, {}) and reads: {}\n", pilgrim.body.me().name, place.map.text(), place.tile.x,
                   place.tile.y, join(pilgrim.body.guest().texts(), " | "));
    }
    return 1;
}

} // namespace
} // namespace qm

int main(int count, char** words) {
    // The program's own name counts too, so whole pairs make an odd number. No options at all is 1
    // and plays with the defaults, while "--seed 3 --class" is 4 and prints the help.
    if (count % 2 == 1) return qm::play(qm::read_plan(count, words));
    fmt::print("{}", qm::HELP); // a word alone is --help, or lacks its other half
    return 2;
}
