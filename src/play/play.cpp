#include "play/play.h"

#include "app/client_context.h"
#include "base/log.h"
#include "characters/actions.h"
#include "rules/field_spells.h"

namespace qm {
namespace {

// A screen with more pixels has smaller ones.
double boosted_ui_scale(const ClientContext& client) {
    const Size window = client.window.size();
    const Viewport viewport = client.window.viewport();
    const double boost =
        std::max(std::min(window.w / 1280.0, window.h / 768.0), std::min(viewport.scale_x(), viewport.scale_y()));
    return std::clamp(client.settings.touch_ui_scale * std::clamp(boost, 1.0, 1.8), 0.85, 2.2);
}

} // namespace

Play::Play(ClientContext& client, World& shown, const Surroundings& surroundings, Asker asker)
    : context(client),
      net(client.net),
      type(client.type),
      world(shown),
      around(surroundings),
      mobile(client.settings.mobile),
      ui_scale(boosted_ui_scale(client)),
      icons(client.assets),
      // A notice hides no more than their heads. On a phone the thumbs need that room more.
      layout{.screen = client.window.canvas().size(), .top = client.settings.mobile ? 8 : 20},
      player_(client.net.roster().local()),
      asker_(std::move(asker)) {}

Tick Play::now() const { return context.clock.tick(); }

void Play::sound(std::string_view stem) const { context.audio.play_sfx(stem); }

void Play::sound_of_closing() const {
    if (!net.in_fight()) sound("menu_cancel");
}

bool Play::prepare_spell(const std::string& spell, AimBy by) {
    const std::string fault = player_->in_combat ? std::string(NOT_IN_COMBAT) : fault_in_field_spell(*player_, spell);
    if (!fault.empty()) {
        show_party_message(fault);
        return false;
    }
    sound("menu_confirm");
    aim_ = {spell, by};
    if (is_for_all(*known_spell(*player_, spell))) return cast_aimed_spell(player_->id);
    show_party_message(fmt::format("Click a target to cast {}.{}", spell,
                                   by == AimBy::keys ? " Left and Right choose one, too, and Enter casts it." : ""));
    return true;
}

bool Play::cast_aimed_spell(std::string_view target_id) {
    if (!aim_) return false;
    const std::string spell = std::exchange(aim_, std::nullopt)->spell;
    const std::string fault = player_->in_combat ? std::string(NOT_IN_COMBAT) : fault_in_field_cast(*player_, spell);
    // Left as it is, the text takes the request to click off the screen.
    FieldCast outcome{.cast = fault.empty(), .text = fault};
    const bool has_friends = net.party().members().size() > 1;
    if (outcome.cast && target_id == player_->id && !(has_friends && is_for_all(*known_spell(*player_, spell)))) {
        const bool worked = guarded("[SPELL][ERR]", [&] {
            net.change_character([&](Player& me) { outcome = cast_field_spell(me, spell, me, around.random); });
        });
        if (!worked) outcome = {false, "Spell failed."};
    } else if (outcome.cast) {
        // Other characters change, so it is the server's to do. Its answer says how it went.
        net.send({{"type", "field_spell"}, {"target_id", target_id}, {"spell_name", spell}});
    }
    show_party_message(std::move(outcome.text));
    return outcome.cast;
}

} // namespace qm
