#pragma once

#include <memory>
#include <stdexcept>
#include <string>

#include "engine/canvas.h"
#include "engine/viewport.h"

struct SDL_Window;

namespace qm {

struct DisplayError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

struct WindowOptions {
    std::string title = "QuillMarrowfen";
    Size logical{1280, 768}; // what is drawn on, whatever the size of the window
    Size window{};           // to start with; nothing for the logical size
    ScaleMode scale_mode = ScaleMode::stretch;
    bool opengl = true;               // falls back to software, with a line in the log
    bool opengl_without_card = false; // also where the processor plays the card, slower than our own software
    bool vsync = true;
    bool resizable = true;
    bool hidden = false;  // for tests and pictures
    bool fingers = false; // for phones: the screen lies on its side, and a finger is reported as nothing but a finger
};

// One way of bringing a canvas to the screen. Only Window asks for one.
class Display {
public:
    virtual ~Display() = default;
    virtual SDL_Window* window() = 0;
    virtual Canvas& canvas() = 0;
    // The canvas stays the same object, and is black. Throws DisplayError, and then the display is as it was.
    virtual void set_logical_size(Size size) = 0;
    // Shows what was drawn at the place that the viewport names, and ends the frame.
    virtual void present(const Viewport& viewport) = 0;
    // Ends the frame as `present` does, and gives what the whole window shows, bars and all.
    virtual Image present_and_capture(const Viewport& viewport) = 0;
    // For the diagnostics: lines about the graphics card.
    virtual std::string figures() const { return {}; }
    // From now on present() returns at once, also where it was asked to wait for the screen.
    virtual void stop_waiting() {}
};

// Three ways, the best one first. Who draws and who scales the frame into the window:
std::unique_ptr<Display> open_gl_display(const WindowOptions& options);      // the card both; throws DisplayError
std::unique_ptr<Display> open_texture_display(const WindowOptions& options); // the card scales; nullptr without one
std::unique_ptr<Display> open_plain_display(const WindowOptions& options);   // the processor both; throws DisplayError

} // namespace qm
