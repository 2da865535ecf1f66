#include "pilgrim/journey.h"

#include <fmt/format.h>

#include <cmath>

#include "characters/skill_points.h"
#include "pilgrim/judgement.h"
#include "world/monsters/encounters.h"

namespace qm {
namespace {

constexpr double BEARABLE = 0.55;      // share of the hit points that a fight may cost
constexpr double MAP = 0.1;            // to be crossed on the way: as bad as so much suffering
constexpr double ALSO_ASKED_FOR = 1.2; // worth so much more
constexpr double POTION = 50;
constexpr std::int64_t MOST_POTIONS = 14, USUAL_POTIONS = 3;
constexpr std::int64_t BED = 25; // gold

} // namespace

Journey::Journey(Body& body, const Atlas& atlas, Diary& diary, Fencer& fencer)
    : body_(body),
      atlas_(atlas),
      diary_(diary),
      traveller_(body, atlas),
      belongings_(body),
      quests_(body, traveller_),
      shopper_(body, traveller_, belongings_) {
    quests_.on_done = [this](const Quest& quest) { diary_.quest_done(quest); };
    fencer.wants = [this](const std::string& monster) { return quests_.wanted(monster) > 0; };
    fencer.on_end = [this](const Fencer::Report& report) { diary_.fight_over(report); };
}

asio::awaitable<void> Journey::go_on_until(std::string quest) {
    diary_.note("sets out");
    co_await quests_.visit_giver();
    while (!quests_.has_done(quest)) {
        const Aim aim = next_aim();
        if (get_skill_points_available(body_.me()) != unspent_) {
            co_await belongings_.learn(kind_of(aim));
            unspent_ = get_skill_points_available(body_.me());
        }
        co_await belongings_.tend_wounds();
        const bool passes_town = quests_.has_something_ready() && aim.map != body_.place().map;
        const bool is_rich = body_.me().gold > gold_left_ + 100 + 50 * body_.me().level;
        if (!is_fit_for(aim) || passes_town || is_rich) co_await visit_town(aim);
        co_await hunt(next_aim());
    }
}

const MonsterKind& Journey::kind(std::string_view name) {
    const MonsterKind* found = body_.world().encounters()->catalog().find(name);
    if (!found) throw Stuck(fmt::format("there is no {}", name));
    return *found;
}

// Somebody typical of where he goes.
Monster Journey::kind_of(const Aim& aim) {
    if (!aim.monster.empty()) return kind(aim.monster).make();
    return kind(std::ranges::find(atlas_.haunts(), aim.map, &Atlas::Haunt::map)->monsters.front()).make();
}

// ---- Where to -------------------------------------------------------------------------------------------------------

// The worst that he may meet there.
double Journey::dread(const Atlas::Haunt& haunt) {
    const Player& me = body_.me();
    if (Strength now{me.level, me.stats, me.skill_tree_ranks}; now != strength_) {
        strength_ = std::move(now);
        dreads_.clear();
    }
    const auto [known, is_new] = dreads_.try_emplace(haunt.map, 0);
    for (const std::string& name : haunt.monsters) {
        if (is_new) known->second = std::max(known->second, outlook(me, kind(name).make(), haunt.most).suffers);
    }
    return known->second;
}

std::int64_t Journey::potions_for(const Monster& boss) {
    const Outlook ahead = outlook(body_.me(), boss);
    const auto health = static_cast<double>(body_.me().max_hp);
    const double blow = ahead.suffers * health / ahead.turns, missing = ahead.suffers * health - 0.7 * health;
    if (missing <= 0) return 0;
    return blow >= 0.9 * POTION ? 1000 : static_cast<std::int64_t>(std::ceil(missing / (POTION - blow)));
}

Journey::Aim Journey::next_aim() {
    Aim best{.suffers = 1e9};
    for (const Atlas::Lair& lair : atlas_.lairs()) {
        if (quests_.wanted(lair.boss) == 0) continue;
        const std::int64_t potions = potions_for(kind(lair.boss).make());
        if (potions > MOST_POTIONS || potions * 100 > body_.me().gold + 100 * belongings_.count("Potion")) continue;
        return {lair.boss, lair.place.map, lair.place, 0.9, potions};
    }
    // What the story asks for and is easiest; else what teaches most.
    Aim training;
    double most = -1, least = 1e9;
    for (const Atlas::Haunt& haunt : atlas_.haunts()) {
        const double suffers = dread(haunt);
        double exp = 0;
        for (const std::string& name : haunt.monsters) {
            exp += static_cast<double>(kind(name).make().exp) / static_cast<double>(haunt.monsters.size());
            const double effort = suffers + MAP * atlas_.distance(body_.place().map, haunt.map);
            if (quests_.wanted(name) > 0) exp *= ALSO_ASKED_FOR;
            if (quests_.wanted(name, Questbook::Asker::story) > 0 && suffers < BEARABLE && effort < least) {
                least = effort;
                best = {name, haunt.map, {}, suffers, USUAL_POTIONS};
            }
        }
        const double worth = suffers < BEARABLE ? exp * (1 - suffers) : 0.001 / suffers;
        if (worth > most) most = worth, training = {"", haunt.map, {}, suffers, USUAL_POTIONS};
    }
    return best.suffers < BEARABLE ? best : training;
}

bool Journey::is_fit_for(const Aim& aim) {
    const Player& me = body_.me();
    const double health = static_cast<double>(me.hp) / static_cast<double>(me.max_hp);
    if (aim.lair) return health > 0.9 && belongings_.count("Potion") >= aim.potions;
    return health > std::min(0.9, 1.3 * aim.suffers + 0.2);
}

// ---- In town --------------------------------------------------------------------------------------------------------

asio::awaitable<void> Journey::visit_town(Aim next) {
    if (quests_.has_something_ready()) co_await quests_.visit_giver();
    co_await shopper_.sell_loot();
    const Monster against = kind_of(next);
    co_await belongings_.wear_the_best(against);
    // A boss takes potions before all else.
    if (next.lair) co_await shopper_.stock_up("Potion", next.potions, BED);
    co_await shopper_.buy_gear(against, BED);
    co_await shopper_.stock_up("Potion", next.potions, BED);
    co_await shopper_.sleep();
    gold_left_ = body_.me().gold;
}

// ---- Out there ------------------------------------------------------------------------------------------------------

// A tile of this map where monsters may be.
Tile Journey::somewhere_wild() {
    const MapDocument& map = body_.world().map().document();
    while (true) {
        const Tile tile{random_.whole(0, map.width() - 1), random_.whole(0, map.height() - 1)};
        const bool wild = map.encounter(static_cast<int>(tile.x), static_cast<int>(tile.y));
        if (wild && !body_.world().ground().blocked(tile)) return tile;
    }
}

// Until one fight is over.
asio::awaitable<void> Journey::hunt(Aim aim) {
    const int before = body_.interruptions();
    if (aim.lair) {
        co_await traveller_.go_to(aim.map);
        // The boss may be away for five minutes.
        while (body_.interruptions() == before) co_await traveller_.step_towards({aim.lair->tile});
        co_return;
    }
    std::optional<Tile> stroll;
    while (body_.interruptions() == before) {
        co_await traveller_.go_to(aim.map);
        std::vector<Tile> prey, others;
        for (const MapMonster& monster : body_.world().encounters()->monsters()) {
            if (monster.hidden()) continue;
            const bool wanted = aim.monster.empty() || monster.kind().name == aim.monster;
            (wanted ? prey : others).push_back(monster.tile());
        }
        // Where nobody can be seen, somebody hides.
        if (stroll == body_.place().tile) stroll.reset();
        if (!stroll) stroll = somewhere_wild();
        const std::vector<Tile> way = prey.empty() ? others.empty() ? std::vector{*stroll} : others : prey;
        if (!co_await traveller_.step_towards(way)) stroll.reset();
    }
}

} // namespace qm
