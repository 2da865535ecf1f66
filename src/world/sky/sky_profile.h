#pragma once

namespace qm {

// How much of the sky and of what glitters is shown on this machine.
struct SkyProfile {
    bool phone = false;         // fewer clouds, flakes and fireflies, and rain or snow in place of a clear sky
    bool light_effects = false; // neither clouds nor fireflies
    bool opengl = false;        // less rain and snow than software draws

    double weather_quality = 1;
    bool authored_aura = true; // as its painter made it; else smaller, fainter and pulsing
    bool arcs_while_moving = false;
    bool log_townsmen_lights = false;

    // All but the first three, which are for whoever knows the machine.
    static SkyProfile from_settings();
};

} // namespace qm
