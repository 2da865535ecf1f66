#pragma once

#include <string>

#include "pilgrim/body.h"
#include "tools/readiness.h"

namespace qm {

// What he carries, wears and has learned, by way of his menu.
class Belongings {
public:
    explicit Belongings(Body& body) : body_(body) {}

    std::int64_t count(std::string_view item);
    // Wears, drinks or reads it.
    asio::awaitable<void> use(std::string_view item);
    // Everything in the bag that makes him stronger against this monster.
    asio::awaitable<void> wear_the_best(Monster against);
    // Heals himself with the spells of his bar, as far as his mana reaches.
    asio::awaitable<void> tend_wounds();
    // Drinks what he has beyond so many, when he needs it.
    asio::awaitable<void> drink(std::int64_t potions_to_keep, std::int64_t elixirs_to_keep);
    // Spends his skill points on what helps him most against it.
    asio::awaitable<void> learn(Monster against);

    // The page of his menu on which a party is left.
    asio::awaitable<void> open_party() { return open(PARTY); }
    asio::awaitable<void> close();

private:
    enum Entry { INVENTORY = 2, SKILL_TREE = 4, PARTY = 6 };
    asio::awaitable<void> use_quick_item(std::string_view item);
    asio::awaitable<void> open(Entry entry);

    Body& body_;
};

} // namespace qm
