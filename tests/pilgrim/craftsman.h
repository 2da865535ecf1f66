#pragma once

#include <string>

#include "pilgrim/shopper.h"

namespace qm {

// Gathers, and makes something of it. What comes of it is for the shopper to sell.
class Craftsman {
public:
    Craftsman(Body& body, const Atlas& atlas, Traveller& traveller, Belongings& belongings, Shopper& shopper)
        : body_(body), atlas_(atlas), traveller_(traveller), belongings_(belongings), shopper_(shopper) {}

    // Wood and ore from the town, to charcoal, to ingots. He buys the tools that he lacks.
    asio::awaitable<void> work_a_day();

    // Until he has so many, or has tried for long enough.
    asio::awaitable<void> gather(std::string_view skill, std::string_view item, std::int64_t number);
    asio::awaitable<void> craft(std::string_view skill, std::string_view item, int number);

private:
    Body& body_;
    const Atlas& atlas_;
    Traveller& traveller_;
    Belongings& belongings_;
    Shopper& shopper_;
};

} // namespace qm
