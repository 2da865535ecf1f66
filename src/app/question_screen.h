#pragma once

#include <string>

#include "app/client_context.h"

namespace qm {

// A question over whatever the screen shows, with two answers. True is the first one.
class QuestionScreen final : public Asking<bool> {
public:
    struct Wording {
        std::string title, question, yes, no, keys;
    };
    QuestionScreen(ClientContext& context, Wording wording)
        : Asking(context.io), context_(context), wording_(std::move(wording)) {}

    void handle(const Event& event, const Pointer& pointer) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;
    std::string question() const override { return wording_.question; }

private:
    ClientContext& context_;
    Wording wording_;
    Rect yes_, no_;
};

// What the player sees after a defeat. Any finger goes on, and any key but one that was pressed before.
class DeathScreen final : public Asking<bool> {
public:
    explicit DeathScreen(ClientContext& context) : Asking(context.io), context_(context) {}

    void handle(const Event& event, const Pointer& pointer) override;
    bool use_finger(const Event& event, const Viewport& viewport) override;
    void draw(Canvas& canvas, const Pointer& pointer) override;

private:
    ClientContext& context_;
};

} // namespace qm
