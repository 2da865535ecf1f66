// Real fights, as the leader sees them.
#include "battle_view/battle_view.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <mutex>

#include "base/log.h"
#include "base/temp_folder.h"
#include "base/text.h"
#include "battle_view/animations.h"
#include "battle_view/cast.h"
#include "battle_view/popups.h"
#include "engine/software/software_canvas.h"
#include "net/network_client.h"
#include "tools/ringside.h"

namespace qm::battle_view {
namespace {

using testing::Contains;
using testing::IsSupersetOf;
using Names = std::vector<std::string>;

// One Ringside, and eyes for it.
struct Seen : Ringside {
    using Ringside::Ringside;

    // Only for those who are in the cast, since the result of find is used unchecked. Ask find
    // itself about someone who may have left.
    const Figure& figure(const std::string& id) const { return *view.cast().find(id); }
    Image picture() {
        // Both lists hold the last picture only. A text drawn twice stands twice in texts, while
        // places keeps just where it was drawn last.
        texts.clear();
        places.clear();
        canvas.watch_text([this](std::string_view text, const Rect& place) {
            texts.emplace_back(text);
            places[std::string(text)] = place;
        });
        view.draw(canvas);
        return canvas.read();
    }
    // Without moving the fight on.
    Image picture_after(std::chrono::milliseconds time, const Circumstances& around = {}) {
        // The ring's clock stays where it is, so calls one after the other are all reckoned from
        // the same moment: 199 ms and then 200 ms are one millisecond apart.
        view.update(ring.now() + time, screen, around);
        return picture();
    }
    void line_up(std::size_t members, const Names& names) {
        gather(members);
        std::vector<Monster> enemies = monsters(names);
        // With so many hit points no enemy falls before a test wants him to, and damage of 5000
        // fells one at full strength.
        for (Monster& enemy : enemies) enemy.hp = enemy.max_hp = 5000;
        fight_against(enemies);
        until_leaders_turn();
        pass(1500ms);
    }

    SoftwareCanvas canvas{screen};
    Names texts;
    std::map<std::string, Rect> places;
};

Rgba colour_at(const Image& picture, Point at) { return to_rgba(picture.at(at.x, at.y)); }

// The box around all that differs.
Rect difference(const Image& a, const Image& b) {
    Rect box;
    for (int y = 0; y < a.height(); ++y) {
        if (std::equal(a.row(y), a.row(y) + a.width(), b.row(y))) continue;
        for (int x = 0; x < a.width(); ++x) {
            if (a.at(x, y) != b.at(x, y)) box = box.joined({x, y, 1, 1});
        }
    }
    return box;
}

TEST(BattleView, AHitFlashesAndTheBeatenFadeAndLeaveTheirSlot) {
    Seen side;
    side.line_up(1, {"Squir", "Slime", "Rabbit"});
    const Layout layout(side.screen);
    const Names ids{side.enemy(0), side.enemy(1), side.enemy(2)};
    const auto stands_on = [&](const std::string& id, std::size_t slot) {
        return side.figure(id).slot.foot == layout.enemy_slot(slot).foot;
    };
    // Three enemies stand on slots 0, 3 and 5, two on 0 and 4. So the last one moves from 5 to 4
    // when the middle one is gone.
    EXPECT_TRUE(stands_on(ids[0], 0) && stands_on(ids[1], 3) && stands_on(ids[2], 5));
    EXPECT_EQ(std::max(side.figure(ids[1]).place.w, side.figure(ids[1]).place.h), 256);

    side.report({.target_id = ids[2], .damage = 1});
    const Point belly = side.figure(ids[2]).feet - Point{0, 20};
    // The flash lasts until just before 200 ms.
    EXPECT_EQ(colour_at(side.picture_after(199ms), belly), WHITE);
    EXPECT_NE(colour_at(side.picture_after(200ms), belly), WHITE);

    side.report({.target_id = ids[1], .damage = 5000});
    side.picture_after(400ms);
    // Half faded at 400 ms means gone at 800. After 750 ms the beaten one still holds his slot,
    // and 50 ms later he has left the cast and the others close up.
    EXPECT_DOUBLE_EQ(side.figure(ids[1]).opacity, 0.5);
    EXPECT_EQ(std::abs(side.figure(ids[1]).shake), 4);
    side.picture_after(400ms, {.shakes = false});
    EXPECT_EQ(side.figure(ids[1]).shake, 0);
    side.pass(750ms);
    EXPECT_TRUE(stands_on(ids[2], 5));
    side.pass(50ms);
    EXPECT_EQ(side.view.cast().find(ids[1]), nullptr);
    EXPECT_TRUE(stands_on(ids[0], 0) && stands_on(ids[2], 4));
}

TEST(BattleView, EachOfSixShowsHisHeadAndWhoIsAimedAtShowsAll) {
    Seen side;
    side.line_up(1, Names(6, "Wolf"));
    // A hit turns all of him white that can be seen.
    auto later = 0ms;
    const auto shows = [&](const std::string& id, double across, double down) {
        const auto is_white = [&] {
            // Two seconds more each time, so that the flash of the last hit is over before the
            // next picture.
            const Image picture = side.picture_after(later += 2s);
            const Rect body = side.figure(id).body;
            return colour_at(picture, body.at() + Point{int(body.w * across), int(body.h * down)}) == WHITE;
        };
        // The spot must not be white before the hit, or a white patch in the art would pass for a
        // flash.
        const bool before = is_white();
        side.view.pops_up({id, Popup::Kind::damage, 1});
        return is_white() && !before;
    };
    for (std::size_t i = 0; i < 6; ++i) EXPECT_TRUE(shows(side.enemy(i), 0.78, 0.22)) << "the brow of " << i;

    side.leader().press(MenuKey::confirm);
    // Each press of down aims at the next enemy, who then has to show the lower part of his body
    // as well.
    for (std::size_t i = 0; i < 6; ++i, side.leader().press(MenuKey::down)) {
        EXPECT_TRUE(shows(side.enemy(i), 0.3, 0.7)) << "the haunch of " << i;
    }
}

TEST(BattleView, NobodyCoversTheArrow) {
    Seen side;
    side.line_up(1, {"Wolf", "Troll", "Wolf", "Treant", "Wolf", "Troll"});
    const Image arrow = side.sheets.read("tiles/menu/selection.png");
    const Point tip = arrow.visible().centre();
    // The arrow blinks every 600 ms, counted from the beginning of the battle. If 1700 ms have
    // passed, 500 of the present round are over and the next bright moment is 100 ms away. The
    // dark one comes 300 ms after it.
    const auto to_bright_moment =
        600ms - std::chrono::duration_cast<std::chrono::milliseconds>(side.ring.now() - side.battle().began()) % 600ms;
    side.leader().press(MenuKey::confirm);
    for (std::size_t i = 0; i < 6; ++i, side.leader().press(MenuKey::down)) {
        for (const bool bright : {true, false}) {
            const Image picture = side.picture_after(to_bright_moment + (bright ? 0ms : 300ms));
            const Rect place = side.figure(side.enemy(i)).body;
            // The arrow stands 10 to the right of the body and begins 16 above its middle. Anyone
            // drawn over it would change the colour of this pixel.
            const Point at = Point{place.right() + 10, place.centre().y - 16} + tip;
            EXPECT_EQ(colour_at(picture, at) == colour_at(arrow, tip), bright) << i;
        }
    }
    EXPECT_THAT(side.texts, Contains("SELECT TARGET"));
}

TEST(BattleView, WordsStandOverNewcomersAndElseInTheMiddle) {
    Seen side;
    side.gather(2);
    side.fight({"Wolf"});
    // A reference to the view's own list, so it shows the words added further down.
    const auto& popups = side.view.popups().all();
    ASSERT_EQ(popups.size(), 1u);
    EXPECT_EQ(popups[0].text, "JOINED!");
    EXPECT_EQ(popups[0].start, side.figure(side.member(1)).place.centre());

    side.leader().net().battle()->reinforce(side.monsters({"Goblin"}), side.ring.now());
    // Nobody has this id, so there is no figure to stand over and the word goes to the middle.
    side.view.pops_up({"nobody", Popup::Kind::word, 0, "MISS"});
    side.picture_after(0ms);
    ASSERT_EQ(popups.size(), 3u);
    EXPECT_EQ(popups[1].text, "Reinforcements!");
    EXPECT_EQ(popups[1].start, side.figure(side.enemy(1)).place.centre());
    EXPECT_EQ(popups[2].start, (Point{640, 384}));
}

TEST(BattleView, SignsFollowTheirCountersOnEveryScreen) {
    Seen side;
    BattleView followers(side.art);
    side.line_up(2, {"Squir", "Squir", "Squir"});
    // The second client feeds a view of its own, so the signs are checked as the leader's screen
    // and as a follower's screen show them.
    side.ring.champions()[1]->net().watch_fights(&followers);
    for (BattleView* view : {&side.view, &followers}) {
        const auto look = [&] {
            view->update(side.ring.now(), side.screen);
            view->draw(side.canvas);
            return side.canvas.read();
        };
        Image before = look();
        // With 3 turns the sign must appear, with 0 it must vanish again. Each is a change to the
        // picture.
        for (const std::int64_t turns : {3, 0}) {
            for (std::size_t i = 0; i < 3; ++i) {
                side.report({.target_id = side.enemy(i), .statuses = {{"poison", turns}}});
                const Image after = look();
                const Rect body = side.figure(side.enemy(i)).body, sign = centred({32, 32}, {body.centre().x, body.y});
                // The old picture is handed out and replaced by the new one, so each comparison
                // shows just the last report. All that changed must lie within the 32 by 32 sign
                // at the top of the body.
                const Rect changed = difference(std::exchange(before, after), after);
                EXPECT_TRUE(!changed.empty() && sign.cut(changed) == changed) << i << " with " << turns;
            }
        }
    }
    // This view is destroyed before the ring, so the client has to let go of it first.
    side.ring.champions()[1]->net().watch_fights(nullptr);
}

TEST(BattleView, MembersLookAsOnTheMapThroughStanceSwingAndSpin) {
    Seen side;
    side.gather(3);
    side.fight({"Slime"});
    // As each of them sees himself.
    const auto all_show = [&](int tile) {
        // The expected look is made from each champion's own client, while the figure comes from
        // the leader's view. Equal ids mean that both arrive at the very same picture.
        for (Champion* one : side.ring.champions()) {
            ActorLook look(side.wardrobe);
            look.refresh(one->me());
            Pose pose = battle_pose(tile);
            pose.common_body = false;
            EXPECT_EQ(side.figure(one->name()).picture.id(), look.picture(pose).id()) << one->name() << ", " << tile;
        }
    };
    all_show(19);
    // All three swing at once, and the picture is taken at the first moment, when tile 28 is due.
    // It is 19 while they stand, and 17 two seconds after the victory.
    for (std::size_t i = 0; i < 3; ++i)
        side.view.action_begins({side.member(i), side.enemy(0), ActionType::attack, "slash"});
    side.picture_after(0ms);
    all_show(28);
    side.until_victory();
    side.pass(2s);
    all_show(17);
}

TEST(BattleView, TheFallenStandAndCheerLikeTheOthers) {
    Seen side;
    side.line_up(2, {"Slime"});
    const auto shows_like = [&](int tile) {
        ActorLook look(side.wardrobe);
        look.refresh(side.ring.champions()[1]->me());
        Pose pose = battle_pose(tile);
        pose.common_body = false;
        return side.figure(side.member(1)).picture.id() == look.picture(pose).id();
    };
    // Without hit points he keeps tile 19 of those who stand, and no KO is written. After the
    // victory he has tile 17 like the rest.
    side.report({.target_id = side.member(1), .target_hp = 0});
    side.picture_after(0ms);
    EXPECT_TRUE(shows_like(19));
    EXPECT_THAT(side.texts, testing::Not(Contains("KO")));
    side.report({.target_id = side.enemy(0), .damage = 5000});
    side.until_victory();
    side.pass(2s);
    EXPECT_TRUE(shows_like(17));
}

TEST(BattleView, EveryListHasItsBoostLine) {
    Seen side;
    side.line_up(1, {"Slime"});
    // List 0 is the menu as it opens, the others lie behind its next three entries. Going back and
    // up again puts the cursor where it was for the next round.
    for (int list = 0; list < 4; ++list) {
        for (int i = 0; i < list; ++i) side.leader().press(MenuKey::down);
        if (list > 0) side.leader().press(MenuKey::confirm);
        side.picture();
        EXPECT_THAT(side.texts, Contains(testing::StartsWith("BOOST x0 (BP "))) << list;
        side.leader().press(MenuKey::back);
        for (int i = 0; i < list; ++i) side.leader().press(MenuKey::up);
    }
}

TEST(BattleView, TheRecapTellsTheSplit) {
    Seen side;
    side.line_up(3, {"Slime"});
    Tally raised; // by the server
    // The shares are 68, 66 and 66: 200 by three is 66, and the leader has the 2 left over. The
    // recap must show these 200 and not the 100 given as exp.
    for (std::size_t i = 0; i < 3; ++i) raised.set(side.member(i), i == 0 ? 68 : 66);
    side.leader().net().battle()->win(
        {.exp = 100, .gold = 50, .exp_by_member = raised, .loot = {Item{.name = "Crown"}}}, side.ring.now());
    side.picture_after(0ms);
    EXPECT_THAT(
        side.texts,
        IsSupersetOf({"VICTORY", "EXP: 200   (each: 66, +2 to leader)", "GIL: 50  (each: 16, +2 to leader)",
                      "PARTY SIZE: 3   (Alive used for split: 3)", "- Mira (LEADER): +68 EXP, +18 G",
                      "- Bram: +66 EXP, +16 G", "- Wren: +66 EXP, +16 G", "LOOT:", "- Crown", "PRESS ANY KEY"}));
    // The banner is drawn in place of the battle's message, not together with it.
    EXPECT_THAT(side.texts, testing::Not(Contains("Victory!")));
    EXPECT_GE(side.places["PRESS ANY KEY"].y, side.places["- Crown"].bottom());
}

TEST(BattleView, TheRecapAddsExperienceAndGoldUpInTheSameWay) {
    for (const std::size_t members : {2, 1}) {
        Seen side;
        side.line_up(members, {"Slime"});
        // One of the two has fallen, so there is one share, as for a single member. Both fights
        // must read the same but for the size of the party, and the 200 that each of two gets must
        // not add up to 400.
        if (members == 2) side.report({.target_id = side.member(1), .target_hp = 0});
        Tally raised;
        for (std::size_t i = 0; i < members; ++i) raised.set(side.member(i), 200);
        side.leader().net().battle()->win({.exp = 100, .gold = 50, .exp_by_member = raised}, side.ring.now());
        side.picture_after(1s);
        EXPECT_THAT(side.texts, IsSupersetOf({std::string("EXP: 200   (each: 200)"), std::string("GIL: 50  (each: 50)"),
                                              fmt::format("PARTY SIZE: {}   (Alive used for split: 1)", members)}));
    }
}

TEST(BattleView, TheMessageKeepsClearOfRibbonAndRail) {
    Seen side;
    side.line_up(4, {"Bat", "Bat", "Bat"});
    const std::string long_one = "Mira casts Hundred Swallows on Bat for 128 damage!";
    for (const auto& [message, below] : {std::pair<std::string, bool>{"Ouch!", false}, {long_one, true}}) {
        // The line before has to have its time first, or the new one might not be the message
        // shown yet.
        side.pass(balance::LINE_IS_SEEN);
        side.report({.text = message});
        side.picture();
        // The short message fits at the top, the long one has to go below 56.
        EXPECT_EQ(side.places.at(message).y > 56, below) << message;
    }
    side.screen.w = 960;
    side.pass(balance::LINE_IS_SEEN);
    side.report({.text = long_one + " Bat is poisoned."});
    side.picture();
    // Looked up by its full text, so the message must have been drawn in one piece and still end
    // before the rail.
    EXPECT_LE(side.places.at(side.battle().message()).right(), Layout(side.screen).rail_x);
}

TEST(BattleView, BreathingAndChargingMakesNothing) {
    Seen side;
    side.line_up(4, {"Wolf", "Dragon", "Fae"});
    for (const std::string& id : {side.member(0), side.member(3), side.enemy(1)}) side.charge(id, 2);
    side.report({.target_id = side.enemy(0), .statuses = {{"sleep", 2}, {"dazed", 1}}});
    side.pass(300ms);
    // The first picture may make images and texts. The counters are read after it, and the frames
    // that follow must do with what is there.
    side.picture();
    EXPECT_EQ(std::ranges::count(side.texts, "CHARGE 2"), 2 * 3) << "three labels, each with its edge";
    const std::uint64_t images = Image::made(), texts = side.fonts.rendered();
    // 43 frames through three seconds of breathing and charging, with the fight itself standing
    // still.
    for (auto later = 0ms; later < 3s; later += 70ms) {
        side.view.update(side.ring.now() + later, side.screen);
        side.view.draw(side.canvas);
    }
    EXPECT_EQ(Image::made(), images);
    EXPECT_EQ(side.fonts.rendered(), texts);
}

TEST(BattleView, NobodyChargesAfterTheLastBlow) {
    Seen side;
    side.line_up(2, {"Wolf"});
    side.charge(side.member(1), 2);
    side.pass(300ms);
    side.picture();
    EXPECT_THAT(side.texts, Contains("CHARGE 2"));
    // The only enemy is taken out of the fight, so the label must go although its two turns aren't
    // over.
    side.report({.drop_ids = {side.enemy(0)}});
    side.pass(50ms);
    side.picture();
    EXPECT_THAT(side.texts, testing::Not(Contains("CHARGE 2")));
}

TEST(BattleView, AFightIsTheSameWhetherItIsDrawnOrNot) {
    const auto story = [](bool drawn) {
        Names told;
        Ringside side(Ringside::games_data(), 7);
        SoftwareCanvas canvas({320, 200});
        side.gather(2);
        // Without a view no part of the drawing side hears of the fight. Seed and choices stay the
        // same in both runs, so a difference can only come from watching or drawing.
        if (!drawn) side.leader().net().watch_fights(nullptr);
        const Battle& battle = side.fight({"Orc", "Fae", "Wolf"});
        // Ids have the wall clock in them.
        side.leader().on_up = [&](const json::object& packet) {
            told.push_back(fmt::format("{} {} {} {}", text_or(packet, "type", ""), text_or(packet, "actor_id", ""),
                                       text_or(packet, "text", ""), int_or(packet, "target_hp", -1)));
        };
        Random random(3);
        // The limit keeps a fight that doesn't end from hanging the test.
        for (int frames = 0; side.leader().battle() && !battle.recap() && frames < 5000; ++frames) {
            for (Champion* one : side.ring.champions()) one->choose_at_random(random);
            side.pass(Sparring::FRAME);
            if (drawn) side.draw(canvas);
        }
        for (Champion* one : side.ring.champions()) {
            told.push_back(fmt::format("{} {} {} {}", one->me().hp, one->me().mp, one->me().exp, one->me().gold));
        }
        // The handler writes into told, which is given away by the return.
        side.leader().on_up = {};
        return told;
    };
    const Names unseen = story(false);
    // Two empty stories would be equal too, so the first must have something to tell.
    EXPECT_GT(unseen.size(), 10u);
    EXPECT_EQ(story(true), unseen);
}

TEST(BattleView, WithoutAnyArtThereAreCardsAndOneLineForEach) {
    test::TempFolder folder;
    folder.write("map_backgrounds.json", "{ no JSON");
    std::mutex mutex;
    Names log;
    Seen side{Assets(folder.path())};
    side.gather(1);
    // Set after the gathering, so only lines from the fight on are caught. The lock is there
    // because lines may come from more than one thread.
    set_log_sink([&](std::string_view line) {
        const std::lock_guard lock(mutex);
        if (contains_any(line, {"[BG]", "SPRITE]", "load sprite", "[DRAW]"})) log.emplace_back(line);
    });
    std::vector<Monster> enemies = side.monsters({"Orc", "Bat"});
    // One enemy has a path that leads nowhere, the other has none. Both must end as cards, red for
    // enemies and blue for members.
    enemies[1].sprite_path.clear();
    side.fight_against(enemies);
    side.picture();
    // The second picture must repeat no complaint: whatever is missing is logged once and not in
    // each frame.
    const Image picture = side.picture_after(16ms);
    EXPECT_EQ(colour_at(picture, side.figure(side.enemy(1)).place.centre()), Rgba(180, 50, 50));
    EXPECT_EQ(colour_at(picture, side.figure(side.member(0)).place.centre()), Rgba(0, 100, 255));
    EXPECT_EQ(colour_at(picture, {100, 400}), BLACK);
    EXPECT_EQ(log.size(), 6u) << "table, search, backdrop, two enemies and a member:\n" << join(log, "\n");
}

TEST(BattleView, OutlastsWhatNoFightShouldHave) {
    Seen side;
    side.gather(2);
    const std::string endless(10'000, 'W');
    side.leader().me().name = endless;
    std::vector<Monster> enemies = side.monsters(Names(7, "Bat"));
    enemies[0].sprite_path = "data/login/QMlogo.png";
    enemies[0].battle_frame = {0, 1100, 260};
    side.fight_against(enemies);
    // There are only six places, so the seventh enemy shares the last one.
    EXPECT_EQ(side.figure(side.enemy(6)).slot.foot, side.figure(side.enemy(5)).slot.foot);

    const std::string leaver = side.member(1);
    Monster stranger = side.ring.monster("Orc");
    stranger.name = endless;
    stranger.sprite_path.clear();
    side.leader().net().battle()->reinforce({stranger}, side.ring.now());
    side.charge(side.enemy(0), std::int64_t(1) << 53);
    // A barrier and damage of sixteen digits, and words of ten thousand letters, all have to find
    // room on the screen.
    side.report({.text = endless, .target_id = leaver, .physical_barrier = std::int64_t(1) << 53, .words = {endless}});
    side.view.pops_up({leaver, Popup::Kind::damage, std::int64_t(1) << 53});
    for (const char* effect : {"poison", "fireball", "../../x"}) {
        side.view.action_begins({side.enemy(0), leaver, ActionType::spell, effect});
    }
    side.picture_after(0ms);
    // Everyone leaves while animations aimed at one of them still run. They have to go on without
    // a figure to hold on to.
    side.leader().net().battle()->remove_members([](const std::string&) { return true; }, side.ring.now());
    side.picture_after(200ms);
    EXPECT_EQ(side.view.cast().find(leaver), nullptr);
    EXPECT_TRUE(side.view.animations().is_busy());

    const std::uint64_t images = Image::made(), texts = side.fonts.rendered();
    // 16 ms after the last picture, so one frame later nothing may be made anew, not even for the
    // endless texts.
    side.view.update(side.ring.now() + 216ms, side.screen);
    side.view.draw(side.canvas);
    EXPECT_EQ(Image::made(), images);
    EXPECT_EQ(side.fonts.rendered(), texts);
    EXPECT_THAT(side.texts, Contains(testing::MatchesRegex("W+\\.\\.\\."))) << "the leader in the rail";
    // The long name has to be cut before it is drawn, not just hidden beyond the edge.
    for (const auto& [text, place] : side.places) EXPECT_LE(text.size(), 300u);
}

} // namespace
} // namespace qm::battle_view
