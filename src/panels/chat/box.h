#pragma once

#include "panels/chat/colours.h"
#include "panels/chat/history.h"
#include "panels/chat/input_line.h"
#include "panels/chat/message_view.h"
#include "panels/chat/placement.h"
#include "panels/chat/toasts.h"
#include "play/panel.h"

namespace qm {

// The chat. It is hidden, shown, or typed into; while nobody uses it, it hides again and shows new lines as toasts. It
// is a front: its parts know what was said and how it looks, and it passes on what the player does.
class ChatBox final : public Panel {
public:
    explicit ChatBox(Play& play);

    void start_typing();
    void next_tab();
    enum class Scroll { page_up, page_down, oldest, newest };
    void scroll(Scroll where);
    void resize(const Rect& wanted);

    Grip grip() const override;
    bool handle(const Event& event, const Pointer& pointer) override;
    void update(Tick now) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    void back() override;
    std::optional<Rect> text_field() const override;

private:
    const Rect& rect() const { return placement_.rect(); }
    bool takes_presses() const;
    void show();
    void hide();
    void add_message(ChatMessage message, Tick heard);
    void submit();

    bool handle_key(const Event& event);
    bool press(const Pointer& pointer);
    bool move(const Pointer& pointer);
    void turn_wheel(const Event& event);
    void copy(const Pointer& pointer);

    void lay_out_tabs();
    void draw_tab(Canvas& canvas, ChatTab tab) const;
    void draw_grip(Canvas& canvas) const;

    const Font& font_;
    ChatHistory history_;
    ChatPlacement placement_;
    MessageView view_;
    InputLine input_;
    ChatColours colours_;
    Toasts toasts_;
    ClickAreas<ChatTab> tabs_;

    bool shown_ = false;
    bool pressed_ = false; // the left button went down on the chat, and is still held
    Tick last_interaction_;
};

} // namespace qm
