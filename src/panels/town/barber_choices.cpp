/*
 * Prepares the barber's palette and list of styles, and links a character's own look to them. The
 * own colour is matched to one swatch, and choosing that swatch gives back the exact colour
 * instead of the softened one.
 */
#include "panels/town/barber_choices.h"

#include <algorithm>
#include <tuple>

#include "base/text.h"

namespace qm {

namespace {

// Keeps the brightest channel and brings the others a third nearer to it: 200, 100, 50 becomes
// 200, 134, 100.
HairPalette softened(HairPalette palette) {
    for (auto& [name, colour] : palette) {
        const int brightest = std::max({colour.r, colour.g, colour.b});
        for (auto* channel : {&colour.r, &colour.g, &colour.b}) {
            *channel = static_cast<std::uint8_t>(brightest - (brightest - *channel) * 2 / 3);
        }
    }
    return palette;
}

} // namespace

const HairPalette BARBER_COLOR_CHOICES = softened(HAIR_COLOURS);

int barber_swatch_of(const std::optional<Rgb>& own) {
    if (!own) return 0;
    const auto first_colour = std::ranges::find(HAIR_COLOURS, *own, &HairColour::colour);
    const auto distance = [&](const HairColour& swatch) {
        // -1 is below any squared distance, so the swatch of the same name wins even if softening
        // moved it away.
        if (first_colour != HAIR_COLOURS.end() && first_colour->name == swatch.name) return -1;
        const int r = swatch.colour.r - own->r, g = swatch.colour.g - own->g, b = swatch.colour.b - own->b;
        return r * r + g * g + b * b;
    };
    return static_cast<int>(std::ranges::min_element(BARBER_COLOR_CHOICES, {}, distance) -
                            BARBER_COLOR_CHOICES.begin());
}

Rgb barber_colour(int swatch, const std::optional<Rgb>& own) {
    return own && swatch == barber_swatch_of(own) ? *own : BARBER_COLOR_CHOICES.at(std::size_t(swatch)).colour;
}

std::string barber_hair_style_label(std::string_view name) {
    // Without a separator npos + 1 wraps to 0, and the whole name stays.
    name = name.substr(name.find_last_of("/\\") + 1);
    const std::string plain(name.substr(0, name.rfind('.')));
    std::vector<std::string> words = split(replace_all(replace_all(plain, "_", " "), "-", " "), ' ');
    std::erase(words, "");
    if (words.empty()) return "Default Hair";

    // A leading number or "hair" goes only while another word remains, so "12.png" still becomes
    // "12 Hair".
    if (words.size() > 1 && words[0].find_first_not_of("0123456789") == std::string::npos) words.erase(words.begin());
    if (words.size() > 1 && equal_ignoring_case(words[0], "hair")) words.erase(words.begin());
    for (std::string& word : words) word = capitalize(word);
    const std::string label = join(words, " ");
    return contains(lower(label), "hair") ? label : label + " Hair";
}

std::vector<OfferedHair> barber_hair_entries(const HairStyles& styles, const std::string& own) {
    std::vector<OfferedHair> entries;
    for (const auto& [style, picture] : styles.pictures()) entries.push_back({style, barber_hair_style_label(picture)});
    if (!styles.pictures().contains(own)) entries.push_back({own, barber_hair_style_label(own)});
    // The style breaks ties, as different pictures can have the same label.
    std::ranges::sort(entries, {}, [](const OfferedHair& hair) { return std::tie(hair.label, hair.style); });
    return entries;
}

} // namespace qm
