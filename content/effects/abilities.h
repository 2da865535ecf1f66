// Which animation an ability plays. The table in styles.cpp names it for every known ability; a new one gets a fitting
// one from the words of its name and description, so that it never lacks a picture.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "guests.h"

namespace effects {

struct Ability {
    std::string name, section, description;
};
std::vector<Ability> read_abilities(std::string_view skills);

struct Style {
    std::string_view animation;  // the name of a template
    Look look;
    Guest guest = {};
};
struct Named {
    std::string_view name;
    Style style;
};

// The table's row for a name; null without one. Monsters' abilities, items and everyday effects are in the same table.
const Style* chosen_style(std::string_view name);
Style guessed_style(const Ability& ability);
std::span<const Named> everyday_effects();  // effects that no abilities file lists

}  // namespace effects
