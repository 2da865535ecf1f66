/*
 * Keeps count of fights and quests and prints them as lines of a story. Fights feed two sets of
 * numbers: totals for the whole journey, and a tally of the won ones that the next note empties. A
 * finished quest or a death writes its own note, so it closes such a stretch as well.
 */
#include "pilgrim/diary.h"

#include <fmt/format.h>

#include <cstdio>

#include "base/files.h"
#include "base/text.h"
#include "engine/image.h"

namespace qm {

Diary::Figures Diary::figures() {
    figures_.played = std::chrono::duration_cast<std::chrono::milliseconds>(body_.now() - began_);
    return figures_;
}

void Diary::note(std::string_view what) {
    std::vector<std::string> fights;
    // The tally is emptied before the check for quiet, so a silent diary doesn't pile it up.
    for (const auto& [name, count] : std::exchange(beaten_, {})) fights.push_back(fmt::format("{} {}", count, name));
    // The mean over the won fights: 0.5 lost in 2 of them prints as 25%. With none won the divisor
    // is 1, not 0.
    const double lost = 100 * std::exchange(lost_, 0) / std::max(1, std::exchange(won_, 0));
    if (wishes_.quiet) return;
    const Player& me = body_.me();
    const auto minutes = std::chrono::duration_cast<std::chrono::minutes>(body_.now() - began_).count();
    if (!fights.empty()) {
        fmt::print("               beats {}; a fight takes {:.0f}% of the hit points\n", join(fights, ", "), lost);
    }
    fmt::print("{:>2}:{:02}  {:<8} level {:>2}  {:>5} gold  {:>2} deaths  {}\n", minutes / 60, minutes % 60, me.name,
               me.level, me.gold, figures_.deaths, what);
    std::fflush(stdout);
}

void Diary::quest_done(const Quest& quest) {
    // Counted first, so the picture of the first quest gets 01 in its name.
    ++figures_.quests;
    note(fmt::format("\"{}\" is done", quest.title));
    if (wishes_.pictures.empty()) return;
    write_atomically(
        fs::path(wishes_.pictures) / fmt::format("{}_{:02}_{}.png", body_.me().name, figures_.quests, quest.id),
        encode_png(body_.guest().picture()));
}

void Diary::fight_over(const Fencer::Report& report) {
    ++figures_.fights;
    figures_.duels += report.enemies.size() == 1 && report.enemies.begin()->second == 1;
    figures_.idle += !report.had_a_turn;
    figures_.fighting += report.lasted;
    if (!report.asked_for) figures_.fighting_unasked += report.lasted;
    if (wishes_.told == "everything" || report.enemies.contains(wishes_.told)) {
        for (const std::string& line : report.story) fmt::print("                   {}\n", line);
    }
    // A fight that wasn't won and leaves him below full hit points adds to the fights, but not to
    // the deaths.
    if (report.won) {
        ++won_;
        lost_ += report.lost;
        for (const auto& [name, count] : report.enemies) beaten_[name] += count;
    } else if (body_.me().hp == body_.me().max_hp) { // he has woken up at the inn
        ++figures_.deaths;
        std::vector<std::string> names;
        for (const auto& [name, count] : report.enemies) names.push_back(fmt::format("{} {}", count, name));
        note(fmt::format("falls to {}", join(names, ", ")));
    }
}

} // namespace qm
