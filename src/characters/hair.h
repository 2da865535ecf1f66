// Hair styles and colours. A style is known by its token, the name of its picture made plain: "1-Buzz-Cut-Hair.png" is
// "1_buzz_cut_hair".
#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"

namespace qm {

inline constexpr std::string_view DEFAULT_HAIR_STYLE = "1_buzz_cut_hair";

struct HairColour {
    std::string_view name;
    Rgb colour;
};
using HairPalette = std::array<HairColour, 24>;
// The colours that new characters choose from.
extern const HairPalette HAIR_COLOURS;

struct OfferedHair {
    std::string style; // its token
    std::string label;
};

// The token of a picture's or an item's name, with or without folder and extension. Paper-doll art finds its wearer by
// the same rule.
std::string sprite_token(std::string_view name);

// A hair style as records and packets carry it; the default one for an empty name. Whether there is a picture of it is
// the business of `HairStyles`.
std::string canonical_hair_style(std::string_view style);

// The styles that there are pictures of. Made from a list of files, and made anew when the files change.
class HairStyles {
public:
    // What `Assets::list` finds in "tiles/player/hair". Without any picture there are the styles that the game always
    // had.
    explicit HairStyles(const std::vector<std::string>& pictures);

    // From token to picture, in the order in which lists show them.
    const std::map<std::string, std::string, std::less<>>& pictures() const { return pictures_; }
    std::string default_style() const;

    // The style that a name means: by its token, else by an older spelling such as "male_hair_01", or one whose leading
    // number has changed since.
    std::optional<std::string> find(std::string_view name) const;
    // The style of a character, who always has one: the default one without a name, and a name without a picture stays
    // what it is.
    std::string canonical(std::string_view name) const;

private:
    std::map<std::string, std::string, std::less<>> pictures_;
};

} // namespace qm
