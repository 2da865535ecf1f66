#include <cstdio>
#include <string_view>

#include "base/log.h"
#include "base/log_writer.h"
#include "base/package.h"
#include "base/settings.h"
#include "client/crash_log.h"
#include "client/frame_loop.h"
#include "client/login_loop.h"
#include "engine/load_image.h"
#include "rules/skilltree_catalog.h"

namespace {

using namespace qm;

void run_client() {
    const Tick begin = tick_now();
    std::vector<std::string> shipped = adopt_settings(shipped_settings());
    ClientSettings settings = ClientSettings::from_environment();
    settings.shipped = std::move(shipped);
    ClientContext context(settings, settings.sound ? Loudspeakers(mixer_opener()) : Loudspeakers());
    load_skilltree_catalog(); // now that the data are surely there: what it finds counts until the end
    guarded("[INIT][WARN] no icon:",
            [&] { context.window.set_icon(load_image(context.assets, "tiles/menu/QMIcon.png")); });

    FrameLoop loop(context);
    loop.start(login_loop(context));
    const auto show_frame = [&] {
        loop.frame(context.window.events());
        if (loop.is_seen()) context.window.present();
        loop.pace();
    };
    show_frame();
    log_line("[INIT] version {}, {}, ready after {} ms", context.network.version,
             context.window.uses_opengl() ? "OpenGL" : "software", (tick_now() - begin) / 1ms);
    while (loop.goes_on()) show_frame();
}

} // namespace

int main(int count, char** words) {
    if (count > 1 && std::string_view(words[1]) == "--help") {
        std::fputs(settings_help().c_str(), stdout);
        return 0;
    }
    return run_with_log([] { return run_logging_crashes(run_client, "error.log"); });
}
