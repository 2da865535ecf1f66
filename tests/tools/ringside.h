// The picture of a fight without a window: the leader's view of a `Sparring`, with the game's own art.
//
//     Ringside side;
//     side.gather(4);
//     side.fight({"Wolf", "Goblin"}, "route2");
//     side.leader().choose({"Attack"});
//     side.pass(200ms);
//     side.draw(canvas);
#pragma once

#include <string>
#include <vector>

#include "base/assets.h"
#include "battle_view/battle_view.h"
#include "engine/effect_sheets.h"
#include "engine/font.h"
#include "figures/wardrobe.h"
#include "tools/sparring.h"

namespace qm {

class Ringside {
public:
    explicit Ringside(Assets data = games_data(), std::uint64_t seed = 1);
    ~Ringside();
    static Assets games_data();

    // A party of up to four, each of another class and look. The leader is a Mage; `prepare` comes on top for him.
    void gather(std::size_t members, const Preparation& prepare = {});
    Champion& leader() { return *ring.champions().front(); }

    // The enemies are slow, so that the leader gets his turn with all of them whole.
    std::vector<Monster> monsters(const std::vector<std::string>& names);
    const Battle& fight(const std::vector<std::string>& names, std::string_view map = "route1");
    const Battle& fight_against(const std::vector<Monster>& enemies, std::string_view map = "route1");
    const Battle& battle() const { return *ring.champions().front()->battle(); }
    const std::string& enemy(std::size_t index) const { return battle().fighters().enemies().at(index).id(); }
    const std::string& member(std::size_t index) const { return battle().fighters().members().at(index).id(); }

    // Both let everybody who may attack, until the leader's menu or the recap is open.
    void until_leaders_turn();
    void until_victory();
    // Shows a report on every screen, as if the server had relayed it. It spends no turn.
    void report(Report report);
    void charge(const std::string& id, std::int64_t turns);

    void pass(std::chrono::milliseconds time);
    void draw(Canvas& canvas);

    Size screen{1280, 768};
    battle_view::Circumstances surroundings{};
    const Assets assets;
    Fonts fonts{assets};
    SheetStore sheets{assets, {}};
    Wardrobe wardrobe{sheets};
    EffectSheets effects{assets};
    const BattleView::Art art;
    BattleView view{art};
    Sparring ring;

private:
    void attack_until(const std::function<bool()>& done);
};

// Gives the player every spell that his class can learn.
void teach_all_spells(Player& player);

} // namespace qm
