#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "app/client_context.h"

namespace qm {

// F10, for the staff: what the client runs on, over whatever is on the screen. Each press also writes that into
// diag.log and keeps the frame as diag_frame.png, with a flash by which one knows that it is this frame.
class Diagnostics {
public:
    explicit Diagnostics(ClientContext& context) : context_(context) {}

    void toggle(double frames_per_second);
    // To be called after all screens have drawn.
    void draw(Canvas& canvas, double frames_per_second);

private:
    bool is_allowed() const;
    fs::path file(std::string_view name) const;
    void write(std::string_view message) const;
    void draw_lines(Canvas& canvas) const;
    void capture(Canvas& canvas) const;

    ClientContext& context_;
    bool shown_ = false, wants_capture_ = false;
    std::vector<std::string> lines_; // they ask the disk, so they are kept for a while
    Tick lines_until_{}, flash_until_{};
};

} // namespace qm
