#pragma once

#include <optional>
#include <string>

#include "battle/fight_end.h"
#include "world/map_state.h"
#include "world/monsters/attention.h"
#include "world/monsters/bosses.h"
#include "world/monsters/map_monsters.h"

namespace qm {

class NetworkClient;

// How the local player comes to a fight: a monster of the map catches him, or he steps onto a boss. All of them leave
// him alone where he has logged in, until he goes on. Only a leader, or who is alone, meets any; a follower sees the
// same monsters run after his leader, and fights when he does.
class Encounters {
public:
    // Asks the server which bosses are away. `map_shown` comes before everything else.
    Encounters(NetworkClient& net, SheetStore& sheets, const Collision& ground);

    void map_shown(const MapState& map);
    void update(const Player& player, Milliseconds passed, Tick now);
    // The local player has come to this tile on foot.
    void step_on(Tile tile);
    Attention attention = Attention::free;

    void bosses_told(const json::object& cooldowns);
    void fight_began();
    void fight_won();
    void fight_ended(FightEnd how);

    const MonsterCatalog& catalog() const { return catalog_; }
    std::span<const MapMonster> monsters() const { return monsters_.all(); }
    // The bosses who stand on the map now.
    std::vector<const Boss*> bosses() const;

private:
    std::int64_t wall_ms() const;
    bool may_meet() const;
    bool friends_read() const;
    void meet(const MapMonster& monster, Tick now);
    void meet_boss(Tile tile);
    bool start_fight(const std::vector<Monster>& enemies);
    void send_boss_away();
    void forget_foe();

    NetworkClient& net_;
    Random& random_;
    const MonsterCatalog catalog_;
    MapMonsters monsters_;
    Bosses bosses_;
    const MapState* map_ = nullptr; // that is shown

    bool knows_bosses_ = false;   // the server has said which are away
    bool just_came_ = false;      // the player came to this map, and may stand on a boss
    std::optional<Tile> woke_on_; // where the player has logged in, until he goes on
    std::string prey_;            // whom the monsters ran after in the last frame; nobody when the map is new
    std::optional<Tick> won_;     // when the player closed the recap of the last fight
    std::string fought_boss_;     // by his key, on the client that began the fight
};

} // namespace qm
