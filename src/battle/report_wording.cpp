#include "battle/report_wording.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "rules/field_spells.h"
#include "rules/scan.h"
#include "rules/status.h"

namespace qm {
namespace {

constexpr std::pair<std::string_view, std::int64_t> USUAL_HEALING[] = {
    {"heal", 50}, {"greater heal", 150}, {"greaterheal", 150}};
constexpr std::int64_t USUAL_STATUS_TURNS = 3;

// The words of a text, in lower case.
std::vector<std::string> words_in(std::string_view text) {
    std::string plain = lower(text);
    for (char& c : plain) {
        if (!is_letter_or_digit(c) && c != '_') c = ' ';
    }
    std::vector<std::string> words = split(plain, ' ');
    std::erase(words, "");
    return words;
}

bool has_word(std::string_view text, std::initializer_list<std::string_view> wanted) {
    const std::vector<std::string> words = words_in(text);
    return std::ranges::find_first_of(words, wanted) != words.end();
}

bool reads_like_healing(const Report& report) {
    const ActionType type = action_type_named(report.action_type);
    const std::string name = lower(report.name);
    return has_word(effect_name(report.anim, type, name), {"heal", "greater_heal", "cure", "restore"}) ||
           (type == ActionType::spell && contains(name, "heal")) ||
           (type == ActionType::item && contains_any(name, {"heal", "potion"})) ||
           has_word(report.text, {"heal", "heals", "restore", "restores", "cure", "cures"});
}

// The first number that is a word of its own; 0 without one.
std::int64_t number_in(std::string_view text) {
    for (const std::string& word : words_in(text)) {
        if (std::ranges::all_of(word, is_digit)) return *first_number(word);
    }
    return 0;
}

std::int64_t predicted_healing(const std::string& spell_name, const Actor* actor) {
    const AbilityPtr spell = actor ? known_spell(*actor, spell_name) : nullptr;
    std::int64_t base = spell ? spell->facts().damage : 0;
    const std::string plain(trim(replace_all(lower(spell_name), "_", " ")));
    for (const auto& [name, amount] : USUAL_HEALING) {
        if (base <= 0 && name == plain) base = amount;
    }
    return base + (actor ? actor->stats["INT"] / 2 : 0);
}

} // namespace

std::int64_t amount_meant(const Report& report, const Actor* actor, const Actor& target) {
    if (report.target_hp || report.damage < 0 || !reads_like_healing(report)) return report.damage;
    if (const std::int64_t told = number_in(report.text); told > 0) return -told;
    return -bound<std::int64_t>(predicted_healing(report.name, actor), 0, target.max_hp - target.hp);
}

std::vector<AppliedStatus> statuses_meant(const Report& report) {
    constexpr std::string_view AFFECTED = "affected by ";
    const std::string text = lower(report.text);
    if (contains(text, "resist")) return {};
    const std::size_t place = text.find(AFFECTED);
    if (!report.applied_statuses.empty() || place == std::string::npos) return report.applied_statuses;

    const std::vector<std::string> words = words_in(text.substr(place + AFFECTED.size()));
    const std::string status = words.empty() ? "" : canonical_status_name(words.front());
    if (std::ranges::find(negative_statuses(), status) == negative_statuses().end()) return {};
    return {AppliedStatus{status, USUAL_STATUS_TURNS}};
}

} // namespace qm
