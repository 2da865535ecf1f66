#include "client/diagnostics.h"

#include <fmt/chrono.h>

#include <algorithm>
#include <fstream>

#include "base/log.h"
#include "base/package.h"
#include "client/diagnostic_lines.h"

namespace qm {
namespace {

constexpr auto FLASH_TIME = 2s, LINES_TIME = 1s;

} // namespace

bool Diagnostics::is_allowed() const {
    const PlayerPtr me = context_.net.logged_in() ? context_.net.roster().local() : nullptr;
    return me && (me->staff.is_gm || me->staff.is_mod);
}

fs::path Diagnostics::file(std::string_view name) const {
    const fs::path program = context_.settings.system->program_file();
    std::error_code unknown;
    return (read_package(program) ? program.parent_path() : fs::current_path(unknown)) / name;
}

void Diagnostics::write(std::string_view message) const {
    const std::tm time = fmt::localtime(std::chrono::system_clock::to_time_t(context_.clock.wall()));
    std::ofstream(file("diag.log"), std::ios::app) << fmt::format("[{:%Y-%m-%d %H:%M:%S}] {}\n", time, message);
}

void Diagnostics::toggle(double frames_per_second) {
    if (!is_allowed()) return;
    shown_ = !shown_;
    const char* state = shown_ ? "ON" : "OFF";
    log_line("[DIAG] overlay {}", state);
    write(fmt::format("F10 toggle -> {}", state));

    write("DIAG SNAPSHOT BEGIN");
    for (const std::string& line : diagnostic_lines(context_, frames_per_second)) write(line);
    write("DIAG SNAPSHOT END");

    wants_capture_ = true;
    flash_until_ = context_.clock.tick() + FLASH_TIME;
    write("DIAG capture requested + flash 2s");
}

void Diagnostics::draw(Canvas& canvas, double frames_per_second) {
    if (!is_allowed()) {
        shown_ = wants_capture_ = false; // whoever logs in next may be anybody
        return;
    }
    const Tick now = context_.clock.tick();
    if (now <= flash_until_) {
        canvas.fill(canvas.area(), {255, 0, 255, 120});
        canvas.text(context_.fonts.get(32), "DIAG FLASH", {12, 12}, WHITE);
    }
    if (shown_ && now >= lines_until_) {
        lines_ = diagnostic_lines(context_, frames_per_second);
        lines_until_ = now + LINES_TIME;
    }
    if (shown_) draw_lines(canvas);
    if (std::exchange(wants_capture_, false)) capture(canvas);
}

void Diagnostics::draw_lines(Canvas& canvas) const {
    const Font& font = context_.type.small;
    const int step = font.height() + 2;
    int widest = 0;
    for (const std::string& line : lines_) widest = std::max(widest, font.width(line));
    canvas.fill({8, 36, widest + 16, static_cast<int>(lines_.size()) * step + 16}, {0, 0, 0, 180});
    Point at{16, 44};
    for (const std::string& line : lines_) {
        canvas.text(font, line, at, {230, 230, 230});
        at.y += step;
    }
}

void Diagnostics::capture(Canvas& canvas) const {
    const fs::path picture = file("diag_frame.png");
    try {
        write_atomically(picture, encode_png(canvas.read()));
        write("DIAG CAPTURE saved -> " + picture.string());
    } catch (const std::system_error& error) {
        write(fmt::format("DIAG CAPTURE ERR IoError: {}", error.what()));
    } catch (const ImageError& error) {
        write(fmt::format("DIAG CAPTURE ERR ImageError: {}", error.what()));
    }
}

} // namespace qm
