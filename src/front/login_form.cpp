/*
 * Shows the login form and turns clicks and keys into the wishes that its owner awaits. Every draw
 * computes the layout from the size of the canvas and records the clickable places in areas_,
 * which handle, text_field and is_lit read back. What the form says depends on waits_,
 * line_was_lost_ and message_; these change only through wait, say and tell_of_lost_line, and
 * words() picks among them. While the form waits, wishes are dropped but typing goes on.
 */
#include "front/login_form.h"

#include <fmt/format.h>

#include <algorithm>

#include "app/remembered_name.h"
#include "base/log.h"
#include "base/numbers.h"
#include "engine/load_image.h"
#include "ui/presses.h"
#include "ui/widgets.h"

namespace qm {
namespace {

// Measured for the clickable area and drawn beside the box, so both must use the same words.
constexpr std::string_view REMEMBER_ME = "Remember me";
constexpr Size BUTTON{170, 44};

Image load_logo(const Assets& assets) {
    Image logo;
    // A logo that can't be loaded leaves the image empty, which draw_logo takes as the sign to
    // write the name instead.
    const bool is_there = guarded("[LOGIN]", [&] { logo = load_image(assets, "login/QMlogo.png"); });
    write_log_line(is_there ? "[LOGIN] Loaded QMlogo.png" : "[LOGIN] QMlogo.png not found — fallback to text");
    return logo;
}

} // namespace

FormLayout::FormLayout(Size screen, const Font& small) {
    // The fields take 45 percent of the width but no more than 440: 360 on a screen 800 wide, 440
    // on one of 1280.
    const int middle = screen.w / 2, field_width = std::min(screen.w * 45 / 100, 440),
              row = std::max(26, small.height());
    const int margin = screen.h * 18 / 100, used = margin + 2 * 40 + 32 + 14 + row + 48 + 70;
    // This is the middle of the name field, not its upper edge. On a screen 720 high with a row of
    // 26, margin is 129 and used is 399, so top is 160 + 129 + 100 = 389.
    const int top = (screen.h - used) / 2 + margin + 100;

    name = centred({field_width, 40}, {middle, top});
    // The 32 pixels between the fields have to hold the label of the lower one.
    password = name.moved(0, 40 + 32);
    remember = {password.x, password.bottom() + 14, 22, 22};
    // Covers the box and its words, so that a click on either ticks it.
    remember_label = {remember.x, remember.y, remember.w + 16 + small.width(REMEMBER_ME), row};
    // The middle line of the buttons: 14 pixels of space and half their height of 44.
    const int buttons = remember.bottom() + 14 + 22;
    login = centred(BUTTON, {middle - BUTTON.w / 2 - 16, buttons});
    sign_up = centred(BUTTON, {middle + BUTTON.w / 2 + 16, buttons});
    // Adds 96 pixels to the height and sits 10 lower than the middle, which leaves about 38 above
    // the name field for its label and 58 below the buttons for the message.
    panel = centred({std::max(field_width + 80, 2 * BUTTON.w + 60), sign_up.bottom() - name.y + 26 + 70},
                    {middle, (name.y + sign_up.bottom()) / 2 + 10});
    logo = {middle, screen.h * 22 / 100};
}

LoginForm::LoginForm(ClientContext& context, ServerLine& line, std::string name)
    : Asking(context.io), context_(context), line_(line), logo_(load_logo(context.assets)), now_(context.clock.tick()) {
    const auto remembered = remembered_name(context.settings.save_folder);
    // The box is ticked if a name was remembered, even when the form opens with another one.
    remembers_ = remembered.has_value();
    if (name.empty()) name = remembered.value_or("");
    // The keyboard that Android shows would cover half the form: it comes with the first tap into a field.
    if (!context.settings.android) chosen_ = name.empty() ? Part::name : Part::password;
    // Comes last because the name is moved away here, and the choice of the first field still had
    // to look at it.
    name_ = TextField(TextField::Kind::plain, std::move(name));
}

void LoginForm::wait(std::string what) {
    waits_ = true;
    line_was_lost_ = false;
    message_ = std::move(what);
}

void LoginForm::say(std::string message) {
    waits_ = line_was_lost_ = false;
    message_ = std::move(message);
}

void LoginForm::tell_of_lost_line() {
    // First say, then the flag, since say clears it.
    say({});
    line_was_lost_ = true;
}

// ---- What the player does -------------------------------------------------------------------------------------------

TextField* LoginForm::chosen_field() {
    return chosen_ == Part::name ? &name_ : chosen_ == Part::password ? &password_ : nullptr;
}

std::optional<Rect> LoginForm::text_field() const {
    if (chosen_ != Part::name && chosen_ != Part::password) return std::nullopt;
    // Known only from the last draw, which is where the fields are recorded.
    return areas_.place_of(*chosen_);
}

void LoginForm::move_choice(int by) {
    // The choice goes round in the order of Part. Without a link it stops before community, so 5
    // parts are left; repatch lies beyond either count.
    const int count = context_.settings.community_link.empty() ? 5 : 6;
    // With nothing chosen, a step forward starts from -1 and lands on the name, and a step back
    // starts from count and lands on the last part.
    const int now = chosen_ ? static_cast<int>(*chosen_) : by > 0 ? -1 : count;
    chosen_ = static_cast<Part>(floor_mod(now + by, count));
}

void LoginForm::wish(FormWish wish) {
    // Every wish passes here, so nothing can be asked for twice while a request is under way. A
    // wish made meanwhile is lost, not kept for later.
    if (!waits_) give(wish);
}

void LoginForm::toggle_remembering(std::string_view how) {
    remembers_ = !remembers_;
    log_line("[LOGIN] [REMEMBER] toggle via {} -> {}", how, remembers_ ? "True" : "False");
    // Unticking forgets the name at once. Ticking saves nothing yet; that happens after a
    // successful login.
    if (!remembers_) remember_name(context_.settings.save_folder, std::nullopt);
}

void LoginForm::press(Part part) {
    switch (part) {
        case Part::name:
        // To be chosen is all that a field needs, and the caller has done that.
        case Part::password:
            break;
        case Part::remember:
            // handle sets source_ just before it calls press, so it tells a click from a key here.
            return toggle_remembering(source_ == "Button" ? "click" : "space");
        case Part::login:
            return wish(FormWish::login);
        case Part::sign_up:
            return wish(FormWish::sign_up);
        case Part::community:
            return wish(FormWish::community);
        case Part::repatch:
            // The keys can't step on from repatch, so the choice is cleared and the next step
            // starts afresh.
            chosen_.reset();
            return wish(FormWish::repatch);
    }
}

void LoginForm::handle(const Event& event, const Pointer& pointer) {
    if (event.kind == Event::Kind::mouse_down) { // whichever button it is
        source_ = "Button";
        // A click beside everything leaves nothing chosen.
        chosen_ = areas_.at(event.at, pointer.viewport);
        if (chosen_) press(*chosen_);
        return;
    }
    if (event.kind == Event::Kind::to_background) chosen_.reset();
    // The chosen field sees the event first; only what it doesn't take goes on to the keys below.
    if (TextField* field = chosen_field(); field && field->handle(event)) return;
    if (event.kind != Event::Kind::key_down) return;
    source_ = "Enter";
    switch (event.key) {
        case Key::tab:
            return move_choice(event.shift ? -1 : 1);
        case Key::down:
            return move_choice(1);
        case Key::up:
            return move_choice(-1);
        case Key::enter:
        case Key::keypad_enter:
            // A held key must not send the same wish again and again.
            if (event.repeated) return;
            // Enter means login from the fields, from the tick box and with nothing chosen; only
            // the other two wishes have to be chosen first.
            return press(chosen_ == Part::sign_up || chosen_ == Part::community ? *chosen_ : Part::login);
        case Key::space:
            // In a field, space belongs to the text. With nothing chosen, it ticks the box.
            if (!chosen_field()) press(chosen_.value_or(Part::remember));
            return;
        case Key::escape:
        case Key::app_back:
            chosen_.reset();
            return;
        default:
            return;
    }
}

void LoginForm::update(Tick now, Size) {
    now_ = now;
    line_.update(now);
}

// ---- How it looks ---------------------------------------------------------------------------------------------------

bool LoginForm::is_lit(Part part, const Pointer& pointer) const {
    // Looks the pointer up in areas_, so draw has to add a part before it asks whether that part
    // is lit.
    return chosen_ == part || areas_.at(pointer.at, pointer.viewport) == part;
}

void LoginForm::draw(Canvas& canvas, const Pointer& pointer) {
    const Font &text = context_.type.text, &small = context_.type.small;
    const FormLayout form(canvas.size(), small);
    // Wrapped before anything is drawn, because the number of lines decides how high the panel
    // gets.
    const std::vector<std::string> message = wrap_words(small, words(), form.panel.w - 48);
    areas_.clear();
    areas_.add(form.name, Part::name);
    areas_.add(form.password, Part::password);
    areas_.add(form.remember_label, Part::remember);
    areas_.add(form.login, Part::login);
    areas_.add(form.sign_up, Part::sign_up);

    draw_logo(canvas, form.logo);
    // A long message gets its room.
    const int needed = form.login.bottom() + static_cast<int>(message.size()) * small.line_step() + 12;
    // The upper edge stays and only the lower one moves. Five lines with a step of 18 need 90 + 12
    // = 102 pixels below the buttons instead of the usual 58.
    draw_dark_panel(canvas, {form.panel.x, form.panel.y, form.panel.w, std::max(form.panel.h, needed - form.panel.y)});
    const auto label = [&](std::string_view words, const Rect& field) {
        canvas.outlined_text(small, words, {field.x, field.y - small.height() - 6}, {220, 220, 220}, Align::left, 1);
    };
    label("Username", form.name);
    label("Password", form.password);
    name_.draw(canvas, text, form.name, chosen_ == Part::name, now_);
    password_.draw(canvas, text, form.password, chosen_ == Part::password, now_);
    draw_checkbox(canvas, small, form.remember, REMEMBER_ME, remembers_, is_lit(Part::remember, pointer));
    draw_button(canvas, text, form.login, "Login",
                {.lit = is_lit(Part::login, pointer), .enabled = !waits_, .primary = true});
    draw_button(canvas, text, form.sign_up, "Register", {.lit = is_lit(Part::sign_up, pointer), .enabled = !waits_});
    draw_message(canvas, message, form);
    draw_corners(canvas, pointer);
}

void LoginForm::draw_logo(Canvas& canvas, Point middle) {
    if (!logo_) {
        canvas.outlined_text(context_.type.menu, "QUILL MARROWFEN", middle, {255, 255, 0}, Align::centre);
        return;
    }
    const Size box{std::min(canvas.size().w * 95 / 100, 1100), canvas.size().h * 34 / 100};
    // The smaller ratio keeps the shape and fits both ways. On 1280 by 720 the box is 1100 by 244,
    // so a logo of 2200 by 400 is halved to 1100 by 200.
    const double scale = std::min(double(box.w) / logo_.width(), double(box.h) / logo_.height());
    const Size size{int(logo_.width() * scale), int(logo_.height() * scale)};
    canvas.draw(logo_, centred(size, middle), {.smooth = size != logo_.size()});
}

std::string LoginForm::words() const {
    // One dot more every 400 ms, from none to three, then from the start again.
    if (waits_) return message_ + std::string(static_cast<std::size_t>(now_.time_since_epoch() / 400ms % 4), '.');
    if (line_was_lost_) {
        // Stays until the next wait or say, and changes its words by itself once the line is back.
        return context_.net.connected() ? "You can log in again." : why_missing("Connection to the server was lost.");
    }
    // A message hides the missing line; only a form with nothing else to say tells of it.
    return message_.empty() && line_.is_missing(now_) ? why_missing("Reconnecting to server...") : message_;
}

std::string LoginForm::why_missing(std::string what) const {
    return line_.trouble().empty() ? what : what + '\n' + line_.trouble();
}

// The message stands between the buttons and the end of the panel.
void LoginForm::draw_message(Canvas& canvas, const std::vector<std::string>& lines, const FormLayout& form) {
    const Font& font = context_.type.small;
    const int room = form.panel.bottom() - form.login.bottom();
    // Two lines with a step of 18 in a room of 58 start 11 below the buttons. When the lines need
    // more than the room, the difference is negative, and 4 keeps them off the buttons.
    int y = form.login.bottom() + std::max(4, (room - static_cast<int>(lines.size()) * font.line_step()) / 2);
    for (const std::string& line : lines) {
        // The dots that come and go don't shake the line.
        const int width = font.width(waits_ ? message_ + "..." : line);
        canvas.text(font, line, {form.panel.centre().x - width / 2, y}, waits_ ? front::LABEL : front::REFUSAL);
        y += font.line_step();
    }
}

void LoginForm::draw_corners(Canvas& canvas, const Pointer& pointer) {
    constexpr Rgb PALE{200, 220, 255};
    const Font& font = context_.type.small;
    const int y = canvas.size().h - font.height() - 8;
    const std::string version = "v" + context_.network.version;
    canvas.outlined_text(font, version, {10, y}, PALE, Align::left, 1);

    // Each chip moves x on to where the next one starts, so one that is left out leaves no hole.
    int x = 10 + font.width(version) + 12;
    const auto add_chip = [&](std::string_view label, Part part, Rgb colour) {
        const Rect chip{x, y - 4, font.width(label) + 20, font.height() + 8};
        areas_.add(chip, part);
        draw_chip(canvas, font, chip, label, colour, is_lit(part, pointer));
        x = chip.right() + 12;
    };
    if (!context_.settings.mobile) add_chip("Repatch", Part::repatch, {32, 48, 140});
    // The same condition as in move_choice, so that the keys can't choose a chip that isn't drawn.
    if (!context_.settings.community_link.empty()) add_chip("Discord", Part::community, {48, 84, 160});
    // Until there is a clock, no time is shown.
    if (const auto& clock = context_.net.mirror().clock()) {
        // Days fall away: 90000 makes 1500 minutes, which is 25 hours and shows as 01:00.
        const int minutes = static_cast<int>(clock->at(now_) / 60);
        canvas.outlined_text(font, fmt::format("World Time: {:02}:{:02}", minutes / 60 % 24, minutes % 60),
                             {canvas.size().w - 10, y}, PALE, Align::right, 1);
    }
}

} // namespace qm
