/*
 * Leads a member by key presses from the list of actions, often through a second list and a
 * target, to a finished Choice. press hands each key to one private method; open fills entries_
 * together with abilities_ or items_, and pick reads them at the cursor. While aiming_ is set the
 * page is that of targets, though list_ and cursor_ still tell where it came from. Targets are
 * looked up afresh each time, because fighters can fall while the menu is open.
 */
#include "battle/menu.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/log.h"
#include "base/numbers.h"
#include "base/text.h"
#include "battle/action.h"
#include "battle/balance.h"
#include "rules/item_use.h"
#include "rules/status_list.h"

namespace qm {
namespace {

constexpr std::string_view MOVE = "menu_move", CONFIRM = "menu_confirm", CANCEL = "menu_cancel";

// The three lists stand at the places that their pages have.
constexpr std::string_view ACTIONS[] = {"Attack", "Magic", "Skills", "Item", "Flee"};
// These two places open no list, so pick deals with them before it turns the cursor into a Page.
// Cast to a Page, 4 would mean the targets.
constexpr std::size_t ATTACK = 0, FLEE = 4;
// What stands in an empty list, by its page.
constexpr std::string_view NOTHING_THERE[] = {"", "No magic learned yet.", "No skills learned yet.",
                                              "No usable items."};

// Of a monster that the codex knows, and of a friend, one sees how much is left; of all others, how they look.
std::string health_of(const Fighter& target, const Player& observer) {
    constexpr std::string_view LOOKS[] = {"is about to fall", "can hardly stand", "is badly hurt",
                                          "is hurt",          "is hardly hurt",   "is unhurt"};
    // At least 1, so that nothing is divided by 0, and at least the present hit points, so that
    // the index below stays inside LOOKS.
    const std::int64_t most = std::max<std::int64_t>({1, target->hp, target->max_hp});
    const bool is_known = target.is_member() || observer.monster_kills[target->name] >= KILLS_TO_KNOW;
    // With 60 as the most, 30 hit points give 30 * 5 / 60 = 2, "is badly hurt", and 59 give 4, "is
    // hardly hurt". The last look takes full health, since the division rounds down.
    return is_known ? fmt::format("has {} of {} HP", target->hp, most)
                    : std::string(LOOKS[target->hp * (std::ssize(LOOKS) - 1) / most]);
}

// "Wolf is badly hurt. Barriers: 1 red, 2 blue. Poison 2, Weakened 1."
std::string condition_of(const Fighter& target, const Player& observer) {
    std::string text =
        fmt::format("{} {}.", first_characters(target->name, balance::LONGEST_NAME), health_of(target, observer));
    const auto add = [&](std::string_view before, const std::vector<std::string>& things) {
        if (!things.empty()) text += fmt::format(" {}{}.", before, join(things, ", "));
    };
    std::vector<std::string> barriers, statuses;
    if (target->barriers.physical > 0) barriers.push_back(fmt::format("{} red", target->barriers.physical));
    if (target->barriers.magic > 0) barriers.push_back(fmt::format("{} blue", target->barriers.magic));
    add("Barriers: ", barriers);
    for (const auto& [label, turns] : active_statuses(target->statuses)) {
        statuses.push_back(fmt::format("{} {}", label, turns));
    }
    add("", statuses);
    return text;
}

// An answer without a choice: the menu stays on its page, and the member can try something else.
BattleMenu::Answer refuse(std::string why) { return {.sound = CANCEL, .line = std::move(why)}; }

} // namespace

BattleMenu::BattleMenu(const Fighters& fighters, std::string actor_id, Places* places)
    : fighters_(fighters), actor_id_(std::move(actor_id)), places_(places) {
    open(Page::actions);
}

BattleMenu::Answer BattleMenu::press(MenuKey key) {
    // On the pages of items and targets left and right have no boost to change, so there they move
    // like up and down.
    const bool boosts = page() == Page::actions || page() == Page::spells || page() == Page::skills;
    switch (key) {
        case MenuKey::confirm:
            return pick();
        case MenuKey::back:
            return back();
        case MenuKey::up:
            return move(-1);
        case MenuKey::down:
            return move(1);
        case MenuKey::left:
            return boosts ? change_boost(-1) : move(-1);
        case MenuKey::right:
            return boosts ? change_boost(1) : move(1);
        case MenuKey::other:
            break;
    }
    return {};
}

const Fighter* BattleMenu::aimed_at() const {
    const FighterList targets = aiming_ ? candidates(fighters_, actor(), *aiming_) : FighterList();
    // The list may have shrunk since the index was set: index 3 with two targets left means 3 % 2
    // = 1, the second.
    return targets.empty() ? nullptr : targets[static_cast<std::size_t>(aiming_->target) % targets.size()];
}

std::string BattleMenu::advice() const {
    // Comes first because list_ still names the list behind the page of targets. The actor has to
    // have a player here, as he does for the list of items.
    if (const Fighter* target = aimed_at()) return condition_of(*target, *actor().player());
    if (list_ == Page::actions) {
        if (boost_ == 0) return "";
        return fmt::format("BOOST x{}: {:.0f} % stronger, this once.", boost_,
                           100 * balance::BOOST_GAIN * double(boost_));
    }
    if (entries_.empty()) {
        // The actions page has returned above, so the page is 1 to 3. A list can be empty although
        // something was learned, since open leaves out passive abilities.
        std::string words(NOTHING_THERE[static_cast<std::size_t>(list_)]);
        if (list_ == Page::skills && !actor()->magic.empty()) words += " What you know is under Magic.";
        if (list_ == Page::spells && !actor()->skills.empty()) words += " What you know is under Skills.";
        return words;
    }
    if (list_ != Page::items) return abilities_[cursor_]->facts().description;
    const std::string use = use_of(items_[cursor_]);
    return use.empty() ? "" : use + ".";
}

BattleMenu::Answer BattleMenu::move(int by) {
    const std::int64_t count = aiming_ ? std::ssize(candidates(fighters_, actor(), *aiming_)) : std::ssize(entries_);
    // Without entries or targets there is nothing to divide by in floor_mod.
    if (count == 0) return {};
    if (aiming_) {
        aiming_->target = floor_mod(aiming_->target + by, count);
    } else {
        // The cursor is made signed before the step, so that up from 0 in a list of five gives
        // floor_mod(-1, 5) = 4, the last entry.
        cursor_ = static_cast<std::size_t>(floor_mod(static_cast<std::int64_t>(cursor_) + by, count));
        keep_place();
    }
    return {.sound = MOVE};
}

BattleMenu::Answer BattleMenu::change_boost(int by) {
    // The limit is taken from the actor's points at each press. The boost outlasts a change of
    // page, since open leaves it alone.
    const std::int64_t boost = bound<std::int64_t>(boost_ + by, 0, std::min(balance::MOST_BOOST, actor().boost_points));
    // std::exchange returns the old boost, so a press that hits either end makes no sound.
    return {.sound = std::exchange(boost_, boost) == boost ? "" : MOVE};
}

BattleMenu::Answer BattleMenu::back() {
    if (page() == Page::actions) return {};
    if (aiming_) {
        // Entries and cursor were left as they were, so the member is back on the very entry that
        // he had picked.
        aiming_.reset();
    } else {
        // Kept before open overwrites list_. A page has the number of its action: from skills,
        // which is 2, the cursor returns to "Skills".
        const Page left = list_;
        open(Page::actions);
        cursor_ = static_cast<std::size_t>(left);
    }
    return {.sound = CANCEL};
}

BattleMenu::Answer BattleMenu::open(Page list) {
    list_ = list;
    cursor_ = 0;
    // The three lists are cleared together because one cursor indexes them all; an entry and what
    // it stands for must have the same place.
    entries_.clear();
    abilities_.clear();
    items_.clear();
    if (list == Page::actions) entries_.assign(std::begin(ACTIONS), std::end(ACTIONS));
    if (list == Page::spells || list == Page::skills) {
        for (const AbilityPtr& ability : list == Page::spells ? actor()->magic : actor()->skills) {
            // Left out before either list grows; otherwise the cursor would pick another ability
            // than the one shown.
            if (ability->facts().passive) continue;
            abilities_.push_back(ability);
            entries_.push_back(fmt::format("{} ({} MP)", ability->name(), ability->facts().cost));
        }
    }
    if (list == Page::items) {
        const auto& stacks = actor().player()->inventory.stacks;
        for (const auto& [item, quantity] : stacks) {
            if (const std::string why = out_of_place_in_battle(item); !why.empty()) {
                log_line("[BATTLE][ITEMS][FILTER] skip {}", why);
                continue;
            }
            items_.push_back(item);
            entries_.push_back(quantity == 1 ? item.name : fmt::format("{} x{}", item.name, quantity));
        }
        log_line("[BATTLE][ITEMS] usable={}/{}", items_.size(), stacks.size());
        log_line("[BATTLE][ITEMS] kept: {}", join(entries_, ", "));
    }
    // Has to come after the entries are filled, since it looks for the kept name among them.
    return_to_place();
    return {.sound = CONFIRM};
}

std::string BattleMenu::name_of(std::size_t entry) const {
    return list_ == Page::items ? items_[entry].name : abilities_[entry]->name();
}

void BattleMenu::return_to_place() {
    const auto place = places_ ? places_->find(list_) : Places::iterator();
    // places_ is tested first: without places the iterator belongs to no map and must not be
    // compared.
    if (!places_ || place == places_->end()) return;
    for (std::size_t entry = 0; entry < entries_.size(); ++entry) {
        // A kept name that is no longer in the list leaves the cursor at 0. Names are compared
        // without cost or quantity, so "Potion x3" is still found as "Potion x2".
        if (name_of(entry) == place->second) cursor_ = entry;
    }
}

void BattleMenu::keep_place() {
    // The list of actions is left out because name_of reads abilities_ or items_, and both are
    // empty there.
    if (places_ && list_ != Page::actions) (*places_)[list_] = name_of(cursor_);
}

BattleMenu::Answer BattleMenu::pick() {
    if (aiming_) {
        const Fighter* target = aimed_at();
        if (!target) return {};
        // An item is checked again now that its target is known. After a refusal aiming_ stays
        // set, so that another target can be tried.
        if (std::string why = list_ == Page::items ? refusal(items_[cursor_], **target) : ""; !why.empty()) {
            return refuse(std::move(why));
        }
        // The index means something only in the present list of targets, so the decision carries
        // the id.
        aiming_->target_id = target->id();
        return decide(*aiming_);
    }
    if (entries_.empty()) return {};
    if (list_ == Page::actions) {
        if (cursor_ == ATTACK) return aim({.type = ActionType::attack, .target_group = "enemy"});
        if (cursor_ == FLEE) return {.sound = CONFIRM, .flees = true};
        return open(static_cast<Page>(cursor_));
    }
    if (list_ == Page::items) {
        if (std::string why = refusal(items_[cursor_]); !why.empty()) return refuse(std::move(why));
        return aim({.type = ActionType::item, .name = items_[cursor_].name, .target_group = "ally"});
    }
    const Ability& ability = *abilities_[cursor_];
    if (std::string why = refusal(*actor(), ability); !why.empty()) return refuse(std::move(why));
    // An ability that needs no single target skips the page of targets and is decided at once.
    return reach_of(ability.facts().target_group).needs_target() ? aim(choice_of(ability)) : decide(choice_of(ability));
}

// What helps is first offered to the actor himself, and what harms to the first enemy.
BattleMenu::Answer BattleMenu::aim(Choice choice) {
    aiming_ = std::move(choice);
    const FighterList targets = candidates(fighters_, actor(), *aiming_);
    const bool is_help = !targets.empty() && targets.front()->is_member();
    // An actor who isn't among the targets gives an index equal to their number, which aimed_at
    // wraps to the first.
    if (is_help) aiming_->target = std::ranges::find(targets, &actor()) - targets.begin();
    return {.sound = CONFIRM};
}

BattleMenu::Answer BattleMenu::decide(Choice choice) const {
    // An item takes no boost, even when boost points are set while the member looks through the
    // other lists.
    if (choice.type != ActionType::item) choice.boost = boost_;
    return {.sound = CONFIRM, .choice = std::move(choice)};
}

} // namespace qm
