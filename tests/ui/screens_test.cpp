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
        if (event.kind != Event::Kind::key_down) return;
        heard += static_cast<char>(event.key);
        if (event.key == Key::enter) give(++answers_);
    }
    void draw(Canvas&, const Pointer&) override { drawn_ += name_; }

    std::string heard;

private:
    int answers_ = 0;
    char name_;
    std::string& drawn_;
};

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
    key(screens, 'a');
    {
        const auto top = screens.open(hair);
        key(screens, 'a'); // is held since before
        key(screens, 'b');
        screens.draw(canvas, VIEWPORT);
    }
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

} // namespace
} // namespace qm
