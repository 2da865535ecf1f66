#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/clock.h"
#include "engine/canvas.h"
#include "engine/input.h"
#include "ui/pointer.h"
#include "world/monsters/attention.h"

namespace qm {

class Play;

// How firmly a panel holds the player, from the weakest to the strongest.
enum class Grip {
    closed,  // neither drawn nor told of events
    fixture, // there without his doing, as the bar is: "back" passes it by
    beside,  // open while he walks on
    halts,   // he stands still; keys that it doesn't use pass on
    modal,   // he stands still, all keys are its own, and nothing else opens
    typing,  // the same, until he clicks elsewhere
};

// One thing over the map: the minimap, the chat, a shop. It keeps its own state, and knows the game through `play_` and
// no other panel at all. client/play_screen.cpp gives it its place among the others.
//
// It remembers players by id and items by name: whatever it points to may be gone in the next frame.
class Panel {
public:
    // The `tag` is a literal, and begins its lines in the log.
    Panel(Play& play, std::string_view tag) : play_(play), tag_(tag) {}
    virtual ~Panel() = default;
    Panel(const Panel&) = delete;
    Panel& operator=(const Panel&) = delete;

    virtual Grip grip() const = 0;
    // How busy it keeps the player, as far as monsters mind: while he sees nothing but a panel, they wait.
    virtual Attention attention() const { return grip() >= Grip::modal ? Attention::served : Attention::free; }

    // Says whether the panel used the event, which nobody else hears of then. Who uses a press of the pointer gets the
    // moves and the release that follow, wherever they happen.
    virtual bool handle(const Event&, const Pointer&) { return false; }
    // In every frame, also while the panel is closed: here it finds what the server has left for it in `PanelData`.
    virtual void update(Tick) {}
    virtual void draw(Canvas&, const Pointer&) {}
    // What has come by itself and waits for an answer, in any words: see FirstMoment. What the player's own press has
    // opened is none, also when the server was slow to send it.
    virtual std::string question() const { return {}; }
    // What a click would meet now, in any words: see DoubleClick. A panel on which a click opens nothing needs none.
    virtual std::string page() const { return {}; }
    // One step towards being closed. For a panel that halts or is modal, Escape and Backspace mean this unless it uses
    // them.
    virtual void back() {}
    // A step towards being closed when a fight takes the screen, or the player is taken to another map: whatever he was
    // asked, nobody is told an answer.
    virtual void make_way() { back(); }
    // The place of the field that text goes to, while one is typed into.
    virtual std::optional<Rect> text_field() const { return std::nullopt; }

    std::string_view tag() const { return tag_; }

protected:
    Play& play_;

private:
    std::string_view tag_;
};

} // namespace qm
