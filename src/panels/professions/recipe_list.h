#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "characters/player.h"
#include "rules/recipes.h"

namespace qm {

// The recipes of a profession under the headers of their levels, and which one is chosen: never a header.
class RecipeList {
public:
    enum class Verdict { craftable, lacks_materials, level_too_low };
    struct Row {
        const Recipe* recipe; // nullptr for a header
        LevelRange levels;
        Verdict verdict = Verdict::lacks_materials;
    };

    RecipeList() = default;
    // The skill as in SKILLS.
    explicit RecipeList(std::string_view skill);

    const std::string& skill() const { return skill_; }
    const std::vector<Row>& rows() const { return rows_; }
    int chosen() const { return chosen_; }

    // Gives each row its verdict. Says whether any is another one than before.
    bool judge(const Player& player);
    // Chooses the next recipe up (-1) or down (1), over either end to the other one.
    void step(int way);
    // Moves the choice by so many rows, headers among them, and no further than the ends.
    void jump(int by);

    // "Smithing Lv 1-5", "Charcoal", "Iron Helm (lvl 10+)"
    std::string label(const Row& row) const;
    // All that there is to know about a recipe, line by line.
    std::vector<std::string> card(const Row& row, const Player& player) const;

private:
    std::string skill_;
    std::vector<Row> rows_;
    int chosen_ = 0;
};

} // namespace qm
