// What a player has besides keys and mouse. All of it goes through SDL and the window, as the real things would. One
// client of a process can have them at a time.
#pragma once

#include <string>
#include <string_view>

#include "tools/hands.h"

struct _SDL_Joystick;

namespace qm {

// A game controller, plugged in for as long as it lives. Each call takes its frames.
class Controller {
public:
    enum Button { a, b, x, y, start = 6, left_shoulder = 9, right_shoulder, up, down, left, right };
    enum Side { left_side, right_side };

    // With a name it is a plain joystick that has a hat.
    explicit Controller(Hands& hands, const std::string& joystick_name = "");
    ~Controller();
    Controller(const Controller&) = delete;
    Controller& operator=(const Controller&) = delete;

    void hold(int button, bool held = true);
    void press(int button);
    // Moves a stick: from -1 to 1, right and down.
    void stick(Side side, float across, float along);
    // Presses a trigger: from 0 to 1.
    void trigger(Side side, float amount);
    // Presses the hat: -1, 0 or 1, right and down.
    void hat(int across, int along);

private:
    Hands& hands_;
    _SDL_Joystick* joystick_ = nullptr;
};

// Fingers on the screen. Places are those of the picture. Each call takes its frames.
class Touchscreen {
public:
    explicit Touchscreen(Hands& hands);

    void down(int finger, Point at);
    void move(int finger, Point to);
    void up(int finger, Point at);
    void tap(Point at);
    // Taps on the topmost text that is exactly this, else on the topmost that has it in it. Throws when there is none.
    void tap(std::string_view text);
    // Two fingers land at both ends of `from`, and leave at both ends of `to`.
    void pinch(const Rect& from, const Rect& to);

private:
    void push(unsigned type, int finger, Point at);

    Hands& hands_;
};

// What the system does to the window. Each takes a frame.
enum class WindowChange { background, foreground, focus_lost, close, quit };
void change_window(Hands& hands, WindowChange change);
void resize_window(Hands& hands, Size size);

// Whether SDL would make mouse events of a real finger. It makes none of a Touchscreen's.
bool fingers_become_the_mouse();

} // namespace qm
