#include "client/play_screen.h"

#include <vector>

#include "app/client_context.h"
#include "base/log.h"
#include "panels/books/codex.h"
#include "panels/books/leaderboard.h"
#include "panels/chat/box.h"
#include "panels/company/friend_question.h"
#include "panels/company/friends.h"
#include "panels/company/invitation.h"
#include "panels/company/online_list.h"
#include "panels/company/party_menu.h"
#include "panels/hud/advice.h"
#include "panels/hud/aiming.h"
#include "panels/hud/banner.h"
#include "panels/hud/bottom_bar.h"
#include "panels/hud/minimap.h"
#include "panels/hud/quest_tracker.h"
#include "panels/hud/status_message.h"
#include "panels/menu/first_run_sheet.h"
#include "panels/menu/main_menu.h"
#include "panels/professions/crafting.h"
#include "panels/professions/gathering.h"
#include "panels/touch/touch_controls.h"
#include "panels/touch/touch_meanings.h"
#include "panels/town/barber.h"
#include "panels/town/dialogue.h"
#include "panels/town/inn_night.h"
#include "panels/town/premium_shop.h"
#include "panels/town/quest_menu.h"
#include "panels/town/shop.h"
#include "play/actions.h"
#include "play/panel_stack.h"
#include "play/play.h"
#include "ui/presses.h"
#include "world/world.h"

namespace qm {

// clang-format off
struct PlayScreen::Panels {
    Panels(PlayScreen& owner, ClientContext& context, World& world, const Surroundings& around, std::function<void()> leave_game)
        : screen(owner),
          play(context, world, around, [this](Action action, int number) { return ask(action, number); }),
          leave(std::move(leave_game)) {}

    PlayScreen& screen;
    Play play;
    const std::function<void()> leave;

    Advice        advice{play};
    Aiming        aiming{play};
    Banner        banner{play};
    BottomBar     bar{play};
    Barber        barber{play};
    ChatBox       chat{play};
    MonsterCodex  codex{play};
    CraftingMenu  crafting{play};
    Dialogue      dialogue{play};
    FirstRunSheet first_run{play};
    FriendQuestion friend_question{play};
    FriendsUI     friends{play};
    Gatherer      gatherer{play};
    InnNight      inn_night{play};
    Invitation    invitation{play};
    Leaderboards  leaderboard{play};
    MainMenu      menu{play, leave};
    Minimap       minimap{play};
    OnlineList    online_list{play};
    PartyMenu     party_menu{play};
    PremiumShopMenu premium_shop{play};
    QuestMenu     quest_menu{play};
    QuestTracker  quest_tracker{play};
    Shop          shop{play};
    StatusMessage status_message{play};
    TouchControls touch{play, {[this] { return situation(); },
                               [this](TouchButton button, bool repeated) { press(button, repeated); },
                               [this](const Rect& wanted) { chat.resize(wanted); }}};

    PanelStack stack{
        // The order of input: the first one that uses an event has it.
        {
            &first_run,
            &touch.row(),
            &friend_question,
            &invitation,
            &chat,
            &inn_night,
            &menu,
            &crafting,
            &codex,
            &leaderboard,
            &friends,
            &minimap,
            &premium_shop,
            &dialogue,
            &bar,
            &aiming,
            &barber,
            &shop,
            &quest_menu,
            &party_menu,
            &online_list,
            &gatherer,
            &advice,
        },
        // The order of drawing: each one covers those before it.
        {
            &aiming,
            &party_menu,
            &minimap,
            &quest_tracker,
            &online_list,
            &friends,
            &quest_menu,
            &dialogue,
            &leaderboard,
            &codex,
            &shop,
            &barber,
            &premium_shop,
            &first_run,
            &bar,
            &touch.row(),
            &crafting,
            &menu,
            &touch,
            &chat,
            &friend_question,
            &invitation,
            &banner,
            &status_message,
            &inn_night,
        },
    };
    MapId met_on;
    // What goes on over a fight.
    PanelStack over_fight{{}, {&touch, &banner}};

    // What a key asks for when no panel has used it. Walking isn't among it: that counts how long a key is held.
    struct KeyAction {
        Key key;
        Action action;
        int number; // for the actions that come with one
    };
    static constexpr KeyAction KEYS[] = {
        {Key::space,        Action::interact},
        {Key::enter,        Action::interact},
        {Key::keypad_enter, Action::interact},
        {Key('e'),          Action::interact},
        {Key::escape,       Action::menu},
        {Key('x'),          Action::menu},
        {Key('m'),          Action::minimap},
        {Key('q'),          Action::quest_tracker},
        {Key('o'),          Action::online_list},
        {Key('1'),          Action::quick_item, 0},
        {Key('2'),          Action::quick_item, 1},
        {Key('3'),          Action::quick_item, 2},
        {Key('4'),          Action::quick_spell, 0},
        {Key('5'),          Action::quick_spell, 1},
        {Key('6'),          Action::quick_spell, 2},
        {Key('f'),          Action::friends},
        {Key('k'),          Action::premium_shop},
        {Key('l'),          Action::leaderboard},
        {Key('b'),          Action::codex},
        {Key('t'),          Action::chat},
        {Key::tab,          Action::chat_tab},
        {Key::page_up,      Action::chat_page_up},
        {Key::page_down,    Action::chat_page_down},
        {Key::home,         Action::chat_oldest},
        {Key::end,          Action::chat_newest},
    };

    // What opens when a townsman is spoken to. Whose role has no row says his line.
    struct Role {
        std::string_view name;
        void (*open)(Panels& panels, const SpokenLine& line);
    };
    static void open_shop(Panels& p, const SpokenLine& line) { p.shop.open(*line.speaker); }
    const std::vector<Role> roles{
        {"shopkeeper",  open_shop},
        {"weapon_shop", open_shop},
        {"armor_shop",  open_shop},
        {"blacksmith",  open_shop},
        {"artisan",     open_shop},
        {"barber",      [](Panels& p, const SpokenLine&) { p.barber.open(); }},
        {"questgiver",  [](Panels& p, const SpokenLine& line) { p.quest_menu.open(line.name); }},
        {"innkeeper",   [](Panels& p, const SpokenLine& line) { p.dialogue.offer_a_bed(*line.speaker); }},
        {"premium_shop", [](Panels& p, const SpokenLine& line) { p.premium_shop.open(line.name); }},
    };

    void carry_out(Action action, int number) {
        switch (action) {
            case Action::interact:    return interact();
            case Action::menu:        return menu.open();
            case Action::minimap:     return minimap.toggle();
            case Action::quest_tracker: return quest_tracker.toggle();
            case Action::online_list: return toggle(online_list, friends);
            case Action::quick_item:  return bar.use_quick_item(number);
            case Action::aim_spell:   return bar.arm_quick_spell(number, Play::AimBy::pointer);
            case Action::quick_spell: return bar.arm_quick_spell(number, Play::AimBy::keys);
            case Action::friends:     return toggle(friends, online_list);
            case Action::premium_shop: return premium_shop.open();
            case Action::leaderboard: return leaderboard.open();
            case Action::codex:       return codex.open();
            case Action::crafting:    return crafting.open(SKILLS.at(std::size_t(number)));

            case Action::chat:           return write();
            case Action::chat_tab:       return chat.next_tab();
            case Action::chat_page_up:   return chat.scroll(ChatBox::Scroll::page_up);
            case Action::chat_page_down: return chat.scroll(ChatBox::Scroll::page_down);
            case Action::chat_oldest:    return chat.scroll(ChatBox::Scroll::oldest);
            case Action::chat_newest:    return chat.scroll(ChatBox::Scroll::newest);
        }
    }
    // clang-format on

    // Both lists take the same place, and on a phone the chat lies there too.
    void toggle(auto& list, Panel& other) {
        stack.make_way(other);
        if (play.mobile) stack.make_way(chat);
        list.toggle();
    }
    void write() {
        if (play.mobile) {
            stack.make_way(online_list);
            stack.make_way(friends);
        }
        chat.start_typing();
    }

    bool ask(Action action, int number) {
        if (stack.strongest_grip() >= Grip::modal) return false;
        carry_out(action, number);
        return true;
    }

    void ask_for_key(Key key) {
        for (const KeyAction& row : KEYS) {
            if (row.key == key) guarded("[ACTION][ERR]", [&] { ask(row.action, row.number); });
        }
    }

    TouchControls::Situation situation() const {
        const bool fights = screen.fight_.is_shown() || play.net.in_fight();
        return {.hidden = !fights && first_run.grip() != Grip::closed,
                .menu_open = menu.grip() != Grip::closed,
                .in_combat = fights,
                .navigates = fights || !stack.may_walk(),
                .row_rests = stack.strongest_grip() == Grip::modal && !open_book()};
    }

    // The book that is open, by its button in the utility row.
    std::optional<TouchButton> open_book() const {
        if (leaderboard.grip() != Grip::closed) return TouchButton::leaderboard;
        if (codex.grip() != Grip::closed) return TouchButton::codex;
        return std::nullopt;
    }

    void press(TouchButton button, bool repeated = false) {
        const TouchPlace place = screen.fight_.is_shown()      ? TouchPlace::fight
                                 : menu.grip() != Grip::closed ? TouchPlace::menu
                                                               : TouchPlace::elsewhere;
        if (button == TouchButton::interact && premium_shop.grip() != Grip::closed) return; // Return would close it
        const TouchMeaning meaning = meaning_of(button, place);
        if (meaning.only_its_action) {
            // A book makes way for whatever else the row opens, and its own button closes it.
            const std::optional<TouchButton> book = button >= TouchButton::chat ? open_book() : std::nullopt;
            if (book || stack.strongest_grip() == Grip::typing) stack.back();
            if (book != button) ask_for_key(meaning.key);
            return log_row_button(button);
        }
        stand_in(meaning.key, repeated);
    }

    // For what was pressed in its place.
    void stand_in(Key key, bool repeated = false) {
        for (const Event::Kind kind : {Event::Kind::key_down, Event::Kind::key_up}) {
            screen.hand_out({.kind = kind, .key = key, .repeated = repeated},
                            {.viewport = play.context.window.viewport()});
        }
    }

    // Whether Space and Enter would do nothing now, not even for a line that has just gone. Who is invited by somebody
    // right before him needn't invite him in turn.
    bool keys_are_free() const {
        return !screen.fight_.is_shown() && stack.strongest_grip() < Grip::modal && !play.aim() &&
               dialogue.grip() == Grip::closed && play.world.faces_nothing(invitation.question());
    }

    void log_row_button(TouchButton button) const {
        const auto state = [](const Panel& panel) { return panel.grip() == Grip::closed ? "CLOSED" : "OPEN"; };
        if (button == TouchButton::online) log_line("[ONLINE] panel {} (mobile)", state(online_list));
        if (button == TouchButton::leaderboard) log_line("[LEADERBOARD] panel {} (mobile)", state(leaderboard));
        if (button == TouchButton::codex) log_line("[CODEX] panel {} (mobile)", state(codex));
        if (button == TouchButton::shop) log_line("[PREMIUM] shop opened (mobile)");
    }

    // A key that closed the recap again and again speaks to nobody who happens to stand there.
    void interact() {
        if (screen.on_map_.refuses()) return;
        const Meeting met = play.world.interact();
        if (const auto* line = std::get_if<SpokenLine>(&met)) speak_to(*line);
        if (const auto* node = std::get_if<FacedNode>(&met)) gatherer.use(*node);
        if (const auto* other = std::get_if<PlayerPtr>(&met)) party_menu.open(**other);
        if (std::holds_alternative<std::monostate>(met)) gatherer.use_nothing();
    }

    // Whoever is taken to another map has left the townsman or the anvil that opened these.
    void leave_townsmen() {
        if (play.world.map().id() == met_on) return;
        met_on = play.world.map().id();
        for (Panel* panel : std::initializer_list<Panel*>{&shop, &barber, &quest_menu, &crafting})
            stack.make_way(*panel);
    }

    void speak_to(const SpokenLine& line) {
        dialogue.close();
        for (const Role& role : roles) {
            if (role.name == line.role) return role.open(*this, line);
        }
        dialogue.say(*line.speaker, line.text);
    }
};

PlayScreen::PlayScreen(ClientContext& context, World& world, const Surroundings& around, std::function<void()> leave,
                       std::function<void()> fights)
    : panels_(std::make_unique<Panels>(*this, context, world, around, std::move(leave))),
      fight_(play(), [this, fights] {
          close_panels();
          fights();
      }) {}

PlayScreen::~PlayScreen() = default;

Play& PlayScreen::play() const { return panels_->play; }
PanelStack& PlayScreen::stack() const { return panels_->stack; }

void PlayScreen::handle(const Event& event, const Pointer& pointer) {
    if (lets_all_go(event)) panels_->touch.lift_all();
    // A phone's Back button may come as Escape, which alone would pass a panel by that lets him walk.
    if (play().mobile && newly_pressed(event) == Key::escape && has_step_back()) {
        return panels_->press(TouchButton::back);
    }
    // Where Space and Enter have had nothing to do for a moment, they say yes to whoever asks. Before that they may be
    // meant for a townsman who has just walked off, or to whom the player is still on his way.
    if (confirms(newly_pressed(event)) && !keys_in_use_.lasts() && panels_->keys_are_free()) {
        return panels_->stand_in(Key('y'));
    }
    hand_out(event, pointer);
}

bool PlayScreen::use_finger(const Event& event, const Viewport& viewport) {
    return panels_->touch.use_finger(event, viewport);
}

bool PlayScreen::has_step_back() const { return fight_.is_shown() || stack().strongest_grip() > Grip::fixture; }

void PlayScreen::hand_out(const Event& event, const Pointer& pointer) {
    // Whoever taps through a fight and its recap goes on tapping on the map.
    if (fight_.is_shown() && keys_in_use_.is_hammered(event)) on_map_.refuses(event);
    keys_in_use_.refuses(event);
    fight_.handle(event);
    if (fight_.is_shown()) return;
    const bool used = stack().handle(event, pointer);
    if (!used || event.kind == Event::Kind::key_up) walk_keys_.handle(event);
    if (used) return;
    panels_->ask_for_key(newly_pressed(event));
    if (event.kind == Event::Kind::quick_slot) {
        const Action action = event.of_spells ? Action::quick_spell : Action::quick_item;
        guarded("[ACTION][ERR]", [&] { play().ask(action, event.button); });
    }
}

void PlayScreen::update(Tick now, Size size) {
    play().layout.screen = size;
    on_map_.update(now);
    keys_in_use_.update(now);
    if (fight_.is_shown()) {
        on_map_.begin();
        fight_.update(now, size);
        return panels_->over_fight.update(now);
    }
    panels_->bar.hide(panels_->first_run.grip() != Grip::closed);
    play().layout.modal = stack().strongest_grip() >= Grip::modal;
    panels_->leave_townsmen();
    stack().update(now);
    walk_keys_.set_axis(panels_->touch.axis());
    if (!stack().may_walk()) walk_keys_.release();
    play().world.set_attention(play().player().class_selecting ? Attention::served : stack().attention());
    play().world.update(now, size, walk_keys_.direction());
    walk_keys_.frame_over();
    if (!panels_->keys_are_free()) keys_in_use_.begin();
}

void PlayScreen::draw(Canvas& canvas, const Pointer& pointer) {
    if (fight_.is_shown()) {
        fight_.draw(canvas, pointer);
        return panels_->over_fight.draw(canvas, pointer);
    }
    play().world.draw(canvas);
    stack().draw(canvas, pointer);
}

void PlayScreen::close_panels() {
    play().drop_spell();
    stack().make_way();
    let_go();
}

void PlayScreen::let_go() {
    on_map_.begin();
    stack().let_go();
    panels_->touch.lift_all();
    walk_keys_.release();
}

} // namespace qm
