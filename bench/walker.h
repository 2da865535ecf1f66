#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <random>
#include <string>
#include <string_view>
#include <vector>

#include "measured_server.h"
#include "pastimes.h"
#include "tools/tls_link.h"

namespace qm {

// What players heard, and how long the server took for their steps.
struct Counts {
    std::uint64_t bytes = 0, lines = 0, moves = 0, steps = 0, turns = 0;
    std::vector<double> echo_ms;
    std::map<std::string, std::uint64_t, std::less<>> bytes_of; // each type of packet

    void count(std::string_view line);
    void add(const Counts& other);
    // Within which this part of the steps was answered: 0.5 gives the median, 1 the worst.
    double echo(double part) const;
};

// Somebody on a real connection who walks about, and may have pastimes.
class Walker {
public:
    // Asks to be let into the game.
    Walker(const std::string& name, const MeasuredServer& server, const TlsContext& context,
           const std::string& own_ip = "127.0.0.1");

    // Sends what he does now; a step after each pause, unless he fights.
    void live(Tick now, Tick::duration pause, std::minstd_rand& chance, Counts& counts);
    // Sends a question. When it is answered, so is all that came before.
    void ask();
    bool waits_for_answer() const { return asks_; }
    // Reads all there is, or about `most` bytes, and returns how many there were. Only counts and compares: parsing
    // would cost more than the server's work.
    std::size_t read(std::vector<char>& buffer, Counts& counts, std::size_t most = SIZE_MAX);

    TlsLink link;
    bool in_game = false;
    std::optional<Pastimes> pastimes;

private:
    void step(Tick now, std::minstd_rand& chance);
    void line(std::string_view text, Counts& counts);

    std::string own_start_, rest_;
    std::uint64_t seq_ = 0;
    std::array<Tick, 512> sent_{};
    Tick next_step_{};
    bool asks_ = false;
};

} // namespace qm
