#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "base/clock.h"
#include "net/picture/place.h"

namespace qm {

// What the server says about a player beyond what makes the character, and which of its words are old.
struct Standing {
    PlayerPtr player;
    std::int64_t epoch = 0;    // raised by the server whenever it moves him itself; older packets are void
    std::int64_t last_seq = 0; // of his steps within the epoch
    bool godmode = false;
    bool out_of_sight = false;    // since the local player came to this map, nobody has said on which tile he is
    std::optional<Tile> walks_to; // his last step, which the world may not have shown yet

    struct Teleport {
        Place to;
        std::int64_t epoch = 0;
        std::string reason;
        bool operator==(const Teleport&) const = default;
    };
    std::optional<Teleport> last_teleport;
    Tick teleported;
};

// Everybody whom the client knows, the local player included. A record about somebody known is written into his Player,
// which stays the same object from his first packet to his leaving.
class Roster {
public:
    using People = std::map<std::string, Standing, std::less<>>;

    const People& all() const { return people_; }
    PlayerPtr find(std::string_view id) const;
    Standing* standing(std::string_view id);
    const Standing* standing(std::string_view id) const;

    // The local player's id and character: empty and nullptr before the login.
    const std::string& local_id() const { return local_id_; }
    PlayerPtr local() const { return find(local_id_); }
    bool is_local(std::string_view id) const { return !local_id_.empty() && id == local_id_; }

    std::int64_t epoch(std::string_view id) const;

    Standing& add(PlayerPtr player);
    Standing& log_in(PlayerPtr player);
    PlayerPtr remove(std::string_view id);
    // The local player comes to another map. Steps are told only to those on the same one, so whoever is there already
    // may have walked on since he was last heard of.
    void lose_sight();
    // The next packets come from another run of the server, whose counts begin anew.
    void start_anew();

private:
    People people_;
    std::string local_id_;
};

} // namespace qm
