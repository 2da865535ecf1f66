#include "panels/chat/box.h"

#include "app/client_context.h"
#include "base/log.h"
#include "base/text.h"
#include "panels/chat/commands.h"
#include "play/play.h"
#include "ui/glass.h"
#include "ui/presses.h"

namespace qm {
namespace {

constexpr auto IDLE_TIME = 15s;
constexpr int LINES_A_NOTCH = 3;
constexpr int OLDEST_LINE = 10'000'000; // the view knows where it really is
constexpr int HEADER = 36, GRIP = 20;

// Text over other text can't be read.
void draw_toasts(Canvas& canvas, const Toasts& toasts, Rect box, const Play& play) {
    const Layout& layout = play.layout;
    const int bar = layout.bar_top > 0 ? layout.bar_top : layout.screen.h;
    if (layout.modal && layout.speech_top == 0) {
        // Large panels leave the rows right above the bar, beside the player's condition. On a phone that lies within
        // the bar, and the rows are free only between the thumbs.
        if (play.mobile) box.x = (layout.screen.w - box.w) / 2;
        box.y = play.mobile ? bar : std::max(bar, layout.condition.bottom());
        return toasts.draw(canvas, box, layout.floor(), box.y);
    }
    const int floor = layout.speech_top > 0 ? layout.speech_top : play.mobile ? layout.floor() : bar;
    if (play.mobile) { // where the box lies beside the notices
        box.y = layout.below_notices(box.y);
        if (!box.cut(layout.people).empty()) box.y = layout.people.bottom() + 6;
    } else if (layout.modal) {
        box.y = floor;
    }
    toasts.draw(canvas, box, 0, floor);
}

} // namespace

ChatBox::ChatBox(Play& play)
    : Panel(play, "CHAT"),
      font_(play.type.chat),
      placement_(play.context.window.canvas().size(), MessageView::least_height_of_box(font_)),
      view_(history_, play.net.roster(), font_, play.icons),
      input_(font_),
      colours_(play.net, font_),
      toasts_(font_) {
    if (play.mobile) placement_.move_beside(Layout::MINIMAP); // its usual corner is the left thumb's
}

// ---- Hidden, shown and typing ---------------------------------------------------------------------------------------

Grip ChatBox::grip() const { return input_.typing() ? Grip::typing : shown_ ? Grip::beside : Grip::fixture; }

std::optional<Rect> ChatBox::text_field() const {
    return input_.typing() ? std::optional(InputLine::bar(rect())) : std::nullopt;
}

// Hidden, it comes back when its place is pressed, unless that place is another panel's for now, or somebody there is
// aimed at.
bool ChatBox::takes_presses() const {
    return shown_ || (!play_.layout.modal && !play_.aim() && rect().cut(play_.layout.people).empty());
}

void ChatBox::resize(const Rect& wanted) {
    placement_.resize(wanted);
    show();
}

void ChatBox::show() {
    shown_ = true;
    last_interaction_ = play_.now();
}

void ChatBox::hide() {
    shown_ = false;
    colours_.close();
}

void ChatBox::start_typing() {
    show();
    input_.start();
    toasts_.clear();
    log_line("[CHAT][OPEN] T pressed -> input_active=True (toasts cleared)");
}

void ChatBox::back() {
    if (input_.typing()) {
        input_.stop();
        show();
    } else if (colours_.is_open()) {
        colours_.close();
    } else {
        hide();
    }
}

void ChatBox::update(Tick now) {
    for (ChatLine& line : play_.net.panels().chat.take()) {
        const auto waited = std::chrono::duration_cast<WallTime::duration>(now - line.heard);
        add_message({std::move(line.sender), std::move(line.text), std::move(line.channel), std::move(line.sender_id),
                     play_.context.clock.wall() - waited},
                    line.heard);
    }
    // The box would cover what has the player all to itself.
    if (grip() == Grip::beside && play_.layout.modal) hide();
    if (grip() == Grip::beside && now - last_interaction_ > IDLE_TIME) {
        log_line("[CHAT][AUTOHIDE] 15s idle -> hide");
        hide();
    }
    toasts_.update(now);

    const Size screen = play_.context.window.canvas().size();
    const int speech = shown_ ? play_.layout.speech_top : 0;
    placement_.fit({screen.w, speech > 0 ? speech : screen.h});
    play_.layout.chat = takes_presses() ? rect() : Rect();
    lay_out_tabs();
    input_.lay_out(rect(), screen);
    colours_.lay_out(rect(), screen);
    if (shown_) view_.lay_out(rect());
}

// ---- Lines that come and go -----------------------------------------------------------------------------------------

void ChatBox::add_message(ChatMessage message, Tick heard) {
    const ChatMessage& added = history_.add_message(std::move(message), play_.player().id);
    // What a player says elsewhere ends his bubble.
    play_.world.overheads().say(added.sender_id.empty() ? added.sender : added.sender_id,
                                added.channel == "map" ? added.text : "", heard);
    if (shown_) {
        show();
    } else {
        toasts_.push(added, rect(), play_.now());
    }
}

// The line itself is shown when the server hands it back.
void ChatBox::submit() {
    const std::string line = input_.take();
    ChatOutcome outcome = read_typed_line(line, history_.current_tab(), play_.player().id);
    if (outcome.packet) {
        log_line("[CHAT][SEND] ch={} text='{}'", tab_name(history_.current_tab()), trim(line));
        play_.net.send(*std::move(outcome.packet));
    }
    if (!outcome.notice.empty()) {
        add_message({.sender = "Server", .text = outcome.notice, .time = play_.context.clock.wall()}, play_.now());
    }
}

// ---- Keys -----------------------------------------------------------------------------------------------------------

void ChatBox::next_tab() {
    history_.set_current_tab(CHAT_TABS[(std::size_t(history_.current_tab()) + 1) % CHAT_TABS.size()]);
    last_interaction_ = play_.now();
    log_line("[CHAT][TAB] {}", tab_name(history_.current_tab()));
}

void ChatBox::scroll(Scroll where) {
    // A hidden box opens where it was: what has come since wants to be read first.
    const int page = shown_ ? std::max(1, view_.lines_in_sight() - 1) : 0;
    switch (where) {
        case Scroll::page_up:
            view_.scroll_to(view_.scroll_lines() + page);
            log_line("[CHAT][SCROLL][PGUP] +{} -> {}", page, view_.scroll_lines());
            break;
        case Scroll::page_down:
            view_.scroll_to(view_.scroll_lines() - page);
            log_line("[CHAT][SCROLL][PGDN] -{} -> {}", page, view_.scroll_lines());
            break;
        case Scroll::oldest:
            view_.scroll_to(OLDEST_LINE);
            log_line("[CHAT][SCROLL][HOME] -> top");
            break;
        case Scroll::newest:
            view_.scroll_to(0);
            log_line("[CHAT][SCROLL][END] -> bottom");
            break;
    }
    show();
}

bool ChatBox::handle_key(const Event& event) {
    if (!input_.typing()) return false;
    show();
    if (pressed(event) != Key::enter && pressed(event) != Key::keypad_enter) return input_.write(event);
    submit();
    return true;
}

// ---- The pointer ----------------------------------------------------------------------------------------------------

bool ChatBox::handle(const Event& event, const Pointer& pointer) {
    if (!takes_presses() && !pressed_) return false;
    switch (event.kind) {
        case Event::Kind::key_down:
        case Event::Kind::text:
            return handle_key(event);
        case Event::Kind::mouse_down:
            if (is_left_press(event)) return pressed_ = press(pointer);
            if (is_right_press(event) && shown_ && pointer.on(rect())) copy(pointer);
            return pointer.on(rect());
        case Event::Kind::mouse_move:
            return move(pointer);
        case Event::Kind::mouse_up:
            if (event.button != 1) return false;
            placement_.release();
            colours_.release();
            return std::exchange(pressed_, false);
        case Event::Kind::wheel:
            if (pointer.on(rect())) turn_wheel(event);
            return pointer.on(rect());
        default:
            return false;
    }
}

bool ChatBox::press(const Pointer& pointer) {
    // A press beside the colour panel closes it and does nothing else, unless it ends the typing.
    const bool had_colours = colours_.is_open(), ends_typing = input_.typing() && !pointer.on(rect());
    if (!input_.picker_covers(pointer) && (colours_.press(pointer) || (had_colours && !ends_typing))) {
        input_.close_picker();
    } else if (input_.press(pointer)) {
        toasts_.clear();
    } else if (const auto tab = tabs_.at(pointer.at, pointer.viewport)) {
        history_.set_current_tab(*tab);
        toasts_.clear();
        log_line("[CHAT][TAB][CLICK] -> {}", tab_name(*tab));
    } else if (pointer.on(rect())) {
        placement_.grab(pointer.logical());
    } else {
        return false;
    }
    show();
    return true;
}

bool ChatBox::move(const Pointer& pointer) {
    if (!pressed_) return false;
    if (!colours_.drag(pointer)) placement_.move(pointer.logical());
    show();
    return true;
}

void ChatBox::turn_wheel(const Event& event) {
    const int lines = event.shift ? std::max(2 * LINES_A_NOTCH, view_.lines_in_sight()) : LINES_A_NOTCH;
    view_.scroll_to(view_.scroll_lines() + event.steps.y * lines);
    log_line("[CHAT][SCROLL][WHEEL] -> {}", view_.scroll_lines());
    show();
}

void ChatBox::copy(const Pointer& pointer) {
    const auto text = view_.copy_text_at(pointer);
    if (!text) return;
    play_.context.window.set_clipboard(*text);
    log_line("[CHAT][CLIP] copied: '{}'", *text);
    show();
}

// ---- Drawing --------------------------------------------------------------------------------------------------------

void ChatBox::lay_out_tabs() {
    tabs_.clear();
    int x = rect().x + 14;
    for (const ChatTab tab : CHAT_TABS) {
        const int width = font_.width(tab_name(tab)) + 22 + (history_.unread(tab) > 0 ? 18 : 0);
        tabs_.add({x, rect().y + 7, width, font_.height() + 10}, tab);
        x += width + 8;
    }
}

void ChatBox::draw(Canvas& canvas, const Pointer& pointer) {
    if (!shown_) return draw_toasts(canvas, toasts_, rect(), play_);
    draw_glass_panel(canvas, rect(), {.header = 28});
    draw_panel_veil(canvas, rect());
    for (const ChatTab tab : CHAT_TABS) draw_tab(canvas, tab);
    canvas.fill({rect().x + 8, rect().y + HEADER, rect().w - 15, 1}, menu::DIM);
    view_.draw(canvas);
    input_.draw(canvas, play_.now());
    draw_grip(canvas);
    colours_.draw(canvas);
    input_.draw_picker(canvas, pointer);
}

void ChatBox::draw_tab(Canvas& canvas, ChatTab tab) const {
    const Rect chip = tabs_.place_of(tab).value();
    const bool current = tab == history_.current_tab();
    const auto round = float(chip.h / 2);
    draw_pill(canvas, chip,
              current ? PillOptions{menu::ACCENT, 125, 190, round} : PillOptions{WHITE.rgb(), 20, 55, round});
    canvas.text(font_, tab_name(tab), {chip.x + 10, chip.centre().y - font_.height() / 2},
                current ? menu::TEXT : menu::MUTED);
    if (history_.unread(tab) == 0) return;

    const int radius = std::max(7, chip.h / 3);
    const Rect badge = centred({2 * radius, 2 * radius}, {chip.right() - radius - 7, chip.centre().y});
    canvas.fill_ellipse(badge, {255, 93, 93});
    canvas.ellipse(badge, {255, 225, 225});
    canvas.text_in(font_, std::to_string(std::min(99, history_.unread(tab))), badge, WHITE);
}

void ChatBox::draw_grip(Canvas& canvas) const {
    constexpr Rgba INK{255, 255, 255, 160};
    canvas.frame({rect().right() - GRIP, rect().bottom() - GRIP, GRIP, GRIP}, INK, 1, 3);
    const auto right = float(rect().right() - 1), bottom = float(rect().bottom() - 1);
    for (float away = 3; away < GRIP; away += 4) canvas.line({right - away, bottom}, {right, bottom - away}, INK);
}

} // namespace qm
