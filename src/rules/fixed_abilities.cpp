/*
 * Keeps a table of abilities with fixed numbers and texts, and carries them out. FixedAbility::use
 * checks the mana and the target, takes the cost and hands a Deed to the effect of the row; the
 * effect changes the actors and fills in the Deed, from which the text, the log line and the
 * result are then made. The make functions look rows up by name and give out shared objects, built
 * once in the order of the table. Only a spell with a cost or damage of its own gets a new object.
 */
#include "rules/fixed_abilities.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "model/actor.h"
#include "rules/plain_ability.h"
#include "rules/status.h"

namespace qm {
namespace {

// Declared ahead because a Row points to a function that takes a Deed, and a Deed refers to its
// Row.
struct Deed;
using Effect = void (*)(Deed&);

// One line of the table at the end of this part.
struct Row {
    std::string_view name;
    AbilityKind kind;
    // The damage is read by the spells that strike or heal, and for healing it is the amount
    // restored. Weapon blows go by `base` instead.
    std::int64_t cost, damage;
    std::string_view target_group, anim;
    Effect effect; // none: it costs nothing and says that it was used
    // What these mean depends on the effect. Weapon blows add `base` to a stat and multiply the
    // sum by `factor`; damaging spells multiply INT by `factor` and ignore `base`.
    double base, factor;
    // `text` and `log` are format texts with named places such as {user} and {n}. An empty `log`
    // writes no line.
    std::string_view text, log, description;
};

// One use of an ability: what an effect works with, and what it leaves for the text, the log and the result.
struct Deed {
    // The references are borrowed for a single use, so a Deed mustn't outlive the call that made
    // it.
    const Row& row;
    const AbilityFacts& ability;
    Actor& user;
    Actor& target; // the user himself when there is none
    Random& random;

    // A copy, so that an effect can add to it or replace it without touching the table.
    std::string text{row.text};
    std::int64_t n = 0; // the number in the text
    std::int64_t raw = 0, bonus = 0;
    // Goes into the result; healing is stored as a number below zero.
    std::int64_t damage = 0;
    std::int64_t lost = 0; // by the target, who may have had less than the damage
    bool poisoned = false;
    ActionExtras extras{};
};

std::int64_t whole_part(double value) { return static_cast<std::int64_t>(value); }

// HP stops at zero, but the full damage is still reported: 12 damage to a target with 5 HP gives
// `n` and `damage` 12, `lost` 5.
void take(Deed& deed, std::int64_t damage) {
    deed.n = deed.damage = damage;
    deed.lost = std::min(damage, deed.target.hp);
    deed.target.hp -= deed.lost;
}

// ---- Weapons and claws ----------------------------------------------------------------------------------------------

void hit(Deed& deed, double strength) {
    // Half of DEF, rounded down, comes off after the factor, and at least 1 damage remains. Bite
    // with STR 10 has raw 16, times 1.35 makes 21; DEF 7 takes 3 off, so 18 is dealt.
    const std::int64_t defence = floor_div<std::int64_t>(deed.target.stats["DEF"], 2);
    take(deed, std::max<std::int64_t>(1, whole_part(strength) - defence));
}

void blow(Deed& deed) {
    // `raw` is the strength before the factor and before defence, kept for the log line.
    deed.raw = whole_part(deed.row.base) + deed.user.stats.get("STR", 5);
    hit(deed, static_cast<double>(deed.raw) * deed.row.factor);
}

void shot(Deed& deed) {
    const Tally& stats = deed.user.stats;
    // SPD counts in full and LCK by half: Power Shot with SPD 9 and LCK 5 has raw 4 + 9 + 2 = 15,
    // and times 1.3 makes 19 before defence.
    deed.raw = whole_part(deed.row.base) + stats.get("SPD", 5) + floor_div<std::int64_t>(stats["LCK"], 2);
    hit(deed, static_cast<double>(deed.raw) * deed.row.factor);
}

void backstab(Deed& deed) {
    deed.raw = whole_part(deed.row.base) + deed.user.stats.get("STR", 5);
    // LCK 10 gives a chance of 30%; from LCK 60 on it stays at 80%.
    const double chance = std::min(0.8, static_cast<double>(deed.user.stats["LCK"] + 20) / 100);
    const bool critical = deed.random.chance(chance);
    // The factor counts only for a critical hit: raw 15 strikes with 45 then, and with 15
    // otherwise.
    hit(deed, static_cast<double>(deed.raw) * (critical ? deed.row.factor : 1));
    if (critical) deed.text += " (CRITICAL BACKSTAB!)";
}

// ---- Spells ---------------------------------------------------------------------------------------------------------

void cast(Deed& deed) {
    const double bonus = std::floor(static_cast<double>(deed.user.stats.get("INT", 5)) * deed.row.factor);
    // Takes the damage from the ability and not from the row, so a spell made with its own damage
    // uses that. Defence plays no part: Fireball with INT 10 deals 30 + 5 = 35.
    take(deed, std::max<std::int64_t>(0, deed.ability.damage + whole_part(bonus)));
}

// Its strength is always that of the table.
void breathe(Deed& deed) {
    const double bonus = std::floor(static_cast<double>(deed.user.stats["INT"]) * deed.row.factor);
    // INT below zero can't weaken the spell. Fire Breath with INT 11 gets a bonus of 2 and deals
    // 16.
    deed.bonus = std::max<std::int64_t>(0, whole_part(bonus));
    take(deed, deed.row.damage + deed.bonus);
}

void raise_status(Deed& deed, const char* status) {
    apply_status(deed.target, {status, 1, 1});
    deed.extras.special = status;
    // Read back from the target after the status was applied, so the result tells what the target
    // now has.
    deed.extras.duration = deed.target.statuses[status];
}

void spit_venom(Deed& deed) {
    breathe(deed);
    deed.poisoned = deed.random.chance(0.3);
    if (!deed.poisoned) return;
    raise_status(deed, "poison");
    // {target} is left as it stands here, because `use` fills in the text only after the effect
    // has run.
    deed.text += " {target} is poisoned!";
}

void drain(Deed& deed) {
    breathe(deed);
    // Heals by the damage dealt, but no further than the user's full HP: 12 damage heals 5 when
    // only 5 are missing. This replaces the `n` that the damage had set, while `damage` and `lost`
    // keep their values.
    deed.n = bound<std::int64_t>(deed.user.max_hp - deed.user.hp, 0, deed.damage);
    deed.user.hp += deed.n;
}

void heal(Deed& deed) {
    const std::int64_t bonus = floor_div<std::int64_t>(deed.user.stats.get("INT", 5), 2);
    // Half of INT is added, rounded down: Heal with INT 11 offers 50 + 5 = 55. The sign of the
    // stored damage doesn't matter. `n` is what heal_by_spell returns and may differ from the
    // amount offered.
    deed.n = heal_by_spell(deed.target, std::max<std::int64_t>(0, std::abs(deed.ability.damage) + bonus));
    deed.damage = -deed.n;
}

void cleanse(Deed& deed) {
    // These names end up inside a format text below, so an entry must not contain braces.
    static const std::vector<std::string> AILMENTS = {
        "sleep",     "stun",     "blind",   "poison",   "plagued", "bleed",   "burned", "frostbite", "shocked",
        "paralyzed", "chilled",  "frozen",  "weakened", "drowsy",  "silence", "dazed",  "staggered", "bruised",
        "crippled",  "confused", "taunted", "charmed",  "fury",    "death",   "slow"};
    deed.extras.cleared_statuses = clear_statuses(deed.target, AILMENTS);
    std::vector<std::string> names;
    for (const std::string& status : deed.extras.cleared_statuses) names.push_back(capitalize(status));
    // The row has no text of its own, so both outcomes are worded here, from the statuses that
    // were really cleared.
    deed.text = names.empty() ? "{target} has no debuffs to cleanse."
                              : "{user} cleanses {target} of " + join(names, ", ") + "!";
}

// ---- Statuses -------------------------------------------------------------------------------------------------------

// Replaces what is left of the same status.
void disable(Deed& deed, const char* status, std::int64_t least, std::int64_t most) {
    // The drawn length goes into `n` as well, so the text, the log and the result name the same
    // number of turns.
    deed.n = deed.random.whole(least, most);
    deed.target.statuses.set(status, deed.n);
    deed.extras.special = status;
    deed.extras.duration = deed.n;
}

void lull(Deed& deed) { disable(deed, "sleep", 1, 3); }
void stun(Deed& deed) { disable(deed, "stun", 2, 5); }
void blind(Deed& deed) { raise_status(deed, "blind"); }
void poison(Deed& deed) { raise_status(deed, "poison"); }

// ---- Tricks ---------------------------------------------------------------------------------------------------------

void only_tell(Deed&) {}

void howl(Deed& deed) {
    Actor& user = deed.user;
    // A quarter of the present ATK, rounded down: 18 gives 4, and less than 4 gives nothing.
    deed.n = user.atk / 4;
    user.atk += deed.n;
    user.atk_buffed = true;
    // A longer cooldown that is already running isn't shortened.
    user.howl_cooldown = std::max<std::int64_t>(2, user.howl_cooldown);
}

void shadow_step(Deed& deed) {
    Actor& user = deed.user;
    // Has to be asked before the turns are set below. While a step is still running, another one
    // only renews its turns, so the bonus is never added twice.
    if (user.shadowstep_turns <= 0) {
        user.shadowstep_bonus = {{"SPD", SHADOW_STEP_SPD}, {"LCK", SHADOW_STEP_LCK}};
        user.stats.add_all(user.shadowstep_bonus);
    }
    user.shadowstep_turns = deed.extras.shadowstep_turns = SHADOW_STEP_TURNS;
}

void steal(Deed& deed) {
    Actor &thief = deed.user, &victim = deed.target;
    // Without a target, `use` puts the user in its place, so the same address means that nobody is
    // there. The mana has been spent by then.
    if (&thief == &victim) {
        deed.text = "{user} has no target to steal from.";
        return;
    }
    // Set only by a successful theft: a victim can lose gold this way once, while a failed try may
    // be repeated.
    if (victim.steal_taken) {
        deed.text = "{user} finds nothing left to steal from {target}.";
        return;
    }
    const std::int64_t luck = thief.stats["LCK"] - victim.stats["LCK"];
    // From here on there is a theft in the result, even if it fails; the two returns above leave
    // it out.
    deed.extras.theft = Theft{};
    // The chance starts at 25% and moves by one point for each point of LCK between the two: 10
    // more makes 35%. It stays within 5% and 75%.
    if (deed.random.unit() > std::clamp(0.25 + 0.01 * static_cast<double>(luck), 0.05, 0.75)) {
        deed.text = "{user} failed to steal from {target}!";
        return;
    }
    // Who carries nothing still has something in a pocket.
    const std::int64_t purse = victim.gold > 0 ? victim.gold : 2 * std::max<std::int64_t>(1, victim.level);
    // A purse of 100 yields 20 to 40. A victim of level 3 without gold has a purse of 6 and yields
    // 1 or 2, as the amount is rounded down but is at least 1.
    deed.n = bound<std::int64_t>(whole_part(static_cast<double>(purse) * deed.random.real(0.2, 0.4)), 1, purse);
    thief.gold += deed.n;
    // Gold from the pocket was never part of the victim's own, so without the bound it would fall
    // below zero.
    victim.gold = std::max<std::int64_t>(0, victim.gold - deed.n);
    victim.steal_taken = true;
    // Made after the gold has changed hands, so it carries the thief's new total. A thief without
    // a player id is given by name.
    deed.extras.theft = Theft{true, deed.n, thief.player_id().empty() ? thief.name : thief.player_id(), thief.gold};
}

// ---- The table ------------------------------------------------------------------------------------------------------

constexpr auto SKILL = AbilityKind::skill;
constexpr auto SPELL = AbilityKind::spell;
// These texts are read at run time, so the compiler doesn't check them: a place that `say` below
// doesn't know makes fmt throw when the ability is used.
constexpr std::string_view CAST_TEXT = "{user} casts {ability} for {n} damage!";
constexpr std::string_view HEAL_TEXT = "{user} casts {ability} and heals {target} for {n} HP!";
constexpr std::string_view BLOW_LOG = "[ENEMY][SKILL] {user} {ability} mp {before}->{after} raw={raw} final={damage}";

// clang-format off
constexpr Row TABLE[] = {
    //name               kind cost dmg  group    anim           effect      base factor
    {"Venom Spit",       SPELL, 6,  12, "enemy", "",            spit_venom,   0, 1 / 4.0,
        "{user} spits venom at {target} for {n} damage!",
        "[ENEMY][SPELL] {user} casts Venom Spit mp {before}->{after} int_bonus={bonus} dmg={damage} poison={poisoned}",
        ""},
    {"Life Drain",       SPELL, 8,  10, "enemy", "",            drain,        0, 1 / 4.0,
        "{user} drains {lost} HP from {target}!",
        "[ENEMY][SPELL] {user} casts Life Drain mp {before}->{after} dmg={damage} heal={n}", ""},
    {"Fire Breath",      SPELL, 7,  14, "enemy", "",            breathe,      0, 1 / 5.0,
        "{user} breathes fire on {target} for {n} damage!",
        "[ENEMY][SPELL] {user} breathes fire mp {before}->{after} bonus={bonus} dmg={damage}", ""},
    {"Frostbite",        SPELL, 5,  10, "enemy", "",            breathe,      0, 1 / 5.0,
        "{user} chills {target} for {n} damage!",
        "[ENEMY][SPELL] {user} casts Frostbite mp {before}->{after} bonus={bonus} dmg={damage}", ""},
    {"Fireball",         SPELL, 15, 30, "enemy", "",            cast,         0, 1 / 2.0, CAST_TEXT, "", ""},
    {"Ice Shard",        SPELL, 5,  15, "enemy", "",            cast,         0, 1 / 1.5, CAST_TEXT, "", ""},
    {"Thunder",          SPELL, 20, 40, "enemy", "",            cast,         0, 1 / 1.5, CAST_TEXT, "", ""},
    {"Holy Impact",      SPELL, 50, 75, "enemy", "",            cast,         0, 1 / 2.0, CAST_TEXT, "", ""},
    {"Holy Bullet",      SPELL, 25, 30, "enemy", "",            cast,         0, 0.8,     CAST_TEXT, "", ""},
    {"Heal",             SPELL, 10, 50, "ally",  "heal",        heal,         0, 0,       HEAL_TEXT, "", ""},
    {"Greater Heal",     SPELL, 30, 150, "ally", "heal",        heal,         0, 0,       HEAL_TEXT, "", ""},
    {"Cleanse",          SPELL, 35, 0,  "ally",  "heal",        cleanse,      0, 0,
        "", "", "Removes all status ailments from an ally."},
    {"Sleep",            SPELL, 5,  0,  "enemy", "sleep",       lull,         0, 0,
        "{target} fell asleep!", "[SPELL][SLEEP] {user} cast Sleep on {target} for {n} turns.",
        "Puts the target to sleep for 1–3 turns."},
    {"Blind",            SPELL, 4,  0,  "enemy", "blind",       blind,        0, 0,
        "{target} is blinded!", "[SPELL][BLIND] {user} blinded {target} (until cured).",
        "Blinds the target until cured, disabling their actions."},
    {"Poison",           SPELL, 4,  0,  "enemy", "poison",      poison,       0, 0,
        "{target} is poisoned!", "[SPELL][POISON] {user} poisoned {target} (until cured).",
        "Poisons the target until cured."},
    {"Howl",             SKILL, 4,  0,  "self",  "",            howl,         0, 0,
        "{user} howls! ATK +{n}", "[HOWL] {user} howls! atk +{n} (mp {before}->{after})",
        "Let out a terrifying roar that raises ATK temporarily."},
    {"Tail Swipe",       SKILL, 4,  0,  "enemy", "",            blow,         6, 1.35,
        "{user} tail-swipes {target} for {n} damage!", BLOW_LOG, "A sweeping strike that deals heavy damage."},
    {"Bash",             SKILL, 4,  0,  "enemy", "",            blow,         6, 1.35,
        "{user} bashes {target} for {n} damage!", BLOW_LOG, "A heavy smash that does high damage."},
    {"Bite",             SKILL, 4,  0,  "enemy", "",            blow,         6, 1.35,
        "{user} bites {target} for {n} damage!", BLOW_LOG, "A quick strike that deals medium damage."},
    {"Wing Attack",      SKILL, 4,  0,  "enemy", "",            blow,         6, 1.35,
        "{user} uses Wing Attack on {target} for {n} damage!", BLOW_LOG, "A sweeping strike."},
    {"Enrage",           SKILL, 6,  0,  "enemy", "",            only_tell,    0, 0,
        "{user} becomes enraged!",
        "[ENEMY][SKILL] {user} uses Enrage mp {before}->{after} (no buff system; flavor only)",
        "Gets furious (placeholder)."},
    {"Power Strike",     SKILL, 8,  0,  "enemy", "",            blow,         5, 1.5,
        "{user} uses Power Strike for {n} damage!", "", "A devastating attack that deals 150% damage."},
    {"Defensive Stance", SKILL, 12, 0,  "enemy", "",            only_tell,    0, 0,
        "{user} enters a defensive stance!", "", "Reduces incoming damage by 50% for 3 turns."},
    {"Berserker",        SKILL, 0,  0,  "enemy", "",            nullptr,      0, 0,
        "", "", "Attack power increases as HP decreases."},
    {"Piercing Thrust",  SKILL, 7,  0,  "enemy", "",            blow,         5, 1.4,
        "{user} uses Piercing Thrust for {n} damage!", "", "A precise thrust that deals 140% damage."},
    {"Power Shot",       SKILL, 7,  0,  "enemy", "",            shot,         4, 1.3,
        "{user} uses Power Shot for {n} damage!", "", "A heavy arrow that deals 130% damage."},
    {"Blessing",         SKILL, 18, 0,  "enemy", "",            nullptr,      0, 0,
        "", "", "Increases party member stats for battle"},
    {"Backstab",         SKILL, 10, 0,  "enemy", "",            backstab,     5, 3,
        "{user} backstabs {target} for {n} damage!", "", "Critical hit with high chance of success"},
    {"Steal",            SKILL, 5,  0,  "enemy", "steal",       steal,        0, 0,
        "{user} steals {n} gold from {target}!", "", "Attempt to steal gold from enemy"},
    {"Shadow Step",      SKILL, 15, 0,  "self",  "shadow_step", shadow_step,  0, 0,
        "{user} slips into the shadows! SPD+3 LCK+3 (3T)", "", "Increases evasion and speed for 3 turns"},
    {"Stun",             SKILL, 6,  0,  "enemy", "stun",        stun,         0, 0,
        "{user} stuns {target} for {n} turns!", "[SKILL][STUN] {user} stunned {target} for {n} turns.",
        "Stuns the target for 1–3 turns."},
};

// The names that monster_ability accepts. Each has to be spelled as in the table, where the lookup
// is exact.
constexpr std::string_view MONSTER_ABILITIES[] = {
    "Fireball", "Ice Shard", "Heal", "Venom Spit", "Life Drain", "Blind", "Sleep", "Stun", "Howl", "Tail Swipe", "Bite",
    "Bash", "Wing Attack", "Enrage", "Frostbite"};
// clang-format on

// ---- Using them -----------------------------------------------------------------------------------------------------

class FixedAbility : public Ability {
public:
    explicit FixedAbility(const Row& row) : FixedAbility(row, row.cost, row.damage) {}
    // Cost and damage may differ from those of the row. They go into the facts, where `use`,
    // `cast` and `heal` read them; the row stays as it is.
    FixedAbility(const Row& row, std::int64_t cost, std::int64_t damage)
        : Ability({.name = std::string(row.name),
                   .kind = row.kind,
                   .cost = cost,
                   .description = std::string(row.description),
                   .passive = row.name == "Berserker",
                   .target_group = std::string(row.target_group),
                   .damage = damage,
                   .anim = std::string(row.anim)}),
          row_(row) {}

    const Row& row() const { return row_; }

    ActionResult use(Actor& user, Actor* target, Random& random) const override {
        if (!row_.effect) return {fmt::format("{} uses {}!", user.name, name())};
        if (user.mp < facts().cost) {
            // Most spells leave their name out when mana is short. Sleep, Blind and Poison give
            // it, as the skills do.
            const bool terse = is_spell() && row_.effect != lull && row_.effect != blind && row_.effect != poison;
            return {terse ? fmt::format("{} doesn't have enough MP!", user.name)
                          : fmt::format("{} doesn't have enough MP for {}!", user.name, name())};
        }
        // Checked before any mana is taken, so a missing target costs nothing.
        if (!target && strikes_somebody()) return {fmt::format("{} has no target for {}.", user.name, name())};

        // Kept for the log, which shows the mana before and after.
        const std::int64_t before = user.mp;
        user.mp -= facts().cost;
        // Without a target the user stands in, so a Heal aimed at nobody heals the caster.
        Deed deed{.row = row_, .ability = facts(), .user = user, .target = target ? *target : user, .random = random};
        row_.effect(deed);
        const auto say = [&](std::string_view text) {
            // Names go in as arguments and not as part of the text, so braces in them are printed
            // as they are. All numbers are read when `say` is called, which therefore has to
            // follow the effect.
            return fmt::format(fmt::runtime(text), fmt::arg("user", user.name), fmt::arg("target", deed.target.name),
                               fmt::arg("ability", name()), fmt::arg("n", deed.n), fmt::arg("damage", deed.damage),
                               fmt::arg("lost", deed.lost), fmt::arg("raw", deed.raw), fmt::arg("bonus", deed.bonus),
                               fmt::arg("before", before), fmt::arg("after", user.mp),
                               fmt::arg("poisoned", deed.poisoned ? "True" : "False"));
        };
        if (!row_.log.empty()) write_log_line(say(row_.log));
        // Values in braces are worked out from left to right, so the text is ready before the
        // extras are moved away.
        return {say(deed.text), deed.damage, std::move(deed.extras)};
    }

private:
    // Steal says for itself that nobody is there.
    bool strikes_somebody() const {
        // Enrage and Defensive Stance have "enemy" as their group but only tell something, so they
        // work without a target.
        return facts().target_group == "enemy" && row_.effect != only_tell && row_.effect != steal;
    }

    // Refers into TABLE, which lives as long as the program. A temporary Row would leave this
    // dangling.
    const Row& row_;
};

const Row* find_row(std::string_view name, AbilityKind kind) {
    const auto* row = std::ranges::find_if(TABLE, [&](const Row& one) { return one.name == name && one.kind == kind; });
    return row == std::end(TABLE) ? nullptr : row;
}

} // namespace

const std::vector<AbilityPtr>& fixed_abilities() {
    // Built at the first call, one object for each row and in the same order; the lookups below
    // use a row's place in TABLE as the index here.
    static const std::vector<AbilityPtr> abilities = [] {
        std::vector<AbilityPtr> made;
        for (const Row& row : TABLE) made.push_back(std::make_shared<const FixedAbility>(row));
        return made;
    }();
    return abilities;
}

AbilityPtr make_fixed_skill(std::string_view name) {
    const Row* row = find_row(name, SKILL);
    return row ? fixed_abilities()[static_cast<std::size_t>(row - TABLE)] : nullptr;
}

AbilityPtr make_fixed_spell(std::string_view name, std::optional<std::int64_t> cost,
                            std::optional<std::int64_t> damage) {
    const Row* row = find_row(name, SPELL);
    if (!row) return nullptr;
    // Without values of its own the shared object will do, as abilities are constant.
    if (!cost && !damage) return fixed_abilities()[static_cast<std::size_t>(row - TABLE)];
    // Stored heals may carry their amount as damage below zero.
    if (damage && row->effect == heal) damage = std::abs(*damage);
    // What isn't given comes from the row: Heal with damage -80 and no cost restores 80, before
    // the bonus, for 10 MP.
    return std::make_shared<const FixedAbility>(*row, cost.value_or(row->cost), damage.value_or(row->damage));
}

AbilityPtr make_fixed_ability(std::string_view name) {
    AbilityPtr skill = make_fixed_skill(name);
    // Skills come first, so a name that stood in the table as both kinds would give the skill.
    return skill ? skill : make_fixed_spell(name);
}

AbilityPtr monster_ability(std::string_view name) {
    name = trim(name);
    for (const std::string_view known : MONSTER_ABILITIES) {
        // Case and left-out spaces don't matter: "venomspit" finds Venom Spit. The listed spelling
        // is then passed on, because find_row compares exactly.
        if (equal_ignoring_case(name, known) || equal_ignoring_case(name, replace_all(std::string(known), " ", ""))) {
            return make_fixed_ability(known);
        }
    }
    // Abilities of the table that aren't on the list, such as Thunder, end here too.
    return nullptr;
}

} // namespace qm
