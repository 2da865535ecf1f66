// Fights without a window or a socket: the real server, real `NetworkClient`s on lines as bad as one likes, the game's
// own monsters and abilities. All go by one clock, which moves only when the test says so, and the seed decides all
// chance.
//
//     Sparring ring;
//     Champion& ann = ring.join("Ann", veteran("Mage", 12));
//     ring.join_party(ann, ring.join("Ben"));
//     const Battle& battle = ring.fight(ann, {ring.monster("Wolf"), ring.monster("Slime")});
//     ann.choose({"Attack"}, battle.fighters().enemies()[1].id());
//     ring.pass(2s);
//
// To show such a fight, give `ann.net().watch_fights` the picture before it begins. All that is heavy to compile stands
// in sparring.cpp.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "battle/battle.h"
#include "net/bad_line.h"

namespace qm {

class Champion;
class NetworkClient;
class PlayerRecord;
class Table;

using Preparation = std::function<void(Player&)>;
// Makes a player of that class and level, with his skill points spent and a few of each potion in his bag.
Preparation veteran(std::string jobclass, std::int64_t level, std::uint64_t seed = 1);
// Gives the player just these abilities of the catalogue, with whatever they require.
void teach(Player& player, const std::vector<std::string>& abilities);

class Sparring {
public:
    static constexpr std::chrono::milliseconds FRAME{50};

    // `pause` is the server's, between two turns.
    explicit Sparring(std::uint64_t seed = 1, std::chrono::milliseconds pause = 650ms);
    ~Sparring();

    // Registers, unless he has been here before, and logs in.
    Champion& join(const std::string& name, const Preparation& prepare = {});
    // Pulls his plug: the champion is gone, and so is what was on its way.
    void drop(Champion& champion);
    void join_party(Champion& leader, Champion& follower);
    std::vector<Champion*> champions() const;

    // A monster of the game's table, with an id of its own.
    Monster monster(std::string_view name);
    static std::vector<std::string> monster_names();
    // Starts a fight, and returns it as the leader's client has it, when every menu takes keys. A howl calls one of the
    // `reserves`.
    const Battle& fight(Champion& leader, const std::vector<Monster>& enemies, std::vector<Monster> reserves = {});

    void pass(std::chrono::milliseconds time);
    // False when it didn't come true in that time.
    bool pass_until(const std::function<bool()>& done, std::chrono::milliseconds patience = 2min);
    // Lets time pass until nothing is on its way on any line.
    void let_lines_settle();
    bool lines_are_quiet() const;
    Tick now() const;

    // The server (server/table.h), for the tests that must look inside.
    Table& table();
    // Every line of the log that tells of an error.
    const std::vector<std::string>& errors() const;

private:
    friend class Champion;
    struct Parts;
    std::unique_ptr<Parts> parts_;
};

// One player at his client.
class Champion {
public:
    Champion(Sparring& ring, const std::string& name, const Preparation& prepare);
    ~Champion();

    const std::string& name() const { return name_; }
    NetworkClient& net();
    Player& me();
    PlayerRecord& record();
    // The fight as his client has it; nullptr outside one.
    const Battle* battle() const;
    bool may_choose() const { return battle() && battle()->menu(); }

    void press(MenuKey key);
    // Waits for his menu, and walks through it by the entries' first words: {"Magic", "Fireball"}. Throws when there is
    // no such entry or target. Without a target's id he takes the first.
    void choose(const std::vector<std::string>& entries, std::string_view target_id = {});
    // Presses keys until something is chosen.
    void choose_at_random(Random& random);

    BadLine line;
    // Sees each packet as the server sends it to him, and each of his just before the server gets it.
    std::function<void(const json::object&)> on_down, on_up;

private:
    friend class Sparring;
    struct Client;
    void frame();
    void listen();
    bool is_quiet() const;

    Sparring& ring_;
    const std::string name_;
    std::unique_ptr<Client> client_;
};

} // namespace qm
