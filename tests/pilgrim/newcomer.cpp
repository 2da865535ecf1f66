/*
 * Plays a beginner who acts on what the people in town have said. Asking around splits their words
 * into sentences, and later steps search these for pairs of words: who gives work, which road
 * leads to a monster, who sells a tool. When no sentence fits, Stuck is thrown and ends the run.
 * The quest loop goes from the giver to the preparations and on to the hunt, while callbacks from
 * the questbook and the fencer count finished quests and note the times.
 */
#include "pilgrim/newcomer.h"

#include <fmt/format.h>

#include "base/text.h"
#include "characters/skill_points.h"
#include "world/monsters/encounters.h"

namespace qm {
namespace {

const MapId TOWN("wendlemoor");
constexpr std::int64_t BED = 25; // gil
// The words to listen for, in lower case like all that is heard, and how many maps take_road()
// then has to cross.
constexpr std::pair<std::string_view, int> ROADS[] = {{"first road", 1}, {"second road", 2}};

// "Wolf" is meant by "wolves" too.
std::string stem_of(std::string_view monster) { return lower(monster.substr(0, 3)); }

} // namespace

// The callbacks set here hold this object, so neither the questbook nor the fencer may call them
// once it is gone. Setting them on the fencer replaces those that he had.
Newcomer::Newcomer(Body& body, const Atlas& atlas, Diary& diary, Fencer& fencer)
    : body_(body),
      atlas_(atlas),
      diary_(diary),
      traveller_(body, atlas),
      belongings_(body),
      quests_(body, traveller_),
      shopper_(body, traveller_, belongings_),
      craftsman_(body, atlas, traveller_, belongings_, shopper_),
      began_(body.now()) {
    quests_.on_done = [this](const Quest& quest) {
        diary_.quest_done(quest);
        // Other quests get into the diary, but neither count towards the goal nor as her first
        // pay.
        if (!quest.is_story()) return;
        ++done_;
        if (times_.is_paid == 0ms) times_.is_paid = since_beginning();
    };
    fencer.wants = [this](const std::string& monster) { return quests_.wanted(monster) > 0; };
    fencer.on_end = [this](const Fencer::Report& report) {
        if (report.asked_for && times_.meets_its_monster == 0ms) {
            // The report comes when the fight is over, so its length is taken off again: one that
            // ends at 6:30 after 40 seconds was met at 5:50.
            times_.meets_its_monster = since_beginning() - report.lasted;
        }
        diary_.fight_over(report);
    };
}

std::chrono::milliseconds Newcomer::since_beginning() {
    return std::chrono::duration_cast<std::chrono::milliseconds>(body_.now() - began_);
}

asio::awaitable<void> Newcomer::go_on_until(int done) {
    diary_.note("looks around");
    co_await ask_around();
    while (true) {
        // Comes before the check, as done_ rises only when the questbook reports a quest done. The
        // last one is handed in before she stops.
        if (quests_.is_awaited()) co_await visit_giver();
        if (done_ >= done) co_return;
        const std::string prey = next_prey();
        co_await get_ready(prey);
        co_await hunt(prey);
    }
}

// He buys, digs and makes nothing but what he has heard of.
asio::awaitable<void> Newcomer::learn_a_trade() {
    diary_.note("asks how one earns one's bread");
    // He stops asking as soon as somebody has spoken of copper in the quarry and somebody of
    // ingots at the anvil.
    co_await ask_around(
        [this] { return !heard_of("copper", "quarry").empty() && !heard_of("ingot", "anvil").empty(); });
    for (const auto& [word, ware] :
         {std::pair{"pickaxe", "Beginner Pickaxe"}, {"hammer", "Smithing Hammer"}, {"charcoal", "Charcoal"}}) {
        // Checked for each tool just before it is bought, so a missing hint about the hammer shows
        // only after the pickaxe.
        if (heard_of(word, "corl").empty()) throw Stuck(fmt::format("nobody has told him who sells a {}", word));
        shopper_.keeps.insert(ware);
        co_await shopper_.stock_up(ware, 1, 0);
    }
    diary_.note("has his tools");
    co_await craftsman_.gather("Mining", "Copper Ore", 3);
    times_.has_ore = since_beginning();
    co_await craftsman_.craft("Smithing", "Copper Ingot", 1);
    times_.has_an_ingot = since_beginning();
    // Taken after the tools are paid for, so that their price can't hide what the ingot brings.
    const std::int64_t before = body_.me().gold;
    co_await shopper_.sell_loot();
    if (body_.me().gold <= before) throw Stuck("nobody pays for his ingot");
    times_.has_sold_it = since_beginning();
}

// ---- In town --------------------------------------------------------------------------------------------------------

// Whoever is nearest comes first. Those with a trade have no time to talk.
asio::awaitable<void> Newcomer::ask_around(const std::function<bool()>& is_enough) {
    std::vector<std::string> left;
    for (const Townsman& one : body_.world().people().all()) {
        if (one.place.map == TOWN && one.role.empty() && one.stationary) left.push_back(one.name);
    }
    // Without a condition everybody is asked. With one, it is tried before each person, even the
    // first.
    while (!left.empty() && !(is_enough && is_enough())) {
        const auto distance = [this](const std::string& name) {
            const std::vector<Townsman>& people = body_.world().people().all();
            // Looked up anew for each comparison, as both of them may have moved since. The name
            // is there to be found, because it was taken from the same list.
            const Tile there = std::ranges::find(people, name, &Townsman::name)->place.tile, here = body_.place().tile;
            return std::abs(there.x - here.x) + std::abs(there.y - here.y);
        };
        const auto nearest = std::ranges::min_element(left, {}, distance);
        // A copy, because the erase below destroys the string that the iterator points to.
        const std::string name = *nearest;
        left.erase(nearest);
        co_await traveller_.speak_to(name);
        co_await body_.wait(200ms);
        std::string said = join(body_.guest().texts(), " ");
        // "Wolves roam the first road. Beware!" gives two sentences. Words after the last mark are
        // dropped, so a hint without a full stop is never heard.
        for (std::size_t end; (end = said.find_first_of(".!?")) != std::string::npos; said.erase(0, end + 1)) {
            heard_.push_back(lower(said.substr(0, end)));
        }
        co_await body_.wait(2s); // she reads it
        co_await body_.press(Key::enter);
        // Who gives work is worth a visit at once.
        if (!is_enough && times_.has_a_quest == 0ms && !heard_of("reke", "work").empty()) co_await visit_giver();
    }
}

asio::awaitable<void> Newcomer::visit_giver() {
    if (heard_of("reke", "work").empty()) throw Stuck("nobody has told her who has work");
    co_await quests_.visit_giver();
    // Only a quest that shows in the log counts, not the visit itself, and only the first one sets
    // the time.
    if (times_.has_a_quest == 0ms && !body_.net().panels().quests.active().empty()) {
        times_.has_a_quest = since_beginning();
        diary_.note("has a quest");
    }
}

// Skill points are spent wherever she is, but she buys only while she stands in town. With less
// than two thirds of her health she sleeps first: 66 of 100 sends her to bed, 67 doesn't.
asio::awaitable<void> Newcomer::get_ready(std::string_view monster) {
    const MonsterKind* kind = body_.world().encounters()->catalog().find(monster);
    if (!kind) throw Stuck(fmt::format("there is no {}", monster));
    const Monster against = kind->make();
    if (get_skill_points_available(body_.me()) > 0) co_await belongings_.learn(against);
    if (body_.place().map == TOWN) {
        co_await shopper_.buy_gear(against, 2 * BED);
        co_await shopper_.stock_up("Potion", 1, 2 * BED);
    }
    if (3 * body_.me().hp < 2 * body_.me().max_hp) co_await shopper_.sleep();
}

// ---- Out there ------------------------------------------------------------------------------------------------------

std::string Newcomer::heard_of(std::string_view one, std::string_view other) const {
    // Both words must be in the same sentence, as two hints about different things would otherwise
    // make a false one. The earliest that fits wins.
    const auto sentence = std::ranges::find_if(
        heard_, [&](const std::string& said) { return contains(said, one) && contains(said, other); });
    return sentence == heard_.end() ? "" : *sentence;
}

int Newcomer::road_to(std::string_view monster) const {
    // The roads are tried in order, so a monster that was named on both is sought on the first.
    for (const auto& [road, number] : ROADS) {
        if (!heard_of(stem_of(monster), road).empty()) return number;
    }
    throw Stuck(fmt::format("nobody has told her where to find a {}", monster));
}

// What the story asks for, else whatever somebody pays for.
std::string Newcomer::next_prey() {
    // The first open quest with a goal is kept until one of the story turns up, which replaces it
    // and ends the search. Of several goals only the first is hunted for, whatever has been
    // reached of it.
    const QuestLog& log = body_.net().panels().quests;
    std::string prey;
    for (const QuestProgress& progress : log.active()) {
        const Quest quest = log.described(progress.quest_id);
        if (progress.completed || quest.goals.empty()) continue;
        if (prey.empty() || quest.is_story()) prey = quest.goals.front().monster;
        if (quest.is_story()) break;
    }
    if (prey.empty()) throw Stuck("nobody wants anything of her");
    return prey;
}

// The street and the roads lead east, and each ends at the edge of its map.
asio::awaitable<void> Newcomer::take_road(int number) {
    for (int road = 0; road < number; ++road) {
        const MapId here = body_.place().map;
        // Gathered anew on each map, because the tiles mean nothing on the next one.
        std::vector<Tile> gate;
        for (const auto& [x, y, link] : body_.world().map().document().teleports()) {
            if (x == body_.world().map().document().width() - 1) gate.push_back({x, y});
        }
        if (gate.empty()) throw Stuck(fmt::format("no road leads east from {}", here.text()));
        while (body_.place().map == here) co_await traveller_.step_towards(gate);
    }
}

// Ends as soon as the count of interruptions differs from the one at the start. That is taken
// before she sets out, so one on the way ends the hunt as well, and the caller's loop then sees to
// quests and health again.
asio::awaitable<void> Newcomer::hunt(std::string monster) {
    const int number = road_to(monster), before = body_.interruptions();
    const auto is_there = [&] { // she has walked that way, and knows it again
        const MapId map = body_.place().map;
        // The map must lie as many steps from town as she was told and have monsters at all.
        // Whether it is the right kind isn't checked.
        return atlas_.distance(TOWN, map) == number && std::ranges::count(atlas_.haunts(), map, &Atlas::Haunt::map) > 0;
    };
    if (!is_there()) {
        // What she was told starts from town, so she goes back there before she counts the roads.
        co_await traveller_.go_to(TOWN);
        co_await take_road(number);
        if (!is_there()) co_return; // somebody has beaten her on the way
    }
    std::optional<Tile> stroll;
    while (body_.interruptions() == before) {
        std::vector<Tile> prey;
        for (const MapMonster& one : body_.world().encounters()->monsters()) {
            // Monsters that she can't see don't draw her.
            if (!one.hidden() && one.kind().name == monster) prey.push_back(one.tile());
        }
        if (prey.empty()) {
            const MapDocument& map = body_.world().map().document();
            // Draws until the tile is free, has encounters and isn't the one she stands on. It is
            // kept between steps, or she would turn around all the time, and this ends only on a
            // map that has such a tile.
            while (!stroll || body_.place().tile == *stroll || body_.world().ground().blocked(*stroll) ||
                   !map.encounter(int(stroll->x), int(stroll->y))) {
                stroll = Tile{random_.whole(0, map.width() - 1), random_.whole(0, map.height() - 1)};
            }
            prey.push_back(*stroll);
        }
        // When the step fails, the aim is given up and another one drawn.
        if (!co_await traveller_.step_towards(prey)) stroll.reset();
    }
}

} // namespace qm
