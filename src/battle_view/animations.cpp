#include "battle_view/animations.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "base/words.h"
#include "rules/status.h"

namespace qm::battle_view {
namespace {

// Whether an effect is the sign of a common status, and stays with its target. Every other one stays where he stood.
bool is_worn(const std::string& effect) {
    const auto means_it = [&](const StatusInfo& status) {
        return status.is_common && (effect == status.key || effect == status.canonical);
    };
    return is_one_of(effect, {"paralyze", "poisoned"}) || std::ranges::any_of(status_table(), means_it);
}

bool is_about_mana(const std::string& words) {
    const auto means_mana = [](const std::string& word) { return word == "mana" || word == "mp"; };
    return words == "elixir" || words == "ether" || std::ranges::any_of(split(words, ' '), means_mana);
}

} // namespace

// The order is the preference, and a repeated or empty name is dropped. "MP_Potion" gives "mana",
// "MP_Potion", "MP Potion" and "heal"; "blood_rend" gives itself, "blood rend" and "bleed". A
// blank request gives an empty list, so that `play` finds nothing.
std::vector<std::string> effect_candidates(std::string_view wanted) {
    const std::string name(trim(wanted)), with_blanks = replace_all(name, "_", " "), words = lower(with_blanks);
    std::vector<std::string> names;
    const auto add = [&names](std::string candidate) {
        if (!candidate.empty() && std::ranges::find(names, candidate) == names.end())
            names.push_back(std::move(candidate));
    };
    if (is_about_mana(words)) add("mana");
    add(name);
    add(with_blanks);
    add(replace_all(name, " ", "_"));
    if (is_about_mana(words)) add("heal");
    if (words == "blood rend") add("bleed");
    return names;
}

Animations::Animations(EffectSheets& sheets) : effects_(sheets) {
    const std::string in_every_fight[] = {"slash"};
    effects_.preload(in_every_fight);
}

std::string Animations::play(const ActionSight& sight, bool by_enemy, Point centre, Tick now) {
    const std::vector<std::string> candidates = effect_candidates(sight.effect);
    log_line("[FX][PLAY] request='{}' candidates={}", sight.effect, join(candidates, ", "));
    for (const std::string& name : candidates) {
        // The options are built anew for each candidate, because `trigger` is handed them by move
        // even when it refuses the name.
        EffectOptions options{.source = sight.actor_id, .target = sight.target_id, .loop = false};
        if (!is_worn(lower(name))) options.fixed_pos = centre;
        if (by_enemy && name == "slash") options.flip_h = true;
        if (!effects_.trigger(name, now, std::move(options))) continue;
        log_line("[FX][PLAY][OK] anim='{}'", name);
        return name;
    }
    log_line("[FX][PLAY][FAIL] no candidate worked for requested anim='{}'", sight.effect);
    return {};
}

} // namespace qm::battle_view
