// An evening on which everybody does everything wrong: keys, clicks, pads and fingers by chance, on lines that are slow
// or cut, while seasons change and the server restarts. All of it follows from the seed.
#pragma once

#include <deque>
#include <stdexcept>

#include "tools/devices.h"
#include "tools/playground.h"

namespace qm {

// Something that must never happen.
struct EveningFault : std::runtime_error {
    using std::runtime_error::runtime_error;
};

class CarelessEvening {
public:
    // `diary` hears what is done, as it is done.
    explicit CarelessEvening(std::uint64_t seed, std::function<void(std::string_view)> diary);
    ~CarelessEvening();

    // Lets the players do so many things. Throws EveningFault, as `end` does.
    void play(int steps);
    // All players calm down and log in once more.
    void end();
    // Takes a picture of what each player sees, as `Guest::photograph`.
    void photograph();
    std::vector<std::string> last_logged(std::size_t lines) const { return ground_.last_logged(lines); }
    // How long the evening was for the players.
    std::chrono::milliseconds length() const;
    // Equal for two evenings that went the same way.
    std::uint64_t fingerprint() const { return fingerprint_; }

    // One of the players.
    struct Somebody {
        std::string name;
        Size phone; // empty: he sits at a desk
        Guest* guest = nullptr;
        std::vector<Key> held;
        bool has_closed_window = false;
    };

private:
    struct Deed;
    static const std::vector<Deed>& deeds();

    void note(std::string_view what);
    void invite();
    void begin_somewhere();
    void do_something(Somebody& who);
    void look_around();

    // --- What must be true ---

    // Lets everybody come to rest. Afterwards each logs in anew with this probability.
    void calm_down(double logs_in);
    void wait_for_the_lines();
    void end_fights();
    void attack(Somebody& who);
    void go_back_to_the_map(Somebody& who);
    void own_the_same_after_a_login(Somebody& who);
    void sees_what_is_there(Somebody& viewer);
    void count_heirlooms();
    // The server dies without saving. What had stood for a second is there again.
    void kill_amid_the_game();
    // The server dies while it writes down what somebody buys: all of the sale has happened then, or nothing.
    std::string kill_amid_a_sale(Somebody& buyer);
    void has_again(const Somebody& who, std::string_view owned);

    void log_in(Somebody& who, bool in_new_client);
    void let_go(Somebody& who);
    bool fights(const Somebody& who) const;
    static std::string reads(Somebody& who);
    Somebody& other_than(const Somebody& who);
    Point somewhere(Somebody& who);
    std::string press_twice(Somebody& who);
    std::string use_lists(Somebody& who);
    void master_types(std::string_view command);
    template <class Choices>
    auto& one_of(Choices&& choices) {
        return *(std::begin(choices) + random_.whole(0, std::ssize(choices) - 1));
    }

    Random random_;
    std::function<void(std::string_view)> diary_;
    Playground ground_;
    const Tick begin_;
    std::vector<Somebody> players_;
    std::unique_ptr<Controller> pad_; // of the first one, if he has any
    std::unique_ptr<Touchscreen> glass_;
    int step_ = 0;
    std::int64_t heirlooms_ = INT64_MAX; // as were last counted
    std::uint64_t fingerprint_ = 0;
};

} // namespace qm
