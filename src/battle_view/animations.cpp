#include "battle_view/animations.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"

namespace qm::battle_view {
namespace {

// The effects that stay with their target. Every other one stays where he stood.
constexpr std::string_view OF_STATUSES[] = {
    "stun",     "bleed",    "blind",    "dazed",    "sleep",    "burned",    "drowsy",    "frozen",   "poison",
    "blinded",  "bruised",  "charmed",  "chilled",  "plagued",  "shocked",   "silence",   "stunned",  "taunted",
    "confused", "crippled", "paralyze", "poisoned", "weakened", "frostbite", "paralyzed", "staggered"};

bool is_about_mana(const std::string& words) {
    const auto means_mana = [](const std::string& word) { return word == "mana" || word == "mp"; };
    return words == "elixir" || words == "ether" || std::ranges::any_of(split(words, ' '), means_mana);
}

} // namespace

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
        EffectOptions options{.source = sight.actor_id, .target = sight.target_id, .loop = false};
        if (std::ranges::find(OF_STATUSES, lower(name)) == std::end(OF_STATUSES)) options.fixed_pos = centre;
        if (by_enemy && name == "slash") options.flip_h = true;
        if (!effects_.trigger(name, now, std::move(options))) continue;
        log_line("[FX][PLAY][OK] anim='{}'", name);
        return name;
    }
    log_line("[FX][PLAY][FAIL] no candidate worked for requested anim='{}'", sight.effect);
    return {};
}

} // namespace qm::battle_view
