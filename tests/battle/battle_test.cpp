// Single fights between real clients and the real server.
#include "battle/battle.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/text.h"
#include "battle/balance.h"
#include "model/item_catalogue.h"
#include "model/job_class.h"
#include "model/patience.h"
#include "net/network_client.h"
#include "server/table.h"
#include "tools/sparring.h"

namespace qm {
namespace {

using testing::Contains;
using testing::HasSubstr;
using testing::StartsWith;

// Writes down what the picture is told.
class Spectator final : public BattleEvents {
public:
    // The client keeps a pointer to this object until the destructor takes it back, so a Spectator
    // has to go before its champion's client does.
    explicit Spectator(Champion& champion) : net_(champion.net()) { net_.watch_fights(this); }
    ~Spectator() override { net_.watch_fights(nullptr); }

    void action_begins(const ActionSight& sight) override { seen.push_back(sight.actor_id + " " + sight.effect); }
    void pops_up(const Popup& popup) override {
        if (popup.kind == Popup::Kind::word) seen.push_back(popup.word);
        if (popup.kind == Popup::Kind::mana) seen.push_back(fmt::format("MP+{}", popup.amount));
    }
    void sounds(std::string_view name) override { seen.emplace_back(name); }
    std::ptrdiff_t times(std::string_view what) const { return std::ranges::count(seen, what); }

    // Effects, words, mana and sounds share this one list in the order they came. times() compares
    // whole entries, so an effect is asked for with its actor, as in "Ann slash".
    std::vector<std::string> seen;

private:
    NetworkClient& net_;
};

Preparation knowing(std::string jobclass, std::vector<std::string> abilities) {
    // Captured by copy, because the arguments of knowing() are gone by the time the ring prepares
    // the player.
    return [=](Player& player) {
        veteran(jobclass, 12)(player);
        teach(player, abilities);
        player.stats.set("SPD", 50);
    };
}

class Fights : public testing::Test {
protected:
    // Stands through anything, and hardly hurts.
    Monster dummy() {
        Monster monster = ring.monster("Slime");
        monster.hp = monster.max_hp = 5000;
        return monster;
    }
    // From now on the server knows no other monster, and this one is worth so much.
    Monster treasure(std::int64_t exp) {
        // The server's table and the monster handed to the fight get the same exp, so that both
        // sides reckon with one value.
        const fs::path table = ring.table().folder / "treasure.json";
        write_atomically(table, write_json(json::object{{"Slime", {{"exp", exp}}}}));
        ring.table().server->monsters = MonsterTable(table);
        Monster monster = ring.monster("Slime");
        monster.exp = exp;
        return monster;
    }
    void attack_until(const std::function<bool()>& done) {
        ASSERT_TRUE(ring.pass_until(
            [&] {
                // done() is asked again before each choice, so nobody strikes once the goal is
                // reached in the middle of a round. The 20 minutes are the ring's time and end a
                // fight that leads nowhere.
                for (Champion* one : ring.champions()) {
                    if (!done() && one->may_choose()) one->choose({"Attack"});
                }
                return done();
            },
            20min));
    }
    // Runs after each test, so an error that the ring has noted fails a test whose own checks all
    // passed.
    void TearDown() override { EXPECT_THAT(ring.errors(), testing::IsEmpty()); }

    Sparring ring;
};

TEST_F(Fights, TheLeaderStrikesFirstAndEachEffectPlaysOnceOnEveryScreen) {
    Champion &ann = ring.join("Ann"), &ben = ring.join("Ben", knowing("Mage", {"Frost Needle"}));
    ring.join_party(ann, ben);
    // With a delay on both lines an action shown at once and its later report are well apart, so
    // an effect played for both would be counted twice below.
    ann.line.delay = ben.line.delay = 100ms;
    Spectator leaders(ann), followers(ben);
    const Battle& battle = ring.fight(ann, {ring.monster("Squir"), dummy()});
    EXPECT_THAT(battle.message(), StartsWith("Your turn!"));
    // The follower is in the fight already, on his screen and in the server's record, but the
    // first choice is the leader's.
    EXPECT_EQ(ben.battle()->state(), BattleState::waiting);
    EXPECT_TRUE(ben.record().flag("in_combat"));

    ann.choose({"Attack"});
    // No time has passed in the ring since the choice, so this effect comes from her own client
    // and not from an answer.
    EXPECT_EQ(leaders.times("Ann slash"), 1); // before anybody has heard of it
    ben.choose({"Magic", "Frost Needle"});
    ring.pass(1500ms);
    EXPECT_EQ(battle.state(), BattleState::enemy_turn);
    for (const Spectator* screen : {&leaders, &followers}) {
        for (const char* once : {"JOINED!", "Ann slash", "Ben frost_needle", "attack"}) {
            EXPECT_EQ(screen->times(once), 1) << once; // the last is the sound of her blow
        }
    }
}

TEST_F(Fights, AMonstersLineIsReadBeforeTheMenuSpeaks) {
    Champion& ann = ring.join("Ann");
    const Battle& battle = ring.fight(ann, {dummy()});
    EXPECT_EQ(battle.message(),
              "Your turn! Attack is free. Magic and Skills cost SP, which is your mana."); // to a beginner, and once
    ann.choose({"Attack"});
    ring.pass_until([&] { return ann.may_choose(); });
    EXPECT_THAT(battle.message(), HasSubstr("Slime"));
    // Moves from Attack to Magic. A key press must not push the monster's line away before its
    // time is up.
    ann.press(MenuKey::down);
    ring.pass(500ms);
    EXPECT_THAT(battle.message(), HasSubstr("Slime"));
    ring.pass(balance::LINE_IS_READ);
    EXPECT_EQ(battle.message(), "Your turn!");

    // Opens Magic, where there is nothing to choose. This message has to outlast the time after
    // which an ordinary line gives way.
    ann.press(MenuKey::confirm);
    ring.pass(balance::LINE_IS_READ + 1s);
    EXPECT_EQ(battle.message(), "No magic learned yet."); // as long as that is all he sees
    ann.press(MenuKey::back);
    ring.pass(Sparring::FRAME);
    EXPECT_EQ(battle.message(), "Your turn!");
}

TEST_F(Fights, WhatPoisonTakesIsSaidBehindTheBlowAndNotInItsPlace) {
    Champion& ann = ring.join("Ann", knowing("Thief", {"Green Kiss"}));
    const Battle& battle = ring.fight(ann, {dummy()});
    ann.choose({"Skills", "Green Kiss"});
    // The wait ends as soon as the poison is mentioned, and the blow has to stand in that same
    // message still.
    ASSERT_TRUE(ring.pass_until([&] { return contains(battle.message(), "Slime suffers"); }, 5s));
    EXPECT_THAT(battle.message(), HasSubstr("Ann uses Green Kiss on Slime"));
}

TEST_F(Fights, ATauntTurnsABlowThatIsAlreadyCharging) {
    Champion &ann = ring.join("Ann", knowing("Warrior", {"Rim Knock"})),
             &ben = ring.join("Ben", knowing("Warrior", {"Over Here"}));
    ring.join_party(ann, ben);
    const Battle& battle = ring.fight(ann, {dummy()});
    const Fighter& slime = battle.fighters().enemies()[0];
    int turned = 0;
    for (int round = 0; round < 60 && turned < 6; ++round) {
        // Read before either of them chooses, because the choices of the whole round hang on it:
        // Ben taunts only while the slime is charging.
        const bool charges = slime.charge.has_value();
        charges ? ann.choose({"Attack"}) : ann.choose({"Skills", "Rim Knock"});
        charges ? ben.choose({"Skills", "Over Here"}) : ben.choose({"Attack"});
        // The wait stands first in the condition, so it runs in each round, also when nothing was
        // charging. Only then is it asked whether the taunt still holds as the slime's turn comes.
        const bool is_called = ring.pass_until([&] { return battle.turn().actor_id == slime.id(); }) && charges &&
                               slime->has_status("taunted");
        ring.pass_until([&] { return ann.may_choose(); });
        if (!is_called) continue;
        // The slime's blow is the last line in the log, and it has to name the one who taunted.
        EXPECT_THAT(battle.message_log().back(), HasSubstr("Ben"));
        ++turned;
    }
    // Six turned blows within 60 rounds, so that a single lucky choice of target does not pass for
    // an effect of the taunt.
    EXPECT_EQ(turned, 6);
}

TEST_F(Fights, TwoMagesFreezeAMonsterAndOneAloneDoesNot) {
    Champion &ann = ring.join("Ann", knowing("Mage", {"Frost Needle"})),
             &ben = ring.join("Ben", knowing("Mage", {"Frost Needle"}));
    ring.join_party(ann, ben);
    const Battle& battle = ring.fight(ann, {dummy()});
    for (int round = 0; round < 2; ++round) {
        ann.choose({"Magic", "Frost Needle"});
        // In the first round Ann casts alone and nothing may freeze; in the second both cast, and
        // the monster must be frozen.
        round == 0 ? ben.choose({"Attack"}) : ben.choose({"Magic", "Frost Needle"});
        ring.let_lines_settle();
        EXPECT_EQ(battle.fighters().enemies()[0]->has_status("frozen"), round == 1);
    }
    attack_until([&] { return !battle.fighters().enemies()[0]->has_status("frozen"); });
    ring.let_lines_settle();
    // Counted in the follower's log once the monster has thawed, so a line lost or doubled on the
    // way to him would show.
    EXPECT_EQ(std::ranges::count(ben.battle()->message_log(), "Slime is frozen!"), 3);
}

TEST_F(Fights, AChargeCountsDownOnEveryScreenAndIsPaidWhenItFires) {
    Champion &ann = ring.join("Ann"), &ben = ring.join("Ben", [](Player&player) {
        knowing("Warrior", {"Anvil Drop"})(player);
        player.statuses.set("dazed", 1);
    });
    ring.join_party(ann, ben);
    Spectator screen(ben);
    const Battle& battle = ring.fight(ann, {dummy()});
    const Fighter& warrior = battle.fighters().members()[1];
    ann.choose({"Attack"});
    ring.pass_until([&] { return ben.may_choose(); });
    // Puts one boost point into the action that follows. It is checked below as 3 - 1, after the
    // charge has fired.
    ben.press(MenuKey::right);
    ben.choose({"Skills", "Anvil Drop"});
    // Each time the turn is back with Ann, Ben's screen must show one less, with the mana still
    // full and the effect not yet played.
    for (const std::int64_t shown : {2, 1}) {
        ring.pass_until([&] { return ann.may_choose(); });
        // An assertion, since the next line reads the charge on Ben's side without asking whether
        // there is one.
        ASSERT_TRUE(warrior.charge && ben.battle()->local().charge);
        EXPECT_EQ(ben.battle()->local().charge->remaining, shown);
        EXPECT_EQ(warrior->mp, warrior->max_mp);
        EXPECT_EQ(screen.times("Ben anvil_drop"), 0);
        ann.choose({"Attack"});
    }
    ring.pass_until([&] { return ann.may_choose() || ben.may_choose(); });
    // The charge fires without another choice from Ben, so the wait above has to end with Ann's
    // turn and not with his.
    EXPECT_FALSE(ben.may_choose() || warrior.charge);
    EXPECT_EQ(warrior->mp, warrior->max_mp - 6);
    EXPECT_EQ(warrior.boost_points, 3 - 1);
    EXPECT_EQ(screen.times("Ben anvil_drop"), 1);
}

TEST_F(Fights, PoisonRunsWithWhoFleesAndEndsWithAVictory) {
    Champion& ann = ring.join("Ann", knowing("Thief", {}));
    Monster spider = ring.monster("Poison Spider");
    // Enough life to outlast the fight, and no skills, so that the poison has to come from its
    // plain attacks.
    spider.hp = spider.max_hp = 50'000;
    spider.mp = spider.max_mp = 500;
    spider.skills.clear();
    const Battle& battle = ring.fight(ann, {spider});
    // Low health ends the loop too, so that bad luck fails the next line instead of killing her.
    attack_until([&] { return battle.local()->has_status("poison") || battle.local()->hp < 30; });
    ASSERT_TRUE(battle.local()->has_status("poison"));
    EXPECT_FALSE(ann.me().has_status("poison")); // the fight works on a copy
    while (ring.pass_until([&] { return ann.may_choose() || !ann.battle(); }) && ann.battle()) ann.choose({"Flee"});
    ring.let_lines_settle();
    EXPECT_LT(ann.me().hp, ann.me().max_hp);
    // Fleeing carries the poison out of the copy, into her own player and into the server's
    // record.
    EXPECT_EQ(ann.record().whole("status_poison"), 1);

    // Healed, but still poisoned: the next fight has to begin with the poison, and its log has to
    // show it at work.
    ann.me().hp = ann.me().max_hp;
    const Battle& next = ring.fight(ann, {ring.monster("Slime")});
    attack_until([&] { return next.recap(); });
    ring.let_lines_settle();
    EXPECT_THAT(next.message_log(), Contains(HasSubstr("(Poison)")));
    EXPECT_FALSE(ann.me().has_status("poison"));
    EXPECT_EQ(ann.record().whole("status_poison"), 0);
}

TEST_F(Fights, WhenCerberusHowlsSomebodyComesAndNobodyGetsAway) {
    const auto giant = [](Player& player) {
        veteran("Warrior", 40)(player);
        // The defence lets them live through the fight, and the modest strength keeps Cerberus
        // alive long enough to howl.
        player.stats.set("DEF", 500);
        player.stats.set("STR", 15);
    };
    Champion &ann = ring.join("Ann", giant), &ben = ring.join("Ben", giant);
    ring.join_party(ann, ben);
    Spectator leaders(ann), followers(ben);
    // The second list holds those who may come to help. Of the two it is the Wolf who must come,
    // although the Dragon stands first.
    const Battle& battle = ring.fight(ann, {ring.monster("Cerberus")}, {ring.monster("Dragon"), ring.monster("Wolf")});
    ann.choose({"Flee"});
    // A refused flight does not cost the turn.
    EXPECT_TRUE(leaders.times("NO ESCAPE") == 1 && ann.may_choose());

    // A victory without a howl ends the wait as well, and then fails at the number of enemies.
    attack_until([&] { return battle.recap() || followers.times("Reinforcements!") > 0; });
    ASSERT_EQ(ben.battle()->fighters().enemies().size(), 2u);
    EXPECT_EQ(ben.battle()->fighters().enemies()[1]->name, "Wolf");
    // A fresh one to compare with, as the one in the fight has changed. The howl adds a quarter of
    // its attack to its strength.
    const Monster calm = ring.monster("Cerberus");
    EXPECT_EQ(battle.fighters().enemies()[0]->stats["STR"], calm.stats["STR"] + calm.atk / 4);
    attack_until([&] { return battle.recap(); });
    for (const Spectator* screen : {&leaders, &followers}) {
        for (const char* once : {"Reinforcements!", "intro"}) EXPECT_EQ(screen->times(once), 1) << once;
    }
    // Who was called in brings only half of its gold.
    EXPECT_EQ(battle.recap()->gold.total, ring.monster("Cerberus").gold + ring.monster("Wolf").gold / 2);
}

TEST_F(Fights, TheTurnOfASilentOnePassesWhereOthersWaitForHim) {
    Champion &ann = ring.join("Ann"), &ben = ring.join("Ben");
    ring.join_party(ann, ben);
    ring.fight(ann, {dummy()});
    // The leader is tried first and then the follower, as the rule holds for both.
    for (Champion* silent : {&ann, &ben}) {
        const Champion& other = silent == &ann ? ben : ann;
        ASSERT_TRUE(ring.pass_until([&] { return silent->may_choose(); }, 5s));
        // One second before the limit the turn is still his and the warning is on. The 1200 ms
        // that follow go 200 ms beyond the limit.
        ring.pass(balance::SILENT_MEMBER - 1s);
        EXPECT_TRUE(silent->may_choose() && silent->battle()->last_seconds(ring.now()));
        EXPECT_EQ(other.battle()->message(), "Waiting for " + silent->name() + "...");
        ring.pass(1200ms);
        EXPECT_FALSE(silent->may_choose());
        EXPECT_THAT(other.battle()->message_log(), Contains(silent->name() + " loses the turn."));
    }
    // Who is away for long is passed over sooner, until he is back.
    for (Champion* silent : {&ann, &ben, &ann}) {
        ASSERT_TRUE(ring.pass_until([&] { return silent->may_choose(); }, 5s));
        ring.pass(balance::AWAY_MEMBER + 200ms);
        EXPECT_FALSE(silent->may_choose());
    }
    ASSERT_TRUE(ring.pass_until([&] { return ben.may_choose(); }, 5s));
    // Any key shows that he is back, even one that chooses nothing, and gives him the full time
    // again.
    ben.press(MenuKey::other);
    ring.pass(balance::SILENT_MEMBER - 1s);
    EXPECT_TRUE(ben.may_choose());

    Champion& cid = ring.join("Cid");
    ring.fight(cid, {dummy()});
    ring.pass(1min);
    EXPECT_TRUE(cid.may_choose()) << "he is alone, and has all the time there is";
}

TEST_F(Fights, WhoWasToldToWaitReadsThatItIsHisTurnAlsoWhenNothingWasSaidBetween) {
    Champion &ann = ring.join("Ann"), &ben = ring.join("Ben");
    ring.join_party(ann, ben);
    ring.fight(ann, {dummy()});
    ring.pass(balance::SILENT_MEMBER - 1s);
    ASSERT_EQ(ben.battle()->message(), "Waiting for Ann...");
    // Handed straight to Ben's client, as if it came from the server. The turn changes with no
    // line of the fight in between, so nothing but the change itself can replace "Waiting for
    // Ann...".
    ben.net().receive({{"type", "battle_active_turn"}, {"current_actor", "Ben"}});
    ring.pass(Sparring::FRAME);
    EXPECT_TRUE(ben.may_choose());
    EXPECT_THAT(ben.battle()->message(), StartsWith("Your turn!"));
}

TEST_F(Fights, WhoseLeaderHangsReadsHowToLeaveAndTheLeaderFightsOn) {
    Champion &ann = ring.join("Ann"), &ben = ring.join("Ben"), &cid = ring.join("Cid");
    for (Champion* follower : {&ben, &cid}) ring.join_party(ann, *follower);
    const Battle& battle = ring.fight(ann, {dummy()});
    // The line comes back five seconds after the standstill is noticed, so that Ann can be seen to
    // fight on without Ben.
    ann.line.cut_until(ring.now() + STANDSTILL + 5s);
    // Pressed before leaving is offered. This press and the next must not count toward the two
    // that are needed.
    ben.press(MenuKey::back);
    ring.pass(STANDSTILL - 1s);
    EXPECT_THAT(ben.battle()->message(), testing::Not(HasSubstr("leave")));
    ben.press(MenuKey::back);
    // Goes from one second before the standstill to one second after it.
    ring.pass(2s);
    EXPECT_THAT(ben.battle()->message(), HasSubstr("Ann doesn't answer. Press Escape or Back twice to leave"));
    ben.press(MenuKey::back);
    ring.pass(1s);
    EXPECT_TRUE(ben.battle()) << "one press may be a stray one";
    // The second press since the offer, a second after the first, takes him out of the fight.
    ben.press(MenuKey::back);
    ring.let_lines_settle();
    EXPECT_FALSE(ben.battle() || ben.me().in_combat);
    // Ben is gone from the leader's fight and from that of the other follower, each of which had
    // three members.
    EXPECT_EQ(battle.fighters().members().size(), 2u);
    EXPECT_EQ(cid.battle()->fighters().members().size(), 2u);
    attack_until([&] { return cid.may_choose(); });
    EXPECT_THAT(cid.battle()->message_log(), Contains("Ben has left the fight."));
}

TEST_F(Fights, ATurnPassesAsItsPlayerWasToldAlsoWhileTheLeaderHangs) {
    Champion &ann = ring.join("Ann"), &ben = ring.join("Ben");
    ring.join_party(ann, ben);
    ring.fight(ann, {dummy()});
    ann.choose({"Attack"});
    ASSERT_TRUE(ring.pass_until([&] { return ben.may_choose(); }));
    // Cut only when Ben has his turn. From here on no word from Ann can end it, and it must pass
    // all the same.
    ann.line.cut_until(ring.now() + 1min);
    ring.pass(balance::SILENT_MEMBER - 1s);
    EXPECT_EQ(ben.battle()->message(), "Your turn! Choose soon, or it passes.");
    ring.pass(1200ms);
    EXPECT_FALSE(ben.may_choose());
}

TEST_F(Fights, WhoseLeaderAnswersForHimReadsHowToLeave) {
    Champion &ann = ring.join("Ann"), &ben = ring.join("Ben");
    ring.join_party(ann, ben);
    ring.fight(ann, {dummy()});
    // The server's own view of the fight tells the test whose turn it is, so that Ann's client can
    // answer for that one.
    const auto& fights = ring.table().server->fights;
    int answers = 0;
    ring.pass_until(
        [&] {
            const Fight* fight = fights.of("Ben");
            if (fight && fight->turn.announced) {
                // Sent for whoever is to act, Ben included, so his turns are used up without a
                // choice of his. The counter gives each answer its own id and text.
                ann.net().send({{"type", "battle_resolved_action"},
                                {"actor_id", fight->actor()},
                                {"action_id", std::to_string(++answers)},
                                {"result_text", fmt::format("{} thinks of {}.", fight->actor(), answers)}});
            }
            // Waits for a moment when it is not Ben's turn, since only then is the hint at the end
            // of the line to be expected.
            return ben.battle()->may_be_left() && !ben.may_choose();
        },
        STANDSTILL + 5s);
    EXPECT_THAT(ben.battle()->message(), testing::EndsWith(" Press Escape or Back twice to leave the fight."));
    for (int press = 0; press < 2; ++press) ben.press(MenuKey::back);
    ring.let_lines_settle();
    EXPECT_FALSE(ben.battle());
}

TEST_F(Fights, AFallenLeaderRefereesOnAndAPhoenixDownBringsHimBack) {
    // With one hit point the leader falls at the first blow that lands.
    Champion &ann = ring.join("Ann", [](Player&her) { her.hp = 1; }), &ben = ring.join("Ben", knowing("Cleric", {}));
    ring.join_party(ann, ben);
    const Battle& battle = ring.fight(ann, {dummy()});
    attack_until([&] { return !battle.local()->is_alive(); });
    // A copy to compare with: choosing the item must not take it from the bag, only the report of
    // its use does.
    const Inventory before = ben.me().inventory;
    ben.choose({"Item", "Phoenix Down"}, "Ann");
    EXPECT_EQ(ben.me().inventory, before); // until it is reported
    ring.let_lines_settle();
    // She comes back at the end of the turn order, and the server's record has her restored
    // health.
    EXPECT_EQ(ben.battle()->fighters().order().back(), "Ann");
    EXPECT_EQ(ann.record().hp(), 8);
    EXPECT_EQ(std::ranges::find(ben.me().inventory.stacks, *find_item("Phoenix Down"), &StackedItem::item)->quantity,
              2);
}

TEST_F(Fights, LevelsAreCelebratedWhenTheRecapHasBeenSeen) {
    Champion &ann = ring.join("Ann", knowing("Warrior", {})), &ben = ring.join("Ben", veteran("", 9));
    ring.join_party(ann, ben);
    int celebrations = 0;
    // Counts the packets that celebrate a level; other packets that arrive here add nothing.
    ben.on_up = [&](const json::object& packet) { celebrations += packet.at("type") == "level_up_fx"; };
    // Three times what level 9 needs, so that even a share of it lifts Ben by several levels at
    // once.
    const Battle& battle = ring.fight(ann, {treasure(3 * exp_to_next_level_for(9))});
    // Ben hears of the victory later than Ann, so she can close her recap while his is still to
    // come.
    ben.line.cut_until(ring.now() + 3s);
    attack_until([&] { return battle.recap(); });
    // This press must not close the recap, which is why she is still in the fight two seconds
    // later.
    ann.press(MenuKey::other); // too early
    ring.pass(2s);
    ASSERT_TRUE(ann.battle());
    ann.press(MenuKey::other);
    ring.pass_until([&] { return ben.battle()->recap(); });
    EXPECT_FALSE(ann.battle());
    EXPECT_GT(ben.me().level, 10);
    ring.pass(2s);
    EXPECT_TRUE(ben.battle() && celebrations == 0) << "he reads as long as he likes";
    ben.press(MenuKey::other);
    ring.pass(100ms);
    EXPECT_FALSE(ben.battle());
    // From 9 to 12, for example, he gains three levels, and those of 11 and 12 are celebrated: 12
    // - 10 = 2.
    EXPECT_EQ(celebrations, ben.me().level - 10); // that of level 10 waits for the class
    EXPECT_EQ(ben.record().whole("level"), ben.me().level);
}

TEST_F(Fights, AFollowerFightsWithAllThatHisLevelsGaveHim) {
    Champion &ann = ring.join("Ann", knowing("Warrior", {})), &ben = ring.join("Ben", veteran("Warrior", 12));
    ring.join_party(ann, ben);
    const Battle& battle = ring.fight(ann, {treasure(3 * exp_to_next_level_for(12))});
    attack_until([&] { return battle.recap(); });
    ring.pass(2s);
    for (Champion* one : {&ann, &ben}) one->press(MenuKey::other);
    ring.pass(1s);
    const std::int64_t most = ben.me().max_hp;
    // His levels gave him more than the formula does for level and class. Otherwise a maximum
    // worked out afresh would pass the checks below unnoticed.
    ASSERT_GT(most, compute_max_hp_mp(ben.me().level, "Warrior").hp);

    // Who comes later knows it as well as who saw it happen.
    EXPECT_EQ(ring.join("Cid").net().roster().find("Ben")->max_hp, most);
    // A new fight builds its fighters anew, and the follower's must have the grown maximum and be
    // at full health.
    ring.fight(ann, {dummy()});
    ring.let_lines_settle();
    EXPECT_EQ(ben.battle()->local()->max_hp, most);
    EXPECT_EQ(ben.battle()->local()->hp, most);
    EXPECT_EQ(ben.battle()->local()->max_mp, ben.me().max_mp);
}

TEST_F(Fights, WhateverALeaderSaysHisFollowerIsFreeWhenHeHasGone) {
    // Ben stays through all eight rounds, so whatever one fight leaves behind in him would spoil
    // the next.
    Champion& ben = ring.join("Ben");
    json::object orc = ring.monster("Orc").to_dict(), giant = orc;
    // 2^53 in each of these, for an enemy that nobody could beat; the round that is won uses the
    // plain orc.
    for (const char* key : {"hp", "mp", "atk", "exp", "gold", "physical_barrier"}) giant[key] = std::int64_t{1} << 53;
    int fought = 0;
    // An ordinary id, one of 91 characters that ends in a space, a number instead of a text, and
    // the first once more.
    for (const json::value& id : json::array{"b_1", std::string(90, 'x') + " ", 7, "b_1"}) {
        for (const bool wins : {false, true}) {
            Champion& ann = ring.join("Ann");
            ring.join_party(ann, ben);
            // The second enemy has nothing but an id, and that is the name of a player in the
            // fight.
            const json::array enemies{wins ? orc : giant, json::object{{"id", "Ben"}}};
            // A text gets a "w" in the round that is won, so "b_1" becomes "wb_1" and differs from
            // the round before. The number stays as it is in both.
            const json::value battle_id = wins && id.is_string() ? json::value("w" + std::string(id.get_string())) : id;
            ann.net().send({{"type", "battle_enemies"}, {"enemies", enemies}});
            ann.net().send({{"type", "battle_start"}, {"battle_id", battle_id}, {"enemies", enemies}});
            if (wins) ann.net().send({{"type", "battle_victory"}, {"final_enemies", enemies}});
            ring.let_lines_settle();
            fought += ben.net().in_fight();
            ring.drop(ann);
            ring.pass(1s);
            ben.press(MenuKey::other); // what he has won he may read
            ring.pass(100ms);
            EXPECT_FALSE(ben.net().in_fight() || ben.record().flag("in_combat")) << battle_id;
        }
    }
    // At least six of the eight must really have begun, or the check that Ben is free would show
    // nothing.
    EXPECT_GE(fought, 6);
}

TEST_F(Fights, AStartWithoutAnAnswerIsGivenUpAndALateAnswerStillCounts) {
    Champion& ann = ring.join("Ann");
    // Holds the answer back until the client has stopped waiting for it.
    ann.line.cut_until(ring.now() + 8s);
    ASSERT_TRUE(ann.net().start_encounter({ring.monster("Slime")}, {}));
    // A second start is refused while the first is still waiting for its answer.
    EXPECT_FALSE(ann.net().start_encounter({ring.monster("Slime")}, {}));
    ring.pass(balance::START_PATIENCE);
    EXPECT_FALSE(ann.net().in_fight() || ann.me().in_combat);
    // Now the late answer arrives, and it has to open the fight although the client had given it
    // up.
    ring.let_lines_settle();
    ASSERT_TRUE(ann.battle());
    ring.pass(balance::TRANSITION);
    attack_until([&] { return ann.battle()->recap(); });
}

} // namespace
} // namespace qm
