/*
 * Checks how a stack of screens shares out keys, clicks, fingers and drawing, and when it holds a
 * press back. Listener takes the part of a real screen and keeps what reaches it, so a test opens
 * a few of them, sends events through key, press and click, and compares the strings and counts.
 * Time comes from pass, which calls update with a made-up clock, so nothing sleeps. A screen stays
 * open as long as the value that open returned lives, which is why the tests give these values
 * names and scopes.
 */
#include "ui/screens.h"

#include <gmock/gmock.h>

#include <boost/asio/co_spawn.hpp>
#include <boost/asio/detached.hpp>

#include "engine/software/software_canvas.h"

namespace qm {
namespace {

// Window and canvas have the same size, so a point in an event is the same point on the canvas.
const Viewport VIEWPORT({100, 100}, {100, 100}, ScaleMode::stretch);

// Notes the keys that it hears, and answers with the first one that is Enter.
class Listener : public Asking<int> {
public:
    Listener(asio::io_context& io, char name, std::string& drawn) : Asking(io), name_(name), drawn_(drawn) {}

    void handle(const Event& event, const Pointer&) override {
        presses += event.kind == Event::Kind::mouse_down;
        if (event.kind != Event::Kind::key_down) return;
        heard += static_cast<char>(event.key);
        // Numbers the answers 1, 2 and so on, so that a test can tell the first Enter's answer
        // from the second one's.
        if (event.key == Key::enter) give(++answers_);
    }
    void draw(Canvas&, const Pointer&) override { drawn_ += name_; }

    std::string question() const override { return asks; }
    std::string page() const override { return shows; }

    std::string heard, asks, shows;
    int presses = 0;

private:
    int answers_ = 0;
    char name_;
    std::string& drawn_;
};

void pass(Screens& screens, std::chrono::milliseconds time) {
    // Static, so the clock runs on from one test to the next and never goes back.
    static Tick now{1h};
    // Steps of 50 ms, with the rest in a last update: 399ms makes seven steps and one of 49, and
    // 0ms still makes one update.
    for (; time > 50ms; time -= 50ms) screens.update(now += 50ms, {100, 100});
    screens.update(now += time, {100, 100});
}

void key(Screens& screens, char letter, bool down = true) {
    Event event;
    event.kind = down ? Event::Kind::key_down : Event::Kind::key_up;
    event.key = Key(letter);
    screens.handle(event, VIEWPORT);
}
void press(Screens& screens, char letter) {
    for (const bool down : {true, false}) key(screens, letter, down);
}
void click(Screens& screens, Point at = {50, 50}) {
    screens.handle({.kind = Event::Kind::mouse_down, .button = 1, .at = at}, VIEWPORT);
}

TEST(Screens, OnlyTheTopmostHearsAndStandsBeforeTheLowest) {
    asio::io_context io;
    Screens screens;
    SoftwareCanvas canvas({100, 100});
    std::string drawn;
    Listener town(io, 't', drawn), form(io, 'f', drawn), hair(io, 'h', drawn);
    const auto lowest = screens.open(town), middle = screens.open(form);
    key(screens, 'a');
    {
        const auto top = screens.open(hair);
        key(screens, 'a'); // is held since before
        key(screens, 'b');
        screens.draw(canvas, VIEWPORT);
    }
    // This b went down while hair was open and hasn't been let go, so form doesn't hear it before
    // it is released and pressed anew.
    key(screens, 'b');
    key(screens, 'b', false);
    key(screens, 'b');
    screens.draw(canvas, VIEWPORT);
    EXPECT_EQ(town.heard, "");
    EXPECT_EQ(form.heard, "ab");
    EXPECT_EQ(hair.heard, "b");
    // Two drawings, "th" and "tf": form is left out while it lies between the others.
    EXPECT_EQ(drawn, "thtf");
}

TEST(Screens, AScriptWaitsForTheAnswerAndTheScreenCloses) {
    asio::io_context io;
    Screens screens;
    std::string drawn;
    Listener question(io, 'q', drawn);
    int answer = 0;
    asio::co_spawn(
        io, [&]() -> asio::awaitable<void> { answer = co_await screens.ask(question); }, asio::detached);
    // Runs the coroutine up to its wait, which opens the question; before that the keys would find
    // no screen.
    io.poll();
    key(screens, '\r');
    key(screens, '\r', false);
    key(screens, '\r'); // pressed twice within one frame
    EXPECT_EQ(answer, 0);
    // An io_context that has run out of work stays stopped, and poll would do nothing without
    // this.
    io.restart();
    io.poll();
    EXPECT_EQ(answer, 1);
    key(screens, 'x');
    // The second Enter still reached the screen without turning the answer into 2; the x came
    // after it had closed.
    EXPECT_EQ(question.heard, "\r\r");
}

TEST(Screens, WhatHasComeByItselfTakesNoAnswerAtFirstAndWhatAPressHasOpenedDoes) {
    asio::io_context io;
    Screens screens;
    std::string drawn;
    Listener map(io, 'm', drawn), question(io, 'q', drawn);
    question.asks = "Keep Mage as your class?";
    const auto lowest = screens.open(map);
    press(screens, '\r');
    EXPECT_EQ(map.heard, "\r");

    const auto shown = screens.open(question);
    // Enter may be held back and d isn't, so hearing "d" alone means that Enter was. Each call
    // presses Enter itself, which matters for the waits below.
    const auto answers = [&] {
        question.heard.clear();
        for (const char letter : {'\r', 'd'}) press(screens, letter);
        return question.heard != "d"; // which only moves the choice
    };
    EXPECT_FALSE(answers());
    EXPECT_TRUE(screens.use_finger({.kind = Event::Kind::finger_down}, VIEWPORT)) << "nobody makes a mouse of it";
    pass(screens, 0ms);
    pass(screens, 399ms);
    EXPECT_FALSE(answers());
    // Two waits of 399 ms make 798, yet Enter is still held back, because the press between them
    // began the wait anew.
    pass(screens, 0ms);
    pass(screens, 399ms);
    EXPECT_FALSE(answers()) << "whoever presses again and again hasn't looked yet";
    pass(screens, 0ms);
    pass(screens, 400ms);
    EXPECT_TRUE(answers());
    EXPECT_FALSE(screens.use_finger({.kind = Event::Kind::finger_down}, VIEWPORT));
    // Another question on the same open screen has to be waited for again.
    question.asks = "Which one, then?";
    EXPECT_FALSE(answers());
}

TEST(Screens, TheSecondHalfOfADoubleClickPressesNothingOnWhatTheFirstHasOpened) {
    asio::io_context io;
    Screens screens;
    std::string drawn;
    Listener hair(io, 'h', drawn), classes(io, 'c', drawn);
    const auto first = screens.open(hair);
    // The default point is 3 and 4 pixels off the first click, which still counts as the same
    // place.
    const auto second_click = [&](Listener& on, std::chrono::milliseconds after, Point at = {53, 46}) {
        pass(screens, after);
        on.presses = 0;
        click(screens, at);
        return on.presses == 1;
    };
    click(screens);
    EXPECT_TRUE(second_click(hair, 110ms)) << "on the same page both count";
    {
        const auto second = screens.open(classes);
        EXPECT_FALSE(second_click(classes, 110ms));
        // A click that was held back doesn't hold back the next one, though again 110 ms pass.
        EXPECT_TRUE(second_click(classes, 110ms));
        classes.shows = "Take this one?";
        // A new page on an open screen counts like a new screen; 299 ms is too soon, 300 ms isn't.
        EXPECT_FALSE(second_click(classes, 299ms));
        classes.shows = "";
        EXPECT_TRUE(second_click(classes, 300ms));
        classes.shows = "Take this one?";
        EXPECT_TRUE(second_click(classes, 110ms, {53, 80})) << "a button elsewhere";
    }
    EXPECT_FALSE(second_click(hair, 110ms, {53, 80})) << "nor on the one before, which was out of sight";
}

} // namespace
} // namespace qm
