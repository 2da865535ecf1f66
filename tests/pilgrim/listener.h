#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "base/clock.h"
#include "engine/sound/mixer.h"

namespace qm {

class Loudspeakers;

// Writes down what a pilgrim's loudspeakers play and from where, by the game's clock.
class Listener {
public:
    // With `tells`, each piece that begins is printed at once.
    explicit Listener(bool tells) : tells_(tells) {}

    // To be asked for once. They don't outlive the listener.
    std::unique_ptr<Mixer> loudspeakers(std::function<Tick()> clock);

    // A line for each tune: how long it is, how often it began, and how often its seconds were heard.
    void print();
    // What would make him turn the music off: two pieces at once, or a map's tune that is heard from its beginning
    // again while he doesn't know the rest of it.
    std::vector<std::string> complaints();

private:
    friend class Loudspeakers;
    struct Tune {
        std::chrono::milliseconds length{};
        int begins = 0;
        std::vector<int> heard; // how often, second by second
        std::chrono::milliseconds time{};
    };

    std::string name_of(const std::string& file);
    void begins(const std::string& name, std::chrono::milliseconds place, std::chrono::milliseconds length);
    void has_heard(const std::string& name, std::chrono::milliseconds from, std::chrono::milliseconds time);

    const bool tells_;
    std::function<Tick()> clock_;
    Tick started_{};
    std::map<std::string, std::string> names_; // of the files, by their content
    std::map<std::string, Tune> tunes_;
    std::vector<std::string> clashes_;
    Loudspeakers* speakers_ = nullptr;
};

} // namespace qm
