#pragma once

#include <deque>
#include <string>

#include "app/client_context.h"

namespace qm {

// What people and the server said last, at the lower left. A line is gone after a while.
class ChatLines {
public:
    explicit ChatLines(ClientContext& context);
    ~ChatLines();
    ChatLines(const ChatLines&) = delete;
    ChatLines& operator=(const ChatLines&) = delete;

    void update(Tick now);
    void draw(Canvas& canvas) const;

private:
    struct Line {
        std::string text;
        Tick heard;
    };
    void hear(const json::object& packet);

    ClientContext& context_;
    std::deque<Line> lines_;
};

} // namespace qm
