#pragma once

#include <memory>
#include <optional>
#include <string>
#include <variant>

#include "net/network_client.h"
#include "world/camera.h"
#include "world/collision.h"
#include "world/crowd.h"
#include "world/doors.h"
#include "world/draw/frame.h"
#include "world/latency_profile.h"
#include "world/local_steps.h"
#include "world/map_state.h"
#include "world/monsters/attention.h"
#include "world/node_states.h"
#include "world/remote_moves.h"
#include "world/sky/sky_profile.h"
#include "world/teleports.h"
#include "world/townspeople.h"
#include "world/work_traces.h"
#include "world/world_sounds.h"

namespace qm {

// What a world needs of the program around it. All of it outlives the world, so that the next one finds the maps and
// pictures ready.
struct WorldParts {
    const Assets& assets;
    MapShelf& maps;
    SheetStore& sheets;
    Wardrobe& wardrobe;
    WorldFrame& frame;
    NetworkClient& net;
    AudioManager* audio = nullptr;
    const json::object* options = nullptr; // the local player's
    SkyProfile sky = SkyProfile::from_settings();
    std::optional<std::uint64_t> sky_seed{}; // for the same flakes and flashes every time
};

// What the local player finds in front of him when he presses the key for it.
struct SpokenLine {
    std::string name, role; // who offers something has a role, and his panel opens in place of the line
    std::string text;
    const Townsman* speaker = nullptr; // lives as long as the world
};
struct TouchedDoor {
    bool open;
};
struct FacedNode {
    Place place;
    NodeCell node; // of one of the seven professions
};
using Meeting = std::variant<std::monostate, SpokenLine, TouchedDoor, FacedNode, PlayerPtr>;

// The map on the screen, with everybody on it. There are two kinds: the world that the local player walks through, and
// the town behind the login form, where people go about their day and nobody plays.
//
// It is a front: what it knows belongs to its parts, and it passes calls on to them.
class World final : public WorldEvents {
public:
    // The local player's world; he must be known to `parts.net`. When his map can't be had, he finds himself in the
    // starting town. Throws MapError or AssetError when that is missing too.
    explicit World(const WorldParts& parts);
    // The view of a place without a player.
    World(const WorldParts& parts, const Place& watched);
    ~World() override;

    // Once a frame, before `draw`. `screen` is the size of the canvas, `held` the way in which the local player wants
    // to go: nothing while a menu or the chat has the keys.
    void update(Tick now, Size screen, std::optional<Direction> held = std::nullopt);
    void draw(Canvas& canvas);

    // Speaks to the townsman whom the local player faces, or opens or closes the door before him. Of all else it only
    // says what is there. Where there is nothing, whoever stands on his own tile is meant.
    Meeting interact();
    // Whether the local player stands still, and there is nothing that `interact` could be meant for, except maybe this
    // player.
    bool faces_nothing(std::string_view but_for = {}) const;
    // Whether the door that the local player looks at from the next tile is open; nothing where there is none.
    std::optional<bool> faced_door() const;
    // The local player's figure swings his tool for so long, or until he is stopped.
    void start_work(const Gathering& work);
    void end_work();
    // The local player is drawn with this tint in place of his own, until it is taken away. Nothing of him changes.
    void try_tint(const std::optional<Appearance::Overlay>& tint);

    // What the local player is busy with, until it is set again.
    void set_attention(Attention attention);
    // The monsters and bosses; nullptr where nobody plays.
    const Encounters* encounters() const { return encounters_.get(); }

    const MapState& map() const { return map_; }
    const Crowd& crowd() const { return crowd_; }
    const Townspeople& people() const { return people_; }
    const Sky& sky() const { return *sky_; }
    const Collision& ground() const { return collision_; }
    // The square that a player's picture fills on a screen of this size. Nothing for one who isn't shown on this map.
    std::optional<Rect> on_screen(std::string_view player_id, Size screen) const;
    Overheads& overheads() { return overheads_; }
    NodeStates& nodes() { return nodes_; }
    WorkTraces& traces() { return traces_; }

    void walk(const PlayerPtr& player, const WalkedStep& step) override;
    void placed(const PlayerPtr& player) override;
    bool travel(const Place& to, Arrival why) override;
    void left(const PlayerPtr& player) override;
    void sheet_arrived(const std::string&) override { parts_.sheets.look_again(); }
    void levelled_up(const PlayerPtr& player, std::int64_t level, Tile tile) override;
    void door_changed(const MapId& map, Tile tile, bool open) override;
    void townsman_changed(const TownsmanState& state) override;
    void time_told(const ClockReading& clock) override;
    void weather_changed(const WeatherReport& weather) override;
    void bosses_told(const json::object& cooldowns) override;
    void fight_began() override;
    void fight_won() override;
    void fight_ended(FightEnd how) override;
    void gathers(const PlayerPtr& player, const Gathering& work) override;
    void node_emptied(const std::string& key) override { nodes_.end_own(key); }
    std::optional<std::chrono::milliseconds> longest_rest(const std::string& key) const override {
        return nodes_.longest_rest(key);
    }
    void sparks_fly(const MapId& map, Tile tile, std::int64_t strength) override;
    void tree_falls(const MapId& map, const FallingTree& tree) override;

private:
    World(const WorldParts& parts, const Place& start, bool in_play);

    // What the picture shows now, for the player at this screen.
    Scene scene() const;
    PlayerPtr local() const { return in_play_ ? parts_.net.roster().local() : nullptr; }
    bool has_option(std::string_view name, bool fallback) const;

    void show_first_map(const MapId& map);
    void show_map(const MapId& map);
    bool shows(const MapId& map, Tile tile) const;
    void refresh_collision() { collision_.refresh(map_, doors_, people_); }
    void steer(Player& player, Walker& walker, std::optional<Direction> held, Milliseconds passed);
    void report_turn(const Player& player);
    void explain_standing(std::string_view reason);
    void tell_who_leads();
    void step_on(Tile tile, Player& player, Walker& walker);
    PlayerPtr player_on(Tile tile) const;
    SpokenLine speak_to(Townsman& townsman, Direction visitor_looks);
    void set_door(Tile tile, bool open);
    void close_door_behind();

    WorldParts parts_;
    const bool in_play_;
    Tile watched_;
    Tick now_, next_explanation_{};
    std::string known_leader_; // the player has been told that he follows him
    bool updated_ = false;

    WorldSounds sounds_;
    MapState map_;
    Camera camera_;
    Crowd crowd_;
    Townspeople people_;
    Overheads overheads_;
    NodeStates nodes_{parts_.net.mirror()};
    WorkTraces traces_;
    DoorStates doors_{parts_.net.mirror()};
    std::optional<Place> last_opened_; // the door; it closes behind him when he comes back to its map
    Collision collision_;
    LocalSteps steps_;
    RemoteMoves moves_;
    LatencyProfile latency_;
    Teleports teleports_;
    std::unique_ptr<Sky> sky_;
    std::unique_ptr<Encounters> encounters_;
};

// The town behind the login form.
Place login_view();

} // namespace qm
