#pragma once

#include <cstdint>
#include <optional>

#include "play/panel.h"
#include "play/play.h"

namespace qm {

// Tells the player what he has to know at the moment when he needs it, at the top of the screen: what a new level
// brings, and each thing that only newcomers don't know once after a login.
class Advice final : public Panel {
public:
    explicit Advice(Play& play) : Panel(play, "ADVICE"), level_(play.player().level) {}

    Grip grip() const override { return Grip::closed; } // it has no picture of its own
    void update(Tick now) override;

private:
    void tell_of_level(Tick now);

    std::int64_t level_; // that he knows of
    Tick updated_;
    std::optional<Tick> told_level_;
    bool has_told_of_doors_ = false, has_told_of_needs_ = false;
};

} // namespace qm
