// What the words of the ability catalogue do. An ability has no code of its own: its base damage, its roll and scaling
// lines and its description are read here, once for each entry, and `workup_ability` acts on what was found.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "model/action_result.h"
#include "model/tally.h"

namespace qm {

// "12*3 slash": three hits of 12. "8*# bleed": one hit of 8 for each bleeding wound of the target.
struct HitWords {
    std::int64_t base = 0;
    std::int64_t hits = 1;
    bool per_bleed_stack = false;
    bool operator==(const HitWords&) const = default;
};
HitWords parse_hits_and_base(std::string_view damage_text);

// The first whole number, held within 0 to 100.
std::int64_t extract_chance_percent(std::string_view text, std::int64_t fallback);
// The first whole number before a percent sign.
std::optional<std::int64_t> extract_percent(std::string_view text);

// Abilities of chance have up to three damage texts instead of one.
struct RollWords {
    std::optional<HitWords> low, high, jackpot;
    std::int64_t high_chance = 0, jackpot_chance = 0; // in percent
    bool any() const { return low || high || jackpot; }
};
// From the entry's "key: value" lines, the keys in lower case.
RollWords read_roll_words(const std::map<std::string, std::string, std::less<>>& fields);

struct RollVariant {
    HitWords hits;
    std::string_view label; // "Low", "High" or "Jackpot"
};
// `draw` is a number from 0 up to 100. Only for words that have a variant.
RollVariant pick_roll_variant(const RollWords& rolls, double draw);

enum class ScalingStat { strength, intelligence, speed, luck, speed_and_luck };
ScalingStat scale_stat_from_hint(std::string_view hint, bool spell);
std::int64_t scale_bonus(const Tally& stats, ScalingStat stat);

// What is left of one hit after the target's defence; at least 1 of anything above 0.
std::int64_t mitigate_damage(const Tally& target_stats, std::int64_t raw, std::string_view channel);

struct BarrierWords {
    std::int64_t physical = 0, magic = 0;
    bool any() const { return physical > 0 || magic > 0; }
    bool operator==(const BarrierWords&) const = default;
};
BarrierWords extract_barrier_gain(std::string_view description);
BarrierWords extract_barrier_break(std::string_view description);

// Statuses that the description puts on its target. One that it takes away or wards off is none of them: "removes
// poison", "cannot be stunned".
std::vector<AppliedStatus> extract_statuses(std::string_view description);
// Canonical names of the statuses that the description takes away: those it names, or all for "all debuffs" and the
// like.
std::vector<std::string> extract_cleansed_statuses(std::string_view description);

// Everything that one catalogue entry says about what it does.
struct AbilityWording {
    HitWords damage;
    RollWords rolls;
    std::optional<std::int64_t> success_percent; // absent: never fails and draws no random number
    ScalingStat scaling = ScalingStat::strength;
    std::optional<std::int64_t> heal_percent; // of the damage dealt
    bool mentions_heal = false;
    BarrierWords barrier_gain, barrier_break;
    std::vector<AppliedStatus> statuses;
    std::vector<std::string> cleansed;
};

} // namespace qm
