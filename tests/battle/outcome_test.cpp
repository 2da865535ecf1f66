// The rules of a turn, held against what skills.txt tells the player.
#include "battle/outcome.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include "base/text.h"
#include "battle/action.h"
#include "battle/monster_choice.h"
#include "battle/report_taking.h"
#include "battle/status_effects.h"
#include "rules/fighters.h"
#include "rules/fixed_abilities.h"
#include "rules/plain_ability.h"
#include "rules/status.h"
#include "rules/workup_ability.h"

namespace qm {
namespace {

// Ann and Ben against two orcs and a boss, all with 1000 hit points and no barrier.
class Rules : public testing::Test {
protected:
    // Tests that go through several cases call line_up() again for each, so that no wound or
    // status is carried over.
    Rules() { line_up(); }

    void line_up() {
        fighters = {};
        for (const char* name : {"Ann", "Ben"}) {
            // The barriers are cleared because a new fighter may bring some, and they would stop
            // the statuses that the tests put on him.
            const Vitals vitals{.hp = 1000, .mp = 100, .max_hp = 1000, .max_mp = 100};
            (*fighters.add(Fighter(std::make_shared<Player>(0, 0, name), vitals)))->barriers = {};
        }
        for (const char* id : {"enemy_1", "enemy_2", "enemy_boss_3"})
            fighters.add(Fighter(Monster("Orc", 1000, 100, 10, 5, id)));
    }
    // The id must be one of the line-up, as the result of the search is not checked. The reference
    // is no longer good after the next line_up().
    Fighter& who(std::string_view id) { return *fighters.find(id); }

    // Gives him the ability, of the catalogue or a fixed one.
    Choice with(std::string_view actor, std::string_view name, std::string target = "enemy_1") {
        // The catalogue is asked first, so it wins where both know a name. The actor keeps the
        // ability for the rest of the test, and calling this twice gives it to him twice.
        AbilityPtr ability = create_workup_ability(name);
        if (!ability) ability = make_fixed_ability(name);
        (ability->is_spell() ? who(actor)->magic : who(actor)->skills).push_back(ability);
        Choice choice = choice_of(*ability);
        choice.target_id = std::move(target);
        return choice;
    }
    static Choice attack(std::string target = "enemy_1") { return {.type = ActionType::attack, .target_id = target}; }

    // By the way that it takes in a fight: through its packets.
    std::vector<Report> take(const Outcome& outcome) {
        // The counters go first and the reports after them, the same order for each outcome, and
        // the line-up is settled once all of it has arrived.
        take_status_update(fighters, read_status_update(to_packet(outcome.count_down)));
        for (const Report& report : outcome.reports)
            take_report(fighters, read_report_packet(to_packet(report)), events);
        fighters.settle({});
        return outcome.reports;
    }
    // Tries until it meets its first target.
    std::vector<Report> play(std::string_view actor, const Choice& choice) {
        // Nothing is taken over from a try that fails, so misses cost neither mana nor counters.
        // Only the first report is looked at. A choice that could never meet its target would keep
        // this running for ever.
        while (true) {
            const Outcome outcome = work_out(fighters, who(actor), choice, random);
            if (!contains_any(outcome.reports[0].text, {" misses ", " dodges ", "it fails"})) return take(outcome);
        }
    }
    template <class Test>
    double percent(Test&& holds) {
        // 1000 of 4000 tries make 1000 / 40 = 25 percent. At an even chance the result strays by
        // about 0.8, so a tolerance of 3 leaves ample room.
        int times = 0;
        for (int i = 0; i < 4000; ++i) times += holds();
        return times / 40.0;
    }

    Log log;
    OwnCatalogue catalogue{game_text()};
    Fighters fighters;
    BattleEvents events;
    // A fixed seed, so that the throws are the same in each run.
    Random random{3};
};

// The wording of the catalogue is the measure here: phrases are looked up in each description, and
// the rules must give the numbers that go with them. Whoever rewords a description must keep these
// phrases or change them here too.
TEST_F(Rules, EachStatusCostsWhatTheCatalogueSays) {
    int checked = 0;
    for (const auto& [key, spec] : load_skilltree_catalog()->statuses) {
        line_up();
        const std::string status = canonical_status_name(spec.name), words = lower(spec.description);
        for (const char* id : {"enemy_1", "enemy_boss_3"}) apply_status(*who(id), {status, 2});
        const Actor &orc = *who("enemy_1"), &ann = *who("Ann");
        SCOPED_TRACE(spec.name);

        const std::size_t place = words.find(" percent");
        // Reads the one digit before the word, so a share of ten percent or more would be misread.
        // A description without a percentage that has ": one " in it counts as 20, and the others
        // as 0.
        const int suffers = place != std::string::npos ? words[place - 1] - '0' : contains(words, ": one ") ? 20 : 0;
        // One percent of 1000 hit points is 10, so 6 percent cost an orc 60. A boss suffers a
        // quarter of that, 15.
        EXPECT_EQ(suffering_of(who("enemy_1")).damage, 10 * suffers);
        EXPECT_EQ(suffering_of(who("enemy_boss_3")).damage, 10 * suffers / 4);
        EXPECT_EQ(is_helpless(orc), words.starts_with("loses its turn"));
        EXPECT_EQ(can_dodge(orc), !contains(words, "cannot dodge") && !is_helpless(orc));
        EXPECT_EQ(extra_charge_turns(orc), contains(words, "one turn longer"));
        // The first argument is the one who strikes. Here the orc with the status does, so his
        // blows get weaker; below Ann strikes him, and hers get stronger.
        EXPECT_EQ(damage_factor(orc, ann), contains(words, "a quarter less") ? 0.75
                                           : contains(words, "little less")  ? 0.9
                                                                             : 1);
        EXPECT_EQ(damage_factor(ann, orc), contains(words, "a quarter more") ? 1.25
                                           : contains(words, "more damage")  ? 1.15
                                                                             : 1);
        // Who is helpless loses each turn. The other phrases stand for a half and a quarter of the
        // turns.
        const int loses = is_helpless(orc)                  ? 100
                          : contains(words, "every second") ? 50
                          : contains(words, "now and then") ? 25
                                                            : 0;
        EXPECT_NEAR(percent([&] { return lost_turn(orc, random).has_value(); }), loses, 3);
        ++checked;
    }
    // Each status that the game knows must have come up in the catalogue, and no other.
    EXPECT_EQ(checked, std::ssize(status_table()));
}

TEST_F(Rules, ElementsMakeWhatTheCatalogueSaysThroughAnyBarrier) {
    const std::map<std::string, std::string> elements{
        {"earth", "grounded"}, {"fire", "burned"}, {"lightning", "shocked"}, {"ice", "chilled"}, {"wind", "windshear"}};
    // These two are written down here, as their descriptions don't begin with two elements. The
    // others are read from the catalogue.
    std::vector<std::array<std::string, 3>> cases{{"lightning", "lightning", "paralyzed"}, {"ice", "ice", "frozen"}};
    for (const auto& [key, spec] : load_skilltree_catalog()->statuses) {
        // What stands before the colon must be three words, of which the first and the last are
        // elements. The word between them is not looked at.
        const auto words = split(lower(split(spec.description, ':')[0]), ' ');
        if (words.size() != 3 || !elements.contains(words[0]) || !elements.contains(words[2])) continue;
        cases.push_back({words[0], words[2], canonical_status_name(spec.name)});
        // Either element may come first, so both orders are tried.
        cases.push_back({words[2], words[0], canonical_status_name(spec.name)});
    }
    // The two given above and two for each of thirteen descriptions. A description that no longer
    // fits the pattern would otherwise drop out unnoticed.
    ASSERT_EQ(cases.size(), 28u);
    for (const auto& [first, second, result] : cases) {
        line_up();
        Fighter& orc = who("enemy_1");
        afflict(orc, {elements.at(first)}, random);
        // The barriers are put up after the first element, or they might stop it. The second must
        // get through all four kinds and use up none.
        orc->barriers = {1, 1, 1, 1};
        afflict(orc, {elements.at(second)}, random);
        EXPECT_TRUE(orc->has_status(result)) << first << " " << second;
        EXPECT_FALSE(orc->has_status(elements.at(first)) || orc->has_status(elements.at(second))) << result;
        EXPECT_EQ(orc->barriers, (Barriers{1, 1, 1, 1})) << result;
    }
}

TEST_F(Rules, ABarrierSwallowsOneStatusOfItsKindAndNoDamage) {
    who("enemy_1")->barriers = {1, 1, 1, 1};
    // One blow uses up the red barrier and no other. The status is lost, but the damage comes
    // through in full.
    const Report blocked = play("Ann", with("Ann", "Rim Knock"))[0];
    EXPECT_EQ(blocked.words, std::vector<std::string>{"BLOCK"});
    EXPECT_FALSE(who("enemy_1")->has_status("dazed"));
    EXPECT_EQ(who("enemy_1")->barriers, (Barriers{0, 1, 1, 1}));
    EXPECT_EQ(who("enemy_1")->hp, 1000 - blocked.damage);
    EXPECT_GT(blocked.damage, 0);

    // With that barrier gone, the same blow leaves its mark.
    EXPECT_TRUE(play("Ann", with("Ann", "Rim Knock"))[0].words.empty());
    EXPECT_TRUE(who("enemy_1")->has_status("dazed"));

    // The line claims nothing that was stopped.
    for (const auto& [curse, line] : {std::pair{"Sleep", "Orc uses Sleep! Ann's barrier holds."},
                                      {"Poison", "Orc uses Poison! Ann's barrier holds."},
                                      {"Flour Bag", "Orc uses Flour Bag! Ann's barrier holds."}}) {
        // Put up again for each curse, as the one before has used up a barrier.
        who("Ann")->barriers = {1, 1, 1, 1};
        EXPECT_EQ(play("enemy_1", with("enemy_1", curse, "Ann"))[0].text, line);
    }
    EXPECT_TRUE(blocked.text.ends_with(" damage! Orc's barrier holds.")) << blocked.text;

    // It breaks before it could stop anything.
    who("enemy_2")->barriers.physical = 3;
    EXPECT_TRUE(play("Ann", with("Ann", "Tin Opener", "enemy_2"))[0].words.empty());
    EXPECT_EQ(who("enemy_2")->barriers.physical, 0);
}

TEST_F(Rules, ABlowWakesASleeperAndPoisonDoesNot) {
    play("Ann", with("Ann", "Lullaby Bell"));
    apply_status(*who("enemy_1"), {"poison", 2});
    // Poison costs 6 percent of 1000, which leaves 940. It neither spends the orc's turn nor
    // shortens his sleep.
    EXPECT_FALSE(take(work_out_tick(who("enemy_1")))[0].spends_turn());
    EXPECT_EQ(who("enemy_1")->hp, 940);
    EXPECT_EQ(who("enemy_1")->statuses["sleep"], 3);
    play("Ben", attack());
    EXPECT_FALSE(who("enemy_1")->has_status("sleep"));
}

TEST_F(Rules, CountersRunDownAtTheEndOfOnesOwnTurn) {
    for (const char* id : {"Ann", "enemy_1"}) {
        who(id)->statuses = {{"poison", 1}, {"blind", 1}, {"weakened", 2}, {"bleed", 1}, {"bleed_stacks", 9}};
    }
    // Poison costs 60 and bleeding 30 for each stack, but no more than five of the nine stacks
    // count: 60 + 150 = 210.
    EXPECT_EQ(suffering_of(who("Ann")).damage, 60 + 5 * 30);
    play("Ann", with("Ann", "Kind Word", "Ann")); // her own report must not bring the old counters back
    EXPECT_EQ(who("Ann")->statuses,
              (Tally{{"poison", 1}, {"blind", 1}, {"weakened", 1}, {"bleed", 0}, {"bleed_stacks", 0}}));
    // Ann's turn has not touched the orc's counters.
    EXPECT_EQ(who("enemy_1")->statuses["weakened"], 2);
    // A turn that is lost counts as well: 2 becomes 1 and 1 becomes 0. When the bleeding ends, all
    // nine stacks go with it and not just one.
    take(work_out_skip(who("enemy_1"), "stun"));
    EXPECT_EQ(who("enemy_1")->statuses,
              (Tally{{"poison", 0}, {"blind", 0}, {"weakened", 1}, {"bleed", 0}, {"bleed_stacks", 0}}));

    play("Ben", with("Ben", "Shadow Step"));
    // The speed must hold through each of these turns, one of them with an empty choice instead of
    // an attack, and be back at its base right after the last.
    for (int turn = 0; turn < SHADOW_STEP_TURNS; ++turn) {
        EXPECT_EQ(who("Ben")->stats["SPD"], 5 + SHADOW_STEP_SPD) << turn;
        play("Ben", turn == 1 ? Choice() : attack());
    }
    EXPECT_EQ(who("Ben")->stats, BASE_STATS);
}

TEST_F(Rules, MultipliersCorrectHitPointsAndTheLine) {
    struct Case {
        const char *own, *targets;
        std::int64_t boost, points, damage;
    };
    // A plain Fireball does 32. Three boosts make it 32 * 2.5 = 80, but with a single point to
    // spend only 32 * 1.5 = 48. Weakened gives 32 * 0.75 = 24. The last case multiplies
    // everything: 32 * 0.9 * 1.25 * 1.5 = 54.
    for (const Case& c : {Case{"", "", 0, 5, 32}, Case{"", "", 3, 5, 80}, Case{"", "", 3, 1, 48},
                          Case{"weakened", "", 0, 0, 24}, Case{"bruised", "brittle", 1, 1, 54}}) {
        line_up();
        apply_status(*who("Ann"), {c.own});
        apply_status(*who("enemy_1"), {c.targets});
        who("Ann").boost_points = c.points;
        who("Ann")->magic = {make_fixed_spell("Fireball")};
        const Report report = play("Ann", {.type = ActionType::spell, .name = "Fireball", .boost = c.boost})[0];
        EXPECT_EQ(report.text, fmt::format("Ann casts Fireball for {} damage!", c.damage));
        EXPECT_EQ(who("enemy_1")->hp, 1000 - c.damage);
        // No more is spent than she has: a boost of 3 with one point leaves 0, not -2.
        EXPECT_EQ(who("Ann").boost_points, c.points - std::min(c.boost, c.points));
    }
}

TEST_F(Rules, WhoMissesKeepsHisBoostPoints) {
    who("Ann").boost_points = 3;
    Choice boosted = attack();
    boosted.boost = 2;
    // Blindness makes misses frequent, so the loop below soon finds one.
    who("Ann")->statuses = {{"blind", 9}};
    Outcome outcome;
    // Working out changes no points by itself, so the tries before the miss cost nothing. Only the
    // miss is taken over.
    do outcome = work_out(fighters, who("Ann"), boosted, random);
    while (!contains(outcome.reports[0].text, " misses "));
    take(outcome);
    EXPECT_EQ(who("Ann").boost_points, 3);
    // The same choice pays once it meets: 3 - 2 = 1.
    play("Ann", boosted);
    EXPECT_EQ(who("Ann").boost_points, 1);
}

TEST_F(Rules, AnAbilityForAllReachesEachOneAndTakesItsManaOnce) {
    // Ann lacks 10 hit points and Ben 900, so the same healing is cut short for her and not for
    // him.
    who("Ann")->hp = 990;
    who("Ben")->hp = 100;
    const std::vector<Report> reports = play("Ann", with("Ann", "Bread and Salt"));
    ASSERT_EQ(reports.size(), 2u);
    // Only the last report ends the turn. If an earlier one did, the counters and the next fighter
    // would come too soon.
    EXPECT_TRUE(reports[0].turn_continues && reports[1].spends_turn());
    EXPECT_EQ(who("Ben")->hp, 124);
    EXPECT_EQ(reports[1].damage, -10); // what was really restored
    EXPECT_EQ(who("Ann")->mp, 95);

    who("enemy_1")->hp = who("enemy_2")->hp = 1;
    const std::vector<Report> wave = play("Ann", with("Ann", "Ninth Wave"));
    // What the fallen leave is announced once, with the last report, and for both of them.
    EXPECT_TRUE(wave.front().drop_ids.empty());
    EXPECT_EQ(wave.back().drop_ids, (std::vector<std::string>{"enemy_1", "enemy_2"}));
}

TEST_F(Rules, WhoDrainsIsReportedToo) {
    who("enemy_1")->hp = 500;
    // The second report is the orc's own. Healing is damage below zero, so the two cancel out:
    // what Ann loses, he gains.
    const std::vector<Report> reports = play("enemy_1", with("enemy_1", "Life Drain", "Ann"));
    ASSERT_EQ(reports.size(), 2u);
    EXPECT_EQ(who("enemy_1")->hp - 500, 1000 - who("Ann")->hp);
    EXPECT_EQ(reports[1].damage, -reports[0].damage);
}

TEST_F(Rules, ADrainTellsWhatItsVictimLoses) {
    const Choice drain = with("enemy_1", "Life Drain", "Ann");
    // With 3 hit points left she can't lose the full amount, and the line must say 3 at most. The
    // weakness must be reckoned in before the line is written, too.
    for (const std::int64_t hp : {1000, 3}) {
        for (const char* status : {"", "weakened"}) {
            who("enemy_1")->statuses = {{status, 9}};
            who("Ann")->hp = hp;
            const std::string line = play("enemy_1", drain)[0].text;
            EXPECT_EQ(line, fmt::format("Orc drains {} HP from Ann!", hp - who("Ann")->hp));
        }
    }
}

TEST_F(Rules, WhatCantBeCarriedOutIsAPass) {
    const auto item = [](const char* name, const char* target) {
        return Choice{.type = ActionType::item, .name = name, .target_id = target};
    };
    // Silence holds back the spell but not the skill, which gets as far as the check of her mana
    // and fails there.
    const Choice spell = with("Ann", "Frost Needle"), skill = with("Ann", "Big Bell");
    who("Ann")->mp = 5;
    apply_status(*who("Ann"), {"silence", 9});
    who("Ben")->hp = 0;
    // Noonblade was never given to her, so she can't use it though the catalogue may know it. Each
    // refusal must come out as a pass without a target.
    for (const auto& [choice, line] : std::vector<std::pair<Choice, std::string>>{
             {spell, "Ann is silenced."},
             {skill, "Ann doesn't have enough MP!"},
             {{.type = ActionType::skill, .name = "Noonblade"}, "Ann loses the turn."},
             {item("Phoenix Down", "Ann"), "Ann is not KO'd."},
             {item("Potion", "Ben"), "Ben is KO'd."},
             {item("Skill Respec Tome", "Ann"), "That can't be used now."},
             {item("Leather Pants", "Ann"), "Ann loses the turn."}}) {
        const Report report = play("Ann", choice)[0];
        EXPECT_EQ(report.text, line);
        EXPECT_TRUE(report.action_type == "pass" && report.target_id.empty()) << line;
    }
    // Here the blow is not lost: when its target has fallen, it goes to the next enemy who stands.
    who("enemy_1")->hp = 0;
    EXPECT_EQ(play("Ann", attack())[0].target_id, "enemy_2");
}

TEST_F(Rules, ChancesAreThoseOfTheTable) {
    const auto evades = [&](Evasion how) {
        return percent([&] { return evasion(*who("Ann"), *who("enemy_1"), random) == how; });
    };
    // A narrower tolerance than elsewhere, as 3 would nearly let a chance of zero pass.
    EXPECT_NEAR(evades(Evasion::miss), 4, 1.5);
    who("enemy_1")->stats.set("SPD", 99);
    EXPECT_NEAR(evades(Evasion::dodge), 24, 3);
    who("Ann")->statuses = {{"blind", 1}, {"sandstorm", 1}};
    // Blindness and a sandstorm together make three blows in four miss.
    EXPECT_NEAR(evades(Evasion::miss), 75, 3);
    const Choice spell = with("Ann", "Frost Needle");
    // Spells must get through even so, in each of the fifty tries.
    for (int i = 0; i < 50; ++i) EXPECT_GT(work_out(fighters, who("Ann"), spell, random).reports[0].damage, 0);

    // A boss shakes off half of such attempts, an ordinary orc none. The boss's id is all that
    // sets him apart from the orcs here.
    EXPECT_NEAR(percent([&] { return afflict(who("enemy_boss_3"), {"stunned"}, random).word == "RESIST"; }), 50, 3);
    EXPECT_EQ(percent([&] { return afflict(who("enemy_2"), {"stunned"}, random).word == "RESIST"; }), 0);

    // Against three enemies of her own speed. With one of them down and her speed raised from 5 to
    // 15, the chance goes up to 70.
    EXPECT_EQ(flee_chance(fighters, *who("Ann")), 20);
    who("enemy_1")->hp = 0;
    who("Ann")->stats.set("SPD", 15);
    EXPECT_EQ(flee_chance(fighters, *who("Ann")), 70);
}

TEST_F(Rules, StatusesDecideWhomAMonsterAttacks) {
    const auto targets = [&] {
        // A hundred draws are enough for each possible target to turn up. The set sorts the ids,
        // so the text doesn't depend on their order. If nothing forces a target, it stays empty.
        std::set<std::string> ids;
        for (int i = 0; i < 100; ++i) {
            if (const Fighter* target = forced_target(fighters, who("enemy_1"), random)) ids.insert(target->id());
        }
        return join({ids.begin(), ids.end()}, " ");
    };
    play("Ben", with("Ben", "Over Here"));
    EXPECT_EQ(targets(), "Ben");
    // Who has fallen no longer draws the blows on himself, although the orc still bears the
    // status.
    who("Ben")->hp = 0;
    EXPECT_EQ(targets(), "");
    apply_status(*who("enemy_1"), {"confused"});
    // A confused monster strikes friend and foe, but not itself, nor Ben, who is down.
    EXPECT_EQ(targets(), "Ann enemy_2 enemy_boss_3");
    apply_status(*who("enemy_1"), {"charmed"});
    // Charm goes before confusion, which the orc still has: Ann is spared, and only his own side
    // is left.
    EXPECT_EQ(targets(), "enemy_2 enemy_boss_3");
    who("enemy_2")->hp = who("enemy_boss_3")->hp = 0;
    // With nobody else standing on its side, it must turn on itself.
    EXPECT_EQ(targets(), "enemy_1");
}

TEST_F(Rules, MonstersHealTheWoundedAndUseWhatTheyCanPayFor) {
    // How often the monster picks this by name. The choices are never carried out, so its mana and
    // the wounds stay the same for all tries.
    const auto chooses = [&](const char* id, std::string_view name, bool heard_howl = false) {
        return percent([&] { return choose_for_monster(fighters, who(id), heard_howl, random).name == name; });
    };
    who("enemy_1")->magic = {make_fixed_spell("Heal"), make_fixed_spell("Fireball")};
    // Nobody is wounded yet, so healing is out of the question although it could be paid for.
    EXPECT_EQ(chooses("enemy_1", "Heal"), 0);
    EXPECT_NEAR(chooses("enemy_1", "Fireball"), 35, 3);
    // 399 of 1000 hit points is just below two fifths. The mana of 14 pays for Heal but no longer
    // for Fireball.
    who("enemy_2")->hp = 399;
    who("enemy_1")->mp = 14;
    EXPECT_NEAR(chooses("enemy_1", "Heal"), 50, 3);
    EXPECT_EQ(chooses("enemy_1", "Fireball"), 0);

    // Called only so that the boss learns to howl. The choice itself is thrown away.
    with("enemy_boss_3", "Howl");
    EXPECT_NEAR(chooses("enemy_boss_3", "Howl"), 55, 3);
    // Once a howl was heard there is no second one, and who was himself called for help calls
    // nobody.
    EXPECT_EQ(chooses("enemy_boss_3", "Howl", true), 0);
    who("enemy_boss_3").is_reinforcement = true;
    EXPECT_EQ(chooses("enemy_boss_3", "Howl"), 0);
}

} // namespace
} // namespace qm
