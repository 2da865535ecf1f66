#pragma once

#include <optional>
#include <string>
#include <vector>

#include "app/client_context.h"
#include "front/server_line.h"
#include "ui/click_areas.h"
#include "ui/text_field.h"

namespace qm {

// Where everything on the form stands, for a screen of any size.
struct FormLayout {
    Rect name, password, remember, remember_label, login, sign_up, panel;
    Point logo; // its middle

    FormLayout(Size screen, const Font& small);
};

enum class FormWish { login, sign_up, community, repatch };

// Name, password, and what to do with them. The password never leaves its field but to be sent.
class LoginForm final : public Asking<FormWish> {
public:
    // Without a name it shows the one that is remembered.
    LoginForm(ClientContext& context, ServerLine& line, std::string name);

    const std::string& username() const { return name_.text(); }
    const std::string& password() const { return password_.text(); }
    bool remembers() const { return remembers_; }
    // What the last wish was made with, a button or a key, for the log.
    std::string_view source() const { return source_; }

    // Shows what is being done. Until `say`, one can go on typing but wish for nothing further.
    void wait(std::string what);
    // Says why a wish did not work, or whatever else the player should know.
    void say(std::string message);
    // Says that the line is lost until there is a new one.
    void tell_of_lost_line();

    void handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now, Size size) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    std::optional<Rect> text_field() const override;

private:
    enum class Part { name, password, remember, login, sign_up, community, repatch }; // keys never reach `repatch`

    TextField* chosen_field();
    bool is_lit(Part part, const Pointer& pointer) const;
    void move_choice(int by);
    void press(Part part);
    void toggle_remembering(std::string_view how);
    void wish(FormWish wish);
    void draw_logo(Canvas& canvas, Point middle);
    std::string words() const;
    std::string why_missing(std::string what) const;
    void draw_message(Canvas& canvas, const std::vector<std::string>& lines, const FormLayout& form);
    void draw_corners(Canvas& canvas, const Pointer& pointer);

    ClientContext& context_;
    ServerLine& line_;
    Image logo_;
    TextField name_{TextField::Kind::plain}, password_{TextField::Kind::secret};
    bool remembers_ = false;
    std::optional<Part> chosen_;
    std::string_view source_ = "Button";
    ClickAreas<Part> areas_;
    bool waits_ = false, line_was_lost_ = false;
    std::string message_;
    Tick now_;
};

} // namespace qm
