// Somebody to use items on and to strike, without any of what makes a player or a monster.
#pragma once

#include "model/actor.h"

struct Dummy : qm::Actor {
    Dummy(std::int64_t hit_points, std::int64_t maximum, std::int64_t of_level = 1, std::string of_class = "") {
        name = "Mira";
        hp = hit_points;
        max_hp = maximum;
        level = of_level;
        jobclass = std::move(of_class);
    }
    const std::string& player_id() const override { return name; }
    qm::ActionResult attack(Actor&, qm::Random&) override { return qm::ActionResult("Mira waits."); }
    std::optional<qm::ActionResult> respec_skill_tree() override {
        if (tree_is_broken) throw std::runtime_error("no tree");
        return has_tree ? std::optional(qm::ActionResult("The tree is bare.")) : std::nullopt;
    }
    bool has_tree = false, tree_is_broken = false;
};
