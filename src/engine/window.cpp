#include "engine/window.h"

#include <SDL2/SDL.h>

#include <algorithm>

#include "base/log.h"
#include "engine/input_devices.h"

namespace qm {

namespace {

void ask_for_fingers() {
    // Otherwise each tap would come twice, and so would each click.
    SDL_SetHintWithPriority(SDL_HINT_TOUCH_MOUSE_EVENTS, "0", SDL_HINT_OVERRIDE);
    SDL_SetHintWithPriority(SDL_HINT_MOUSE_TOUCH_EVENTS, "0", SDL_HINT_OVERRIDE);
    SDL_SetHint(SDL_HINT_ORIENTATIONS, "LandscapeLeft LandscapeRight");
    SDL_SetHint(SDL_HINT_ANDROID_TRAP_BACK_BUTTON, "1");
    SDL_SetHint(SDL_HINT_ANDROID_BLOCK_ON_PAUSE, "0"); // the line is kept alive in the background
}

// The size at which the whole window is seen on a small screen. Empty where the picture has room as it is.
Size size_with_room(Size logical) {
    constexpr int TITLE = 40;
    SDL_Rect room{};
    if (SDL_GetDisplayUsableBounds(0, &room) != 0 || room.w <= 0 || room.h <= TITLE) return {};
    const double scale = std::min(double(room.w) / logical.w, double(room.h - TITLE) / logical.h);
    return scale < 1 ? Size{int(logical.w * scale), int(logical.h * scale)} : Size{};
}

// In what the screen leaves free beside its own bars. The window has to be there, since only then its frame is known.
void centre(SDL_Window* window) {
    SDL_PumpEvents(); // they tell of the frame
    SDL_Rect room{};
    if (SDL_GetDisplayUsableBounds(std::max(0, SDL_GetWindowDisplayIndex(window)), &room) != 0) return;
    int top = 0, left = 0, bottom = 0, right = 0;
    SDL_GetWindowBordersSize(window, &top, &left, &bottom, &right);
    Size size;
    SDL_GetWindowSize(window, &size.w, &size.h);
    const Size spare{room.w - left - size.w - right, room.h - top - size.h - bottom};
    SDL_SetWindowPosition(window, room.x + left + std::max(0, spare.w / 2), room.y + top + std::max(0, spare.h / 2));
}

} // namespace

Window::Window(WindowOptions options) : options_(std::move(options)) {
    if (options_.fingers) ask_for_fingers();
    SDL_SetHint("SDL_QUIT_ON_LAST_WINDOW_CLOSE", "0"); // so that it can be told from a signal
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) throw DisplayError(SDL_GetError());
    const bool among_others = !options_.hidden && !options_.fingers;
    if (among_others && options_.window.empty()) options_.window = size_with_room(options_.logical);
    if (options_.opengl) {
        opengl_ = guarded("[GL][WARN]", [this] { display_ = open_gl_display(options_); });
    } else {
        display_ = open_texture_display(options_);
    }
    if (!display_) display_ = open_plain_display(options_);
    if (among_others) centre(display_->window());
    devices_ = std::make_unique<InputDevices>();
    SDL_StopTextInput(); // on from the start otherwise, and every key would come twice
}

Window::~Window() {
    devices_.reset();
    display_.reset();
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

std::vector<Event> Window::events() {
    std::vector<Event> result;
    SDL_Event event;
    while (SDL_PollEvent(&event)) {
        if (auto translated = devices_->translate(event, size())) result.push_back(std::move(*translated));
    }
    return result;
}

bool Window::can_be_seen() const {
    return options_.hidden ||
           (SDL_GetWindowFlags(display_->window()) & (SDL_WINDOW_HIDDEN | SDL_WINDOW_MINIMIZED)) == 0;
}

int Window::screen_rate() const {
    SDL_DisplayMode mode{};
    const int screen = std::max(0, SDL_GetWindowDisplayIndex(display_->window()));
    const bool known = SDL_GetCurrentDisplayMode(screen, &mode) == 0 && mode.refresh_rate > 0;
    return known ? mode.refresh_rate : 60;
}

void Window::stop_waiting() {
    if (std::exchange(options_.vsync, false)) display_->stop_waiting();
}

Size Window::size() const {
    Size size;
    SDL_GetWindowSize(display_->window(), &size.w, &size.h);
    return size;
}

Viewport Window::viewport() const { return {size(), options_.logical, options_.scale_mode}; }

Point Window::pointer() const {
    Point at;
    SDL_GetMouseState(&at.x, &at.y);
    return at;
}

void Window::set_size(Size size) { SDL_SetWindowSize(display_->window(), size.w, size.h); }

void Window::set_logical_size(Size size) {
    display_->set_logical_size(size);
    options_.logical = size;
}

void Window::set_fullscreen(bool on) {
    SDL_SetWindowFullscreen(display_->window(), on ? Uint32(SDL_WINDOW_FULLSCREEN_DESKTOP) : 0);
}

bool Window::fullscreen() const {
    return (SDL_GetWindowFlags(display_->window()) & SDL_WINDOW_FULLSCREEN_DESKTOP) == SDL_WINDOW_FULLSCREEN_DESKTOP;
}

void Window::set_icon(const Image& icon) {
    if (!icon) return;
    std::vector<std::uint32_t> plain;
    for (int y = 0; y < icon.height(); ++y) {
        for (int x = 0; x < icon.width(); ++x) {
            const Rgba c = to_rgba(icon.at(x, y));
            plain.push_back(std::uint32_t(c.a) << 24 | std::uint32_t(c.r) << 16 | std::uint32_t(c.g) << 8 | c.b);
        }
    }
    SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormatFrom(plain.data(), icon.width(), icon.height(), 32,
                                                              icon.width() * 4, SDL_PIXELFORMAT_ARGB8888);
    if (surface) SDL_SetWindowIcon(display_->window(), surface);
    SDL_FreeSurface(surface);
}

void Window::start_text_input(const Rect& field) {
    const Rect place = viewport().to_window(field);
    const SDL_Rect rect{place.x, place.y, place.w, place.h};
    SDL_SetTextInputRect(&rect);
    SDL_StartTextInput();
}

void Window::stop_text_input() { SDL_StopTextInput(); }

std::string Window::video_driver() const {
    const char* name = SDL_GetCurrentVideoDriver();
    return name ? name : "";
}

std::string Window::clipboard() const {
    char* text = SDL_GetClipboardText();
    std::string result = text ? text : "";
    SDL_free(text);
    return result;
}

void Window::set_clipboard(const std::string& text) { SDL_SetClipboardText(text.c_str()); }

} // namespace qm
