/*
 * Reads the quality and the switches from the settings; `phone`, `light_effects` and `opengl` stay
 * false, so the caller must set them afterwards.
 */
#include "world/sky/sky_profile.h"

#include "base/settings.h"

namespace qm {

SkyProfile SkyProfile::from_settings() {
    return {.weather_quality = real_setting("QM_WEATHER_QUALITY", 1, 0),
            .authored_aura = flag_setting("QM_AURA_AUTHORED_STYLE", true),
            .arcs_while_moving = flag_setting("QM_AURA_LIGHTNING_WHILE_MOVING", false),
            .log_townsmen_lights = flag_setting("QM_DEBUG_NIGHT_NPC_LIGHT", false)};
}

} // namespace qm
