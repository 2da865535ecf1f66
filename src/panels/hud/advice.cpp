/*
 * Watches the player's quests, level, equipment and surroundings and puts short messages into the
 * party's message line. Each tell_of function compares the present state with what was remembered
 * in the last update and speaks about the difference. News of quests and levels goes through
 * tell(), which joins messages that come together. Advice for beginners waits until no modal panel
 * is open and is given once for each object of this class.
 */
#include "panels/hud/advice.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/text.h"
#include "characters/equipment.h"
#include "characters/skill_points.h"
#include "net/network_client.h"
#include "play/play.h"
#include "play/quest_rewards.h"
#include "world/world.h"

namespace qm {
namespace {

constexpr std::int64_t KNOWS_DOORS_FROM = 4; // level

// For who has nothing in his hand. He may have bought a weapon already: of several he hears of the one that he can hold
// first.
std::string way_to_a_weapon(const Play& play) {
    const Player& me = play.player();
    const Item* weapon = nullptr;
    std::int64_t from_level = 0;
    for (std::size_t i = 0; i < me.inventory.stacks.size(); ++i) {
        const Item& item = me.inventory.stacks[i].item;
        // Tried on a copy that is raised to the item's level, so the real player keeps his bag and
        // gear. `item` refers to the real bag and outlives the copy.
        Player old_enough = me;
        old_enough.level = std::max(me.level, item.level_req);
        equip_item(old_enough, i);
        // This test works because the hand was empty before: a weapon there now must be this item.
        // At level 1, weapons for levels 5 and 3 leave the one for 3; of two with the same level
        // the first stays.
        if (!old_enough.gear[GearSlot::weapon] || (weapon && from_level <= old_enough.level)) continue;
        weapon = &item;
        from_level = old_enough.level;
    }
    if (weapon && from_level > me.level)
        return fmt::format("You can hold your {} from level {} on.", weapon->name, from_level);
    if (weapon) return fmt::format("Your {} is still in your bag! Menu > Inventory: put it on.", weapon->name);
    const Townsman* seller = play.world.people().with_role("weapon_shop");
    return "You have no weapon yet!" + (seller ? fmt::format(" {} in town sells them.", seller->name) : "");
}

// What somebody lacks who goes where the monsters are for the first time. Empty when he is ready for them.
std::string lacking(const Play& play) {
    const Player& me = play.player();
    const MapState& map = play.world.map();
    // These cases don't mark the advice as given, so it is looked at again in later updates, for
    // instance after leaving the town.
    if (me.level > 1 || map.id() == STARTING_TOWN || map.nature().always_day) return {};
    std::vector<std::string> needs;
    if (me.magic.empty() && me.skills.empty() && get_skill_points_available(me) > 0)
        needs.push_back("You have learned nothing yet! Menu > Skills: your first skill point waits there.");
    if (!me.gear[GearSlot::weapon]) needs.push_back(way_to_a_weapon(play));
    return join(needs, " ");
}

std::vector<std::string> quests_to_turn_in(const QuestLog& log) {
    std::vector<std::string> ids;
    for (const QuestProgress& quest : log.active()) {
        if (quest.completed && !quest.turned_in) ids.push_back(quest.quest_id);
    }
    return ids;
}

// The order has to be that of powers_of(), since both are read with the same index.
constexpr std::string_view POWERS[] = {"HP", "MP", "STR", "INT", "SPD", "LCK"};
constexpr auto LONGEST_FRAME = 1s;

} // namespace

// What is true at the start counts as known. Otherwise quests finished earlier would be announced
// as news.
Advice::Advice(Play& play)
    : Panel(play, "ADVICE"),
      done_(quests_to_turn_in(play.net.panels().quests)),
      quests_told_(play.net.panels().quests.revision()),
      level_(play.player().level),
      powers_(powers_of(play.player())) {}

// What was said in the same moment isn't read yet, and stays.
void Advice::tell(const std::string& news) {
    const auto [said, since] = play_.status();
    // A level reached through a quest thus reads as one message, first the quest and then the
    // level, instead of the second replacing the first.
    const bool is_unread = !said.empty() && play_.now() - since < LONGEST_FRAME;
    play_.show_party_message(is_unread ? said + " " + news : news);
}

void Advice::tell_of_quests() {
    const QuestLog& log = play_.net.panels().quests;
    // An unchanged revision spares the search through the log in most frames.
    if (std::exchange(quests_told_, log.revision()) == log.revision()) return;
    const std::vector<std::string> before = std::exchange(done_, quests_to_turn_in(log));
    for (const std::string& id : done_) {
        // Only ids that weren't in the previous list are told. A quest that was turned in drops
        // out silently.
        if (std::ranges::find(before, id) != before.end()) continue;
        tell(log.described(id).title + " is done!" + who_waits_for_quests(play_.world.people()));
    }
}

Advice::Powers Advice::powers_of(const Player& player) {
    const Tally& stats = player.stats;
    return {player.max_hp, player.max_mp, stats["STR"], stats["INT"], stats["SPD"], stats["LCK"]};
}

// When the next fight begins at once, nobody has read the news, and they come again after it.
void Advice::tell_of_level(Tick now) {
    constexpr auto READ = 3s;
    const Tick last_frame = std::exchange(updated_, now);
    // A gap of more than a second between updates means that this panel was halted. News told at
    // 10 s, with the last update at 11.5 s and the next at 40 s, stood for 1.5 s and is told
    // again; had the last update been at 14 s, it would count as read.
    const bool was_covered = told_level_ && now - last_frame > LONGEST_FRAME && last_frame - *told_level_ < READ;
    const Player& me = play_.player();
    const bool is_new = me.level > std::exchange(level_, me.level);
    // Taken in every update, not just at a new level, so that earlier changes aren't credited to
    // the level.
    const Powers before = std::exchange(powers_, powers_of(me));
    if (is_new) {
        std::vector<std::string> risen;
        for (std::size_t i = 0; i < before.size(); ++i) {
            // Strength going from 10 to 12 gives "STR +2"; what stayed equal or fell is left out.
            if (powers_[i] > before[i]) risen.push_back(fmt::format("{} +{}", POWERS[i], powers_[i] - before[i]));
        }
        news_ = fmt::format("Level {}! {}{}Skill points to spend under Menu > Skills: {}.", me.level, join(risen, ", "),
                            risen.empty() ? "" : ". ", get_skill_points_available(me));
    }
    if (!is_new && !was_covered) return;
    // The repeated news starts a new reading time, so another fight that cuts it short brings it
    // back once more.
    told_level_ = now;
    tell(news_);
}

void Advice::tell_of_doors() {
    const std::string_view words = play_.mobile ? "This door is closed. What speaks to people also opens doors."
                                                : "This door is closed. Press Space to open it.";
    const std::optional<bool> open = play_.world.faced_door();
    // The message goes when the door opens, but not if another text has taken its place; the words
    // themselves serve as the mark.
    if (open == true && play_.status().text == words) play_.show_party_message({});
    // Without a door in front `open` is empty, which also differs from false, so this returns then
    // as well.
    if (open != false || has_told_of_doors_ || play_.player().level >= KNOWS_DOORS_FROM) return;
    has_told_of_doors_ = true;
    play_.show_party_message(std::string(words));
}

void Advice::update(Tick now) {
    tell_of_quests();
    tell_of_level(now);
    if (play_.layout.modal) return;
    tell_of_doors();
    if (has_told_of_needs_) return;
    if (std::string needs = lacking(play_); !needs.empty()) {
        // Set once something was lacking; until then the check is repeated.
        has_told_of_needs_ = true;
        play_.show_party_message(std::move(needs));
    }
}

} // namespace qm
