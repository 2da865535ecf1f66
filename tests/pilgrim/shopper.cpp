#include "pilgrim/shopper.h"

#include "characters/trade.h"
#include "model/item_catalogue.h"

namespace qm {
namespace {

constexpr double WORTH_ITS_GOLD = 0.97; // of the hardship without it

} // namespace

asio::awaitable<void> Shopper::leave() {
    for (int i = 0; i < 4 && body_.guest().grip() == Grip::modal; ++i) co_await body_.press(Key::escape);
}

asio::awaitable<void> Shopper::sleep() {
    co_await traveller_.speak_to("Hesta");
    // Yes to the bed, to the priest if he comes, and then to the line that says how one has slept.
    for (int i = 0; i < 100 && body_.guest().grip() >= Grip::halts; ++i) {
        co_await body_.press(body_.guest().grip() == Grip::modal ? Key('y') : Key::enter);
        co_await body_.wait(200ms);
    }
}

// ---- Buying ---------------------------------------------------------------------------------------------------------

Shopper::Offer Shopper::best_offer(const Monster& against, std::int64_t gold) {
    const Player& me = body_.me();
    const PaperDoll* paper_doll = body_.guest().play().around.paper_doll;
    const double before = hardship(me, against);
    Offer best;
    double most = 0;
    for (const Townsman& keeper : body_.world().people().all()) {
        for (const std::string& name : keeper.stock) {
            const Item* item = catalogue_item(name);
            if (!item || item->type != "equipment" || item->price > gold || item->level_req > me.level) continue;
            const double wearing = hardship_wearing(me, *item, paper_doll, against);
            if (wearing > WORTH_ITS_GOLD * before) continue;
            const double gain = (before - wearing) / static_cast<double>(item->price + 50);
            if (gain > most) most = gain, best = {keeper.name, item};
        }
    }
    return best;
}

asio::awaitable<void> Shopper::buy_gear(Monster against, std::int64_t reserve) {
    for (int most = 0; most < 20; ++most) {
        const Offer offer = best_offer(against, body_.me().gold - reserve);
        if (!offer.item) co_return;
        co_await buy(offer.keeper, offer.item->name, 1);
        co_await belongings_.use(offer.item->name);
    }
}

asio::awaitable<void> Shopper::stock_up(std::string_view item, std::int64_t number, std::int64_t reserve) {
    const std::int64_t price = std::max<std::int64_t>(1, find_item(item)->price);
    const std::int64_t wanted = std::min(number - belongings_.count(item), (body_.me().gold - reserve) / price);
    if (wanted <= 0) co_return;
    for (const Townsman& keeper : body_.world().people().all()) {
        if (std::ranges::find(keeper.stock, item) == keeper.stock.end()) continue;
        co_await buy(keeper.name, item, wanted);
        co_return;
    }
}

asio::awaitable<void> Shopper::buy(std::string_view keeper, std::string_view item, std::int64_t number) {
    co_await traveller_.speak_to(keeper);
    co_await body_.press(Key::enter); // Buy
    const std::vector<Townsman>& people = body_.world().people().all();
    const std::vector<Item> wares = wares_in(std::ranges::find(people, keeper, &Townsman::name)->stock);
    co_await body_.press(Key::down, static_cast<int>(std::ranges::find(wares, item, &Item::name) - wares.begin()));
    co_await body_.press(Key::enter, static_cast<int>(number));
    co_await leave();
}

// ---- Selling --------------------------------------------------------------------------------------------------------

bool Shopper::is_loot(const Item& item) const {
    return (item.type == "material" || item.type == "equipment") && !keeps.contains(item.name);
}

asio::awaitable<void> Shopper::sell_loot() {
    const auto first_loot = [this] {
        const std::vector<StackedItem>& stacks = body_.me().inventory.stacks;
        const auto stack = std::ranges::find_if(stacks, [this](const auto& one) { return is_loot(one.item); });
        return stack == stacks.end() ? -1 : static_cast<int>(stack - stacks.begin());
    };
    if (first_loot() < 0) co_return;
    co_await traveller_.speak_to("Yva");
    for (int place = first_loot(), sales = 0; place >= 0 && sales < 100; place = first_loot(), ++sales) {
        if (sales == 0) co_await body_.press(Key::down);
        co_await body_.press(Key::enter); // Sell, and from now on the menu remembers it
        co_await body_.press(Key::down, place);
        const bool several = body_.me().inventory.stacks[static_cast<std::size_t>(place)].quantity > 1;
        co_await body_.press(Key::enter, several ? 2 : 1);
        co_await body_.press(Key::escape);
    }
    co_await leave();
}

} // namespace qm
