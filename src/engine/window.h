#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/display.h"
#include "engine/input.h"

namespace qm {

class InputDevices;

// The game's window: what happened in it, what to draw on, and showing it. A frame is
//
//     for (const Event& event : window.events()) ...
//     update(now);
//     draw(window.canvas());
//     window.present();
class Window {
public:
    // Throws DisplayError when there is no display at all.
    explicit Window(WindowOptions options);
    ~Window();
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

    std::vector<Event> events();
    Canvas& canvas() { return display_->canvas(); }
    void present() { display_->present(viewport()); }
    Image present_and_capture() { return display_->present_and_capture(viewport()); }
    // A minimized window can't be seen. One that was opened hidden counts as seen, since somebody wants its pictures.
    bool can_be_seen() const;
    int screen_rate() const; // how many frames a second the screen shows
    // Showing a frame no longer waits for the screen.
    void stop_waiting();

    Size size() const; // in window pixels
    Viewport viewport() const;
    Point pointer() const; // in window pixels

    void set_size(Size size);
    // The size of the canvas, which is black afterwards. Throws DisplayError, and keeps the old size then.
    void set_logical_size(Size size);
    void set_fullscreen(bool on);
    bool fullscreen() const;
    void set_icon(const Image& icon);

    // Text events come only between these two calls; on phones they show and hide the keyboard. `field` is what the
    // keyboard must not cover, in logical pixels.
    void start_text_input(const Rect& field);
    void stop_text_input();
    std::string clipboard() const;
    void set_clipboard(const std::string& text);

    bool uses_opengl() const { return opengl_; } // for the log, the developers' figures and the weather
    std::string video_driver() const;
    std::string figures() const { return display_->figures(); }

private:
    WindowOptions options_;
    bool opengl_ = false;
    std::unique_ptr<Display> display_;
    std::unique_ptr<InputDevices> devices_;
};

} // namespace qm
