#pragma once

#include <deque>
#include <string>

#include "app/client_context.h"

namespace qm {

// What people and the server said last, at the lower left. A line is gone after a while.
class ChatLines {
public:
    explicit ChatLines(ClientContext& context) : context_(context) {}

    void update(Tick now);
    void draw(Canvas& canvas) const;

private:
    struct Line {
        std::string text;
        Tick heard;
    };

    ClientContext& context_;
    std::deque<Line> lines_;
};

} // namespace qm
