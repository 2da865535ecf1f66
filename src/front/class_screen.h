#pragma once

#include <array>
#include <optional>
#include <string>

#include "app/client_context.h"
#include "front/new_character.h"
#include "ui/click_areas.h"

namespace qm {

// The six classes with what each is good at, and a last question before one is taken. For new characters, and for those
// who choose at level 10.
class ClassScreen final : public Asking<std::optional<std::string>> {
public:
    struct Wording {
        std::string_view title, subtitle;
        bool may_refuse;      // without a choice there is no answer but a class
        bool comes_by_itself; // and isn't what the player has just asked for
    };
    static constexpr Wording NEW_CHARACTER{"Character Creation", "Select a class to create your character.", true,
                                           false};
    static constexpr Wording LEVEL_10{"Choose Your Class", "You have grown strong enough for a class of your own.",
                                      false, true};
    static constexpr Wording ANOTHER_CLASS{
        "Choose Your Class", "With another class your skills start anew: all skill points come back to you.", false,
        false};

    ClassScreen(ClientContext& context, const Wording& wording);

    void handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now, Size size) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    std::string question() const override { return std::string(wording_.comes_by_itself ? wording_.title : ""); }
    std::string page() const override { return confirming_ ? "confirm" : ""; }

private:
    enum class Button { back, confirm, cancel };
    static constexpr int COLUMNS = 3;

    void handle_key(Key key);
    void press(const Pointer& pointer, Point at);
    void refuse();
    void take() { give(std::string(CLASS_CHOICES[static_cast<std::size_t>(chosen_)].name)); }
    void step(int by);

    void draw_sheet(Canvas& canvas, int index, const Rect& box, const Pose& pose);
    void draw_card(Canvas& canvas, int index, const Rect& card);
    void draw_details(Canvas& canvas, const Rect& box);
    void draw_dialog(Canvas& canvas, const Pointer& pointer);

    ClientContext& context_;
    const Wording wording_;
    std::array<ActorSheetPtr, CLASS_CHOICES.size()> sheets_;
    int chosen_ = 0;
    bool confirming_ = false;
    ClickAreas<int> cards_;
    ClickAreas<Button> buttons_;
    const Tick opened_;
    Tick now_;
};

} // namespace qm
