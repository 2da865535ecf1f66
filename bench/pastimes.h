#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/clock.h"
#include "base/random.h"
#include "characters/player.h"

namespace qm {

// What a player sends besides his steps: he fights, chats, tells what he carries, asks for lists and sells things, as
// often and at the length that somebody does who plays the story. Of four players three are a party, whose first leads
// them into every fight; the fourth plays alone.
class Pastimes {
public:
    static constexpr int TABLE = 4; // players who sit down together

    Pastimes(int number, const std::vector<std::string>& names, int maps);

    // A character of some hours, with a full bag.
    static Player character(const std::string& name);
    static std::string map(int number, int maps);

    // Adds the lines that he sends now.
    void live(Tick now, std::string& lines);
    void hear(std::string_view line, Tick now);
    // Then he stands still.
    bool fights() const { return stage_ != Stage::none; }

private:
    enum class Stage { none, waits_for_turn, chooses, has_won };
    struct Habit {
        double a_minute;
        void (Pastimes::*act)(std::string& lines);
    };
    static const std::vector<Habit>& habits();

    void report_progress(std::string& lines);
    void report_bag(std::string& lines);
    void report_all(std::string& lines);
    void ask_for_players(std::string& lines);
    void ask_for_nodes(std::string& lines);
    void open_door(std::string& lines);
    void chat(std::string& lines);
    void ask_for_leaderboard(std::string& lines);
    void look_at_auctions(std::string& lines);
    void sell(std::string& lines);
    void travel(std::string& lines);
    void start_fight(std::string& lines);

    void fight(Tick now, std::string& lines);
    void report(std::string& lines, const json::object& data) const;

    std::string name_;
    std::vector<std::string> followers_;
    bool follows_ = false;
    bool has_invited_ = false;
    int maps_, here_;
    Player player_;
    Random random_;
    std::vector<Tick> due_; // for each habit
    std::string answers_;   // to be sent with the next lines

    Stage stage_ = Stage::none;
    std::string actor_; // whose turn it is
    int fight_number_ = 0, rounds_left_ = 0;
    Tick next_{}, fight_ends_{};
};

} // namespace qm
