/*
 * Runs one fight on a player's client. Lineups, choices, reports and snapshots come in from
 * outside and change the fighters, the turn and the narration; update does what time demands, and
 * press turns keys into choices. A choice made here is only shown and sent: hits, gold and used
 * items follow when its report comes back. The leader's client also holds a Referee, which hears
 * of turns, choices and reports. begin_turn resets what belongs to one turn, and once recap_ or
 * end_ is set, reports and snapshots are dropped.
 */
#include "battle/battle.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "base/log.h"
#include "battle/action.h"
#include "battle/balance.h"
#include "battle/lessons.h"
#include "battle/referee.h"
#include "battle/report_taking.h"
#include "battle/status_effects.h"

namespace qm {
namespace {

// Stands in where nobody listens, so events_ is never null and needs no check before a call.
BattleEvents& nobody() {
    static BattleEvents deaf;
    return deaf;
}

std::set<std::string> others_in(const std::vector<Fighter>& members, const std::string& local_id) {
    std::set<std::string> others;
    for (const Fighter& member : members) others.insert(member.id());
    others.erase(local_id);
    return others;
}

// The log tells an order from a turn that brings its order along.
void log_too_late(const Lineup& lineup) {
    if (lineup.actor_id.empty()) return log_line("[SYNC][TURNQ][DROP] local battle closing; ignoring late turn_queue");
    log_line("[SYNC][ACTIVE][DROP] battle closing; ignoring actor={}", lineup.actor_id);
}

void log_of_another_fight(const Lineup& lineup, const std::string& current) {
    if (lineup.actor_id.empty()) {
        return log_line("[SYNC][TURNQ][STALE] ignoring queue battle_id={} current={}", lineup.battle_id, current);
    }
    log_line("[SYNC][ACTIVE][STALE] actor={} battle_id={} current={}", lineup.actor_id, lineup.battle_id, current);
}

void log_order_taken(const Lineup& lineup, const Fighters& fighters) {
    if (lineup.order.empty()) return;
    // Counts the order as the fighters hold it, not the packet's, so set_order has to run before.
    const std::size_t length = fighters.order().size();
    if (lineup.actor_id.empty()) return log_line("[SYNC] Applied server turn_queue to battle (len={})", length);
    log_line("[SYNC][ACTIVE] Applied turn_queue from active packet (len={})", length);
}

} // namespace

Battle::Battle(BattleSetup setup, CharacterLink& link, Random& random, Tick now, WallTime wall)
    : id_(std::move(setup.id)),
      local_id_(std::move(setup.local_id)),
      leader_id_(setup.members.at(0).id()),
      map_(std::move(setup.map)),
      began_(now),
      link_(link),
      random_(random),
      events_(&nobody()),
      ids_(now, wall, random),
      last_news_(now),
      company_(others_in(setup.members, local_id_), now),
      say_(setup.say) {
    for (Fighter& member : setup.members) fighters_.add(std::move(member));
    for (Monster& enemy : setup.enemies) fighters_.add(Fighter(std::move(enemy)));
    // The local player has to be found, and as a member, before anything else asks for him.
    if (!fighters_.find(local_id_) || !local().is_member()) throw std::invalid_argument("a fight of other people");
    // A fight may leave out whom it was told of: the enemy with a member's id.
    if (fighters_.enemies().empty()) throw std::invalid_argument("a fight without enemies");
    fighters_.settle(now);
    lesson_ = lesson_for(*local().player());
    say_.fight_begins(now);
    turn_.began = now;
    if (!leads()) return;
    // Elsewhere referee_ stays null, so each use asks for it first. It is made last, when the
    // fighters and the turn's beginning are set.
    referee_ = std::make_unique<Referee>(Referee::Table{id_, leader_id_, fighters_, turn_, ids_, link_, random_},
                                         std::move(setup.reserves));
}

// Defined here because unique_ptr needs the complete Referee to delete it.
Battle::~Battle() = default;

BattleState Battle::state() const {
    if (recap_) return BattleState::victory;
    if (end_ == FightEnd::defeat) return BattleState::defeat;
    if (menu_) {
        // Indexed by the page's number, so it must keep the order of the menu's pages.
        constexpr BattleState OF_PAGE[] = {BattleState::menu, BattleState::spell_select, BattleState::skill_select,
                                           BattleState::item_select, BattleState::target_select};
        return OF_PAGE[static_cast<std::size_t>(menu_->page())];
    }
    // A spent turn or an unknown actor comes out as waiting, and so does an end other than defeat,
    // since end() spends the turn.
    const Fighter* actor = turn_.spent ? nullptr : fighters_.find(turn_.actor_id);
    return actor && !actor->is_member() ? BattleState::enemy_turn : BattleState::waiting;
}

std::string Battle::message() const {
    // While a menu is open, Back belongs to it, so the hint is left out.
    if (!may_be_left_ || menu_) return narration_.line();
    return narration_.line() + " Press Escape or Back twice to leave the fight.";
}

void Battle::tell(BattleEvents* events) {
    events_ = events ? events : &nobody();
    for (const Fighter& member : fighters_.members()) {
        // The members were added before anybody listened, so their words are made up for here.
        if (member.id() != leader_id_) say_over(member.id(), "JOINED!");
    }
}

// ---- What the server says -------------------------------------------------------------------------------------------

void Battle::take(const Lineup& lineup, Tick now) {
    if (is_decided()) return log_too_late(lineup);
    // A lineup that names no fight is taken as meant for this one.
    if (!lineup.battle_id.empty() && lineup.battle_id != id_) return log_of_another_fight(lineup, id_);
    last_news_ = now;
    fighters_.set_order(lineup.order);
    log_order_taken(lineup, fighters_);
    fighters_.settle(now);
    if (lineup.is_full()) {
        // Spending the turn makes is_new true below, so a full lineup gives even the same actor a
        // new turn.
        spend_turn();
        if (referee_) referee_->order_began_anew();
    }
    // A lineup repeated during the running turn must not begin it again: that would allow a second
    // choice and give another boost point.
    const bool is_new = turn_.spent || lineup.actor_id != turn_.actor_id;
    if (!lineup.actor_id.empty() && is_new) begin_turn(lineup.actor_id, now);
}

void Battle::begin_turn(const std::string& actor_id, Tick now) {
    turn_ = {.actor_id = actor_id, .began = now, .spent = false};
    close_menu();
    // From here on one choice is taken, one effect shown for each target and one blow heard, until
    // the next turn begins.
    chosen_ = false;
    shown_on_.clear();
    blow_was_heard_ = false;
    if (Fighter* actor = fighters_.find(actor_id)) {
        log_line("[SYNC] leader={} is_enemy={} {} {}", leads(), !actor->is_member(), (*actor)->name, actor_id);
        // Given once for each beginning, which is why take lets a turn begin just once.
        actor->gain_boost_point();
    }
    // Told after the turn's fields are set, so the referee meets the new turn and not the last.
    if (referee_) referee_->turn_began();
    events_->turn_begins(actor_id);
}

void Battle::spend_turn() {
    // The actor's id stays; the flag alone keeps him from choosing again.
    turn_.spent = true;
    close_menu();
}

void Battle::take_choice(const std::string& actor_id, const Choice& choice) {
    if (is_decided()) return log_line("[NET][SKIP] pre-visual dropped while battle closing (actor={})", actor_id);
    // Comes before the checks below, so the referee hears even a choice that isn't shown.
    if (referee_) referee_->chosen(actor_id, choice);
    const Fighter* actor = fighters_.find(actor_id);
    if (!actor) return log_line("[NET][SKIP] pre-visual: actor {} not resolvable.", actor_id);
    // The exchange stands last, so a choice out of turn doesn't use up the mark. A choice made on
    // this client has set it already and isn't shown twice when it comes back.
    if (turn_.spent || actor_id != turn_.actor_id || std::exchange(chosen_, true)) return;
    close_menu();
    show_choice(*actor, choice);
}

bool Battle::is_repeat(const Report& report, Tick now) {
    if (!report.action_id.empty()) {
        // insert tells in `second` whether the id is new.
        if (known_reports_.insert(report.action_id).second) return false;
        log_line("[SYNC][DEDUP] drop duplicate action_id {}", report.action_id);
        return true;
    }
    std::string content = fmt::format("({}, {}, {}, {})", report.actor_id, report.target_id,
                                      report.target_hp.value_or(-1), report.damage);
    // After a report at 0 ms, its double at 1400 ms is dropped, but one at 1600 ms counts. A
    // dropped double doesn't extend the time.
    if (content == last_content_ && now - last_content_came_ < balance::SAME_REPORT) {
        log_line("[SYNC][DEDUP] drop duplicate resolved {}", content);
        return true;
    }
    last_content_ = std::move(content);
    last_content_came_ = now;
    return false;
}

Battle::Belongings Battle::take(Report report, Tick now) {
    // is_repeat stands last because it notes the report down, which should happen only to one that
    // is taken.
    if (recap_ || end_ || is_repeat(report, now)) return {};
    last_news_ = now;
    for (std::string* id : {&report.actor_id, &report.target_id, &report.gold_target_id})
        *id = fighters_.id_meant_by(*id);
    const ActionType type = action_type_named(report.action_type);
    // Does nothing for a target on whom the choice has already shown its effect this turn.
    show_effect({report.actor_id, report.target_id, type, effect_name(report.anim, type, report.name)});
    const Fighter* target = fighters_.find(report.target_id);
    // Noted before the report is applied; otherwise a blow to somebody already down would be told
    // as a new fall.
    const bool stood = target && target->is_member() && (*target)->is_alive();
    const bool hurts = take_report(fighters_, report, *events_), is_magic = type == ActionType::spell;
    // The exchange comes last, so spells and ticks don't use up the turn's one sound.
    if (hurts && !report.is_tick() && !is_magic && !std::exchange(blow_was_heard_, true)) events_->sounds("attack");
    const std::string fallen = stood && !(*target)->is_alive() ? (*target)->name : "";
    fighters_.settle(now);
    if (report.spends_turn()) {
        // Any text starts with an empty one, so without the first test each report would pass for
        // his choice before he has made one.
        const bool is_his_choice = !last_choice_.empty() && report.action_id.starts_with(last_choice_);
        say_.turn_is_over(is_his_choice, fighters_.order().size(), now);
        spend_turn();
    }
    if (!report.text.empty()) narration_.tell(report.text, now);
    // Follows the report's own text, so the blow is told before the fall.
    if (!fallen.empty()) narration_.tell(fallen + " is KO'd!", now);
    // Comes when the report has been applied and its turn spent, so the referee judges by the new
    // state.
    if (referee_) referee_->relayed(report);

    Belongings belongings;
    // A loss is not passed on: -5 counts as 0.
    if (report.gold_target_id == local_id_) belongings.gold = std::max<std::int64_t>(0, report.gold_delta);
    // Only what the local player chose himself leaves his bag, whatever the leader says.
    const auto chosen = own_items_.extract(report.action_id);
    // The entry is out of own_items_ by now, whatever the type; the item is used only if the
    // report speaks of one, too.
    if (chosen && type == ActionType::item) belongings.used_item = chosen.mapped();
    return belongings;
}

void Battle::take(const StatusUpdate& update) {
    if (!recap_ && !end_) take_status_update(fighters_, update);
}

void Battle::take(const std::vector<Vitals>& snapshot, Tick now) {
    if (recap_ || end_) return;
    for (const Vitals& vitals : snapshot) {
        take_vitals(fighters_, vitals);
    }
    // Waits until the whole snapshot is in, so that nothing is settled on half of it.
    fighters_.settle(now);
}

void Battle::reinforce(std::vector<Monster> enemies, Tick now) {
    if (is_decided()) return;
    const Fighter* last = nullptr;
    for (Monster& enemy : enemies) {
        Fighter fighter(std::move(enemy));
        fighter.is_reinforcement = true;
        const Fighter* added = fighters_.add(std::move(fighter));
        // Nothing was added for this enemy, so it can't be the one to welcome.
        if (!added) continue;
        log_line("[NET][REINFORCE][BUILD] -> Monster {} {}", added->id(), (*added)->name);
        last = added;
    }
    if (!last) return log_line("[NET][REINFORCE] nothing to append");
    // One welcome serves the whole group: three newcomers give one line and one sound.
    welcome(*last, now);
}

void Battle::replace_enemies(std::vector<Monster> enemies, Tick now) {
    if (recap_ || end_) return;
    // Everybody falls first, and those who are named get their hit points back below. An enemy
    // left out of the list stays at 0.
    for (const Fighter* enemy : fighters_.living_enemies()) (*fighters_.find(enemy->id()))->hp = 0;
    for (Monster& enemy : enemies) {
        log_line("[SYNC] Enemy {} now has {} HP", enemy.name, enemy.hp);
        Fighter* known = fighters_.find(enemy.id);
        if (!known) {
            fighters_.add(Fighter(std::move(enemy)));
        } else if (!known->is_member()) {
            // Just the four numbers are taken over, so a known enemy keeps the rest of his state.
            // An enemy with a member's id is passed over.
            const Fighter told(std::move(enemy));
            known->take({.hp = told->hp, .mp = told->mp, .max_hp = told->max_hp, .max_mp = told->max_mp});
        }
    }
    // Settled only now, since the zeros from above would look like deaths before the list is
    // through.
    fighters_.settle(now);
}

void Battle::remove_members(const std::function<bool(const std::string&)>& has_gone, Tick now) {
    if (recap_ || end_) return;
    for (const Fighter& member : fighters_.members()) {
        // Told before the removal, while the names can still be read. The local player stays,
        // whatever has_gone says of him.
        if (member.id() != local_id_ && has_gone(member.id()))
            narration_.tell(member->name + " has left the fight.", now);
    }
    fighters_.remove_members([&](const Fighter& member) { return member.id() != local_id_ && has_gone(member.id()); });
    company_.remove(has_gone);
}

void Battle::take_leave(const std::string& member_id, Tick now) {
    const Fighter* member = fighters_.find(member_id);
    // The null test has to stand before the member is asked anything.
    if (recap_ || end_ || !member || !member->is_member() || member_id == local_id_) return;
    narration_.tell((*member)->name + " has left the fight.", now);
    fighters_.remove_members([&](const Fighter& one) { return one.id() == member_id; });
}

void Battle::win(const Spoils& spoils, Tick now) {
    // Closes the menu as well, so no choice can follow the victory.
    spend_turn();
    may_be_left_ = false;
    say_.fight_is_over(now);
    recap_.emplace(spoils, fighters_.members(), narration_.seen_at(now)); // the last blow is worth a look
    // The loop sees the members as const; find gives the fighter that can be changed.
    for (const Fighter& member : fighters_.members()) end_all_statuses(**fighters_.find(member.id()));
    narration_.tell("Victory!", now);
    events_->sounds("victory");
    log_line("[AUDIO][VICTORY] played 'victory' SFX");
}

void Battle::end(FightEnd how, Tick now, std::string why) {
    spend_turn();
    may_be_left_ = false;
    say_.fight_is_over(now);
    end_ = how;
    // Clears the way for the reason told next.
    narration_.was_read();
    if (!why.empty()) narration_.tell(std::move(why), now);
    // The fight lets go of its listener here, and later events reach nobody.
    events_ = &nobody();
}

// ---- What follows from it -------------------------------------------------------------------------------------------

void Battle::update(Tick now) {
    // Stands before the return below, so the fallen go on fading after the fight has ended.
    fighters_.remove_faded(now);
    if (recap_ && recap_->closes() && now >= *recap_->closes()) dismissed_ = true;
    if (recap_ || end_) return;
    if (referee_) {
        if (const Fighter* newcomer = referee_->update(now)) welcome(*newcomer, now);
    } else if (now - last_news_ >= balance::QUIET_FIGHT) {
        // Starts the wait anew, so the request goes out once in seven seconds and not at each
        // update.
        last_news_ = now;
        link_.send({{"type", "party_sync_request"}});
        log_line("[SYNC][REQUEST] Sent party_sync_request to refresh battle state.");
    }
    // Neither recap_ nor end_ is set here, so such a fight is decided but not yet closed by win()
    // or end().
    if (is_decided()) {
        close_menu();
    } else {
        // Offered before the check for the silent, which reckons the time left by whether a menu
        // is open.
        if (!menu_) offer_menu(now);
        pass_for_the_silent(now);
    }
    may_be_left_ = !leads() && say_.may_leave(now);
    narration_.rest(outlook(now), now);
}

// The member whose choice the running turn is for.
const Fighter* Battle::chooser() const {
    // The fallen, the helpless and those still charging have nothing to choose: they get no menu,
    // and nobody passes for them here.
    const Fighter* actor = turn_.spent ? nullptr : fighters_.find(turn_.actor_id);
    const bool may_choose =
        actor && actor->is_member() && (*actor)->is_alive() && !actor->charge && !is_helpless(**actor);
    return may_choose ? actor : nullptr;
}

void Battle::offer_menu(Tick now) {
    // After the choice the turn still runs until its report comes; chosen_ keeps the menu from
    // opening again meanwhile.
    const Fighter* actor = chosen_ ? nullptr : chooser();
    if (!actor || actor->id() != local_id_) return;
    // menu_places_ belongs to the fight and so outlasts the single menu.
    menu_.emplace(fighters_, local_id_, &menu_places_);
    company_.menu_opened(now);
    log_line("[SYNC] Switched state to MENU for local input.");
}

void Battle::close_menu() {
    // The lesson is for the first menu alone, but closing where none was open doesn't use it up.
    if (menu_) lesson_.clear();
    menu_.reset();
    refusal_.clear();
}

std::optional<std::chrono::seconds> Battle::last_seconds(Tick now) const {
    const auto left = menu_ ? company_.left_of_turn(turn_.began, true, now) : std::nullopt;
    if (!left || *left > balance::LAST_SECONDS || *left <= 0ms) return std::nullopt;
    // Rounded up, so 9.2 s shows as 10 and the last moment as 1, never 0.
    return std::chrono::ceil<std::chrono::seconds>(*left);
}

// An absent friend holds nobody up: his own client passes for him, and the leader's does where that one is silent, too.
void Battle::pass_for_the_silent(Tick now) {
    const Fighter* actor = chosen_ ? nullptr : chooser();
    const auto left = company_.left_of_turn(turn_.began, menu_.has_value(), now);
    // choose sets chosen_, so the pass is sent once. A follower has a menu only in his own turn
    // and so can't pass for others.
    if (actor && left && *left <= 0ms && (leads() || menu_)) choose(*actor, {.type = ActionType::pass}, now);
}

// What is to be read above the fight as long as nothing happens.
std::string Battle::outlook(Tick now) const {
    if (menu_) return menus_word(now);
    // Nobody's turn takes so long while the leader's client works.
    if (!leads() && now - turn_.began >= STANDSTILL) {
        const Fighter* leader = fighters_.find(leader_id_);
        // A leader who is no longer among the fighters is called by his id.
        return (leader ? (*leader)->name : leader_id_) + " doesn't answer.";
    }
    const Fighter* actor = chooser();
    // The local player's own turn needs no word here: his menu is about to open, or he has chosen.
    if (!actor || actor->id() == local_id_) return {};
    return fmt::format("{}Waiting for {}...", local()->is_alive() ? "" : "You are KO'd. ", (*actor)->name);
}

std::string Battle::menus_word(Tick now) const {
    const auto left = company_.left_of_turn(turn_.began, true, now);
    // now + left is the end of the turn. At second 30 with 4 s left it ends at 34, so the question
    // is whether he has rested since second 24.
    const bool dawdles =
        left && *left <= balance::LAST_SECONDS && company_.has_rested_since(now + *left - balance::LAST_SECONDS);
    if (dawdles) return "Your turn! Choose soon, or it passes.";
    // A refusal hides the menu's advice, and the lesson shows only when there is neither.
    if (!refusal_.empty()) return refusal_;
    std::string advice = menu_->advice();
    return advice.empty() ? "Your turn!" + lesson_ : advice;
}

void Battle::refuse(std::string why, Tick now) {
    // Doesn't close the menu, so the player can choose something else in the same turn.
    refusal_ = std::move(why);
    narration_.make_room(now);
}

void Battle::press(MenuKey key, Tick now) {
    // Noted for any key, even one that does nothing, since it shows that somebody is there.
    company_.key_pressed(now);
    // A key meant for the menu may come just after the last blow; for 650 ms it doesn't close the
    // recap.
    if (recap_ && !end_ && now - recap_->shown >= balance::SHORTEST_RECAP) {
        // The dismissal is sent once, and not at all when the recap has closed by itself.
        if (std::exchange(dismissed_, true)) return;
        link_.send({{"type", "victory_dismiss"}, {"battle_id", id_}, {"player_id", local_id_}});
    }
    if (!menu_ && key == MenuKey::back && is_left(now)) {
        return link_.send({{"type", "battle_leave"}, {"battle_id", id_}});
    }
    // Keys still held from the map must not choose anything during the first 400 ms.
    if (!menu_ || now - began_ < balance::TRANSITION) return;
    BattleMenu::Answer answer = menu_->press(key);
    if (!answer.sound.empty()) events_->sounds(answer.sound);
    // choose closes the menu at once, but the answer is a value of its own and survives it.
    if (answer.choice) return choose(menu_->actor(), *std::move(answer.choice), now);
    if (answer.flees) return flee(now);
    // A key without effect leaves the last refusal standing.
    if (answer.sound.empty()) return;
    refusal_ = std::move(answer.line);
    if (!refusal_.empty() || !menu_->advice().empty()) narration_.make_room(now);
}

bool Battle::is_left(Tick now) {
    // The exchange notes this press for the next one. Back at 3 s and 12 s leaves; at 3 s and 14 s
    // it doesn't, but the second press then counts as a first.
    return may_be_left_ && now - std::exchange(wanted_to_go_, now) < balance::SECOND_THOUGHT;
}

void Battle::choose(const Fighter& actor, Choice choice, Tick now) {
    close_menu();
    // Set before anything is sent, so neither the next update nor the returning choice acts a
    // second time.
    chosen_ = true;
    choice.action_id = ids_.next(actor.id(), now);
    // Reports whose id begins with this one are answers to his own choice.
    if (actor.id() == local_id_) last_choice_ = choice.action_id;
    // Remembered until the report comes, when take(Report) finds by this id what leaves the bag.
    if (choice.type == ActionType::item) own_items_[choice.action_id] = choice.name;
    show_choice(actor, choice);
    // The leader's choice goes out as an action, a follower's as one to be forwarded. No fighter
    // is changed here.
    link_.send({{"type", leads() ? "battle_action" : "battle_action_forward"},
                {"actor_id", actor.id()},
                {"action", to_json(choice)}});
}

void Battle::flee(Tick now) {
    // Needs an open menu; press comes here only with one.
    const Fighter& runner = menu_->actor();
    if (std::ranges::any_of(fighters_.living_enemies(), &Fighter::is_boss)) {
        say_over(runner.id(), "NO ESCAPE");
        // The menu stays open, so trying to flee from a boss doesn't cost the turn.
        return refuse("Nobody escapes from a boss.", now);
    }
    if (!happens(random_, flee_chance(fighters_, *runner))) {
        say_over(runner.id(), "FLEE FAILED");
        // The failed try costs the turn. choose goes first because it marks the narration as read,
        // which would take this line along.
        choose(runner, {.type = ActionType::pass}, now);
        return narration_.tell(runner->name + " can't get away!", now);
    }
    close_menu();
    // Keeps the menu closed until the answer comes; the turn itself isn't spent here.
    chosen_ = true;
    link_.send({{"type", "battle_flee"}, {"player_id", local_id_}, {"battle_id", id_}});
}

// ---- Telling the picture --------------------------------------------------------------------------------------------

// The effect of an action starts early, to hide the time that the report takes, but not where a status may make
// something else of the action.
void Battle::show_choice(const Fighter& actor, const Choice& choice) {
    narration_.was_read(); // whoever chooses has done so
    // A charged action strikes in a later turn, and a forced one may meet somebody else.
    if (charge_turns(actor, choice) > 0 || may_be_forced(*actor)) return;
    const std::string effect = effect_name(choice.anim, choice.type, choice.name);
    for (const Fighter* target : targets_of(fighters_, actor, choice)) {
        show_effect({actor.id(), target->id(), choice.type, effect});
    }
}

void Battle::show_effect(const ActionSight& sight) {
    if (sight.effect.empty() || !fighters_.find(sight.target_id)) return;
    // Inserted only after the checks above, so a sight without effect doesn't block a later one on
    // the same target.
    if (shown_on_.insert(sight.target_id).second) events_->action_begins(sight);
}

void Battle::welcome(const Fighter& newcomer, Tick now) {
    say_over(newcomer.id(), "Reinforcements!");
    narration_.tell(newcomer->name + " comes to help!", now);
    events_->sounds("intro");
}

void Battle::say_over(const std::string& id, std::string word) {
    events_->pops_up({id, Popup::Kind::word, 0, std::move(word)});
}

} // namespace qm
