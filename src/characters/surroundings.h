// What a character may ask of the program that it lives in. All of it may be absent, as on the server and in tests.
#pragma once

#include "base/json.h"
#include "base/random.h"
#include "characters/gear.h"

namespace qm {

class Player;

// Knows which items can be drawn on a character.
class PaperDoll {
public:
    virtual ~PaperDoll() = default;
    virtual bool has_art(const Player& wearer, const Item& item, GearSlot slot) const = 0;
};

// Takes the packets that a character sends. Sending returns at once.
class CharacterLink {
public:
    virtual ~CharacterLink() = default;
    // Whether the person at this screen plays the character; the others are mirrors, and don't speak for themselves.
    virtual bool is_local(const Player& player) const = 0;
    virtual void send(json::object packet) = 0;
    // A level was reached: to be shown, and told to the others when the character is the local one. While a fight is
    // on, it waits for its end. The packet's "map" is what the player has; a link that knows the world writes the
    // world's own name for it.
    virtual void celebrate_level_up(Player& player, json::object packet) = 0;
};

struct Surroundings {
    Random& random;
    const PaperDoll* paper_doll = nullptr;
    CharacterLink* link = nullptr;
};

} // namespace qm
