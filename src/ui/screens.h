#pragma once

#include <optional>
#include <vector>

#include "base/clock.h"
#include "engine/canvas.h"
#include "engine/input.h"
#include "engine/viewport.h"
#include "ui/double_click.h"
#include "ui/first_moment.h"
#include "ui/key_latch.h"
#include "ui/mailbox.h"
#include "ui/pointer.h"

namespace qm {

// Something that fills the screen until it is closed: the town behind the login form, the form itself, a question, the
// game. The frame loop gives it what the player does and lets it draw; the script that opened it waits for its answer.
class ModalScreen {
public:
    virtual ~ModalScreen() = default;

    virtual void handle(const Event&, const Pointer&) {}
    // A finger that the screen doesn't use comes to `handle` as the mouse.
    virtual bool use_finger(const Event&, const Viewport&) { return false; }
    // Whether something is open that the Back button of a phone would close.
    virtual bool has_step_back() const { return false; }
    virtual void update(Tick, Size) {}
    virtual void draw(Canvas& canvas, const Pointer& pointer) = 0;
    // What has come by itself and waits for an answer, in any words: see FirstMoment. What a press has opened is none.
    virtual std::string question() const { return {}; }
    // What a click would meet now, in any words: see DoubleClick. A screen that has one page needs none.
    virtual std::string page() const { return {}; }
    // The place of the field that text goes to. On phones the keyboard keeps clear of it.
    virtual std::optional<Rect> text_field() const { return std::nullopt; }
    // Another screen has opened above, or has closed again. No release of what was held before will come, and what
    // waits for an answer is new.
    virtual void let_go() {}
};

// A screen that is there to be answered.
template <class Answer>
class Asking : public ModalScreen {
public:
    explicit Asking(asio::io_context& io) : answers_(io) {}
    asio::awaitable<Answer> answer() { return answers_.take(); }

protected:
    void give(Answer answer) { answers_.put(std::move(answer)); }
    bool answered() const { return answers_.full(); }

private:
    Mailbox<Answer> answers_;
};

// The open screens, one above the other. The lowest one is the picture behind all others; of those only the topmost is
// seen, and it alone hears what the player does: no key that was held before, no answer that comes too early, and no
// second half of a double click that has opened it.
class Screens {
public:
    // Closes the screen at the end of its block.
    class [[nodiscard]] Opened {
    public:
        Opened(Screens& screens, ModalScreen& screen) : screens_(screens), screen_(screen) {}
        ~Opened() { screens_.close(screen_); }
        Opened(const Opened&) = delete;
        Opened& operator=(const Opened&) = delete;

    private:
        Screens& screens_;
        ModalScreen& screen_;
    };
    Opened open(ModalScreen& screen);

    // Opens the screen, and closes it when it was answered.
    template <class Answer>
    asio::awaitable<Answer> ask(Asking<Answer>& screen) {
        const Opened opened = open(screen);
        co_return co_await screen.answer();
    }

    void handle(const Event& event, const Viewport& viewport);
    bool use_finger(const Event& event, const Viewport& viewport);
    bool has_step_back() const { return !open_.empty() && open_.back()->has_step_back(); }
    void update(Tick now, Size size);
    void draw(Canvas& canvas, const Viewport& viewport);
    std::optional<Rect> text_field() const;
    // The topmost screen has a question that takes no answer yet.
    bool has_just_opened() const { return first_moment_.lasts(); }

private:
    void close(ModalScreen& screen);
    void change_topmost();
    void follow_question();
    bool opened_by_click(const Event& event);

    std::vector<ModalScreen*> open_;
    KeyLatch keys_;
    FirstMoment first_moment_; // of the topmost
    DoubleClick double_click_;
    std::optional<std::string> clicked_page_; // none when the topmost screen has had no click
    Point pointer_{-1, -1};
};

} // namespace qm
