#pragma once

#include <map>
#include <string>

#include "pilgrim/body.h"
#include "pilgrim/fencer.h"
#include "rules/quests.h"

namespace qm {

// The story of a pilgrimage, as it happens, and its figures.
class Diary {
public:
    struct Wishes {
        std::string pictures; // a folder for one of each stage; empty: none
        std::string told;     // the monster whose fights are told blow by blow
        bool quiet = false;   // prints nothing
    };
    Diary(Body& body, Wishes wishes) : body_(body), wishes_(std::move(wishes)), began_(body.now()) {}

    void note(std::string_view what);
    void quest_done(const Quest& quest);
    void fight_over(const Fencer::Report& report);

    struct Figures {
        std::chrono::milliseconds played{}, fighting{}, fighting_unasked{};
        int fights = 0, duels = 0, deaths = 0, quests = 0; // a duel is against one monster
        int idle = 0;                                      // fights that were over before his turn
    };
    Figures figures();

private:
    Body& body_;
    const Wishes wishes_;
    const Tick began_;
    Figures figures_;
    // Since the last line.
    std::map<std::string, int> beaten_;
    int won_ = 0;
    double lost_ = 0; // of his hit points in those fights
};

} // namespace qm
