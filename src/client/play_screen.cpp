#include "client/play_screen.h"

#include <vector>

#include "base/log.h"
#include "panels/hud/minimap.h"
#include "panels/hud/status_message.h"
#include "panels/town/dialogue.h"
#include "panels/town/inn_night.h"
#include "play/actions.h"
#include "play/panel_stack.h"
#include "play/play.h"
#include "ui/presses.h"
#include "world/world.h"

namespace qm {

// clang-format off
struct PlayScreen::Panels {
    Panels(ClientContext& context, World& world, const Surroundings& around, std::function<void()> leave_game)
        : play(context, world, around, [this](Action action, int number) { carry_out(action, number); }),
          leave(std::move(leave_game)) {}

    Play play;
    const std::function<void()> leave;

    Dialogue      dialogue{play};
    InnNight      inn_night{play};
    Minimap       minimap{play};
    StatusMessage status_message{play};

    PanelStack stack{
        // The order of input: the first one that uses an event has it.
        {
            &inn_night,
            &minimap,
            &dialogue,
        },
        // The order of drawing: each one covers those before it.
        {
            &minimap,
            &dialogue,
            &status_message,
            &inn_night,
        },
    };

    // What a key asks for when no panel has used it. Walking isn't among it: that counts how long a key is held.
    struct KeyAction {
        Key key;
        Action action;
        int number = 0;
    };
    static constexpr KeyAction KEYS[] = {
        {Key::space,        Action::interact, 0},
        {Key::enter,        Action::interact, 0},
        {Key::keypad_enter, Action::interact, 0},
        {Key('e'),          Action::interact, 0},
        {Key::escape,       Action::menu, 0},
        {Key('x'),          Action::menu, 0},
        {Key('m'),          Action::minimap, 0},
    };

    // What opens when a townsman is spoken to. Whose role has no row says his line.
    struct Role {
        std::string_view name;
        void (*open)(Panels& panels, const Townsman& townsman);
    };
    const std::vector<Role> roles{
        {"innkeeper", [](Panels& p, const Townsman& who) { p.dialogue.offer_a_bed(who); }},
    };

    void carry_out(Action action, [[maybe_unused]] int number) {
        if (stack.strongest_grip() == Grip::modal) return;
        switch (action) {
            case Action::interact:    return interact();
            case Action::menu:        return leave();
            case Action::minimap:     return minimap.toggle();
        }
    }
    // clang-format on

    void interact() {
        const Meeting met = play.world.interact();
        if (const auto* line = std::get_if<SpokenLine>(&met)) speak_to(*line);
    }

    void speak_to(const SpokenLine& line) {
        for (const Role& role : roles) {
            if (role.name == line.role) return role.open(*this, *line.speaker);
        }
        dialogue.say(*line.speaker, line.text);
    }
};

PlayScreen::PlayScreen(ClientContext& context, World& world, const Surroundings& around, std::function<void()> leave)
    : panels_(std::make_unique<Panels>(context, world, around, std::move(leave))) {}

PlayScreen::~PlayScreen() = default;

Play& PlayScreen::play() const { return panels_->play; }
PanelStack& PlayScreen::stack() const { return panels_->stack; }

void PlayScreen::handle(const Event& event, const Pointer& pointer) {
    const bool used = stack().handle(event, pointer);
    if (!used || event.kind == Event::Kind::key_up) walk_keys_.handle(event);
    if (used) return;
    for (const Panels::KeyAction& row : Panels::KEYS) {
        if (row.key == newly_pressed(event)) guarded("[ACTION][ERR]", [&] { play().ask(row.action, row.number); });
    }
}

void PlayScreen::update(Tick now, Size size) {
    play().layout.screen = size;
    stack().update(now);
    if (!stack().may_walk()) walk_keys_.release();
    play().world.update(now, size, walk_keys_.direction());
    walk_keys_.frame_over();
}

void PlayScreen::draw(Canvas& canvas, const Pointer& pointer) {
    play().world.draw(canvas);
    stack().draw(canvas, pointer);
}

void PlayScreen::covered() {
    stack().let_go();
    walk_keys_.release();
}

} // namespace qm
