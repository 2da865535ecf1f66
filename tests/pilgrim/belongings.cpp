/*
 * Looks after bag, equipment, wounds and skill points by pressing keys, as a player would.
 * Decisions are made from the player's current state; the keys then go through Body, whose press
 * waits after each one, so the state read next already shows what happened. Places in the bag and
 * on the quick bar are turned into numbers of key presses. Every loop has a limit or a check for
 * progress, so a key without effect cannot hold him forever.
 */
#include "pilgrim/belongings.h"

#include <deque>
#include <set>

#include "base/text.h"
#include "panels/hud/quick_slots.h"
#include "rules/constellation.h"

namespace qm {
namespace {

constexpr std::int64_t POTION = 50;       // hit points
constexpr double WORTH_THE_EFFORT = 0.99; // of the hardship before
constexpr std::pair<Key, Spot> ARROWS[] = {
    {Key::left, {-1, 0}}, {Key::right, {1, 0}}, {Key::up, {0, -1}}, {Key::down, {0, 1}}};

// The keys that lead from the first star to this one.
std::vector<Key> keys_to(const Constellation& sky, std::size_t star) {
    std::map<std::size_t, std::vector<Key>> found{{0, {}}};
    for (std::deque<std::size_t> open{0}; !open.empty(); open.pop_front()) {
        const std::size_t from = open.front();
        if (from == star) return found.at(from);
        for (const auto& [key, way] : ARROWS) {
            const std::size_t next = star_towards(sky, from, way);
            std::vector<Key> keys = found.at(from);
            keys.push_back(key);
            if (found.emplace(next, std::move(keys)).second) open.push_back(next);
        }
    }
    return {};
}

} // namespace

// ---- The menu -------------------------------------------------------------------------------------------------------

asio::awaitable<void> Belongings::open(Entry entry) {
    co_await body_.press(Key('x'));
    // The value of an entry is its distance from the top of the menu: INVENTORY is two presses
    // down.
    co_await body_.press(Key::down, entry);
    co_await body_.press(Key::enter);
}

asio::awaitable<void> Belongings::close() {
    // One Escape for each layer that is open, and four at most, should something refuse to close.
    for (int i = 0; i < 4 && body_.guest().grip() == Grip::modal; ++i) co_await body_.press(Key::escape);
}

std::int64_t Belongings::count(std::string_view item) {
    // The same item can lie in several stacks.
    std::int64_t sum = 0;
    for (const StackedItem& stack : body_.me().inventory.stacks) {
        if (stack.item.name == item) sum += stack.quantity;
    }
    return sum;
}

asio::awaitable<void> Belongings::use(std::string_view item) {
    const std::vector<StackedItem>& stacks = body_.me().inventory.stacks;
    const auto stack = std::ranges::find_if(stacks, [&](const StackedItem& one) { return one.item.name == item; });
    if (stack == stacks.end()) co_return;
    // Taken before the first key, because the bag may change while he waits and the iterator would
    // not survive that. The number is also the count of presses down from the first row.
    const int place = static_cast<int>(stack - stacks.begin());
    co_await open(INVENTORY);
    co_await body_.press(Key::home);
    co_await body_.press(Key::down, place);
    co_await body_.press(Key::enter, 2); // the item, and Yes
    co_await close();
}

asio::awaitable<void> Belongings::wear_the_best(Monster against) {
    const PaperDoll* paper_doll = body_.guest().play().around.paper_doll;
    // Each item gets one try. One that cannot be worn would otherwise be chosen again forever, and
    // two could keep replacing each other.
    std::set<std::string> tried;
    while (true) {
        std::string best;
        // Measured anew each round, since the last item changed it. With a hardship of 100 only
        // something below 99 is worth the change.
        double least = WORTH_THE_EFFORT * hardship(body_.me(), against);
        for (const StackedItem& stack : body_.me().inventory.stacks) {
            if (stack.item.type != "equipment" || tried.contains(stack.item.name)) continue;
            const double wearing = hardship_wearing(body_.me(), stack.item, paper_doll, against);
            if (wearing < least) least = wearing, best = stack.item.name;
        }
        if (best.empty()) co_return;
        tried.insert(best);
        co_await use(best);
    }
}

asio::awaitable<void> Belongings::tend_wounds() {
    const Player& me = body_.me();
    // Below nine tenths, in whole numbers: 89 of 100 gives 890 < 900 and he heals, at 90 he stops.
    for (int casts = 0; casts < 20 && 10 * me.hp < 9 * me.max_hp; ++casts) {
        const std::vector<AbilityPtr> spells = quick_spells(me);
        const auto spell = std::ranges::find_if(spells, [&](const AbilityPtr& one) {
            return one->facts().cost <= me.mp && contains(lower(one->facts().description), "heal");
        });
        if (spell == spells.end()) co_return;
        const std::int64_t before = me.hp;
        // The spells lie on the keys from 4 on, in the order of the bar, so the second is cast
        // with 5.
        co_await body_.press(Key('4' + static_cast<char>(spell - spells.begin())));
        co_await body_.press(Key::enter); // he comes first among the targets
        // me is a reference and shows his health after the spell. Without a gain another try would
        // only cost mana.
        if (me.hp <= before) co_return;
    }
}

asio::awaitable<void> Belongings::drink(std::int64_t potions_to_keep, std::int64_t elixirs_to_keep) {
    const Player& me = body_.me();
    // Under six tenths, or when a potion would be used in full: at 150 of 200 he drinks, as 50 are
    // missing, but at 30 of 40 he does not.
    const auto is_worth_it = [&] { return 10 * me.hp < 6 * me.max_hp || me.max_hp - me.hp >= POTION; };
    // The limit of ten also ends the loop when potions are in the bag but not on the bar, where
    // nothing is drunk and the count stays.
    for (int most = 0; most < 10 && is_worth_it() && count("Potion") > potions_to_keep; ++most) {
        co_await use_quick_item("Potion");
    }
    for (int most = 0; most < 10 && 10 * me.mp < 3 * me.max_mp && count("Elixir") > elixirs_to_keep; ++most) {
        co_await use_quick_item("Elixir");
    }
}

asio::awaitable<void> Belongings::use_quick_item(std::string_view item) {
    const std::vector<std::size_t> places = quick_items(body_.me());
    const auto place = std::ranges::find_if(
        places, [&](std::size_t one) { return body_.me().inventory.stacks[one].item.name == item; });
    if (place == places.end()) co_return;
    // Asked before the key is pressed, since afterwards the item is gone.
    const bool was_the_last = count(item) == 1;
    co_await body_.press(Key('1' + static_cast<char>(place - places.begin())));
    if (was_the_last) co_await body_.wait(2s); // until the others have moved up
}

// ---- Skill points ---------------------------------------------------------------------------------------------------

asio::awaitable<void> Belongings::learn(Monster against) {
    const Constellation sky = constellation_of(body_.me().jobclass);
    // The next star is chosen again after each point, because the last one changes what helps
    // most.
    for (auto star = next_star(body_.me(), sky, against); star; star = next_star(body_.me(), sky, against)) {
        co_await open(SKILL_TREE);
        // keys_to counts from the first star, so the cursor has to start there.
        co_await body_.press(Key::home);
        for (const Key key : keys_to(sky, *star)) co_await body_.press(key);
        co_await body_.press(Key::enter);
        co_await close();
        // Still without a rank, the star was not learned; next_star could name it again and again.
        if (normalize_tree_ranks(body_.me().skill_tree_ranks)[sky.stars[*star].node.id] == 0) co_return;
    }
}

} // namespace qm
