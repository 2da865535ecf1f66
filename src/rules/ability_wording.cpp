/*
 * Reads English ability text and turns it into numbers, statuses and roll variants that rules can
 * act on. Damage, chance and percent texts are scanned digit by digit, while descriptions are put
 * in lower case, cut into words and matched against short word patterns. For statuses, a pass over
 * the words first notes what the nearest verb does, and names are then looked up together with
 * that note. The words are views into a local lower-case string, so each reader keeps that string
 * alive and returns only numbers or copied strings. Damage and scaling arithmetic for the numbers
 * found stands here too.
 */
#include "rules/ability_wording.h"

#include <algorithm>
#include <span>

#include "base/numbers.h"
#include "base/text.h"
#include "rules/scan.h"
#include "rules/status.h"

namespace qm {
namespace {

struct Word {
    std::string_view text;       // letters, digits and underscores
    bool follows_blanks = false; // nothing but white space since the word before
    bool opens_sentence = false;
};
using Words = std::span<const Word>;

// The text is in lower case and must outlive the words.
std::vector<Word> split_words(std::string_view text) {
    const auto in_word = [](char c) { return is_letter_or_digit(c) || c == '_'; };
    std::vector<Word> words;
    std::size_t place = 0;
    while (place < text.size()) {
        // Starts out true and is cleared by any other character in the gap, so "2 physical,
        // barriers" breaks a pattern at the comma.
        Word word{.follows_blanks = true, .opens_sentence = words.empty()};
        for (; place < text.size() && !in_word(text[place]); ++place) {
            if (!is_blank(text[place])) word.follows_blanks = false;
            if (text[place] == '.' || text[place] == '!' || text[place] == '?' || text[place] == ';') {
                word.opens_sentence = true;
            }
        }
        const std::size_t start = place;
        while (place < text.size() && in_word(text[place])) ++place;
        word.text = text.substr(start, place - start);
        // Punctuation at the very end of the text leaves an empty word, which must not get in:
        // is_number would accept it.
        if (!word.text.empty()) words.push_back(word);
    }
    return words;
}

bool one_of(std::string_view word, std::span<const std::string_view> list) {
    return std::ranges::find(list, word) != list.end();
}

// True for an empty word as well, so callers rely on split_words never giving one. "3x" is not a
// number.
bool is_number(std::string_view word) { return std::ranges::all_of(word, is_digit); }

std::int64_t number_of(std::string_view word) {
    std::size_t place = 0;
    return read_number(word, place);
}

// Whether the words from `place` on are those of the phrase, with only white space between them.
bool phrase_at(Words words, std::size_t place, std::string_view phrase) {
    // Takes the phrase apart at single spaces, one word each round. A part that holds a hyphen or
    // an apostrophe can never match, since split_words cuts there. An empty phrase matches at any
    // place.
    for (bool first = true; !phrase.empty(); first = false, ++place) {
        const std::string_view part = phrase.substr(0, phrase.find(' '));
        phrase.remove_prefix(std::min(phrase.size(), part.size() + 1));
        if (place >= words.size() || words[place].text != part) return false;
        if (!first && !words[place].follows_blanks) return false;
    }
    return true;
}

// The largest N of "<verb> N <kind> barriers", where `is_verb` knows the verbs.
template <class IsVerb>
std::int64_t largest_barrier(Words words, std::string_view kind, IsVerb is_verb) {
    std::int64_t largest = 0;
    // The bound is written as a sum because size() - 3 would wrap round for a text of fewer than
    // three words.
    for (std::size_t i = 0; i + 3 < words.size(); ++i) {
        const bool barrier = words[i + 3].text.starts_with("barrier") && words[i + 3].follows_blanks;
        if (barrier && words[i + 2].text == kind && words[i + 2].follows_blanks && is_number(words[i + 1].text) &&
            words[i + 1].follows_blanks && is_verb(words[i].text)) {
            largest = std::max(largest, number_of(words[i + 1].text));
        }
    }
    return largest;
}

bool is_gain_verb(std::string_view word) {
    // The end of a word is enough: "regain".
    constexpr std::string_view VERBS[] = {"gain",   "gains",   "add",      "adds",    "grant",
                                          "grants", "restore", "restores", "recover", "recovers"};
    return std::ranges::any_of(VERBS, [word](std::string_view verb) { return word.ends_with(verb); });
}

bool is_break_verb(std::string_view word) {
    return word.ends_with("destroy") || word.ends_with("destroys") || word.ends_with("destroying");
}

// clang-format off
constexpr std::string_view CLEANSING_VERBS[] = {
    "cleanse", "cleanses", "cleansed", "cure", "cures", "cured",
    "purify", "purifies", "purified", "remove", "removes", "removed"};

// What ends the reach of a cleansing verb before it: "removes poison and leaves the target burned".
constexpr std::string_view OTHER_VERBS[] = {
    "add", "adds", "apply", "applies", "are", "attack", "attacks", "be", "become", "becomes", "cause", "causes",
    "causing", "deal", "deals", "dealing", "fall", "falls", "gain", "gains", "get", "gets", "give", "gives", "heal",
    "heals", "hit", "hits", "inflict", "inflicts", "inflicting", "is", "keep", "keeps", "knock", "knocks", "leave",
    "leaves", "leaving", "make", "makes", "put", "puts", "putting", "stand", "stands", "strike", "strikes", "take",
    "takes", "throw", "throws"};
// clang-format on

// "can't" falls into "can" and "t".
bool is_denial(std::string_view word) { return word == "cannot" || word == "not" || word == "t"; }

// "cannot be cleansed", "does not cleanse"
bool is_denied(Words words, std::size_t verb) {
    // Steps over "be" so that the word before it is judged: in "cannot be cleansed" the verb is
    // word 2, "be" is word 1, and "cannot" at word 0 denies it.
    if (verb > 0 && words[verb - 1].text == "be") --verb;
    return verb > 0 && is_denial(words[verb - 1].text);
}

// What happens to a status that is named at a certain word.
enum class Fate { applied, cleansed, prevented };

// For each word, what the nearest verb before it in its sentence does.
std::vector<Fate> fates_of(Words words) {
    std::vector<Fate> fates;
    // The fate carries over from word to word until another verb or a new sentence changes it. In
    // "removes poison and leaves the target burned", "removes" sets cleansed, which still holds at
    // "poison"; "leaves" sets applied, which holds at "burned".
    Fate fate = Fate::applied;
    for (std::size_t i = 0; i < words.size(); ++i) {
        if (words[i].opens_sentence) fate = Fate::applied;
        const std::string_view word = words[i].text;
        const std::string_view before = i > 0 ? words[i - 1].text : std::string_view{};
        if (one_of(word, CLEANSING_VERBS)) {
            // A denied cleansing leaves the status in force, so "cannot be cleansed" counts as
            // applied and not as prevented.
            fate = is_denied(words, i) ? Fate::applied : Fate::cleansed;
        } else if ((word == "be" && is_denial(before)) || (word == "to" && before == "immune")) {
            fate = Fate::prevented;
        } else if (one_of(word, OTHER_VERBS)) {
            fate = Fate::applied;
        }
        fates.push_back(fate);
    }
    // "poison is removed"
    for (std::size_t i = 0; i + 2 < words.size(); ++i) {
        const bool passive = words[i + 1].text == "is" || words[i + 1].text == "are";
        if (passive && fates[i + 2] == Fate::cleansed && one_of(words[i + 2].text, CLEANSING_VERBS)) {
            fates[i] = Fate::cleansed;
        }
    }
    return fates;
}

// Where one of the names stands with this fate; the first name that does decides, not the first place.
std::optional<std::size_t> find_mention(Words words, const std::vector<Fate>& fates, Fate fate,
                                        std::span<const std::string_view> names) {
    for (const std::string_view name : names) {
        // An empty name ends the list. It has to stop the search, because phrase_at would find an
        // empty phrase at the first word.
        if (name.empty()) break;
        for (std::size_t i = 0; i < words.size(); ++i) {
            // The fate is looked up at the first word of the name only.
            if (fates[i] == fate && phrase_at(words, i, name)) return i;
        }
    }
    return std::nullopt;
}

// The N of the next "for N turns".
std::optional<std::int64_t> turns_after(Words words, std::size_t place) {
    // Sentence ends and other statuses do not stop the search, so "poison and burn for 3 turns"
    // gives 3 to both. A stated 0 becomes 1.
    for (std::size_t i = place + 1; i + 2 < words.size(); ++i) {
        if (words[i].text == "for" && is_number(words[i + 1].text) && words[i + 2].text.starts_with("turn")) {
            return std::max<std::int64_t>(1, number_of(words[i + 1].text));
        }
    }
    return std::nullopt;
}

// "3 stacks of bleed"
std::int64_t bleed_stacks(Words words) {
    // The first such phrase in the text counts, and a stated 0 becomes 1. Without one a bleed is a
    // single stack.
    for (std::size_t i = 0; i + 3 < words.size(); ++i) {
        if (is_number(words[i].text) && (words[i + 1].text == "stack" || words[i + 1].text == "stacks") &&
            words[i + 2].text == "of" && words[i + 3].text.starts_with("bleed")) {
            return std::max<std::int64_t>(1, number_of(words[i].text));
        }
    }
    return 1;
}

} // namespace

HitWords parse_hits_and_base(std::string_view damage_text) {
    const std::string text = lower(damage_text);
    HitWords words{.per_bleed_stack = contains(text, "#") && contains(text, "bleed")};
    std::size_t place = find_digit(text, 0);
    if (place == text.size()) return words;
    // Read through a copy of the place, so that the loop below starts again at this same number
    // and can still find a star after it.
    std::size_t after_first = place;
    words.base = read_number(text, after_first);

    // Looks for the first pair of the form "N*M", which overrides the base taken from the first
    // number. "5 then 12*3" first sets base 5, then returns base 12 with 3 hits. In "8*# bleed" no
    // digit follows the star, so base 8 and one hit remain.
    while (place < text.size()) {
        const std::int64_t base = read_number(text, place);
        const std::size_t star = skip_blanks(text, place);
        if (star < text.size() && text[star] == '*') {
            std::size_t second = skip_blanks(text, star + 1);
            if (second < text.size() && is_digit(text[second])) {
                // Once a pair is written, neither side may be 0: "0*3" gives base 1 with 3 hits.
                words.base = std::max<std::int64_t>(1, base);
                words.hits = std::max<std::int64_t>(1, read_number(text, second));
                return words;
            }
        }
        place = find_digit(text, place);
    }
    return words;
}

std::int64_t extract_chance_percent(std::string_view text, std::int64_t fallback) {
    // The fallback passes through the same bounds as a number from the text.
    return bound<std::int64_t>(first_number(text).value_or(fallback), 0, 100);
}

std::optional<std::int64_t> extract_percent(std::string_view text) {
    // Numbers without a sign are passed over: "2 hits, heals 30 %" gives 30. Blanks before the
    // sign are allowed.
    for (std::size_t place = find_digit(text, 0); place < text.size(); place = find_digit(text, place)) {
        const std::int64_t number = read_number(text, place);
        const std::size_t sign = skip_blanks(text, place);
        if (sign < text.size() && text[sign] == '%') return number;
    }
    return std::nullopt;
}

RollWords read_roll_words(const std::map<std::string, std::string, std::less<>>& fields) {
    const auto text_of = [&fields](std::string_view name) {
        const auto field = fields.find(name);
        // A missing field and a blank one both come out as empty text, so neither makes a variant.
        return field == fields.end() ? std::string_view{} : trim(field->second);
    };
    const auto hits_of = [&text_of](std::string_view name) -> std::optional<HitWords> {
        const std::string_view text = text_of(name);
        if (text.empty()) return std::nullopt;
        return parse_hits_and_base(text);
    };
    RollWords rolls{.low = hits_of("low roll"), .high = hits_of("high roll"), .jackpot = hits_of("jackpot")};
    // The fallback chances of 25 and 5 apply only if the variant itself is there; otherwise the
    // chance falls back to 0.
    rolls.high_chance = extract_chance_percent(text_of("base chance for high roll"), rolls.high ? 25 : 0);
    rolls.jackpot_chance = extract_chance_percent(text_of("base chance for jackpot"), rolls.jackpot ? 5 : 0);
    // The jackpot keeps its full chance and the high roll gives way, so the two never pass 100
    // together: a jackpot of 30 and a high roll of 90 become 30 and 70.
    rolls.high_chance = std::min(rolls.high_chance, 100 - rolls.jackpot_chance);
    return rolls;
}

RollVariant pick_roll_variant(const RollWords& rolls, double draw) {
    const auto jackpot_chance = static_cast<double>(rolls.jackpot_chance);
    const auto high_chance = static_cast<double>(rolls.high_chance);
    // The draw is cut into bands, jackpot first. With chances of 5 and 25, a draw below 5 is the
    // jackpot, one from 5 to below 30 is high, and the rest is low. If no low text exists, the
    // rest goes to the high roll, and failing that to the jackpot.
    if (rolls.jackpot && draw < jackpot_chance) return {*rolls.jackpot, "Jackpot"};
    if (rolls.high && draw < jackpot_chance + high_chance) return {*rolls.high, "High"};
    if (rolls.low) return {*rolls.low, "Low"};
    if (rolls.high) return {*rolls.high, "High"};
    return {rolls.jackpot.value_or(HitWords{}), "Jackpot"};
}

ScalingStat scale_stat_from_hint(std::string_view hint, bool spell) {
    const std::string words = lower(hint);
    // The pair has to be tested before the single stats, or "SPD + LCK" would end at speed. Among
    // the rest the first match wins, so a hint with both STR and SPD scales with strength.
    if (contains(words, "spd") && contains(words, "lck")) return ScalingStat::speed_and_luck;
    if (contains(words, "str")) return ScalingStat::strength;
    if (contains(words, "int")) return ScalingStat::intelligence;
    if (contains(words, "spd")) return ScalingStat::speed;
    if (contains(words, "lck")) return ScalingStat::luck;
    return spell ? ScalingStat::intelligence : ScalingStat::strength;
}

std::int64_t scale_bonus(const Tally& stats, ScalingStat stat) {
    const auto share = [](std::int64_t points, std::int64_t divisor) {
        return std::max<std::int64_t>(0, floor_div(points, divisor));
    };
    switch (stat) {
        case ScalingStat::speed_and_luck:
            // The two stats are added before the division, so their remainders count together: 4
            // and 8 give 12 / 6 = 2, where separate shares would give 0 and 1.
            return share(stats["SPD"] + stats["LCK"], 6);
        case ScalingStat::strength:
            return share(stats["STR"], 5);
        case ScalingStat::intelligence:
            return share(stats["INT"], 5);
        case ScalingStat::speed:
            return share(stats["SPD"], 5);
        case ScalingStat::luck:
            return share(stats["LCK"], 5);
    }
    return 0;
}

std::int64_t mitigate_damage(const Tally& target_stats, std::int64_t raw, std::string_view channel) {
    if (raw <= 0) return 0;
    const std::string kind = lower(channel);
    if (kind == "true") return raw;
    const bool piercing = contains(kind, "piercing");
    // Only these two exact channels use MDEF. Any other text, an empty one included, is met by
    // DEF.
    const std::int64_t defence = target_stats[kind == "magic" || kind == "magic_piercing" ? "MDEF" : "DEF"];
    // Half of it counts, and against piercing damage half of three quarters.
    const std::int64_t reduction =
        piercing ? floor_div<std::int64_t>(defence * 3, 8) : floor_div<std::int64_t>(defence, 2);
    // With raw 20 and a defence of 9, normal damage loses floor(9 / 2) = 4 and leaves 16, while
    // piercing damage loses floor(27 / 8) = 3 and leaves 17. A defence below 0 would add to the
    // damage, as only the result is bounded.
    return std::max<std::int64_t>(1, raw - reduction);
}

BarrierWords extract_barrier_gain(std::string_view description) {
    const std::string text = lower(description);
    const std::vector<Word> words = split_words(text);
    BarrierWords gain{largest_barrier(words, "physical", is_gain_verb), largest_barrier(words, "magic", is_gain_verb)};
    // "gain 2 physical barriers and 1 magic barrier" names the verb once.
    for (std::size_t i = 4; i + 3 < words.size(); ++i) {
        const bool second = words[i].text == "and" && is_number(words[i + 1].text) && words[i + 2].text == "magic" &&
                            words[i + 3].text.starts_with("barrier");
        // The slice is exactly four words long, so the physical phrase has to end right before
        // "and". In the example above, "and" is word 4, the slice is "gain 2 physical barriers",
        // and magic becomes 1.
        if (second && largest_barrier(Words(words).subspan(i - 4, 4), "physical", is_gain_verb) > 0) {
            gain.magic = std::max(gain.magic, number_of(words[i + 1].text));
        }
    }
    return gain;
}

BarrierWords extract_barrier_break(std::string_view description) {
    const std::string text = lower(description);
    const std::vector<Word> words = split_words(text);
    return {largest_barrier(words, "physical", is_break_verb), largest_barrier(words, "magic", is_break_verb)};
}

std::vector<AppliedStatus> extract_statuses(std::string_view description) {
    const std::string text = lower(description);
    const std::vector<Word> words = split_words(text);
    const std::vector<Fate> fates = fates_of(words);
    std::vector<AppliedStatus> statuses;
    // The table sets the order of the result, and each of its entries is added at most once
    // however often the text names it.
    for (const StatusInfo& status : status_table()) {
        const auto place = find_mention(words, fates, Fate::applied, status.words);
        if (!place) continue;
        // The duration in the text wins over the one in the table. The key is copied into a string
        // of its own.
        statuses.push_back({std::string(status.key), turns_after(words, *place).value_or(status.turns),
                            status.key == "bleed" ? bleed_stacks(words) : 1});
    }
    return statuses;
}

std::vector<std::string> extract_cleansed_statuses(std::string_view description) {
    const std::string text = lower(description);
    const std::vector<Word> words = split_words(text);
    bool cleanses = false, everything = false;
    for (std::size_t i = 0; i < words.size(); ++i) {
        // One denied "cleanse" or "cleansed" anywhere voids the whole description, even if another
        // sentence removes something. Denials of the other verbs are left to fates_of.
        if (words[i].text.starts_with("cleans") && is_denied(words, i)) return {};
        cleanses |= one_of(words[i].text, CLEANSING_VERBS);
        everything |= words[i].text == "all";
    }
    if (!cleanses) return {};
    // Needs "all" as a word of its own as well as one of these phrases, in any part of the text.
    // The single names are then not looked at.
    if (everything &&
        contains_any(text, {"negative status", "status ailment", "all status effects", "debuff", "all ailments"})) {
        return {negative_statuses().begin(), negative_statuses().end()};
    }

    const std::vector<Fate> fates = fates_of(words);
    std::vector<std::string> statuses;
    for (const StatusInfo& status : status_table()) {
        if (find_mention(words, fates, Fate::cleansed, status.words)) statuses.emplace_back(status.canonical);
    }
    // These three are looked up by their own name instead of a table entry's words, under the same
    // rule of fate, and come after the table's results.
    for (const std::string_view name : {"slow", "fury", "death"}) {
        if (find_mention(words, fates, Fate::cleansed, {&name, 1})) statuses.emplace_back(name);
    }
    return statuses;
}

} // namespace qm
