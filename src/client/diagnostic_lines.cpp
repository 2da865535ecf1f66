#include "client/diagnostic_lines.h"

#include <fmt/format.h>

#include <algorithm>

#include "app/client_context.h"
#include "base/environment.h"
#include "base/package.h"
#include "base/settings.h"
#include "base/text.h"

namespace qm {
namespace {

using Lines = std::vector<std::string>;

constexpr std::size_t LONGEST_LINE = 120;

void add_system(Lines& lines, const System& system) {
    if (system.kind() != System::Kind::windows) {
        lines.push_back(fmt::format("platform={}", system.name()));
    } else if (const auto version = system.version()) {
        lines.push_back(fmt::format("win build={} ver={}.{}", version->build, version->first, version->second));
    } else {
        lines.push_back("win build=?");
    }
    std::error_code unknown;
    const fs::path program = system.program_file();
    lines.push_back("cwd=" + fs::current_path(unknown).string());
    lines.push_back("exe=" + program.string());
    lines.push_back("package=" + (read_package(program) ? program.string() : "<none>"));
}

void add_pack(Lines& lines, const ClientContext& context) {
    const AssetPack* pack = context.assets.pack();
    const fs::path file = pack ? pack->file() : program_folders().back() / "assets.pak";
    std::error_code unknown;
    lines.push_back(fmt::format("pak={} exists={}", file.string(), fs::exists(file, unknown)));
    lines.push_back(pack ? fmt::format("pack=ok entries={}", pack->list().size())
                         : "pack=ERR " + describe(context.assets.why_no_pack()));
    lines.push_back("QMPAK_TMP_DIR=" + text_setting("QMPAK_TMP_DIR", "<unset>"));
    const bool is_players =
        environment_variable("QMPAK_SECRET") && std::ranges::count(context.settings.shipped, "QMPAK_SECRET") == 0;
    lines.push_back(is_players ? "QMPAK_SECRET=override" : "QMPAK_SECRET=default");
}

void add_display(Lines& lines, const ClientContext& context, Size size, double frames_per_second) {
    const Window& window = context.window;
    const int limit = context.settings.frame_limit;
    lines.push_back(fmt::format("display=({}, {}) driver={}", size.w, size.h, window.video_driver()));
    lines.push_back(fmt::format("gl_active={}", window.uses_opengl()));
    lines.push_back("fps_limit=" + (limit > 0 ? std::to_string(limit) : "uncapped"));
    lines.push_back(context.settings.window.vsync ? "gl_vsync=on" : "gl_vsync=off");
    lines.push_back(fmt::format("fps={:.1f}", frames_per_second));
    if (!window.uses_opengl()) return;
    for (std::string& line : split(window.figures(), '\n')) lines.push_back(std::move(line));
}

std::string last_asset_error(const ClientContext& context) {
    const auto& failure = context.assets.last_failure();
    if (!failure) return "asset_err=<none>";
    const std::chrono::duration<double> age = wall_now() - failure->when;
    return fmt::format("asset_err=image-bytesio {} {} age={:.1f}s", failure->path, failure->error, age.count());
}

} // namespace

std::vector<std::string> diagnostic_lines(ClientContext& context, double frames_per_second) {
    Lines lines{"DIAG OVERLAY (F10 toggle)"};
    add_system(lines, *context.settings.system);
    add_pack(lines, context);
    add_display(lines, context, context.window.canvas().size(), frames_per_second);
    lines.push_back(last_asset_error(context));
    for (std::string& line : lines) {
        line = escape_control(repair_utf8(line, "?"));
        if (first_characters(line, LONGEST_LINE).size() == line.size()) continue;
        line = std::string(first_characters(line, LONGEST_LINE - 3)) + "...";
    }
    return lines;
}

} // namespace qm
