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
    // With a folder it also keeps a picture of each stage there. A quiet one prints nothing.
    Diary(Body& body, std::string folder, bool quiet)
        : body_(body), folder_(std::move(folder)), quiet_(quiet), began_(body.now()) {}

    void note(std::string_view what);
    void quest_done(const Quest& quest);
    void fight_over(const Fencer::Report& report);

    struct Figures {
        std::chrono::milliseconds played{}, fighting{}, fighting_unasked{};
        int fights = 0, deaths = 0, quests = 0;
    };
    Figures figures();

private:
    Body& body_;
    const std::string folder_;
    const bool quiet_;
    const Tick began_;
    Figures figures_;
    std::map<std::string, int> beaten_; // since the last line
};

} // namespace qm
