#include "abilities.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <sstream>

#include "dyes.h"

namespace effects {

namespace {

// The first word that occurs decides. What helps comes first, then what is named most plainly.
constexpr auto HINTS = std::to_array<Named>({
    {"cleanse", {"gather", {dyes::FROST, dyes::STEEL, 2}}},
    {"heal", {"heal", {dyes::MEND, dyes::HOLY, 2}}},
    {"barrier", {"dome", {dyes::HOLY, dyes::STEEL, 2}}},
    {"dog", {"nip", {dyes::STEEL, dyes::BLOOD, 1}, {"hound", "bites"}}},
    {"hound", {"nip", {dyes::STEEL, dyes::BLOOD, 1}, {"hound", "bites"}}},
    {"herd", {"stampede", {dyes::DUST, dyes::DUST, 3, "ram"}}},
    {"dragon", {"breath", {dyes::FLAME, dyes::FLAME, 1}, {"young dragon", "breathes"}}},
    {"griffin", {"claws", {dyes::HOLY, dyes::STEEL, 1}, {"griffin", "swoops"}}},
    {"arrow", {"shot", {dyes::STEEL, dyes::HEART, 2}}},
    {"bow", {"shot", {dyes::STEEL, dyes::HEART, 2}}},
    {"bite", {"bite", {dyes::BLOOD, dyes::BLOOD, 1}}},
    {"claw", {"claws", {dyes::BLOOD, dyes::BLOOD, 1}}},
    {"spear", {"thrust", {dyes::STEEL, dyes::SPARK, 2}}},
    {"stab", {"thrust", {dyes::STEEL, dyes::SPARK, 1}}},
    {"lightning", {"bolt", {dyes::SPARK, dyes::STORM, 2}}},
    {"thunder", {"bolt", {dyes::SPARK, dyes::STORM, 2}}},
    {"shock", {"bolt", {dyes::SPARK, dyes::STORM, 1}}},
    {"paralyze", {"bolt", {dyes::SPARK, dyes::STORM, 1}}},
    {"explo", {"explosion", {dyes::FLAME, dyes::SMOKE, 2}}},
    {"fire", {"fire", {dyes::FLAME, dyes::EMBER, 2}}},
    {"flame", {"fire", {dyes::FLAME, dyes::EMBER, 2}}},
    {"burn", {"fire", {dyes::FLAME, dyes::EMBER, 1}}},
    {"frost", {"crystals", {dyes::FROST, dyes::FROST, 2}}},
    {"ice", {"crystals", {dyes::FROST, dyes::FROST, 2}}},
    {"chill", {"crystals", {dyes::FROST, dyes::FROST, 1}}},
    {"frozen", {"crystals", {dyes::FROST, dyes::FROST, 2}}},
    {"wave", {"wave", {dyes::WAVE, dyes::FROST, 2}}},
    {"sea", {"wave", {dyes::WAVE, dyes::FROST, 2}}},
    {"water", {"water", {dyes::WAVE, dyes::FROST, 2}}},
    {"wind", {"wind", {dyes::BREEZE, dyes::LEAF, 2}}},
    {"storm", {"wind", {dyes::STORM, dyes::LEAF, 2}}},
    {"sand", {"wind", {dyes::DUST, dyes::SOIL, 2}}},
    {"rock", {"boulder", {dyes::SOIL, dyes::DUST, 2}}},
    {"stone", {"boulder", {dyes::SOIL, dyes::DUST, 1}}},
    {"earth", {"crystals", {dyes::SOIL, dyes::DUST, 2}}},
    {"poison", {"slime", {dyes::TOXIN, dyes::TOXIN, 2}}},
    {"plague", {"slime", {dyes::TOXIN, dyes::SHADE, 2}}},
    {"blood", {"drain", {dyes::BLOOD, dyes::HEART, 2}}},
    {"bleed", {"cut", {dyes::BLOOD, dyes::BLOOD, 1}}},
    {"sleep", {"daydream", {dyes::SPIRIT, dyes::STEEL, 2, "zed"}}},
    {"drowsy", {"daydream", {dyes::SPIRIT, dyes::STEEL, 1, "zed"}}},
    {"charm", {"hearts", {dyes::HEART, dyes::HOLY, 2}}},
    {"song", {"song", {dyes::HEART, dyes::HOLY, 2}}},
    {"sing", {"song", {dyes::HEART, dyes::HOLY, 2}}},
    {"confuse", {"daydream", {dyes::SPIRIT, dyes::STEEL, 2, "question"}}},
    {"light", {"beam", {dyes::HOLY, dyes::STEEL, 2}}},
    {"sun", {"beam", {dyes::HOLY, dyes::STEEL, 3}}},
    {"shadow", {"shadow", {dyes::SHADE, dyes::SPIRIT, 1}}},
    {"taunt", {"shout", {dyes::FLAME, dyes::HOLY, 2}}},
    {"weaken", {"sink", {dyes::SHADE, dyes::SPIRIT, 2}}},
    {"silence", {"shadow", {dyes::SHADE, dyes::SPIRIT, 1}}},
    {"cut", {"cut", {dyes::STEEL, dyes::SPARK, 1}}},
    {"blade", {"cut", {dyes::STEEL, dyes::SPARK, 2}}},
});

std::string_view value_after(std::string_view line, std::string_view key) {
    if (!line.starts_with(key)) return {};
    line.remove_prefix(key.size());
    const std::size_t first = line.find_first_not_of(' ');
    return first == line.npos ? std::string_view() : line.substr(first, line.find_last_not_of(" \r") + 1 - first);
}

}  // namespace

std::vector<Ability> read_abilities(std::string_view skills) {
    std::istringstream stream{std::string(skills)};
    std::vector<Ability> all;
    std::string section;
    for (std::string line; std::getline(stream, line);) {
        if (!line.empty() && line.back() == '\r') line.pop_back();
        if (const std::string_view name = value_after(line, "Name:"); !name.empty())
            all.push_back({std::string(name), section, {}});
        else if (const std::string_view text = value_after(line, "Description:"); !text.empty() && !all.empty())
            all.back().description = text;
        else if (line.ends_with(';')) section = line.substr(0, line.size() - 1);
    }
    return all;
}

Style guessed_style(const Ability& ability) {
    std::string text = " " + ability.name + " " + ability.description + " " + ability.section;
    std::ranges::transform(text, text.begin(),
                           [](unsigned char letter) { return std::isalpha(letter) ? std::tolower(letter) : ' '; });
    for (const Named& hint : HINTS)
        if (text.find(" " + std::string(hint.name)) != text.npos) return hint.style;
    return {"impact", {dyes::SPARK, dyes::DUST, 1}};
}

}  // namespace effects
