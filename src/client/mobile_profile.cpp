#include "client/mobile_profile.h"

#include "base/log.h"
#include "base/text.h"

namespace qm {

WorldParts parts_for_play(const ClientContext& context) {
    WorldParts parts = context.world;
    parts.sky.phone = context.settings.mobile;
    parts.sky.light_effects = context.settings.light_effects;
    parts.sky.opengl = context.window.uses_opengl();
    return parts;
}

void begin_mobile_play(ClientContext& context) {
    const Player& me = *context.net.roster().local();
    const std::string& aura_name = context.settings.aura_name;
    if (!aura_name.empty() && equal_ignoring_case(aura_name, trim(me.name)) && !me.look.aura_enabled) {
        context.net.change_character([](Player& player) { player.look.aura_enabled = true; });
        log_line("[MOBILE][AURA] force-enabled for {}", me.name);
    }
    log_line("[MOBILE][WORLD] profile applied (fx_lite={}, weather_off=false, aura_off=false)",
             context.settings.light_effects);
    context.net.send({{"type", "weather_state_request"}});
    log_line("[MOBILE][WEATHER] requested authoritative weather_state");
}

} // namespace qm
