#include "ui/screens.h"

#include <gmock/gmock.h>

#include <boost/asio/co_spawn.hpp>
#include <boost/asio/detached.hpp>

#include "engine/software/software_canvas.h"

namespace qm {
namespace {

const Viewport VIEWPORT({100, 100}, {100, 100}, ScaleMode::stretch);

// Notes the keys that it hears, and answers with the first one that is Enter.
class Listener : public Asking<int> {
public:
    Listener(asio::io_context& io, char name, std::string& drawn) : Asking(io), name_(name), drawn_(drawn) {}

    void handle(const Event& event, const Pointer&) override {
        presses += event.kind == Event::Kind::mouse_down;
        if (event.kind != Event::Kind::key_down) return;
        heard += static_cast<char>(event.key);
        if (event.key == Key::enter) give(++answers_);
    }
    void draw(Canvas&, const Pointer&) override { drawn_ += name_; }

    std::string page() const override { return shows; }

    std::string heard, shows;
    int presses = 0;

private:
    int answers_ = 0;
    char name_;
    std::string& drawn_;
};

void pass(Screens& screens, std::chrono::milliseconds time) {
    static Tick now{1h};
    screens.update(now += time, {100, 100});
}
// What has opened is known by now.
void take_in(Screens& screens) {
    for (int frame = 0; frame < 2; ++frame) pass(screens, FirstMoment::LENGTH);
}

void key(Screens& screens, char letter, bool down = true) {
    Event event;
    event.kind = down ? Event::Kind::key_down : Event::Kind::key_up;
    event.key = Key(letter);
    screens.handle(event, VIEWPORT);
}

TEST(Screens, OnlyTheTopmostHearsAndStandsBeforeTheLowest) {
    asio::io_context io;
    Screens screens;
    SoftwareCanvas canvas({100, 100});
    std::string drawn;
    Listener town(io, 't', drawn), form(io, 'f', drawn), hair(io, 'h', drawn);
    const auto lowest = screens.open(town), middle = screens.open(form);
    take_in(screens);
    key(screens, 'a');
    {
        const auto top = screens.open(hair);
        take_in(screens);
        key(screens, 'a'); // is held since before
        key(screens, 'b');
        screens.draw(canvas, VIEWPORT);
    }
    take_in(screens);
    key(screens, 'b');
    key(screens, 'b', false);
    key(screens, 'b');
    screens.draw(canvas, VIEWPORT);
    EXPECT_EQ(town.heard, "");
    EXPECT_EQ(form.heard, "ab");
    EXPECT_EQ(hair.heard, "b");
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
    io.poll();
    take_in(screens);
    key(screens, '\r');
    key(screens, '\r', false);
    key(screens, '\r'); // pressed twice within one frame
    EXPECT_EQ(answer, 0);
    io.restart();
    io.poll();
    EXPECT_EQ(answer, 1);
    key(screens, 'x');
    EXPECT_EQ(question.heard, "\r\r");
}

TEST(Screens, TheSecondHalfOfADoubleClickDecidesNothingOnTheNextOne) {
    asio::io_context io;
    Screens screens;
    std::string drawn;
    Listener hair(io, 'h', drawn), classes(io, 'c', drawn);
    const auto first = screens.open(hair);
    take_in(screens);
    const Event press{.kind = Event::Kind::mouse_down, .button = 1}, finger{.kind = Event::Kind::finger_down};
    const auto press_all = [&] {
        screens.handle(press, VIEWPORT);
        for (const char letter : {'\r', 'd'}) {
            key(screens, letter);
            key(screens, letter, false);
        }
        return screens.use_finger(finger, VIEWPORT);
    };
    {
        const auto second = screens.open(classes);
        EXPECT_TRUE(press_all()) << "nobody makes a mouse of that finger";
        pass(screens, 0ms);
        pass(screens, 299ms);
        press_all();
        EXPECT_EQ(classes.heard, "dd") << "it moves the choice";
        EXPECT_EQ(classes.presses, 0);
        pass(screens, 1ms);
        press_all();
        EXPECT_EQ(classes.presses, 0) << "whoever presses again and again hasn't looked yet";
        classes.heard = "dd";
        take_in(screens);
        EXPECT_FALSE(press_all());
        EXPECT_EQ(classes.heard, "dd\rd");
        EXPECT_EQ(classes.presses, 1);

        classes.shows = "a question of its own";
        press_all();
        EXPECT_EQ(classes.presses, 1);
        take_in(screens);
    }
    press_all();
    EXPECT_EQ(hair.presses, 0) << "nor on the one before, which was out of sight";
}

} // namespace
} // namespace qm
