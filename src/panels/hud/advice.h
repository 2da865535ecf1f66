#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "play/panel.h"
#include "play/play.h"

namespace qm {

// Tells the player what he has to know at the moment when he needs it, at the top of the screen: that a quest is done,
// what a new level brings, and each thing that only newcomers don't know once after a login.
class Advice final : public Panel {
public:
    explicit Advice(Play& play);

    Grip grip() const override { return Grip::closed; } // it has no picture of its own
    void update(Tick now) override;

private:
    // What a level raises: hit points, mana and the stats, in the order of their names in advice.cpp.
    using Powers = std::array<std::int64_t, 6>;
    static Powers powers_of(const Player& player);

    void tell(const std::string& news);
    void tell_of_quests();
    void tell_of_level(Tick now);
    void tell_of_doors();

    std::vector<std::string> done_; // the ids of the quests that he can turn in
    std::uint32_t quests_told_;     // the log's revision then
    std::int64_t level_;            // that he knows of
    Powers powers_;
    std::string news_; // of his last level
    Tick updated_;
    std::optional<Tick> told_level_;
    bool has_told_of_doors_ = false, has_told_of_needs_ = false;
};

} // namespace qm
