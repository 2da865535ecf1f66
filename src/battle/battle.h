#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "battle/battle_events.h"
#include "battle/company.h"
#include "battle/fighters.h"
#include "battle/ids.h"
#include "battle/menu.h"
#include "battle/narration.h"
#include "battle/recap.h"
#include "battle/turn.h"
#include "characters/surroundings.h"
#include "model/map_id.h"
#include "model/patience.h"

namespace qm {

class Referee;

enum class BattleState {
    menu,
    spell_select,
    skill_select,
    item_select,
    target_select,
    waiting,
    enemy_turn,
    victory,
    defeat
};

// What a fight begins with.
struct BattleSetup {
    std::string id;
    std::string local_id;         // who plays at this screen
    MapId map;                    // the leader's
    std::vector<Fighter> members; // the leader first
    std::vector<Monster> enemies;
    std::vector<Monster> reserves; // whom a howl may call; only the leader needs them
    Say say;                       // what say the local player had in his last fights
};

// One fight as one client has it. Every member's is built from the same packets and changes only by what the server
// relays, so all screens tell the same story. The leader's has a `Referee` besides, who works the actions out.
//
// It knows no window, socket or clock: packets come in as structs, leave through the link, and the time is handed in.
class Battle {
public:
    Battle(BattleSetup setup, CharacterLink& link, Random& random, Tick now, WallTime wall);
    ~Battle();
    Battle(const Battle&) = delete;
    Battle& operator=(const Battle&) = delete;

    // --- For the picture ---

    const std::string& id() const { return id_; }
    const MapId& map() const { return map_; }
    Tick began() const { return began_; }
    const std::string& leader_id() const { return leader_id_; }
    bool leads() const { return leader_id_ == local_id_; }
    const Fighters& fighters() const { return fighters_; }
    const Fighter& local() const { return *fighters_.find(local_id_); }
    const Turn& turn() const { return turn_; }
    BattleState state() const;
    // The menu is nullptr unless this client may choose, and the recap is nullptr until the fight is won.
    const BattleMenu* menu() const { return menu_ ? &*menu_ : nullptr; }
    const Recap* recap() const { return recap_ ? &*recap_ : nullptr; }
    // Whether the local player has closed the recap, or it has closed by itself.
    bool recap_is_read() const { return dismissed_; }
    // Whether the local player may go, since the fight goes on without him, for ever or not at all. He reads how.
    bool may_be_left() const { return may_be_left_; }
    const Say& say() const { return say_; }
    // How long whoever chooses here has until his turn passes, once he should hurry.
    std::optional<std::chrono::seconds> last_seconds(Tick now) const;
    std::string message() const;
    const std::vector<std::string>& message_log() const { return narration_.log(); }

    // From now on `events` are told what happens, first of all who has joined. With nullptr nobody is told.
    void tell(BattleEvents* events);
    // A key is for the menu, for the recap, which any key closes, or for the way out of a fight that may be left.
    void press(MenuKey key, Tick now);
    // The local player wants to go. Whether he does: not at the first stray press.
    bool is_left(Tick now);

    // --- What the server says. `update` does what follows from it, and should come right behind. ---

    void take(const Lineup& lineup, Tick now);
    void take_choice(const std::string& actor_id, const Choice& choice);
    // What a report means for the real player at this screen.
    struct Belongings {
        std::string used_item;
        std::int64_t gold = 0;
    };
    Belongings take(Report report, Tick now);
    void take(const StatusUpdate& update);
    void take(const std::vector<Vitals>& snapshot, Tick now);
    // The enemies whose ids are new join.
    void reinforce(std::vector<Monster> enemies, Tick now);
    // These are the enemies now, as they stand.
    void replace_enemies(std::vector<Monster> enemies, Tick now);
    // Members who are no longer in the party. The local one leaves only with the fight's end.
    void remove_members(const std::function<bool(const std::string& id)>& has_gone, Tick now);
    // Somebody has left the fight, and maybe waits for the others on the map.
    void take_leave(const std::string& member_id, Tick now);
    void win(const Spoils& spoils, Tick now);
    // Nothing happens any more. `why` is for everybody to read.
    void end(FightEnd how, Tick now, std::string why = {});

    void update(Tick now);

private:
    bool is_decided() const { return recap_ || end_ || fighters_.one_side_is_down(); }
    bool is_repeat(const Report& report, Tick now);
    void begin_turn(const std::string& actor_id, Tick now);
    void spend_turn();
    const Fighter* chooser() const;
    void offer_menu(Tick now);
    void close_menu();
    void pass_for_the_silent(Tick now);
    std::string outlook(Tick now) const;
    std::string menus_word(Tick now) const;
    void refuse(std::string why, Tick now);
    void choose(const Fighter& actor, Choice choice, Tick now);
    void flee(Tick now);
    void show_choice(const Fighter& actor, const Choice& choice);
    void show_effect(const ActionSight& sight);
    void welcome(const Fighter& newcomer, Tick now);
    void say_over(const std::string& id, std::string word);

    const std::string id_, local_id_, leader_id_;
    const MapId map_;
    const Tick began_;
    CharacterLink& link_;
    Random& random_;
    BattleEvents* events_;

    Fighters fighters_;
    Turn turn_;
    ActionIds ids_;
    std::unique_ptr<Referee> referee_;

    bool chosen_ = false;            // somebody has chosen for the running turn
    std::set<std::string> shown_on_; // the targets on whom the running turn's effect has begun
    bool blow_was_heard_ = false;    // a blow that hits several sounds once
    std::set<std::string> known_reports_;
    std::string last_content_; // tells a report without an id from its repetition
    Tick last_content_came_;
    std::map<std::string, std::string> own_items_; // by action id: chosen here, and not reported yet
    std::string last_choice_;                      // the id of what the local player chose last
    std::optional<BattleMenu> menu_;
    BattleMenu::Places menu_places_;
    std::string refusal_; // why his last key in the menu did nothing
    std::string lesson_;  // for a beginner, until he has chosen for the first time
    Tick last_news_;

    Company company_;
    Say say_;
    bool may_be_left_ = false;
    Tick wanted_to_go_{};

    Narration narration_;
    std::optional<Recap> recap_;
    bool dismissed_ = false;
    std::optional<FightEnd> end_;
};

} // namespace qm
