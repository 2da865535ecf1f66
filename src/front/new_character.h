// What a new character can be: the classes and hair styles that are offered.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "characters/class_choice.h"
#include "characters/hair.h"
#include "characters/player.h"

namespace qm {

struct OfferedClass {
    std::string_view name, role, summary;
    std::array<std::string_view, 3> details;
    Rgb accent;
};
// Each of `OFFERED_CLASSES`, in their order.
extern const std::array<OfferedClass, OFFERED_CLASSES.size()> CLASS_CHOICES;

// All hair styles that there are pictures of, in the order in which they are shown.
std::vector<OfferedHair> offered_hair(const HairStyles& styles);

// "1-Buzz-Cut-Hair.png" is "1 Buzz Cut Hair".
std::string hair_label(std::string_view picture);

struct HairChoice {
    std::string style;
    Rgb colour;
    bool operator==(const HairChoice&) const = default;
};

// Somebody who looks as the new character will, in the clothes that everybody begins with.
Player sample_character(const HairChoice& hair, std::string_view jobclass = {});

} // namespace qm
