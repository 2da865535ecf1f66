#include "pilgrim/journey.h"

#include <fmt/format.h>

#include <cmath>

#include "characters/skill_points.h"
#include "world/monsters/encounters.h"

namespace qm {
namespace {

constexpr double BEARABLE = 0.75; // share of the hit points that a fight may cost
// In seconds: to find the next monster, for a turn of each side, across a map, and for what there is to do in town.
constexpr double SEARCH = 10, TURN = 4, MAP = 20, BED_AND_SHOPS = 60;
constexpr double ALSO_ASKED_FOR = 1.2; // worth so much more
constexpr double POTION = 50;
constexpr std::int64_t MOST_BOTTLES = 60, PRICE = 100;
constexpr std::int64_t MOST_SPARED = 4, GOLD_FOR_EACH = 500; // potions for a monster that is no boss
constexpr std::int64_t BED = 25, ENOUGH_FOR_TOOLS = 800;     // gold

const MapId TOWN("wendlemoor");
constexpr Tile GATE{58, 22};

} // namespace

Journey::Journey(Body& body, const Atlas& atlas, Diary& diary, Fencer& fencer, Fellowship& fellows)
    : body_(body),
      atlas_(atlas),
      diary_(diary),
      traveller_(body, atlas),
      belongings_(body),
      quests_(body, traveller_),
      shopper_(body, traveller_, belongings_),
      craftsman_(body, atlas, traveller_, belongings_, shopper_),
      fellows_(fellows),
      is_plain_(fencer.is_plain) {
    quests_.on_done = [this](const Quest& quest) { diary_.quest_done(quest); };
    fencer.wants = [this](const std::string& monster) { return quests_.wanted(monster) > 0; };
    fencer.on_end = [this](const Fencer::Report& report) {
        diary_.fight_over(report);
        if (report.won) return;
        ++falls_;
        for (const auto& [monster, number] : report.enemies) lost_to_[monster] = body_.me().level;
        // Who falls on the way there doesn't get there either.
        for (const MapId& map : {report.map, fellows_.aim.map}) fell_on_[map] = body_.me().level;
    };
}

asio::awaitable<void> Journey::go_on_until(std::string quest) {
    diary_.note("sets out");
    co_await quests_.visit_giver();
    while (!quests_.has_done(quest)) {
        const Aim aim = fellows_.aim = next_aim();
        co_await get_ready(aim);
        const bool passes_town = quests_.is_awaited() && aim.map != body_.place().map;
        const bool is_rich = body_.me().gold > gold_left_ + 100 + 50 * body_.me().level;
        if (!is_fit_for(aim) || passes_town || is_rich) {
            ++fellows_.errands;
            co_await visit_town(aim);
        }
        co_await gather_fellows();
        co_await hunt(fellows_.aim = next_aim());
    }
}

// What can be done anywhere.
asio::awaitable<void> Journey::get_ready(Aim next) {
    if (get_skill_points_available(body_.me()) != unspent_) {
        co_await belongings_.learn(kind_of(next));
        unspent_ = get_skill_points_available(body_.me());
    }
    if (!is_plain_) co_await belongings_.tend_wounds();
    co_await belongings_.drink(next.potions, next.elixirs);
}

// ---- In company -----------------------------------------------------------------------------------------------------

// They meet at the eastern gate. Each steps in front of the leader when it is his turn, and is asked.
asio::awaitable<void> Journey::gather_fellows() {
    constexpr Tile beside_him{GATE.x - 1, GATE.y}, two_steps_away{GATE.x - 3, GATE.y};
    for (Body* fellow : fellows_.members) {
        while (fellow != &body_ && !fellow->net().follows()) {
            co_await traveller_.go_to(TOWN, two_steps_away);
            if (fellow->place() != Place{TOWN, GATE}) {
                co_await body_.wait(1s);
                continue;
            }
            co_await traveller_.go_to(TOWN, beside_him); // so he looks at him
            co_await body_.wait(400ms);
            co_await body_.press(Key('e'));
            co_await body_.press(Key::enter);
            co_await body_.wait(1s);
        }
    }
}

asio::awaitable<void> Journey::follow() {
    co_await quests_.visit_giver();
    for (int errands = 0;;) {
        const auto before_him = std::ranges::find(fellows_.members, &body_);
        const bool is_his_turn =
            std::all_of(fellows_.members.begin() + 1, before_him, [](Body* fellow) { return fellow->net().follows(); });
        if (body_.net().follows()) {
            if (errands != fellows_.errands) {
                co_await leave_party();
            } else {
                co_await get_ready(fellows_.aim);
            }
        } else if (errands != fellows_.errands) {
            errands = fellows_.errands;
            co_await visit_town(fellows_.aim);
        } else if (is_his_turn) {
            co_await traveller_.go_to(TOWN, GATE);
            co_await body_.press(Key('y'));
        }
        co_await body_.wait(500ms);
    }
}

asio::awaitable<void> Journey::leave_party() {
    co_await belongings_.open_party();
    co_await body_.press(Key('l'));
    co_await belongings_.close();
}

const MonsterKind& Journey::kind(std::string_view name) {
    const MonsterKind* found = body_.world().encounters()->catalog().find(name);
    if (!found) throw Stuck(fmt::format("there is no {}", name));
    return *found;
}

// Whom he learns and dresses for. Where he only trains, nothing may help him any more, so there he thinks of those for
// whom he trains: the weakest whom the story asks for.
Monster Journey::kind_of(const Aim& aim) {
    if (!aim.monster.empty()) return kind(aim.monster).make();
    std::optional<Monster> next;
    for (const Atlas::Haunt& haunt : atlas_.haunts()) {
        for (const std::string& name : haunt.monsters) {
            if (quests_.wanted(name, Questbook::Asker::story) == 0) continue;
            if (Monster asked = kind(name).make(); !next || asked.exp < next->exp) next = std::move(asked);
        }
    }
    if (next) return *next;
    return kind(std::ranges::find(atlas_.haunts(), aim.map, &Atlas::Haunt::map)->monsters.front()).make();
}

// ---- Where to -------------------------------------------------------------------------------------------------------

// For each friend one more comes.
int Journey::most_at(const Atlas::Haunt& haunt) const {
    return std::min(4, haunt.most + static_cast<int>(fellows_.members.size()) - 1);
}

const Journey::Prospect& Journey::prospect(const Atlas::Haunt& haunt) {
    const Player& me = body_.me();
    const std::int64_t can_spare = std::min<std::int64_t>(MOST_SPARED, me.gold / GOLD_FOR_EACH);
    if (Strength now{can_spare, me.level, me.stats, me.skill_tree_ranks}; now != strength_) {
        strength_ = std::move(now);
        prospects_.clear();
    }
    const auto [known, is_new] = prospects_.try_emplace(haunt.map);
    Prospect& found = known->second;
    if (!is_new) return found;
    for (const std::string& name : haunt.monsters) {
        Outlook ahead = outlook(me, kind(name).make(), most_at(haunt));
        ahead.turns /= fellows_.size();
        ahead.suffers /= fellows_.size() * fellows_.size(); // it is over sooner, and others are hit as well
        const auto share = 1 / static_cast<double>(haunt.monsters.size());
        if (const std::int64_t potions = potions_for(ahead, BEARABLE); potions <= can_spare) {
            found.potions = std::max(found.potions, potions);
            found.worst = std::max(found.worst, std::min(BEARABLE, ahead.suffers));
        } else {
            found.worst = std::max(found.worst, ahead.suffers);
        }
        found.seconds += share * (SEARCH + TURN * ahead.turns);
        found.suffers += share * ahead.suffers;
    }
    // He can't lose more than his life, and has to go back to the inn each time that it is nearly gone.
    const double way = BED_AND_SHOPS + 2 * MAP * atlas_.distance(haunt.map, TOWN);
    found.seconds += way * found.suffers / (1 - std::min(0.8, found.worst));
    return found;
}

// So that the fight costs him no more than this share of his hit points.
std::int64_t Journey::potions_for(const Outlook& ahead, double share) {
    const double missing = (ahead.suffers - share) * static_cast<double>(body_.me().max_hp);
    if (missing <= 0) return 0;
    return ahead.blow >= 0.9 * POTION ? 1000 : static_cast<std::int64_t>(std::ceil(missing / (POTION - ahead.blow)));
}

bool Journey::provide_for(Aim& aim) {
    Outlook ahead = outlook(body_.me(), kind(aim.monster).make());
    ahead.suffers /= fellows_.size() * fellows_.size();
    aim.potions = 2 + potions_for(ahead, 0.7);
    aim.elixirs = static_cast<std::int64_t>(std::ceil(ahead.elixirs / fellows_.size()));
    const std::int64_t to_buy = std::max<std::int64_t>(0, aim.potions - belongings_.count("Potion")) +
                                std::max<std::int64_t>(0, aim.elixirs - belongings_.count("Elixir"));
    return aim.potions + aim.elixirs <= MOST_BOTTLES && to_buy * PRICE <= body_.me().gold;
}

Aim Journey::next_aim() {
    for (const Atlas::Lair& lair : atlas_.lairs()) {
        const auto lost = lost_to_.find(lair.boss);
        const bool is_no_wiser = lost != lost_to_.end() && body_.me().level <= lost->second;
        if (!quests_.is_next(lair.boss) || is_no_wiser) continue;
        if (Aim aim{lair.boss, lair.place.map, lair.place, 0.9}; provide_for(aim)) return aim;
    }
    // What the story asks for and is soonest done; else what teaches most in an hour.
    std::optional<Aim> story;
    Aim training;
    double soonest = 1e9, most = -1;
    for (const Atlas::Haunt& haunt : atlas_.haunts()) {
        auto [worst, suffers, seconds, potions] = prospect(haunt);
        // What has been too much for him is so until he has learned something.
        if (fell_on_.contains(haunt.map) && fell_on_.at(haunt.map) >= body_.me().level) worst = std::max(1.0, worst);
        const double way = MAP * atlas_.distance(body_.place().map, haunt.map);
        double exp = 0;
        for (const std::string& name : haunt.monsters) {
            const double worth = quests_.wanted(name) > 0 ? ALSO_ASKED_FOR : 1;
            exp += worth * static_cast<double>(kind(name).make().exp) / static_cast<double>(haunt.monsters.size());
            const bool asked = quests_.wanted(name, Questbook::Asker::story) > 0;
            // Until he has met one of them, among all who live there.
            const double takes = seconds * static_cast<double>(haunt.monsters.size()) / most_at(haunt) + way;
            if (!asked || worst > BEARABLE || takes > soonest) continue;
            soonest = takes;
            story = {name, haunt.map, {}, worst, potions};
        }
        const double gain = worst <= BEARABLE ? most_at(haunt) * exp / (seconds + way / 5) : 0.001 / worst;
        if (gain > most) most = gain, training = {"", haunt.map, {}, worst, potions};
    }
    return story.value_or(training);
}

bool Journey::is_fit_for(const Aim& aim) {
    double health = 1;
    for (Body* fellow : fellows_.members) {
        health = std::min(health, static_cast<double>(fellow->me().hp) / static_cast<double>(fellow->me().max_hp));
    }
    // Somebody will stop him on the way to a boss. That alone is no reason to turn back.
    const std::int64_t bottles = belongings_.count("Potion") + belongings_.count("Elixir");
    if (aim.lair) return health > 0.5 && 4 * bottles >= 3 * (aim.potions + aim.elixirs);
    // What he carries beyond that is as good as hit points, though somebody strikes him while he drinks.
    const std::int64_t to_spare = belongings_.count("Potion") - aim.potions;
    health += static_cast<double>(to_spare) * POTION / 2 / static_cast<double>(body_.me().max_hp);
    return to_spare >= 0 && health > std::min(0.9, 1.3 * aim.suffers + 0.2);
}

// ---- In town --------------------------------------------------------------------------------------------------------

asio::awaitable<void> Journey::visit_town(Aim next) {
    if (quests_.is_awaited()) co_await quests_.visit_giver();
    if (!has_worked_ && fellows_.members.size() == 1 && body_.me().gold > ENOUGH_FOR_TOOLS) {
        has_worked_ = true;
        co_await craftsman_.work_a_day();
        diary_.note("has made something of wood and ore");
    }
    co_await shopper_.sell_loot();
    const Monster against = kind_of(next);
    co_await belongings_.wear_the_best(against);
    // What a boss takes comes before all else.
    if (next.lair) {
        co_await shopper_.stock_up("Potion", next.potions, BED);
        co_await shopper_.stock_up("Elixir", next.elixirs, BED);
        for (const std::string& cure : cures_for(against)) co_await shopper_.stock_up(cure, 2, BED);
    }
    co_await shopper_.buy_gear(against, BED);
    const std::int64_t spare = body_.me().gold / 500; // each of them saves him a way
    co_await shopper_.stock_up("Potion", next.potions + std::clamp<std::int64_t>(spare, 1, 10), BED);
    co_await shopper_.stock_up("Elixir", next.elixirs + std::min<std::int64_t>(spare, 10), BED);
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
    const auto has_fallen = [this, falls = falls_] { return falls_ != falls; };
    if (aim.lair) {
        co_await traveller_.go_to(aim.map, has_fallen);
        // The boss may be away for five minutes.
        while (body_.interruptions() == before) co_await traveller_.step_towards(aim.lair->tile);
        co_return;
    }
    std::optional<Tile> stroll;
    while (body_.interruptions() == before) {
        co_await traveller_.go_to(aim.map, has_fallen);
        if (has_fallen()) co_return;
        std::vector<Tile> prey;
        for (const MapMonster& monster : body_.world().encounters()->monsters()) {
            const bool wanted = aim.monster.empty() || monster.kind().name == aim.monster;
            if (wanted && !monster.hidden()) prey.push_back(monster.tile());
        }
        // Whom he doesn't see may hide anywhere. While he beats others, that one stays where he is.
        if (stroll == body_.place().tile) stroll.reset();
        if (!stroll) stroll = somewhere_wild();
        const std::vector<Tile> way = prey.empty() ? std::vector{*stroll} : prey;
        if (!co_await traveller_.step_towards(way)) stroll.reset();
    }
}

} // namespace qm
