// monkey [--seed N] [--evenings N] [--steps N] [--until STEP] [--diary] [--log LINES]
//
// Players who do everything wrong, on one server. Ends with 1 when something happens that must never happen, and names
// the seed, which repeats it. The last words of the diary are those of the step before. --until breaks the evening off
// behind a step; QM_PHOTOGRAPHS then names a folder for what everybody saw. --log adds the end of the log to either.
#include <fmt/format.h>

#include <deque>
#include <iostream>

#include "tools/careless_evening.h"
#include "tools/seeded_chance.h"

namespace qm {
namespace {

struct Wish {
    std::uint64_t seed = 1;
    int evenings = 1, steps = 400, until = 0, log = 0;
    bool diary = false;
};

Wish read_wish(int count, char** words) {
    Wish wish;
    for (int i = 1; i < count; ++i) {
        const std::string_view word = words[i];
        if (word == "--diary") {
            wish.diary = true;
            continue;
        }
        if (++i == count) throw std::runtime_error("see the head of tests/tools/monkey.cpp");
        const std::int64_t number = std::stoll(words[i]);
        if (word == "--seed") wish.seed = std::uint64_t(number);
        if (word == "--evenings") wish.evenings = int(number);
        if (word == "--steps") wish.steps = int(number);
        if (word == "--until") wish.until = int(number);
        if (word == "--log") wish.log = int(number);
    }
    return wish;
}

// Some tables are made when they are first needed, and draw from chance. Later an evening's seed wouldn't repeat that.
void make_tables() {
    const SeededChance chance(0);
    const CarelessEvening evening(0, [](std::string_view) {});
}

// Says whether all went well.
bool spend(std::uint64_t seed, const Wish& wish) {
    std::optional<SeededChance> chance(seed);
    std::deque<std::string> last;
    const auto note = [&](std::string_view line) {
        if (wish.diary) std::cout << line << "\n" << std::flush;
        last.emplace_back(line);
        if (last.size() > 25) last.pop_front();
    };
    std::string fault;
    std::optional<CarelessEvening> evening;
    try {
        evening.emplace(seed, note);
        evening->play(wish.until > 0 ? wish.until : wish.steps);
        wish.until > 0 ? evening->photograph() : evening->end();
        std::cout << fmt::format("seed {}: {} minutes, ends as {:016x}\n", seed, evening->length() / 1min,
                                 evening->fingerprint())
                  << std::flush;
    } catch (const std::exception& error) {
        fault = error.what();
    }
    if (evening && (!fault.empty() || wish.until > 0)) {
        for (const std::string& line : evening->last_logged(std::size_t(wish.log))) std::cout << line << "\n";
    }
    evening.reset();
    chance.reset();
    if (fault.empty()) return true;
    std::cout << fmt::format("{}\n\nseed {} fails: {}\n", fmt::join(last, "\n"), seed, fault) << std::flush;
    return false;
}

} // namespace
} // namespace qm

int main(int count, char** words) {
    try {
        const qm::Wish wish = qm::read_wish(count, words);
        qm::make_tables();
        int failed = 0;
        for (int i = 0; i < wish.evenings; ++i) failed += !qm::spend(wish.seed + std::uint64_t(i), wish);
        return failed ? 1 : 0;
    } catch (const std::exception& error) {
        std::cerr << error.what() << "\n";
        return 2;
    }
}
