#include "effects/abilities.h"

#include <gtest/gtest.h>

#include "effects/animals.h"

namespace {

using namespace effects;

// The abilities of the game have rows of their own, so nothing else plays these.
TEST(Effects, ShowTheAnimalThatANewAbilityNames) {
    const Ability abilities[] = {
        {"Stray", "Beast Master Line", "A dog from nowhere bites 1 target enemy."},
        {"Hiccup", "Dragon Form", "It burns 1 target enemy."},
        {"Long Shadow", "Griffin Form", "Wings darken the field."},
    };
    const std::string_view shown[] = {"hound", "young dragon", "griffin"};
    for (std::size_t i = 0; i < std::size(abilities); ++i) {
        const Guest guest = guessed_style(abilities[i]).guest;
        EXPECT_EQ(guest.who, shown[i]);
        EXPECT_TRUE(animal(guest.who, 0)) << guest.who;
        EXPECT_NO_THROW(way_named(guest.way));
    }
}

} // namespace
