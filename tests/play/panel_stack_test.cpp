/*
 * Drives a PanelStack of three probes with keys, pointer events, updates and drawing, and checks
 * who hears what, who closes and what the stack reports as used. The tests set the probes' grips,
 * questions and pages directly, as if panels opened or changed by themselves, and then read what
 * each probe has noted. Time passes only when a test calls update, so the waiting times around new
 * questions and pages can be met to the millisecond.
 */
#include "play/panel_stack.h"

#include <gmock/gmock.h>

#include "engine/software/software_canvas.h"
#include "tools/playground.h"
#include "ui/events.h"

namespace qm {
namespace {

using Kind = Event::Kind;
using testing::ElementsAre;
using testing::IsEmpty;

// Notes what it hears, and uses it or not as it is told.
struct Probe final : Panel {
    Probe(Play& play, Grip start) : Panel(play, "PROBE"), holds(start) {}

    Grip grip() const override { return holds; }
    bool handle(const Event& event, const Pointer&) override {
        heard.push_back(event.kind);
        return uses;
    }
    void draw(Canvas&, const Pointer& pointer) override {
        // Thrown before the count, so a broken frame doesn't add to drawn.
        if (breaks) throw std::runtime_error("out of ink");
        ++drawn;
        // The stack may hand on another position than the one it was given. The probe counts as
        // lit only if the origin arrives, which is where the lighting test puts the pointer.
        is_lit = pointer.at == Point{};
    }
    void back() override { holds = Grip::closed; }
    std::string question() const override { return asks; }
    std::string page() const override { return shows; }

    Grip holds;
    // An empty question means that the panel asks nothing. A change of the page makes the panel
    // new to a click, even though its grip stays the same.
    std::string asks, shows;
    bool uses = false, breaks = false, is_lit = false;
    int drawn = 0;
    std::vector<Kind> heard;
};

class PanelStackTest : public testing::Test {
protected:
    // Sends the release as well, so that the next press of the same key is a new one and not a key
    // still held. The answer is that of the press alone.
    bool press(Key which) {
        const bool used = stack.handle(key(Kind::key_down, which), {});
        stack.handle(key(Kind::key_up, which), {});
        return used;
    }
    // Cuts the time into frames of at most 50 ms: 110 ms become 50, 50 and 10. With 0 ms there is
    // still one update, in which the stack can notice what has changed while the clock stands.
    void pass(std::chrono::milliseconds time) {
        for (; time > 50ms; time -= 50ms) stack.update(now += 50ms);
        stack.update(now += time);
    }
    bool pointer(Kind kind) { return stack.handle({.kind = kind, .button = kind == Kind::mouse_move ? 0 : 1}, {}); }
    // Whether the panel hears a press that could be an answer.
    bool hears(Probe& probe, Key which) {
        // Forgets what came earlier, so that the count belongs to this press. The release is noted
        // too but isn't an answer, hence the count of key_down alone.
        probe.heard.clear();
        press(which);
        return std::ranges::count(probe.heard, Kind::key_down) > 0;
    }

    // Members are built from top to bottom: the probes need play, which needs ground, and the
    // stack keeps company with the addresses of the probes. The order of these lines matters.
    Playground ground;
    Play& play = ground.join("Ann").play();
    Probe first{play, Grip::fixture}, second{play, Grip::closed}, third{play, Grip::fixture};
    // The pointer tests show the order: first lies in front of second, and second in front of
    // third.
    PanelStack stack{{&first, &second, &third}, {&first, &second, &third}};
    Tick now{1h};
};

// Only second changes its grip, between two fixtures that use nothing. A panel that halts stops
// the walking yet lets a letter through to first, while modal and typing keep it. Beside ignores
// escape but closes on app_back.
TEST_F(PanelStackTest, TheGripDecidesAboutWalkingKeysAndEscape) {
    const struct {
        Grip grip;
        bool walks, key_ends_here, escape_closes, back_closes;
    } CASES[] = {
        {Grip::fixture, true, false, false, false}, {Grip::beside, true, false, false, true},
        {Grip::halts, false, false, true, true},    {Grip::modal, false, true, true, true},
        {Grip::typing, false, true, true, true},
    };
    for (const auto& one : CASES) {
        SCOPED_TRACE(int(one.grip));
        second.holds = one.grip;
        first.heard.clear();
        EXPECT_EQ(stack.may_walk(), one.walks);
        EXPECT_EQ(press(Key('q')), one.key_ends_here);
        EXPECT_EQ(first.heard.empty(), one.key_ends_here);
        EXPECT_EQ(press(Key::escape), one.escape_closes);
        EXPECT_EQ(second.holds == Grip::closed, one.escape_closes);
        // Escape may have closed the panel just now, so it is opened again before the other key is
        // tried.
        second.holds = one.grip;
        EXPECT_EQ(press(Key::app_back), one.back_closes);
        EXPECT_EQ(second.holds == Grip::closed, one.back_closes);
    }
}

TEST_F(PanelStackTest, BackClosesTheStrongestAndAmongEqualsTheFirst) {
    first.holds = third.holds = Grip::beside;
    second.holds = Grip::halts;
    // Second halts and goes before the two that are merely beside. Those are equals and go in the
    // order of the stack.
    for (const Probe* next : {&second, &first, &third}) {
        ASSERT_NE(next->holds, Grip::closed);
        EXPECT_TRUE(stack.back());
        EXPECT_EQ(next->holds, Grip::closed);
    }
    EXPECT_FALSE(stack.back());
}

TEST_F(PanelStackTest, AKeyThatOpenedAPanelMeansNothingToItUntilPressedAgain) {
    stack.handle(key(Kind::key_down, Key::enter), {});
    second.holds = Grip::modal;
    // The repeated key counts as used although nobody hears it. It neither reaches the new panel
    // nor falls through to something else.
    EXPECT_TRUE(stack.handle({.kind = Kind::key_down, .key = Key::enter, .repeated = true}, {}));
    EXPECT_THAT(second.heard, IsEmpty());

    stack.let_go(); // its release goes to another screen
    stack.handle(key(Kind::key_down, Key::enter), {});
    EXPECT_THAT(second.heard, ElementsAre(Kind::key_down));
}

// Third opens between the first press and its repetition. Both must arrive at second, so a new
// panel that halts doesn't take a held key away from the one that has them all.
TEST_F(PanelStackTest, WhoeverHasAllKeysKeepsThemWhatComesBehindHim) {
    second.holds = Grip::modal; // somebody types
    second.uses = true;
    pass(0ms);
    stack.handle(key(Kind::key_down, Key::backspace), {});
    third.holds = Grip::halts;
    stack.handle({.kind = Kind::key_down, .key = Key::backspace, .repeated = true}, {});
    EXPECT_THAT(second.heard, ElementsAre(Kind::key_down, Kind::key_down));
}

// Walks through the life of a question: it is ignored when new, still ignored 1 ms before the time
// is up, and heard once the whole time has passed without a press. Each pass(0ms) gives the stack
// an update at the present moment before the waiting begins.
TEST_F(PanelStackTest, AQuestionThatComesByItselfTakesNoAnswerAtFirst) {
    const struct {
        Grip grip;
        bool enter_ends_here, click_ends_here; // and reach nothing that lies behind
    } CASES[] = {{Grip::beside, false, false}, {Grip::modal, true, true}};
    for (const auto& one : CASES) {
        SCOPED_TRACE(int(one.grip));
        second.holds = one.grip;
        second.asks = "";
        EXPECT_TRUE(hears(second, Key::enter)) << "the player has opened it";
        second.asks = "Join my party?";
        second.heard.clear();
        // With a modal panel the early Enter is swallowed. With one beside it is reported as
        // unused, so that it can still serve the game.
        EXPECT_EQ(press(Key::enter), one.enter_ends_here);
        EXPECT_EQ(pointer(Kind::mouse_down), one.click_ends_here);
        // The back key is held off as well, or the grip compared below would be closed by now.
        press(Key::app_back);
        pass(0ms);
        pass(FirstMoment::BETWEEN_PRESSES - 1ms);
        EXPECT_FALSE(hears(second, Key::space));
        EXPECT_EQ(second.holds, one.grip);
        EXPECT_TRUE(hears(second, Key::down)) << "it only moves the choice";
        pass(0ms);
        pass(FirstMoment::BETWEEN_PRESSES - 1ms);
        EXPECT_FALSE(hears(second, Key::enter)) << "the last press began the moment anew";
        pass(0ms);
        pass(FirstMoment::BETWEEN_PRESSES);
        EXPECT_TRUE(hears(second, Key::enter));

        stack.let_go();
        EXPECT_FALSE(hears(second, Key::enter)) << "it waited behind another screen, and is new";
    }
}

TEST_F(PanelStackTest, WhileTheWindowStoodStillNobodySawTheQuestion) {
    second.holds = Grip::halts;
    second.asks = "Join my party?";
    pass(0ms);
    // One update of a whole second, not the small frames of pass. Such a leap doesn't count as
    // time in which the question could be read.
    stack.update(now += 1s);
    EXPECT_FALSE(hears(second, Key::enter));
}

TEST_F(PanelStackTest, AnEscapeClosesWhatWasOpenBeforeTheQuestionCame) {
    // Both halt, and by the order alone second would close first. Its unread question makes the
    // escape go to third instead, and the next escape is used up without closing anything.
    second.holds = third.holds = Grip::halts;
    second.asks = "Be my friend?";
    EXPECT_TRUE(press(Key::escape));
    EXPECT_EQ(third.holds, Grip::closed);
    EXPECT_TRUE(press(Key::escape)) << "it opens no menu";
    EXPECT_EQ(second.holds, Grip::halts);
}

TEST_F(PanelStackTest, AQuestionBehindAPanelWithAllKeysIsNewWhenThatCloses) {
    second.holds = Grip::modal; // somebody types
    third.holds = Grip::halts;
    third.asks = "Be my friend?";
    // Two seconds are long enough for a question in plain sight, but this one lies behind a modal
    // panel. They must not count for it.
    for (int frame = 0; frame < 2; ++frame) pass(1s);
    // Second doesn't use the key, so backspace closes it. The same key again would close third if
    // its question weren't new.
    press(Key::backspace);
    EXPECT_EQ(second.holds, Grip::closed);
    press(Key::backspace);
    EXPECT_EQ(third.holds, Grip::halts);
}

// Each click comes 110 ms after the last one. A panel that has just opened, or turned to another
// page, swallows such a click, while first, which lies in front, still hears it.
TEST_F(PanelStackTest, TheSecondHalfOfADoubleClickEndsAtWhatTheFirstHasOpened) {
    const auto click = [&](Probe& probe) {
        pass(110ms);
        probe.heard.clear();
        pointer(Kind::mouse_down);
        pointer(Kind::mouse_up);
        return !probe.heard.empty();
    };
    EXPECT_TRUE(click(third));
    second.holds = Grip::beside;
    EXPECT_FALSE(click(third)) << "nor does it reach what lies behind";
    EXPECT_TRUE(second.heard.empty() && !first.heard.empty());
    EXPECT_TRUE(click(second));
    EXPECT_TRUE(click(second)) << "on the same page both count";
    second.shows = "selling";
    EXPECT_FALSE(click(second));
    second.shows = "selling/Potion";
    pass(FirstMoment::LENGTH);
    EXPECT_TRUE(click(second));
}

TEST_F(PanelStackTest, WhoTookThePressGetsTheDragAndItsEnd) {
    for (const Kind end : {Kind::mouse_up, Kind::focus_lost}) {
        first.uses = false;
        third.uses = true;
        third.heard.clear();
        pointer(Kind::mouse_down);
        // From now on first would take every event it is offered. The drag must still go to third,
        // which took the press.
        first.uses = true;
        pointer(Kind::mouse_move);
        pointer(end);
        pointer(Kind::mouse_move);
        // Losing the focus reaches third as a mouse_up, so a drag has one kind of end. The last
        // move isn't in the list because the drag is over by then.
        EXPECT_THAT(third.heard, ElementsAre(Kind::mouse_down, Kind::mouse_move, Kind::mouse_up));
    }
}

TEST_F(PanelStackTest, APressReachesNothingBehindAModalPanel) {
    second.holds = Grip::modal;
    // Used, although no probe uses anything: the modal panel itself stops the press.
    EXPECT_TRUE(pointer(Kind::mouse_down));
    EXPECT_THAT(first.heard, ElementsAre(Kind::mouse_down));
    EXPECT_THAT(third.heard, IsEmpty());
}

TEST_F(PanelStackTest, APressElsewhereEndsTheTypingAndReachesWhatLiesThere) {
    second.holds = Grip::typing;
    second.uses = true;
    EXPECT_TRUE(pointer(Kind::mouse_down));
    pointer(Kind::mouse_up);
    EXPECT_EQ(second.holds, Grip::typing);
    EXPECT_THAT(third.heard, IsEmpty());
    // The same press, now refused by second. It closes the typing, goes on to third and is
    // reported as unused.
    second.uses = false;
    EXPECT_FALSE(pointer(Kind::mouse_down));
    EXPECT_EQ(second.holds, Grip::closed);
    EXPECT_THAT(third.heard, ElementsAre(Kind::mouse_down));
}

// An arrow key that is used puts the light out, and a move, a press or the wheel brings it back.
// An arrow that nobody uses, an Enter, or an arrow pressed while typing leaves it on.
TEST_F(PanelStackTest, WhatThePointerLiesOnIsUnlitWhileTheArrowsChoose) {
    SoftwareCanvas canvas({8, 8});
    const auto is_lit = [&] {
        stack.draw(canvas, {.at = {}});
        return second.is_lit;
    };
    for (const Kind use : {Kind::mouse_move, Kind::mouse_down, Kind::wheel}) {
        second.holds = Grip::modal;
        EXPECT_TRUE(is_lit());
        press(Key::down);
        EXPECT_TRUE(is_lit()) << "it chose nothing";
        second.uses = true;
        press(Key::enter);
        EXPECT_TRUE(is_lit());
        press(Key::down);
        EXPECT_FALSE(is_lit());
        pointer(use);
        EXPECT_TRUE(is_lit());
        second.holds = Grip::typing;
        press(Key::left);
        EXPECT_TRUE(is_lit());
        // The next round begins with an arrow that chooses nothing, which needs a probe that uses
        // nothing.
        second.uses = false;
    }
}

TEST_F(PanelStackTest, APanelThatThrowsCostsOnlyItsOwnPictureAndOneLine) {
    SoftwareCanvas canvas({8, 8});
    first.breaks = true;
    // Three frames, to show that the warning is written once and not once per frame. Second stays
    // at 0 since it is closed.
    for (int frame = 0; frame < 3; ++frame) stack.draw(canvas, {});
    EXPECT_EQ(third.drawn, 3);
    EXPECT_EQ(second.drawn, 0);
    EXPECT_EQ(ground.logged("[PROBE][DRAW][WARN] out of ink"), 1);
}

} // namespace
} // namespace qm
