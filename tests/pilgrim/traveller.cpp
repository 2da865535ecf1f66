#include "pilgrim/traveller.h"

#include <fmt/format.h>

#include "world/monsters/paths.h"

namespace qm {
namespace {

constexpr int MOST_FAILURES = 40;

Direction direction(Tile from, Tile to) {
    if (from.x != to.x) return from.x < to.x ? Direction::right : Direction::left;
    return from.y < to.y ? Direction::down : Direction::up;
}

} // namespace

asio::awaitable<void> Traveller::lay_all_aside() {
    for (int i = 0; i < 20 && body_.guest().grip() >= Grip::halts; ++i) {
        body_.walk(std::nullopt);
        const bool is_line = body_.guest().grip() == Grip::halts;
        co_await body_.press(is_line ? Key::enter : Key::escape);
        if (body_.guest().grip() == Grip::modal) co_await body_.press(Key('n')); // the inn takes no other answer
    }
}

asio::awaitable<bool> Traveller::step_towards(std::vector<Tile> goals) {
    co_await lay_all_aside();
    const Place here = body_.place();
    const std::vector<Tile> way = way_to(body_.world().ground(), body_.world().map().document(), here.tile, goals);
    if (way.empty()) {
        body_.walk(std::nullopt);
        co_await body_.wait(500ms);
        co_return body_.place() != here || std::ranges::find(goals, here.tile) != goals.end();
    }
    const Direction next = direction(here.tile, way.front());
    const int before = body_.interruptions();
    if (body_.world().ground().blocked(way.front())) { // a closed door
        body_.walk(std::nullopt);
        // Two who come together would else open and close it for each other for ever.
        co_await body_.wait(400ms + random_.whole(0, 10) * Body::FRAME);
        body_.walk(next);
        co_await body_.wait(Body::KEYSTROKE);
        body_.walk(std::nullopt);
        const bool is_closed = body_.interruptions() == before && body_.world().ground().blocked(way.front());
        if (is_closed) co_await body_.press(Key('e'));
        co_return true;
    }
    body_.walk(next);
    constexpr auto LONGEST_STEP = 1s;
    const Tick begun = body_.now();
    while (body_.place() == here && body_.interruptions() == before && body_.now() - begun < LONGEST_STEP) {
        co_await body_.wait();
    }
    if (body_.place() != here || body_.interruptions() != before) co_return true;
    body_.walk(std::nullopt); // a key that is held for too long may mean nothing any more
    co_await body_.wait();
    co_return false;
}

asio::awaitable<void> Traveller::leave_pad() {
    const Tile here = body_.place().tile;
    for (const Tile tile : neighbours(here)) {
        if (body_.world().ground().blocked(tile)) continue;
        co_await step_towards(tile);
        break;
    }
}

asio::awaitable<void> Traveller::go_to(MapId map, std::function<bool()> gives_up) {
    for (int failures = 0; body_.place().map != map && !(gives_up && gives_up());) {
        const std::vector<Tile> exits = atlas_.exits(body_.place().map, map);
        const Place before = body_.place();
        const bool on_pad = std::ranges::find(exits, before.tile) != exits.end();
        const bool went = co_await step_towards(exits);
        // A pad does nothing right after an arrival: then one has to step on it again.
        if (on_pad && body_.place() == before) co_await leave_pad();
        if ((!went || (on_pad && body_.place() == before)) && ++failures > MOST_FAILURES) {
            throw Stuck(fmt::format("no way leads from {} ({}, {}) to {}", before.map.text(), before.tile.x,
                                    before.tile.y, map.text()));
        }
    }
    body_.walk(std::nullopt);
}

asio::awaitable<void> Traveller::go_to(MapId map, std::vector<Tile> goals) {
    co_await lay_all_aside();
    const auto is_there = [&] {
        return body_.place().map == map && std::ranges::find(goals, body_.place().tile) != goals.end();
    };
    for (int failures = 0; !is_there();) {
        co_await go_to(map);
        const Place here = body_.place();
        if (here.map != map || is_there()) continue;
        if (!co_await step_towards(goals) && ++failures > MOST_FAILURES) {
            throw Stuck(fmt::format("no way leads from {} ({}, {}) to ({}, {})", map.text(), here.tile.x, here.tile.y,
                                    goals.front().x, goals.front().y));
        }
    }
    body_.walk(std::nullopt);
}

asio::awaitable<void> Traveller::face(Place place) {
    const auto looks_at_it = [&] {
        const Place here = body_.place();
        return here.map == place.map && next_tile(here.tile, body_.me().direction) == place.tile;
    };
    for (int tries = 0; !looks_at_it(); ++tries) {
        if (tries > MOST_FAILURES) {
            throw Stuck(fmt::format("nobody can face {} ({}, {})", place.map.text(), place.tile.x, place.tile.y));
        }
        const std::array<Tile, 4> beside = neighbours(place.tile);
        const std::vector<Tile> goals(beside.begin(), beside.end());
        co_await go_to(place.map, goals);
        co_await body_.wait(350ms); // the last step
        body_.walk(direction(body_.place().tile, place.tile));
        co_await body_.wait(Body::KEYSTROKE);
        body_.walk(std::nullopt);
        co_await body_.wait();
    }
}

asio::awaitable<void> Traveller::speak_to(std::string_view townsman) {
    const std::vector<Townsman>& people = body_.world().people().all();
    const auto found = std::ranges::find(people, townsman, &Townsman::name);
    if (found == people.end()) throw Stuck(fmt::format("nobody is called {}", townsman));
    int before;
    do {
        co_await face(found->place);
        before = body_.interruptions();
        co_await body_.press(Key('e'));
    } while (body_.interruptions() != before);
}

} // namespace qm
