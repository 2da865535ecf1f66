#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "app/typefaces.h"
#include "base/clock.h"
#include "characters/player.h"
#include "characters/surroundings.h"
#include "play/icons.h"
#include "play/layout.h"

namespace qm {

struct ClientContext;
class NetworkClient;
class World;
enum class Action : int;

// All that a panel is given, from login to logout.
class Play {
public:
    using Asker = std::function<bool(Action action, int number)>;
    // Somebody has to be logged in.
    Play(ClientContext& client, World& shown, const Surroundings& surroundings, Asker asker);

    ClientContext& context;
    NetworkClient& net;
    const Typefaces& type;
    World& world;
    // What levelling and dressing need, and the chance of all that a panel rolls.
    const Surroundings around;
    // Played with fingers, and how much larger than usual that makes what they press.
    const bool mobile;
    const double ui_scale;
    Icons icons;
    Layout layout;

    // The local player. He is changed only within `net.change_character`.
    const Player& player() const { return *player_; }
    Tick now() const;
    void sound(std::string_view stem) const;
    // For a panel's step back. A fight that begins closes all panels, and has a sound of its own.
    void sound_of_closing() const;
    // Asks for an action, which is carried out before this returns, unless a modal panel is open: such a one closes
    // itself first. Says whether it was carried out.
    bool ask(Action action, int number = 0) const { return asker_(action, number); }

    // --- The short notice at the top of the screen. A new one takes the place of the old. ---

    struct Status {
        std::string text;
        Tick since;
    };
    void show_party_message(std::string text) { status_ = {std::move(text), now()}; }
    const Status& status() const { return status_; }

    // --- Spells outside a fight. These tell the player what came of them. ---

    enum class AimBy { pointer, keys };
    struct Aim {
        std::string spell;
        AimBy by;
    };
    // The spell that waits for its target.
    const std::optional<Aim>& aim() const { return aim_; }
    // What is for the whole party is cast at once. False when the player can't cast the spell here and now.
    bool prepare_spell(const std::string& spell, AimBy by = AimBy::pointer);
    void drop_spell() { aim_.reset(); }
    // Casts the aimed spell on himself or another member of his party. False when he lacks the mana, or may not.
    bool cast_aimed_spell(std::string_view target_id);

private:
    const PlayerPtr player_;
    const Asker asker_;
    Status status_;
    std::optional<Aim> aim_;
};

} // namespace qm
