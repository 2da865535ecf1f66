// Job classes and the numbers that follow from a level: hit points, mana, experience. Client and server compute them
// here, so that both arrive at the same.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace qm {

// "bowman" and "ARCHER" give "Archer"; an unknown class is put in title case; empty stays empty.
std::string canon_jobclass_name(std::string_view name);

struct Maxima {
    std::int64_t hp;
    std::int64_t mp;
    bool operator==(const Maxima&) const = default;
};
// At this level a class is taken, or changed; it counts from there on.
inline constexpr std::int64_t CLASS_CHOICE_LEVEL = 10;
Maxima compute_max_hp_mp(std::int64_t level, std::string_view jobclass);

std::int64_t exp_to_next_level_for(std::int64_t level);
std::int64_t exp_floor_for_level(std::int64_t level);
std::int64_t total_exp_from_level_exp(std::int64_t level, std::int64_t exp);

inline constexpr std::string_view BASE_PLAYER_SPRITE_PATH = "data/tiles/player/base.png";
// The sheet of a class; empty when there is none.
std::string class_sprite_for(std::string_view jobclass);
// Whether a character's sheet may be replaced by that of his class: not one that the player uploaded or chose.
bool can_autoset_class_sprite(std::string_view sprite_path);

} // namespace qm
