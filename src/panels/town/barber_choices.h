// What the barber offers, and what it means for a character to choose from it.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "characters/hair.h"

namespace qm {

// The names of `HAIR_COLOURS`, in softer colours.
extern const HairPalette BARBER_COLOR_CHOICES;

// The swatch that stands for somebody's own colour: that of the same name, else the nearest.
int barber_swatch_of(const std::optional<Rgb>& own);
// What somebody would get with this swatch. The one that stands for his own colour leaves it as it is.
Rgb barber_colour(int swatch, const std::optional<Rgb>& own);

// "1-Buzz-Cut-Hair.png" is "Buzz Cut Hair". For a picture or a token.
std::string barber_hair_style_label(std::string_view name);
// The hair styles sorted by label: all that there are pictures of, and the customer's `own` in any case.
std::vector<OfferedHair> barber_hair_entries(const HairStyles& styles, const std::string& own);

} // namespace qm
